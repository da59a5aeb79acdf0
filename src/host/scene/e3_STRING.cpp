/*
 * Keeps a wide string in one allocated block with its length, or no block when there is no text.
 * Set and Add pass text that is not empty to Join, which fills a new block before it frees the old
 * one, so a failed allocation leaves the string as it was. Narrow text is first converted to a
 * temporary wide copy. Save and Load carry the text as bytes or as UTF-16, and the sign of the
 * stored length tells which.
 */
#include "host/scene/e3_STRING.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cwchar>
#include <memory>
#include <string>
#include <vector>

#include "host/scene/HostText.h"
#include "host/scene/ObjectStream.h"

e3_STRING::Block* e3_STRING::Allocate(Block* old, int length) {
  const std::size_t size = sizeof(Block) + sizeof(wchar_t) * static_cast<std::size_t>(length);
  // With a null old block this is a plain allocation. When it fails, the old block stays valid,
  // and ReAlloc relies on that to keep the string.
  Block* block = static_cast<Block*>(std::realloc(old, size));
  if (block != nullptr) block->length = length;
  return block;
}

void e3_STRING::Done() {
  std::free(block);
  block = nullptr;
}

const char* e3_STRING::GetCStr() const {
  return block == nullptr ? "" : reinterpret_cast<const char*>(block->text);
}

bool e3_STRING::ReAlloc(int length) {
  // Both cases free the block, but only a length of 0 counts as success.
  if (length <= 0) {
    Done();
    return length == 0;
  }
  Block* moved = Allocate(block, length);
  if (moved == nullptr) return false;
  block = moved;
  return true;
}

// The first `kept` characters, then a text.  The old block ends last: the text may stand in it.
bool e3_STRING::Join(int kept, const wchar_t* text) {
  const std::size_t added = std::wcslen(text);
  // Compared this way round, the sum cannot overflow before it is checked.
  if (added > static_cast<std::size_t>(INT_MAX - kept)) return false;
  Block* joined = Allocate(nullptr, kept + static_cast<int>(added));
  if (joined == nullptr) return false;
  if (kept > 0) std::wmemcpy(joined->text, block->text, kept);
  // The extra character is the terminator, which the length leaves out.
  std::wmemcpy(joined->text + kept, text, added + 1);
  Done();
  block = joined;
  return true;
}

bool e3_STRING::Set(const wchar_t* text) {
  if (text != nullptr && *text != 0) return Join(0, text);
  Done();
  return true;
}

bool e3_STRING::Set(const char* text) {
  // The temporary lives until the whole expression ends, by which time Set has copied it.
  return Set(std::unique_ptr<wchar_t[]>(NewStrW(text)).get());
}

bool e3_STRING::Add(wchar_t character) {
  const wchar_t text[] = {character, 0};
  // A 0 is refused, whereas adding an empty text succeeds and changes nothing.
  return character != 0 && Add(text);
}

bool e3_STRING::Add(const wchar_t* text) {
  return text == nullptr || *text == 0 || Join(Length(), text);
}

bool e3_STRING::Add(const char* text) {
  return Add(std::unique_ptr<wchar_t[]>(NewStrW(text)).get());
}

int e3_STRING::Compare(const wchar_t* text) const {
  // A string without a block stands before any text, so the overload below deals with two such
  // strings itself.
  if (block == nullptr) return -1;
  return text == nullptr ? 1 : e3wcscmp(block->text, text);
}

int e3_STRING::Compare(const e3_STRING& other) const {
  return block == nullptr && other.block == nullptr ? 0 : Compare(other.GetBuffer());
}

int e3_STRING::CompareNoCase(const e3_STRING& other) const {
  if (block == nullptr || other.block == nullptr) return Compare(other);
  return my_wcscasecmp(block->text, other.block->text);
}

bool e3_STRING::IsNumeric() const {
  // Digits only: "-5" and "1.5" are not numeric.
  return block != nullptr && std::all_of(block->text, block->text + block->length,
                                         [](wchar_t c) { return c >= L'0' && c <= L'9'; });
}

double e3_STRING::ToFloat(bool* failed) const {
  if (failed != nullptr) *failed = block == nullptr;
  return block == nullptr ? 0.0 : std::wcstod(block->text, nullptr);
}

