// Whole files, from the bytes to the model.

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <set>
#include <string>

#include "brep/QvBrepData.h"
#include "foundation/QvMessages.h"
#include "foundation/QvgMemoryObject.h"
#include "geometry/core/QvgAdditionalData.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"
#include "prc/reading/QvSerializationHeader.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/Samples.h"

namespace {

using Bytes = std::vector<unsigned char>;

// The error hook receives no handle to the fixture, so the count has to be global. Read sets it to
// 0 before each file and copies it to messages afterwards.
int theMessageCount = 0;
int CountMessage(const _S_internal_code*, const wchar_t*, ...) { return ++theMessageCount; }

// Reads files as an import does, and notes what the device was asked for.
class FileReading : public testing::Test {
 protected:
  FileReading() {
    InitStep30();
    qv_io_and_progress.error = CountMessage;
    options.GraphicParameters().SetKeepGeometryOption(kReleaseTessellatedGeometry);
  }
  ~FileReading() override {
    // Members are destroyed only after this body has run, so the model is let go by hand while the
    // library is still up. The global hooks then return to their defaults, because break_flag may
    // point at a local variable of a test that has ended.
    model = nullptr;
    EndStep30();
    qv_io_and_progress = S_io_and_progress();
  }

  // Returns what Deserialize2 returned, 1 for a file that was read, and leaves the rest of the
  // outcome in model, error, messages and touched. Those start anew with each call, but options
  // carries over, and a file can change it.
  int Read(const Bytes& file) {
    m_file = file;
    m_position = 0;
    touched.assign(file.size(), false);
    theMessageCount = 0;
    model = new QvModelFile;

    // The Read named here is the static one with three parameters, picked by the type that the
    // device expects. All three functions get this fixture back as their handle.
    QvReadStreamDevice device(Seek, Tell, Read, this);
    QvInfoLoadFile info(L"", options);
    QvDeserializationHelper helper;
    helper.SetCreateZentrixNames(createNames);
    QvDeserialization reader(device);
    reader.Initialize(&helper, model);
    reader.SetInfoLoadFile(&info);
    const int isRead = model->Deserialize2(&reader);
    // The verdict lives in info, which ends with this call, so it is copied out for the tests to
    // look at.
    error = info.ReaderError();
    messages = theMessageCount;
    return isRead;
  }

  QvPtr<QvModelFile> model;
  QvReadPrcParameters options;
  bool createNames = false;
  EReaderError error = kReaderNoResult;
  int messages = 0;
  std::vector<bool> touched;  // the bytes that were asked for

 private:
  // An offset from the end counts backwards: 8 in a file of 100 bytes leads to 92, not 108. The
  // answer is the new position rather than 0 for success. A position beyond the end is kept as it
  // is, and Read deals with it.
  static int Seek(long long offset, ESeekOrigin origin, void* handle) {
    auto& test = *static_cast<FileReading*>(handle);
    const long long size = test.m_file.size();
    test.m_position = origin == kSeekFromCurrent ? test.m_position + offset
                      : origin == kSeekFromEnd   ? size - offset
                                                 : offset;
    return static_cast<int>(test.m_position);  // as some hosts do
  }
  static long long Tell(void* handle) { return static_cast<FileReading*>(handle)->m_position; }
  // Hands out fewer bytes than asked for when the file ends first. With 100 bytes, position 90 and
  // count 20 it copies 10, returns 10 and stops at 100; from position 120 it returns 0 and falls
  // back to 100. Only bytes really handed out are marked in touched.
  static std::size_t Read(std::size_t count, void* destination, void* handle) {
    auto& test = *static_cast<FileReading*>(handle);
    const long long begin = std::min<long long>(test.m_position, test.m_file.size());
    const long long end = std::min<long long>(begin + count, test.m_file.size());
    std::copy(test.m_file.begin() + begin, test.m_file.begin() + end,
              static_cast<unsigned char*>(destination));
    std::fill(test.touched.begin() + begin, test.touched.begin() + end, true);
    test.m_position = end;
    return end - begin;
  }

  Bytes m_file;
  long long m_position = 0;
};

// The names of an occurrence, its part and its sons, in one line: "car(wheel, wheel:tyre)".
std::wstring Tree(const QvProductOccurence& occurence) {
  // An occurrence without a name shows as "-" and a missing son as "?". Part() also answers with
  // the part of a prototype, so an occurrence that has none of its own can still show one.
  // External occurrences are not followed; a test has to ask for them itself.
  std::wstring text = occurence.OccurenceName() ? occurence.OccurenceName() : L"-";
  if (const auto& part = occurence.Part()) text += L":" + std::wstring(part->LocalName());
  std::wstring sons;
  for (const QvPtr<QvProductOccurence>& son : occurence.ProductOccurences()) {
    sons += (sons.empty() ? L"" : L", ") + (son ? Tree(*son) : L"?");
  }
  return sons.empty() ? text : text + L"(" + sons + L")";
}

/// Lives and dies with the entity that it is attached to.
class Witness : public QvgAdditionalData {
 public:
  // The number is the key under which FindAdditionalData looks in Attach, so both have to stay the
  // same. Clones pass through this constructor too and are counted like the others.
  Witness() : QvgAdditionalData(4711, /*copied=*/false, /*serialized=*/false) { ++alive; }
  ~Witness() override { --alive; }
  Witness* Clone() const override { return new Witness; }
  static int alive;

