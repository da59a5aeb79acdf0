/*
 * Checks the items of a part from their records to their place in space. For reading, records are
 * written to bytes, read back by the class under test and compared, with a marker behind them that
 * shows where the reader stopped. The other tests build their items directly and check what copies
 * share, who owns a body, how frames add up and how deep sets may nest. Where frames are moved or
 * entered into the table, a TestSession has to exist first.
 */
#include "prc/model/QvRepresentationItem.h"

#include <gp_Trsf.hxx>
#include <gtest/gtest.h>

#include <random>

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/shape/QvgCurve.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvPolyWire.h"
#include "prc/model/QvSet.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvPolyBrepModel.h"
#include "tests/support/PrcItems.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

namespace {

// Two overloads let Read compare both families: a QvStep keeps its identifiers in its source, a
// QvPRCBase answers for itself. The first needs a source, which a successful Deserialize2
// provides.
const QvModellerData& IdentifiersOf(const QvStep& step) { return step.Source()->ModellerData(); }
const QvModellerData& IdentifiersOf(const QvPRCBase& base) { return base.ModellerData(); }

/// Reads a record with a name and identifiers, and expects the reader to stand right behind it.
template <class T, class Record>
QvPtr<T> Read(Record record, unsigned version) {
  // These fields are set for whatever record comes in, so that the checks below can be the same
  // for all classes.
  record.name = "name";
  record.ids.nonPersistent = 11;
  record.ids.persistent = 12;
  record.ids.prc = 13;
  record.userData = {1, 2, 3};
  PrcWriter out(version);
  record.WriteBody(out);
  // A marker right behind the record. A class that reads a few bits too many or too few gets
  // another value than this one from the next eight bits.
  out.Char(0xA5);
  RecordReader reader(out.Bytes(), version);
  reader.Helper().CreateHelperForUserData();
  const QvPtr<T> read = new T;
  EXPECT_EQ(1, read->Deserialize2(reader));
  unsigned next = 0;
  EXPECT_EQ(1, reader->get_bits(8, &next));
  EXPECT_EQ(0xA5u, next);
  EXPECT_STREQ(L"name", read->NameVal());
  // The two versions used stand on either side of this limit: 7043 gives back 11, 12 and 13, while
  // 7042 gives back only the 13 and leaves the others 0.
  EXPECT_EQ(version > 7042 ? QvModellerData(11, 12, 13) : QvModellerData(0, 0, 13),
            IdentifiersOf(*read));
  // Shows that Deserialize2 has entered the object with the helper, under the session's UUID, the
  // record's code and its number 13.
  EXPECT_EQ(read.Value(), reader.Helper().GetEntityByIdentifier(
                              QvUniqueIdForPdf(QvSerializationUUID(), record.code, 13)));
  return read;
}

// So many sets in one another.
struct NestedSets : PrcItem {
  // Written in loops and not by recursion, so that even a million levels cost the writer no stack.
  explicit NestedSets(unsigned depth) : PrcItem(239), m_depth(depth) { ids.prc = 1; }
  void WriteBody(PrcWriter& out) const override {
    // Each level states how many items it holds: 1, followed by the code of the next set, or 0 for
    // the innermost. A depth of 3 gives the counts 1, 1, 0.
    for (unsigned i = 1; i <= m_depth; ++i) {
      WriteItem(out);
      out.UInt(i < m_depth);
      if (i < m_depth) out.UInt(code);
    }
    // A set's user data stands behind its items, so the blocks of all levels come together at the
    // end, the innermost first.
    for (unsigned i = 0; i < m_depth; ++i) out.UserData({});
  }
  unsigned m_depth;
};

// Makes a changed record inside an expression. The caller has to name Record, as a lambda with an
// `auto&` parameter gives the compiler nothing to deduce it from.
template <class Record>
Record With(void (*change)(Record&)) {
  Record record;
  change(record);
  return record;
}

}  // namespace

