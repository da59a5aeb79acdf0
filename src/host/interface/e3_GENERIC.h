/// What scene, nodes, meshes, sprites, cameras and materials have in common: a name, a style word,
/// and the call that ends a series of changes.
///
/// Places 17, 18, 20 and 21 were free in the host's table and are given by this header.
#pragma once

#include "host/interface/e3_EXTENSION.h"
#include "host/interface/e3_SLOT.h"
#include "host/interface/e3_parameters.h"

class e3_GENERIC;

enum e3_TYPE {
  kClassMesh = 1,
  kClassNode = 2,
  kClassSprite = 3,
  kClassCamera = 4,   // the camera itself; the node that carries it is a kClassNode
  kClassMaterial = 5,
  kClassScene = 6
};

/// Bits of the style word.
enum e3_STYLE : unsigned int {
  kStyleHidden = 1,
  kStyleMark = 0x100,         // a plug-in's mark for a moment; see e3_SCENE::GetBoundingBox
  kStyleBoxGiven = 0x10000,   // of a mesh: its box was set by hand, and UpdateBox leaves it
  kStyleNoFit = 0x40000       // of a node: does not count when a view is fitted to the scene
};

E3_SLOTS_FOLLOW(e3_GENERIC, 9, e3_EXTENSION);

E3_SLOT(e3_GENERIC, 17) { virtual e3_TYPE GetType() = 0; };

E3_SLOT(e3_GENERIC, 18) { virtual void SetName(const wchar_t* name) = 0; };

/// Copies the name, cut to `size` - 1 characters, and a terminator.  Returns the length of the
/// whole name, so a buffer of one more holds it.
E3_SLOT(e3_GENERIC, 19) { virtual int GetName(wchar_t* buffer, int size) = 0; };

E3_SLOT(e3_GENERIC, 20) { virtual void SetDisplayName(const wchar_t* name) = 0; };

/// What a person sees; the name, while nothing else is set.  Copies as GetName.
E3_SLOT(e3_GENERIC, 21) { virtual int GetDisplayName(wchar_t* buffer, int size) = 0; };

/// To be called with 0 once an object is built or changed.
E3_SLOT(e3_GENERIC, 22) { virtual int Refresh(int) = 0; };

class e3_GENERIC : public e3_SLOT<e3_GENERIC, 22> {
 public:
  bool SetStyle(unsigned int bits) { return SetParam(kParamStyle, bits, kValueInt) != 0; }
  bool SetDoubleSide(bool on) { return SetParam(kParamDoubleSided, on, kValueHost) != 0; }

  unsigned int style = 0;   // bits of e3_STYLE, free to read and write
};