  /// Attaches one to an entity that has none.  False when it has.
  static bool Attach(QvPRCAllBase* entity) {
    // Refusing a second witness keeps an entity that is reached on several ways from being counted
    // twice. It also tells the callers whether they have been here before, which is how the walk
    // over the tree ends.
    if (!entity || entity->FindAdditionalData(4711)) return false;
    entity->AddAdditionalData(new Witness);
    return true;
  }
  template <class List>
  static void AttachToAll(const List& entities) {
    for (const auto& entity : entities) Attach(entity);
  }
  // An occurrence or a part, with its annotations.
  template <class Owner>
  static void AttachToAnnotations(const Owner& owner, const QvSArray<QvPtr<QvView>>& views) {
    AttachToAll(views);
    for (const QvPtr<QvView>& view : views) AttachToAll(view->LinkedItemChildren());
    for (const QvPtr<QvAnnotationEntity>& annotation : owner.AnnotationEntities()) {
      QvUniqueList<QvMarkup> markups;
      QvUniqueList<QvAnnotationEntity> entities;
      // One call fills both lists with what lies below the annotation. Markups also hold linked
      // items and leaders, so they get a loop of their own, while the entities need no more than a
      // witness each.
      annotation->GetMarkups(markups, &entities);
      AttachToAll(entities);
      for (const QvPtr<QvMarkup>& markup : markups) {
        Attach(markup);
        AttachToAll(markup->LinkedItems());
        AttachToAll(markup->Leaders());
      }
    }
  }
  static void AttachToTree(QvProductOccurence& occurence) {
    // An occurrence that already has its witness was walked before, with all its sons, so the walk
    // turns back here. Without this a shared subtree would be walked once for every place it is
    // used in.
    if (!Attach(&occurence)) return;
    AttachToAnnotations(occurence, occurence.ViewsData());
    AttachToAll(occurence.StepEntityReferencesData());
    // This is false for an occurrence without a part as well as for a part seen earlier. The lines
    // below may therefore use the part without asking again, and visit a shared part once.
    if (Attach(occurence.Part())) {
      AttachToAll(occurence.Part()->RepresentationItems());
      AttachToAnnotations(*occurence.Part(), occurence.Part()->Views());
    }
    for (const QvPtr<QvProductOccurence>& son : occurence.ProductOccurences()) AttachToTree(*son);
  }
};
int Witness::alive = 0;

// What hangs below an occurrence, itself included.
struct Contents {
  explicit Contents(const QvProductOccurence& root) { Add(root); }
  // Occurrences are counted at each place where they stand, but a part only once, by its address.
  // Two wheels that share a part with 4 items add 2 occurrences, 1 part and 4 items.
  void Add(const QvProductOccurence& occurence) {
    ++occurences;
    const QvPtr<QvPartDefinition>& part = occurence.Part();
    if (part && parts.insert(part).second) items += part->RepresentationItems().GetSize();
    for (const QvPtr<QvProductOccurence>& son : occurence.ProductOccurences()) Add(*son);
  }

  unsigned int occurences = 0;
  // These pointers own nothing, so they may be compared only as long as the model lives.
  std::set<const QvPartDefinition*> parts;
  unsigned int items = 0;
};

}  // namespace

TEST_F(FileReading, ReadsTheSamples) {
  const struct {
    const char* name;
    unsigned int occurences;
    unsigned int parts;
    unsigned int items;
  } cases[] = {
      {"ball-smooth", 1, 1, 1},      {"curves", 6, 6, 36},
      {"groups-nested", 10, 9, 13},  {"label", 3, 2, 30},
      {"lines-thick", 4, 3, 26},     {"lines-thin", 6, 6, 17},
      {"named-groups", 1, 1, 2},     {"pyramid", 1, 1, 1},
      {"pyramid-coloured", 1, 1, 1}, {"roof-transparent", 1, 1, 3},
      {"solids-analytic", 2, 2, 10}, {"torus-compressed", 1, 1, 96},
      {"torus-exact", 1, 1, 96},     {"tube-compressed", 2, 2, 17},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(1, Read(Sample(c.name)));
    EXPECT_EQ(kReaderNoResult, error);
    EXPECT_EQ(0, messages);
    EXPECT_STREQ(L"PRC file", model->NameVal());
    EXPECT_FALSE(model->HasModellerAttribute())
        << "the version of the writer is no user's business";
    EXPECT_NEAR(0.352778, model->Unit(), 1e-6);
    // This has to be an ASSERT, since the next line takes the first occurrence without looking. If
    // it fails, the samples that follow are not tried either.
    ASSERT_EQ(1u, model->ProductOccurences().GetSize());
    const Contents contents(*model->ProductOccurences()[0]);
    EXPECT_EQ(c.occurences, contents.occurences);
    EXPECT_EQ(c.parts, contents.parts.size());
    EXPECT_EQ(c.items, contents.items);
  }
}

