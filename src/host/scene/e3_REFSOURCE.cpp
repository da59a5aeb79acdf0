// The part of the host's interface that every object brings itself: telling others what happens
// to it.
#include "host/interface/e3_varObject.h"

#include <vector>

#include "host/scene/Collection.h"

enum { kSourceEnds = 1, kTargetAdded = 2, kTargetRemoved = 3, kEndRelation = 0x100 };

bool e3_REFTARGET::IsTypeOf(const char* name) {
  return strcasecmp(name, "e3_reftarget") == 0 || e3_EXTENSION::IsTypeOf(name);
}

int e3_REFTARGET::OnNotify(e3_REFSOURCE*, unsigned int, e3_WORD) { return 0; }

bool e3_REFSOURCE::IsTypeOf(const char* name) {
  return strcasecmp(name, "e3_refsource") == 0 || e3_REFTARGET::IsTypeOf(name);
}

bool e3_REFSOURCE::AddRefTarget(e3_REFTARGET* target) {
  if (target == nullptr) return false;
  if (targets == nullptr) targets = Collection::Create(32, 16);
  if (targets == nullptr || targets->IndexOf(target) >= 0 || targets->Insert(target) < 0)
    return false;
  target->OnNotify(this, kTargetAdded, 0);
  return true;
}

bool e3_REFSOURCE::RemoveRefTarget(e3_REFTARGET* target) {
  const int index = targets == nullptr ? -1 : targets->IndexOf(target);
  if (index < 0) return false;
  targets->AtDelete(index);
  if (targets->GetCount() == 0) {
    targets->Release();
    targets = nullptr;
  }
  // Told last, so that two targets that remove each other come to an end.
  target->OnNotify(this, kTargetRemoved, 0);
  return true;
}

bool e3_REFSOURCE::Notify(unsigned int code, e3_WORD data) {
  if (targets == nullptr) return false;
  std::vector<e3_REFTARGET*> listed;
  for (int i = 0; i < targets->GetCount(); ++i)
    listed.push_back(static_cast<e3_REFTARGET*>(targets->At(i)));
  for (e3_REFTARGET* target : listed) {
    // One target's answer may be to remove, and to end, another.
    if (targets == nullptr || targets->IndexOf(target) < 0) continue;
    if (target->OnNotify(this, code, data) & kEndRelation) RemoveRefTarget(target);
  }
  return true;
}

int e3_REFSOURCE::Save(e3_STREAM*, e3_CONTEXT*) { return -4; }   // nothing that streams

int e3_REFSOURCE::Load(e3_STREAM*, e3_CONTEXT*) { return -4; }

e3_REFSOURCE::~e3_REFSOURCE() {
  Notify(kSourceEnds, 0);
  if (targets != nullptr) targets->Release();
}