TEST(QvRepresentationItem, RecordsEndWhereTheNextBegins) {
  for (const unsigned version : {7042u, 7043u}) {
    SCOPED_TRACE(version);
    Read<QvCurve>(PrcCurveItem(), version);
    Read<QvPlane>(With<PrcPlaneItem>([](auto& r) { r.place = PrcBodyPlace(); }), version);
    Read<QvPolyWire>(PrcPolyWire(), version);
    for (const bool closed : {false, true}) {
      PrcBrepItem body;
      body.closed = closed;
      // Only the closed body gets a place, so that records with and without one are both read.
      if (closed) body.place = PrcBodyPlace();
      EXPECT_EQ(closed ? QvBrepModel::kClosedBody : QvBrepModel::kOpenBody,
                Read<QvBrepModel>(body, version)->GetOldType());
      PrcMesh mesh;
      mesh.closed = closed;
      EXPECT_EQ(closed ? QvPolyBrepModel::kClosedBody : QvPolyBrepModel::kOpenBody,
                Read<QvPolyBrepModel>(mesh, version)->GetOldType());
    }

    PrcDirection direction;
    direction.direction = {1, 2, 3};
    EXPECT_FALSE(Read<QvDirection>(direction, version)->HasOrigin());
    // The same record again, now with an origin; the vector behind it must still come out as 1, 2,
    // 3.
    direction.origin = PrcPoint{4, 5, 6};
    EXPECT_EQ(QvgVector3d(4, 5, 6), Read<QvDirection>(direction, version)->Origin());
    EXPECT_EQ(QvgVector3d(1, 2, 3), Read<QvDirection>(direction, version)->Vector());

    PrcPointSet points;
    points.points = {{1, 2, 3}, {4, 5, 6}};
    EXPECT_EQ(QvgVector3d(4, 5, 6), Read<QvPointSet>(points, version)->Points()[1]);
    PrcSet set;
    set.items.Add(points);
    set.items.Add(PrcCustomRecord(0));  // an empty place
    set.items.Add(PrcPolyWire());
    // Three entries were written, but QvSet passes over the empty place and keeps two.
    EXPECT_EQ(2u, Read<QvSet>(set, version)->RepresentationItems().GetSize());

    PrcCoordinateSystem system;
    system.placement = PrcPlacement::At({1, 2, 3});
    EXPECT_TRUE(Read<QvCoordinateSystem>(system, version)->AxisSet()->IsKindOf(
        kTypeCartesianTransformation3d));
    // The numbers run column by column. The second column is (1, 1, 0), which is not perpendicular
    // to the first, (1, 0, 0); such a shear is no Cartesian placement, so the general class must
    // be chosen.
    system.placement = PrcPlacement::Matrix({1, 0, 0, 0, 1, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1});
    EXPECT_TRUE(Read<QvCoordinateSystem>(system, version)->AxisSet()->IsKindOf(
        kTypeGeneralTransformation3d));

    PrcFilter filter;
    filter.active = filter.layersIncluded = true;
    // Layers count by their low 16 bits: 65543 is found below as layer 7.
    filter.layers = {3, 65536 + 7};
    filter.entities.Add<PrcEntityReference>();
    // Must be passed over without spoiling what follows, which leaves one reference of the two.
    filter.entities.Add(PrcCustomRecord(299));  // of a kind that nobody knows, without data
    const QvPtr<QvFilter> layers = Read<QvFilter>(filter, version);
    EXPECT_TRUE(layers->IsActiveFilter());
    EXPECT_TRUE(layers->IsLayerInFilter(7, true));
    EXPECT_FALSE(layers->IsLayerInFilter(5, true));
    EXPECT_EQ(1u, layers->EntityFilterItem().EntityReferences().GetSize());
    Read<QvStepEntityReference>(PrcEntityReference(), version);
    PrcLinkedItem link;
    link.deletesLeader = true;
    EXPECT_TRUE(Read<QvMarkupLinkedItem>(link, version)->IsReferenceOnLeaderDeleteControl());
  }
}