TEST_F(FileReading, TiesFileStructuresTogether) {
  PrcModel file;
  PrcOccurrence& wheel = file.AddOccurrence("wheel", file.AddPart("tyre"));
  PrcFileStructure& second = file.AddFile();
  PrcOccurrence& left = second.AddOccurrence("left");
  // The prototype lies in another file structure and has the part "tyre". That "left" shows as
  // "left:tyre" below proves that the reference was followed across the border between the two.
  left.prototype = wheel;
  PrcOccurrence& axle = second.AddOccurrence("axle", {}, {left});
  PrcFileStructure& third = file.AddFile();
  PrcOccurrence& front = third.AddOccurrence("front");
  front.external = axle;
  third.AddOccurrence("car", third.AddPart("body"), {front});
  file.unit = 25.4;
  // Entry i is the place that file structure i gets in the model: "wheel" goes to 2, "axle" to 0
  // and "car" to 1. The order of structures below follows from this.
  file.positions = {2, 0, 1};
  // The flag says whether a root is active. Only "car", the first root, is, so the list of active
  // indexes holds a single 0.
  file.roots = {{*third.occurrences.All().back(), true}, {wheel, false}};

  ASSERT_EQ(1, Read(file.Write()));
  EXPECT_EQ(25.4, model->Unit());
  ASSERT_EQ(2u, model->ProductOccurences().GetSize());
  EXPECT_EQ(L"car:body(front)", Tree(*model->ProductOccurences()[0]));
  EXPECT_EQ(L"wheel:tyre", Tree(*model->ProductOccurences()[1]));
  ASSERT_EQ(1u, model->ActiveProductOccurencesIndexes().GetSize());
  EXPECT_EQ(0u, model->ActiveProductOccurencesIndexes()[0]);
  const QvPtr<QvProductOccurence> external =
      model->ProductOccurences()[0]->ProductOccurences()[0]->External();
  ASSERT_TRUE(external);
  EXPECT_EQ(L"axle(left:tyre)", Tree(*external));

  const auto& structures = model->FileStructures();
  ASSERT_EQ(3u, structures.GetSize());
  EXPECT_EQ(L"axle(left:tyre)", Tree(*structures[0]->ProductOccurences()[0]));
  EXPECT_EQ(L"car:body(front)", Tree(*structures[1]->ProductOccurences()[0]));
  EXPECT_EQ(L"wheel:tyre", Tree(*structures[2]->ProductOccurences()[0]));
  const PrcUuid& uuid = file.File(0).uuid;
  EXPECT_EQ(QvSerializationUUID(uuid[0], uuid[1], uuid[2], uuid[3]),
            structures[2]->FileStructureUUID());

  // The first two file structures now both claim place 2, and nobody claims place 0. The file is
  // still read, and the empty place holds null, so whoever walks over FileStructures has to expect
  // that.
  file.positions = {2, 2, 1};
  ASSERT_EQ(1, Read(file.Write())) << "one place is empty then";
  EXPECT_FALSE(model->FileStructures()[0]);
}

// The header's offsets count from the start of the larger file then.
TEST_F(FileReading, ReadsAPieceOfALargerFile) {
  Bytes file = Sample("torus-exact");
  ASSERT_EQ(1u, PrcGetWord(file, kPrcFileStructureCount));
  // With a single file structure its offsets and those of the model stand in one unbroken row of
  // words, which is why the count is asserted first. Six sections, for example, make 8 words to
  // change.
  const unsigned int words = PrcGetWord(file, kPrcOffsetCount) + 2;  // and both ends of the model
  for (unsigned int i = 0; i < words; ++i) {
    const unsigned int place = kPrcFirstOffset + 4 * i;
    // The bytes stay where they are and only the offsets grow, as if 8 bytes of the larger file
    // had come before. The reader has to work out this difference and take it off each offset
    // again.
    PrcSetWord(file, place, PrcGetWord(file, place) + 8);
  }
  ASSERT_EQ(1, Read(file));
  EXPECT_EQ(0, messages);
  EXPECT_EQ(96u, Contents(*model->ProductOccurences()[0]).items);
}

