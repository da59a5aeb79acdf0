/*
 * Writes compact bodies bit by bit, reads them back and compares the shapes with points worked out
 * on the side. CompactBits puts the records together, ReadBody hands the bytes to
 * XKBrepDataDeserialFunction, and the tests then look at the curves, surfaces and vertices that
 * come out. Patch gives the expected points of surfaces round the z axis, and StorePatch turns
 * such a patch into a record. Fields must be written in the order and width in which they are
 * read, since one bit too many shifts all that follow. The last test compares the control points
 * of two stored samples instead.
 */
#include "prc/compact/QvXKBrepDataReader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPartDefinition.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcBits.h"
#include "tests/support/RecordReader.h"
#include "tests/support/Samples.h"

namespace {

// Is written into the records as well as used as the bound of most distance checks, so a change
// here moves both.
constexpr double kTol = 0.001;
constexpr double kDegree = 0.017453292519943295;
// Eight bits allow numbers up to 255. Frame writes this width into the body, and Refer has to keep
// to it.
constexpr unsigned kWidth = 8;  // of numbers that name edges and vertices

// Codes of faces and curves.
enum : unsigned {
  // The values go into the records as they stand, in four bits, so the order counts: they run from
  // 2 up to 8 for kAnaPlane. The 1 is not free, because EndOfFace writes it.
  kIsoPlane = 2,
  kIsoCylinder,
  kIsoTorus,
  kIsoSphere,
  kIsoCone,
  kIsoSpline,
  kAnaPlane
};
enum : unsigned { kLine, kCircle };

// The records of a compact body, whose points all stand in full.
struct CompactBits : PrcBits {
  // The two counts decide where the numbers of other faces begin. After Frame(8, 10) the first
  // vertex that no iso face made is number 8, and the first such edge number 10; after Frame(0, 0)
  // both start at 0.
  void Frame(unsigned isoVertices, unsigned isoEdges) {
    Double(kTol);
    Bits(4, 5);
    Bits(kWidth, 4);
    Bits(isoVertices, kWidth);
    Bits(isoEdges, kWidth);
  }
  // One shell of `count` faces.
  void Shell(unsigned count) {
    Bit(true);
    Bit(false);
    Bits(8, 5);
    Bits(count, 8);
  }
  void Face(unsigned code) {
    Bit(false);
    Bits(code, 4);
  }
  void Curve(unsigned code) {
    Bit(true);
    Bits(code, 2);
  }
  void Point(const QvgVector3d& p) {
    Bits(31, 6);
    Doubles({p.x, p.y, p.z});
  }
  void NewVertex(const QvgVector3d& p) {
    Bit(true);
    Point(p);
  }
  // Begins with false where NewVertex begins with true, which is how the two are told apart.
  // Whether the number means an edge or a vertex depends on where in the record it stands.
  void Refer(unsigned number) {
    Bit(false);
    Bits(number, kWidth);
  }
  void EndOfFace() {
    Bit(true);
    Face(1);
  }
  void UpNormal() {
    Doubles({0, 0});
    Bit(true);
  }
};

// A result of 1 in isRead does not yet mean that there is a body: when all was read but makes no
// shape, body has become null. The tests therefore ask for both before they go on.
struct ReadBody {
  explicit ReadBody(const CompactBits& bits) : reader(bits.Bytes()) {
    body->SetTopoContext(new QvTopoContext);
    isRead = XKBrepDataDeserialFunction(*reader.operator->(), body);
  }
  RecordReader reader;
  QvPtr<QvBrepData> body = new QvBrepData;
  int isRead = 0;
};

// A surface round the z axis, as a patch between two angles u and two v.
struct Patch {
  const char* what;
  unsigned code;
  // What v stands for is up to these two: a height for the cylinder, an angle in degrees for the
  // sphere and the torus, a radius for the flattened cone.
  std::function<double(double)> radius, height;    // at v
  std::function<QvgVector3d(double)> curveCentre;  // of the line at u; none for a straight one
  double v0, v1;

