/// The plug-in's entry point: the host finds it by name, registers the plug-in through it, and
/// asks it for names and versions.  Everything else in the plug-in reaches the host's services
/// through `api`.
#pragma once

#include "host/interface/e3_API.h"

/// See e3_MESSAGE for what it is sent.
extern "C" e3_DLLFUNC E3DLLFunc;

/// How the host knows the importer and the plug-in's icon.
extern "C" const plain::e3_GUID IID_FT_NUVO;
extern "C" const plain::e3_GUID IID_FT_NUVO_ICON;

/// Set when the host registers the plug-in, which comes before any other use of them.
extern e3_API* api;         // the host's, never released
extern e3_WORD hInstance;   // the plug-in's handle in the host
extern e3_WORD e3_language;

/// The host's text number `id` in the user's language, lent.
const wchar_t* e3Str(int id);

/// The plug-in brings no texts of its own, so there is never one to give: the buffer stays as it
/// is, and names that depend on a text are left out.
inline bool GetLocalizedString(int /*id*/, wchar_t* /*buffer*/, int /*capacity*/) { return false; }
