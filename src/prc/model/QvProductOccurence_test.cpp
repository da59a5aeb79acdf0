// Occurrences, as files link them.
#include "prc/model/QvProductOccurence.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <string>

#include "foundation/QvLimits.h"
#include "foundation/QvMatrix.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvProductInformationGeneric.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvReadParameters.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcModel.h"

namespace {

// The rules by which an occurrence shows what others store, on plain numbers: occurrences are
// positions in one list, -1 is none.
struct PlainTree {
  using Attributes = std::vector<std::pair<std::string, int>>;
  // One occurrence in plain numbers. Prototype, external and sons are positions in all, part is
  // one in parts. The recursions below have no guard against rings; they end because RandomTree
  // lets an occurrence name only those with a smaller number.
  struct Occurence {
    int prototype = -1, external = -1, part = -1;
    std::vector<int> sons;
    int place = -1;  // along x; -1 for none
    Attributes attributes;
  };
  std::vector<Occurence> all;
  std::vector<Attributes> parts;

  // Own sons hide those of the prototype completely; the two lists are not joined. Without own
  // sons the search goes on along the prototypes until one has some, or the last has none.
  const std::vector<int>& OwnOrPrototypesSons(int i) const {
    const Occurence& o = all[i];
    return o.sons.empty() && o.prototype >= 0 ? OwnOrPrototypesSons(o.prototype) : o.sons;
  }
  // An own external occurrence wins, otherwise the prototype's is taken over. The exception is an
  // occurrence that has sons where its prototype shows none: if the prototype only stands for
  // external 5, an own son replaces that content and the result is -1. If the prototype has sons
  // too, external 5 is still inherited.
  int External(int i) const {
    const Occurence& o = all[i];
    if (o.external >= 0 || o.prototype < 0) return o.external;
    const bool isReplaced = !o.sons.empty() && OwnOrPrototypesSons(o.prototype).empty();
    return isReplaced ? -1 : External(o.prototype);
  }
  // True for an occurrence that has nothing below it but an external one, whose sons, part and
  // place then show through.
  bool IsShell(int i) const { return External(i) >= 0 && OwnOrPrototypesSons(i).empty(); }
  // With sons 3 and 4 and external 7 the result is 3, 4, 7: the external occurrence comes last, as
  // one more son. Without sons it does not appear itself, and its own sons are shown in its stead.
  std::vector<int> Sons(int i) const {
    std::vector<int> sons = OwnOrPrototypesSons(i);
    const int external = External(i);
    if (external < 0) return sons;
    if (sons.empty()) return Sons(external);
    sons.push_back(external);
    return sons;
  }
  int Part(int i) const {
    // The nearest part along the prototypes wins. The external occurrence is asked only when the
    // whole chain has none, and then for the occurrence the search began with.
    for (int p = i; p >= 0; p = all[p].prototype) {
      if (all[p].part >= 0) return all[p].part;
    }
    return IsShell(i) ? Part(External(i)) : -1;
  }
  // An external occurrence that stands at its own origin, or beside other sons, moves nobody.
  int Location(int i) {
    // Both the external occurrence and the prototype may be asked, so without remembered results
    // the number of calls could double with each level.
    const auto known = m_locations.find(i);
    if (known != m_locations.end()) return known->second;
    int location = IsShell(i) ? Location(External(i)) : -1;
    // Both -1 for no place and 0 for the origin make way for the own place: external at 0 and own
    // place 7 gives 7, while external at 5 gives 5 whatever the own place is. The prototype is
    // asked last, and only where there is no own place.
    if (location <= 0) location = all[i].place;
    if (location < 0 && all[i].prototype >= 0) location = Location(all[i].prototype);
    return m_locations[i] = location;
  }
  // The one whose information and attributes are taken over. The external occurrence counts only
  // when there is neither a prototype nor an own son; an occurrence with sons but no prototype
  // stands for itself, hence -1.
  int StandsFor(int i) const {
    const Occurence& o = all[i];
    return o.prototype >= 0 || !o.sons.empty() ? o.prototype : o.external;
  }
  int DeepestInformation(int i) const {
    return StandsFor(i) >= 0 ? DeepestInformation(StandsFor(i)) : i;
  }
  // Later merges win, so the order is from the most general to the most specific: the part, then
  // the chain of those it stands for from its far end, then the occurrence itself.
  void CopyAttributes(int i, Attributes& to) const {
    if (Part(i) >= 0) Merge(parts[Part(i)], to);
    CopyOwnAttributes(i, to);
  }

