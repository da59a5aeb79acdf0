#pragma once

class QvDeserialization;

/// The fonts that the markups of a file structure name.
class QvMarkupSerializationHelper {
 public:
  /// Reads the table of fonts and their sizes.  1, or 0 with the reader's error set.
  int DeserializePublic(QvDeserialization* reader);
};
