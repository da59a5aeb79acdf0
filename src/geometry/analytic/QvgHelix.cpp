/*
 * Computes helices of two kinds in a frame whose Z is the axis, then carries the result into
 * space. With constant pitch, radius and height are linear in s, so derivatives have a formula and
 * boxes need few points; with variable pitch three functions give radius, height and angle, and
 * both come from samples. Initialize builds the frame and must run before anything is evaluated.
 */
#include "geometry/analytic/QvgHelix.h"

#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgGeom.h"

static QvgParam1d stEndless() {
  return QvgParam1d({-QvgMath::Infinite(), QvgMath::Infinite()}, 1.0, 0.0);
}

QvgHelix::QvgHelix(bool orientation, const QvgVector3d& start, const QvgVector3d& axisPoint,
                   const QvgVector3d& axisDirection, double pitch, double growth)
    : m_orientation(orientation), m_first(start), m_second(axisPoint), m_third(axisDirection),
      m_pitch(pitch), m_growth(growth) {
  SetParam(stEndless());
}

QvgHelix::QvgHelix(bool orientation, const QvgVector3d& origin, const QvgVector3d& zDirection,
                   const QvgVector3d& xDirection, QvgMathFunction1d* radius,
                   QvgMathFunction1d* height, QvgMathFunction1d* angle, const double numbers[4])
    : m_isVariable(true), m_orientation(orientation), m_first(origin), m_second(zDirection),
      m_third(xDirection), m_radius(radius), m_height(height), m_angle(angle) {
  std::copy(numbers, numbers + 4, m_numbers);
  SetParam(stEndless());
}

// Hands out what `make` makes, ready for use.
template <class Make>
static enum_QvStatus stCreate(Make make, QvgHelix*& out) {
  // Held by a pointer until the frame stands, so a failure frees the helix and leaves `out` as it
  // was.
  QvPtr<QvgHelix> helix;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { helix = make(); }));
  QV_RETURN_IF_FAILED(helix->Initialize());
  out = helix.Release();
  return kStatusOk;
}

enum_QvStatus QvgHelix::CreateCstPitch(bool orientation, const QvgVector3d& start,
                                       const QvgVector3d& axisPoint,
                                       const QvgVector3d& axisDirection, double pitch,
                                       double growth, QvgHelix*& out) {
  return stCreate(
      [&] {
        // A pitch of 10 per turn becomes about 1.59 per radian, and s = 2 pi then gives the height
        // 10 again.
        return new QvgHelix(orientation, start, axisPoint, axisDirection, pitch / QvgMath::Pi2(),
                            growth / QvgMath::Pi2());
      },
      out);
}

enum_QvStatus QvgHelix::CreateVarPitch(bool orientation, const QvgVector3d& origin,
                                       const QvgVector3d& zDirection,
                                       const QvgVector3d& xDirection, QvgMathFunction1d* radius,
                                       QvgMathFunction1d* height, QvgMathFunction1d* angle,
                                       const double numbers[4], QvgHelix*& out) {
  return stCreate(
      [&] {
        return new QvgHelix(orientation, origin, zDirection, xDirection, radius, height, angle,
                            numbers);
      },
      out);
}

enum_QvStatus QvgHelix::Initialize() {
  // Init wants X before Z, but they are stored the other way round.
  if (m_isVariable) return QvReported(m_frame.Init(m_first, m_third, m_second, /*fromZ=*/true));
  double t = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LinePoint(m_second, m_third, m_first, t));
  const QvgVector3d foot = m_second + t * m_third;
  m_startRadius = m_first.Distance(foot);
  // X points from the foot on the axis to the start, so s = 0 gives (radius, 0, 0), which is the
  // start point itself.
  return QvReported(m_frame.Init(foot, m_first - foot, m_third, /*fromZ=*/true));
}

enum_QvStatus QvgHelix::CstPitchGetData(bool& orientation, QvgVector3d& start,
                                        QvgVector3d& axisPoint, QvgVector3d& axisDirection,
                                        double& pitch, double& growth) const {
  // For the other kind the same fields mean something else, so they are not handed out.
  if (m_isVariable) return QvReported(kStatusSevere);
  orientation = m_orientation;
  start = m_first;
  axisPoint = m_second;
  axisDirection = m_third;
  pitch = m_pitch;
  growth = m_growth;
  return kStatusOk;
}

enum_QvStatus QvgHelix::LocalPoint(double s, QvgVector3d& point) const {
  // These are the values for constant pitch; the functions replace all three below.
  double radius = m_startRadius + m_growth * s, height = m_pitch * s;
  double angle = m_orientation ? -s : s;
  if (m_isVariable) {
    if (!m_radius || !m_height || !m_angle) return QvReported(kStatusNullPointer);
    QV_RETURN_IF_FAILED(m_radius->Evaluate(s, radius));
    QV_RETURN_IF_FAILED(m_angle->Evaluate(s, angle));
    QV_RETURN_IF_FAILED(m_height->Evaluate(s, height));
    // The flag works the other way round than above: here true leaves the angle as the function
    // gives it.
    if (!m_orientation) angle = -angle;
  }
  point.set(radius * std::cos(angle), radius * std::sin(angle), height);
  return kStatusOk;
}