 private:
  void CopyOwnAttributes(int i, Attributes& to) const {
    if (StandsFor(i) >= 0) CopyOwnAttributes(StandsFor(i), to);
    Merge(all[i].attributes, to);
  }
  static void Merge(const Attributes& from, Attributes& to) {
    for (const auto& attribute : from) {
      const auto sameTitle = [&](const auto& other) { return other.first == attribute.first; };
      // A known title keeps its position and gets the new value; a new one goes to the end.
      // Merging a=3, c=4 into a=1, b=2 gives a=3, b=2, c=4. The test compares the order as well.
      const auto found = std::find_if(to.begin(), to.end(), sameTitle);
      if (found == to.end()) {
        to.push_back(attribute);
      } else {
        *found = attribute;
      }
    }
  }
  std::map<int, int> m_locations;
};

constexpr int kSize = 1000;  // the first half in one file structure, the second half in another

/// A tree for the test, and the file with the same one.  Where it is shuffled, occurrences name
/// others that come later.
class RandomTree : public PlainTree {
 public:
  // Fills the plain tree and the file side by side from one random sequence, so that a seed gives
  // the same pair every time. The places must be settled before parts and occurrences are written,
  // since FileOf depends on them.
  RandomTree(unsigned seed, bool isShuffled) : m_random(seed) {
    file.AddFile();
    for (int i = 0; i < kSize; ++i) places.push_back(i);
    if (isShuffled) {
      // The halves are shuffled apart, because sons are named by a number within their own file
      // structure and must stay in it. The rotation then swaps the halves: occurrences 0 to 499
      // land at places 500 to 999, so that the second half, in the first file structure, names
      // ones from the file structure after it.
      std::shuffle(places.begin(), places.begin() + kSize / 2, m_random);
      std::shuffle(places.begin() + kSize / 2, places.end(), m_random);
      std::rotate(places.begin(), places.begin() + kSize / 2, places.end());
    }
    for (int i = 0; i < 20; ++i) {
      parts.push_back(SomeAttributes());
      // Even parts go with the first half of the occurrences and odd ones with the second half,
      // wherever the rotation has put them. Add relies on this when it picks a part. The name is
      // the number, by which the test knows the part again.
      PrcPart& part = file.File(FileOf(i % 2 * (kSize / 2))).AddPart(std::to_string(i));
      part.attributes = Written(parts.back());
      m_parts.push_back(part);
    }
    std::vector<PrcOccurrence*> written;
    // All records exist before the first is filled, so that occurrence i can be written at any
    // place while Add still goes through the numbers in order.
    for (int i = 0; i < kSize; ++i) written.push_back(&file.File(2 * i / kSize).AddOccurrence());
    for (int i = 0; i < kSize; ++i) Add(i, *written[places[i]]);
  }
  int FileOf(int i) const { return 2 * places[i] / kSize; }

  PrcModel file;
  std::vector<int> places;  // of each occurrence in the file

 private:
  bool Chance(int percent) { return static_cast<int>(m_random() % 100) < percent; }
  // The end must be above 0, as it is the divisor; callers check that there is something to choose
  // from.
  int Below(int end) { return m_random() % end; }

  Attributes SomeAttributes() {
    // Titles come in a fixed order and at most once in a list, but the four are shared by parts
    // and occurrences, so that merging often meets a title it already has.
    Attributes attributes;
    for (const char* title : {"a", "b", "c", "d"}) {
      if (Chance(20)) attributes.emplace_back(title, Below(1000));
    }
    return attributes;
  }
  static std::vector<PrcAttribute> Written(const Attributes& attributes) {
    std::vector<PrcAttribute> written;
    for (const auto& [title, value] : attributes) written.push_back({title.c_str(), {value}});
    return written;
  }

  // Writes occurrence i to both sides. Links are drawn from the numbers below i, for which m_links
  // has an entry already, so no ring can arise. Prototypes and externals may come from either
  // half; sons and parts come from the half of i.
  void Add(int i, PrcOccurrence& written) {
    Occurence plain;
    const int half = i / (kSize / 2);
    const int firstOfFile = half * (kSize / 2);
    // The inner assignment records the number in the plain tree and the same number picks the link
    // for the file, so the two cannot differ.
    if (i > 0 && Chance(40)) written.prototype = m_links[plain.prototype = Below(i)];
    if (i > 0 && Chance(30)) written.external = m_links[plain.external = Below(i)];
    if (Chance(20)) written.part = m_parts[plain.part = 2 * Below(10) + half];
    // Half of the occurrences get no sons at all and the others up to three. The first of each
    // half has no earlier one beside it and gets none. The same son may be drawn twice.
    for (int count = Chance(50) ? 0 : Below(4); count > 0 && i > firstOfFile; --count) {
      plain.sons.push_back(firstOfFile + Below(i - firstOfFile));
      written.sons.push_back(m_links[plain.sons.back()]);
    }
    // Half of the places are the origin, because an external occurrence at 0 follows another rule
    // than one that is moved. Other places are 1 + i, so that each tells whose it is.
    if (Chance(10)) plain.place = Chance(50) ? 0 : 1 + i;
    constexpr double kRounding = 1e-5;  // as single precision leaves it
    // A place of 0 is thus written as 0.00001 and must still count as the origin.
    if (plain.place >= 0) written.placement = PrcPlacement::At({plain.place + kRounding, 0, 0});
    // The unit serves as a label: it shows whose information DeepestProductInformation has found.
    written.unit = i;
    plain.attributes = SomeAttributes();
    written.attributes = Written(plain.attributes);
    all.push_back(plain);
    m_links.push_back(written);
  }

