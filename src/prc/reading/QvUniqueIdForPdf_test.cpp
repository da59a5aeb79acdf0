/*
 * Checks the text form of identifiers, the unique names built from it, the reading of record kinds
 * and the resolving of references. The reference tests share a fixture whose Read writes one
 * reference, registers a wire under number 5 and reads the reference back into `found`. They run
 * on versions 7045 and 7046, the two sides of the change from a type alone to a kind in front.
 */
#include "prc/reading/QvUniqueIdForPdf.h"

#include <gtest/gtest.h>

#include "prc/model/QvPolyWire.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvUniqueNameForPdf.h"
#include "tests/support/PrcRecord.h"
#include "tests/support/RecordReader.h"

// In 0f420a the file structure takes four 0 bits. The type follows as a 1, the byte E8 and a 0,
// then the identifier as a 1, the byte 05 and a 0: 24 bits, or six digits.
TEST(QvUniqueIdForPdf, HasATextForm) {
  const struct {
    QvUniqueIdForPdf id;
    const wchar_t* text;
  } cases[] = {
      {{{0, 0, 0, 0}, 0, 0}, L"00"},
      {{{0, 0, 0, 0}, 0, 1}, L"0404"},
      {{{0, 0, 0, 0}, kPrcBrepModel, 5}, L"0f420a"},
      {{{1, 2, 3, 4}, kPrcBrepModel, 5}, L"80a0481a08f420a0"},
  };
  for (const auto& c : cases) {
    EXPECT_STREQ(c.text, c.id.ConvertToString());
    QvUniqueIdForPdf id;
    EXPECT_EQ(static_cast<int>(std::wcslen(c.text)), id.PopulateFromString(c.text));
    EXPECT_EQ(c.id.SerializationUUID(), id.SerializationUUID());
    EXPECT_EQ(c.id.Type(), id.Type());
    EXPECT_EQ(c.id.Identifier(), id.Identifier());
  }
  // In turn: no numbers at all, an odd length, a letter that is no digit, a number cut off after 7
  // of its 8 bits, and a space. The id must keep its old values each time.
  for (const wchar_t* text : {L"", L"0f420", L"0f42xa", L"ff", L"0f42 a"}) {
    QvUniqueIdForPdf id({1, 2, 3, 4}, 5, 6);
    EXPECT_EQ(-1, id.PopulateFromString(text));
    EXPECT_EQ(6u, id.Identifier());
  }
}

TEST(QvUniqueNameForPdf, JoinsNamesAndFindsTheirIdentifiers) {
  using namespace QvUniqueNameForPdf;
  // Only what follows the last dot of the second name is taken, so Nut.M8 drops out.
  const QvString joined = BuildCompoundName(L"Bolt.0f420a", L"Nut.M8.0404");
  EXPECT_STREQ(L"Bolt.0f420a0404", joined);
  EXPECT_TRUE(BuildCompoundName(L"", L"Nut.0404").IsEmpty());
  EXPECT_TRUE(BuildCompoundName(L"Bolt.0f420a", L"Nut").IsEmpty());

  QvSArray<QvUniqueIdForPdf> ids;
  QvString prefix;
  EXPECT_EQ(1, RetrieveIdsFromUniqueName(joined, ids, &prefix));
  EXPECT_STREQ(L"Bolt", prefix);
  ASSERT_EQ(1u, ids.GetSize());
  // The text behind the dot is 0f420a0404. Its first six numbers end after 0f420a, so the
  // identifier is 5 and not the 1 of the second part.
  EXPECT_EQ(5u, ids[0].Identifier());
  // The first two have no dot; the third has one, but M is no hexadecimal digit.
  for (const wchar_t* name : {L"", L"Bolt", L"Bolt.M8"}) {
    EXPECT_EQ(0, RetrieveIdsFromUniqueName(name, ids));
  }
}

