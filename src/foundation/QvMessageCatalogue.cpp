/*
 * Looks up translated texts in scrambled catalogue files. vrel_gettxt splits the key, stCatalogue
 * finds or loads the catalogue, stFindEntry scans its plain copy for the number, and the text is
 * converted, unescaped and compared with the default before it goes into one of a ring of static
 * buffers. Loaded catalogues stay in s_catalogues, which owns their streams until gettxt_free
 * closes them. A lookup that fails on the way gives the default text.
 */
#include "foundation/QvMessageCatalogue.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <memory>
#include <vector>

#include "foundation/QvFormat.h"
#include "foundation/QvMessages.h"
#include "foundation/QvScrambler.h"
#include "foundation/QvString.h"
#include "foundation/QvUnicode.h"
#include "foundation/QvUnix.h"

namespace {

const std::size_t kCatalogues = 256;
const std::size_t kLongestKey = 255;
const std::size_t kLongestPath = 1023;
const std::size_t kLongestText = 511;
const std::size_t kTexts = 20;

struct Catalogue {
  std::wstring name;
  std::FILE* stream = nullptr;  // null when the environment names no catalogues
};

std::vector<Catalogue> s_catalogues;

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

void stReportUnreadable(const wchar_t* path) {
  // Read first, before another call here can change errno.
  const std::string reason = std::strerror(errno);
  QvString report;
  report.Format(L"%s: %s\nUnable to read message file %s.\n\n", vrel_erreur(),
                QvString(reason.c_str()).val(), path);
  QvWriteText(stderr, report);
}

// Reads one block and turns it back into text; empty at the end of the file.
std::string stReadBlock(std::FILE* file) {
  unsigned char block[kCatalogueBlock];
  const std::size_t count = std::fread(block, 1, sizeof block, file);
  decodage_chaine(block, static_cast<int>(count), block);
  return std::string(reinterpret_cast<const char*>(block), count);
}

// The catalogue as plain text in a file without a name, or null.
std::FILE* stLoad(const wchar_t* name, const wchar_t* path, const wchar_t* language) {
  const File file(qvUnixFOpen(path, L"r"));
  if (!file) {
    stReportUnreadable(path);
    return nullptr;
  }
  File plain(vrel_tmpfile());
  const std::string key = QvCatalogueKey();
  // decodage_cle sets up the key that decodage_chaine works with, so it must come before the first
  // stReadBlock.
  if (!plain || !decodage_cle(reinterpret_cast<const unsigned char*>(key.data()),
                              static_cast<int>(key.size()))) {
    return nullptr;
  }
  // Name, language and the full 256 bytes must match, so a catalogue under another's name or a
  // cut-off header is refused.
  if (stReadBlock(file.get()) != QvCatalogueHeader(name, language)) return nullptr;
  for (std::string block; !(block = stReadBlock(file.get())).empty();) {
    std::fwrite(block.data(), 1, block.size(), plain.get());
  }
  // The caller now owns the stream; on the earlier ways out File closes it.
  return plain.release();
}

// The stream of a catalogue, loaded when it is first asked for.
std::FILE* stCatalogue(const wchar_t* name) {
  for (const Catalogue& catalogue : s_catalogues) {
    if (catalogue.name == name) return catalogue.stream;
  }
  if (s_catalogues.size() == kCatalogues) return nullptr;

  const wchar_t* directory = qvGetenv(L"VRELMSGS");
  const wchar_t* language = qvGetenv(L"VRELLNG");
  std::FILE* stream = nullptr;
  if (directory && language) {
    QvString path;
    path.Format(L"%s/%s.%s", directory, name, language);
    stream = stLoad(name, path.Left(kLongestPath), language);
    if (!stream) return nullptr;  // not kept: the file may be there next time
  }
  // Without the environment a null stream is kept as well, so the default comes back until
  // gettxt_free, even if the variables are set later.
  s_catalogues.push_back({name, stream});
  return stream;
}

// Finds "number:text" and gives the text, without the end of its line.
bool stFindEntry(std::FILE* stream, const std::string& number, std::string& text) {
  // The colon keeps "1" from matching a line "12:..."; of several lines with one number the first
  // wins.
  const std::string start = number + ':';
  char* line = nullptr;
  std::size_t room = 0;
  bool found = false;
  // The last search left the stream anywhere, and one that was just written must be repositioned
  // before it is read.
  std::rewind(stream);
  for (ssize_t length; !found && (length = getline(&line, &room, stream)) >= 0;) {
    found = line[0] != '#' && std::strncmp(line, start.c_str(), start.size()) == 0;
    if (found) text.assign(line + start.size(), length - start.size());
  }
  std::free(line);
  if (!text.empty() && text.back() == '\n') {
    text.pop_back();
    if (!text.empty() && text.back() == '\r') text.pop_back();
  }
  return found;
}

std::wstring stReplaceEscapes(const wchar_t* text) {
  static const wchar_t kLetters[] = L"bfnrtv";
  static const wchar_t kControls[] = L"\b\f\n\r\t\v";
  std::wstring result;
  for (; *text; ++text) {
    if (*text != L'\\') {
      result += *text;
    } else if (*++text) {
      const wchar_t* letter = std::wcschr(kLetters, *text);
      result += letter ? kControls[letter - kLetters] : *text;
    } else {
      break;  // a backslash at the very end says nothing
    }
  }
  return result;
}

}  // namespace

