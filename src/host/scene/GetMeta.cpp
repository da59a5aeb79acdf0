#include "host/scene/GetMeta.h"

#include "host/interface/e3_parameters.h"
#include "host/scene/VarObject.h"

static bool stIsReference(const e3_var& value) {
  e3_REFSOURCE* object = nullptr;
  value.copy_to(object);
  return object != nullptr;
}

// A new empty object; the variant has its only reference.
static e3_var stNewObject() { return e3_var(new VarObject, /*addReference=*/false); }

// Lent: the extension keeps the object alive.
static e3_varObject* stMetadata(e3_EXTENSION* extension, int add) {
  const e3_WORD held = extension->GetParam(kParamMetadata, 0, kValueInterface);
  if (held != 0 || !add) return reinterpret_cast<e3_varObject*>(held);
  const e3_var created = stNewObject();
  e3_varObject* object = nullptr;
  created.copy_to(object);
  return extension->SetParam(kParamMetadata, e3_Address(object), kValueInterface) ? object
                                                                                  : nullptr;
}

e3_var GetMeta(e3_EXTENSION* extension, const char* name, int add) {
  e3_varObject* metadata = extension == nullptr ? nullptr : stMetadata(extension, add);
  if (metadata == nullptr) return e3_var();
  e3_var* entry = add ? metadata->At(name) : metadata->Lookup(name);
  if (entry == nullptr) return e3_var();
  if (add && !stIsReference(*entry)) *entry = stNewObject();
  return stIsReference(*entry) ? *entry : e3_var();
}
