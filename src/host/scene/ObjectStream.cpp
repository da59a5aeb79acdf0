/*
 * Turns numbers, texts and counted objects into bytes and back, all of them passing through
 * ReadBytes and WriteBytes, where a failure stops the traffic. In writing, an open chunk diverts
 * the bytes to `pending`, and closing the outermost one sends them on. In reading, NextChunkId
 * records where a chunk ends, ReadBytes keeps within that end, and EndChunk passes over the
 * remainder. WriteObject numbers objects in the order in which they are first met, and ReadObject
 * relies on the same order.
 */
#include "host/scene/ObjectStream.h"

#include <algorithm>
#include <cstring>

#include "foundation/QvLimits.h"
#include "host/scene/HostText.h"
#include "host/scene/VarArray.h"
#include "host/scene/VarObject.h"

static const std::size_t kPieceSize = 65536;     // lengths are claims: memory grows as bytes arrive
// Two bytes of id and four of length, just what BeginChunk writes.
static const std::uint64_t kChunkHeader = 6;

ObjectStream::ObjectStream(e3_STREAM& stream, e3_REFSOURCE* root) : below(stream) {
  // The root takes number 0 in both directions. It stays incomplete, so a reference to it loads as
  // null and the destructor does not release it.
  if (root == nullptr) return;
  written.emplace(root, 0);
  loaded.push_back({root, false});
}

ObjectStream::~ObjectStream() {
  for (const Loaded& entry : loaded)
    if (entry.isComplete) entry.object->Release();
}

bool ObjectStream::IsTypeOf(const char* name) {
  return strcasecmp(name, "ObjectStream") == 0 || e3_STREAM::IsTypeOf(name);
}

// An object inside another is handed the outer ObjectStream as its stream. Taking that over keeps
// the numbering and the open chunks; a new one would count from 0 again, and `root` is ignored in
// that case.
ObjectStreamOf::ObjectStreamOf(e3_STREAM* given, e3_REFSOURCE* root) {
  stream = given->IsTypeOf("ObjectStream") ? static_cast<ObjectStream*>(given)
                                           : &own.emplace(*given, root);
}

// --- Bytes and numbers --------------------------------------------------------------------------

bool ObjectStream::ReadBytes(void* buffer, std::size_t size) {
  // Checking the innermost chunk is enough, since NextChunkId lets none reach past the one around
  // it.
  if (!reading.empty() && size > reading.back().end - position) hasFailed = true;
  if (hasFailed) return false;
  const std::size_t read = size == 0 ? 0 : below.Read(size, buffer, 1);
  position += read;
  if (read != size) hasFailed = true;
  return !hasFailed;
}

bool ObjectStream::WriteBytes(const void* bytes, std::size_t size) {
  if (hasFailed) return false;
  if (!writing.empty()) {
    pending.append(static_cast<const char*>(bytes), size);
  } else if (size != 0 && below.Write(bytes, size) != size) {
    hasFailed = true;
  }
  return !hasFailed;
}

// Shifting makes the result independent of the machine's byte order: the bytes 34 12 give 0x1234.
template <class Word>
static Word stFromBytes(const unsigned char* bytes) {
  Word value = 0;
  for (std::size_t i = 0; i < sizeof value; ++i) value |= Word(Word(bytes[i]) << 8 * i);
  return value;
}

template <class Word>
static void stToBytes(Word value, unsigned char* bytes) {
  for (std::size_t i = 0; i < sizeof value; ++i)
    bytes[i] = static_cast<unsigned char>(value >> 8 * i);
}

bool ObjectStream::ReadWord16(std::uint16_t& value) {
  unsigned char bytes[2];
  if (!ReadBytes(bytes, sizeof bytes)) return false;
  value = stFromBytes<std::uint16_t>(bytes);
  return true;
}

bool ObjectStream::WriteWord16(std::uint16_t value) {
  unsigned char bytes[2];
  stToBytes(value, bytes);
  return WriteBytes(bytes, sizeof bytes);
}

bool ObjectStream::ReadWord32(std::uint32_t& value) { return ReadArray(&value, 1, 4); }
bool ObjectStream::WriteWord32(std::uint32_t value) { return WriteArray(&value, 1, 4); }