TEST(QvRepresentationItem, CopiesOfExactItemsLeaveTheirStoredTessellation) {
  // The base's copy constructor takes the tessellation along, so it is up to the exact classes to
  // leave it behind. For QvPolyBrepModel the copy must keep it.
  const struct {
    QvPtr<QvRepresentationItem> item;
    QvPtr<QvBaseTessData> tessellation;
    bool isCopied;
  } cases[] = {{new QvBrepModel, new Qv3DTessData, false},
               {new QvCurve, new Qv3DWireTessData, false},
               {new QvPolyBrepModel, new Qv3DTessData, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.item->GetType());
    ASSERT_EQ(kStatusOk, c.item->SetBaseTessData(c.tessellation));
    const QvPtr<QvRepresentationItem> copy = c.item->Clone();
    EXPECT_EQ(c.isCopied, copy->BaseTessData() != nullptr);
    EXPECT_TRUE(c.item->BaseTessData());
  }
}

TEST(QvCurve, HasACurveThatNoCopyChanges) {
  const QvPtr<QvCurve> curve = new QvDirection({1, 0, 0});
  // The interval serves as a probe: the copy must start with the 5, and later changes to the copy
  // must not reach this one.
  ASSERT_EQ(kStatusOk, curve->SingleWireBody()->WireEdge()->SetInterval(QvgInterval(0, 5)));
  const QvPtr<QvCurve> copy = curve->Clone();
  EXPECT_EQ(5, copy->GetTrimInterval().Max());
  // The copy needs a wire body of its own, since a body knows just one owner.
  EXPECT_EQ(copy, copy->SingleWireBody()->GetOwningRepItem());
  EXPECT_NE(curve->GetCurveValue(), copy->GetCurveValue());
  EXPECT_EQ(kStatusOk, copy->SingleWireBody()->WireEdge()->SetInterval(QvgInterval(0, 1)));
  EXPECT_EQ(kStatusOk, copy->SetCurrentScale(2));
  EXPECT_EQ(5, curve->GetTrimInterval().Max());
  EXPECT_EQ(1, curve->CurrentScale());
  // A curve without geometry can be cloned as well, and its copy is still without.
  EXPECT_TRUE(QvPtr<QvCurve>(QvPtr<QvCurve>(new QvCurve)->Clone())->HasNoGeometry());

  const QvCurveData data(*copy);
  EXPECT_EQ(2, data.Scale());
  QvgVector3d start, end;
  // With the opposite sense, start and end change places. On the interval from 0 to 1 the start
  // lies at x = 1 and the end at x = 0; the scale of 2 is handed out apart and does not show in
  // these points.
  EvaluateStart(*data.Curve(), QvSense::kOpposite, start, &data.TrimInterval());
  EvaluateEnd(*data.Curve(), QvSense::kOpposite, end, &data.TrimInterval());
  EXPECT_TRUE(start.x == 1 && end.x == 0);
}

// Runs one body through two items and checks the owner it names after each step. The body is held
// here throughout and outlives the first item, so a stale owner would show.
template <class Item, class Body>
static void ExpectKnownOwner(void (*set)(Item&, Body*)) {
  QvPtr<Body> body;
  ASSERT_EQ(kStatusOk, Body::Create(nullptr, 0, QvOut(body)));
  QvPtr<Item> first = new Item, second = new Item;
  set(*first, body);
  set(*first, body);
  // Taking a body that the item already has must not clear the owner.
  EXPECT_EQ(first, body->GetOwningRepItem());
  first = nullptr;
  EXPECT_EQ(nullptr, body->GetOwningRepItem()) << "it is gone";
  first = new Item;
  set(*first, body);
  set(*second, body);
  // The first item no longer owns the body when it goes, so its end must leave the second one's
  // claim alone.
  first = nullptr;
  EXPECT_EQ(second, body->GetOwningRepItem()) << "the last one that took it";
  set(*second, nullptr);
  EXPECT_EQ(nullptr, body->GetOwningRepItem());
}

