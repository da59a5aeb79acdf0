/// Puts each operation at its place in an object's table.
///
///     E3_SLOT(e3_NODE, 35) { virtual void SetAnchor(const plain::MATRIX3D& anchor) = 0; };
///
/// declares operation 35 of a node.  The places between two declared ones fill themselves with
/// reserved operations, which nobody calls.  The class itself, e3_NODE, derives from its last
/// place, and its first one, made with E3_SLOTS_FOLLOW, from the class that it continues.
#pragma once

#include <type_traits>

// A reserved operation hides the one before it, and is meant to.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Woverloaded-virtual"

template <class Object, int slot>
struct e3_SLOT : e3_SLOT<Object, slot - 1> {
 private:
  virtual void Reserved(std::integral_constant<int, slot>) {}
};

#pragma GCC diagnostic pop

#define E3_SLOTS_FOLLOW(object, lastSlot, base) \
  template <>                                   \
  struct e3_SLOT<object, lastSlot> : base {}

#define E3_SLOT(object, slot) \
  template <>                 \
  struct e3_SLOT<object, slot> : e3_SLOT<object, slot - 1>