  // A negative radius puts the point across the axis. The cone below its apex has radius -1 at v =
  // -2, so u = 20 gives a point in the direction of 200 degrees.
  QvgVector3d At(double u, double v) const {
    return {radius(v) * std::cos(u * kDegree), radius(v) * std::sin(u * kDegree), height(v)};
  }
};

std::vector<Patch> Patches() {
  const auto arc = [](double major, double minor) {
    // The functions are called long after this lambda has returned, so they must hold copies of
    // both radii.
    return std::pair<std::function<double(double)>, std::function<double(double)>>(
        [=](double v) { return major + minor * std::cos(v * kDegree); },
        [=](double v) { return minor * std::sin(v * kDegree); });
  };
  const auto tube = [](double major) {
    return [=](double u) {
      return QvgVector3d(major * std::cos(u * kDegree), major * std::sin(u * kDegree), 0);
    };
  };
  const auto constant = [](double) { return 5.0; };
  const auto same = [](double v) { return v; };
  const auto half = [](double v) { return v / 2; };
  // The spindle has major 2 and minor 5, so its radius 2 + 5 cos v changes sign. Between -40 and
  // 70 it stays positive, with 5.83 and 3.71 at the ends; between 150 and 200 it is negative, with
  // -2.33 and -2.70, which is the lemon inside.
  return {
      {"cylinder", kIsoCylinder, constant, same, {}, 1, 7},
      {"cone above its apex", kIsoCone, half, same, {}, 2, 6},
      {"cone below its apex", kIsoCone, half, same, {}, -2, -6},
      {"cone that the grid has flattened", kIsoCone, same, constant, {}, 2, 6},
      {"sphere", kIsoSphere, arc(0, 10).first, arc(0, 10).second, tube(0), -20, 50},
      {"torus", kIsoTorus, arc(10, 3).first, arc(10, 3).second, tube(10), 100, 160},
      {"outer part of a spindle", kIsoTorus, arc(2, 5).first, arc(2, 5).second, tube(2), -40, 70},
      {"lemon of a spindle", kIsoTorus, arc(2, 5).first, arc(2, 5).second, tube(2), 150, 200},
  };
}

// The patch as an iso face that begins with the side along u, or with the one along v.
CompactBits StorePatch(const Patch& patch, double u0, double u1, bool alongUFirst) {
  CompactBits bits;
  bits.Frame(4, 4);
  bits.Shell(1);
  bits.Face(patch.code);
  // Stands in the record of a torus alone; written for another surface, it would shift the bits
  // behind it.
  if (patch.code == kIsoTorus) bits.Bit(alongUFirst);
  bits.Bit(true);         // the face in its shell
  bits.Bit(alongUFirst);  // the loop on the surface
  // The loop runs from w by k to m and back by t. Here w and m are opposite corners, and the
  // direction of the first side decides which of the other two is k.
  const QvgVector3d w = patch.At(u0, patch.v0), m = patch.At(u1, patch.v1);
  const QvgVector3d k = alongUFirst ? patch.At(u1, patch.v0) : patch.At(u0, patch.v1);
  const QvgVector3d t = alongUFirst ? patch.At(u0, patch.v1) : patch.At(u1, patch.v0);
  for (const bool isFirst : {true, false}) {
    const bool isAlongU = isFirst == alongUFirst;
    bits.Bit(true);
    bits.Curve(isAlongU || patch.curveCentre ? kCircle : kLine);
    if (isAlongU || patch.curveCentre) bits.Bit(false);
    // w and k took the numbers 0 and 1 on the first pass, so the second side starts at k by naming
    // 1. Then m becomes 2 and t becomes 3, which makes the four vertices that Frame announced.
    isFirst ? bits.NewVertex(w) : bits.Refer(1);
    bits.NewVertex(isFirst ? k : m);
    if (isAlongU) {
      // A side along u is a circle about the axis, so its centre has the height of that side: v0
      // for the first one, v1 for the second.
      bits.Point({0, 0, patch.height(isFirst ? patch.v0 : patch.v1)});
      bits.Bit(false);
    } else if (patch.curveCentre) {
      bits.Point(patch.curveCentre(isFirst ? u0 : u1));
      bits.Bit(false);
    }
  }
  // These run from m to t and from t back to w. Only t is given, as the other ends are known by
  // now.
  bits.Bits(3, 2);  // two sides that nobody stores
  bits.NewVertex(t);
  bits.Bit(true);   // an iso face
  bits.Bit(false);  // without a name
  return bits;
}

QvgVector3d MiddleOf(const QvCoEdge& side) {
  QvgVector3d middle;
  const QvPtr<QvgCurve> curve = side.Curve3d();
  if (curve) curve->EvaluatePoint(curve->GetInterval().Mid(), 1e-9, false, middle);
  return middle;
}

void ExpectOnSurface(const QvgSurface& surface, const QvgVector3d& point) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  // A failed assertion leaves just this helper, and the calling test goes on. It also keeps
  // feet[0] from being read when there is none.
  ASSERT_EQ(kStatusOk, surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-9,
                                            /*onExtension=*/false, feet));
  ASSERT_GT(feet.GetSize(), 0u);
  EXPECT_LT(feet[0].distance, kTol);
}

}  // namespace

