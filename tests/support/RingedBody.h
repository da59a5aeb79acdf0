/*
 * Assembles a boundary model by hand from edges that close on themselves. The functions that add
 * edges return a number, which AddFace takes to build loops and to join the faces that share an
 * edge; Make then gathers the faces into a body. Edges must therefore come before the faces that
 * use them.
 */
#pragma once

#include <vector>

#include "brep/QvBrepData.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgPlane.h"
#include "tests/support/EvenSpline.h"

/// A solid whose edges are closed curves.  Each face names its loops: an edge, and whether the loop
/// runs along it, with the face to its left.
class RingedBody {
 public:
  struct Side {
    int edge;
    bool forward;
  };

  // One vertex at the start of the interval serves as both ends, so the curve has to be closed.
  int AddEdge(QvgCurve* curve) {
    QvgVector3d start;
    curve->EvaluatePoint(curve->GetInterval().Min(), 1e-9, false, start);
    const QvPtr<QvVertex> vertex = new QvUniqueVertex(start, 1e-6);
    m_edges.push_back(new QvEdge(vertex, vertex, curve, curve->GetInterval(), 0.0));
    m_coEdges.push_back(nullptr);
    return static_cast<int>(m_edges.size()) - 1;
  }
  /// An outline round a place of a surface, anticlockwise in its parameter plane.
  int AddOutline(const QvgSurface& surface, const QvgVector2d& middle, const QvgVector2d& size) {
    constexpr int kCount = 48;
    const QvgDomain domain = surface.GetDomain();
    std::vector<QvgVector3d> points;
    for (int i = 0; i <= kCount; ++i) {
      // The remainder makes the last point exactly the first one; the sine of a full turn would
      // miss it slightly.
      const double angle = 2.0 * QvgMath::Pi() * (i % kCount) / kCount;
      QvgVector2d uv = middle + QvgVector2d(size.x * std::cos(angle), size.y * std::sin(angle));
      for (int axis = 0; axis < 2; ++axis) {
        if (!surface.IsClosed(axis == 0)) continue;
        const QvgInterval range = domain.Range(axis);
        // Moves the value by whole periods into the range: with 0 to 360, -10 becomes 350.
        uv[axis] -= range.Length() * std::floor((uv[axis] - range.Min()) / range.Length());
      }
      QvgVector3d point;
      surface.EvaluatePoint(uv, point);
      points.push_back(point);
    }
    return AddEdge(EvenSpline(points, /*degree=*/1));
  }
  int AddCircle(const QvgVector3d& middle, double radius, double startAngle) {
    QvgAxis2Placement place;
    place.Init(middle, {std::cos(startAngle), std::sin(startAngle), 0}, {0, 0, 1}, /*fromZ=*/true);
    QvPtr<QvgCircle> circle;
    QvgCircle::CreateRad(place, radius, QvOut(circle));
    return AddEdge(circle);
  }

  void AddFace(const QvgSurface* surface, const std::vector<Side>& sides) {
    const QvPtr<QvFace> face = new QvFace(surface, -1, QvgDomain(), 0.0);
    for (const Side& side : sides) {
      const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
      const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
      // A reference, so that the first coedge is remembered in the list. Later faces on this edge
      // link theirs to it as neighbours and do not set the edge themselves.
      QvCoEdge*& first = m_coEdges[side.edge];
      if (first) {
        first->AddNeigh(coEdge);
      } else {
        coEdge->SetEdge(m_edges[side.edge]);
        first = coEdge;
      }
      coEdge->SetOrientationWithLoop(side.forward ? QvSense::kSame : QvSense::kOpposite);
      loop->AddCoEdge(coEdge);
      face->AddLoop(loop);
    }
    m_faces.push_back(face);
  }

  /// A level lid on a circle, which looks up or down.
  void AddLid(const QvgVector3d& middle, int edge, bool up) {
    // Turning the y axis round flips the plane's normal, and the circle is then run through
    // backwards to keep the face on its left.
    AddFace(new QvgPlane(middle, {1, 0, 0}, {0, up ? 1.0 : -1.0, 0}), {{edge, up}});
  }

  /// `first` is the face that is cut first.
  QvPtr<QvBrepData> Make(unsigned int first = 0) const {
    const QvPtr<QvShell> shell = new QvShell;
    for (unsigned int i = 0; i < m_faces.size(); ++i) {
      // With three faces, a `first` of 1 gives the order 1, 2, 0.
      shell->AddFace(m_faces[(first + i) % m_faces.size()], QvSense::kSame);
    }
    QvPtr<QvBrepData> body;
    QvBrepData::Create(nullptr, 0, QvOut(body));
    const QvPtr<QvConnex> connex = new QvConnex;
    connex->AddShell(shell);
    body->AddConnex(connex);
    return body;
  }

 private:
  std::vector<QvPtr<QvEdge>> m_edges;
  std::vector<QvCoEdge*> m_coEdges;
  std::vector<QvPtr<QvFace>> m_faces;
};
