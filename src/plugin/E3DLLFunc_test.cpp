/*
 * Checks the plug-in's entry point by calling it with message codes, as a host would. The fake
 * host writes the calls it gets into one string, in order, and copies the importer, so that the
 * first test can inspect both afterwards. The second test must register a host first: later
 * messages pass null in its place, yet the name still comes from the registered one.
 */
#include "plugin/E3DLLFunc.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace {

// A host that answers in language 7 and keeps what it is told.
class Host : public e3_API {
 public:
  std::string calls;
  e3_IMPORTER registered;
  bool hasTexts = true;

  e3_WORD GetLanguage(e3_WORD instance) override {
    calls += "language of " + std::to_string(instance);
    return 7;
  }
  const wchar_t* GetLocalizedString(e3_WORD language, int id) override {
    if (!hasTexts) return nullptr;
    // Any other language or number gets a text that no test expects, so a mixed-up argument shows.
    return language == 7 && id == 2 ? L"Name" : language == 7 && id == 3 ? L"Files" : L"wrong text";
  }
  bool RegisterIcon(e3_WORD instance, const wchar_t* name, const plain::e3_GUID& icon) override {
    calls += ", icon of " + std::to_string(instance);
    EXPECT_STREQ(L"NUVO", name);
    EXPECT_EQ(&IID_FT_NUVO_ICON, &icon);
    return false;  // the answer must not matter
  }
  bool RegisterImporter(const e3_IMPORTER& importer) override {
    calls += ", importer";
    // A copy, so that the fields can be read after the registering call has returned.
    registered = importer;
    return false;
  }
  e3_PICTURE* CreatePicture() override { return nullptr; }
  e3_STREAM* CreateStream(const void*, e3_WORD, int) override { return nullptr; }
  e3_CONTEXT* GetLoadingContext(int, int) override { return nullptr; }
};

bool Same(const plain::e3_GUID& a, const plain::e3_GUID& b) {
  return !std::memcmp(&a, &b, sizeof a);
}

}  // namespace

TEST(E3DLLFunc, RegistersIconAndImporterInTheUsersLanguage) {
  Host host;
  // 5 comes back although both registrations answer false.
  EXPECT_EQ(5, E3DLLFunc(0x1001, &host, 42));
  EXPECT_EQ("language of 42, icon of 42, importer", host.calls);

  const e3_IMPORTER& importer = host.registered;
  EXPECT_EQ(sizeof(e3_IMPORTER), importer.size);
  EXPECT_EQ(0x21801u, importer.flags);
  EXPECT_STREQ(L"prc", importer.extension);
  EXPECT_STREQ(L"Files", importer.description);
  EXPECT_EQ(42u, importer.instance);
  EXPECT_STREQ("#signature {0x50,0x52,0x43}", importer.signature);
  EXPECT_TRUE(Same(IID_FT_NUVO, importer.importer));
  EXPECT_TRUE(Same(IID_FT_NUVO_ICON, importer.icon));
  EXPECT_FALSE(Same(IID_FT_NUVO, IID_FT_NUVO_ICON));
  for (e3_WORD word : importer.reserved) EXPECT_EQ(0u, word);
  EXPECT_STREQ("xml|morzu_info", importer.import(kImportInfo, nullptr, nullptr, nullptr));
}

TEST(E3DLLFunc, AnswersTheHostsQuestions) {
  Host host;
  E3DLLFunc(0x1001, &host, 1);
  EXPECT_EQ(145, E3DLLFunc(0x1010, nullptr, 0));
  EXPECT_EQ(1, E3DLLFunc(0x1006, nullptr, 0));
  EXPECT_EQ(0, E3DLLFunc(0x1002, nullptr, 0));

  // Five characters and the closing zero: 9.1.0 fills it exactly.
  wchar_t version[6];  // no more than the text needs
  EXPECT_EQ(1, E3DLLFunc(0x1020, version, 0));
  EXPECT_STREQ(L"9.1.0", version);
  wchar_t name[kTextSize];
  EXPECT_EQ(1, E3DLLFunc(0x1021, name, 0));
  EXPECT_STREQ(L"Name", name);
  // The buffer still holds the earlier name, so an empty text proves that it is overwritten when
  // the host gives null.
  host.hasTexts = false;
  EXPECT_EQ(1, E3DLLFunc(0x1021, name, 0));
  EXPECT_STREQ(L"", name);
}