TEST(CompactBodies, MakeTheSidesOfIsoFaces) {
  const double u0 = 20, u1 = 110;
  for (const Patch& patch : Patches()) {
    for (const bool alongUFirst : {true, false}) {
      SCOPED_TRACE(patch.what + std::string(alongUFirst ? ", along u first" : ", along v first"));
      const ReadBody read(StorePatch(patch, u0, u1, alongUFirst));
      ASSERT_TRUE(read.isRead && read.body);
      const QvFace& face = *read.body->GetFace(0);
      ASSERT_TRUE(face.Surface());
      const auto& sides = face.Loops()[0]->CoEdges();
      ASSERT_EQ(4u, sides.GetSize());
      const double u = (u0 + u1) / 2, v = (patch.v0 + patch.v1) / 2;
      // Halfway in u or v is halfway along the side too, since arcs turn evenly and straight sides
      // have radius and height linear in v. Comparing middles tells an arc from the rest of its
      // circle, which has the same ends.
      QvgVector3d middles[] = {patch.At(u, patch.v0), patch.At(u1, v), patch.At(u, patch.v1),
                               patch.At(u0, v)};
      // Along v first, the loop passes the same sides the other way round: u0, v1, u1, v0.
      if (!alongUFirst) std::reverse(std::begin(middles), std::end(middles));
      for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(i);
        EXPECT_LT(MiddleOf(*sides[i]).Distance(middles[i]), kTol);
        QvgVector3d start, end;
        ASSERT_EQ(kStatusOk, sides[i]->EvaluateEndsC3d(start, end));
        EXPECT_LT(start.Distance(sides[i]->Start()->Point3d()), kTol);
        EXPECT_LT(end.Distance(sides[i]->End()->Point3d()), kTol);
        // Neighbours must share the vertex itself, not just its place; the remainder joins the
        // last side to the first.
        EXPECT_EQ(sides[i]->End(), sides[(i + 1) % 4]->Start());
        ExpectOnSurface(*face.Surface(), middles[i]);
      }
      ExpectOnSurface(*face.Surface(), patch.At(u, v));
    }
  }
}

// The points no longer tell to which side such a cone opens: rounding may have turned it over.
TEST(CompactBodies, FlattenedConesLookWhereTheirLoopsTell) {
  // Between v = 2 and v = 6 a slope of 1e-4 changes the height by 0.0004, which is less than kTol.
  for (const double slope : {0.0, 1e-4, -1e-4}) {
    const Patch ring = {"ring", kIsoCone, [](double v) { return v; },
                        [=](double v) { return 5.0 + slope * v; }, {}, 2, 6};
    for (const double turn : {90, -90}) {
      for (const bool alongUFirst : {true, false}) {
        SCOPED_TRACE(testing::Message() << slope << ", " << turn << ", " << alongUFirst);
        const ReadBody read(StorePatch(ring, 20, 20 + turn, alongUFirst));
        ASSERT_TRUE(read.isRead && read.body);
        QvgVector3d normal;
        ASSERT_EQ(kStatusOk,
                  read.body->GetFace(0)->Surface()->EvaluateNormal({0, 0}, 1e-9, false, normal));
        // With turn 90 and u first, the loop follows the inner arc anticlockwise and returns by
        // the outer one, so it runs clockwise seen from above and the normal points down. Starting
        // along v reverses both the loop and its bit, which cancels out. The slope moves normal.z
        // by only 5e-9.
        EXPECT_NEAR(turn > 0 ? -1 : 1, normal.z, 1e-5);
      }
    }
  }
}

