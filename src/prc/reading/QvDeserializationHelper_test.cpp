/*
 * Checks how the helper registers, finds, replaces and names entities, and how it maps line
 * styles. Most tests work on a bare helper without any file: they switch registration on with
 * CreateHelperForUserData, add wires with chosen identifiers and look them up under the default
 * UUID. One test reads a sample instead and looks up what its model holds by name.
 */
#include "prc/reading/QvDeserializationHelper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

#include "prc/graphics/QvGraphics.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvPolyWire.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tests/support/ModelReader.h"
#include "tests/support/Samples.h"

namespace {

// The identifier sits in the source's modeller data, where registration finds it. The returned
// pointer counts the wire, without which the helper would treat it as a value and skip it.
QvPtr<QvPolyWire> MakeWire(unsigned int identifier) {
  const QvPtr<QvPolyWire> wire = new QvPolyWire;
  wire->SetSource(new QvSource)->ModellerData().SetPrcId(identifier);
  return wire;
}

// A helper that has read no header has the default UUID as well, so these ids lead to its own
// table.
QvUniqueIdForPdf Id(unsigned int identifier, unsigned int type = kPrcPolyWire) {
  return QvUniqueIdForPdf(QvSerializationUUID(), type, identifier);
}

}  // namespace

TEST(QvDeserializationHelper, FindsEntitiesInWhateverOrderTheyCame) {
  std::vector<unsigned int> identifiers(10000);
  std::iota(identifiers.begin(), identifiers.end(), 1);
  // The fixed seed gives the same order in each run.
  std::shuffle(identifiers.begin(), identifiers.end(), std::mt19937(1));
  QvDeserializationHelper helper;
  helper.CreateHelperForUserData();
  // One slot more than there are wires, so that identifiers, which start at 1, serve as indexes.
  std::vector<QvPRCAllBase*> wires(identifiers.size() + 1);
  for (const unsigned int identifier : identifiers) {
    const QvPtr<QvPolyWire> wire = MakeWire(identifier);  // from here on the table alone holds it
    wires[identifier] = wire;
    EXPECT_EQ(1, helper.AddEntityByIdentifier(wire));
  }
  for (const unsigned int identifier : identifiers) {
    EXPECT_EQ(wires[identifier], helper.GetEntityByIdentifier(Id(identifier)));
  }
  EXPECT_EQ(nullptr, helper.GetEntityByIdentifier(Id(identifiers.size() + 1)));
  EXPECT_EQ(nullptr, helper.GetEntityByIdentifier(Id(1, kPrcBrepModel))) << "another type";
  // The helper has no file structures, so a foreign UUID leads to no table at all.
  EXPECT_EQ(nullptr, helper.GetEntityByIdentifier(
                         QvUniqueIdForPdf({1, 2, 3, 4}, kPrcPolyWire, 1))) << "another file";

  // Registering a second wire with identifier 7 makes references find that one. `last` is not
  // registered: it gets in by replacement only.
  const QvPtr<QvPolyWire> later = MakeWire(7), last = MakeWire(7);
  helper.AddEntityByIdentifier(later);
  EXPECT_EQ(later, helper.GetEntityByIdentifier(Id(7)));
  const QvPtr<QvPointSet> points = new QvPointSet;
  points->SetSource(new QvSource)->ModellerData().SetPrcId(7);
  EXPECT_EQ(0, helper.ReplaceDeserializedEntityForReference(last, later));
  // Each of these four must fail: another identifier, another type, an old entity that is not in
  // the table, and no new entity.
  EXPECT_EQ(-1, helper.ReplaceDeserializedEntityForReference(MakeWire(8), last));
  EXPECT_EQ(-1, helper.ReplaceDeserializedEntityForReference(points, last));
  EXPECT_EQ(-1, helper.ReplaceDeserializedEntityForReference(points, points)) << "not there";
  EXPECT_EQ(-1, helper.ReplaceDeserializedEntityForReference(nullptr, last));
  // The failed replacements have left the entry alone.
  EXPECT_EQ(last, helper.GetEntityByIdentifier(Id(7)));
}

