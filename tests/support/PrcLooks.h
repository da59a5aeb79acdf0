#pragma once

#include "tests/support/PrcRecord.h"

// What the entities of a file structure share to look as they do.  They name each other by
// number, from 1 in the order of the list, 0 for none; PrcFileStructure gives these numbers out.
// A colour's number counts its components: 1, 4, 7 and so on.

struct PrcMaterial : PrcEntity {
  PrcMaterial() : PrcEntity(702) {}
  unsigned ambient = 0;
  unsigned diffuse = 0;
  unsigned emissive = 0;
  unsigned specular = 0;
  double shininess = 0;
  std::array<double, 4> alphas = {1, 1, 1, 1};  // in the order of the colours
  void WriteBody(PrcWriter& out) const override;
};

/// A texture laid over a material; it stands in the same list.
struct PrcTextureApplication : PrcEntity {
  PrcTextureApplication() : PrcEntity(711) {}
  unsigned material = 0;
  unsigned definition = 0;
  unsigned next = 0;
  unsigned coordinates = 0;
  void WriteBody(PrcWriter& out) const override;
};

/// An image, whose bytes are one of the file structure's uncompressed files.
struct PrcPicture : PrcEntity {
  PrcPicture() : PrcEntity(703) {}
  int format = 0;  // 0 PNG, 1 JPEG, 2 RGB, 3 RGBA, 4 grey, 5 grey and alpha
  unsigned uncompressedFile = 0;
  unsigned width = 0;
  unsigned height = 0;
  void WriteBody(PrcWriter& out) const override;
};

/// Moves texture coordinates.  `values` are the numbers that the bits of `behaviour` announce.
struct PrcTextureTransformation : PrcRecord {
  PrcTextureTransformation() : PrcRecord(713) {}
  bool flipS = false;
  bool flipT = false;
  bool twoDimensional = true;
  unsigned behaviour = 0;
  std::vector<double> values;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcTextureDefinition : PrcEntity {
  PrcTextureDefinition() : PrcEntity(712) {}
  unsigned picture = 0;
  unsigned dimension = 2;
  int mappingType = 1;      // 1 coordinates in the mesh, 2 surface parameters, 3 projected
  int mappingOperator = 0;  // for type 3, with the placement of the projection
  std::optional<PrcPlacement> mappingPlacement;
  unsigned attributes = 1;  // the channels of the material that the picture feeds: diffuse
  std::vector<double> intensities;
  std::vector<unsigned char> components;
  int function = 1;  // 3, blend, uses the colour
  std::array<double, 4> blendColor = {};
  int blendSourceRgb = 0;  // with 0 there is no destination
  int blendDestinationRgb = 0;
  int blendSourceAlpha = 0;
  int blendDestinationAlpha = 0;
  unsigned applyingMode = 0;  // 0x02 uses the alpha test
  int alphaTest = 0;
  double alphaReference = 0;
  std::array<int, 3> wrapping = {1, 1, 1};  // as many as dimensions are stored
  std::optional<PrcTextureTransformation> transformation;
  void WriteBody(PrcWriter& out) const override;
};

/// How a line is dashed.
struct PrcLinePattern : PrcEntity {
  PrcLinePattern() : PrcEntity(721) {}
  std::vector<double> lengths;
  double phase = 0;
  bool realLength = false;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcStyle : PrcEntity {
  PrcStyle() : PrcEntity(701) {}
  double width = 0;
  bool isPicturePattern = false;
  unsigned pattern = 0;
  bool isMaterial = false;
  unsigned look = 0;  // a colour, or a material
  std::optional<unsigned char> transparency;
  std::array<std::optional<unsigned char>, 3> flags;  // the first one: culling, no light
  void WriteBody(PrcWriter& out) const override;
};

/// The start of all patterns that fill areas.
struct PrcFill : PrcEntity {
  using PrcEntity::PrcEntity;
  unsigned next = 0;

 protected:
  void WriteFill(PrcWriter& out) const;
};

struct PrcSolidFill : PrcFill {
  PrcSolidFill() : PrcFill(725) {}
  bool isMaterial = false;
  unsigned look = 0;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcDottedFill : PrcFill {
  PrcDottedFill() : PrcFill(723) {}
  double pitch = 1;
  bool zigzag = false;
  unsigned color = 0;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcHatchedFill : PrcFill {
  PrcHatchedFill() : PrcFill(724) {}
  struct Line {
    std::array<double, 2> start = {};
    std::array<double, 2> offset = {};
    double angle = 0;
    unsigned style = 0;
  };
  std::vector<Line> lines;
  void WriteBody(PrcWriter& out) const override;
};

/// Copies of a small drawing, side by side.
struct PrcPictureFill : PrcFill {
  PrcPictureFill() : PrcFill(726) {}
  std::array<double, 2> size = {1, 1};
  std::shared_ptr<PrcRecord> drawing;  // the strokes of a note
  void WriteBody(PrcWriter& out) const override;
};