TEST(QvRepresentationItem, IsTheOwnerOfItsBodyAsLongAsItHasIt) {
  ExpectKnownOwner<QvBrepModel, QvBrepData>([](auto& item, auto* body) { item.SetBrepData(body); });
  ExpectKnownOwner<QvCurve, QvSingleWireBody>([](auto& item, auto* body) {
    // A curve gives up its body through its curve value. The cast is needed because both branches
    // of the conditional must be void.
    body ? item.SetSingleWireBody(body) : void(item.SetCurveValue(nullptr));
  });
}

// Compares GetGlobalMatrix with the product that gp_Trsf works out for the same frames, after each
// of 20 links.
TEST(QvRepresentationItem, StandsWhereAChainOfCoordinateSystemsPutsIt) {
  // Seeded by default, so a failing chain comes up again on the next run.
  std::mt19937 random;
  const auto real = [&](double from, double to) {
    return std::uniform_real_distribution<double>(from, to)(random);
  };
  std::vector<QvPtr<QvCoordinateSystem>> chain;
  gp_Trsf expected;
  for (int i = 0; i < 20; ++i) {
    gp_Trsf frame, scale;
    // The axis has a fixed z of 1, so gp_Dir never gets a vector of length zero, which it would
    // reject.
    frame.SetRotation(gp_Ax1(gp_Pnt(real(-9, 9), real(-9, 9), real(-9, 9)),
                             gp_Dir(real(-1, 1), real(-1, 1), 1)), real(-3, 3));
    // Each third scale is negative, which brings mirrored frames into the chain.
    scale.SetScale(gp_Pnt(real(-9, 9), 0, 0), i % 3 == 0 ? -real(0.5, 2) : real(0.5, 2));
    frame.Multiply(scale);
    // The new frame is multiplied from the right, as it stands inside those before it.
    expected.Multiply(frame);
    QvMatrix matrix;
    // gp_Trsf counts rows and columns from 1, QvMatrix stores column after column with four
    // numbers each. For k = 9 this copies Value(1, 4), the shift in x, to matrix[12].
    for (int k = 0; k < 12; ++k) matrix[k / 3 * 4 + k % 3] = frame.Value(k % 3 + 1, k / 3 + 1);
    const QvPtr<QvCoordinateSystem> system =
        new QvCoordinateSystem(QvTransformation3d::CreateWithMatrix(matrix));
    // The placement is a bare pointer; `chain` is what keeps the outer frames alive.
    if (i > 0) system->SetCoordinateSystemPointer(chain.back());
    chain.push_back(system);

    QvMatrix global;
    ASSERT_FALSE(QvFailed(system->GetGlobalMatrix(global)));
    for (int k = 0; k < 12; ++k) {
      EXPECT_NEAR(expected.Value(k % 3 + 1, k / 3 + 1), global[k / 3 * 4 + k % 3], 1e-8);
    }
  }
}

