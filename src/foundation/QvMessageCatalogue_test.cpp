/*
 * Writes scrambled catalogues into a fresh directory and reads them back through vrel_gettxt. The
 * fixture points VRELMSGS and VRELLNG there; because loaded catalogues outlive a lookup, SetUp,
 * Write and TearDown call gettxt_free, or a test could see texts from before. Comparing pointers
 * with kDefault shows that the default itself came back, while Text copies the result for a
 * comparison by content.
 */
#include "foundation/QvMessageCatalogue.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "foundation/QvScrambler.h"

namespace {

const wchar_t* const kDefault = L"default";

class MessageCatalogue : public testing::Test {
 protected:
  void SetUp() override {
    // mkdtemp writes the final name into this array, so it can't be a literal.
    char name[] = "/tmp/catalogues-XXXXXX";
    directory = mkdtemp(name);
    gettxt_free();
    setenv("VRELMSGS", directory.c_str(), 1);
    setenv("VRELLNG", "fr", 1);
  }
  void TearDown() override {
    gettxt_free();
    unsetenv("VRELMSGS");
    unsetenv("VRELLNG");
    // rmdir takes only an empty directory, so the catalogue goes first; a test may have removed it
    // already.
    unlink(Path().c_str());
    rmdir(directory.c_str());
  }

  std::string Path() const { return directory + "/STEP.fr"; }

  // Writes a catalogue as it is shipped: every block scrambled by itself.
  void Write(const std::string& lines, const wchar_t* language = L"fr") {
    const std::string key = QvCatalogueKey();
    codage_cle(reinterpret_cast<const unsigned char*>(key.data()), static_cast<int>(key.size()));
    std::string text = QvCatalogueHeader(L"STEP", language) + lines;
    // The header is one whole block, so the lines start at a block border; the last block may be
    // shorter.
    for (std::size_t i = 0; i < text.size(); i += kCatalogueBlock) {
      unsigned char* block = reinterpret_cast<unsigned char*>(&text[i]);
      codage_chaine(block, static_cast<int>(std::min<std::size_t>(256, text.size() - i)), block);
    }
    std::ofstream(Path(), std::ios::binary) << text;
    gettxt_free();
  }

  std::string directory;
};

std::wstring Text(const wchar_t* key, const wchar_t* defaultText = kDefault) {
  return vrel_gettxt(key, defaultText);
}

}  // namespace

TEST_F(MessageCatalogue, FindsTheTextOfAKey) {
  // Covers a line longer than a block, 12 ahead of 1, a repeated number, both line ends, escapes,
  // an empty text, one beyond the limit of 511 and a byte that is not UTF-8.
  Write("# 1:a comment\n" + std::string(600, '#') + "\n" +
        "12:twelve\n1:one\n1:again\n2:caf\xC3\xA9\r\n3:a\\tb\\q\\\\\\\n4:\n5:%d pi\xC3\xA8" "ces\n"
        "6:%s pieces\n7:" + std::string(2000, 'x') + "\n8:\xFF\n9:last\r");
  const struct {
    const wchar_t* key;
    const wchar_t* defaultText;
    std::wstring text;
  } cases[] = {
      {L"STEP:1", kDefault, L"one"},
      {L"STEP:12", kDefault, L"twelve"},
      {L"::STEP::2:3", kDefault, L"caf\xE9"},
      {L"STEP:3", kDefault, L"a\tbq\\"},
      {L"STEP:4", kDefault, L""},
      {L"STEP:5", L"%d pieces", L"%d pi\xE8" L"ces"},
      {L"STEP:6", L"%d pieces", L"%d pieces"},  // would read a number as a text
      {L"STEP:6", kDefault, kDefault},
      {L"STEP:7", kDefault, std::wstring(511, L'x')},
      {L"STEP:8", kDefault, kDefault},
      {L"STEP:9", kDefault, L"last\r"},
      {L"STEP:01", kDefault, kDefault},
      {L"STEP:", kDefault, kDefault},
      {L"STEP", kDefault, kDefault},
      {L"", kDefault, kDefault},
  };
  for (const auto& c : cases) EXPECT_EQ(c.text, Text(c.key, c.defaultText)) << c.key;

  const wchar_t* first = vrel_gettxt(L"STEP:1", nullptr);
  // The first text and these 19 fill all 20 buffers; the next lookup takes the first one's buffer
  // again.
  for (int i = 0; i < 19; ++i) Text(L"STEP:12");
  EXPECT_STREQ(L"one", first);
  EXPECT_EQ(first, vrel_gettxt(L"STEP:12", nullptr));
}

TEST_F(MessageCatalogue, GivesTheDefaultItselfWithoutEnvironment) {
  Write("1:one\n");
  unsetenv("VRELLNG");
  EXPECT_EQ(kDefault, vrel_gettxt(L"STEP:1", kDefault));
  setenv("VRELLNG", "fr", 1);
  EXPECT_EQ(kDefault, vrel_gettxt(L"STEP:1", kDefault));  // until the catalogues are forgotten
  gettxt_free();
  EXPECT_EQ(L"one", Text(L"STEP:1"));
}

TEST_F(MessageCatalogue, RefusesFilesThatAreNone) {
  Write("1:one\n", L"de");  // the header names another language
  EXPECT_EQ(kDefault, vrel_gettxt(L"STEP:1", kDefault));
  // 100 bytes are less than the header block, so the header can't match whatever it names.
  ASSERT_EQ(0, truncate(Path().c_str(), 100));
  EXPECT_EQ(kDefault, vrel_gettxt(L"STEP:1", kDefault));

  unlink(Path().c_str());
  // A failed load is not remembered, so the second lookup tries to open the catalogue again.
  for (int i = 0; i < 2; ++i) {  // told each time
    testing::internal::CaptureStderr();
    EXPECT_EQ(kDefault, vrel_gettxt(L"STEP:1", kDefault));
    EXPECT_EQ("** LUMEX Error: No such file or directory\nUnable to read message file " + Path() +
                  ".\n\n",
              testing::internal::GetCapturedStderr());
  }
}
