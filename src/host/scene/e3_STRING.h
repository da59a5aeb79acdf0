/// A name as the host has it: wide characters in a block of their own.  An empty one has no block
/// and holds no text at all, so it equals no text, not even the empty one.
///
///     e3_STRING name(L"wheel");
///     if (name == L"wheel") ...
///
/// Narrow texts are in the multibyte form of the current locale.  Set and Add answer false when
/// there is no memory; the string then stays as it was.  A text may come out of the string itself.
#pragma once

class e3_STREAM;

class e3_STRING {
 public:
  e3_STRING() = default;
  explicit e3_STRING(const wchar_t* text) { Set(text); }
  explicit e3_STRING(const char* text) { Set(text); }
  e3_STRING(const e3_STRING& other) { Set(other); }
  ~e3_STRING() { Done(); }
  e3_STRING& operator=(const e3_STRING& other) { return Set(other), *this; }
  e3_STRING& operator=(const wchar_t* text) { return Set(text), *this; }

  void Done();   // empties the string

  int Length() const { return block == nullptr ? 0 : block->length; }
  /// The characters and a terminator, or null when there are none.
  wchar_t* GetBuffer() const { return block == nullptr ? nullptr : block->text; }
  const char* GetCStr() const;   // the same bytes; an empty text when there are none

  /// Makes room for `length` characters, which are the caller's to write.  What was there stays.
  bool ReAlloc(int length);

  // A null text counts as an empty one.
  bool Set(const wchar_t* text);
  bool Set(const e3_STRING& other) { return Set(other.GetBuffer()); }
  bool Set(const char* text);
  bool Add(wchar_t character);   // false for 0, which adds nothing
  bool Add(const wchar_t* text);
  bool Add(const e3_STRING& other) { return Add(other.GetBuffer()); }
  bool Add(const char* text);

  // 0 for equal texts, else -1 or 1.  An empty string stands before all others.
  int Compare(const wchar_t* text) const;
  int Compare(const e3_STRING& other) const;
  int CompareNoCase(const e3_STRING& other) const;

  bool IsNumeric() const;   // digits alone
  // The number that the text begins with.  `failed`, when given, tells whether the string is empty.
  double ToFloat(bool* failed = nullptr) const;
  int ToInt(bool* failed = nullptr) const;

  /// Copies the text, cut to `count` - 1 characters, and returns how many were copied.
  int Get(wchar_t* buffer, int count) const;
  /// Converts the text, cut to `size` - 1 bytes.  Returns `size`, or 0 for an empty string.
  int Get(char* buffer, int size) const;

  /// The first 32,767 characters: as bytes where all fit, else as UTF-16.  In a chunk of its own
  /// when its id is not 0, and an empty string then writes nothing (see ObjectStream.h).  Load
  /// opens no chunk.  Save answers 0 for an empty string, else 1.
  int Save(e3_STREAM* stream, unsigned short chunkId) const;
  int Load(e3_STREAM* stream);

  /// A copy that the caller deletes, or null when the string is empty.
  wchar_t* NewStr() const;

 private:
  struct Block {   // from the C heap
    int length;
    wchar_t text[1];   // and the others, with a terminator
  };

  static Block* Allocate(Block* old, int length);
  bool Join(int kept, const wchar_t* text);

  Block* block = nullptr;
};

bool operator==(const e3_STRING& a, const wchar_t* text);
