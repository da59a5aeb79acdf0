// Bodies that are packed, written and read again, against those that they were packed from.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/compact/QvXKPackedBody.h"
#include "tests/random/RandomPart.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/ReadBodies.h"

namespace {

// How far a packed body may stray from its source. Edges and surface points are held to this
// length, vertices to a hundredth of it.
constexpr double kTolerance = 0.001;

// Shells, faces, loops and edges in their order, as text.  Edges and vertices have the numbers of
// their first mention, and loops run as they are seen from outside the shell.
struct Outline {
  // The whole walk happens here. It writes the text and fills both lists on the way, so in two
  // outlines with the same text the items at the same index correspond to each other.
  explicit Outline(const QvBrepData& body) {
    for (const QvPtr<QvConnex>& connex : body.Connexes()) {
      text += "connex\n";
      for (const QvPtr<QvShell>& shell : connex->Shells()) Add(*shell);
    }
  }

  std::string text;
  std::vector<QvPtr<QvVertex>> vertices;
  std::vector<QvPtr<QvEdge>> edges;

 private:
  void Add(const QvShell& shell) {
    text += shell.IsClosed() ? "closed shell\n" : "open shell\n";
    for (unsigned i = 0; i < shell.Faces().GetSize(); ++i) {
      text += "face";
      for (const QvPtr<QvLoop>& loop : shell.Faces()[i]->Loops()) {
        // The loop is oriented against its surface and the surface against the shell. If both
        // agree, the loop runs forward as seen from outside. A surface that was turned over
        // together with its loops gives the same text.
        const QvSense sense = shell.OrientationSurfaceWithShell()[i];
        text += loop->OrientationWithSurface() == sense ? " (" : " backwards (";
        for (const QvPtr<QvCoEdge>& coedge : loop->CoEdges()) Add(*coedge);
        text += ")";
      }
      text += "\n";
    }
  }
  void Add(const QvCoEdge& coedge) {
    // An edge that runs against its loop has its ends swapped, so that the vertices are named in
    // the order in which the loop passes them.
    const bool runsAlong = coedge.OrientationWithLoop() == QvSense::kSame;
    AddNumber(coedge.Edge(), edges);
    AddNumber(runsAlong ? coedge.Start() : coedge.End(), vertices);
    AddNumber(runsAlong ? coedge.End() : coedge.Start(), vertices);
    text += ",";
  }
  template <class Item>
  void AddNumber(const QvPtr<Item>& item, std::vector<QvPtr<Item>>& items) {
    // The number is the length of the list before the item joins it, and therefore its index
    // there. An item that is already known keeps its first number. A full circle that comes first
    // is written as " 0 0 0,": edge 0 from vertex 0 to vertex 0.
    const auto [known, isNew] = m_numbers.emplace(item.Value(), items.size());
    if (isNew) items.push_back(item);
    text += " " + std::to_string(known->second);
  }

