/// The services that a plug-in is given, and what it registers in return.
#pragma once

#include <string>
#include <vector>

#include "host/interface/e3_API.h"

namespace headless {

/// The record of an importer, with copies of its texts.
struct Importer {
  std::wstring extension;
  std::wstring description;
  std::string signature;
  e3_WORD flags = 0;
  e3_WORD size = 0;
  e3_IMPORTPROC* import = nullptr;
};

class Host final : public e3_API {
 public:
  Host();   // in the source file: to set up so many places takes the compiler seconds

  e3_WORD GetLanguage(e3_WORD) override { return 1; }   // English, the only one
  const wchar_t* GetLocalizedString(e3_WORD language, int id) override;
  bool RegisterImporter(const e3_IMPORTER& importer) override;
  bool RegisterIcon(e3_WORD, const wchar_t* name, const plain::e3_GUID&) override;
  e3_PICTURE* CreatePicture() override;
  e3_STREAM* CreateStream(const void* data, e3_WORD size, int mode) override;
  e3_CONTEXT* GetLoadingContext(int, int) override { return nullptr; }   // there is one only

  std::vector<Importer> importers;
  std::vector<std::wstring> icons;
};

}  // namespace headless