int e3_STRING::ToInt(bool* failed) const {
  // Set only for a string without a block: "abc" gives 0 and "12mm" gives 12, both with failed
  // false.
  if (failed != nullptr) *failed = block == nullptr;
  return block == nullptr ? 0 : static_cast<int>(std::wcstol(block->text, nullptr, 10));
}

int e3_STRING::Get(wchar_t* buffer, int count) const {
  if (strcpynW(buffer, block == nullptr ? L"" : block->text, count) == nullptr) return 0;
  return static_cast<int>(std::wcslen(buffer));
}

int e3_STRING::Get(char* buffer, int size) const {
  const int converted = WtoAex(block == nullptr ? L"" : block->text, buffer, size);
  return block == nullptr ? 0 : converted;
}

wchar_t* e3_STRING::NewStr() const { return ::NewStr(GetBuffer()); }

bool operator==(const e3_STRING& a, const wchar_t* text) { return a.Compare(text) == 0; }

// The most that a signed 16-bit length can hold.
static const int kLongestSaved = 32767;

int e3_STRING::Save(e3_STREAM* stream, unsigned short chunkId) const {
  ObjectStreamOf out(stream);
  if (Length() == 0) {
    // Outside a chunk, Load needs a length to read, so a 0 is written; with a chunk id, an empty
    // string leaves nothing in the stream.
    if (chunkId == 0) out->WriteWord16(0);
    return 0;
  }
  // As UTF-16, where a character beyond 16 bits takes two units, which stay together.
  std::vector<std::uint16_t> units;
  bool areBytes = true;
  for (int i = 0; i < Length(); ++i) {
    const unsigned int character = block->text[i];
    const bool isPair = character > 0xFFFF;
    // At 32766 units a single one still fits, but a pair does not, and the text is cut before it.
    if (units.size() + isPair >= kLongestSaved) break;
    // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 that pairs start from: 0x1F600
    // becomes 0xD83D and 0xDE00.
    if (isPair) units.push_back(static_cast<std::uint16_t>(0xD7C0 + (character >> 10)));
    units.push_back(static_cast<std::uint16_t>(isPair ? 0xDC00 | (character & 0x3FF) : character));
    areBytes = areBytes && character <= 0xFF;
  }
  const int length = static_cast<int>(units.size());
  if (chunkId != 0) out->BeginChunk(chunkId);
  // Three characters up to 0xFF are stored as 3 and three bytes; if one is above, as -3 and three
  // words.
  out->WriteWord16(static_cast<std::uint16_t>(areBytes ? length : -length));
  for (const std::uint16_t unit : units) {
    const unsigned char byte = static_cast<unsigned char>(unit);
    areBytes ? out->WriteBytes(&byte, 1) : out->WriteWord16(unit);
  }
  if (chunkId != 0) out->EndChunk();
  return 1;
}

int e3_STRING::Load(e3_STREAM* stream) {
  ObjectStreamOf in(stream);
  std::uint16_t word = 0;
  in->ReadWord16(word);
  // The cast brings the sign back: 65533 is -3, three words.
  const int length = static_cast<std::int16_t>(word);
  std::wstring text;
  for (int i = 0; i < std::abs(length); ++i) {
    std::uint16_t unit = 0;
    unsigned char byte = 0;
    // A stream that ends early leaves the characters read so far.
    if (!(length > 0 ? in->ReadBytes(&byte, 1) : in->ReadWord16(unit))) break;
    if (length > 0) unit = byte;
    // The upper six bits mark the halves of a pair. A single byte is too small to match, so byte
    // texts pass unchanged.
    const bool endsPair = unit >> 10 == 0xDC00 >> 10 && !text.empty() &&
                          static_cast<unsigned int>(text.back()) >> 10 == 0xD800 >> 10;
    if (endsPair) {
      // 0xD83D less 0xD7C0 is 0x7D; shifted and joined with the 0x200 of 0xDE00, it gives 0x1F600
      // again.
      text.back() = ((text.back() - 0xD7C0) << 10) | (unit & 0x3FF);
    } else {
      text.push_back(unit);
    }
  }
  Set(text.c_str());
  return 1;
}
