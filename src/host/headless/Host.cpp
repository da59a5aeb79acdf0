/*
 * Answers a plug-in's requests: it keeps copies of what is registered and creates pictures and
 * memory streams. What it cannot serve is reported through Complain and answered with an empty
 * text, false or null.
 */
#include "host/headless/Host.h"

#include "host/headless/Complain.h"
#include "host/headless/Picture.h"
#include "host/headless/Streams.h"

namespace headless {

Host::Host() = default;

const wchar_t* Host::GetLocalizedString(e3_WORD, int id) {
  if (id == 2) return L"PRC import";
  if (id == 3) return L"PRC files";
  Complain("the host has no text %d", id);
  return L"";
}

bool Host::RegisterImporter(const e3_IMPORTER& importer) {
  // The size is compared first, because a record of another size may have its fields elsewhere;
  // `import` is read only when it matches.
  if (importer.size != sizeof(e3_IMPORTER) || !importer.import) {
    Complain("an importer is refused: its record has %zu bytes, not %zu, or no callback",
             std::size_t{importer.size}, sizeof(e3_IMPORTER));
    return false;
  }
  // A string cannot be built from a null pointer, so missing texts become empty ones.
  const auto wide = [](const wchar_t* text) { return text ? text : L""; };
  importers.push_back({wide(importer.extension), wide(importer.description),
                       importer.signature ? importer.signature : "", importer.flags,
                       importer.size, importer.import});
  return true;
}

bool Host::RegisterIcon(e3_WORD, const wchar_t* name, const plain::e3_GUID&) {
  icons.push_back(name ? name : L"");
  return true;
}

// The host keeps no pointer to the new picture; whoever asked for it holds it.
e3_PICTURE* Host::CreatePicture() { return new Picture; }

e3_STREAM* Host::CreateStream(const void* data, e3_WORD size, int mode) {
  if (mode == kStreamInMemory) return new MemoryStream(data, size);
  Complain("the host has no streams of mode %d", mode);
  return nullptr;
}

}  // namespace headless