  // Edges and vertices share this map, as their addresses differ, but each kind is counted in its
  // own list.
  std::map<const void*, std::size_t> m_numbers;
};

// How far the middle of one edge lies from the other; 0 for edges without length.
double Distance(const QvEdge& from, const QvEdge& to) {
  QvgVector3d middle;
  QvTStructArray<QvgProjPtOnCrv> feet;
  if (!from.Curve() || !to.Curve() || from.GetInterval().Length() == 0.0) return 0;
  from.Curve()->EvaluatePoint(from.GetInterval().Mid(), 1e-9, /*onExtension=*/false, middle);
  to.Curve()->ProjectPoint(to.GetInterval(), middle, /*closestOnly=*/true, nullptr, 1e-9,
                           /*onExtension=*/false, feet);
  // An edge without any foot is infinitely far away, so the comparison fails instead of passing by
  // default.
  return feet.GetSize() > 0 ? feet[0].distance : INFINITY;
}

void ExpectSameOutline(const QvBrepData& expected, const QvBrepData& body) {
  const Outline before(expected), after(body);
  // Must come before the loops: only equal texts ensure that the second outline has as many
  // vertices and edges as the first, whose sizes bound the indices.
  ASSERT_EQ(before.text, after.text);
  for (std::size_t i = 0; i < before.vertices.size(); ++i) {
    const QvgVector3d p = before.vertices[i]->Point3d(), q = after.vertices[i]->Point3d();
    EXPECT_LT(p.Distance(q), kTolerance / 100) << "vertex " << i;
  }
  for (std::size_t i = 0; i < before.edges.size(); ++i) {
    const QvEdge &edge = *before.edges[i], &packed = *after.edges[i];
    // One direction is not enough: the middle of an edge that became too short may still lie on
    // the other, but the middle of the longer one then lies off the short one.
    EXPECT_LT(std::max(Distance(edge, packed), Distance(packed, edge)), kTolerance) << "edge " << i;
  }
}

// Whether the surface of a face passes the point, and looks out of the shell as it should.
bool IsOnFace(const QvBrepData& body, unsigned index, const BodyTruth::Point& point,
              double tolerance) {
  QvSense sense = QvSense::kUnknown;
  // The call also fills in the sense of the face within its shell, which decides below whether the
  // normal has to be turned.
  const QvgSurface& surface = *body.GetFace(index, &sense)->Surface();
  QvTStructArray<QvgProjPtOnSurf> feet;
  QvgVector3d normal;
  surface.ProjectPoint(point.position, /*nearestOnly=*/true, nullptr, 1e-9, /*onExtension=*/false,
                       feet);
  if (feet.GetSize() == 0 || feet[0].distance > tolerance) return false;
  surface.EvaluateNormal(feet[0].uv, 1e-9, /*onExtension=*/false, normal);
  // For unit normals this is the cosine of the angle between them: a tolerance of 0.001 allows
  // about 2.6 degrees. A face that is turned inside out gives nearly -1 and fails.
  return normal.dot(point.normal) * (sense == QvSense::kSame ? 1 : -1) > 1 - tolerance;
}

void ExpectSamePoints(const BodyTruth& truth, const QvBrepData& expected, const QvBrepData& body) {
  const double scale = expected.TopoContext()->GetCurrentScale();
  std::map<unsigned, int> lost;  // points, by their face
  for (BodyTruth::Point point : truth.points) {
    bool isFound = false;
    // The truth has the unit of the file, while the body keeps its coordinates divided by its
    // scale. The loop works on a copy of the point, so the truth stays as it is.
    point.position /= scale;
    for (unsigned i = 0; i < expected.FaceCount(); ++i) {
      // The source body decides, with the finer tolerance, which faces a point belongs to. On an
      // edge these may be several, and each of them must keep the point. Faces are matched by
      // their index, so packing must not change their order.
      if (!IsOnFace(expected, i, point, kTolerance / 100)) continue;
      isFound = true;
      if (!IsOnFace(body, i, point, kTolerance)) ++lost[i];
    }
    // A point that lies on no face of the source means that the truth and the body do not fit
    // together, and nothing would have been compared for it.
    EXPECT_TRUE(isFound);
  }
  // One failure for each face with the number of its points, instead of one for every point.
  for (const auto& [face, count] : lost) ADD_FAILURE() << count << " points left face " << face;
}

}  // namespace

TEST(PackedBodies, AreTheSameAgain) {
  for (const std::string& name : BodyTruths::Names()) {
    // Leaves out the bodies that are compact already and those in subfolders. The wires have
    // curves and no faces to pack.
    const bool isPlain = name.find("compact") == std::string::npos && name.find('/') == name.npos;
    if (!isPlain || name == "wires") continue;
    const BodyTruths truths(name);
    const ReadBodies before(truths.File());
    for (std::size_t i = 0; i < truths.bodies.size(); ++i) {
      SCOPED_TRACE(name + ", body " + std::to_string(i));
      const QvBrepData& body = *before.bodies.at(i);
      QvXKPackedBody packed(kTolerance);
      ASSERT_TRUE(packed.Pack(body));
      // Each body goes into a file of its own, so whatever is read back is at index 0.
      const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(packed)}));
      ASSERT_TRUE(after.bodies.at(0));
      ExpectSameOutline(body, *after.bodies[0]);
      ExpectSamePoints(truths.bodies[i], body, *after.bodies[0]);
    }
  }
}

