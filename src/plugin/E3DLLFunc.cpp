#include "plugin/E3DLLFunc.h"

#include <cwchar>

#include "plugin/PRCImportProc.h"

const plain::e3_GUID IID_FT_NUVO = {
    0x3fb1c7d2, 0x58e4, 0x4c09, {0x9a, 0x6d, 0x21, 0xe8, 0x74, 0x0b, 0xc3, 0x5f}};
const plain::e3_GUID IID_FT_NUVO_ICON = {
    0xa40e962b, 0x1d73, 0x4f8a, {0x85, 0xc2, 0xf6, 0x39, 0x0d, 0xb7, 0x4e, 0x18}};

e3_API* api = nullptr;
e3_WORD hInstance = 0;
e3_WORD e3_language = 0;

const wchar_t* e3Str(int id) { return api->GetLocalizedString(e3_language, id); }

// The host knows files by the ending "prc" and by their first three bytes, the letters PRC.
static void stRegisterImporter() {
  e3_IMPORTER importer;
  importer.flags = 0x21801;
  importer.extension = L"prc";
  importer.description = e3Str(3);
  importer.icon = IID_FT_NUVO_ICON;
  importer.instance = hInstance;
  importer.signature = "#signature {0x50,0x52,0x43}";
  importer.import = PRCImportProc;
  importer.importer = IID_FT_NUVO;
  api->RegisterImporter(importer);
}

// Null, which a host answers for a text that it does not have, counts as an empty one.
static void stCopyText(const wchar_t* text, void* buffer) {
  const std::size_t length = text ? wcsnlen(text, kTextSize - 1) : 0;
  std::wmemcpy(static_cast<wchar_t*>(buffer), text, length)[length] = L'\0';
}

int E3DLLFunc(unsigned int message, void* argument, e3_WORD instance) {
  switch (message) {
    case kMessageRegister:
      api = static_cast<e3_API*>(argument);
      hInstance = instance;
      e3_language = api->GetLanguage(instance);
      api->RegisterIcon(instance, L"NUVO", IID_FT_NUVO_ICON);
      stRegisterImporter();
      return kRegistered;
    case kMessageQuery1010:
      return 145;
    case kMessageQuery1006:
      return 1;
    case kMessageVersion:
      stCopyText(L"9.1.0", argument);
      return 1;
    case kMessageName:
      stCopyText(e3Str(2), argument);
      return 1;
    default:
      return 0;
  }
}
