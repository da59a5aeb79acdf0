/*
 * Tests markups with their links, leaders, annotations and views, partly as read from written
 * records and partly as built by hand. The reading tests fill a Block with records; its Read
 * writes them out, reads them back in the same order and keeps the entities for the checks. The
 * other tests call the entities directly and look at the fathers a target counts, which tell who
 * links to it and how often. The symbol font is a static setting, so the test that changes it sets
 * it back to an empty name at its end.
 */
#include "markup/QvMarkup.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <vector>

#include "markup/QvAnnotationEntity.h"
#include "markup/QvLeaderSymbol.h"
#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupLinkedItem.h"
#include "markup/QvProductMarkupSerializationHelper.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvProductOccurence.h"
#include "tessellation/data/QvMarkupTessData.h"
#include "tests/support/PrcItems.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/PrcTessellation.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

namespace {

// The new item is held by a counted pointer from the start, so the caller's pointer takes it over
// without a gap. A null `target` is allowed and gives a link to nothing.
QvPtr<QvMarkupLinkedItem> Link(QvStep* target, QvProductOccurence* occurence = nullptr) {
  const QvPtr<QvMarkupLinkedItem> item = new QvMarkupLinkedItem(target, occurence);
  return item;
}

// Reads what is about markups in a part: items, the markup block, views, and the drawings.
struct Block {
  // Point sets only: Read makes a QvPointSet for each record in here, so a record of another kind
  // would be misread.
  PrcRecords items;
  PrcMarkups markups;
  // Read after the markup block, because views name annotations and links that must be known by
  // then.
  PrcRecords views;

  // Gives 1 when everything was read and 0 at the first part that fails. The same `version` goes
  // to the writer and the reader, so that both agree on the layout.
  int Read(unsigned version = 8137) {
    PrcWriter out(version);
    // The loops further down read in just this order, with the counts taken from the same lists.
    // Items come first so that a link finds its target already read.
    for (const auto& item : items.All()) item->WriteBody(out);
    markups.Write(out);
    for (const auto& view : views.All()) view->WriteBody(out);
    reader = std::make_unique<RecordReader>(out.Bytes(), version);
    reader->Helper().CreateHelperForUserData();
    for (std::size_t i = 0; i < items.Size(); ++i) {
      const QvPtr<QvPointSet> points = new QvPointSet;
      if (!points->Deserialize2(*reader)) return 0;
    }
    // The helper lasts for this statement only. The annotation entities it read stay, because it
    // adds them to the block's own list.
    if (!QvProductMarkupSerializationHelper(annotations).Deserialize2(*reader)) return 0;
    for (std::size_t i = 0; i < views.Size(); ++i) {
      readViews.push_back(new QvView);
      if (!readViews.back()->Deserialize2(*reader)) return 0;
    }
    // The drawings that `out` gathered while the records were written form a section of their own,
    // with their number in front. It is read last and through the same helper, which is how
    // markups and leaders read earlier come to their drawings.
    PrcWriter drawings(version);
    drawings.UInt(out.tessellations.size());
    for (const auto& drawing : out.tessellations) drawing->Write(drawings);
    // Kept in a local, since the section is given no more than a pointer and a size.
    const std::vector<unsigned char> bytes = drawings.Bytes();
    QvDeserialization section(bytes.data(), bytes.size());
    section.SetHelper(&reader->Helper());
    return reader->Helper().TessellationHelper().Deserialize2(&section);
  }

  // Expects an annotation item at `i`. For a set the cast would give null, so a test with sets has
  // to go through the entities of the set instead.
  const QvPtr<QvMarkup>& Markup(int i) {
    return QvCast<QvAnnotationItem>(annotations[i].Value())->Markup();
  }

  // Lives as long as the block, so that the entities in its table, such as the points whose local
  // pointers ended in Read, are still there for the checks.
  std::unique_ptr<RecordReader> reader;
  QvSArray<QvPtr<QvAnnotationEntity>> annotations;
  std::vector<QvPtr<QvView>> readViews;
};

}  // namespace

