#include "prc/compact/QvXKHermite.h"

#include <algorithm>
#include <vector>

#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "prc/compact/QvXKCurveKinds.h"
#include "prc/compact/XKGeomUtils.h"

// A record has 15 bits for the number of its points.
static constexpr std::size_t kMostPoints = 32767;
static constexpr unsigned int kWidthOfFullNumbers = 31;
static constexpr double kLargestTurn = 10.0 * M_PI / 180.0;

namespace {

struct Node {
  QvgVector3d point;
  QvgVector3d tangent;  // 1 long, or zero
};
using Nodes = std::vector<Node>;

enum class Outcome { kOk, kFailed, kTooLong };

// The cubic that the reader makes between two nodes.
class Piece {
 public:
  Piece(const Node& a, const Node& b) {
    const double handle = a.point.Distance(b.point) / 3.0;
    QvTStructArray<QvgVector3d> poles;
    poles.Add(a.point);
    poles.Add(a.point + handle * a.tangent);
    poles.Add(b.point - handle * b.tangent);
    poles.Add(b.point);
    QvTArray<double> knots;
    knots.Add(0.0);
    knots.Add(1.0);
    QvTArray<unsigned int> mults;
    mults.Add(4);
    mults.Add(4);
    const bool isPeriodic = false;
    QvgBSplineCurve::Create(poles, nullptr, knots, mults, /*degree=*/3, /*dimension=*/3,
                            &isPeriodic, QvOut(m_curve));
  }

  // Whether the piece passes within `tol` of a point, near s.  With `direction` it has to run that
  // way there, too.  A search that does not arrive is no.
  bool Passes(const QvgVector3d& point, double s, double tol, const QvgVector3d* direction) const {
    bool isFound = false;
    QvgVector3d out[2];
    if (!m_curve ||
        QvFailed(QvgLocalPointSolve(*m_curve, point, s, tol / 100, isFound, s, /*extend=*/false,
                                    /*overSeam=*/false)) ||
        !isFound || QvFailed(m_curve->Evaluate(s, 1, tol / 100, /*onExtension=*/false, out))) {
      return false;
    }
    double angle = 0.0;
    if (direction) out[1].Angle(*direction, angle);
    return out[0].SquareDistance(point) <= tol * tol && angle <= kLargestTurn;
  }

 private:
  QvPtr<QvgBSplineCurve> m_curve;
};

// Halves a curve into pieces that lie within `tol` of it.
class Halving {
 public:
  Halving(const QvgCurve& curve, double tol, double precision, bool isWinding, Nodes& nodes)
      : m_curve(curve),
        m_tol(tol),
        m_precision(precision),
        m_isWinding(isWinding),
        m_nodes(nodes) {}

  // Adds the nodes behind `a` up to `b`.
  Outcome Add(double ta, const Node& a, double tb, const Node& b) {
    if (m_nodes.size() >= kMostPoints) return Outcome::kTooLong;
    const double middle = (ta + tb) / 2.0;
    Node halfWay;
    bool isNear = tb - ta < QvgMath::ZeroTol();
    if (!isNear) {
      // One place alone says too little: a whole wave crosses its chord in the middle.
      const std::vector<double> quarters = {(ta + middle) / 2.0, middle, (middle + tb) / 2.0};
      if (!Evaluate(middle, halfWay) || !IsNear(ta, a, tb, b, quarters, isNear) ||
          (isNear && !IsNear(ta, a, tb, b,
                             XKGeomUtils::FindPlacesOfPieces(m_curve, {ta, tb}), isNear))) {
        return Outcome::kFailed;
      }
    }
    if (isNear) {
      m_nodes.push_back(b);
      return Outcome::kOk;
    }
    const Outcome first = Add(ta, a, middle, halfWay);
    return first == Outcome::kOk ? Add(middle, halfWay, tb, b) : first;
  }

  bool Evaluate(double t, Node& node) const {
    QvgVector3d out[2];
    if (QvFailed(m_curve.Evaluate(t, 1, m_precision, /*onExtension=*/false, out))) return false;
    node.point = out[0];
    node.tangent = out[1];
    node.tangent.normalize();
    return std::isfinite(node.point.lengthSqr());
  }

 private:
  // Whether the piece between two nodes follows the curve at all these places, or the curve stays
  // at its ends: at a cusp the directions never fit, however short the piece.  False when one can't
  // be evaluated.
  bool IsNear(double ta, const Node& a, double tb, const Node& b, const std::vector<double>& places,
              bool& isNear) const {
    const Piece piece(a, b);
    bool follows = true, stays = true;
    for (const double t : places) {
      Node node;
      if (!Evaluate(t, node)) return false;
      const QvgVector3d* const direction = m_isWinding ? &node.tangent : nullptr;
      follows = follows && piece.Passes(node.point, (t - ta) / (tb - ta), m_tol, direction);
      stays = stays && std::min(node.point.Distance(a.point), node.point.Distance(b.point)) < m_tol;
      if (!follows && !stays) break;
    }
    isNear = follows || stays;
    return true;
  }

