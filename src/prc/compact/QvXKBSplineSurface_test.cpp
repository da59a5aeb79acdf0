/*
 * Packs B-spline surfaces into compact records and checks what comes back, by two routes:
 * PseudoDesserialize makes a surface straight from the record, while Reread writes the record as
 * bits and reads these again. The first test sends random nets both ways and measures how far
 * control points and surface points have moved. The others use small nets made by hand, to pin
 * down the form in which knots are stored and the surfaces that AddInfos refuses.
 */
#include "prc/compact/QvXKBSplineSurface.h"

#include <gtest/gtest.h>

#include "brep/QvFace.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgSplineNet.h"
#include "prc/compact/QvXKGrid.h"
#include "prc/compact/QvXKRecordReader.h"
#include "tests/support/PrcCompactFields.h"
#include "tests/support/Random.h"
#include "tests/support/RecordReader.h"

using Record = QvXKBSplineSurface::Record;

// The grid that packs and the reader in Reread need the same value, or the stored steps would
// stand for other lengths.
static constexpr double kTolerance = 0.001;

static QvPtr<QvgBSplineSurface> Make(const QvgSplineNet& net) {
  QvPtr<QvgBSplineSurface> surface;
  EXPECT_EQ(kStatusOk, QvgBSplineSurface::Create(net.poles, &net.weights, net.u.knots, net.v.knots,
                                                 net.u.mults, net.v.mults, net.u.degree,
                                                 net.v.degree, nullptr, nullptr, QvOut(surface)));
  return surface;
}

static QvgKnots KnotsOf(unsigned degree, const std::vector<double>& knots,
                        const std::vector<unsigned>& mults = {}) {
  QvgKnots made;
  made.degree = degree;
  for (std::size_t i = 0; i < knots.size(); ++i) {
    const bool isEnd = i == 0 || i + 1 == knots.size();
    made.knots.Add(knots[i]);
    // Without multiplicities the ends get degree + 1 and the inner knots 1. For degree 1 and the
    // knots 0, 1, 2, 3 that is 2, 1, 1, 2, which makes 6 - 2 = 4 control points.
    made.mults.Add(!mults.empty() ? mults[i] : isEnd ? degree + 1 : 1);
  }
  return made;
}

// Even knots, or even ones between two other gaps, or any.
static QvgKnots RandomKnots(Random& random) {
  const unsigned degree = random.Whole(1, 5);
  const int inner = random.Whole(0, 9), kind = random.Whole(0, 2);
  std::vector<double> knots = {random()};
  const double size = std::pow(10.0, random(-2, 3));
  for (int i = 0; i <= inner; ++i) {
    const bool isEnd = i == 0 || i == inner;
    // A free gap is 0.01 to about 6 times the even one, as 10^0.78 is 6.03. So end gaps fall below
    // a half, between a half and one, and beyond two, which the packing treats apart.
    const double gap = kind == 0 ? 1.0 : isEnd || kind == 2 ? std::pow(10.0, random(-2, 0.78)) : 1;
    knots.push_back(knots.back() + size * gap);
  }
  std::vector<unsigned> mults(knots.size(), degree + 1);
  // No more than the degree, so that the surface holds together at its inner knots.
  for (int i = 1; i <= inner; ++i) mults[i] = random.Whole(1, degree);
  return KnotsOf(degree, knots, mults);
}

// A bent sheet, with the edges in one place where it is closed.
static QvgSplineNet RandomNet(Random& random) {
  QvgSplineNet net;
  net.u = RandomKnots(random);
  net.v = RandomKnots(random);
  const int rows = net.u.CountPoles(), columns = net.v.CountPoles();
  const bool isClosed = random.Whole(0, 3) == 0, hasWeights = random.Whole(0, 1) == 1;
  const double size = std::pow(10.0, random(0, 2));
  for (int i = 0; i < rows; ++i) {
    for (int j = 0; j < columns; ++j) {
      const QvgVector3d place(i, j, 0.0);
      // With three rows or fewer, a last row equal to the first would fold the sheet flat onto
      // itself.
      const bool isLast = isClosed && rows > 3 && i == rows - 1;
      const QvgVector3d noise = random.Vector(-0.5, 0.5);
      const double weight = random(0.3, 3.0);
      // The copy keeps Add from getting a reference into the very array that it is growing.
      net.poles.Add(isLast ? QvgVector3d(net.poles[j]) : size / rows * (place + noise));
      if (hasWeights) net.weights.Add(isLast ? double(net.weights[j]) : weight);
    }
  }
  return net;
}

