/*
 * Holds one set of hooks for the whole program and hands each request on to its hook, arguments
 * and answer unchanged. A setter replaces the earlier hook instead of adding to it. Hooks are
 * looked up at each request, so a change counts from the next one.
 */
#include "prc/reading/QvFileUUIDStatus.h"

static struct {
  QvCheckFUUIDStatusHook check = nullptr;
  QvLoadFUUIDStatusHook load = nullptr;
  QvSaveFUUIDStatusHook save = nullptr;
} theHooks;

void SetCheckFUUIDStatus(QvCheckFUUIDStatusHook hook) { theHooks.check = hook; }
void SetLoadFUUIDStatus(QvLoadFUUIDStatusHook hook) { theHooks.load = hook; }
void SetSaveFUUIDStatus(QvSaveFUUIDStatusHook hook) { theHooks.save = hook; }

int CheckFUUIDStatus(const QvString& source, const QvString& target,
                     const QvSArray<QvString>& fileNames, QvSArray<QvFileUUIDStatus>& statuses) {
  return theHooks.check ? theHooks.check(source, target, fileNames, statuses) : 0;
}

int LoadFUUIDStatus(const QvString& store, QvSArray<QvFileUUIDStatus>& statuses) {
  return theHooks.load ? theHooks.load(store, statuses) : 0;
}

int SaveFUUIDStatus(const QvString& store, const QvSArray<QvFileUUIDStatus>& statuses) {
  return theHooks.save ? theHooks.save(store, statuses) : 0;
}