// The reader's surface has its seam elsewhere than the edge that was one.
TEST(PackedBodies, AreClosedWhereverTheirSeamsLie) {
  for (const char* name : {"sphere", "sphere-cut", "torus"}) {
    const BodyTruths truths(name);
    const ReadBodies before(truths.File());
    QvXKPackedBody packed(kTolerance);
    ASSERT_TRUE(packed.Pack(*before.bodies.at(0)));
    const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(packed)}));
    // The same body is meshed coarsely and finely, and each mesh is held against the truth with
    // its own chord height.
    for (const double chordHeight : {0.1, 0.02}) {
      const MeshedBody mesh(*after.bodies.at(0), MeshSettings(chordHeight));
      EXPECT_EQ("", MeshFault(truths.bodies[0], mesh.triangles, chordHeight)) << name;
    }
  }
}

// On the grid a pole is no point any more, and its vertex lies beside it.  The loop turns there all
// the same.
TEST(PackedBodies, KeepThePolesOfSplines) {
  const ReadBodies before(BodyTruths("sphere").File());
  const QvPtr<QvFace> face = before.bodies.at(0)->GetFace(0);
  QvPtr<QvgBSplineSurface> spline;
  ASSERT_EQ(kStatusOk, face->Surface()->MakeQvNurb(nullptr, QvgApproxParameters(), QvOut(spline)));
  // The face belongs to the body that was read, so from here on that body has a spline in the
  // place of its sphere, and this is what gets packed.
  face->SetSurface(spline);
  for (const double tolerance : {0.001, 0.003, 0.01, 0.03}) {
    QvXKPackedBody packed(tolerance);
    ASSERT_TRUE(packed.Pack(*before.bodies[0]));
    const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(packed)}));
    int poles = 0;
    for (const QvPtr<QvCoEdge>& side : after.bodies.at(0)->GetFace(0)->Loops()[0]->CoEdges()) {
      // A side that starts and ends in the same vertex is one of the poles. The others run between
      // two vertices and are passed over.
      if (side->Start() != side->End()) continue;
      ++poles;
      // A pole has no length, so its side must come back without a curve in space, however coarse
      // the tolerance is.
      EXPECT_FALSE(side->Curve3d()) << tolerance;
    }
    EXPECT_EQ(2, poles);
  }
}

TEST(PackedBodies, StayWholeBesideFinerOnes) {
  const BodyTruths truths("extrusion-closed");
  const ReadBodies before(truths.File());
  QvXKPackedBody coarse(0.01), fine(1e-6);
  ASSERT_TRUE(coarse.Pack(*before.bodies.at(0)) && fine.Pack(*before.bodies[0]));
  // Both bodies share one file although their tolerances are 10,000 times apart, so the coarse one
  // is read beside a much finer one.
  const ReadBodies after(PrcExact::FileOf({PrcCompact::Body(coarse), PrcCompact::Body(fine)}));
  for (const QvPtr<QvBrepData>& body : after.bodies) {
    const MeshedBody mesh(*body, MeshSettings(0.05));
    // The mesh may be off by its chord height of 0.05 and the coarse body by its own tolerance of
    // 0.01, which makes 0.06.
    EXPECT_EQ("", MeshFault(truths.bodies[0], mesh.triangles, 0.06));
  }
}

