/// The host's sprite: keeps what it is given.
#pragma once

#include <deque>

#include "host/headless/Complain.h"
#include "host/headless/Object.h"
#include "host/interface/e3_SPRITE.h"

namespace headless {

class Sprite final : public Object<e3_SPRITE, kClassSprite> {
 public:
  // A null pointer is kept as an empty text, since a std::wstring cannot be assigned from null.
  void SetText(const wchar_t* given) override { text = given ? given : L""; }
  // The sprite keeps ownership; the caller fills in the vertex through the pointer.
  e3_SPRITEVERTEX* NewVertex() override { return &vertices.emplace_back(); }
  e3_SPRITELINE* NewLine(int points) override {
    // Any other number of points is reported and answered with null.
    if (points == 2) return &lines.emplace_back();
    Complain("e3_sprite refuses a line of %d points", points);
    return nullptr;
  }

  std::wstring text;
  std::deque<e3_SPRITEVERTEX> vertices;   // their addresses last
  std::deque<e3_SPRITELINE> lines;
};

}  // namespace headless
