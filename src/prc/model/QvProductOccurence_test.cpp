// Occurrences, as files link them.
#include "prc/model/QvProductOccurence.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <string>

#include "foundation/QvMatrix.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductInformation.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcModel.h"

namespace {

// The rules by which an occurrence shows what others store, on plain numbers: occurrences are
// positions in one list, -1 is none.
struct PlainTree {
  using Attributes = std::vector<std::pair<std::string, int>>;
  struct Occurence {
    int prototype = -1, external = -1, part = -1;
    std::vector<int> sons;
    bool isPlaced = false;
    Attributes attributes;
  };
  std::vector<Occurence> all;
  std::vector<Attributes> parts;

  const std::vector<int>& OwnOrPrototypesSons(int i) const {
    const Occurence& o = all[i];
    return o.sons.empty() && o.prototype >= 0 ? OwnOrPrototypesSons(o.prototype) : o.sons;
  }
  int External(int i) const {
    const Occurence& o = all[i];
    return o.external < 0 && o.prototype >= 0 ? External(o.prototype) : o.external;
  }
  std::vector<int> Sons(int i) const {
    std::vector<int> sons = OwnOrPrototypesSons(i);
    const int external = External(i);
    if (external < 0) return sons;
    if (sons.empty()) return Sons(external);
    sons.push_back(external);
    return sons;
  }
  int Part(int i) const {
    for (int p = i; p >= 0; p = all[p].prototype) {
      if (all[p].part >= 0) return all[p].part;
    }
    return all[i].sons.empty() && External(i) >= 0 ? Part(External(i)) : -1;
  }
  // Whose place an occurrence has.
  int Location(int i) {
    const auto known = m_locations.find(i);
    if (known != m_locations.end()) return known->second;
    int location = External(i) >= 0 ? Location(External(i)) : -1;
    if (location < 0 && all[i].isPlaced) location = i;
    if (location < 0 && all[i].prototype >= 0) location = Location(all[i].prototype);
    return m_locations[i] = location;
  }
  int DeepestInformation(int i) const {
    const Occurence& o = all[i];
    if (o.prototype >= 0) return DeepestInformation(o.prototype);
    return o.external >= 0 && o.sons.empty() ? DeepestInformation(o.external) : i;
  }
  void CopyAttributes(int i, Attributes& to) const {
    if (Part(i) >= 0) Merge(parts[Part(i)], to);
    if (all[i].prototype >= 0) CopyAttributes(all[i].prototype, to);
    Merge(all[i].attributes, to);
  }

