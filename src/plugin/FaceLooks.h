#pragma once

#include <map>
#include <utility>
#include <vector>

class Qv3DTessData;
class QvCascadedAttributes;
class QvgCountedObject;
class e3_MATERIAL;

/// How a face looks where its item stands.
struct FaceLook {
  e3_MATERIAL* material = nullptr;
  bool isTextured = false;
  int uvCoordinates = 0;            // those that its texture uses, of all that a corner has
  bool hidesVertexColors = false;   // beneath its texture
};

/// The looks of all faces of a tessellation.  Faces have styles of their own, which mix with what
/// the item hands down.  There are far fewer styles than faces, so each is worked out once.  Single
/// faces may be given another style where the item stands.
class FaceLooks {
 public:
  using Style = std::pair<unsigned short, unsigned short>;  // line style, behaviour of the face

  static std::vector<Style> StylesOf(const Qv3DTessData& tessellation);

  /// `styles` are those of the tessellation's faces; `body` is what references to single faces
  /// name.
  FaceLooks(const std::vector<Style>& styles, const QvgCountedObject* body,
            const QvCascadedAttributes& attributes);

  const FaceLook& Of(const Style& style) const { return m_looks.find(style)->second; }
  /// The look that the face has here instead of that of its styles; null for none.
  const FaceLook* Given(unsigned int face) const;

  /// What tells two places with different looks apart: the materials in the order of the styles,
  /// and those of single faces by their numbers.
  using Materials = std::pair<std::vector<e3_MATERIAL*>, std::map<unsigned int, e3_MATERIAL*>>;
  Materials GetMaterials() const;

 private:
  std::map<Style, FaceLook> m_looks;
  std::map<unsigned int, FaceLook> m_given;
};
