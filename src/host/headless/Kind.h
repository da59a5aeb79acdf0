/// What a node stands for, told from its extended style.
#pragma once

#include "host/headless/Node.h"

namespace headless {

// The tests run in order of precedence: a camera object decides whatever the style says, then the
// entity bit, then the markup bit.
inline const char* Kind(Node& node) {
  if (node.GetObject(kClassCamera)) return "camera";
  const auto style = static_cast<unsigned int>(node.parameters.Word(kParamExtendedStyle));

  constexpr unsigned int kOfEntity = 0x20000000;   // bits 20 to 23 count through these
  static const char* const kEntities[16] = {
      "node", "product occurrence", "B-rep model", "curve", "direction", "plane", "point set",
      "poly-B-rep model", "poly-wire", "set", "coordinate system", "node", "node", "node", "node",
      "node"};
  // The shift comes before the mask: 0x20300000 gives 0x203, then 3, a curve. The mask keeps the
  // index within the sixteen entries.
  if (style & kOfEntity) return kEntities[style >> 20 & 15];

  constexpr unsigned int kOfMarkup = 0x10000000;
  // The order matters, since the first bit found decides: 0x10000C00 has the bits of both a view
  // and a markup, and is called a view.
  static const struct {
    unsigned int bit;
    const char* kind;
  } kMarkups[] = {
      {0x80000, "annotation view"}, {0x20000, "group of annotation views"},
      {0x10000, "group of views"},  {0x2000, "group of markups"},
      {0x800, "view"},              {0x1000, "part of a markup"},
      {0x400, "markup"},
      {0x200, "text"},              {0x100, "dimension"},
      {0x80, "geometric tolerance"}, {0x40, "roughness"},
      {0x20, "datum"}};
  if (style & kOfMarkup) {
    for (const auto& markup : kMarkups) {
      if (style & markup.bit) return markup.kind;
    }
    return "part of a markup";
  }
  return "node";
}

}  // namespace headless