 private:
  static void Merge(const Attributes& from, Attributes& to) {
    for (const auto& attribute : from) {
      const auto sameTitle = [&](const auto& other) { return other.first == attribute.first; };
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

/// A tree for the test, and the file with the same one.
class RandomTree : public PlainTree {
 public:
  explicit RandomTree(unsigned seed) : m_random(seed) {
    file.AddFile();
    for (int i = 0; i < 20; ++i) {
      parts.push_back(SomeAttributes());
      PrcPart& part = file.File(i % 2).AddPart(std::to_string(i));
      part.attributes = Written(parts.back());
      m_parts.push_back(part);
    }
    for (int i = 0; i < kSize; ++i) Add(i);
  }
  PrcModel file;

 private:
  bool Chance(int percent) { return static_cast<int>(m_random() % 100) < percent; }
  int Below(int end) { return m_random() % end; }

  Attributes SomeAttributes() {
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

  void Add(int i) {
    Occurence plain;
    const int inFile = i / (kSize / 2);
    const int firstOfFile = inFile * (kSize / 2);
    PrcOccurrence& written = file.File(inFile).AddOccurrence();
    if (i > 0 && Chance(40)) written.prototype = m_links[plain.prototype = Below(i)];
    if (i > 0 && Chance(30)) written.external = m_links[plain.external = Below(i)];
    if (Chance(20)) written.part = m_parts[plain.part = 2 * Below(10) + inFile];
    for (int count = Chance(50) ? 0 : Below(4); count > 0 && i > firstOfFile; --count) {
      plain.sons.push_back(firstOfFile + Below(i - firstOfFile));
      written.sons.push_back(m_links[plain.sons.back()]);
    }
    plain.isPlaced = Chance(10);
    if (plain.isPlaced) written.placement = PrcPlacement::At({1.0 * i, 0, 0});
    written.unit = i;
    plain.attributes = SomeAttributes();
    written.attributes = Written(plain.attributes);
    all.push_back(plain);
    m_links.push_back(written);
  }

  std::mt19937 m_random;
  std::vector<PrcLink> m_parts, m_links;
};

int PlaceOf(const QvProductOccurence& occurence) {
  QvMatrix matrix;
  if (!occurence.Location() || QvFailed(occurence.Location()->GetMatrix(matrix))) return -1;
  return static_cast<int>((matrix * QvgVector3d(0, 0, 0)).x);
}

PlainTree::Attributes AttributesOf(const QvProductOccurence& occurence) {
  QvSArray<QvModellerAttribute> copied;
  occurence.CopyModellerAttributes(copied, /*merge=*/true);
  PlainTree::Attributes attributes;
  for (const QvModellerAttribute& attribute : copied) {
    const std::wstring title = attribute.GetAttributeTitle().val();
    attributes.emplace_back(std::string(title.begin(), title.end()),
                            attribute.SingleModellerAttributes()[0].Integer());
  }
  return attributes;
}

}  // namespace

TEST(QvProductOccurence, ShowsWhatItsLinksLeadTo) {
  for (unsigned seed = 0; seed < 5; ++seed) {
    RandomTree tree(seed);
    const ModelReader read(tree.file.Write());
    ASSERT_TRUE(read.isRead);
    std::map<const QvProductOccurence*, int> numbers;
    const auto occurence = [&](int i) -> const QvProductOccurence& {
      return *read.Occurence(i / (kSize / 2), i % (kSize / 2));
    };
    for (int i = 0; i < kSize; ++i) numbers[&occurence(i)] = i;

    for (int i = 0; i < kSize; ++i) {
      SCOPED_TRACE(testing::Message() << "tree " << seed << ", occurrence " << i);
      const QvProductOccurence& shown = occurence(i);
      QvSArray<QvPtr<QvProductOccurence>> list;
      shown.Sons(list);
      std::vector<int> sons;
      for (const auto& son : list) sons.push_back(numbers.at(son));
      EXPECT_EQ(tree.Sons(i), sons);
      EXPECT_EQ(!sons.empty(), shown.HasSons());
      const int part = shown.Part() ? std::stoi(shown.Part()->NameVal()) : -1;
      EXPECT_EQ(tree.Part(i), part);
      EXPECT_EQ(tree.Location(i), PlaceOf(shown));
      EXPECT_EQ(tree.DeepestInformation(i), shown.DeepestProductInformation()->Unit());
      PlainTree::Attributes attributes;
      tree.CopyAttributes(i, attributes);
      EXPECT_EQ(attributes, AttributesOf(shown));
    }
  }
}

TEST(QvProductOccurence, IsLinkedToWhatStandsBeforeIt) {
  PrcModel file;
  PrcOccurrence& first = file.AddOccurrence("first");
  PrcOccurrence& second = file.AddOccurrence("second");
  PrcOccurrence& last = file.AddFile().AddOccurrence("last");
  PrcLink unknownFile(1);
  unknownFile.file = PrcUuid{1, 2, 3, 4};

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
      {"a later one", first, second, kUnlinked, kUnlinked},
      {"one more than there are", second, PrcLink(3), kRefused, kRefused},
      {"the same from the first", first, PrcLink(3), kRefused, kRefused},
      {"one of an earlier file structure", last, first, kLinked, kUnlinked},
      {"one of a later file structure", first, last, kUnlinked, kUnlinked},
      {"one of an unknown file structure", first, unknownFile, kRefused, kUnlinked},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const int inFile = &c.from == &last;
    const auto link = [&](auto find) {
      const ModelReader read(file.Write());
      if (!read.isRead) return kRefused;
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