  std::mt19937 m_random;
  std::vector<PrcLink> m_parts, m_links;
};

// The cast cuts off the rounding that Add put in: 7.00001 becomes 7. No location and a matrix that
// cannot be had both give 0.
int PlaceOf(const QvProductOccurence& occurence) {
  QvMatrix matrix;
  if (!occurence.Location() || QvFailed(occurence.Location()->GetMatrix(matrix))) return 0;
  return static_cast<int>((matrix * QvgVector3d(0, 0, 0)).x);
}

PlainTree::Attributes AttributesOf(const QvProductOccurence& occurence) {
  QvSArray<QvModellerAttribute> copied;
  occurence.CopyModellerAttributes(copied, /*merge=*/true);
  PlainTree::Attributes attributes;
  for (const QvModellerAttribute& attribute : copied) {
    // Copying character by character is enough for the titles used here, a to d. Just the first
    // value is taken, since Written stores one for each attribute.
    const std::wstring title = attribute.GetAttributeTitle().val();
    attributes.emplace_back(std::string(title.begin(), title.end()),
                            attribute.SingleModellerAttributes()[0].Integer());
  }
  return attributes;
}

}  // namespace

TEST(QvProductOccurence, ShowsWhatItsLinksLeadTo) {
  for (unsigned seed = 0; seed < 6; ++seed) {
    // Odd seeds give shuffled trees, where many references have to wait; even ones name what has
    // been read before.
    RandomTree tree(seed, /*isShuffled=*/seed % 2 == 1);
    const ModelReader read(tree.file.Write());
    ASSERT_TRUE(read.isRead);
    std::map<const QvProductOccurence*, int> numbers;
    const auto occurence = [&](int i) -> const QvProductOccurence& {
      // A place counts through both file structures, while the reader wants the position within
      // one: place 730 is number 230 of the second.
      return *read.Occurence(tree.FileOf(i), tree.places[i] % (kSize / 2));
    };
    for (int i = 0; i < kSize; ++i) numbers[&occurence(i)] = i;

    for (int i = 0; i < kSize; ++i) {
      SCOPED_TRACE(testing::Message() << "tree " << seed << ", occurrence " << i);
      const QvProductOccurence& shown = occurence(i);
      QvSArray<QvPtr<QvProductOccurence>> list;
      shown.Sons(list);
      std::vector<int> sons;
      // at throws for an occurrence that is not in the file, so a copy or a null among the sons
      // does not pass unnoticed.
      for (const auto& son : list) sons.push_back(numbers.at(son));
      EXPECT_EQ(tree.Sons(i), sons);
      EXPECT_EQ(!sons.empty(), shown.HasSons());
      const int part = shown.Part() ? std::stoi(shown.Part()->NameVal()) : -1;
      EXPECT_EQ(tree.Part(i), part);
      // PlaceOf cannot tell no place from the origin, so the -1 of the plain tree is raised to 0.
      EXPECT_EQ(std::max(0, tree.Location(i)), PlaceOf(shown));
      EXPECT_EQ(tree.DeepestInformation(i), shown.DeepestProductInformation()->Unit());
      PlainTree::Attributes attributes;
      tree.CopyAttributes(i, attributes);
      EXPECT_EQ(attributes, AttributesOf(shown));
    }
  }
}

