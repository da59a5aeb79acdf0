#pragma once

#include <vector>

#include "foundation/QvPtr.h"

class QvDeserialization;
class QvPRCAllBase;

/// The exact geometry of a file structure lies in contexts, each with a numbered list of bodies,
/// behind the items that own these bodies.  Items ask here for their body when they are read.
class QvContextSerializationHelper {
 public:
  /// The identifier of the additional data by which an item tells that the file has exact geometry
  /// for it.  Its double is the tolerance of geometry in a compressed form.
  static constexpr unsigned int kGeometrySummary = 110;

  /// `entity` has a body in the exact geometry.  Both numbers count from 1.
  void AddNeedBodyPtr(unsigned int context, unsigned int body, QvPRCAllBase* entity);

  /// Whether everything that asks for a body can be shown without it: such a file structure needs
  /// no exact geometry.
  bool HaveAllTessellation() const;

  /// Reads how many contexts the geometry section has.  1, or 0 when the data ends or an entity
  /// asks for a context beyond them.  The bodies follow; whoever wants none ends the section.
  int Deserialize2(QvDeserialization* reader);

  /// Reads what files tell about the bodies apart from their geometry: kinds, tolerances, and the
  /// graphics of faces.  The items learn about their own bodies.  1, or 0 with the reader's error set.
  int DeserializeExtraGeometry(QvDeserialization* reader);

  /// Tells references to a face, or to another piece of a body, which tessellation shows the body.
  /// For the end of the file: a file structure may name bodies of others.
  void ResolveReferencesToBodies();

 private:
  struct NeedBodyMapIndex {
    unsigned int context = 0;
    unsigned int body = 0;
    QvPtr<QvPRCAllBase> entity;
  };

  std::vector<NeedBodyMapIndex> m_requests;
};