  const QvgCurve& m_curve;
  double m_tol;
  double m_precision;
  bool m_isWinding;
  Nodes& m_nodes;
};

}  // namespace

// A curve that comes back to the same places has to be followed in its direction, too.
static bool stIsWindingCurve(const QvgCurve& curve) {
  if (curve.IsKindOf(kTypeGeomHelix) || curve.IsKindOf(kTypeGeomSatCrvOnSurf)) return true;
  const auto* const spline = QvCast<QvgBSplineCurve>(&curve);
  QvTStructArray<QvgVector3d> poles;
  if (!spline || QvFailed(spline->GetCtrlPt(poles))) return false;
  double turn = 0.0;
  QvgVector3d last;
  for (unsigned int i = 1; i < poles.GetSize(); ++i) {
    const QvgVector3d leg = poles[i] - poles[i - 1];
    double angle = 0.0;
    if (QvFailed(leg.Angle(leg, angle))) continue;  // without length
    last.Angle(leg, angle);
    turn += angle;
    last = leg;
  }
  return turn > QvgMath::Pi2();
}

// An end may be a cusp, where the curve has no speed.  A little further on it has a direction.
static bool stGetEnd(const Halving& halving, const QvgInterval& range, bool isLast, double tol,
                     Node& node) {
  const double step = range.Length() / 1000.0 * (isLast ? -1.0 : 1.0);
  const double t = isLast ? range.Max() : range.Min();
  if (!halving.Evaluate(t, node)) return false;
  for (const double move : {step, 1.1 * step}) {
    if (node.tangent.lengthSqr() > 0.0) return true;
    Node next;
    if (!halving.Evaluate(t + move, next) || next.point.Distance(node.point) > tol) return false;
    node.tangent = next.tangent;
    if (node.tangent.lengthSqr() == 0.0 && move != step) {
      node.tangent = isLast ? node.point - next.point : next.point - node.point;
      node.tangent.normalize();
    }
  }
  return true;
}

// Its places are slow to find: those that suffice to draw it need only a look in between.
static Outcome stHalveIntersection(const QvgIntersectionCurve& curve, double tol, Halving& halving,
                                   Nodes& nodes) {
  QvTArray<double> params;
  QvTStructArray<QvgVector3d> points, derivatives;
  if (QvFailed(curve.FastApprox(curve.GetInterval(), tol, /*quick=*/false, params, points,
                                derivatives)) ||
      params.GetSize() < 2) {
    return Outcome::kFailed;
  }
  Outcome outcome = Outcome::kOk;
  for (unsigned int i = 0; i < params.GetSize() && outcome == Outcome::kOk; ++i) {
    Node node{points[i], derivatives[i]};
    node.tangent.normalize();
    if (i == 0) nodes.push_back(node);
    else outcome = halving.Add(params[i - 1], Node(nodes.back()), params[i], node);
  }
  return outcome;
}

static Outcome stMakeHermiteData(const QvgCurve& curve, double tol, double precision,
                                 Nodes& nodes) {
  const QvgInterval range = curve.GetInterval();
  Halving halving(curve, tol, precision, stIsWindingCurve(curve), nodes);
  if (const auto* const intersection = QvCast<QvgIntersectionCurve>(&curve)) {
    return stHalveIntersection(*intersection, tol, halving, nodes);
  }
  Node first, last;
  if (!stGetEnd(halving, range, /*isLast=*/false, tol, first) ||
      !stGetEnd(halving, range, /*isLast=*/true, tol, last)) {
    return Outcome::kFailed;
  }
  nodes.push_back(first);
  if (first.point.Distance(last.point) >= tol) {
    return halving.Add(range.Min(), first, range.Max(), last);
  }
  Node middle;
  if (!halving.Evaluate(range.Mid(), middle)) return Outcome::kFailed;
  const Outcome half = halving.Add(range.Min(), first, range.Mid(), middle);
  return half == Outcome::kOk ? halving.Add(range.Mid(), middle, range.Max(), last) : half;
}

