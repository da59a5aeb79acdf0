#pragma once

#include <cstddef>
#include <vector>

#include "tessellation/compressed/PrcNormalData.h"
#include "tessellation/compressed/PrcTextureData.h"
#include "tessellation/compressed/XKSupply.h"

class QvDeserialization;

/// All that the file has of a compressed tessellation.  XKTessWalk uses it up.
struct XKTessLists {
  /// What holds for the triangles of a face.
  struct Face {
    bool hasOneNormal = false;
    bool hasColors = false;
    bool hasTexture = false;
    bool hasStylePerTriangle = false;
  };

  /// 1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

  /// The first face stands for all when the body has none; only normals then ask for the others.
  std::size_t LookOf(std::size_t face) const { return hasFaces ? face : 0; }

  bool isCalculated = false;
  bool hasFaces = false;
  std::vector<Face> faces;  // one at least

  // The vertices: steps of `quantum` from where each new one is expected.
  double quantum = 0.0;
  PrcPt origin;
  XKSupply<int> offsets;  // x, y and z of each

  // The corners that the triangles add, in their order.
  XKSupply<bool> isKnown;  // whether the vertex was there before
  XKSupply<unsigned int> known;

  // One for each triangle.
  XKSupply<unsigned char> continuations;
  XKSupply<unsigned int> faceOf;

  bool mustRecalculateNormals = false;
  float creaseAngle = 0.0f;    // with the normals left out
  XKSupply<bool> areReversed;  // likewise, one for each triangle
  PrcNormalData normals;

  QvTArray<unsigned char> colors;
  XKSupply<unsigned short> styles;
  PrcTextureData textures;
  QvTArray<unsigned char> behaviours;  // one for each face, or none

 private:
  int ReadVertices(QvDeserialization* reader);
  int ReadTriangles(QvDeserialization* reader);
  int ReadKnown(QvDeserialization* reader);
  int ReadNormals(QvDeserialization* reader);
  int ReadColorsAndStyles(QvDeserialization* reader);
  int ReadTextures(QvDeserialization* reader);
  int ReadFlags(QvDeserialization* reader, std::size_t count, bool Face::*flag);
};
