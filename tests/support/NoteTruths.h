#pragma once

#include <string>

class ImportedScene;
class Json;

/// What is wrong with the notes, views and moved parts of a scene, a line for each fault, or an
/// empty text.  tests/import/data/notes/README.md tells how the truth is written.
///
/// Nothing is drawn that the truth does not tell of, nor does a view show another note.  Each
/// view's template is restored in turn, and at the end the scene is as it was.
std::string NotesFault(const Json& truth, ImportedScene& scene);