// Goes through what a reference can name, once as prototype, once as external occurrence and once
// as son. Prototype and external are stored with a file structure and share one expectation; a son
// is a bare number, so the same link may name something else there.
TEST(QvProductOccurence, IsLinkedToWhatItNames) {
  PrcModel file;
  PrcOccurrence& first = file.AddOccurrence("first");
  PrcOccurrence& second = file.AddOccurrence("second");
  PrcOccurrence& last = file.AddFile().AddOccurrence("last");
  PrcLink unknownFile(1);
  unknownFile.file = PrcUuid{1, 2, 3, 4};
  PrcLink beyondLast(9);
  beyondLast.file = file.File(1).uuid;

  // Refused means that the whole file is not read; unlinked, that it is read but the reference
  // comes out as null.
  enum EResult { kRefused, kUnlinked, kLinked };
  const struct {
    const char* what;
    PrcOccurrence& from;
    PrcLink to;
    EResult asPrototype;
    EResult asSon;
  } cases[] = {
      {"the one before", second, first, kLinked, kLinked},
      {"itself", second, second, kUnlinked, kUnlinked},
      {"itself, the first", first, first, kUnlinked, kUnlinked},
      {"a later one", first, second, kLinked, kLinked},
      {"one more than there are", second, PrcLink(3), kRefused, kRefused},
      {"the same from the first", first, PrcLink(3), kRefused, kRefused},
      {"one of an earlier file structure", last, first, kLinked, kUnlinked},
      {"one of a later file structure", first, last, kLinked, kUnlinked},
      {"one that a later file structure lacks", first, beyondLast, kUnlinked, kRefused},
      {"one of an unknown file structure", first, unknownFile, kRefused, kUnlinked},
  };
  // The cases hold references to the records of the one file, so each field is cleared again
  // before the next is tried. As sons, the links to another file structure are read in the own
  // one: number 1 from first is first itself and stays unlinked, while 9 is beyond its two entries
  // and is refused. As prototype, the 9 goes to a file structure that is yet to be read, and is
  // left out only at the end.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const int inFile = &c.from == &last;
    // Writes and reads the file anew for each try, with the fields as they are at that moment.
    const auto link = [&](auto find) {
      const ModelReader read(file.Write());
      if (!read.isRead) return kRefused;
      // The second stands at index 1; first and last are each at index 0 of their file structure.
      return find(*read.Occurence(inFile, &c.from == &second)) ? kLinked : kUnlinked;
    };
    c.from.prototype = c.to;
    EXPECT_EQ(c.asPrototype, link([](const auto& o) { return o.ProductPrototype(); }));
    c.from.prototype = PrcLink();
    c.from.external = c.to;
    EXPECT_EQ(c.asPrototype, link([](const auto& o) { return o.ExternalData(); }));
    c.from.external = PrcLink();
    c.from.sons = {c.to};  // a number in the occurrence's own file structure
    EXPECT_EQ(c.asSon, link([](const auto& o) { return o.ProductOccurencesData()[0]; }));
    c.from.sons.clear();
  }
}

namespace {

QvPtr<QvProductOccurence> Make(const wchar_t* name, const QvPtr<QvPartDefinition>& part = nullptr) {
  const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
  occurence->SetNameVal(name);
  occurence->SetPart(part);
  return occurence;
}

// The names of what an occurrence stores: "car(wheel, wheel)".
std::wstring Stored(const QvProductOccurence& occurence) {
  std::wstring text = occurence.HasName() ? occurence.NameVal() : L"-";
  std::wstring sons;
  for (const auto& son : occurence.ProductOccurencesData()) {
    sons += (sons.empty() ? L"" : L", ") + Stored(*son);
  }
  return sons.empty() ? text : text + L"(" + sons + L")";
}

}  // namespace

TEST(QvProductOccurence, IsCopiedWithItsSons) {
  const auto wheel = Make(L"wheel", new QvPartDefinition), car = Make(L"car");
  const auto trailer = Make(L"trailer");
  car->AddProductOccurence(wheel);
  car->AddProductOccurence(wheel);
  car->SetExternal(trailer);
  trailer->AddProductOccurence(wheel);
  car->ProductOccurenceStatusData().SetIsInternal(true);
  wheel->SetSuppressed(true);

  const auto instance = Make(L"instance");
  // Each son becomes a new occurrence with the original as its prototype. It takes over name and
  // flags but stores no part, since that is to be had from the prototype. The external occurrence
  // is treated likewise, down to its own sons.
  EXPECT_EQ(kStatusOk, instance->SetProductPrototype(car, /*withSons=*/true));
  EXPECT_EQ(L"instance(wheel, wheel)", Stored(*instance));
  EXPECT_TRUE(instance->ProductOccurenceStatusData().IsInternal());
  const QvProductOccurence& son = *instance->ProductOccurencesData()[1];
  EXPECT_EQ(wheel, son.ProductPrototype());
  EXPECT_EQ(instance, son.Father());
  EXPECT_TRUE(son.IsSuppressed());
  EXPECT_FALSE(son.PartData());
  ASSERT_TRUE(instance->ExternalData());
  EXPECT_EQ(trailer, instance->ExternalData()->ProductPrototype());
  EXPECT_EQ(L"trailer(wheel)", Stored(*instance->ExternalData()));

  const auto shallow = Make(L"shallow"), copy = Make(L"copy");
  // Without sons the list stays empty, but an external occurrence is still set.
  shallow->SetProductPrototype(car, /*withSons=*/false);
  EXPECT_EQ(L"shallow", Stored(*shallow));
  EXPECT_TRUE(shallow->ExternalData());
  // Duplicating differs from making an instance: the copy takes the name of the original, its sons
  // store the part themselves, and the external occurrence is left out.
  EXPECT_EQ(2, copy->DuplicateProductOccurence(*car));
  EXPECT_EQ(L"car(wheel, wheel)", Stored(*copy));
  EXPECT_EQ(wheel->PartData(), copy->ProductOccurencesData()[0]->PartData());
  EXPECT_FALSE(copy->ExternalData());
  // From and to are the same here, so the copying must stop at the two sons there were and not go
  // on to those it has just added.
  EXPECT_EQ(2, copy->DuplicateProductOccurence(*copy));
  EXPECT_EQ(L"car(wheel, wheel, wheel, wheel)", Stored(*copy));
}

