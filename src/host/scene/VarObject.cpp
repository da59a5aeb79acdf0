/*
 * Keeps variants in a map sorted by key and carries them to and from a chunked stream. Adding,
 * finding and erasing go through Key, so "#12" and 12 meet at the same entry. Reading by position
 * uses a table of entry addresses that is filled on demand and emptied when a key comes or goes.
 * KeyAt hands out pointers into the stored keys, so an erased text key is kept until clear or the
 * end of the object.
 */
#include "host/scene/VarObject.h"

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "host/scene/ObjectStream.h"

VarObject::Key::Key(const char* key) {
  // The second character is read only after a "#", so an empty text is not read past its end. "#x"
  // stays a text, and "#12b" becomes 12.
  if (key[0] == '#' && key[1] >= '0' && key[1] <= '9') {
    number = std::atoi(key + 1);
  } else {
    isText = true;
    text = key;
  }
}

bool VarObject::Key::operator<(const Key& other) const {
  // For 12 against "A" this gives true, and the other way round false.
  if (isText != other.isText) return other.isText;
  return isText ? strcasecmp(text.c_str(), other.text.c_str()) < 0 : number < other.number;
}

bool VarObject::IsTypeOf(const char* name) {
  return strcasecmp(name, "VAROBJECT") == 0 || e3_REFSOURCE::IsTypeOf(name);
}

e3_var* VarObject::Add(const Key& key) {
  const auto added = entries_.try_emplace(key);
  // An existing key leaves the positions as they are, so the table stays usable.
  if (added.second) byPosition_.clear();
  return &added.first->second;
}

e3_var* VarObject::Find(const Key& key) {
  const auto found = entries_.find(key);
  return found == entries_.end() ? nullptr : &found->second;
}

bool VarObject::Erase(const Key& key) {
  // Extracting unlinks the node without freeing it, so the characters of its key keep their
  // address when the node moves to erased_.
  Entries::node_type entry = entries_.extract(key);
  if (entry.empty()) return false;
  byPosition_.clear();
  entry.mapped().clear();
  if (entry.key().isText) erased_.push_back(std::move(entry));
  return true;
}

VarObject::Entries::value_type& VarObject::EntryAt(int index) {
  // The index must lie between 0 and size() - 1, which erase_at checks before it comes here.
  if (byPosition_.empty()) {
    for (auto& entry : entries_) byPosition_.push_back(&entry);
  }
  return *byPosition_[index];
}

const char* VarObject::KeyAt(int index, int* integerKey) {
  const Key& key = EntryAt(index).first;
  // A text key stores 0, so only the returned pointer tells it from the integer key 0.
  if (integerKey != nullptr) *integerKey = key.number;
  if (key.isText) return key.text.c_str();
  if (integerKey != nullptr) return nullptr;
  // Shared by all objects: the next integer key formatted here replaces the text.
  static char text[16];
  std::snprintf(text, sizeof text, "#%d", key.number);
  return text;
}

e3_var VarObject::KeyAt(int index) {
  const Key& key = EntryAt(index).first;
  return key.isText ? e3_var(key.text.c_str()) : e3_var(key.number);
}

e3_var* VarObject::ValueAt(int index, e3_var& key) {
  key = KeyAt(index);
  return ValueAt(index);
}

bool VarObject::erase_at(int index) {
  return index >= 0 && index < size() && Erase(Key(EntryAt(index).first));
}

int VarObject::merge_to(e3_varObject* target, int overwrite) {
  for (const auto& [key, value] : entries_) {
    const char* text = key.text.c_str();
    // Lookup is asked first because At would add the missing key.
    if (!overwrite && (key.isText ? target->Lookup(text) : target->Lookup(key.number))) continue;
    *(key.isText ? target->At(text) : target->At(key.number)) = value;
  }
  return 1;
}

void VarObject::clear() {
  byPosition_.clear();
  entries_.clear();
  // Pointers that KeyAt returned for text keys end here, those of erased keys included.
  erased_.clear();
}

e3_varObject* VarObject::Clone(int deep) {
  VarObject* clone = new VarObject;
  for (const auto& [key, value] : entries_) {
    e3_var& copy = *clone->Add(key);
    copy = value;
    copy.MakeUnique(deep);
  }
  return clone;
}

bool VarObject::compare_contents(e3_varObject* other) {
  if (other->size() != size()) return false;
  for (const auto& [key, value] : entries_) {
    // Lookup adds nothing to the other object, as At would.
    const e3_var* match =
        key.isText ? other->Lookup(key.text.c_str()) : other->Lookup(key.number);
    if (match == nullptr || *match != value) return false;
  }
  return true;
}

e3_varObject* CreateVarObject() { return new VarObject; }

int VarObject::Save(e3_STREAM* stream, e3_CONTEXT* context) {
  if (stream == nullptr) return -4;
  ObjectStreamOf out(stream, this);
  out->BeginChunk(kChunkObject);
  out->WriteLittleInt(size());
  try {
    for (const auto& [key, value] : entries_) {
      if (key.isText) {
        out->WriteString(key.text.c_str(), -1);
      } else {
        out->WriteAtom(key.number);
      }
      value.Save(&*out, context);
    }
  } catch (const char*) {   // a value of no known type
    out->Fail();
  }
  // Reached after a failure as well, so that the chunk is closed either way.
  out->EndChunk();
  return out->HasFailed() ? -4 : 1;
}

int VarObject::Load(e3_STREAM* stream, e3_CONTEXT* context) {
  if (stream == nullptr) return -4;
  clear();
  ObjectStreamOf in(stream, this);
  while (in->HasChunk()) {
    const int id = in->NextChunkId();
    int count = id == kChunkEntry ? 1 : 0;
    if (id == kChunkObject && (!in->ReadLittleInt(count) || count < 0)) return -4;
    for (int i = 0; i < count; ++i) {
      std::string text;
      bool isAtom = false;
      int atom = 0;
      e3_var value;
      // The value is read before At adds its key, so a failed read adds no empty entry. Earlier
      // entries stay, and a repeated key takes the later value.
      if (!in->ReadStringOrAtom(text, isAtom, &atom) || value.Load(&*in, context) != 1) return -4;
      *(isAtom ? At(atom) : At(text.c_str())) = value;
    }
    in->EndChunk();
  }
  return in->HasFailed() ? -4 : 1;
}