enum_QvStatus QvgHelix::AnalyticEvaluatePoint(double s, double, bool, QvgVector3d& point) const {
  QvgVector3d local;
  QV_RETURN_IF_FAILED(LocalPoint(s, local));
  return m_frame.TransformPoint(local, point);
}

enum_QvStatus QvgHelix::AnalyticEvaluate(double s, unsigned int order, bool, double, bool,
                                         QvgVector3d* out) const {
  QvgVector3d local;
  QV_RETURN_IF_FAILED(LocalPoint(s, local));
  m_frame.TransformPoint(local, out[0]);
  if (!m_isVariable) {
    // The n-th derivative of r(s) cos s, with a radius r that grows by g, is
    // r cos(s + n pi/2) + n g cos(s + (n - 1) pi/2).
    const double radius = m_startRadius + m_growth * s, sense = m_orientation ? -1.0 : 1.0;
    // A quarter turn back makes cos(turn) into sin(turn) and sin(turn) into -cos(turn), hence the
    // growth terms. For n = 1 at s = 0 this gives (growth, sense * radius, pitch). Height is
    // linear, so it drops out from the second derivative on.
    for (unsigned int n = 1; n <= order; ++n) {
      const double turn = s + n * QvgMath::Pi_2(), growth = n * m_growth;
      local.set(radius * std::cos(turn) + growth * std::sin(turn),
                sense * (radius * std::sin(turn) - growth * std::cos(turn)), n == 1 ? m_pitch : 0);
      m_frame.TransformVector(local, out[n]);
    }
    return kStatusOk;
  }

  // Differences, taken near the axis: far from the origin of space rounding would swallow them.
  constexpr double kStep = 1e-6;
  QvgVector3d next, first;
  if (order > 0) {
    QV_RETURN_IF_FAILED(LocalPoint(s + kStep, next));
    first = (next - local) / kStep;
    m_frame.TransformVector(first, out[1]);
  }
  if (order > 1) {
    QvgVector3d last;
    // A second difference divides by 1e-12 in all. At 1000 from the origin a rounding of 1e-13
    // would thus become 0.1.
    QV_RETURN_IF_FAILED(LocalPoint(s + 2 * kStep, last));
    m_frame.TransformVector(((last - next) / kStep - first) / kStep, out[2]);
  }
  return kStatusOk;
}

enum_QvStatus QvgHelix::AnalyticBoundingBox(const QvgInterval& interval,
                                            QvgOrientedBox& box) const {
  box.Destroy();
  QvgVector3d point;
  if (m_isVariable) {
    // Dividing by 19 puts the first and last of the 20 points on the ends.
    for (int i = 0; i < 20; ++i) {
      QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(interval.ParameterAt(i / 19.0), 0, true, point));
      box.Set(point);
    }
    return kStatusOk;
  }

  // First in the frame of the helix.
  QvgOrientedBox local;
  const double start = interval.Min(), end = interval.Max(), length = interval.Length();
  // On a cone the radius turns negative beyond the tip, where only its size counts.
  const auto radiusAt = [&](double s) { return std::fabs(m_startRadius + m_growth * s); };
  if (length >= QvgMath::Pi2()) {
    // The size of a linear function is greatest at an end, so no place between can reach farther
    // than r.
    const double r = std::max(radiusAt(start), radiusAt(end));
    local.Set({-r, -r, m_pitch * start});
    local.Set({r, r, m_pitch * end});
  } else {
    // The angle may be -s, but negating a multiple of a quarter turn gives another one, so the
    // same s serve both senses.
    for (const double s : QvgExtremeAngles(interval)) {
      LocalPoint(s, point);
      local.Set(point);
    }
    // On a cone the outermost points lie beside the quarters, by less than what the radius grows.
    QvgInterval x, y, z;
    local.Intervals(x, y, z);
    // No radius on the arc differs by more than this from one at a sampled angle. Z needs no
    // margin, because a linear height has its limits at the ends.
    const double more = std::fabs(m_growth) * length;
    local.SetIntervals(x.Enlarge(more), y.Enlarge(more), z);
  }

  // The result keeps the axes of the helix, so moving the eight corners into space does not make
  // it any larger. The axes must be set before the first corner goes in.
  QV_RETURN_IF_FAILED(box.SetAxis(m_frame.GetXDirection(), m_frame.GetYDirection(),
                                  m_frame.GetZDirection()));
  QvgVector3d corners[8];
  QV_RETURN_IF_FAILED(local.GetCorners(corners));
  for (const QvgVector3d& corner : corners) {
    m_frame.TransformPoint(corner, point);
    box.Set(point);
  }
  return kStatusOk;
}
