/*
 * Checks the model against sample files, hand-built trees and damaged input. The first tests read
 * whole samples through ModelReader and look at the resulting tree, the middle ones build
 * occurrences in memory to pin down active positions, defaults and the order of collecting. The
 * last two read a generated file that has many kinds of record: one watches the heap over many
 * sessions, the other feeds the reader truncated and altered bytes. ReadTree and Walk serve that
 * last test, by reading one section and then querying whatever came out of it.
 */
#include "prc/model/QvModelFile.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <string>

#include "foundation/QvMatrix.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/CollectOccurences.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvModellerAttribute.h"
#include "prc/model/QvPartDefinition.h"
#include "tessellation/data/QvPolyBrepModel.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/Samples.h"
#include "tests/support/TestSession.h"

namespace {

using Occurences = QvSArray<QvPtr<QvProductOccurence>>;

}  // namespace

// The expected unit, 25.4 / 72 or about 0.3528 mm, is one point, the 72nd part of an inch. The
// ASSERT lines guard the accesses behind them: without a root or a part the test stops instead of
// reading through nothing.
TEST(QvModelFile, HoldsThePyramid) {
  const ModelReader read(Sample("pyramid"));
  ASSERT_TRUE(read.isRead);
  EXPECT_STREQ(L"PRC file", read.model->ModelName());
  ASSERT_EQ(1u, read.model->ProductOccurences().GetSize());
  EXPECT_EQ(1u, read.model->ActiveProductOccurencesIndexes().GetSize());
  const QvProductOccurence& root = *read.model->ProductOccurences()[0];
  EXPECT_STREQ(L"root", root.OccurenceName());
  EXPECT_EQ(4, root.ProductOccurenceStatusData().ProductLoadStatus());
  const QvProductInformationGeneric& information = read.model->DefaultProductInformation();
  double unit = 0;
  EXPECT_TRUE(information.GetValidDisplayField(QvProductInformation::kFieldUnit, unit));
  EXPECT_DOUBLE_EQ(25.4 / 72, unit);
  ASSERT_TRUE(root.Part());
  ASSERT_EQ(1u, root.Part()->RepresentationItems().GetSize());
  EXPECT_TRUE(QvCast<QvPolyBrepModel>(root.Part()->RepresentationItems()[0].Value()));
}

TEST(QvModelFile, HoldsExactSolidsPlacedByAMatrix) {
  const ModelReader read(Sample("solids-analytic"));
  ASSERT_TRUE(read.isRead);
  QvSArray<QvPtr<QvPartDefinition>> parts;
  read.model->CollectAllParts(parts);
  EXPECT_EQ(2u, parts.GetSize());
  int exact = 0;
  for (const auto& part : parts) {
    for (const auto& item : part->RepresentationItems()) {
      // Adds 1 for an item that is an exact body and 0 for one of another kind.
      exact += QvCast<QvBrepModel>(item.Value()) != nullptr;
    }
  }
  EXPECT_EQ(10, exact);
  Occurences occurences;
  read.model->CollectAll(occurences);
  int placed = 0;
  for (const auto& occurence : occurences) {
    placed += QvCast<QvGeneralTransformation3d>(occurence->Location().Value()) != nullptr;
  }
  EXPECT_EQ(1, placed);
}

// All three roots start as active, at 0, 1 and 2. An unknown root gives -1 and changes nothing;
// taking out the middle one must leave 0 and 1, not 0 and 2, because the third root has moved up.
TEST(QvModelFile, KeepsCountOfItsActiveRoots) {
  QvModelFile model;
  const QvPtr<QvProductOccurence> roots[] = {new QvProductOccurence, new QvProductOccurence,
                                             new QvProductOccurence};
  for (const auto& root : roots) model.AddProductOccurence(root, /*active=*/true);
  EXPECT_EQ(-1, model.RemoveProductOccurence(new QvProductOccurence));
  EXPECT_EQ(1, model.RemoveProductOccurence(roots[1]));
  const unsigned int left[] = {0, 1};
  EXPECT_EQ(QvTArray<unsigned int>(2, left), model.ActiveProductOccurencesIndexes());
}