// What a file with this record has.
static QvgSplineNet Reread(const Record& record) {
  PrcWriter out;
  PrcCompact::WriteSpline(out, record);
  RecordReader reader(out.Bytes());
  QvXKRecordReader compact(*reader.operator->());
  compact.SetTolerance(kTolerance);
  QvXKBSplineSurface stored;
  const QvPtr<QvFace> face = new QvFace;
  QvgSplineNet net;
  EXPECT_EQ(1, stored.Deserialize(compact));
  EXPECT_EQ(kStatusOk, stored.CreateQvFace(*face));
  // For any other surface the net stays empty, and the count in ExpectSameNet fails.
  const auto* const surface = QvCast<QvgBSplineSurface>(face->Surface());
  if (surface) surface->GetNet(net);
  return net;
}

// The surface that the record makes is also the one that the reader makes of its bits.
static void ExpectSameNet(const QvgSplineNet& a, const QvgSplineNet& b) {
  const auto expectSame = [](const QvTArray<double>& x, const QvTArray<double>& y) {
    // This leaves just the lambda, which is enough to keep the loop from running past the shorter
    // array.
    ASSERT_EQ(x.GetSize(), y.GetSize());
    for (unsigned i = 0; i < x.GetSize(); ++i) EXPECT_NEAR(x[i], y[i], 1e-12);
  };
  ASSERT_EQ(a.poles.GetSize(), b.poles.GetSize());
  for (unsigned i = 0; i < a.poles.GetSize(); ++i) {
    // Far below the steps of the record: both routes have to compute the same numbers, not merely
    // close ones.
    EXPECT_LT(a.poles[i].Distance(b.poles[i]), 1e-9);
  }
  expectSame(a.weights, b.weights);
  expectSame(a.u.knots, b.u.knots);
  expectSame(a.v.knots, b.v.knots);
}

TEST(QvXKBSplineSurface, ComesBackAsItWas) {
  const QvXKGrid grid(kTolerance);
  Random random;
  double worst = 0.0, worstPole = 0.0;
  for (int i = 0; i < 1000; ++i) {
    SCOPED_TRACE(i);
    const QvgSplineNet net = RandomNet(random);
    const QvPtr<QvgBSplineSurface> surface = Make(net);
    QvXKBSplineSurface stored;
    QvPtr<QvgBSplineSurface> back;
    QvgSplineNet read;
    ASSERT_TRUE(surface);
    ASSERT_EQ(1, stored.AddInfos(*surface, grid));
    ASSERT_TRUE(stored.PseudoDesserialize(QvOut(back)));
    ASSERT_EQ(kStatusOk, back->GetNet(read));
    ExpectSameNet(read, Reread(stored.GetRecord()));
    ASSERT_EQ(net.poles.GetSize(), read.poles.GetSize());
    // The points pair up by index, since merging knots adds up their multiplicities and so keeps
    // the number of control points.
    for (unsigned k = 0; k < net.poles.GetSize(); ++k) {
      worstPole = std::max(worstPole, net.poles[k].Distance(read.poles[k]));
    }
    // Packing stretches the knots to run from 0 to 1, so points are compared at the same part of
    // each domain. A quarter of the way is 4 in a domain from 2 to 10, and 0.25 after packing.
    const QvgDomain before = surface->GetDomain(), after = back->GetDomain();
    for (int k = 0; k < 50; ++k) {
      const double s = random(0, 1), t = random(0, 1);
      QvgVector3d a, b;
      surface->EvaluatePoint(before.Min() + QvgVector2d(s * (before.Max().x - before.Min().x),
                                                        t * (before.Max().y - before.Min().y)),
                             a);
      back->EvaluatePoint(after.Min() + QvgVector2d(s * (after.Max().x - after.Min().x),
                                                    t * (after.Max().y - after.Min().y)),
                          b);
      worst = std::max(worst, a.Distance(b));
    }
  }
  // Control points move by less than a step, 0.001 / 5 = 0.0002. Between them the moved knots and
  // weights add their share, hence the wider bound for the surface.
  EXPECT_LE(worstPole, kTolerance / 5);
  EXPECT_LE(worst, kTolerance);
}

