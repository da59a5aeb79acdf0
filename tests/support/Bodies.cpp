/*
 * Builds bodies from corner points and lists of four corner indexes. MakeBox and MakeStrip only
 * work out such lists; MakeBody gives each face a patch and a loop of four coedges, joins coedges
 * that run between the same two points, and puts the shell into a connex and that into the body. A
 * failed status that reaches Check ends the build with a std::logic_error.
 */
#include "tests/support/Bodies.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

static void Check(enum_QvStatus status) {
  if (QvFailed(status)) throw std::logic_error(stStatusText(status));
}

static QvgBSplineCurve* Line(const QvgVector3d& from, const QvgVector3d& to, unsigned dimension) {
  QvgBSplineCurve* line = nullptr;
  Check(QvgBSplineCurve::CreateLineSegment(from, to, dimension, line));
  return line;
}

// Straight between its corners, anticlockwise from (0, 0).
static QvgSurface* Patch(const std::array<QvgVector3d, 4>& corners) {
  // The poles are listed with v running fastest: (0, 0), (0, 1), (1, 0), (1, 1). The corners go
  // round instead, so corner 3 comes second.
  const QvgVector3d poles[] = {corners[0], corners[3], corners[1], corners[2]};
  const double flatKnots[] = {0, 0, 1, 1};
  const QvTArray<double> knots(4, flatKnots);
  QvgBSplineSurface* patch = nullptr;
  Check(QvgBSplineSurface::Create(QvTStructArray<QvgVector3d>(4, poles), nullptr, knots, knots, 1,
                                  1, nullptr, nullptr, patch));
  return patch;
}

QvPtr<QvBrepData> MakeBody(const std::vector<QvgVector3d>& points,
                           const std::vector<std::array<int, 4>>& faces) {
  std::vector<QvPtr<QvVertex>> vertices;
  for (const QvgVector3d& point : points) vertices.push_back(new QvUniqueVertex(point, 1e-6));

  // Each patch covers the same unit square, so these four lines serve all faces. Side i must run
  // from corner i to the next one, as the loop over the corners does.
  const QvPtr<QvgBSplineCurve> sides[] = {
      Line({0, 0, 0}, {1, 0, 0}, 2), Line({1, 0, 0}, {1, 1, 0}, 2), Line({1, 1, 0}, {0, 1, 0}, 2),
      Line({0, 1, 0}, {0, 0, 0}, 2)};

  const QvPtr<QvShell> shell = new QvShell;
  std::map<std::pair<int, int>, QvCoEdge*> firstOnEdge;
  for (const std::array<int, 4>& corners : faces) {
    const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
    for (int i = 0; i < 4; ++i) {
      const int from = corners[i], to = corners[(i + 1) % 4];
      const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
      coEdge->SetCurveUV(sides[i]);
      coEdge->SetOrientationUVWithLoop(QvSense::kSame);

      // The key is the same whichever way a face runs along the edge. The first face makes the
      // edge in its own direction; later ones join as neighbours of that first coedge.
      QvCoEdge*& first = firstOnEdge[std::minmax(from, to)];
      if (first) {
        first->AddNeigh(coEdge);
      } else {
        first = coEdge;
        coEdge->SetEdge(new QvEdge(vertices[from], vertices[to], Line(points[from], points[to], 3),
                                   QvgInterval(), 0));
      }
      // The edge has to be attached by now. In a box, edge 0-1 is made as 1 to 0 by face {0, 3, 2,
      // 1}, so face {0, 1, 5, 4} gets kOpposite there.
      coEdge->SetOrientationWithLoop(coEdge->Start() == vertices[from] ? QvSense::kSame
                                                                       : QvSense::kOpposite);
      loop->AddCoEdge(coEdge);
    }
    const QvPtr<QvFace> face = new QvFace(
        Patch({points[corners[0]], points[corners[1]], points[corners[2]], points[corners[3]]}),
        /*outerLoopIndex=*/0, QvgDomain(), 0);
    face->AddLoop(loop);
    shell->AddFace(face, QvSense::kSame);
  }
  shell->CheckIfClosed();

  QvBrepData* body = nullptr;
  Check(QvBrepData::Create(nullptr, 0, body));
  const QvPtr<QvConnex> connex = new QvConnex;
  connex->AddShell(shell);
  body->AddConnex(connex);
  return body;
}

QvPtr<QvBrepData> MakeBox(const QvgVector3d& min, const QvgVector3d& max) {
  std::vector<QvgVector3d> corners(8);
  QvgBoundingBox(min, max).GetCorners(corners.data());
  // Corners 0 to 3 go round one side, and corner i + 4 stands opposite corner i. Each edge occurs
  // twice, in opposite directions, which closes the shell.
  return MakeBody(
      corners,
      {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}});
}

QvPtr<QvBrepData> MakeStrip(int count, bool backwards) {
  std::vector<QvgVector3d> points;
  std::vector<std::array<int, 4>> faces;
  for (int i = 0; i <= count; ++i) {
    points.push_back({double(i), 0, 0});
    points.push_back({double(i), 1, 0});
    // Even indexes lie on y = 0, odd ones on y = 1. For i = 1 this is {0, 2, 3, 1}, for i = 2 {2,
    // 4, 5, 3}: they share the edge 2-3.
    if (i > 0) faces.push_back({2 * i - 2, 2 * i, 2 * i + 1, 2 * i - 1});
  }
  if (backwards) std::reverse(faces.begin(), faces.end());
  return MakeBody(points, faces);
}