// None of the files has one: a ring of which two circles cut a piece out.
TEST(PackedBodies, MayBePiecesOfRings) {
  using namespace PrcExact;
  const auto across = [](double u) { return QvgVector3d(std::cos(u), std::sin(u), 0); };
  // Makes the loop that closes the piece at the angle u: a circle of radius 3 around a point 10
  // away from the axis. Its x axis points outwards and its y axis along that of the ring, so it
  // stands upright across the tube. It begins at the outermost point, 10 + 3 = 13 from the axis,
  // where its only vertex lies.
  const auto end = [&](double u, int sense) {
    const QvgVector3d x = across(u);
    const Ptr circle = Circle(3), vertex = Vertex({13 * x.x, 13 * x.y, 0});
    circle->placement = PrcPlacement::At({10 * x.x, 10 * x.y, 0});
    circle->placement->behaviour = 3;
    circle->placement->xAxis = {x.x, x.y, 0};
    circle->placement->yAxis = {0, 0, 1};
    return Loop({CoEdge(Edge(circle, vertex, vertex), {}, sense)});
  };
  // The two ends have opposite senses, which makes the face the piece between the angles 1 and 2.5
  // and not the rest of the ring.
  const Ptr piece = Face(Torus(10, 3, {{0, 0}, {kTurn, kTurn}}), {end(2.5, 1), end(1, 0)});
  const ReadBodies before(FileOf({Sheet({piece})}));
  QvXKPackedBody packed(kTolerance);
  ASSERT_TRUE(packed.Pack(*before.bodies.at(0)));
  // The surface must stay a torus when packed and not turn into some other kind of surface.
  EXPECT_EQ(kTypeXKAnaTorus, packed.Connexes()[0][0][0].record->GetType());

  BodyTruth truth;
  // Three points around the tube at the angle 2, which lies within the piece. For v = 0 the normal
  // points straight outwards and the point is 13 away from the axis.
  for (const double v : {0.0, 2.0, 4.0}) {
    const QvgVector3d normal = std::cos(v) * across(2) + std::sin(v) * QvgVector3d(0, 0, 1);
    truth.points.push_back({10 * across(2) + 3 * normal, normal});
  }
  const ReadBodies after(FileOf({PrcCompact::Body(packed)}));
  ASSERT_TRUE(after.bodies.at(0));
  ExpectSameOutline(*before.bodies[0], *after.bodies[0]);
  ExpectSamePoints(truth, *before.bodies[0], *after.bodies[0]);
}

// Parts that nobody chose.  Each of them once came back with a hole.
TEST(PackedBodies, AreShownWhole) {
  const struct {
    unsigned seed;
    const char* what;
    double tolerance = 2e-5;  // as a part of its size
  } cases[] = {{121, "an edge of two points right across a grid of inner ones", 1e-3},
               {133, "planes, with a tolerance of a whole length"},
               {219, "a ball whose seam lies elsewhere"},
               {247, "a face that ends before its spline surface does"},
               {474, "a spline surface that ends in a point"},
               {830, "a cone whose seam begins in the middle of the face"},
               {1023, "holes in a plane far away from its first corner"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The seed alone decides what the part looks like, so a change to how RandomPart draws its
    // numbers would leave these cases without the shapes that they describe.
    RandomPart part(c.seed);
    {
      const ReadBodies plain(part.file);  // gone before the import, which has its own session
      // The tolerance is a share of the size, so large and small parts are packed equally finely
      // in proportion.
      QvXKPackedBody packed(c.tolerance * part.size);
      ASSERT_TRUE(packed.Pack(*plain.bodies.at(0)));
      PrcExact::Context context;
      // The file states the tolerance that the packed body asks for, and not the one that it was
      // made with.
      context.granularity = context.tolerance = packed.XKTolForCompactData();
      context.bodies = {PrcCompact::Body(packed)};
      // Puts the packed body in the place of the original file, so that the check below imports
      // this one and compares it with what the part should look like.
      part.file = PrcExact::FileOf(context, 8137, part.fineness);
    }
    EXPECT_EQ("", part.Loss());
  }
}