TEST(QvXKBSplineSurface, StoresKnotsInTheShortestForm) {
  const struct {
    const char* what;
    QvgKnots knots;
    Record::KindOfKnots kind;
    // Ends are parts of the inner gap: 0.4 / 0.5 = 0.8 is stored as 0.8 - 1 = -0.2, and 0.2 / 0.5
    // as 0.4. Inner gaps are parts of the whole range, and the last one is left out, as the range
    // ends at 1.
    std::vector<double> stored;
    std::vector<unsigned> multiplicities;
    // In "runs" the multiplicities 3, 1, 1, 2, 3 repeat at the third knot alone, so four of them
    // are stored.
    std::vector<bool> areRepeated;
  } cases[] = {
      {"even", KnotsOf(1, {0, 1, 2, 3}), Record::kEven, {}, {2, 1, 2}, {0, 0, 1, 0}},
      {"two free ends", KnotsOf(1, {0, 0.4, 0.9, 1.4, 1.9, 2.4, 2.6}), Record::kEnds, {-0.2, 0.4},
       {2, 1, 2}, {0, 0, 1, 1, 1, 1, 0}},
      {"long ends", KnotsOf(1, {0, 1.5, 2.5, 3.5, 4.5, 6}), Record::kEnds, {1.5, 1.5}, {2, 1, 2},
       {0, 0, 1, 1, 1, 0}},
      {"an end of two gaps has a bit too many", KnotsOf(1, {0, 2, 3, 4, 5, 6}), Record::kInner,
       {1.0 / 3, 1.0 / 6, 1.0 / 6, 1.0 / 6}, {2, 1, 2}, {0, 0, 1, 1, 1, 0}},
      {"runs", KnotsOf(2, {0, 1, 2, 3, 4}, {3, 1, 1, 2, 3}), Record::kEven, {}, {3, 1, 2, 3},
       {0, 0, 1, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgSplineNet net;
    net.u = c.knots;
    net.v = KnotsOf(1, {0, 1});
    for (int i = 0; i < c.knots.CountPoles(); ++i) {
      for (const double y : {0.0, 1.0}) net.poles.Add({double(i), y, 0.0});
    }
    QvXKBSplineSurface packed;
    ASSERT_EQ(1, packed.AddInfos(*Make(net), QvXKGrid(kTolerance)));
    const Record::Direction& u = packed.GetRecord().u;
    EXPECT_EQ(c.kind, u.kind);
    ASSERT_EQ(c.stored.size(), u.knots.GetSize());
    // Stored gaps lie on a grid of repeatedly halved steps, where 1/3 has no exact place.
    for (unsigned i = 0; i < u.knots.GetSize(); ++i) EXPECT_NEAR(c.stored[i], u.knots[i], 1e-5);
    EXPECT_EQ(c.multiplicities, std::vector<unsigned>(u.multiplicities.begin(),
                                                      u.multiplicities.end()));
    EXPECT_EQ(c.areRepeated, std::vector<bool>(u.areRepeated.begin(), u.areRepeated.end()));
  }
}

TEST(QvXKBSplineSurface, RefusesMoreKnotsThanARecordCounts) {
  // The even gaps are far wider than the tolerance of knots, so none merge and the full number
  // meets the limit.
  for (const int count : {65535, 65536}) {
    std::vector<double> knots;
    QvgSplineNet net;
    for (int i = 0; i < count; ++i) {
      knots.push_back(i);
      for (const double y : {0.0, 1.0}) net.poles.Add({double(i), y, 0.0});
    }
    net.u = KnotsOf(1, knots);
    net.v = KnotsOf(1, {0, 1});
    QvXKBSplineSurface packed;
    EXPECT_EQ(count == 65535, packed.AddInfos(*Make(net), QvXKGrid(kTolerance)));
  }
}

TEST(QvXKBSplineSurface, RefusesASurfaceThatIsOnePoint) {
  QvgSplineNet net;
  net.u = net.v = KnotsOf(1, {0, 1});
  for (int i = 0; i < 4; ++i) net.poles.Add({1, 2, 3});
  QvXKBSplineSurface packed;
  EXPECT_EQ(0, packed.AddInfos(*Make(net), QvXKGrid(kTolerance)));
  // AddInfos sets the member record as its last step, so a refused surface leaves it empty.
  EXPECT_EQ(0u, packed.GetRecord().points.GetSize());
}
