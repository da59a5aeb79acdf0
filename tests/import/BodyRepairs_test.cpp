// Real exact bodies: what their files leave open can be found again, and agrees with the rest.
#include <gtest/gtest.h>

#include <algorithm>
#include <cfloat>
#include <numeric>
#include <set>
#include <string>

#include "brep/QvBrepData.h"
#include "brep/SCopyBrepDataMap.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/Random.h"
#include "tests/support/ReadBodies.h"

namespace {

// Between its ends too, the trace of a coedge runs along the edge.
void ExpectTraceOnEdge(const QvCoEdge& coEdge, const QvgSurface& surface, double tolerance) {
  // The trace and the curve in space need not share a parametrization, so each point goes from the
  // trace through the surface into space and is then projected onto the curve. A failing ASSERT
  // leaves only this function, and the caller goes on with its next coedge.
  const QvgBSplineCurve* trace = coEdge.CurveUV();
  const QvPtr<QvgCurve> curve = coEdge.Curve3d();
  if (!trace) return;
  // A trace without a curve in space is accepted only for a coedge that is a point.
  if (!curve) {
    EXPECT_TRUE(coEdge.IsPoint());
    return;
  }
  // The fractions are of the trace's own interval and leave out its ends and its middle.
  for (const double at : {0.1, 0.35, 0.8}) {
    QvgVector3d uv, point;
    ASSERT_EQ(kStatusOk, trace->EvaluatePoint(trace->GetInterval().ParameterAt(at), 1e-9,
                                              /*onExtension=*/false, uv));
    ASSERT_EQ(kStatusOk, surface.EvaluatePoint({uv.x, uv.y}, point));
    // The projection is bound to the interval of the edge, so a trace that runs on past an end
    // shows up as a distance.
    QvTStructArray<QvgProjPtOnCrv> feet;
    ASSERT_EQ(kStatusOk, curve->ProjectPoint(coEdge.Edge()->GetInterval(), point,
                                             /*closestOnly=*/true, nullptr, 1e-9,
                                             /*onExtension=*/false, feet));
    // An empty result must stop here, since the first foot is read next.
    ASSERT_GT(feet.GetSize(), 0u);
    EXPECT_LT(feet[0].distance, tolerance);
  }
}

class RealBodies : public testing::TestWithParam<std::string> {
 protected:
  // What a file rounds off, and what splines that stand for exact curves are off.
  double ToleranceOf(std::size_t body) const {
    // Compact files get a fixed 0.002. For others the limit grows with the diagonal of the box but
    // not below 2e-6: a diagonal of 10 gives 2e-5, one of 0.5 still 2e-6.
    const double size = truths.bodies[body].box.Diagonal().length();
    return truths.name.rfind("compact", 0) == 0 ? 0.002 : 2e-6 * std::max(1.0, size);
  }

  // This must be declared before the bodies that are read, because members are initialized in that
  // order and the next one takes its file from here.
  const BodyTruths truths{GetParam()};
  const ReadBodies read{truths.File()};
};

TEST_P(RealBodies, AreClosedWhereTheirFilesSaySo) {
  for (std::size_t i = 0; i < read.bodies.size(); ++i) {
    // The index also selects the truth of the body, so a body that is null is passed over without
    // shifting the others.
    if (!read.bodies[i]) continue;
    SCOPED_TRACE(truths.bodies[i].name);
    for (const QvPtr<QvShell>& shell : read.bodies[i]->Connexes()[0]->Shells()) {
      // The flag is taken before the shell is checked, because afterwards the same getter gives
      // the answer to compare it with.
      const bool isClosed = shell->IsClosed();
      shell->CheckIfClosed();
      EXPECT_EQ(isClosed, shell->IsClosed());
    }
    // Four faces share an edge where a body touches itself.
    EXPECT_EQ(truths.name != "compact-touching", read.bodies[i]->IsManifold());
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    read.bodies[i]->GetCoEdges(coEdges);
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      // A loop without a surface has no parameter plane to compare, so its coedges are left out.
      const QvgSurface* surface = coEdge->GetOwningLoop()->Surface();
      if (surface) ExpectTraceOnEdge(*coEdge, *surface, ToleranceOf(i));
    }
  }
}

