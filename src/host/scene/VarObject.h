/// The keyed map that a node's metadata is kept in.  See e3_varObject for its operations.
///
/// Keys ignore case.  A text that begins with "#" and a digit is an integer key: "#12" is 12.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "host/scene/e3_var.h"

class VarObject final : public e3_varObject {
 public:
  VarObject() = default;

  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "VAROBJECT"; }
  bool IsTypeOf(const char* name) override;

  e3_var* At(int key) override { return Add(Key(key)); }
  e3_var* At(const char* key) override { return Add(Key(key)); }
  e3_var* At(const wchar_t* key) override { return At(e3_var(key).c_str()); }

  e3_var* Lookup(int key) override { return Find(Key(key)); }
  e3_var* Lookup(const char* key) override { return Find(Key(key)); }
  e3_var* Lookup(const wchar_t* key) override { return Lookup(e3_var(key).c_str()); }

  const char* KeyAt(int index, int* integerKey) override;
  e3_var KeyAt(int index) override;
  e3_var* ValueAt(int index) override { return &EntryAt(index).second; }
  e3_var* ValueAt(int index, e3_var& key) override;
  int size() override { return static_cast<int>(entries_.size()); }

  bool erase(int key) override { return Erase(Key(key)); }
  bool erase(const char* key) override { return Erase(Key(key)); }
  bool erase(const wchar_t* key) override { return erase(e3_var(key).c_str()); }
  bool erase_at(int index) override;

  int merge_to(e3_varObject* target, int overwrite) override;
  void clear() override;
  e3_varObject* Clone(int deep) override;
  bool compare_contents(e3_varObject* other) override;

  // See ObjectStream.h.  Answer 1, or -4 when not all was saved or loaded.
  int Save(e3_STREAM* stream, e3_CONTEXT* context) override;
  int Load(e3_STREAM* stream, e3_CONTEXT* context) override;

 private:
  struct Key {
    explicit Key(int key) : number(key) {}
    explicit Key(const char* key);
    bool operator<(const Key& other) const;   // integers first

    bool isText = false;
    int number = 0;
    std::string text;
  };
  using Entries = std::map<Key, e3_var>;

  ~VarObject() = default;

  e3_var* Add(const Key& key);
  e3_var* Find(const Key& key);
  bool Erase(const Key& key);
  Entries::value_type& EntryAt(int index);

  Entries entries_;
  // The entries by position, for a host that reads them one after the other.  Empty after each
  // change of the keys, and made again when next asked for.
  std::vector<Entries::value_type*> byPosition_;
  // Without their values: a host may still hold the text of a key.
  std::vector<Entries::node_type> erased_;
};

/// An empty one: the caller's reference.
e3_varObject* CreateVarObject();