TEST(QvDeserializationHelper, FindsEachEntityOfASampleByItsName) {
  const ModelReader read(Sample("groups-nested"), /*namesAsInImport=*/true);
  ASSERT_TRUE(read.isRead);
  std::vector<QvPRCAllBase*> entities;
  QvSArray<QvPtr<QvProductOccurence>> occurences;
  QvSArray<QvPtr<QvPartDefinition>> parts;
  read.model->CollectAll(occurences);
  read.model->CollectAllParts(parts);
  for (const auto& occurence : occurences) entities.push_back(occurence);
  for (const auto& part : parts) {
    entities.push_back(part);
    for (const auto& item : part->RepresentationItems()) entities.push_back(item);
  }
  EXPECT_EQ(10u + 9u + 13u, entities.size());
  // The reader is const, but the lookup is no const method.
  auto& helper = const_cast<QvDeserializationHelper&>(read.helper);
  for (QvPRCAllBase* entity : entities) {
    EXPECT_EQ(entity, helper.CheckFromUniqueName(entity->NameVal())) << QvString(entity->NameVal());
  }
  // An empty name, one without a dot, and one with a tail that leads to no entity.
  for (const wchar_t* name : {L"", L"table", L"table.0f420a"}) {
    EXPECT_EQ(nullptr, helper.CheckFromUniqueName(name));
  }
}

TEST(QvDeserializationHelper, RegistersWhatCanBeNamed) {
  const struct {
    const char* what;
    unsigned int version;
    unsigned int identifier;
    bool isFound;
  } cases[] = {
      {"0 is an identifier in old files", 7042, 0, true},
      {"and this is none", 7042, 0xFFFFFFFF, false},
      {"0 is none", 7043, 0, false},
      {"an identifier", 7043, 5, true},
      {"references cannot hold so much", 7043, 0x80000000, false},
  };
  // The version decides which identifier means none, so it is set before anything is registered.
  // The first attempt comes before registration is switched on and must leave no trace; the second
  // one counts. 0x80000000 does get into the table, as only 0 is none in version 7043, but the
  // lookup refuses whatever exceeds 0x7FFFFFFF.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvDeserializationHelper helper;
    helper.Config().SetFileVersion(c.version);
    const QvPtr<QvPolyWire> wire = MakeWire(c.identifier);
    helper.AddEntityByIdentifier(wire);
    EXPECT_EQ(nullptr, helper.GetEntityByIdentifier(Id(c.identifier))) << "not yet";
    helper.CreateHelperForUserData();
    helper.AddEntityByIdentifier(wire);
    EXPECT_EQ(c.isFound, helper.GetEntityByIdentifier(Id(c.identifier)) != nullptr);
  }

  QvDeserializationHelper helper;
  helper.CreateHelperForUserData();
  // It lives on the stack and no QvPtr counts it, so its count is 0 and the table must not hold
  // it.
  QvPolyWire value;  // dies with its owner, whatever points to it
  value.SetSource(new QvSource)->ModellerData().SetPrcId(5);
  helper.AddEntityByIdentifier(&value);
  EXPECT_EQ(nullptr, helper.GetEntityByIdentifier(Id(5)));
}

TEST(QvDeserializationHelper, NamesEntitiesUniquely) {
  QvDeserializationHelper helper;
  helper.CreateHelperForUserData();
  helper.SetCreateZentrixNames(true);
  const QvPtr<QvPolyWire> bolt = MakeWire(5);
  bolt->SetNameVal(L"Bolt");
  helper.AddEntityByIdentifier(bolt);
  EXPECT_STREQ(L"Bolt.0f720a", bolt->NameVal());
  const QvPtr<QvPolyWire> nameless = MakeWire(5);
  helper.AddEntityByIdentifier(nameless);
  // Without a name of its own the entity still gets the dot and the identifier. The suffix equals
  // the bolt's, since type, identifier and UUID are the same.
  EXPECT_STREQ(L".0f720a", nameless->NameVal());
}

TEST(QvDeserializationHelper, LeadsFromTheStylesOfAFileToThoseOfTheSession) {
  QvDeserializationHelper helper;
  for (const int style : {12, -1, 0xFFFE, 0xFFFF, 70000}) {
    helper.GraphicsMaps().LineStyles().Add(style);
  }
  const unsigned int none = QvGraphics::kNone;
  // Index 0 is none and index 1 leads to the first style, 12. 0xFFFE is the largest that passes;
  // 70000 would turn into 4464 if it were cut to 16 bits. Index 6 lies behind the five styles.
  const unsigned int expected[] = {none, 12, none, 0xFFFE, none, none, none};
  for (unsigned int index = 0; index < std::size(expected); ++index) {
    SCOPED_TRACE(index);
    EXPECT_EQ(expected[index], helper.GetLineStyleFromIndex(index));
  }
}