// A spline that once was read from such a record still has its nodes.
static bool stTakeNodes(const QvgCurve& curve, double tol, Nodes& nodes) {
  const auto* const spline = QvCast<QvgBSplineCurve>(&curve);
  QvTStructArray<QvgVector3d> poles;
  QvTArray<unsigned int> mults;
  if (!spline || spline->IsRational() || spline->GetDegree() != 3 ||
      QvFailed(spline->GetCtrlPt(poles)) || QvFailed(spline->GetMult(mults))) {
    return false;
  }
  if (std::any_of(mults.begin() + 1, mults.end() - 1, [](unsigned int m) { return m != 3; })) {
    return false;
  }
  for (unsigned int i = 0; i < poles.GetSize(); i += 3) {
    const bool isLast = i + 1 == poles.GetSize();
    Node node{poles[i], isLast ? poles[i] - poles[i - 1] : poles[i + 1] - poles[i]};
    node.tangent.normalize();
    nodes.push_back(node);
  }
  // Only directions are stored: the handles have to be as long as the reader makes them.
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    const Node &a = nodes[i - 1], &b = nodes[i];
    const double handle = a.point.Distance(b.point) / 3.0;
    if ((a.point + handle * a.tangent).Distance(poles[3 * i - 2]) > tol ||
        (b.point - handle * b.tangent).Distance(poles[3 * i - 1]) > tol) {
      return false;
    }
  }
  return nodes.size() <= kMostPoints;
}

// Chords, for a curve that nothing else follows.
static void stTakeChords(const QvgCurve& curve, const QvXKPacking& packing, Nodes& nodes) {
  static constexpr int kChords = 100;
  for (int i = 0; i <= kChords; ++i) {
    QvgVector3d point;
    const double t = curve.GetInterval().ParameterAt(i / static_cast<double>(kChords));
    if (QvFailed(curve.EvaluatePoint(t, packing.XKEvaluateTolForCompactData() / 2,
                                     /*onExtension=*/false, point)) ||
        !std::isfinite(point.lengthSqr())) {
      continue;
    }
    if (nodes.empty() || point.Distance(nodes.back().point) > packing.XKTolForCompactData()) {
      nodes.push_back({point, {}});
    }
  }
}

static Outcome stChooseNodes(const QvXKPacking& packing, const QvgCurve& curve, Nodes& nodes) {
  const double tol = packing.XKTolForCompactData() / 2;
  if (packing.FromPrc() && stTakeNodes(curve, tol, nodes)) return Outcome::kOk;
  for (const double factor : {1.0, 10.0, 100.0, 1000.0}) {
    nodes.clear();
    const Outcome outcome =
        stMakeHermiteData(curve, tol * factor, tol * factor / 100, nodes);
    if (outcome != Outcome::kFailed) return outcome;
  }
  nodes.clear();
  stTakeChords(curve, packing, nodes);
  return nodes.size() < 2 ? Outcome::kFailed : Outcome::kOk;
}

// The bits of each coordinate, its sign included.
static unsigned int stWidthOf(const QvTStructArray<QvgVector3d>& vectors, double step) {
  double largest = 0.0;
  for (const QvgVector3d& v : vectors) {
    largest = std::max({largest, std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)});
  }
  const double steps = std::floor(largest / step + 1.0);
  unsigned int width = 2;
  while (width < kWidthOfFullNumbers && std::ldexp(1.0, width - 2) < steps) ++width;
  return width;
}

int QvXKCreateHermiteCurve(const QvXKPacking& packing, const QvgCurve& curve,
                           const QvgVector3d& start, const QvgVector3d& end,
                           std::unique_ptr<QvXKCurve>& stored) {
  Nodes nodes;
  if (stChooseNodes(packing, curve, nodes) != Outcome::kOk) return 0;
  nodes.front().point = start;
  nodes.back().point = end;

  // Each step begins where the reader will be.
  const double step = packing.XKTolForCompactData() / 2;
  QvTStructArray<QvgVector3d> steps, tangents;
  for (std::size_t i = 1; i + 1 < nodes.size(); ++i) {
    steps.Add(GetCompactPt(nodes[i].point - nodes[i - 1].point, step));
    nodes[i].point = nodes[i - 1].point + steps[i - 1];
  }
  // A direction as long as a handle loses as little on the grid as a point.
  double before = 0.0;
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    const double after =
        i + 1 < nodes.size() ? nodes[i].point.Distance(nodes[i + 1].point) : 0.0;
    tangents.Add(GetCompactPt(std::max(before, after) / 3.0 * nodes[i].tangent, step));
    before = after;
  }
  stored = std::make_unique<QvXKBSplineHermiteCurve>(
      start, end, steps, tangents, stWidthOf(steps, step), stWidthOf(tangents, step),
      packing.XKVertexSerialTol());
  return 1;
}
