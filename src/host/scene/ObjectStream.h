/// The form in which a host saves metadata and other values.  It stands on any stream of the host:
/// numbers have their lowest byte first, and a chunk is its id (16 bits), the length of what it
/// holds (32 bits), then that.
///
///     ObjectStreamOf out(stream, this);   // takes over one that is an ObjectStream already
///     out->BeginChunk(kChunkArray);
///     ...
///     out->EndChunk();
///     return out->HasFailed() ? -4 : 1;
///
/// An object is written once, inside the first reference to it; later references hold its number.
/// So what was shared is shared again after loading.  Arrays and keyed objects alone can be made
/// again; any other object becomes a null reference, and so does one to an object that is not
/// complete yet, since rings of counted objects would never end.
///
/// After a first failure nothing more is read or written.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "host/interface/e3_API.h"
#include "host/interface/e3_varObject.h"

enum EObjectChunk : std::uint16_t {
  kChunkReference = 0x1010,
  kChunkArray = 0x1011,        // a count and the elements
  kChunkObject = 0x1012,       // a count, then keys and values
  kChunkElement = 0x1013,      // a single element or entry: read, but never written
  kChunkEntry = 0x1014,
  kChunkNoReference = 0x1015   // empty
};

class ObjectStream final : public e3_STREAM {
 public:
  /// `root` is the object that is saved or loaded itself, if any.
  ObjectStream(e3_STREAM& below, e3_REFSOURCE* root);
  ~ObjectStream();

  bool HasFailed() const { return hasFailed; }
  void Fail() { hasFailed = true; }

  // Each answers false when not all could be read or written.
  bool ReadBytes(void* buffer, std::size_t size);
  bool WriteBytes(const void* bytes, std::size_t size);
  bool ReadWord16(std::uint16_t& value);
  bool WriteWord16(std::uint16_t value);
  bool ReadWord32(std::uint32_t& value);
  bool WriteWord32(std::uint32_t value);
  bool ReadFloat(float& value) { return ReadArray(&value, 1, 4); }
  bool WriteFloat(float value) { return WriteArray(&value, 1, 4); }
  /// Numbers of 4 or 8 bytes.
  bool ReadArray(void* buffer, int count, int size);
  bool WriteArray(const void* numbers, int count, int size);

  /// In 1 to 6 bytes, as UTF-8 writes a character.  Any negative number is read back as -1.
  bool ReadLittleInt(int& value);
  bool WriteLittleInt(int value);

  /// A text of `length` bytes, or up to its end when `length` is -1; and a number in its place.
  bool WriteString(const char* text, int length);
  bool WriteAtom(int number);
  /// Reads either.  A number gives the text "#" and its digits, and goes to `atom` where given.
  bool ReadStringOrAtom(std::string& text, bool& isAtom, int* atom = nullptr);

  void BeginChunk(std::uint16_t id);   // for writing
  bool EndChunk();                     // the last one that was opened, with what is left to read
  bool HasChunk() const;               // a stream holds one, a chunk those that fit
  std::uint16_t NextChunkId();         // opens it; 0 when there is none
  std::uint32_t ChunkSize() const;     // of the chunk that is read; 0 outside

  void WriteObject(e3_REFSOURCE* object, e3_CONTEXT* context);
  /// Inside an open kChunkReference.  The caller's reference, or null.
  e3_REFSOURCE* ReadObject(e3_CONTEXT* context);

  // As the stream that an object inside another is handed.
  void DeleteThis() override {}   // it lives as long as a call
  const char* GetInterfaceName() override { return "ObjectStream"; }
  bool IsTypeOf(const char* name) override;
  int Seek(std::int64_t, int) override { return -1; }
  std::int64_t Tell() override { return static_cast<std::int64_t>(position); }
  e3_WORD Write(const void* data, e3_WORD size) override { return WriteBytes(data, size) * size; }
  e3_WORD Read(e3_WORD size, void* buffer, int) override { return ReadBytes(buffer, size) * size; }

 private:
  struct Chunk {
    std::uint64_t start = 0;
    std::uint64_t end = 0;   // of one that is read
  };
  struct Loaded {
    e3_REFSOURCE* object = nullptr;
    bool isComplete = false;
  };

  e3_STREAM& below;
  bool hasFailed = false;
  std::uint64_t position = 0;              // bytes read
  std::vector<Chunk> reading;
  std::vector<std::size_t> writing;        // where in `pending` the open chunks begin
  std::string pending;                     // lengths are known at the end of a chunk only
  unsigned int nesting = 0;
  bool isUsed = false;                     // the one chunk of a stream was opened
  std::unordered_map<const e3_REFSOURCE*, int> written;
  std::vector<Loaded> loaded;              // by their numbers; all but the root hold a reference
};

/// The ObjectStream that a caller handed on, or a new one around a plain stream.
class ObjectStreamOf {
 public:
  explicit ObjectStreamOf(e3_STREAM* stream, e3_REFSOURCE* root = nullptr);
  ObjectStream* operator->() const { return stream; }
  ObjectStream& operator*() const { return *stream; }

 private:
  std::optional<ObjectStream> own;
  ObjectStream* stream = nullptr;
};