// A strip of iso squares, each of which shares a side that the one before made, among faces with
// stored loops.
TEST(CompactBodies, PutFacesBackInOrder) {
  CompactBits bits;
  // The first square makes 4 vertices and 4 edges, the next two add 2 and 3 each: 8 and 10.
  bits.Frame(8, 10);
  bits.Shell(5);
  const auto line = [&](unsigned from, const QvgVector3d& to) {
    bits.Bit(true);
    bits.Curve(kLine);
    bits.Refer(from);
    bits.NewVertex(to);
  };
  // Corners 0 (0, 0), 1 (1, 0), 2 (1, 1), 3 (0, 1); then two more for each square.
  for (int i = 0; i < 3; ++i) {
    const double x = i;
    bits.Face(kIsoPlane);
    bits.UpNormal();
    bits.Bits(3, 2);
    if (i == 0) {
      bits.Bit(true);
      bits.Curve(kLine);
      bits.NewVertex({0, 0, 0});
      bits.NewVertex({1, 0, 0});
      line(1, {1, 1, 0});
      bits.Bits(3, 2);
      bits.NewVertex({0, 1, 0});
    } else {
      // The common side is the second one of the square before, or its third.
      bits.Refer(i == 1 ? 1 : 5);
      line(i == 1 ? 1 : 4, {x + 1, 0, 0});
      bits.Bits(3, 2);
      bits.NewVertex({x + 1, 1, 0});
    }
  }
  for (const double x : {10, 20}) {
    bits.Face(kAnaPlane);
    bits.UpNormal();
    bits.Bits(7, 3);
    bits.Bit(true);
    bits.Curve(kCircle);
    bits.Bits(3, 2);
    bits.NewVertex({x, 0, 0});
    // Naming the vertex just made as the end closes the circle. Numbers 0 to 7 belong to the
    // squares, so these are 8 and 9.
    bits.Refer(x == 10 ? 8 : 9);
    bits.Point({x + 1, 0, 0});
    bits.Point({0, 0, 1});
    bits.EndOfFace();
  }
  // One bit for each face of the shell, true for an iso face. The records hold the iso faces
  // first, and 0, 1, 0, 1, 1 puts the circles back at places 0 and 2.
  bits.Bits(0b01011, 5);
  bits.Bits(0, 5);  // no names

  const ReadBody read(bits);
  ASSERT_TRUE(read.isRead && read.body);
  // The smallest x at which an edge of the face starts, which tells the five faces apart.
  const double firstX[] = {10, 0, 20, 1, 2};
  for (int i = 0; i < 5; ++i) {
    QvSArray<QvPtr<QvCoEdge>> coedges;
    read.body->GetFace(i)->GetCoEdges(coedges);
    double x = 1e9;
    for (const auto& coedge : coedges) {
      QvgVector3d start, end;
      ASSERT_EQ(kStatusOk, coedge->EvaluateEndsC3d(start, end));
      EXPECT_LT(start.Distance(coedge->Start()->Point3d()), kTol);
      EXPECT_LT(end.Distance(coedge->End()->Point3d()), kTol);
      x = std::min(x, start.x);
    }
    EXPECT_EQ(firstX[i], x);
  }
  QvSArray<QvPtr<QvEdge>> edges;
  QvSArray<QvPtr<QvVertex>> vertices;
  read.body->GetEdges(edges);
  read.body->GetVertices(vertices);
  // Shared sides and corners count once: three separate squares would have 12 edges and 12
  // vertices.
  EXPECT_EQ(10u + 2u, edges.GetSize());
  EXPECT_EQ(8u + 2u, vertices.GetSize());
}

