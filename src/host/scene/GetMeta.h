/// What is written about an object of the scene, under headings such as "Basic": each a variant
/// that holds an object of named values.
///
///     if (e3_var basic = GetMeta(node, "Basic", /*add=*/1); basic.Type() == kVarObject)
///       *basic.At("Colour") = "black";
///
/// A key is a text, a number, or an array of these as a path; a void one stands for the object of
/// all headings.  A number from 24577 to 24592 asks for what an older host kept apart.
#pragma once

#include "host/scene/e3_var.h"

/// The object under `key`: void where there is none, unless `add` makes it.  It is shared with the
/// extension, so that entries written to it are the extension's.
e3_var GetMeta(e3_EXTENSION* extension, e3_var key, int add);

/// The same, lent: the extension keeps the object alive.
e3_varObject* GetMetaData(e3_EXTENSION* extension, const e3_var& key, int add);

/// The object of all headings, lent.  Null where there is none, or where the host refuses one.
e3_varObject* GetMetaObject(e3_EXTENSION* extension, int add);

// Write a value, or an object that the extension then shares.  False where the host refuses.
bool SetMeta(e3_EXTENSION* extension, const e3_var& key, const e3_var& value);
bool SetMetaData(e3_EXTENSION* extension, const e3_var& key, e3_varObject* value);

bool ContainsObjectMetaData(e3_EXTENSION* extension);