TEST_F(FileReading, LeadsBackToTheHeaderOfEachFileStructure) {
  PrcModel file;
  for (int i = 0; i < 3; ++i) {
    if (i > 0) file.AddFile();
    file.File(i).AddOccurrence("root");
    // Each header gets a number of its own, 100, 101 or 102, so that a seek to the wrong one would
    // show.
    file.File(i).nextIndex = 100 + i;
  }
  file.File(2).referencedFiles = {file.File(1).uuid, file.File(0).uuid};
  const Bytes written = file.Write();
  const QvTArray<unsigned char> bytes(static_cast<unsigned int>(written.size()), written.data());
  QvReadStreamDeviceBuffer device(&bytes);
  QvDeserializationHelper helper;
  QvDeserialization reader(device);
  // There is nowhere to go before the headers have been read: neither without a helper nor with
  // one that is still empty. Both answers are -1, where a successful seek gives 0.
  EXPECT_EQ(-1, reader.SeekToHelper(0));
  model = new QvModelFile;
  reader.Initialize(&helper, model);
  EXPECT_EQ(-1, reader.SeekToHelper(0));
  ASSERT_EQ(1, model->Deserialize2(&reader));

  // The order differs from that of the file, so each seek has to find its header by itself and
  // cannot profit from where the last reading stopped.
  for (const int i : {2, 0, 1}) {
    EXPECT_EQ(0, reader.SeekToHelper(i));
    QvSerializationConfig config;
    QvSerializationHelperInformation header;
    ASSERT_EQ(1, QvSerializationHeader::Deserialize(&reader, config, header, nullptr));
    const PrcUuid& uuid = file.File(i).uuid;
    EXPECT_EQ(QvSerializationUUID(uuid[0], uuid[1], uuid[2], uuid[3]), header.FileStructureUUID());
    EXPECT_EQ(100u + i, model->FileStructures()[i]->NextAvailableIndex());
  }
  // The index just past the last of the three file structures leads to the section of the model.
  // Only the one after that, 4, is out of range.
  EXPECT_EQ(0, reader.SeekToHelper(3));
  EXPECT_EQ(helper.Information().StartOffsets()[0], device.Tell()) << "the model's section";
  EXPECT_EQ(-1, reader.SeekToHelper(4));
  // The last file structure named the others by UUID, 1 before 0. The helper turns these into
  // indexes and keeps the order in which they were named.
  const unsigned int named[] = {1, 0};
  EXPECT_EQ(QvTArray<unsigned int>(2, named), helper.GetHelperAtIndex(2)->IndexesSonHelpers());
}

TEST_F(FileReading, ReadsTheFilesOfAllVersions) {
  PrcModel file;
  PrcPart& part = file.AddPart("pyramid");
  const unsigned int red = file.AddStyle({1, 0, 0});
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, {{0, 1, 2}}, red).name = "mesh";
  file.AddOccurrence("top", {}, {file.AddOccurrence("left", part)});
  // Several of these are neighbours, such as 7044 and 7045, so that a change in the format is met
  // from both sides. One model is written for them all, and the expectations do not depend on the
  // version.
  for (const unsigned int version : {6300u, 7030u, 7031u, 7042u, 7043u, 7044u, 7045u, 7046u, 7093u,
                                     7094u, 7308u, 7309u, 8015u, 8016u, 8137u}) {
    SCOPED_TRACE(version);
    ASSERT_EQ(1, Read(file.Write(version)));
    EXPECT_EQ(kReaderNoResult, error);
    ASSERT_EQ(1u, model->ProductOccurences().GetSize());
    const QvProductOccurence& top = *model->ProductOccurences()[0];
    EXPECT_EQ(L"top(left:pyramid)", Tree(top));
    const auto& items = top.ProductOccurences()[0]->Part()->RepresentationItems();
    ASSERT_EQ(1u, items.GetSize());
    EXPECT_STREQ(L"mesh", items[0]->NameVal());
    EXPECT_TRUE(items[0]->BaseTessData());
  }
}