const wchar_t* vrel_gettxt(const wchar_t* key, const wchar_t* defaultText) {
  // wcstok writes into the text it splits, hence the copy. It skips repeated colons: "::STEP::2:3"
  // gives STEP and 2.
  std::wstring copy(key, std::min(std::wcslen(key), kLongestKey));
  wchar_t* rest = nullptr;
  const wchar_t* name = std::wcstok(&copy[0], L":", &rest);
  const wchar_t* number = name ? std::wcstok(nullptr, L":", &rest) : nullptr;
  if (!number) return defaultText;

  std::string entry;
  std::FILE* stream = stCatalogue(name);
  if (!stream || !stFindEntry(stream, QvToUTF8(number), entry)) return defaultText;
  QvString text;
  g_CopyUTF8ToQVString(entry.c_str(), text);
  if (text.IsNull()) return defaultText;

  const std::wstring found = stReplaceEscapes(text).substr(0, kLongestText);
  // Compared after unescaping and cutting, so it is the very text handed out that must take the
  // default's arguments.
  if (defaultText && !QvSameArguments(found.c_str(), defaultText)) return defaultText;

  static wchar_t texts[kTexts][kLongestText + 1];
  static std::size_t last = 0;
  last = (last + 1) % kTexts;
  return std::wcscpy(texts[last], found.c_str());
}

// Texts already handed out stay valid, since they lie in static buffers of their own.
void gettxt_free() {
  for (const Catalogue& catalogue : s_catalogues) {
    if (catalogue.stream) std::fclose(catalogue.stream);
  }
  s_catalogues.clear();
}

int qv_load_resource_library() { return -1; }

void qv_unload_resource_library() {}

std::string QvCatalogueHeader(const wchar_t* name, const wchar_t* language) {
  std::string header = "Message catalogue " + QvToUTF8(name) + ", language " + QvToUTF8(language);
  // Leaves two bytes for the newline and at least one zero, so the header fills exactly one block
  // however long the names are.
  header.resize(std::min<std::size_t>(header.size(), kCatalogueBlock - 2));
  header += '\n';
  header.resize(kCatalogueBlock);
  return header;
}

std::string QvCatalogueKey() {
  std::string key;
  unsigned int value = 2550;
  for (int i = 0; i < kCatalogueBlock; ++i) {
    // Unsigned arithmetic wraps around by rule, so reader and writer get the same 256 bytes.
    // Another number here would make existing catalogues unreadable.
    value = value * 1103515245 + 12345;
    key += static_cast<char>(value >> 16);
  }
  return key;
}