// `size` must be 4 or 8, the room in `bytes`. The numbers may be floats or doubles, so their bits
// are copied with memcpy. Elements read before a failure stay stored.
bool ObjectStream::ReadArray(void* buffer, int count, int size) {
  char* out = static_cast<char*>(buffer);
  for (int i = 0; i < count; ++i, out += size) {
    unsigned char bytes[8];
    if (!ReadBytes(bytes, size)) return false;
    if (size == 4) {
      const auto word = stFromBytes<std::uint32_t>(bytes);
      std::memcpy(out, &word, sizeof word);
    } else {
      const auto word = stFromBytes<std::uint64_t>(bytes);
      std::memcpy(out, &word, sizeof word);
    }
  }
  return true;
}

bool ObjectStream::WriteArray(const void* numbers, int count, int size) {
  const char* in = static_cast<const char*>(numbers);
  for (int i = 0; i < count; ++i, in += size) {
    unsigned char bytes[8];
    if (size == 4) {
      std::uint32_t word;
      std::memcpy(&word, in, sizeof word);
      stToBytes(word, bytes);
    } else {
      std::uint64_t word;
      std::memcpy(&word, in, sizeof word);
      stToBytes(word, bytes);
    }
    if (!WriteBytes(bytes, size)) return false;
  }
  return true;
}

// --- Small numbers and texts --------------------------------------------------------------------

bool ObjectStream::WriteLittleInt(int value) {
  // 0xFF is never the first byte of a number from 0 up, whose highest is 0xFD, so it can stand for
  // all negative ones.
  char bytes[6] = {'\xFF'};
  return WriteBytes(bytes, value < 0 ? 1 : WideCharToUTF8(value, bytes));
}

bool ObjectStream::ReadLittleInt(int& value) {
  unsigned char lead = 0;
  if (!ReadBytes(&lead, 1)) return false;
  value = lead < 0x80 ? lead : -1;
  if (lead < 0x80 || lead >= 0xFE) return true;

  // Continuation bytes in the place of the first one count as the start of a pair.
  const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : lead < 0xF8 ? 3 : lead < 0xFC ? 4 : 5;
  // The mask keeps the value bits of the first byte: for C2 80 one byte follows, 0xC2 & 0x1F is 2,
  // and 2 << 6 | 0 is 128. Five following bytes give at most 31 bits, so the result is not
  // negative.
  unsigned int bits = lead & (0x3Fu >> following);
  for (int i = 0; i < following; ++i) {
    unsigned char next = 0;
    if (!ReadBytes(&next, 1)) return false;
    bits = bits << 6 | (next & 0x3F);
  }
  value = static_cast<int>(bits);
  return true;
}

bool ObjectStream::WriteString(const char* text, int length) {
  if (length < 0) length = static_cast<int>(std::strlen(text));
  return WriteLittleInt(length) && WriteBytes(text, length);
}

// The -1 stands where a text has its length, which is how ReadStringOrAtom tells the two apart.
bool ObjectStream::WriteAtom(int number) { return WriteLittleInt(-1) && WriteLittleInt(number); }

bool ObjectStream::ReadStringOrAtom(std::string& text, bool& isAtom, int* atom) {
  int length = 0;
  if (!ReadLittleInt(length)) return false;
  isAtom = length < 0;
  if (isAtom) {
    int number = 0;
    if (!ReadLittleInt(number)) return false;
    if (atom != nullptr) *atom = number;
    text = "#" + std::to_string(number);
    return true;
  }
  // Gathered apart, so that `text` keeps its old value when the bytes run out.
  std::string read;
  for (std::size_t left = length; left > 0;) {
    const std::size_t piece = std::min(left, kPieceSize);
    read.resize(read.size() + piece);
    if (!ReadBytes(&read[read.size() - piece], piece)) return false;
    left -= piece;
  }
  text.swap(read);
  return true;
}

// --- Chunks -------------------------------------------------------------------------------------

void ObjectStream::BeginChunk(std::uint16_t id) {
  // This comes before the header, because WriteBytes sends bytes to `pending` only while a chunk
  // is open.
  writing.push_back(pending.size());
  WriteWord16(id);
  WriteWord32(0);   // the length; see EndChunk
}

