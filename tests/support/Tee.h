#pragma once

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/blends/QvgBBoundary.h"
#include "geometry/blends/QvgBlendXt.h"
#include "tests/support/Intersections.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/RingedBody.h"

/// A pipe that stands on another one, with a fillet between them.  Its edges have no parameter
/// curves, and the path of its ball is known at `chartPoints` places: a closed curve about z.
/// `isKnown` tells that the faces are those that the fillet's edges know, and not copies, and
/// `isBackwards` that the path runs clockwise.
///
///     const MeshedBody mesh(*Tee(61).body.Make(), MeshSettings(0.03));
///     EXPECT_EQ("", MeshFault(Tee::Truth(), mesh.triangles, 0.03));
struct Tee {
  static constexpr double kBall = 2, kStanding = 5, kLying = 10, kLength = 25;

  explicit Tee(int chartPoints, bool isKnown = true, bool isBackwards = false) {
    const QvgVector3d x(1, 0, 0), z(0, 0, 1);
    lying = Pipe(x, kLying);
    standing = Pipe(z, kStanding);
    std::vector<QvgVector3d> centres;
    const double around = kStanding + kBall, above = kLying + kBall;
    for (int i = 0; i < chartPoints; ++i) {
      const double angle = 2 * QvgMath::Pi() * i / (chartPoints - 1);
      const double y = i + 1 == chartPoints ? 0 : around * std::sin(angle);
      centres.push_back({i + 1 == chartPoints ? around : around * std::cos(angle), y,
                         std::sqrt(above * above - y * y)});
    }
    const QvPtr<QvgCurve> way = IntersectionThrough(Pipe(z, around), Pipe(x, above), centres);
    if (isBackwards) way->Reverse();
    path = way;
    // Seen along the path, the fillet's normal points out of the material.
    const QvCstPtr<QvgSurface>&right = isBackwards ? standing : lying,
                              &left = isBackwards ? lying : standing;
    QvPtr<QvgBlendXt> made;
    QvgBlendXt::Create(right, left, path, kBall, kBall, QvOut(made));
    fillet = QvCstPtr<QvgBlendXt>(made);

    int edges[2], ends[2];
    for (int side = 0; side < 2; ++side) {
      QvPtr<QvgBBoundary> edge;
      QvgBBoundary::Create(fillet, isBackwards ? 1 - side : side, QvOut(edge));
      edges[side] = body.AddEdge(edge);
      const double at = side == 0 ? -kLength : kLength;
      QvPtr<QvgCircle> circle;
      QvgCircle::CreateRad({{at, 0, 0}, x, z}, kLying, QvOut(circle));
      ends[side] = body.AddEdge(circle);
      body.AddFace(new QvgPlane({at, 0, 0}, {0, 1, 0}, {0, 0, side == 0 ? -1.0 : 1.0}),
                   {{ends[side], side == 1}});
    }
    const int top = body.AddCircle({0, 0, kLength}, kStanding, 0);
    body.AddLid({0, 0, kLength}, top, /*up=*/true);
    const auto face = [isKnown](const QvgSurface& surface) {
      QvPtr<QvgSurface> copy;
      surface.Copy(QvOut(copy));
      return isKnown ? QvCstPtr<QvgSurface>(&surface) : QvCstPtr<QvgSurface>(copy);
    };
    body.AddFace(face(*lying), {{ends[0], true}, {ends[1], false}, {edges[0], isBackwards}});
    body.AddFace(face(*standing), {{edges[1], !isBackwards}, {top, false}});
    body.AddFace(face(*fillet), {{edges[0], !isBackwards}, {edges[1], isBackwards}});
  }
  static constexpr int kFillet = 5;  // its face

  static QvCstPtr<QvgSurface> Pipe(const QvgVector3d& along, double radius) {
    QvPtr<QvgCylinder> made;
    QvgCylinder::CreateRad({{}, along, {0, 1, 0}}, radius, QvOut(made));
    return QvPtr<QvgSurface>(made);
  }

  static BodyTruth Truth() {
    BodyTruth truth;
    truth.kind = "solid";
    truth.area = 4245.891623;
    truth.curvedArea = 3539.033276;
    truth.volume = 16927.14795;
    truth.centre = {0, 0, 1.241663187};
    return truth;
  }

  QvCstPtr<QvgSurface> lying, standing;
  QvCstPtr<QvgCurve> path;
  QvCstPtr<QvgBlendXt> fillet;
  RingedBody body;
};
