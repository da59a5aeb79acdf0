// Finds the cylinder, cone or torus on which points lie.  No formula gives these, so that each
// search starts from a guess and improves all numbers of the shape at once, by the method of
// Levenberg and Marquardt.
#include <array>
#include <cfloat>
#include <vector>

#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgRegressionTools.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgMatrix.h"
#include "geometry/shape/QvgProjectedPoint.h"

namespace {

using Points = QvTStructArray<QvgVector3d>;

/// What describes a shape: its centre, its axis, and one or two numbers of its own.
struct Numbers : std::array<double, 8> {
  Numbers() : array{} {}
  Numbers(const QvgVector3d& centre, const QvgVector3d& axis, double first, double second = 0.0)
      : array{centre.x, centre.y, centre.z, axis.x, axis.y, axis.z, first, second} {}

  QvgVector3d Centre() const { return {at(0), at(1), at(2)}; }
  QvgVector3d Axis() const { return {at(3), at(4), at(5)}; }
  void Set(int first, const QvgVector3d& v) { std::copy_n(&v.x, 3, begin() + first); }
};

/// A point as seen from the centre, and how that changes when centre and axis do.
struct Sight {
  Sight(const QvgVector3d& point, const QvgVector3d& centre, const QvgVector3d& unitAxis)
      : axis(unitAxis) {
    const QvgVector3d way = point - centre;
    height = way.dot(axis);
    across = way - height * axis;
    distance = across.length();
    // On the axis no direction leads away from it.
    if (distance > 0.0) inwards = -across / distance;
  }

