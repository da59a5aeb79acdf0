/// The host's XML element: keeps what it is given.
#pragma once

#include <deque>
#include <map>
#include <string>

#include "host/headless/Living.h"
#include "host/interface/e3_XMLNODE.h"

namespace headless {

class XmlNode final : public e3_XMLNODE {
 public:
  explicit XmlNode(const wchar_t* ownName) : name(ownName) {}

  void DeleteThis() override {}   // it lives in its parent, or where a root was declared
  const char* GetInterfaceName() override { return "e3_xmlnode"; }

  e3_XMLNODE* AddChild(const wchar_t* childName) override {
    // Taken before the new child is added, because back() then means the new one.
    XmlNode* const last = children.empty() ? nullptr : &children.back();
    children.emplace_back(childName);
    if (last) last->nextSibling = &children.back();
    return &children.back();
  }
  // Walks the children in the order they were added: null for `previous` starts at the first, null
  // for `wanted` accepts any name. `previous` must be an XmlNode, since it is cast without a
  // check.
  e3_XMLNODE* NextChild(const wchar_t* wanted, e3_XMLNODE* previous) override {
    XmlNode* child = previous           ? static_cast<XmlNode*>(previous)->nextSibling
                     : children.empty() ? nullptr
                                        : &children.front();
    while (child && wanted && child->name != wanted) child = child->nextSibling;
    return child;
  }
  // Setting a key again replaces its text.
  void SetAttribute(const wchar_t* key, const wchar_t* text) override { attributes[key] = text; }
  // The text is lent: it ends with the element or when the key is set again. Null means that the
  // key is absent, unlike an empty text.
  const wchar_t* GetAttribute(const wchar_t* key) override {
    const auto found = attributes.find(key);
    return found == attributes.end() ? nullptr : found->second.c_str();
  }

  const std::wstring name;
  std::map<std::wstring, std::wstring> attributes;
  std::deque<XmlNode> children;   // their addresses last

 private:
  // Set by the parent's AddChild; null for the last child and for a root.
  XmlNode* nextSibling = nullptr;
  Living living{"e3_xmlnode"};
};

}  // namespace headless