// Father is cleared on every way in which the last link to a son can go: removal, replacement of
// an external occurrence, clearing the list, and the end of the father itself.
TEST(QvProductOccurence, IsNeverLeftWithADeadFather) {
  const auto son = Make(L"son");
  auto father = Make(L"father");
  father->AddProductOccurence(son);
  father->AddProductOccurence(son);
  // One call removes one link, though the son is listed twice. The third call finds none and gives
  // -1.
  EXPECT_EQ(0, father->RemoveProductOccurence(son));
  EXPECT_EQ(father, son->Father()) << "there is a second link";
  EXPECT_EQ(0, father->RemoveProductOccurence(son));
  EXPECT_FALSE(son->Father());
  EXPECT_EQ(-1, father->RemoveProductOccurence(son));
  father->SetExternal(son);
  father->SetExternal(Make(L"other"));
  EXPECT_FALSE(son->Father());
  father->AddProductOccurence(son);
  father->RemoveOccurences();
  EXPECT_FALSE(son->Father());
  father->AddProductOccurence(son);
  // This was the last pointer to the father, so it is destroyed here while the test still holds
  // the son.
  father = nullptr;
  EXPECT_FALSE(son->Father());
}

// Each record names the one before twice.  Few steps must do, where all paths would be 2^64.
TEST(QvProductOccurence, FindsItsPlaceAtOnceWhateverTheLinks) {
  auto last = Make(L"first");
  // The only stored transformation is at the far end and moves nothing. The answer expected below
  // is null and not this transformation.
  last->SetLocationData(new QvCartesianTransformation3d);
  for (int i = 0; i < 64; ++i) {
    const auto next = Make(L"next");
    next->SetProductPrototypeData(last);
    next->SetExternal(last);
    last = next;
  }
  EXPECT_FALSE(last->Location());
}

TEST(QvProductOccurence, AnswersAtOnceWhateverTheLinks) {
  auto first = Make(L"first"), last = first;
  // Four links lead from each record to the one before, so a walk along all paths would take 4^64
  // steps. Each question below must therefore visit an occurrence once, or know the answer
  // beforehand.
  for (int i = 0; i < 64; ++i) {
    const auto next = Make(L"next");
    next->SetProductPrototypeData(last);
    next->SetExternal(last);
    next->AddProductOccurence(last);
    next->AddProductOccurence(last);
    last = next;
  }
  bool changed = false;
  QvReadParameters options;
  EXPECT_FALSE(last->FindProductFromPath(L"bolt.prc", changed));
  EXPECT_FALSE(last->IsLoadedAndEmpty3d());
  last->SetFullyLoaded();
  EXPECT_FALSE(last->ShouldReread(options));
  // Through the two sons at each level a full copy would need more than 2^64 occurrences. Both
  // ways of copying must refuse it instead of starting.
  EXPECT_EQ(-1, Make(L"copy")->DuplicateProductOccurence(*last));
  EXPECT_EQ(kStatusSevere, Make(L"instance")->SetProductPrototype(last, /*withSons=*/true));
  last->ResetToMode(kReadingUnknown);
  EXPECT_EQ(kReadingUnknown, first->NextLowestReadingMode());
}

namespace {

using Link = bool (*)(const QvPtr<QvProductOccurence>& from, const QvPtr<QvProductOccurence>& to);
// The three ways to link two occurrences, brought to one form: true when the link was accepted.
// The tests below choose one by its index or go through them all.
constexpr Link kLinks[] = {
    [](auto& from, auto& to) { return from->AddProductOccurence(to) >= 0; },
    [](auto& from, auto& to) { return !QvFailed(from->SetProductPrototypeData(to)); },
    [](auto& from, auto& to) { return !QvFailed(from->SetExternal(to)); }};

// An occurrence leads to itself, so the answer for from == to is true, and null leads nowhere. All
// paths are walked without remembering any, which suits only the few occurrences used here, and
// only while there is no ring.
bool LeadsTo(const QvProductOccurence* from, const QvProductOccurence* to) {
  if (!from || from == to) return from;
  const auto& sons = from->ProductOccurencesData();
  return LeadsTo(from->ProductPrototype(), to) || LeadsTo(from->ExternalData(), to) ||
         std::any_of(sons.begin(), sons.end(), [&](auto& son) { return LeadsTo(son, to); });
}

}  // namespace