  QvgVector3d axis;
  double height = 0.0;  // along the axis; below 0 behind the centre
  QvgVector3d across;
  double distance = 0.0;  // from the axis
  QvgVector3d inwards;
};

/// How far a point lies outside the shape.  `row`, if given, receives the derivatives.
using Residual = double (*)(const Sight& sight, const Numbers& numbers, Numbers* row);

struct Shape {
  unsigned int size;     // how many numbers it has
  unsigned int lengths;  // how many of its own are lengths; an angle comes behind them
  std::vector<Numbers> (*startValues)(const Points& points);
  void (*normalize)(Numbers& numbers);
  Residual residual;
};

struct Fit {
  Numbers numbers;
  double largest = 0.0;
  double sumOfSquares = DBL_MAX;
};

// ---- The search --------------------------------------------------------------------------------

template <class Take>
void stMeasure(const Points& points, Fit& fit, Take take) {
  QvgVector3d axis = fit.numbers.Axis();
  axis.normalize();
  fit.largest = fit.sumOfSquares = 0.0;
  for (const QvgVector3d& point : points) {
    const double residual = take(Sight(point, fit.numbers.Centre(), axis));
    fit.largest = std::max(fit.largest, residual);
    fit.sumOfSquares += residual * residual;
  }
}

/// The system whose solution is the step to the best shape, were all residuals linear.
struct NormalSystem {
  double matrix[8][8] = {};
  double right[8] = {};
};

NormalSystem stLinearise(const Shape& shape, const Points& points, Fit& fit) {
  NormalSystem system;
  stMeasure(points, fit, [&](const Sight& sight) {
    Numbers row;
    const double residual = shape.residual(sight, fit.numbers, &row);
    for (unsigned int i = 0; i < shape.size; ++i) {
      system.right[i] -= row[i] * residual;
      for (unsigned int j = 0; j < shape.size; ++j) system.matrix[i][j] += row[i] * row[j];
    }
    return residual;
  });
  return system;
}

// False when the system has no solution.
bool stStep(const NormalSystem& system, unsigned int size, double damping, double share,
            Numbers& numbers) {
  const int last = static_cast<int>(size) - 1;
  QvgMatrix matrix(0, last, 0, last);
  QvgVector right(0, last), step(0, last);
  for (int i = 0; i <= last; ++i) {
    double largest = 0.0;
    for (int j = 0; j <= last; ++j) {
      matrix(i, j) = system.matrix[i][j] * (i == j ? 1.0 + damping : 1.0);
      largest = std::max(largest, std::fabs(matrix(i, j)));
    }
    right(i) = share * system.right[i];
    if (largest >= QvgMath::ZeroTolSq()) continue;
    // Nothing depends on this number, which stays.
    for (int j = 0; j <= last; ++j) matrix(i, j) = i == j;
    right(i) = 0.0;
  }
  if (QvFailed(matrix.Gauss_Solve(right, step))) return false;
  for (int i = 0; i <= last; ++i) numbers[i] += step(i);
  return true;
}

// A step that makes things worse is tried again, shorter and more damped.  A system without
// solution ends the search with what it has: on a sphere, any axis is as good as another.
void stDescend(const Shape& shape, const Points& points, int limit, Fit& fit) {
  double damping = 1e-4;
  int attempts = 0, unchanged = 0;
  bool isDone = false;
  while (!isDone) {
    shape.normalize(fit.numbers);
    const NormalSystem system = stLinearise(shape, points, fit);
    if (QvgMath::IsZero(fit.sumOfSquares)) return;
    bool isBetter = false;
    for (double share = 1.0; !isBetter && !isDone; share *= 0.5) {
      Fit trial = fit;
      if (!stStep(system, shape.size, damping, share, trial.numbers)) return;
      stMeasure(points, trial, [&](const Sight& sight) {
        return shape.residual(sight, trial.numbers, nullptr);
      });
      unchanged = QvgMath::IsEqual(trial.sumOfSquares, fit.sumOfSquares) ? unchanged + 1 : 0;
      isDone = ++attempts > limit || unchanged == 4;
      isBetter = trial.sumOfSquares <= fit.sumOfSquares;
      damping *= isBetter ? 0.1 : 10.0;
      if (isBetter) fit = trial;
    }
  }
}

// After two steps a start may still look better than the one that leads to the shape; after ten,
// none of 2,000 cones of half a turn and more was missed.
constexpr int kStartSteps = 10;

// A sum of squares below 1e-12 ends the search, which says little of a part given in metres.  So
// points that lie closer together than this are enlarged.
constexpr double kLeastSize = 1000.0;

// The points are seen from their centre: far from the origin, rounding would hide small steps.
enum_QvStatus stRegressionWithLevenbergMarquardt(const Shape& shape, const Points& points,
                                                 Fit& best) {
  if (points.GetSize() < shape.size) return kStatusInvalidInput;
  QvgVector3d middle;
  for (const QvgVector3d& point : points) middle += point / points.GetSize();
  double size = 0.0;
  for (const QvgVector3d& point : points) size = std::max(size, point.Distance(middle));
  const double factor = size > 0.0 ? std::max(1.0, kLeastSize / size) : 1.0;
  Points local = points;
  for (QvgVector3d& point : local) point = factor * (point - middle);

  for (const Numbers& start : shape.startValues(local)) {
    Fit fit;
    fit.numbers = start;
    stDescend(shape, local, kStartSteps, fit);
    if (fit.sumOfSquares < best.sumOfSquares) best = fit;
    if (QvgMath::IsZero(best.sumOfSquares)) break;
  }
  if (best.sumOfSquares == DBL_MAX) return QvReported(kStatusSevere);
  stDescend(shape, local, /*limit=*/50, best);
  shape.normalize(best.numbers);
  best.numbers.Set(0, best.numbers.Centre() / factor + middle);
  for (unsigned int i = 0; i < shape.lengths; ++i) best.numbers[6 + i] /= factor;
  best.largest /= factor;
  return kStatusOk;
}

// ---- The shapes --------------------------------------------------------------------------------

void stNormalizeAxis(Numbers& numbers) {
  QvgVector3d axis = numbers.Axis();
  axis.normalize();
  numbers.Set(3, axis);
}

// The place of the centre along the axis is free: it moves next to the middle of the points.
// Answers how far.
double stMoveCentre(Numbers& numbers) {
  stNormalizeAxis(numbers);
  const double way = -numbers.Centre().dot(numbers.Axis());
  numbers.Set(0, numbers.Centre() + way * numbers.Axis());
  return way;
}

// Axes to start from: the seven given by their parts along the frame that `z` fixes.
using Axes = int[7][3];
std::vector<QvgVector3d> stCandidates(const QvgVector3d& z, const Axes& axes) {
  std::vector<QvgVector3d> candidates;
  QvgAxis2Placement frame;
  if (QvFailed(frame.InitFromZDirection({}, z))) return candidates;
  for (const auto& parts : axes) {
    QvgVector3d axis;
    frame.TransformVector(QvgVector3d(parts[0], parts[1], parts[2]), axis);
    axis.normalize();
    candidates.push_back(axis);
  }
  return candidates;
}
constexpr Axes kHalfWay = {{1, 1, 1}, {0, 1, 1}, {1, 0, 1}, {1, 1, 0},
                           {0, 0, 1}, {0, 1, 0}, {1, 0, 0}};
constexpr Axes kDiagonals = {{1, -1, -1}, {1, -1, 1}, {1, 1, -1}, {1, 1, 1},
                             {0, 0, 1},   {0, 1, 0},  {1, 0, 0}};

// Along `axis` the points are seen in a plane, and their circle there replaces centre, axis and
// radius; where there is none, these stay.
Points stFindCircleAlong(const Points& points, QvgVector3d& centre, QvgVector3d& axis,
                         double& radius) {
  Points flat = points;
  for (QvgVector3d& point : flat) point -= (point - centre).dot(axis) * axis;
  QvgRegressionTools::CircularRegression(flat, centre, axis, radius);
  return flat;
}

void stCylinderNormalize(Numbers& numbers) { stMoveCentre(numbers); }

std::vector<Numbers> stCylinderStartValues(const Points& points) {
  std::vector<Numbers> starts;
  QvgVector3d centre, direction;
  double radius = 0.0;
  QvgRegressionTools::LinearRegression(points, centre, direction);
  for (QvgVector3d axis : stCandidates(direction, kHalfWay)) {
    stFindCircleAlong(points, centre, axis, radius);
    starts.emplace_back(centre, axis, radius);
    stCylinderNormalize(starts.back());
  }
  return starts;
}

double stCylinderResidual(const Sight& p, const Numbers& numbers, Numbers* row) {
  if (row) *row = Numbers(p.inwards, p.height * p.inwards, -1.0);
  return p.distance - numbers[6];
}

// The residual is  d cos(a) + h sin(a) - offset.  It stays the same, but for its sign, when
//   - a and the axis change their signs,
//   - a becomes pi - a, and axis and offset change theirs,
//   - the centre moves by t along the axis, and the offset by -t sin(a).
// So a comes to lie in [0, pi / 2], and the centre where the cone has a radius.
void stConeNormalize(Numbers& numbers) {
  double &offset = numbers[6], &angle = numbers[7];
  angle = std::remainder(angle, QvgMath::Pi2());
  bool isTurned = angle < 0.0;
  angle = std::fabs(angle);
  if (angle > QvgMath::Pi_2()) {
    angle = QvgMath::Pi() - angle;
    offset = -offset;
    isTurned = !isTurned;
  }
  if (isTurned) numbers.Set(3, -numbers.Axis());
  offset -= stMoveCentre(numbers) * std::sin(angle);
}

// A line from the point that is farthest back to the one farthest in front, as seen along the axis,
// turns about it.
std::vector<Numbers> stConeStartValues(const Points& points) {
  std::vector<Numbers> starts;
  QvgVector3d centre, direction;
  QvgRegressionTools::LinearRegression(points, centre, direction);
  for (const QvgVector3d& axis : stCandidates(direction, kDiagonals)) {
    const auto isBehind = [&](const QvgVector3d& a, const QvgVector3d& b) {
      return a.dot(axis) < b.dot(axis);
    };
    const Sight back(*std::min_element(points.begin(), points.end(), isBehind), centre, axis);
    const Sight front(*std::max_element(points.begin(), points.end(), isBehind), centre, axis);
    const double length = front.height - back.height;
    if (QvgMath::IsZero(length)) continue;
    const double angle = std::atan(std::fabs(front.distance - back.distance) / length);
    const bool narrows = back.distance > front.distance;
    const Sight& wide = narrows ? back : front;
    starts.emplace_back(centre + wide.height * axis, narrows ? axis : -axis, wide.distance, angle);
    stConeNormalize(starts.back());
  }
  return starts;
}

double stConeResidual(const Sight& p, const Numbers& numbers, Numbers* row) {
  const double cosine = std::cos(numbers[7]), sine = std::sin(numbers[7]);
  if (row) {
    *row = Numbers(cosine * p.inwards - sine * p.axis,
                   p.height * cosine * p.inwards + sine * p.across, -1.0,
                   p.height * cosine - p.distance * sine);
  }
  return p.distance * cosine + p.height * sine - numbers[6];
}

std::vector<Numbers> stTorusStartValues(const Points& points) {
  std::vector<Numbers> starts;
  QvgVector3d centre, normal(0.0, 0.0, 1.0);
  double major = 0.0;
  QvgRegressionTools::PlanarRegression(points, centre, normal);
  for (QvgVector3d axis : stCandidates(normal, kDiagonals)) {
    const Points flat = stFindCircleAlong(points, centre, axis, major);
    double minor = 0.0;
    for (const QvgVector3d& point : flat) {
      const Sight sight(point, centre, axis);
      minor += std::hypot(sight.distance - major, sight.height) / flat.GetSize();
    }
    starts.emplace_back(centre, axis, major, minor);
  }
  return starts;
}

double stTorusResidual(const Sight& p, const Numbers& numbers, Numbers* row) {
  const double outwards = p.distance - numbers[6], toTube = std::hypot(p.height, outwards);
  if (row) {
    // In the middle of the tube no direction leads out of it.
    const double out = toTube > 0.0 ? outwards / toTube : 0.0;
    const double up = toTube > 0.0 ? p.height / toTube : 0.0;
    *row = Numbers(out * p.inwards - up * p.axis, p.height * out * p.inwards + up * p.across, -out,
                   -1.0);
  }
  return toTube - numbers[7];
}

constexpr Shape kCylinder = {7, 1, stCylinderStartValues, stCylinderNormalize, stCylinderResidual};
constexpr Shape kCone = {8, 1, stConeStartValues, stConeNormalize, stConeResidual};
constexpr Shape kTorus = {8, 2, stTorusStartValues, stNormalizeAxis, stTorusResidual};

enum_QvStatus stFitShape(const Shape& shape, const Points& points, QvgVector3d& center,
                         QvgVector3d& axis, double& first, double* second, double* maxResidual) {
  Fit fit;
  const enum_QvStatus status = stRegressionWithLevenbergMarquardt(shape, points, fit);
  if (QvFailed(status)) return status;
  center = fit.numbers.Centre();
  axis = fit.numbers.Axis();
  first = fit.numbers[6];
  if (second) *second = fit.numbers[7];
  if (maxResidual) *maxResidual = fit.largest;
  return kStatusOk;
}

// ---- The finished surfaces ---------------------------------------------------------------------

using Made = QvPtr<QvgSurface>;

template <class Surface, class Create>
enum_QvStatus stMake(const QvgVector3d& centre, const QvgVector3d& z, Made& made, Create create) {
  QvgAxis2Placement placement;
  QV_RETURN_IF_FAILED(placement.InitFromZDirection(centre, z));
  QvPtr<Surface> surface;
  QV_RETURN_IF_FAILED(create(placement, QvOut(surface)));
  made = surface;
  return kStatusOk;
}

enum_QvStatus stMakePlane(const Points& points, double, Made& made) {
  QvgVector3d centre, normal;
  if (!QvgRegressionTools::PlanarRegression(points, centre, normal)) return kStatusSevere;
  return stMake<QvgPlane>(centre, normal, made, [](const QvgAxis2Placement& placement,
                                                   QvgPlane*& out) {
    return QvgPlane::Create(placement, out);
  });
}

enum_QvStatus stMakeCylinder(const Points& points, double, Made& made) {
  QvgVector3d centre, axis;
  double radius = 0.0;
  const enum_QvStatus status =
      QvgRegressionTools::CylindricalRegression(points, centre, axis, radius);
  if (QvFailed(status)) return status;
  return stMake<QvgCylinder>(centre, axis, made, [&](const QvgAxis2Placement& placement,
                                                     QvgCylinder*& out) {
    return QvgCylinder::Create(placement, radius, out);
  });
}

// The surface widens along its Z axis, the fitted cone against its own.
enum_QvStatus stMakeCone(const Points& points, double, Made& made) {
  QvgVector3d centre, axis;
  double offset = 0.0, angle = 0.0;
  const enum_QvStatus status =
      QvgRegressionTools::ConeRegression(points, centre, axis, offset, angle);
  if (QvFailed(status)) return status;
  return stMake<QvgCone>(centre, -axis, made, [&](const QvgAxis2Placement& placement,
                                                  QvgCone*& out) {
    return QvgCone::Create(placement, offset / std::cos(angle), angle * 180.0 / QvgMath::Pi(),
                           /*insideOut=*/false, out);
  });
}

enum_QvStatus stMakeTorus(const Points& points, double tolerance, Made& made) {
  QvgVector3d centre, axis;
  double major = 0.0, minor = 0.0;
  const enum_QvStatus status =
      QvgRegressionTools::TorusRegression(points, centre, axis, major, minor);
  if (QvFailed(status)) return status;
  if (major > tolerance) {
    return stMake<QvgTorus>(centre, axis, made, [&](const QvgAxis2Placement& placement,
                                                    QvgTorus*& out) {
      return QvgTorus::Create(placement, major, minor, out);
    });
  }
  return stMake<QvgSphere>(centre, axis, made, [&](const QvgAxis2Placement& placement,
                                                   QvgSphere*& out) {
    return QvgSphere::Create(placement, minor, out);
  });
}

}  // namespace