// All faces in another order and without a sense: the senses come back, or all are opposite.
TEST_P(RealBodies, GivesTheSensesOfAllFaces) {
  Random random;
  for (const QvPtr<QvBrepData>& body : read.bodies) {
    if (!body || !body->IsSolid()) continue;
    for (const QvPtr<QvShell>& shell : body->Connexes()[0]->Shells()) {
      const int count = static_cast<int>(shell->Faces().GetSize());
      // At position i stands the index that the face had in the original shell. The comparison of
      // senses below needs this to find the same face in both shells.
      std::vector<int> order(count);
      std::iota(order.begin(), order.end(), 0);
      std::shuffle(order.begin(), order.end(), random.engine);
      // The new shell takes over the closed flag and refers to the same faces, so only their order
      // and senses differ from the original.
      const QvPtr<QvShell> shuffled = new QvShell(shell->IsClosed());
      for (const int i : order) shuffled->AddFace(shell->Faces()[i], QvSense::kUnknown);
      ASSERT_EQ(kStatusOk, shuffled->CalculateFacesOrientations(*body->TopoContext()));
      // Which side counts as outside cannot be told from neighbours alone, so a complete reversal
      // passes too. Of 6 faces, 0 or 6 equal senses are right, while 5 would mean that one face is
      // turned against the rest.
      int same = 0;
      for (int i = 0; i < count; ++i) {
        same += shuffled->OrientationSurfaceWithShell()[i] ==
                shell->OrientationSurfaceWithShell()[order[i]];
      }
      EXPECT_TRUE(same == 0 || same == count) << same << " of " << count;
    }
  }
}

TEST_P(RealBodies, GivesTheVerticesOfAllEdges) {
  for (std::size_t i = 0; i < read.bodies.size(); ++i) {
    const QvPtr<QvBrepData>& body = read.bodies[i];
    if (!body || !body->IsSolid()) continue;
    QvSArray<QvPtr<QvVertex>> before, after;
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    body->GetVertices(before);
    body->GetCoEdges(coEdges);
    // These vertices are taken out of the expected ones while the coedges still know them, so this
    // loop must end before the next one clears the ends.
    unsigned int tips = 0;  // a loop of one vertex has nothing to make it from
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      if (coEdge->GetOwningLoop()->IsSingleVertexLoop()) {
        ++tips;
        before.Remove(coEdge->Start());
      }
    }
    // Every coedge loses both ends, so vertices found afterwards cannot be left over from the
    // file. The old ones stay readable through the array filled above.
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      coEdge->SetStart(nullptr);
      coEdge->SetEnd(nullptr);
    }
    EXPECT_EQ(kStatusOk, body->CalculateAllVertices());
    body->GetVertices(after);
    // Equal counts show that ends which meet were joined: the 24 edge ends at the corners of a box
    // must give 8 vertices, not 24.
    EXPECT_EQ(before.GetSize(), after.GetSize()) << tips;
    for (const QvPtr<QvVertex>& vertex : before) {
      // Starting from the largest double makes an empty result fail below instead of passing
      // unnoticed.
      double nearest = DBL_MAX;
      for (const QvPtr<QvVertex>& made : after) {
        nearest = std::min(nearest, made->Point3d().Distance(vertex->Point3d()));
      }
      EXPECT_LT(nearest, ToleranceOf(i));
    }
  }
}