TEST_F(FileReading, ReadsExactGeometryWhenSomethingNeedsIt) {
  const auto triangles = std::make_shared<PrcTriangles>();
  // The item comes in by value, so each call changes and returns a copy of its own. The triangles
  // may be null, which makes an item that has exact geometry and nothing else to be drawn with.
  const auto withBody = [](auto item, std::shared_ptr<PrcRecord> tessellation) {
    item.place = PrcBodyPlace();
    item.tessellation = std::move(tessellation);
    return item;
  };
  const struct {
    const char* what;
    std::function<void(PrcRecords&)> add;
    EKeepGeometryOption option;
    bool isRead;
  } cases[] = {
      {"no item", [](PrcRecords&) {}, kReleaseTessellatedGeometry, false},
      {"a body with triangles",
       [&](PrcRecords& items) { items.Add(withBody(PrcBrepItem(), triangles)); },
       kReleaseTessellatedGeometry, false},
      {"the same, for a user who keeps it",
       [&](PrcRecords& items) { items.Add(withBody(PrcBrepItem(), triangles)); }, kKeepGeometry,
       true},
      {"a body without triangles",
       [&](PrcRecords& items) {
         // One item without triangles is enough to have the section read, even beside another that
         // has them.
         items.Add(withBody(PrcBrepItem(), triangles));
         items.Add(withBody(PrcBrepItem(), nullptr));
       },
       kReleaseTessellatedGeometry, true},
      {"a curve without lines",
       [&](PrcRecords& items) { items.Add(withBody(PrcCurveItem(), nullptr)); },
       kReleaseTessellatedGeometry, true},
      {"a plane is not drawn",
       [&](PrcRecords& items) { items.Add(withBody(PrcPlaneItem(), nullptr)); },
       kReleaseTessellatedGeometry, false},
      {"an item without a body", [&](PrcRecords& items) { items.Add(PrcBrepItem()); },
       kReleaseTessellatedGeometry, false},
  };
  // The end of the section's stream stands alone in the last piece that is read of it.
  const std::size_t storedSize = 500003;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcModel file;
    PrcPart& part = file.AddPart("part");
    c.add(part.items);
    file.AddOccurrence("root", part);
    file.File().geometry.content = [](PrcWriter& out) { out.UInt(1); };
    file.File().geometry.storedSize = storedSize;
    const Bytes bytes = file.Write();
    options.GraphicParameters().SetKeepGeometryOption(c.option);

    ASSERT_EQ(1, Read(bytes));
    EXPECT_EQ(L"root:part", Tree(*model->ProductOccurences()[0]));
    // Word 4 of the offsets is where the geometry section begins, and each word takes 4 bytes. The
    // offset can serve as an index into touched because this file stands alone and its offsets
    // count from its own first byte.
    const unsigned int begin = PrcGetWord(bytes, kPrcFirstOffset + 4 * 4);
    const auto geometry = touched.begin() + begin;
    // A single byte asked for in the section counts as reading it. Where the geometry is not
    // needed, the reader has to jump over the section without fetching anything from it.
    EXPECT_EQ(c.isRead, std::count(geometry, geometry + storedSize, true) > 0);
  }
}

