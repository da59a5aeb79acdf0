/// What crosses between the host and a plug-in by value: fields and nothing else.  Host and
/// plug-in are programs of their own, so each brings its own operations.  The plug-in's stand in
/// host/scene, in classes of the same names that derive from these and add no field: a POINT3D
/// goes wherever a plain::POINT3D is asked for, and is made from one.
#pragma once

#include <cstdint>

/// A value or an address: parameters and handles are as wide as a pointer.
using e3_WORD = std::uintptr_t;

namespace plain {

struct POINT2D {
  float x = 0.0f;
  float y = 0.0f;
};

/// A point, a direction, or a colour: red, green, blue from 0 to 1.
struct POINT3D {
  float x = 0.0f;
  float y = 0.0f;
  float z = 0.0f;
};

struct POINT4D {
  float x = 0.0f;
  float y = 0.0f;
  float z = 0.0f;
  float w = 0.0f;
};

/// A box along the axes; empty while min.x is above max.x, as it is made.
struct BOX3D {
  POINT3D min = {1e38f, 1e38f, 1e38f};
  POINT3D max = {-1e38f, -1e38f, -1e38f};
};

/// A placement.  Points are row vectors on its left: rows 0 to 2 are the images of the axes,
/// row 3 is the translation.
struct MATRIX3D {
  double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

struct e3_GUID {
  std::uint32_t a = 0;
  std::uint16_t b = 0;
  std::uint16_t c = 0;
  std::uint8_t d[8] = {};
};

/// A text in UTF-8; `size` counts its terminator.  The receiver copies it.
struct TextBlock {
  e3_WORD size = 0;
  const char* text = nullptr;
};

/// The four words of a variant.  A pointer fills the first two words.
struct e3_var {
  std::uint32_t payload[3] = {};
  std::uint32_t type = 0;   // bits 0 to 7: an e3_VARTYPE; the rest: flags
};

}  // namespace plain

static_assert(sizeof(plain::POINT3D) == 12 && sizeof(plain::MATRIX3D) == 128 &&
                  sizeof(plain::e3_GUID) == 16 && sizeof(plain::e3_var) == 16,
              "host and plug-in must agree on every byte");

/// What a variant holds.
enum e3_VARTYPE {
  kVarVoid = 0,
  kVarInt = 1,         // word 0
  kVarInt64 = 2,       // words 0 and 1
  kVarFloat = 3,       // words 0 and 1: widened to a double
  kVarDouble = 4,      // words 0 and 1
  kVarString = 5,      // words 0 and 1: pointer to UTF-8 text; word 2: its bytes without the NUL
  kVarBlob = 6,        // words 0 and 1: pointer; word 2: bytes
  kVarBool = 7,        // word 0
  kVarReserved = 8,
  kVarPoint2d = 9,     // words 0 and 1
  kVarPoint3d = 10,    // words 0 to 2
  kVarMatrix3d = 11,   // words 0 and 1: pointer, as for all below
  kVarPoint4d = 12,
  kVarReserved2 = 13,
  kVarGuid = 14,
  kVarArray = 15,
  kVarObject = 16,     // an e3_varObject
  kVarRefsource = 17
};
