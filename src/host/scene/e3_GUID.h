/// Sixteen bytes that name an importer, an icon or a picture format to the host.
///
///     char text[e3_GUID::kTextSize];
///     id.ToStr(text);   // {33221100-5544-7766-9988-AABBCCDDEEFF}
#pragma once

#include "host/interface/plain.h"

class e3_STREAM;

struct e3_GUID : plain::e3_GUID {
  static constexpr int kTextSize = 39;   // with the terminator

  e3_GUID() = default;   // the null GUID
  e3_GUID(const plain::e3_GUID& guid) : plain::e3_GUID(guid) {}

  bool IsNull() const { return Compare(e3_GUID()); }
  void SetNull() { *this = e3_GUID(); }
  bool Compare(const plain::e3_GUID& other) const;   // true when all bytes are equal

  /// Writes the text form into a buffer of kTextSize bytes, and returns the buffer.
  char* ToStr(char* buffer) const;

  /// Reads the text form.  Returns false where groups are missing; these stay 0.
  bool FromStr(const char* text);
  bool FromStr(const wchar_t* text);

  /// In a chunk of its own when its id is not 0 (see ObjectStream.h); Load opens none.
  int Save(e3_STREAM* stream, unsigned short chunkId) const;
  int Load(e3_STREAM* stream);
};

inline bool operator==(const e3_GUID& a, const e3_GUID& b) { return a.Compare(b); }
