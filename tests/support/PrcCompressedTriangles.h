#pragma once

#include "tests/support/PrcRecord.h"

// Triangles in the highly compressed form, list by list.  PrcCompress makes these lists of a mesh.

/// The texture coordinates of such triangles.
struct PrcCompressedTextures {
  std::vector<bool> isKnown;      // for each corner: whether its vertex had the coordinates before
  std::vector<unsigned> numbers;  // of those in the list of the vertex
  double quantum = 0;             // 0 for plain values
  std::vector<int> offsets;
  std::vector<float> values;
  std::vector<bool> slots;  // empty when all triangles are textured
  void Write(PrcWriter& out, std::size_t slotCount) const;
};

/// What the file has.  A slot is a face, or the whole body when it has no faces.
struct PrcCompressedTriangles : PrcRecord {
  PrcCompressedTriangles() : PrcRecord(173) {}
  bool calculated = false;
  bool hasFaces = true;
  double quantum = 1;
  std::array<float, 3> origin = {};  // from version 7031 on
  std::vector<int> offsets;          // x, y, z of each new vertex, in quanta
  std::vector<int> continuations;    // 0 to 3, for each triangle
  std::vector<int> faces;            // for each triangle
  std::vector<bool> isKnown;         // for each corner
  std::vector<int> known;

  bool recalculateNormals = false;
  std::vector<bool> reversed;  // for each triangle, and only where normals are left out
  double creaseAngle = 0;
  unsigned normalBits = 8;
  std::vector<bool> normalFlags;
  std::vector<int> normalAngles;
  std::vector<bool> oneNormal;  // for each face; missing ones are false

  std::vector<bool> colored;               // for each slot, or empty
  std::vector<int> colors;                 // 15 bytes for each coloured triangle
  std::vector<bool> styleForEachTriangle;  // for each slot, or empty
  std::vector<int> styles;                 // from 1; empty for none
  std::optional<PrcCompressedTextures> textures;
  std::vector<int> behaviours;

  bool asBlocks = true;  // lists with codes for frequent numbers, or plain ones

  void WriteBody(PrcWriter& out) const override;

 private:
  void WriteList(PrcWriter& out, unsigned bits, const std::vector<int>& values) const;
  void WriteNormals(PrcWriter& out, std::size_t faceCount) const;
};

/// The block that a list of numbers becomes, the highest of `bits` bits being the sign.
struct PrcBlock {
  std::vector<unsigned> words;
  unsigned bitsInLast = 0;

  PrcBlock() = default;
  PrcBlock(unsigned bits, const std::vector<int>& values);
  void Add(unsigned value, unsigned count);  // the lowest bit first
  void Write(PrcWriter& out) const;
};