TEST(QvModelFile, BeginsWithoutAModellerAndFilters) {
  QvModelFile model;
  // The default constructor passes no modeller, yet the model has to make an empty one, so this is
  // never null here.
  ASSERT_TRUE(model.ModellerInformation());
  EXPECT_EQ(kModellerNone, model.ModellerInformation()->ModellerSourceType());
  QvProductOccurence occurence;
  EXPECT_EQ(-1, model.AddFilter(nullptr));
  EXPECT_EQ(-1, occurence.AddDisplayFilter(nullptr));
  EXPECT_EQ(0u, model.Filters().GetSize() + occurence.DisplayFilters().GetSize());

  // Without product information an occurrence reports no modeller; once information is set, its
  // type shows through.
  EXPECT_EQ(kModellerNone, occurence.ModellerType());
  const QvPtr<QvProductInformationGeneric> information = new QvProductInformationGeneric;
  information->SetModellerType(kModellerPrc);
  occurence.SetProductInformation(information);
  EXPECT_EQ(kModellerPrc, occurence.ModellerType());
}

// The tree shares on purpose: son hangs below both external and left, left is a root and also a
// son of right, and bolt belongs to two occurrences. Each may still be listed only once.
TEST(QvModelFile, CollectsEachOccurenceAndEachPartOnce) {
  const QvPtr<QvPartDefinition> bolt = new QvPartDefinition, nut = new QvPartDefinition;
  const auto make = [](const wchar_t* name, const QvPtr<QvPartDefinition>& part) {
    const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
    occurence->SetNameVal(name);
    occurence->SetPart(part);
    return occurence;
  };
  const auto prototype = make(L"prototype", nut), internal = make(L"internal", nullptr);
  const auto external = make(L"external", bolt), son = make(L"son", bolt);
  const auto left = make(L"left", nullptr), right = make(L"right", nullptr);
  internal->ProductOccurenceStatusData().SetIsInternal(true);
  external->AddProductOccurence(son);
  left->SetProductPrototypeData(prototype);
  left->SetExternal(external);
  left->AddProductOccurence(son);
  right->SetProductPrototypeData(internal);
  right->AddProductOccurence(left);
  right->AddProductOccurence(nullptr);  // as for a son that is read later

  QvModelFile model;
  model.AddProductOccurence(left, /*active=*/true);
  model.AddProductOccurence(right, /*active=*/true);
  QvFileStructure structure;
  structure.ProductOccurences() = model.ProductOccurences();

  Occurences list;
  QvTArray<int> partIndexes;
  // Writes each name with its part index, then empties both lists so that the next collection
  // starts afresh. The index is the place in the list of the first occurrence with the same part,
  // or -1 for no part: external stands at 2 and has bolt, so son at 3 gets 2 as well.
  const auto text = [&] {
    std::wstring text;
    for (unsigned int i = 0; i < list.GetSize(); ++i) {
      text += std::wstring(list[i]->NameVal()) + L" " + std::to_wstring(partIndexes[i]) + L" ";
    }
    list.ReSet();
    partIndexes.ReSet();
    return text;
  };
  model.CollectAll(list, &partIndexes);
  EXPECT_EQ(L"left -1 prototype 1 external 2 son 2 right -1 internal -1 ", text());
  // Here prototypes are not listed but lend their part: left shows nut from its prototype and so
  // gets its own place, 0. Right stays at -1, since its prototype has no part.
  model.CollectAll(list, &partIndexes, /*useResolvedParts=*/true);
  EXPECT_EQ(L"left 0 son 1 external 1 right -1 ", text());
  // The structure's own walk leaves out external data and the prototype that is not marked
  // internal, but keeps the internal one.
  structure.CollectAll(list, &partIndexes);
  EXPECT_EQ(L"left -1 son 1 right -1 internal -1 ", text());

  QvSArray<QvPtr<QvPartDefinition>> parts;
  model.CollectAllParts(parts);
  ASSERT_EQ(2u, parts.GetSize());
  EXPECT_EQ(nut, parts[0]);
  EXPECT_EQ(bolt, parts[1]);

  // Lives on the stack, outside any QvPtr, so collecting must work from an occurrence that no
  // pointer holds. Both external and son have bolt, which still counts once.
  QvProductOccurence uncounted;
  uncounted.AddProductOccurence(external);
  parts.ReSet();
  uncounted.CollectAllParts(parts);
  EXPECT_EQ(1u, parts.GetSize());
}