// Faces on endless surfaces, without curves in the parameter plane; and the same with such curves.
TEST(RingedBodies, UseASmallPartOfTheirSurfaces) {
  for (const char* name :
       {"bare", "bare-plate", "bare-cut", "rings", "rings-bracket", "rings-cut"}) {
    const BodyTruths truths(name);
    const ReadBodies read(truths.File());
    const QvPtr<QvTopoContext> context = new QvTopoContext;
    for (std::size_t i = 0; i < read.bodies.size(); ++i) {
      SCOPED_TRACE(name + (": " + truths.bodies[i].name));
      QvSArray<QvPtr<QvFace>> faces;
      read.bodies[i]->GetFaces(faces);
      // One domain for each face, in the same order. It grows with each point found on that face
      // and is in the end the least that the shrunken surface must still cover.
      std::vector<QvgDomain> covered(faces.GetSize());
      // Returns whether the point lies on the surface of the face, within 1e-6. Only then does the
      // domain grow; a miss leaves it as it was.
      const auto add = [&](unsigned int face, const QvgVector3d& point) {
        QvTStructArray<QvgProjPtOnSurf> feet;
        faces[face]->Surface()->ProjectPoint(point, true, nullptr, 1e-9, false, feet);
        if (feet.GetSize() == 0 || feet[0].distance > 1e-6) return false;
        covered[face].Set(feet[0].uv, /*extend=*/true);
        return true;
      };
      for (unsigned int f = 0; f < faces.GetSize(); ++f) {
        QvSArray<QvPtr<QvCoEdge>> coEdges;
        faces[f]->GetCoEdges(coEdges);
        for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
          // The vertex is added by itself because a coedge without a curve gives no other point.
          add(f, coEdge->Start()->Point3d());
          const QvPtr<QvgCurve> curve = coEdge->Curve3d();
          // 21 points at steps of a twentieth, both ends included. Without a curve the loop does
          // not run at all.
          for (int k = 0; curve && k <= 20; ++k) {
            QvgVector3d point;
            curve->EvaluatePoint(coEdge->Edge()->GetInterval().ParameterAt(k / 20.0), 1e-9, false,
                                 point);
            add(f, point);
          }
        }
      }
      // Points that a single face has are certainly its own.
      for (const BodyTruth::Point& point : truths.bodies[i].points) {
        std::vector<unsigned int> owners;
        // Whether a point has one owner is known only after it was tried on every face, and by
        // then the domains have grown. A point on the surfaces of two faces is undone with this
        // copy, as it may lie outside the border of one of them.
        const std::vector<QvgDomain> before = covered;
        for (unsigned int f = 0; f < faces.GetSize(); ++f) {
          if (add(f, point.position)) owners.push_back(f);
        }
        if (owners.size() != 1) covered = before;
      }

      for (unsigned int f = 0; f < faces.GetSize(); ++f) {
        QvFace& face = *faces[f];
        // One flag for each parameter direction, true where the surface reports it as a length.
        bool isLength[2] = {false, false};
        face.Surface()->FindDependantLengthParameters(isLength[0], isLength[1]);
        const enum_QvStatus status = face.ShrinkGeometry(*context, /*exact=*/false);
        const unsigned int kind = face.Surface()->GetType();
        // Shrinking may fail only for a surface with no length in either direction.
        EXPECT_TRUE(!QvFailed(status) || !(isLength[0] || isLength[1])) << kind;
        for (int axis = 0; axis < 2; ++axis) {
          const QvgInterval used = face.GetUVDomain().Range(axis);
          const QvgInterval needed = covered[f].Range(axis);
          // The used range must hold the needed one in both directions, whatever the status was.
          EXPECT_TRUE(used.IncludesTol(needed, false))
              << kind << ", " << axis << ": " << used.Min() << " to " << used.Max() << " for "
              << needed.Min() << " to " << needed.Max();
          // Only lengths have an upper limit: a needed length of 10 allows a used one of up to 13.
          // Other parameters may keep their whole range.
          EXPECT_TRUE(!isLength[axis] || used.Length() <= 1.3 * needed.Length()) << kind;
        }
      }
    }
  }
}

// All that single copies may disturb: positions, parameters and senses, coedge by coedge.
std::vector<double> NumbersOf(const QvLoop& loop) {
  // Each coedge adds 19 numbers in a fixed order. The lists are compared exactly, so even a change
  // in the last digit or in the order of coedges counts.
  std::vector<double> numbers;
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    QvgVector3d from, to;
    QvgVector2d uv;
    coEdge->EvaluateEndsC3d(from, to);
    coEdge->EvaluateStartUV(uv);
    const QvgVector3d start = coEdge->Start()->Point3d(), end = coEdge->End()->Point3d();
    const QvgInterval interval = coEdge->Edge()->GetInterval();
    numbers.insert(numbers.end(),
                   {from.x, from.y, from.z, to.x, to.y, to.z, uv.x, uv.y, start.x, start.y, start.z,
                    end.x, end.y, end.z, interval.Min(), interval.Max(), coEdge->GetTolerance(),
                    double(coEdge->OrientationWithLoop()),
                    double(coEdge->OrientationUVWithLoop())});
  }
  return numbers;
}