// Where a body touches itself, more than two faces share an edge.  Then not all others run against the
// first one, and each loop tells for itself.
TEST(CompactBodies, GoRoundFacesThatShareAnEdge) {
  CompactBits bits;
  bits.Frame(0, 0);
  bits.Shell(4);
  const auto line = [&](unsigned from) {
    bits.Bit(true);
    bits.Curve(kLine);
    bits.Refer(from);
  };
  // Triangles over the edge from 0 to 1, each with a corner of its own.
  for (unsigned i = 0; i < 4; ++i) {
    // Vertices 0 and 1 are the ends of the shared edge, so the corners are numbered from 2. Even
    // triangles run along the edge from 0 to 1, odd ones from 1 to 0.
    const unsigned corner = i + 2, from = i % 2, to = 1 - from;
    bits.Face(kAnaPlane);
    bits.UpNormal();
    bits.Bits(7, 3);
    if (i == 0) {
      bits.Bit(true);
      bits.Curve(kLine);
      bits.NewVertex({0, 0, 0});
      bits.NewVertex({1, 0, 0});
    } else {
      bits.Refer(0);
    }
    line(to);
    bits.NewVertex({0.5, 1.0 + i, 0});
    line(corner);
    bits.Refer(from);
    bits.EndOfFace();
  }
  bits.Bits(0, 4);  // no iso faces
  bits.Bits(0, 4);  // no names

  const ReadBody read(bits);
  ASSERT_TRUE(read.isRead && read.body);
  for (int i = 0; i < 4; ++i) {
    SCOPED_TRACE(i);
    const auto& sides = read.body->GetFace(i)->Loops()[0]->CoEdges();
    ASSERT_EQ(3u, sides.GetSize());
    // Face 2 runs the same way as face 0. Turning all later faces against the first would get it
    // wrong.
    EXPECT_EQ(i % 2 == 0 ? QvSense::kSame : QvSense::kOpposite, sides[0]->OrientationWithLoop());
  }
}

// A patch between four corners, whose sides are its own borders.
TEST(CompactBodies, MakeTheSidesOfSplines) {
  CompactBits bits;
  bits.Frame(4, 4);
  bits.Shell(1);
  bits.Face(kIsoSpline);
  bits.Bits(3, 2);
  bits.Bits(0b101, 3);  // begins at the lowest v, and runs towards the highest u
  for (const int degree : {1, 1}) bits.Bits(degree, 5);
  for (int direction = 0; direction < 2; ++direction) {
    bits.Bits(2, 16);
    bits.Bits(0b0101, 4);  // 2, and the same again
  }
  bits.Bits(0, 2);
  bits.Bits(20, 20);
  bits.Bits(20, 20);
  bits.Doubles({1, 2, 3});
  const auto step = [&](int x, int y, int z) {
    for (const int value : {x, y, z}) bits.Bits(value, 21);
  };
  // The corners below show the size of a step: 10000 of them make 2 units, so one is 0.0002, and
  // 5000 make 1.
  step(0, 5000, 0);
  step(10000, 0, 0);
  // The last pole is told by its distance from the parallelogram of the other three. That would
  // end at (3, 3, 3), and 10000 steps upwards give (3, 3, 5).
  bits.Bits(1, 2);  // along the normal, which points up
  bits.Bits(10000, 21);
  bits.Bits(3, 2);  // even knots
  bits.Bit(false);
  for (int side = 0; side < 4; ++side) bits.Bits(1, 2);
  const QvgVector3d corners[] = {{1, 2, 3}, {3, 2, 3}, {3, 3, 5}, {1, 3, 3}};
  for (const QvgVector3d& corner : corners) bits.NewVertex(corner);
  // Two bits in one: an iso face, without a name.
  bits.Bits(2, 2);

  const ReadBody read(bits);
  ASSERT_TRUE(read.isRead && read.body);
  const QvFace& face = *read.body->GetFace(0);
  for (int i = 0; i < 4; ++i) {
    const QvCoEdge& side = *face.Loops()[0]->CoEdges()[i];
    QvgVector3d start, end;
    ASSERT_EQ(kStatusOk, side.EvaluateStart3d(*face.Surface(), start));
    ASSERT_EQ(kStatusOk, side.EvaluateEnd3d(*face.Surface(), end));
    EXPECT_LT(start.Distance(corners[i]), kTol);
    EXPECT_LT(end.Distance(corners[(i + 1) % 4]), kTol);
    // With degree 1 both ways the borders are straight, although the patch itself is twisted.
    EXPECT_LT(MiddleOf(side).Distance((start + end) / 2), kTol);
  }
}

