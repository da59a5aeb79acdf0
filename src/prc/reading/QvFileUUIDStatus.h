#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"
#include "prc/reading/QvSerializationUUID.h"

/// What is known about a file structure that may lie in a file of its own.
struct QvFileUUIDStatus {
  QvSerializationUUID uuid;
  QvString fileName;
  int status = 1;   // 3 when the header marks the file structure; others are the hooks' own
};

// A program that keeps such lists installs these hooks; null takes one away.  Without a hook, what
// calls it answers 0 and changes nothing.
using QvCheckFUUIDStatusHook = int (*)(const QvString& source, const QvString& target,
                                       const QvSArray<QvString>& fileNames,
                                       QvSArray<QvFileUUIDStatus>& statuses);
using QvLoadFUUIDStatusHook = int (*)(const QvString& store, QvSArray<QvFileUUIDStatus>& statuses);
using QvSaveFUUIDStatusHook = int (*)(const QvString& store,
                                      const QvSArray<QvFileUUIDStatus>& statuses);
void SetCheckFUUIDStatus(QvCheckFUUIDStatusHook hook);
void SetLoadFUUIDStatus(QvLoadFUUIDStatusHook hook);
void SetSaveFUUIDStatus(QvSaveFUUIDStatusHook hook);

int CheckFUUIDStatus(const QvString& source, const QvString& target,
                     const QvSArray<QvString>& fileNames, QvSArray<QvFileUUIDStatus>& statuses);
int LoadFUUIDStatus(const QvString& store, QvSArray<QvFileUUIDStatus>& statuses);
int SaveFUUIDStatus(const QvString& store, const QvSArray<QvFileUUIDStatus>& statuses);