enum_QvStatus QvgRegressionTools::CylindricalRegression(const Points& points, QvgVector3d& center,
                                                        QvgVector3d& axis, double& radius,
                                                        double* maxResidual) {
  return stFitShape(kCylinder, points, center, axis, radius, nullptr, maxResidual);
}

enum_QvStatus QvgRegressionTools::ConeRegression(const Points& points, QvgVector3d& center,
                                                 QvgVector3d& axis, double& offset, double& angle,
                                                 double* maxResidual) {
  return stFitShape(kCone, points, center, axis, offset, &angle, maxResidual);
}

enum_QvStatus QvgRegressionTools::TorusRegression(const Points& points, QvgVector3d& center,
                                                  QvgVector3d& axis, double& majorRadius,
                                                  double& minorRadius, double* maxResidual) {
  return stFitShape(kTorus, points, center, axis, majorRadius, &minorRadius, maxResidual);
}

enum_QvStatus QvgRegressionTools::SurfaceRegression(const Points& points, double tolerance,
                                                    QvgSurface*& surface) {
  surface = nullptr;
  for (const auto make : {stMakePlane, stMakeCylinder, stMakeCone, stMakeTorus}) {
    Made made;
    if (QvFailed(make(points, tolerance, made)) || !IsNearAll(points, tolerance, *made)) continue;
    surface = made.Release();
    break;
  }
  return kStatusOk;
}

bool QvgRegressionTools::IsNearAll(const Points& points, double tolerance,
                                   const QvgSurface& surface) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  for (const QvgVector3d& point : points) {
    if (QvFailed(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, QvgMath::TolEvalPt(),
                                      /*onExtension=*/true, feet)) ||
        feet.GetSize() == 0 || !(feet[0].distance < tolerance)) {
      return false;
    }
  }
  return true;
}