TEST_F(FileReading, LosesNoMoreThanTheBodiesOfADamagedGeometrySection) {
  const auto twoContexts = [](PrcWriter& out) {
    for (const unsigned int field : {2, 0, 0}) out.UInt(field);  // neither of which is there
  };
  const struct {
    const char* what;
    unsigned int context;
    std::function<void(PrcWriter&)> content;
    bool isDamaged;
    // Only the case about the look sets this. It names context 9 of 2, which is not damage:
    // nothing is reported, unlike for an item whose body lies in a context that does not exist.
    unsigned int contextOfLook = 1;
  } cases[] = {
      {"the first context", 1, twoContexts, false},
      {"a look at a body that is not there", 1, twoContexts, false, 9},
      {"the last context", 2, twoContexts, false},
      {"context 0", 0, twoContexts, true},
      {"a context beyond the last", 3, twoContexts, true},
      {"data that end too early", 1, [](PrcWriter& out) { out.UInt(0xFFFFFFFF); }, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcModel file;
    PrcPart& part = file.AddPart("part");
    // Contexts are counted from 1. With two of them 1 and 2 are good, while 0 and 3 are reported.
    part.items.Add(PrcBrepItem()).place = PrcBodyPlace{c.context, 1};
    file.AddOccurrence("root", part).entityReferences.Add<PrcEntityReference>().target =
        PrcReference::OnBody(c.contextOfLook, /*body=*/1, kPrcFace, {0});
    file.File().geometry.content = c.content;
    ASSERT_EQ(1, Read(file.Write()));
    EXPECT_EQ(L"root:part", Tree(*model->ProductOccurences()[0]));
    // A damaged geometry section costs one message, yet the reading succeeds and the tree is
    // whole. A return of 1 alone therefore does not mean that nothing was lost.
    EXPECT_EQ(c.isDamaged ? 1 : 0, messages);
  }
}

// Kinds and tolerances of two bodies, and the looks of three faces of which one has none.
TEST_F(FileReading, ReadsPastTheLooksOfExactFaces) {
  PrcModel file;
  PrcPart& part = file.AddPart("part");
  PrcBrepItem& item = part.items.Add<PrcBrepItem>();
  item.place = PrcBodyPlace{1, 2};
  item.tessellation = std::make_shared<PrcTriangles>();
  file.AddOccurrence("root", part);
  file.File().extraGeometry.content = [](PrcWriter& out) {
    out.UInt(1);
    // Versions up to 7044 do not have these fields. Writing them there would shift all that
    // follows, and the reader would take them for the faces.
    if (out.Version() > 7044) {
      out.UInt(2);
      out.UInt(154);
      out.UInt(156);
      out.Double(0.01);
    }
    out.UInt(1);
    out.UInt(149);
    out.UInt(3);
    for (const bool hasLook : {true, false, true}) {
      // One bit ahead of each face tells whether a look follows. The face in the middle consists
      // of this bit alone, so a reader that expected a look there would lose its place before the
      // third.
      out.Bit(hasLook);
      PrcGraphics look;
      look.layer = 7;
      if (hasLook) look.Write(out);
    }
  };
  for (const unsigned int version : {7044u, 7045u}) {
    SCOPED_TRACE(version);
    ASSERT_EQ(1, Read(file.Write(version)));
    EXPECT_EQ(L"root:part", Tree(*model->ProductOccurences()[0]));
    // The geometry was left out, and the file told that there is some.
    const auto& items = model->ProductOccurences()[0]->Part()->RepresentationItems();
    const QvBrepData* const body = QvCast<QvBrepModel>(items[0].Value())->BrepData();
    ASSERT_EQ(version > 7044, body != nullptr);
    EXPECT_EQ(0u, body ? body->FaceCount() : 0u);
  }
}

TEST_F(FileReading, TakesTheSettingsOfTheFile) {
  PrcModel file;
  file.File().chordHeightRatio = 300;
  file.File().angleTolerance = 20;
  options.GraphicParameters().SetChordHeightRatio(600);
  ASSERT_EQ(1, Read(file.Write()));
  // What the file says wins over the 600 that the user had set. The reading writes into the
  // options themselves, so the next file read with them starts from 300.
  EXPECT_EQ(300, options.GraphicParameters().ChordHeightRatio());
  EXPECT_EQ(20, options.GraphicParameters().AngleToleranceDeg());
}

TEST_F(FileReading, ReadsPastWhatANewerWriterAdded) {
  PrcModel file;
  // The file is written as version 9000 but asks for a reader of 8137 only. The reader goes by
  // this number when it refuses a file as too new; 8138 would already be too much.
  file.minimalVersion = 8137;
  PrcFileStructure& structure = file.File();
  // New fields behind what entities and triangles had, and items of a kind that nobody knows.
  structure.schemas = {{kPrcEntityBase, {20, 9000, 17, 0, 3, 18, 5, 21}},
                       {kPrcPolyBrepModel, {19, 20, 8000, 3, 21, 20, 9000, 16, 8, 21, 21}},
                       {250, {20, 9000, 6, 231, 24, 1, 3, 15, 25, 1, 12, 230, 21}}};
  // These functions write the values of the fields that the schemas above announce for the same
  // kind. The two have to change together, or the reader would step over too much or too little.
  structure.newData[kPrcEntityBase] = [](PrcWriter& out) {
    out.Bit(true);
    out.UInt(17);
  };
  structure.newData[kPrcPolyBrepModel] = [](PrcWriter& out) {
    out.UInt(2);
    out.Doubles({0.1, 0.2, 0.3, 0.4, 0.5, 0.6});
  };
  file.schemas = {{kPrcModelFile, {20, 9000, 5, 21}}};
  file.newData[kPrcModelFile] = [](PrcWriter& out) { out.Text("new"); };

  PrcPart& part = file.AddPart("part");
  // To the reader 250 is an unknown kind, so its length follows from the schema alone. The body
  // holds two whole point sets after their count, so stepping over it means stepping over known
  // records inside an unknown one.
  struct NewItem : PrcItem {
    NewItem() : PrcItem(250) {}
    void WriteBody(PrcWriter& out) const override {
      WriteItem(out);
      out.UInt(2);
      for (int i = 0; i < 2; ++i) PrcPointSet().Write(out);
    }
  };
  // Unknown items stand before and between the known ones. Had the reader stepped over one
  // wrongly, the mesh or the points behind it would be spoilt. Of four items the two known ones
  // remain, in their order.
  part.items.Add(NewItem()).name = "new";
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, {{0, 1, 2}}).name = "mesh";
  part.items.Add(NewItem()).name = "new too";
  part.items.Add(PrcPointSet()).name = "points";
  file.AddOccurrence("root", part);

  ASSERT_EQ(1, Read(file.Write(9000)));
  EXPECT_EQ(L"root:part", Tree(*model->ProductOccurences()[0]));
  const auto& items = model->ProductOccurences()[0]->Part()->RepresentationItems();
  ASSERT_EQ(2u, items.GetSize());
  EXPECT_STREQ(L"mesh", items[0]->NameVal());
  EXPECT_TRUE(items[0]->BaseTessData());
  EXPECT_STREQ(L"points", items[1]->NameVal());
}

