/// A trace for developers: the scene that an import made, and its figures, as XML.  Nothing in the
/// plug-in switches it on.  To see what becomes of a file, call it around the walk over the model:
///
///     initXMLlog(true, nullptr, L"bolt.prc");   // writes to /tmp/QuilmarTrace.xml
///     ProcessModelFile(...);
///     endXMLlog(&helper);
#pragma once

#include <cstdio>

class QvNuvoGlobalHelper;

void setActiveLogFile(bool active);
bool bActiveLogfile();

/// Starts the clock and, when `active`, the document: in `stream`, which stays the caller's, or,
/// for null, in a new file.
void initXMLlog(bool active, std::FILE* stream, const wchar_t* cadFile);

/// Writes a piece of the document, at most 2,599 characters, while the log is active.
void printXMLlog(const wchar_t* format, ...);

/// Writes the current scene and ends the document.  The helper may be null.
void endXMLlog(const QvNuvoGlobalHelper* globalHelper);