// Changes the curve, the start vertex and the tolerance in place, so anything still shared with
// the original would change there too. The edge must have a start vertex, while its curve may be
// missing.
void Disturb(QvEdge& edge) {
  const QvgVector3d twice(2, 2, 2);
  if (edge.Curve()) edge.Curve()->Transform(QvgAxis2Placement(), &twice);
  if (auto* const vertex = QvCast<QvUniqueVertex>(edge.Start().Value())) {
    vertex->SetPoint3d({7, 7, 7});
  }
  edge.Start()->Positions().Add(QvgVector3d(7, 7, 7));
  edge.SetTolerance(7);
}

TEST(SingleCopies, LeaveTheirBodiesAsTheyWere) {
  for (const char* name : {"box-hole", "cylinder"}) {
    SCOPED_TRACE(name);
    const ReadBodies read(BodyTruths(name).File());
    QvSArray<QvPtr<QvFace>> faces;
    read.bodies[0]->GetFaces(faces);
    for (const QvPtr<QvFace>& face : faces) {
      for (const QvPtr<QvLoop>& loop : face->Loops()) {
        const std::vector<double> before = NumbersOf(*loop);
        // Each loop gets its own map, so no copy made for an earlier loop can be found again.
        SCopyBrepDataMap map;
        QvPtr<QvLoop> copy;
        ASSERT_EQ(kStatusOk, loop->Copy(map, QvOut(copy)));
        EXPECT_EQ(before, NumbersOf(*copy));
        // An insertion reports false for an edge that is already there, so two coedges of the copy
        // with a common edge fail.
        std::set<const QvEdge*> edges;
        for (const QvPtr<QvCoEdge>& coEdge : copy->CoEdges()) {
          EXPECT_EQ(nullptr, coEdge->GetNeigh());
          EXPECT_TRUE(edges.insert(coEdge->Edge()).second);  // also for both sides of a seam
        }
        // The map leads from a vertex of the original to the one that the copy uses.
        EXPECT_EQ(map.GetObjectFromMap(loop->CoEdges()[0]->Start()), copy->CoEdges()[0]->Start());
        const QvEdge& first = *loop->CoEdges()[0]->Edge();
        // The type of the output chooses the kind of copy. Two wire edges made with one map share
        // their curve, whereas the full edge has a curve of its own.
        QvPtr<QvEdge> edge;
        QvPtr<QvWireEdge> wire, again;
        ASSERT_EQ(kStatusOk, first.Copy(map, QvOut(edge)));
        ASSERT_EQ(kStatusOk, first.Copy(map, QvOut(wire)));
        ASSERT_EQ(kStatusOk, first.Copy(map, QvOut(again)));
        EXPECT_EQ(wire->Curve(), again->Curve());
        EXPECT_NE(wire->Curve(), edge->Curve());
        int number = 0;
        map.AddObjectData(&first, 5);
        EXPECT_EQ(kStatusOk, map.GetObjectData(&first, number));
        // Emptying the map drops both the numbers and the copied objects. The failed lookup must
        // leave its output alone, so the 5 is still there.
        map.InitMap();
        EXPECT_NE(kStatusOk, map.GetObjectData(&first, number));
        EXPECT_EQ(5, number);
        EXPECT_EQ(nullptr, map.GetObjectFromMap(loop->CoEdges()[0]->Start()));

        Disturb(*edge);
        for (const QvPtr<QvCoEdge>& coEdge : copy->CoEdges()) {
          Disturb(*coEdge->Edge());
          if (coEdge->CurveUV()) coEdge->CurveUV()->Reverse();
          coEdge->SetOrientationWithLoop(QvSense::kUnknown);
        }
        // This proves that the changes can be seen in these numbers at all; without it the next
        // comparison could pass for nothing.
        EXPECT_NE(before, NumbersOf(*copy));
        EXPECT_EQ(before, NumbersOf(*loop));
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Files, RealBodies, testing::ValuesIn(BodyTruths::Names()),
                         [](const auto& info) {
                           std::string name = info.param;
                           // GoogleTest takes only letters, digits and underscores in such names,
                           // so "box-hole" becomes "box_hole". Names that differ only in the
                           // replaced characters would collide.
                           for (char& c : name) c = std::isalnum(c) ? c : '_';
                           return name;
                         });

}  // namespace
