#pragma once

#include <string>

/// The text of a key such as "STEP:2550" (catalogue and number) in the user's language, or the
/// default itself when no catalogue has one.  The directory "VRELMSGS" holds one file for each
/// catalogue and language, "STEP.fr"; the language is that of "VRELLNG".
///
///     message(vrel_gettxt(L"GENERAL:4", L"  %d ERRORS\n"), errors);
///
/// A text that takes other arguments than its default is not used, so what comes back is always
/// as safe a format as the default.  It lasts until 20 further texts have been found.
const wchar_t* vrel_gettxt(const wchar_t* key, const wchar_t* defaultText);

/// Forgets all catalogues; the next text looks at the environment again.
void gettxt_free();

/// This platform has no resource library to hold texts: loading one gives -1.
int qv_load_resource_library();
void qv_unload_resource_library();

/// What a catalogue file is made of: a header block, then the lines "number:text" in UTF-8, all
/// scrambled with this key in blocks of kCatalogueBlock bytes.
const int kCatalogueBlock = 256;
std::string QvCatalogueHeader(const wchar_t* name, const wchar_t* language);
std::string QvCatalogueKey();