TEST(QvProductOccurence, RefusesJustTheLinksThatWouldLeadBack) {
  // With its default seed the generator gives the same sequence in every run, so a round and step
  // that fail can be found again.
  std::mt19937 random;
  for (int round = 0; round < 500; ++round) {
    std::vector<QvPtr<QvProductOccurence>> all(6);
    for (auto& occurence : all) occurence = Make(L"one");
    for (int step = 0; step < 30; ++step) {
      auto& from = all[random() % all.size()];
      auto& to = all[random() % all.size()];
      // Each kind of link has two chances in eight, removal one and replacement one. A replaced
      // occurrence leaves the list but may live on through links from others.
      const unsigned kind = random() % 8;
      if (kind < 6) {
        // A link from A to B closes a ring just when B leads to A already. It does not matter that
        // a new prototype or external replaces an old one of A, since a path that ends at A needs
        // no link going out from it. Equality is asked for, so a link refused without need fails
        // too.
        const bool leadsBack = LeadsTo(to, from);
        ASSERT_EQ(!leadsBack, kLinks[kind / 2](from, to)) << round << ", " << step;
      } else if (kind == 6) {
        from->RemoveProductOccurence(to);
      } else {
        from = Make(L"another");
      }
    }
  }
}

TEST(QvProductOccurence, IsReadWithoutTheLinksThatWouldLeadBack) {
  constexpr int kCount = 8;
  std::mt19937 random;
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    PrcModel file;
    std::vector<PrcOccurrence*> written;
    for (int i = 0; i < kCount; ++i) written.push_back(&file.AddOccurrence());
    int sons[kCount], prototypes[kCount];
    for (int i = 0; i < kCount; ++i) {
      // Any of the eight may be drawn, itself and later ones included, so rings are common and
      // many references have to wait.
      written[i]->sons = {*written[sons[i] = random() % kCount]};
      written[i]->prototype = *written[prototypes[i] = random() % kCount];
    }
    const ModelReader read(file.Write());
    ASSERT_TRUE(read.isRead);
    for (int i = 0; i < kCount; ++i) {
      const auto& from = read.Occurence(0, i);
      const auto check = [&](const QvPtr<QvProductOccurence>& linked, int named) {
        const auto& to = read.Occurence(0, named);
        // A link may be missing only if the links that were kept lead from its target back to its
        // start. This finds both a ring that was let in and a link that was dropped needlessly.
        EXPECT_EQ(LeadsTo(to, from) ? nullptr : to.Value(), linked.Value()) << i << " to " << named;
      };
      check(from->ProductOccurencesData()[0], sons[i]);
      check(from->ProductPrototype(), prototypes[i]);
    }
    // Every occurrence names a son, so following sons among eight must come back to one already
    // met. At least one link is thus left out in each round, which sets the error although the
    // file counts as read.
    EXPECT_EQ(kReaderCorruptFile, read.info.ReaderError()) << "each leads somewhere";
  }
}

// The chain grows at its lower end, so the limit must take into account what lies above the
// occurrence that gets the link, not just what hangs below the new one.
TEST(QvProductOccurence, NestsNoDeeperWhenBuiltFromTheTopDown) {
  for (const Link link : kLinks) {
    const auto top = Make(L"top");
    QvPtr<QvProductOccurence> last = top, next = Make(L"next");
    unsigned depth = 0;
    // The loop allows one link more than the limit: were none refused, depth would end at
    // kMaxNesting + 1 and fail below, instead of running on.
    for (; depth <= kMaxNesting && link(last, next); ++depth) {
      last = next;
      next = Make(L"next");
    }
    EXPECT_EQ(kMaxNesting, depth);
    // After the loop last is the deepest occurrence in the chain and next the one refused, still
    // free. A copy of next would put its son below last, one level too deep.
    next->AddProductOccurence(Make(L"son"));
    EXPECT_EQ(-1, last->DuplicateProductOccurence(*next)) << "there is no place for the son";
  }
}

TEST(QvProductOccurence, KnowsWhatIsAddedFurtherDown) {
  // The size counts the occurrence itself. It must follow changes two levels further down, which
  // are made without any call on top.
  const auto top = Make(L"top"), middle = Make(L"middle"), end = Make(L"end");
  top->AddProductOccurence(middle);
  EXPECT_EQ(2u, top->UnfoldedSize());
  middle->AddProductOccurence(end);
  EXPECT_EQ(3u, top->UnfoldedSize());
  middle->RemoveProductOccurence(end);
  EXPECT_EQ(2u, top->UnfoldedSize());
}