TEST_F(FileReading, TellsWhyItStopped) {
  PrcModel file;
  PrcPart& part = file.AddPart("part");
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, {{0, 1, 2}});
  file.AddOccurrence("root", part);
  const Bytes good = file.Write();
  // The view is added only after the good file was written, so that all other cases are free of
  // it. Annotation 99 does not exist in this file.
  part.views.Add<PrcView>().annotations = {PrcReference(kPrcAnnotationItem, 99)};
  const Bytes withoutNote = file.Write();
  const auto offset = [&](int i) { return PrcGetWord(good, kPrcFirstOffset + 4 * i); };
  // Flips bits in four neighbouring bytes. An exclusive or with a number other than 0 changes each
  // of them whatever it held, so the damage is certain. The size of the file stays the same.
  const auto damaged = [&](std::size_t position) {
    Bytes bytes = good;
    for (int i = 0; i < 4; ++i) bytes[position + i] ^= 0x5A;
    return bytes;
  };
  const auto withWord = [&](std::size_t position, unsigned int value) {
    Bytes bytes = good;
    PrcSetWord(bytes, position, value);
    return bytes;
  };
  const auto cut = [&](std::size_t size) { return Bytes(good.begin(), good.begin() + size); };

  const struct {
    const char* what;
    Bytes file;
    EReaderError error;
    int messages;
  } cases[] = {
      {"no file", Bytes(), kReaderCorruptFile, 1},
      {"another kind of file", damaged(0), kReaderCorruptFile, 1},
      {"a file that is too new: the host says so itself", withWord(kPrcMinimalVersion, 8138),
       kReaderFileTooNew, 0},
      {"more file structures than there are", withWord(kPrcFileStructureCount, 0xFFFFFFFF),
       kReaderCorruptFile, 1},
      {"a file structure without sections", withWord(kPrcOffsetCount, 1), kReaderCorruptFile, 1},
      {"the header of a file structure", damaged(offset(0)), kReaderCorruptFile, 1},
      {"the globals", damaged(offset(1)), kReaderInflateFailure, 1},
      {"the tree", damaged(offset(2)), kReaderInflateFailure, 1},
      {"the tessellation", damaged(offset(3)), kReaderInflateFailure, 1},
      {"the geometry, which nobody needs", damaged(offset(4)), kReaderNoResult, 0},
      {"the extra geometry", damaged(offset(5)), kReaderInflateFailure, 1},
      {"the model", damaged(offset(6)), kReaderInflateFailure, 1},
      {"a view of a note that is nowhere", withoutNote, kReaderCorruptFile, 1},
      {"a file that ends within the tree", cut(offset(3) - 4), kReaderSystemFailure, 1},
      {"a file that ends before the model", cut(offset(6)), kReaderSystemFailure, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Read has to come before the two checks below, because it sets what they compare. Only the
    // case of the unneeded geometry expects success; its part has a mesh to be drawn with.
    EXPECT_EQ(c.error == kReaderNoResult, Read(c.file) == 1);
    EXPECT_EQ(c.error, error);
    EXPECT_EQ(c.messages, messages);
  }
}