TEST(QvRepresentationItem, MovesWithoutThoseThatShareItsPlace) {
  const TestSession session;
  QvgAxis2Placement right;
  right.Init({1, 0, 0}, {1, 0, 0}, {0, 1, 0}, /*fromZ=*/false);
  const QvCartesianTransformation3d step(right);
  const auto xOf = [](const QvPointSet& points) {
    QvMatrix matrix;
    if (points.CoordinateSystem()) points.CoordinateSystem()->GetGlobalMatrix(matrix);
    return matrix[12];
  };
  const QvPtr<QvPointSet> first = new QvPointSet, second = new QvPointSet;
  // Moving by nothing must not create a frame.
  EXPECT_EQ(kStatusOk, first->Transform(QvCartesianTransformation3d()));
  EXPECT_EQ(nullptr, first->CoordinateSystem());
  EXPECT_EQ(kStatusOk, first->Transform(step));
  second->SetCoordinateSystemPointer(first->CoordinateSystem());
  // Both stand at x = 1 in one shared frame. Moving the second must give it another frame at 2,
  // and leave the first at 1.
  EXPECT_EQ(kStatusOk, second->Transform(step));
  EXPECT_EQ(1, xOf(*first));
  EXPECT_EQ(2, xOf(*second));

  const QvPtr<QvCoordinateSystem> frame =
      new QvCoordinateSystem(new QvCartesianTransformation3d(right));
  EXPECT_EQ(frame, second->AddCoordinateSystem(frame));
  EXPECT_EQ(frame, thepStepSession->CoordSystems()[thepStepSession->CoordSystems().GetSize() - 1]);
  // A new placement replaces the old one and is not added to it: 1, not 3.
  EXPECT_EQ(1, xOf(*second));
  const QvPtr<QvCoordinateSystem> inner = new QvCoordinateSystem;
  EXPECT_EQ(inner, second->AddCoordinateSystem(inner));
  EXPECT_EQ(0, xOf(*second));
  EXPECT_EQ(frame, inner->AddCoordinateSystem(frame));
  EXPECT_EQ(1, xOf(*second)) << "the frames around it count as they are now";
  // A frame moves by changing itself, so the items inside it follow: `second` goes from 1 to 2
  // through `inner`.
  EXPECT_EQ(kStatusOk, frame->Transform(step));
  EXPECT_EQ(2, xOf(*second));
  // `inner` already stands in `frame`. The null is the placement that `frame` had before, and it
  // stays.
  EXPECT_EQ(nullptr, frame->AddCoordinateSystem(inner)) << "a ring has no place";
  // The placement of `inner` is `frame` itself, so the copy must leave it out.
  frame->ShallowDataCopy(*inner);
  EXPECT_EQ(nullptr, frame->CoordinateSystem());
  EXPECT_EQ(nullptr, second->AddCoordinateSystem(nullptr));
}

TEST(QvPlane, LiesWhereItsFirstFaceDoes) {
  const QvPtr<QvFace> face = new QvFace;
  // The axes are y and z, whose cross product is x; hence the 1 expected below for the x of the
  // normal.
  face->SetSurface(new QvgPlane({1, 2, 3}, {0, 1, 0}, {0, 0, 1}));
  QvPtr<QvBrepData> body;
  ASSERT_EQ(kStatusOk,
            QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, 0, QvOut(body)));
  const QvPtr<QvPlane> plane = new QvPlane(body);
  EXPECT_EQ(3, plane->GetAxis2Placement().GetLocation().z);
  EXPECT_EQ(1, plane->GetAxis2Placement().GetZDirection().x);
  EXPECT_TRUE(QvPtr<QvPlane>(new QvPlane)->GetAxis2Placement().IsIdentity());
}

TEST(QvSet, IsReadDownToTheDepthLimit) {
  // The limit itself must still be read, one more must fail. A million shows that reading gives up
  // at the limit and does not run out of stack.
  for (const unsigned depth : {kMaxNesting, kMaxNesting + 1, 1000000u}) {
    SCOPED_TRACE(depth);
    PrcWriter out;
    NestedSets(depth).Write(out);
    RecordReader reader(out.Bytes());
    QvPtr<QvRepresentationItem> item;
    const bool isRead = depth <= kMaxNesting;
    EXPECT_EQ(isRead, reader->DeserializeRepresentationItem(item));
    EXPECT_EQ(isRead ? 0 : 1, reader->LastError());
    // Each set adds one node to those of the only set inside it, so the count equals the depth.
    EXPECT_EQ(isRead ? depth : 0, item ? item->NodeCount() : 0);
  }
}
