/*
 * Reads and writes metadata that an extension of the host holds as one object under
 * kParamMetadata. GetMeta first tries the old slots and then looks in that object; GetMetaData and
 * ContainsObjectMetaData build on it. SetMeta makes the object when it is missing and stores a
 * value under its key. Objects are shared by counted references, so a raw pointer handed out here
 * is good only while the extension keeps the object.
 */
#include "host/scene/GetMeta.h"

#include "host/interface/e3_parameters.h"
#include "host/scene/VarObject.h"

static bool stIsOldSlot(int id) { return id >= kParamOldMetadata && id < kParamOldMetadata + 16; }

template <class Held>
static Held* stHeld(e3_EXTENSION* extension, int id) {
  return reinterpret_cast<Held*>(extension->GetParam(id, 0, kValueInterface));
}

// A new empty object; the variant has its only reference.
static e3_var stNewObject() { return e3_var(new VarObject, /*addReference=*/false); }

static bool stSetMetaObject(e3_EXTENSION* extension, const e3_var& object) {
  const e3_WORD address = e3_Address(static_cast<e3_varObject*>(object));
  return extension->SetParam(kParamMetadata, address, kValueInterface) != 0;
}

e3_varObject* GetMetaObject(e3_EXTENSION* extension, int add) {
  if (extension == nullptr) return nullptr;
  e3_varObject* held = stHeld<e3_varObject>(extension, kParamMetadata);
  if (held != nullptr || !add) return held;
  const e3_var created = stNewObject();
  // `created` drops its reference on return, so the host must have taken its own in SetParam.
  // After a refusal the new object ends here.
  return stSetMetaObject(extension, created) ? static_cast<e3_varObject*>(created) : nullptr;
}

// What an older host kept in a slot of its own; `key` begins with the slot.
static e3_var stOldMeta(e3_EXTENSION* slot, e3_var key) {
  e3_var all(stHeld<e3_varObject>(slot, kParamMetadata), /*addReference=*/true);
  if (key.Type() != kVarArray) return all;
  // `key` may share its array with the caller's variant, so it is detached before the slot is
  // removed. [24578, "Basic", "Colour"] becomes ["Basic", "Colour"].
  key.MakeUnique(1);
  key.Remove(0);
  return *all.At(key);
}

e3_var GetMeta(e3_EXTENSION* extension, e3_var key, int add) {
  if (extension == nullptr) return e3_var();
  const bool isPath = key.Type() == kVarArray && key.size() > 0;
  const int slot = static_cast<int>(isPath ? *key.At(0) : key);
  if (stIsOldSlot(slot)) {
    // An empty old slot is no failure: the search goes on below with the same key.
    if (auto* old = stHeld<e3_EXTENSION>(extension, slot)) return stOldMeta(old, key);
  }

  e3_varObject* metadata = GetMetaObject(extension, add);
  if (metadata == nullptr) return e3_var();
  e3_var all(metadata, /*addReference=*/true);
  // At makes a missing entry, whereas Lookup leaves the object as it is.
  e3_var* entry = add ? all.At(key) : all.Lookup(key);
  if (entry == nullptr) return e3_var();
  const bool holdsObject = static_cast<e3_REFSOURCE*>(*entry) != nullptr;
  // With `add`, a text or number found here gives way to a new object; without it the caller gets
  // void.
  if (add && !holdsObject) *entry = stNewObject();
  return add || holdsObject ? *entry : e3_var();
}

e3_varObject* GetMetaData(e3_EXTENSION* extension, const e3_var& key, int add) {
  return static_cast<e3_varObject*>(GetMeta(extension, key, add));
}

bool SetMeta(e3_EXTENSION* extension, const e3_var& key, const e3_var& value) {
  if (extension == nullptr) return false;
  // A void key names the object of all headings itself, so the host is asked to take the value in
  // its place.
  if (key.Type() == kVarVoid) return stSetMetaObject(extension, value);
  e3_varObject* metadata = GetMetaObject(extension, /*add=*/1);
  if (metadata == nullptr) return false;
  *e3_var(metadata, /*addReference=*/true).At(key) = value;
  return true;
}

bool SetMetaData(e3_EXTENSION* extension, const e3_var& key, e3_varObject* value) {
  return SetMeta(extension, key, e3_var(value, /*addReference=*/true));
}

bool ContainsObjectMetaData(e3_EXTENSION* extension) {
  if (extension == nullptr) return false;
  return GetMetaData(extension, e3_var(), /*add=*/0) != nullptr ||
         extension->GetParam(kParamOldMetadata + 1, 0, kValueInterface) != 0 ||
         extension->GetParam(kParamOldMetadata + 3, 0, kValueInterface) != 0;
}