TEST_F(FileReading, TellsWhenWhatIsNamedNeverComes) {
  // No occurrence has this index. All these files are still read to the end, and only the number
  // of messages tells whether the loss matters.
  const PrcReference nothing(kPrcProductOccurence, 99);
  const struct {
    const char* what;
    std::function<void(PrcOccurrence&)> name;
    int messages;
  } cases[] = {
      {"a color",
       [&](PrcOccurrence& root) {
         root.entityReferences.Add<PrcEntityReference>().target = nothing;
       },
       1},
      {"a filter",
       [&](PrcOccurrence& root) {
         root.entityFilter.emplace().entities.Add<PrcEntityReference>().target = nothing;
       },
       1},
      {"a link of a view",
       [&](PrcOccurrence& root) {
         PrcLinkedItem& link = root.markups.linkedItems.Add<PrcLinkedItem>();
         link.target = nothing;
         root.views.Add<PrcView>().linkedItems = {link};
       },
       1},
      {"its occurrence alone, which the view does without",
       [&](PrcOccurrence& root) {
         // The target is found and only the occurrence is missing, unlike in the case above, so
         // the view keeps its link and nothing is reported.
         PrcLinkedItem& link = root.markups.linkedItems.Add<PrcLinkedItem>();
         link.target = root;
         link.occurrence = nothing;
         root.views.Add<PrcView>().linkedItems = {link};
       },
       0},
      {"a link of a note, which shows all the same",
       [&](PrcOccurrence& root) {
         PrcLinkedItem& link = root.markups.linkedItems.Add<PrcLinkedItem>();
         link.target = nothing;
         root.markups.markups.Add<PrcMarkup>().linkedItems = {link};
       },
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcModel file;
    c.name(file.AddOccurrence("root"));
    EXPECT_EQ(1, Read(file.Write()));
    EXPECT_EQ(c.messages, messages);
  }
}

TEST_F(FileReading, TellsMissingMemoryFromDamage) {
  const Bytes file = PrcEveryRecord().Write();
  // The call returns the limit that held before, which is kept to be restored at the end.
  // Otherwise the tests that follow would run short of memory.
  const std::size_t usual = QvgLimitHeap(0);
  int refused = 0;
  // The limit grows by 1000 until the whole file fits, so that the memory runs out at many
  // different places on the way. Each of these has to give the same error and not pass for a
  // damaged file.
  for (std::size_t limit = 1000;; limit += 1000) {
    QvgLimitHeap(limit);
    try {
      if (Read(file)) break;
    } catch (const std::bad_alloc&) {
      continue;  // the test's own model found no room
    }
    EXPECT_EQ(kReaderOutOfMemory, error) << limit;
    ++refused;
  }
  QvgLimitHeap(usual);
  // Had the first limit sufficed, the loop would have proved nothing.
  EXPECT_GT(refused, 0);
}

TEST_F(FileReading, StopsWhenTheHostAsks) {
  PrcModel file;
  file.AddOccurrence("root", file.AddPart("part"));
  int stop = 1;
  // The flag is set before the reading begins. The outcome is neither success nor failure: Read
  // returns 0, but there is no error and no message, so a caller has to tell this from damage.
  qv_io_and_progress.break_flag = &stop;
  EXPECT_EQ(0, Read(file.Write()));
  EXPECT_EQ(kReaderNoResult, error);
  EXPECT_EQ(0, messages);
}

TEST_F(FileReading, ReadsARecordOfEveryKind) {
  createNames = true;
  const PrcModel file = PrcEveryRecord();
  for (const unsigned int version : {7030u, 7045u, 8137u}) {
    SCOPED_TRACE(version);
    EXPECT_EQ(1, Read(file.Write(version)));
    EXPECT_EQ(kReaderNoResult, error);
  }
}

// Notes and views point at what holds them: at an item of their part, at their part, at the
// occurrence that they stand in.
TEST_F(FileReading, NothingOutlivesItsModel) {
  PrcModel file = PrcEveryRecord();
  PrcOccurrence& top = file.AddOccurrence("top", {}, {*file.File().occurrences.All().back()});
  PrcLinkedItem& link = top.markups.linkedItems.Add<PrcLinkedItem>();
  // The link belongs to the occurrence that it points at. If it also kept that occurrence alive,
  // the two would hold each other, and neither would go when the model goes.
  link.target = top;
  link.occurrence = top;
  PrcMarkup& note = top.markups.markups.Add<PrcMarkup>();
  note.linkedItems = {link};
  const PrcAnnotationItem& annotation = top.markups.annotations.Add(PrcAnnotationItem(note));
  PrcView& view = top.views.Add<PrcView>();
  view.annotations = {annotation, link};
  view.linkedItems = {link};
  top.entityReferences.Add<PrcEntityReference>().target = top;

  ASSERT_EQ(1, Read(file.Write()));
  ASSERT_EQ(1u, model->ProductOccurences().GetSize());
  Witness::AttachToTree(*model->ProductOccurences()[0]);
  // Without this the test would also pass if the walk had found nothing to attach to.
  EXPECT_GT(Witness::alive, 20);
  model = nullptr;
  EXPECT_EQ(0, Witness::alive);
}

// Whatever a file says, it ends in an answer; most of these files are damaged where it matters.
TEST_F(FileReading, SurvivesEveryFalseNumber) {
  PrcModel file = PrcEveryRecord();
  const std::size_t count = file.NumberCount();
  for (std::size_t i = 0; i < count; ++i) {
    // Besides small counts these include values with the highest bit set, negative when taken as
    // signed, and the largest one, which becomes 0 when 1 is added in 32 bits.
    for (const unsigned int value : {0u, 1u, 3u, 1000000u, 0x80000000u, 0xFFFFFFFFu}) {
      SCOPED_TRACE(testing::Message() << "number " << i << " is " << value);
      file.Falsify(i, value);
      const int isRead = Read(file.Write());
      // Success together with an error is allowed here, since damaged geometry costs only the
      // bodies. What may not happen is a failure without a reason. The next check wants exactly
      // one message for each error, however many places were hit.
      EXPECT_TRUE(isRead || error != kReaderNoResult);
      EXPECT_EQ(error == kReaderNoResult ? 0 : 1, messages);
    }
  }
}

TEST_F(FileReading, SurvivesEveryCut) {
  const Bytes file = PrcEveryRecord().Write();
  // The whole file is left out, so every length tried here lacks at least the last byte and has to
  // fail.
  for (std::size_t size = 0; size < file.size(); ++size) {
    SCOPED_TRACE(size);
    EXPECT_EQ(0, Read(Bytes(file.begin(), file.begin() + size)));
    EXPECT_NE(kReaderNoResult, error);
    EXPECT_EQ(1, messages);
  }
}

TEST_F(FileReading, SurvivesEveryFlippedBitOfTheHeaders) {
  PrcModel written;
  written.AddOccurrence("root", written.AddPart("part"));
  Bytes file = written.Write();
  // The second offset is where the globals begin. All before it, the header of the file and that
  // of its only file structure, is tried bit by bit.
  const unsigned int firstSection = PrcGetWord(file, kPrcFirstOffset + 4);
  for (unsigned int bit = 0; bit < 8 * firstSection; ++bit) {
    SCOPED_TRACE(bit);
    // The remainder is taken before the shift: bit 13 lies in byte 1 under the mask 1 << 5, which
    // is 32. The same line after the checks flips it back, so that one bit at a time is wrong.
    file[bit / 8] ^= 1 << bit % 8;
    const int isRead = Read(file);
    EXPECT_EQ(isRead == 1, error == kReaderNoResult);
    // Some flips do no harm, and one that raises the required version makes the file too new,
    // which is reported through the error alone. All others give one message.
    EXPECT_EQ(isRead || error == kReaderFileTooNew ? 0 : 1, messages);
    file[bit / 8] ^= 1 << bit % 8;
  }
}