// One markup with three links and two leaders covers a target known at once, a target that comes
// later, no target, a leader named where a link belongs, and a leader that follows itself.
TEST(QvMarkup, IsReadWithItsTies) {
  const TestSession session;
  Block block;
  PrcPointSet& points = block.items.Add<PrcPointSet>();
  PrcMarkup later;
  later.name = "later";
  PrcLinkedItem& toPoints = block.markups.linkedItems.Add<PrcLinkedItem>();
  toPoints.target = points;
  toPoints.deletesMarkup = toPoints.showsLeader = true;
  PrcLinkedItem& toLater = block.markups.linkedItems.Add<PrcLinkedItem>();
  PrcLinkedItem& toNothing = block.markups.linkedItems.Add<PrcLinkedItem>();
  // Added before `first`, so it has been read when `first` names it as its next leader.
  PrcLeader& second = block.markups.leaders.Add<PrcLeader>();
  PrcLeader& first = block.markups.leaders.Add<PrcLeader>();
  first.linkedItem = toPoints;
  first.next = second;
  second.linkedItem = second;  // a leader is no link
  // A ring of one leader. It must be read as a chain that ends here, not make the read fail.
  second.next = second;
  auto drawing = std::make_shared<PrcDrawing>();
  drawing->Text("M8", 12, 4);
  // The markup below gets the same drawing, and the checks expect both to end up with one shared
  // object.
  first.tessellation = drawing;

  PrcMarkup& note = block.markups.markups.Add<PrcMarkup>();
  note.type = 2;
  note.subType = 19;
  note.linkedItems = {toPoints, toLater, toNothing};
  note.leaders = {first, second};
  note.tessellation = drawing;
  PrcMarkup& named = block.markups.markups.Add(later);
  // Links are read before markups, so this target is still unknown when the link is read. It is
  // filled in at the end of the markup block.
  toLater.target = named;
  block.markups.annotations.Add(PrcAnnotationItem(note));
  block.markups.annotations.Add(PrcAnnotationItem(named));
  ASSERT_EQ(1, block.Read());

  const QvPtr<QvMarkup> markup = block.Markup(0);
  unsigned int type = 0, subType = 0;
  markup->GetSerialMarkupType(type, subType);
  EXPECT_EQ(2u, type);
  EXPECT_EQ(19u, subType);
  const auto& links = markup->LinkedItems();
  ASSERT_EQ(3u, links.GetSize());
  EXPECT_TRUE(links[0]->Reference()->IsKindOf(kTypePointSet));
  EXPECT_TRUE(links[0]->IsReferenceOnMarkupDeleteControl());
  // The record set the flags for deleting the markup and for showing the leader, so the one for
  // showing the markup has to stay off.
  EXPECT_FALSE(links[0]->IsReferenceOnMarkupShowControl());
  // The target of this link was known at once, and reading such a link does not make the markup a
  // father of the points. For the link that had to wait the father is entered when the target is
  // filled in, as the checks on `target` show.
  EXPECT_FALSE(links[0]->Reference()->HasCyclicReferencesFathers());
  EXPECT_FALSE(markup->IsLinkToGeom());
  const QvPtr<QvMarkup> target = block.Markup(1);
  EXPECT_EQ(target.Value(), links[1]->Reference().Value()) << "it came later";
  EXPECT_EQ(1u, target->CyclicReferenceFathers().count(markup));
  EXPECT_TRUE(markup->IsLinkToMarkup());
  EXPECT_FALSE(links[2]->Reference());

  ASSERT_EQ(2u, markup->Leaders().GetSize());
  const QvPtr<QvMarkupLeader> leader = markup->Leaders()[0];
  // The leader uses the very item that the markup lists, not a copy of it.
  EXPECT_EQ(links[0], leader->LinkedItem());
  EXPECT_EQ(markup->Leaders()[1], leader->Next());
  EXPECT_EQ(nullptr, leader->Next()->LinkedItem());
  EXPECT_FALSE(leader->Next()->Next()) << "it named itself";
  ASSERT_TRUE(markup->Tessellation());
  EXPECT_EQ(markup->Tessellation(), leader->Tessellation());
  EXPECT_STREQ(L"M8", markup->Tessellation()->Texts()[0]);
}