bool ObjectStream::EndChunk() {
  if (!writing.empty()) {
    const std::size_t start = writing.back();
    writing.pop_back();
    // After a failure BeginChunk still opens chunks but adds no bytes, so `pending` may be too
    // short for the header below. The chunk is popped first to keep the pairs matched.
    if (hasFailed) return false;
    // A chunk that begins at 10, with 20 bytes pending, holds 20 - 10 - 6 = 4 bytes.
    const std::size_t length = pending.size() - start - kChunkHeader;
    if (length > 0xFFFFFFFF) hasFailed = true;
    stToBytes(static_cast<std::uint32_t>(length),
              reinterpret_cast<unsigned char*>(&pending[start + 2]));
    if (!writing.empty()) return !hasFailed;
    // No chunk is open any more, so WriteBytes now reaches the stream below, and the next chunk
    // starts at 0 in an empty `pending`.
    const std::string whole = std::move(pending);
    pending.clear();
    return WriteBytes(whole.data(), whole.size());
  }
  if (reading.empty()) return false;
  char skipped[4096];
  // What the caller left unread is consumed, so the next read begins right after this chunk.
  while (!hasFailed && position < reading.back().end)
    ReadBytes(skipped, std::min<std::uint64_t>(sizeof skipped, reading.back().end - position));
  reading.pop_back();
  return !hasFailed;
}

bool ObjectStream::HasChunk() const {
  if (hasFailed) return false;
  return reading.empty() ? !isUsed : reading.back().end - position >= kChunkHeader;
}

std::uint16_t ObjectStream::NextChunkId() {
  isUsed = true;
  std::uint16_t id = 0;
  std::uint32_t length = 0;
  if (!ReadWord16(id) || !ReadWord32(length)) return 0;
  // An outermost chunk has nothing to be measured against; a false length there shows when the
  // stream ends early. On failure no chunk is opened.
  if (!reading.empty() && length > reading.back().end - position) {
    hasFailed = true;
    return 0;
  }
  reading.push_back({position, position + length});
  return id;
}

// The whole length, which does not shrink as the chunk is read.
std::uint32_t ObjectStream::ChunkSize() const {
  return reading.empty() ? 0
                         : static_cast<std::uint32_t>(reading.back().end - reading.back().start);
}

// --- References ---------------------------------------------------------------------------------

// In the chunk of a reference stand the object's number and, the first time, its kind and its own
// chunk.
void ObjectStream::WriteObject(e3_REFSOURCE* object, e3_CONTEXT* context) {
  BeginChunk(kChunkReference);
  const int kind = object->IsTypeOf("VARARRAY") ? kVarArray
                   : object->IsTypeOf("VAROBJECT") ? kVarObject : kVarVoid;
  if (kind != kVarVoid) {
    // The object gets the next free number before it is saved, so a reference back to it from
    // inside writes just the number, and rings end. An object of another kind leaves the chunk
    // empty, which ReadObject takes as null.
    const auto [entry, isNew] = written.emplace(object, static_cast<int>(written.size()));
    WriteLittleInt(entry->second);
    if (isNew) {
      WriteLittleInt(kind);
      ++nesting;
      // The depth is tested before the call, which bounds the recursion.
      if (nesting > kMaxNesting || object->Save(this, context) != 1) hasFailed = true;
      --nesting;
    }
  }
  EndChunk();
}

e3_REFSOURCE* ObjectStream::ReadObject(e3_CONTEXT* context) {
  if (ChunkSize() == 0) return nullptr;
  int number = 0;
  if (!ReadLittleInt(number) || number < 0) return nullptr;
  const std::size_t index = number;
  if (index < loaded.size()) {
    // The object is still being loaded further up the call chain, so this reference would close a
    // ring.
    if (!loaded[index].isComplete) return nullptr;
    loaded[index].object->AddRef();
    return loaded[index].object;
  }
  int kind = 0;
  // A new object must carry the very next number; a gap gives null.
  if (index != loaded.size() || !ReadLittleInt(kind)) return nullptr;
  e3_REFSOURCE* object = kind == kVarArray    ? static_cast<e3_REFSOURCE*>(CreateVarArray())
                         : kind == kVarObject ? static_cast<e3_REFSOURCE*>(CreateVarObject())
                                              : nullptr;
  // Entered before Load, so that objects inside get the following numbers. An unknown kind takes
  // its number as well, or the later ones would shift.
  loaded.push_back({object, false});
  if (object == nullptr) return nullptr;
  ++nesting;
  if (nesting > kMaxNesting || object->Load(this, context) != 1) hasFailed = true;
  --nesting;
  // Set even when Load failed, so that the destructor releases the object. The entry is looked up
  // anew because Load may have grown the vector.
  loaded[index].isComplete = true;
  // One reference stays with `loaded`, the other goes to the caller.
  object->AddRef();
  return object;
}