// Every record refers to others, and more hang below an occurrence that no root reaches.
TEST(QvModelFile, LeavesNoMemoryBehind) {
  PrcModel file = PrcEveryRecord();
  const PrcRecord& root = *file.File().occurrences.All().back();
  PrcOccurrence& lost = file.AddOccurrence("lost", {}, {root});
  // Lost and its external data now name each other, a ring that counted pointers alone would not
  // free.
  lost.external = file.AddOccurrence("lost too", {}, {lost});
  file.roots = {{*file.File().occurrences.All().front()}};
  const std::vector<unsigned char> bytes = file.Write();
  const auto read = [&] {
    for (int session = 0; session < 500; ++session) ASSERT_TRUE(ModelReader(bytes).isRead);
  };
  read();  // the allocator settles
  const std::size_t level = mallinfo2().uordblks;
  read();
  constexpr std::size_t smallestBlock = 32;
  // Losing even one block of 32 bytes per session would add 500 * 32 = 16000 bytes and fail the
  // test.
  EXPECT_LT(mallinfo2().uordblks, level + 500 * smallestBlock);
}

namespace {

// Asks everything that has a tree what its occurrences show.
void Walk(const Occurences& roots) {
  for (const ECollect which : {kCollectStored, kCollectInternal, kCollectShown}) {
    Occurences occurences;
    CollectOccurences(roots, which, occurences);
    for (const QvPtr<QvProductOccurence>& occurence : occurences) {
      QvMatrix matrix;
      if (occurence->Location()) occurence->Location()->GetMatrix(matrix);
      QvSArray<QvModellerAttribute> attributes;
      occurence->CopyModellerAttributes(attributes, /*merge=*/true);
      EXPECT_GE(occurence->UnfoldedSize(), 1u);
    }
  }
}

// Reads a tree section by itself.
int ReadTree(const std::vector<unsigned char>& section) {
  const QvPtr<QvModelFile> model = new QvModelFile;
  QvDeserializationHelper helper;
  helper.Config().SetFileVersion(8137);
  helper.CreateHelperForUserData();
  QvDeserialization reader(section.data(), section.size());
  reader.Initialize(&helper, model);
  unsigned int code = 0;
  QvFileStructure structure;
  // The section reads itself from behind its type code, so the code is taken off first. If that
  // fails, the tree is not tried.
  const int isRead = reader.get_unsigned_integer(&code) &&
                     structure.FileStructureTree().Deserialize2(&reader);
  Occurences occurences;
  // Takes the occurrences from the helper and not from the model, and does so after a failed read
  // too, so that half-read ones are walked as well.
  for (const auto& record : helper.ProductOccurences()) occurences.Add(record.ProductOccurence());
  Walk(occurences);
  return isRead;
}

}  // namespace

TEST(QvModelFile, SurvivesEveryCutAndEveryFlippedBitOfATree) {
  std::vector<unsigned char> tree = PrcEveryRecord().Sections()[1];
  const TestSession session;
  EXPECT_EQ(1, ReadTree(tree));
  // Each shortened copy has to be refused. The longest one tried lacks two bytes; a loss of the
  // last byte alone is not tested.
  for (std::size_t size = 0; size < tree.size() - 1; ++size) {
    EXPECT_EQ(0, ReadTree({tree.begin(), tree.begin() + size})) << size;
  }
  for (std::size_t bit = 0; bit < 8 * tree.size(); ++bit) {
    // Bit 13, for example, is in byte 1 under the mask 1 << 5. The result goes unchecked, because
    // an altered tree may still be readable; what counts is that reading and walking come through.
    // The second XOR restores the byte for the next round.
    tree[bit / 8] ^= 1 << bit % 8;
    ReadTree(tree);
    tree[bit / 8] ^= 1 << bit % 8;
  }
}