TEST(QvProductOccurence, SharesNoPlaceInformationOrFilter) {
  const QvPtr<QvProductOccurence> first = new QvProductOccurence, second = new QvProductOccurence;
  auto* const place = new QvCartesianTransformation3d;
  first->SetLocationData(place);
  first->SetProductInformation(new QvProductInformationGeneric);
  first->SetEntityFilter(new QvFilter);
  // An object that has no other owner is taken as it is, which keeps the pointer place usable
  // below. One that belongs to another occurrence is copied, so that later changes to the first do
  // not show in the second.
  EXPECT_EQ(place, first->LocationData()) << "nobody else had it";
  second->SetLocationData(first->LocationData());
  second->SetProductInformation(first->LocalProductInformationData());
  second->SetEntityFilter(first->EntityFilter());

  EXPECT_EQ(kStatusOk, place->SetScale(2));
  first->LocalProductInformationData()->SetFilePathNoStat(L"first");
  first->EntityFilter()->SetAsActiveFilter(true);
  EXPECT_EQ(1, second->LocationData()->MaxScale());
  EXPECT_STREQ(L"", second->LocalProductInformationData()->FilePath());
  EXPECT_FALSE(second->EntityFilter()->IsActiveFilter());
  second->SetLocationData(nullptr);
  EXPECT_FALSE(second->LocationData());
}

namespace {

QvPtr<QvProductOccurence> MadeFrom(const wchar_t* path, unsigned int flags = 0) {
  const QvPtr<QvProductOccurence> occurence = Make(path);
  const QvPtr<QvProductInformationGeneric> information = new QvProductInformationGeneric;
  information->SetFilePathNoStat(path);
  occurence->SetProductInformation(information);
  occurence->ProductOccurenceStatusData().SetProductFlags(flags);
  return occurence;
}

}  // namespace

// Looks up occurrences by the path in their information. Wheel and spare have the same path and
// differ in the view flag, so the first is found by path alone and the second only when the flags
// are compared too.
TEST(QvProductOccurence, IsFoundByWhatItWasMadeFrom) {
  const auto root = MadeFrom(L"car"), wheel = MadeFrom(L"wheel"), spare = MadeFrom(L"wheel", 0x10);
  const auto trailer = MadeFrom(L"trailer"), axle = MadeFrom(L"axle");
  trailer->AddProductOccurence(axle);
  root->AddProductOccurence(wheel);
  root->AddProductOccurence(spare);
  root->SetExternal(trailer);
  QvModelFile model;
  model.AddProductOccurence(root, /*active=*/true);

  // Set to true beforehand, so that the check shows that the search itself sets it to false.
  bool changed = true;
  EXPECT_EQ(wheel, root->FindProductFromPath(L"wheel", changed));
  EXPECT_FALSE(changed);
  EXPECT_EQ(spare, root->FindProduct(*wheel->LocalProductInformationData(),
                                     spare->ProductOccurenceStatusData(), changed));
  EXPECT_FALSE(root->FindProductFromPath(L"axle", changed)) << "it is external";
  // The search from an occurrence stays with its sons, while that of the model goes into external
  // occurrences as well. Upper and lower case are told apart.
  EXPECT_EQ(axle, model.FindProductOccurenceFromPath(L"axle", changed));
  EXPECT_EQ(trailer, model.FindProductOccurenceFromPath(L"trailer", changed));
  EXPECT_FALSE(model.FindProductOccurenceFromPath(L"Trailer", changed));

  QvProductOccurence::Comparison comparison;
  EXPECT_FALSE(wheel->IsSameProductOccurence(*spare, comparison, changed)) << "other flags";
  spare->ProductOccurenceStatusData().SetProductFlags(0);
  EXPECT_TRUE(wheel->IsSameProductOccurence(*spare, comparison, changed));
  // Identifiers matter only when asked for. Both are still alike at first; the 7 makes them
  // differ, but IsSameForSynchronize does not look at it.
  comparison.identifiers = true;
  EXPECT_TRUE(wheel->IsSameProductOccurence(*spare, comparison, changed));
  spare->Source()->ModellerData().SetPersistentId(7);
  EXPECT_FALSE(wheel->IsSameProductOccurence(*spare, comparison, changed));
  EXPECT_TRUE(wheel->IsSameForSynchronize(*spare->LocalProductInformationData()));
  EXPECT_FALSE(wheel->IsSameForSynchronize(*root->LocalProductInformationData()));
  EXPECT_EQ(wheel->LocalProductInformationData(), CastGenericProductInformation(wheel));
  EXPECT_FALSE(CastProductInformation(wheel, kModellerPrc));
}

