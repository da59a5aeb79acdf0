/// A small drawing that stands at one position, such as the axes of a coordinate system.
#pragma once

#include "host/interface/e3_MATERIAL.h"

class e3_SPRITE;

struct e3_SPRITEVERTEX {
  plain::POINT3D position;
  plain::POINT3D drawn;   // where it is drawn; the same point, unless the sprite turns
  unsigned int words[3] = {};
};

struct e3_SPRITELINE {
  e3_SPRITEVERTEX* from = nullptr;
  e3_SPRITEVERTEX* to = nullptr;
  unsigned int flags = 0;   // 8: drawn in its own colour
  unsigned int word = 0;
  plain::POINT3D color;
};

E3_SLOTS_FOLLOW(e3_SPRITE, 22, e3_GENERIC);

E3_SLOT(e3_SPRITE, 54) { virtual void SetText(const wchar_t* text) = 0; };

/// The sprite owns its vertices and lines; they stay where they are while it lives.
E3_SLOT(e3_SPRITE, 59) { virtual e3_SPRITEVERTEX* NewVertex() = 0; };

/// `points` is 2; other lines cannot be made and answer null.
E3_SLOT(e3_SPRITE, 61) { virtual e3_SPRITELINE* NewLine(int points) = 0; };

class e3_SPRITE : public e3_SLOT<e3_SPRITE, 61> {
 public:
  e3_MATERIAL* material = nullptr;
  plain::POINT3D position;
};
