/// An element of the host's XML, to which objects write what is known about them:
///
///     e3_XMLNODE* item = parent->AddChild(L"item");
///     if (item) item->SetAttribute(L"name", L"Colour");
///
/// Places 10 to 13 were free in the host's table and are given by this header.
#pragma once

#include "host/interface/e3_EXTENSION.h"

class e3_XMLNODE : public e3_EXTENSION {
 public:
  /// A new last child, lent: it lives as long as its parent.  Null where the host refuses it.
  virtual e3_XMLNODE* AddChild(const wchar_t* name) = 0;   // [10]

  /// The child of that name that follows `previous`, or the first one after null.  A null name
  /// stands for any.  Lent; null at the end.
  virtual e3_XMLNODE* NextChild(const wchar_t* name, e3_XMLNODE* previous) = 0;   // [11]

  /// Replaces the attribute; the text is copied.
  virtual void SetAttribute(const wchar_t* name, const wchar_t* text) = 0;   // [12]

  /// Null where there is none.  Lent until the attribute is set again.
  virtual const wchar_t* GetAttribute(const wchar_t* name) = 0;   // [13]
};