TEST(QvDeserialization, ReadsTheKindOfARecord) {
  const struct {
    unsigned int code, expected;
    int result;
    unsigned int type;
  } cases[] = {
      {kPrcMarkup, 0, 1, kTypeMarkup},
      {kPrcMarkup, kTypeMarkup, 1, kTypeMarkup},
      {kPrcMarkup, kTypeMarkupLinkedItem, 0, 77},
      {kPrcRepresentationItemFamily, 0, 0, 77},
  };
  for (const auto& c : cases) {
    PrcWriter out;
    out.UInt(c.code);
    RecordReader reader(out.Bytes());
    // 77 is a mark: it must survive a read that fails.
    unsigned int type = 77;
    EXPECT_EQ(c.result, reader->get_id2(&type, c.expected));
    EXPECT_EQ(c.type, type);
    EXPECT_EQ(c.result == 0, reader->LastError() != 0);
  }
}

// A file structure with one wire, number 5, and a reader of `reference`.
class References : public testing::Test {
 protected:
  int Read(const PrcReference& reference, unsigned int version, QvStepEntityReference* owner) {
    PrcWriter out(version);
    reference.Write(out);
    // A number behind the reference shows whether the read stopped exactly at its end.
    out.UInt(4711);
    RecordReader reader(out.Bytes(), version);
    reader.Helper().CreateHelperForUserData();
    wire->SetSource(new QvSource)->ModellerData().SetPrcId(5);
    reader.Helper().AddEntityByIdentifier(wire);

    const int isRead = QvUniqueIdForPdf::DeserializeUniqueId2(reader, owner, found);
    EXPECT_EQ(isRead == 0, reader->LastError() != 0);
    unsigned int next = 0;
    if (isRead) {
      EXPECT_EQ(1, reader->get_unsigned_integer(&next));
    }
    // After a failure nothing more is read, and `next` keeps its 0.
    EXPECT_EQ(isRead ? 4711u : 0u, next);
    return isRead;
  }

  const QvPtr<QvPolyWire> wire = new QvPolyWire;
  QvPtr<QvPRCAllBase> found;
};

TEST_F(References, FindWhatWasRead) {
  const QvPtr<QvStepEntityReference> owner = new QvStepEntityReference;
  PrcReference elsewhere(kPrcPolyWire, 5);
  elsewhere.file = PrcUuid{1, 2, 3, 4};
  // The wire has number 5 and nothing has number 6. A missing entity is an error without an owner;
  // with one the read succeeds and finds nothing.
  const struct {
    const char* what;
    PrcReference reference;
    bool hasOwner;
    int result;
    bool finds;
  } cases[] = {
      {"an entity", PrcReference(kPrcPolyWire, 5), false, 1, true},
      {"the same, for a reference", PrcReference(kPrcPolyWire, 5), true, 1, true},
      {"an entity that does not exist", PrcReference(kPrcPolyWire, 6), false, 0, false},
      {"one that may still come", PrcReference(kPrcPolyWire, 6), true, 1, false},
      {"one of a file structure that does not exist", elsewhere, false, 0, false},
  };
  for (const unsigned int version : {7045u, 7046u}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.what << ", version " << version);
      EXPECT_EQ(c.result, Read(c.reference, version, c.hasOwner ? owner.Value() : nullptr));
      // The read sets `found` to null first, so a hit of the case before cannot count here.
      EXPECT_EQ(c.finds, found && found.Value() == wire);
    }
  }
}

TEST_F(References, CanMeanOneFaceOfABody) {
  for (const unsigned int version : {7045u, 7046u}) {
    SCOPED_TRACE(version);
    // 149 lies in the topological range of 143 to 151, so even the old version, which stores no
    // kind, leads to a QvReferenceOnTopoItem.
    EXPECT_EQ(1, Read(PrcReference::OnBody(1, 2, 149, {17}), version, nullptr));
    const auto* face = QvCast<QvReferenceOnTopoItem>(found.Value());
    ASSERT_NE(nullptr, face);
    EXPECT_EQ(kTypeFace, face->TopoItemType());
    ASSERT_EQ(1u, face->TopoItemData().GetSize());
    EXPECT_EQ(17u, face->TopoItemData()[0]);
  }
  EXPECT_EQ(0, Read(PrcReference::OnBody(1, 2, 147, {17}), 7045, nullptr))
      << "old files cannot name how an edge borders a face";
}
