/// Variants and metadata as elements of the host's XML, and back:
///
///     <item name="Size" type="object">
///       <item name="Unit" value="mm"/>
///       <item name="Values" type="array"> <element type="int" value="12"/> </item>
///     </item>
///
/// Everything comes back as it was, except that integer keys become texts and what is neither an
/// array nor an object has no XML.  XML is a tree: what several variants share is written for each.
/// Elements nest at most kMaxNesting deep; what would nest deeper is refused as a whole.
#pragma once

#include "host/interface/e3_XMLNODE.h"
#include "host/scene/e3_var.h"

/// Adds one element, an "item" unless it is given another name; a void key leaves it unnamed.
/// Returns the number of children of an array or object, 0 for other values, -8 without a parent
/// and -4 where the value nests too deep or the host refuses an element.
int SaveVarToXML(e3_XMLNODE* parent, const e3_var& key, const e3_var& value,
                 const wchar_t* elementName = nullptr);

/// The value of an element.  The other two read its children as entries or elements, whatever type
/// it states: without entries the object is a void variant.
e3_var LoadVarFromXML(e3_XMLNODE* node);
e3_var LoadVarObjectFromXML(e3_XMLNODE* node);
e3_var LoadVarArrayFromXML(e3_XMLNODE* node);

// The metadata of an object of the scene, each heading a child "namespace" of the node; a `filter`
// that is not void chooses a single one.  Return 1, -8 where the node or the extension is missing,
// and -4 where something was refused.
int SaveObjectMetaDataXML(e3_XMLNODE* node, e3_EXTENSION* extension, const e3_var& filter = {});
int LoadObjectMetaDataXML(e3_XMLNODE* node, e3_EXTENSION* extension);
