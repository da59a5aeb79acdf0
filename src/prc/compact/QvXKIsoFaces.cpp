// The iso kinds.  The curves of the first two sides tell the surface: a circle is a line of the
// surface round its axis, and what stands on it leads along or through the surface.
#include "brep/QvLoop.h"
#include "prc/compact/QvXKFace.h"
#include "prc/compact/QvXKIsoSides.h"
#include "prc/compact/QvXKRecordReader.h"

namespace {

class QvXKIsoPlane : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  int DeserializeFront(QvXKRecordReader& reader) override {
    return QvXKReadNormal(reader, m_normal);
  }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    return QvXKSetPlane(face, face.Loops()[0]->CoEdges()[0]->Start()->Point3d(), m_normal);
  }

 private:
  QvgVector3d m_normal;
};

class QvXKIsoCone : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    QvXKIsoSides sides;
    QV_RETURN_IF_FAILED(sides.Take(face));
    return QvXKSetIsoCone(face, sides);
  }
};

class QvXKIsoCylinder : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    QvXKIsoSides sides;
    QV_RETURN_IF_FAILED(sides.Take(face));
    if (!sides.isCircle[0] && !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
    // Of two circles one stands for a straight line, and its chord lies nearer to it.
    int base = sides.isCircle[0] ? 0 : 1;
    if (sides.isCircle[0] && sides.isCircle[1]) base = Rise(sides, 0) >= Rise(sides, 1) ? 0 : 1;

    const QvCoEdge& ruling = *sides.coedge[1 - base];
    const QvgAxis2Placement& circle = sides.placement[base];
    QvgVector3d axis = ruling.End()->Point3d() - ruling.Start()->Point3d();
    if (QvFailed(axis.normalize())) axis = circle.GetZDirection();
    if (axis.dot(circle.GetZDirection()) < 0.0) axis = -axis;
    QvgAxis2Placement placement;
    QV_RETURN_IF_FAILED(
        placement.Init(circle.GetLocation(), circle.GetXDirection(), axis, /*fromZ=*/true));
    return QvXKSetCylinder(face, placement, sides.radius[base]);
  }

 private:
  // How far the arc rises above its chord.
  static double Rise(const QvXKIsoSides& sides, int i) {
    QvgVector3d start, end, middle;
    sides.curve[i]->GetEnds(start, end);
    sides.curve[i]->EvaluatePoint(sides.curve[i]->GetInterval().Mid(), QvgMath::TolEvalPt(), false,
                                  middle);
    return middle.Distance((start + end) / 2.0);
  }
};

class QvXKIsoSphere : public QvXKFace {
 public:
  bool IsIsoFace() const override { return true; }
  enum_QvStatus CreateQvFace(QvFace& face) override {
    QvXKIsoSides sides;
    QV_RETURN_IF_FAILED(sides.Take(face));
    if (!sides.isCircle[0] || !sides.isCircle[1]) return QvXKSetIsoPlane(face, sides);
    // The lines towards the poles are great circles.
    const int great = sides.radius[0] > sides.radius[1] ? 0 : 1;
    return QvXKSetSphere(face, sides.placement[great], sides.radius[great]);
  }
};

}  // namespace

std::unique_ptr<QvXKFace> QvXKMakeIsoFace(unsigned int id) {
  switch (id) {
    case kTypeXKIsoPlane:
      return std::make_unique<QvXKIsoPlane>();
    case kTypeXKIsoCylinder:
      return std::make_unique<QvXKIsoCylinder>();
    case kTypeXKIsoCone:
      return std::make_unique<QvXKIsoCone>();
    case kTypeXKIsoSphere:
      return std::make_unique<QvXKIsoSphere>();
    default:
      return nullptr;
  }
}