// Each case spoils one thing in an otherwise valid block. References that lead to the wrong kind
// or to nothing make the read fail, while an unknown type does not.
TEST(QvMarkup, IsOnlyReadWhenAllItNamesIsThere) {
  const struct {
    const char* what;
    // Returns true if the block must be refused after the damage, false if it must still be read.
    bool (*damage)(PrcMarkup& markup, const PrcLinkedItem& link, const PrcLeader& leader);
  } cases[] = {
      {"a leader as link",
       [](PrcMarkup& markup, const PrcLinkedItem&, const PrcLeader& leader) {
         markup.linkedItems = {leader};
         return true;
       }},
      {"a link as leader",
       [](PrcMarkup& markup, const PrcLinkedItem& link, const PrcLeader&) {
         markup.leaders = {link};
         return true;
       }},
      {"a link that is nowhere",
       [](PrcMarkup& markup, const PrcLinkedItem&, const PrcLeader&) {
         markup.linkedItems = {PrcReference(204, 99)};
         return true;
       }},
      {"an unknown kind of markup",
       [](PrcMarkup& markup, const PrcLinkedItem&, const PrcLeader&) {
         // CheckAndCorrectMarkupSerialType turns type 16 into type 0 with subtype 0, so this is
         // something to correct and no reason to give up the block.
         markup.type = 16;
         markup.subType = 1;
         return false;
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Block block;
    const PrcLinkedItem& link = block.markups.linkedItems.Add<PrcLinkedItem>();
    const PrcLeader& leader = block.markups.leaders.Add<PrcLeader>();
    PrcMarkup& markup = block.markups.markups.Add<PrcMarkup>();
    // Has to run before Read, which is where the records are written.
    const bool isRefused = c.damage(markup, link, leader);
    EXPECT_EQ(isRefused ? 0 : 1, block.Read());
  }
}

// The versions are neighbours on either side of a limit. What is expected changes between 7308 and
// 7309 and between 8015 and 8016; 7045 and 7046 must give the same result.
TEST(QvMarkup, BelongsToTheViewThatNamesIt) {
  for (const unsigned int version : {7045, 7046, 7308, 7309, 8015, 8016}) {
    SCOPED_TRACE(version);
    Block block;
    const PrcPointSet& points = block.items.Add<PrcPointSet>();
    // No markup lists this link, so the fathers its target counts come from the views alone.
    PrcLinkedItem& onlyOfViews = block.markups.linkedItems.Add<PrcLinkedItem>();
    onlyOfViews.target = points;
    const PrcMarkup& markup = block.markups.markups.Add<PrcMarkup>();
    PrcAnnotationSet& set = block.markups.annotations.Add<PrcAnnotationSet>();
    set.entities.Add(PrcAnnotationItem(markup));
    // Two views name the same set and the same link, which shows who owns the markup in the end
    // and which links the views share.
    for (int i = 0; i < 2; ++i) {
      PrcView& view = block.views.Add<PrcView>();
      // The link is named twice by each view, among the annotations and in the list of links. From
      // 8016 on this gives the view two links, before that one.
      view.annotations = {set, onlyOfViews};
      view.linkedItems = {onlyOfViews};
      // Just the second view asks for no plane, and this has an effect from 8016 on; in older
      // versions it still has one.
      view.withoutPlane = i == 1;
    }
    ASSERT_EQ(1, block.Read(version));

    const QvPtr<QvView> first = block.readViews[0], last = block.readViews[1];
    const auto& read = *QvCast<QvAnnotationSet>(block.annotations[0].Value());
    const QvPtr<QvMarkup> readMarkup =
        QvCast<QvAnnotationItem>(read.Entities()[0].Value())->Markup();
    // Both views name the set that holds the markup, and the one read last becomes the owner.
    EXPECT_EQ(last, readMarkup->OwnerView());
    EXPECT_EQ(block.annotations[0], last->AnnotationChildren()[0]);
    EXPECT_EQ(version < 7309, last->AnnotationView());
    const bool isNew = version > 8015;
    EXPECT_EQ(!isNew, bool(last->Plane()));
    ASSERT_EQ(isNew ? 2u : 1u, last->LinkedItemChildren().GetSize());
    EXPECT_NE(first->LinkedItemChildren()[0], last->LinkedItemChildren()[0]) << "a copy for each";
    if (isNew) {
      // The second link, unlike the first, is one object that both views hold.
      EXPECT_EQ(first->LinkedItemChildren()[1], last->LinkedItemChildren()[1]);
    }
    const QvPtr<QvStep> target = last->LinkedItemChildren()[0]->Reference();
    ASSERT_TRUE(target);
    // A father is counted once for each of its links: the view's two links to the points give 2, a
    // single one gives 1.
    EXPECT_EQ(isNew ? 2u : 1u, target->CyclicReferenceFathers().at(last));
  }
}

// An unknown subtype falls back to 0 and the type stays, as 2, 20 becomes 2, 0. An unknown type
// clears both, as 16, 9 becomes 0, 0.
TEST(QvMarkup, KnowsTheKindsOfTheFormat) {
  const struct {
    unsigned int type, subType, correctedType, correctedSubType;
  } cases[] = {{2, 19, 2, 19}, {2, 20, 2, 0}, {7, 3, 7, 0},  {9, 1, 9, 1},  {13, 2, 13, 2},
               {15, 4, 15, 4}, {15, 5, 15, 0}, {16, 0, 0, 0}, {16, 9, 0, 0}, {1, 1, 1, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.type << " " << c.subType);
    unsigned int type = c.type, subType = c.subType;
    const bool isKnown = c.type == c.correctedType && c.subType == c.correctedSubType;
    // Asked first without correcting, while the pair is still the one from the table. With
    // correction the answer is true even for an unknown pair, because the pair is known
    // afterwards.
    EXPECT_EQ(isKnown, CheckAndCorrectMarkupSerialType(type, subType, /*correct=*/false));
    EXPECT_TRUE(CheckAndCorrectMarkupSerialType(type, subType, /*correct=*/true));
    EXPECT_EQ(c.correctedType, type);
    EXPECT_EQ(c.correctedSubType, subType);
  }
}

TEST(QvMarkup, IsKnownToItsTargetsWhileItLinksToThem) {
  const QvPtr<QvPointSet> points = new QvPointSet;
  const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
  const QvPtr<QvMarkup> other = new QvMarkup, markup = new QvMarkup;
  const QvPtr<QvMarkupLinkedItem> toOther = Link(other), toPoints = Link(points, occurence);
  EXPECT_EQ(kStatusSevere, markup->AddLinkedItem(nullptr));
  EXPECT_EQ(kStatusOk, markup->AddLinkedItem(toOther));
  EXPECT_TRUE(markup->IsLinkToMarkup());
  EXPECT_FALSE(markup->IsLinkToGeom());
  // Adding an item that is already listed reports success but changes nothing: the list stays at
  // two links and the points count the markup once.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(kStatusOk, markup->AddLinkedItem(toPoints)) << "added once";
  EXPECT_EQ(2u, markup->LinkedItems().GetSize());
  EXPECT_EQ(1u, points->CyclicReferenceFathers().at(markup));
  // A link with an occurrence makes the markup a father of the occurrence as well as of the
  // target.
  EXPECT_EQ(1u, occurence->CyclicReferenceFathers().at(markup));

  // Index 1 is `toPoints`, the second link added. Once it is gone, removing it again is an error,
  // and neither the points nor the occurrence know the markup any more.
  EXPECT_EQ(kStatusOk, markup->RemoveLinkedItem(markup->LinkedItems()[1]));
  EXPECT_EQ(kStatusSevere, markup->RemoveLinkedItem(toPoints));
  EXPECT_FALSE(points->HasCyclicReferencesFathers());
  EXPECT_FALSE(occurence->HasCyclicReferencesFathers());
  EXPECT_TRUE(markup->IsLinkToGeom()) << "it was linked to geometry once";
}

// A markup with links and leaders, a view with a link, and what they are about, released in every
// order: the address sanitizer sees what stays.
TEST(QvMarkup, LetsGoInAnyOrder) {
  // Has to start sorted: next_permutation returns false when it comes back to the sorted order, so
  // the loop runs through 5! = 120 orders.
  std::vector<int> order = {0, 1, 2, 3, 4};
  do {
    QvPtr<QvStep> entities[5];
    const QvPtr<QvPointSet> points = new QvPointSet;
    const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
    const QvPtr<QvMarkup> markup = new QvMarkup;
    const QvPtr<QvView> view = new QvView;
    const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
    markup->AddLinkedItem(Link(points, occurence));
    // This link aims at a leader that the markup also lists, and the leader in turn uses the
    // markup's first link.
    markup->AddLinkedItem(Link(leader));
    markup->AddLeader(leader);
    leader->SetLinkedItem(markup->LinkedItems()[0]);
    markup->SetOwnerView(view);
    // Closes a ring: the view links to the markup, and the markup has the view as its owner.
    view->AddMarkupLinkedItem(Link(markup));
    entities[0] = points, entities[1] = occurence, entities[2] = markup, entities[3] = view,
    entities[4] = leader;
    for (const int i : order) entities[i] = nullptr;
  } while (std::next_permutation(order.begin(), order.end()));

  const QvPtr<QvMarkup> markup = new QvMarkup;
  const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
  const QvPtr<QvPointSet> points = new QvPointSet;
  {
    // The view and the link end with this scope, while the markup, the leader and the points live
    // on. Those must be told, or they would point to what no longer exists. The leader's use of
    // the link does not keep it alive.
    const QvPtr<QvView> view = new QvView;
    const QvPtr<QvMarkupLinkedItem> item = Link(points);
    view->AddMarkupLinkedItem(item);
    leader->SetLinkedItem(item);
    markup->SetOwnerView(view);
  }
  EXPECT_EQ(nullptr, markup->OwnerView());
  EXPECT_EQ(nullptr, leader->LinkedItem());
  EXPECT_FALSE(points->HasCyclicReferencesFathers());
}

// Cloning gives the markup its own links and leaders. A link that only a leader uses, here the one
// of `next`, is copied too and joins the list of the copy, which therefore has three links where
// two were added to the original.
TEST(QvMarkup, IsCopiedWithItsOwnLinks) {
  const QvPtr<QvPointSet> points = new QvPointSet;
  const QvPtr<QvMarkup> markup = new QvMarkup;
  const QvPtr<QvMarkupLinkedItem> onlyOfLeader = Link(points);
  markup->Tessellation() = new QvMarkupTessData;
  markup->AddLinkedItem(Link(points));
  markup->AddLinkedItem(Link(nullptr));
  const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader, next = new QvMarkupLeader;
  leader->SetLinkedItem(markup->LinkedItems()[1]);
  next->SetLinkedItem(onlyOfLeader);
  leader->SetNext(next);
  markup->AddLeader(leader);
  markup->LinkedItems()[0]->Symbol() = new QvLeaderSymbol;

  const QvPtr<QvMarkup> copy = markup->Clone();
  // The symbol of a link is not taken along, while the drawing is shared with the original.
  EXPECT_FALSE(copy->LinkedItems()[0]->Symbol());
  EXPECT_EQ(markup->Tessellation(), copy->Tessellation());
  EXPECT_TRUE(copy->IsLinkToGeom());
  ASSERT_EQ(3u, copy->LinkedItems().GetSize());
  std::set<const QvMarkupLinkedItem*> links = {onlyOfLeader};
  for (const auto* owner : {&markup, &copy}) {
    for (const QvPtr<QvMarkupLinkedItem>& item : (*owner)->LinkedItems()) links.insert(item);
  }
  // Two links of the markup, three of the copy and `onlyOfLeader` make six; a shared one would
  // lower the number.
  EXPECT_EQ(6u, links.size()) << "none is shared";
  EXPECT_EQ(points.Value(), copy->LinkedItems()[0]->Reference().Value());
  // The copy links to the points twice, by its first link and by the third, which came from the
  // second leader.
  EXPECT_EQ(2u, points->CyclicReferenceFathers().at(copy));
  const QvPtr<QvMarkupLeader> copiedLeader = copy->Leaders()[0];
  EXPECT_NE(leader, copiedLeader);
  EXPECT_NE(next, copiedLeader->Next());
  EXPECT_EQ(copy->LinkedItems()[1], copiedLeader->LinkedItem());
  EXPECT_EQ(copy->LinkedItems()[2], copiedLeader->Next()->LinkedItem());
}

// What is copied is set on the second leader, so the checks also prove that a copy takes the rest
// of the chain with it.
TEST(QvMarkupLeader, CopiesKeepHowTheLineWasMade) {
  const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader, next = new QvMarkupLeader(nullptr);
  EXPECT_EQ(11, leader->AnchorPointType());
  EXPECT_EQ(0, next->AnchorPointType());
  next->SetAnchorPoint(kAnchorNone, 2);
  next->SetTailSymbol(18);
  // Two interruptions that begin with the same value must both be kept, not merged.
  next->AddInterruption(1, 1);
  next->AddInterruption(1, 2);
  next->Symbol() = new QvLeaderSymbol;
  leader->SetNext(next);
  const QvPtr<QvMarkupLeader> copy = new QvMarkupLeader(*leader);
  // Leaders share their symbol with a copy, whereas the copy of a link gets none.
  EXPECT_EQ(next->Symbol(), copy->Next()->Symbol());
  EXPECT_TRUE(copy->Next()->AnchorPointType() == -1 && copy->Next()->AnchorFrame() == 2);
  EXPECT_TRUE(copy->Next()->AllRound() && !copy->AllRound());
  EXPECT_EQ(2u, copy->Next()->GapList().GetSize());
}

TEST(QvMarkupLeader, FormsLongChainsButNoRings) {
  // Long enough that copying or releasing the chain by one nested call for each leader could
  // exhaust the stack.
  constexpr int length = 100000;
  QvPtr<QvMarkupLeader> first = new QvMarkupLeader;
  const QvPtr<QvMarkupLeader> last = first;
  // The chain grows at its head: each new leader is put in front of `first`, and `last` stays the
  // end.
  for (int i = 1; i < length; ++i) {
    const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
    EXPECT_EQ(kStatusOk, leader->SetNext(first));
    first = leader;
  }
  // `last` can be reached from `first`, so this would close a ring. The next line tries the
  // smallest ring, a leader that follows itself.
  EXPECT_EQ(kStatusSevere, last->SetNext(first));
  EXPECT_EQ(kStatusSevere, last->SetNext(last));
  EXPECT_EQ(kStatusOk, last->SetNext(nullptr));

  QvPtr<QvMarkupLeader> copy = first->Clone();
  int copied = 0;
  for (const QvMarkupLeader* leader = copy; leader; leader = leader->Next()) ++copied;
  EXPECT_EQ(length, copied);
  copy = nullptr;
  first = nullptr;
  // With the head gone the whole chain has been released, and the local pointer is the only one
  // left to the last leader.
  EXPECT_FALSE(last->IsShared());
}

TEST(QvMarkup, WritesSymbolsInTheirFontAndInUnicode) {
  std::set<wchar_t> inFont, unicode;
  for (unsigned int symbol = 0; symbol < 75; ++symbol) {
    QvMarkup::stSetSymbolFontName(L"Arial");
    const wchar_t character = QvMarkup::stGetSymbolChar(symbol);
    // The order of the next lines matters. With no font set the character is still the Unicode
    // one; once the font name has been asked for, which answers with the symbol font, the
    // character is expected in that font.
    QvMarkup::stSetSymbolFontName(QvString());
    EXPECT_EQ(character, QvMarkup::stGetSymbolChar(symbol)) << "no font is not the symbol font";
    EXPECT_STREQ(L"LUMEX SYMBOLS", QvMarkup::stGetSymbolFontName());
    const wchar_t characterInFont = QvMarkup::stGetSymbolChar(symbol);
    EXPECT_EQ(character, QvMarkup::stConvertLUMEXSymbolsToIso(characterInFont));
    // insert reports false for a character seen before, so no two symbols may share one, in the
    // font or in Unicode.
    EXPECT_TRUE(unicode.insert(character).second && inFont.insert(characterInFont).second);
  }
  // A character that stands for no symbol becomes a question mark.
  EXPECT_EQ(L'?', QvMarkup::stConvertLUMEXSymbolsToIso(L'~'));

  // In RTF a character is written as its decimal code followed by a substitute, here a question
  // mark, and a brace needs a backslash. Symbols 43 and 44 take two characters outside the font,
  // the same pair in opposite order. 75 is one past the last symbol and gives a blank or a
  // question mark.
  const struct {
    unsigned int symbol;
    const wchar_t* inFont;
    const wchar_t* unicode;
  } cases[] = {{0, L"a", L"\\u8736?"},   {1, L"#", L"\\u177?"},
               {38, L"\\{", L"\\u9402?"}, {39, L"\\u173?", L"\\u9418?"},
               {43, L"\\u141?", L"\\u58369?\\u58370?"},
               {44, L"\\u142?", L"\\u58370?\\u58369?"},
               {74, L"\\u172?", L"\\u58405?"}, {75, L" ", L"?"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.symbol);
    QvMarkup::stSetSymbolFontName(L"LUMEX SYMBOLS");
    EXPECT_STREQ(c.inFont, QvMarkup::stGetSymbolCharAsRTF(c.symbol));
    QvMarkup::stSetSymbolFontName(L"Arial");
    EXPECT_STREQ(c.unicode, QvMarkup::stGetSymbolCharAsRTF(c.symbol));
  }
  QvMarkup::stSetSymbolFontName(QvString());
}