TEST(QvProductOccurence, DropsWhatMustBeReadAgain) {
  const QvPtr<QvPartDefinition> part = new QvPartDefinition;
  const QvPtr<QvPointSet> item = new QvPointSet;
  // Builds a fresh tree for each part of the test, though part and item are shared by all of them,
  // so the item is added again every time. Root and left each get a reference to the item, one to
  // the terminal on the right, and an annotation, to show which of these a reset drops.
  const auto make = [&] {
    part->AddRepresentationItem(item, /*markShared=*/false);
    const auto root = MadeFrom(L"root"), left = Make(L"left", part), right = Make(L"right");
    right->ProductOccurenceStatusData().SetIsTerminal(true);
    root->AddProductOccurence(left);
    root->AddProductOccurence(right);
    for (const auto& occurence : {root, left}) {
      occurence->AddStepEntityReference(new QvStepEntityReference(item));
      occurence->AddStepEntityReference(new QvStepEntityReference(right));
      occurence->AddAnnotationEntity(new QvAnnotationItem);
    }
    return root;
  };
  EXPECT_FALSE(make()->IsLoadedAndEmpty());

  const auto kept = make();
  // A reset to a mode that is neither unknown nor failed leaves sons and references alone.
  kept->ResetToMode(3);
  EXPECT_EQ(L"root(left, right)", Stored(*kept));
  EXPECT_EQ(2u, kept->StepEntityReferencesData().GetSize());

  const auto unknown = make();
  unknown->ResetToMode(kReadingUnknown);
  EXPECT_EQ(L"root(left)", Stored(*unknown)) << "terminals go";
  EXPECT_EQ(0u, unknown->AnnotationEntities().GetSize());
  EXPECT_EQ(0u, unknown->StepEntityReferencesData().GetSize());

  // Only left is kept from this tree. It is then given another father, so that the reset meets an
  // occurrence that is not a root.
  const QvPtr<QvProductOccurence> failed = make()->ProductOccurencesData()[0];
  const auto father = Make(L"father");
  failed->AddProductOccurence(Make(L"son"));
  father->AddProductOccurence(failed);
  failed->ResetToMode(kReadingFailed);
  EXPECT_EQ(L"left", Stored(*failed));
  EXPECT_EQ(1u, failed->AnnotationEntities().GetSize()) << "only roots lose them";
  EXPECT_FALSE(failed->StepEntityReferencesData()[0]->Reference()) << "it named an item";
  EXPECT_TRUE(failed->StepEntityReferencesData()[1]->Reference());
  // The failed reset also empties the part, which is why the reference to its item had to be
  // cleared while the one to the terminal stays.
  EXPECT_EQ(0u, part->RepresentationItems().GetSize());
  EXPECT_FALSE(MadeFrom(L"root")->IsLoadedAndEmpty()) << "it was not loaded";
}

TEST(QvProductOccurence, TellsWhichLinksToMakeAgain) {
  const auto root = Make(L"root"), son = Make(L"son");
  root->AddProductOccurence(son);
  const QvPtr<QvMarkup> markup = new QvMarkup;
  for (const auto& target : {root, son, son}) {
    const QvPtr<QvMarkupLinkedItem> link = new QvMarkupLinkedItem(nullptr, target);
    markup->AddLinkedItem(link);
    // The size is asked after adding, so the first two links get a name and the third does not. Of
    // the two links to the son just one has a name, which explains the single result below.
    if (markup->LinkedItems().GetSize() < 3) link->SetNameVal(L"link");
  }
  QvSArray<QvPtr<QvPRCAllBase>> fathers;
  QvSArray<QvPtr<QvMarkupLinkedItem>> links;
  root->GetReloadingCyclicAssemblyData(fathers, links);
  EXPECT_EQ(0u, fathers.GetSize()) << "nobody places a root again";
  son->GetReloadingCyclicAssemblyData(fathers, links);
  ASSERT_EQ(1u, fathers.GetSize()) << "a link without a source would not be known again";
  EXPECT_EQ(markup, fathers[0]);
  EXPECT_EQ(markup->LinkedItems()[1], links[0]);

  std::vector<QvPtr<QvMarkup>> more(20);
  for (QvPtr<QvMarkup>& each : more) {
    each = new QvMarkup;
    const QvPtr<QvMarkupLinkedItem> link = new QvMarkupLinkedItem(nullptr, son);
    link->SetNameVal(L"");  // a source without a name will do
    each->AddLinkedItem(link);
  }
  // Results are added to what the arrays hold: one from the first call, the same one again, and
  // twenty new ones make 22. The new ones therefore begin at index 2.
  son->GetReloadingCyclicAssemblyData(fathers, links);
  ASSERT_EQ(22u, fathers.GetSize());
  for (int i = 0; i < 20; ++i) EXPECT_EQ(more[i], fathers[i + 2]) << "in the order of the links";
}