TEST(CompactBodies, WiresMayBeChains) {
  CompactBits wire;
  wire.Double(kTol);
  wire.Bit(true);
  // The two points that follow are the ends of the whole chain; its parts then bring their own.
  wire.Bits(0b11101, 5);  // a chain
  wire.Point({0, 0, 0});
  wire.Point({3, 1, 0});
  wire.UInt(3);
  wire.Bit(false);
  wire.UInt(2);
  wire.Bit(true);
  wire.Curve(kLine);
  wire.Point({0, 0, 0});
  wire.Point({2, 0, 0});
  wire.Bit(true);
  wire.Curve(kCircle);
  wire.Bit(false);
  wire.Point({2, 0, 0});
  wire.Point({3, 1, 0});
  wire.Point({2, 1, 0});
  wire.Bit(false);
  RecordReader reader(wire.Bytes());
  QvPtr<QvSingleWireBody> body = new QvSingleWireBody;
  body->SetTopoContext(new QvTopoContext);
  ASSERT_TRUE(XKSingleWireBodyDeserialFunction(*reader.operator->(), body));
  ASSERT_TRUE(body);
  double length = 0;
  QvgVector3d start, end;
  const QvgCurve& chain = *body->WireEdge()->Curve();
  ASSERT_EQ(kStatusOk, chain.GetEnds(start, end));
  ASSERT_EQ(kStatusOk, chain.Length(chain.GetInterval(), kTol, length));
  EXPECT_LT(start.length() + end.Distance({3, 1, 0}), kTol);
  // A line of length 2 and a quarter of a circle of radius 1, about 3.57 in all. Going round the
  // other way would give three quarters and about 6.71.
  EXPECT_NEAR(2 + 90 * kDegree, length, 0.01);

  // The same curve for an item, which a damaged one leaves as it was.
  const QvPtr<QvCurve> item = new QvCurve;
  std::vector<unsigned char> bytes = wire.Bytes();
  RecordReader whole(bytes), cut({bytes.begin(), bytes.end() - 8});
  ASSERT_TRUE(XKCurveDeserialFunction(*whole.operator->(), *item));
  const QvPtr<QvgCurve> curve = item->GetCurveValue();
  ASSERT_TRUE(curve);
  EXPECT_EQ(chain.GetInterval().Length(), item->GetTrimInterval().Length());
  EXPECT_TRUE(item->SingleWireBody()->TopoContext()->FromPrc());
  EXPECT_FALSE(XKCurveDeserialFunction(*cut.operator->(), *item));
  // Compares the pointers: the item still holds the very curve it got from the whole record.
  EXPECT_EQ(curve, item->GetCurveValue());
}

// Two samples of the same torus, one of them in compact bodies.
TEST(CompactBodies, HaveTheControlPointsOfPlainOnes) {
  const auto pointsOf = [](const char* sample) {
    std::vector<QvgVector3d> points;
    const ModelReader read(Sample(sample));
    for (const auto& part :
         const_cast<ModelReader&>(read).helper.GetHelperAtIndex(0)->PartDefinitions()) {
      for (const auto& item : part.ProductOccurence()->PartData()->RepresentationItems()) {
        const QvBrepData& body = *QvCast<QvBrepModel>(item.Value())->BrepData();
        QvTStructArray<QvgVector3d> own;
        QvCast<QvgBSplineSurface>(body.GetFace(0)->Surface())->GetCtrlPt(own);
        // The points are copied out, because the model goes away when the lambda returns.
        points.insert(points.end(), own.begin(), own.end());
      }
    }
    return points;
  };
  const std::vector<QvgVector3d> compact = pointsOf("torus-compressed"),
                                 plain = pointsOf("torus-exact");
  ASSERT_EQ(96u * 16, compact.size());
  ASSERT_EQ(compact.size(), plain.size());
  // Points are compared by index, so both samples must list their parts, items and control points
  // in the same order.
  for (std::size_t i = 0; i < plain.size(); ++i) {
    EXPECT_LT(compact[i].Distance(plain[i]), 0.00057);  // a step of the grid
  }
}
