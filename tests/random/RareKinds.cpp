#include "tests/random/RareKinds.h"

#include <BRepBndLib.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <GeomConvert_ApproxSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Vertex.hxx>
#include <algorithm>
#include <cmath>

using PrcExact::Ptr;
using PrcOfShape::Bounds;
using PrcOfShape::StoredSurface;
using Surface = Handle(Geom_Surface);

namespace {

constexpr double kTurn = PrcExact::kTurn;
// Beyond this the shorter way between two contacts is in doubt.
constexpr double kWidestBall = 0.47 * kTurn;

PrcPoint PointOf(const gp_Vec& v) { return PrcOfShape::PointOf(v.XYZ()); }
PrcPoint PointOf(const gp_Pnt& p) { return PrcOfShape::PointOf(p.XYZ()); }

// The same parameters as the kernel's.
StoredSurface Unchanged(const Ptr& record) {
  StoredSurface stored;
  stored.record = record;
  stored.place = [](const gp_Pnt2d& uv) { return uv; };
  return stored;
}

// Whether the places of the stored surface run the other way round.
bool TurnsOver(const std::function<gp_Pnt2d(const gp_Pnt2d&)>& place, const gp_Pnt2d& at,
               double stepU, double stepV) {
  const gp_Pnt2d origin = place(at);
  const gp_Vec2d u(origin, place(at.Translated(gp_Vec2d(stepU, 0))));
  const gp_Vec2d v(origin, place(at.Translated(gp_Vec2d(0, stepV))));
  return u.Crossed(v) < 0;
}

// ---- Places on two surfaces --------------------------------------------------------------------

using Crossing = RareKinds::Crossing;

// Moves a place until it lies on both surfaces, and in the plane across `along` that it began in:
// there the three planes meet that touch the surfaces and cross the way.
bool Refine(const Surface (&surfaces)[2], const gp_Vec& along, double precision, Crossing& at) {
  const gp_Pnt start = at.point;
  for (int round = 0; round < 12; ++round) {
    gp_Pnt p[2];
    gp_Vec u[2], v[2], n[2];
    for (int i = 0; i < 2; ++i) {
      surfaces[i]->D1(at.uv[i].X(), at.uv[i].Y(), p[i], u[i], v[i]);
      n[i] = u[i].Crossed(v[i]);
      if (n[i].Magnitude() < 1e-12) return false;
    }
    at.tangent = n[0].Normalized().Crossed(n[1].Normalized());
    if (at.tangent.Magnitude() < 0.05) return false;  // they touch
    at.tangent.Normalize();
    const double volume = along.Dot(n[0].Crossed(n[1]));
    if (std::fabs(at.tangent.Dot(along)) < 0.3 * along.Magnitude()) return false;
    const gp_Vec sum = n[0].Crossed(n[1]) * along.Dot(gp_Vec(start.XYZ())) +
                       n[1].Crossed(along) * n[0].Dot(gp_Vec(p[0].XYZ())) +
                       along.Crossed(n[0]) * n[1].Dot(gp_Vec(p[1].XYZ()));
    at.point = gp_Pnt((sum / volume).XYZ());
    double off = 0;
    for (int i = 0; i < 2; ++i) {
      const gp_Vec step(p[i], at.point);
      at.uv[i].SetX(at.uv[i].X() + step.Crossed(v[i]).Dot(n[i]) / n[i].SquareMagnitude());
      at.uv[i].SetY(at.uv[i].Y() + u[i].Crossed(step).Dot(n[i]) / n[i].SquareMagnitude());
      off = std::max(off, step.Magnitude());
    }
    if (off < precision) {
      at.runsAgainst = at.tangent.Dot(along) < 0;
      if (at.runsAgainst) at.tangent.Reverse();
      return at.point.Distance(start) < 1e5 * precision;
    }
  }
  return false;
}

// The same where both surfaces touch.  Nothing tells there how far to the side the point belongs,
// so it stays between the edge's places on them.
bool LieTogether(const Surface (&surfaces)[2], const gp_Vec& along, double precision,
                 Crossing& at) {
  gp_Pnt p[2];
  gp_Vec n[2];
  for (int i = 0; i < 2; ++i) {
    gp_Vec u, v;
    surfaces[i]->D1(at.uv[i].X(), at.uv[i].Y(), p[i], u, v);
    n[i] = u.Crossed(v);
    if (n[i].Magnitude() < 1e-12) return false;
  }
  at.point = gp_Pnt((p[0].XYZ() + p[1].XYZ()) / 2);
  at.tangent = along.Normalized();
  return p[0].Distance(p[1]) < precision &&
         n[0].Normalized().Crossed(n[1].Normalized()).Magnitude() < 0.01;
}

// By whole periods to the place before it.
gp_Pnt2d Unwrapped(const Geom_Surface& surface, gp_Pnt2d uv, const gp_Pnt2d& before) {
  const auto turn = [](double value, double period, double near) {
    return value + period * std::round((near - value) / period);
  };
  if (surface.IsUPeriodic()) uv.SetX(turn(uv.X(), surface.UPeriod(), before.X()));
  if (surface.IsVPeriodic()) uv.SetY(turn(uv.Y(), surface.VPeriod(), before.Y()));
  return uv;
}

// The points of an intersection curve, whose parameters are lengths of chords from 0 to 1.
std::vector<PrcExact::ChartPoint> ChartOf(const std::vector<Crossing>& places,
                                          const StoredSurface& surface1,
                                          const StoredSurface& surface2) {
  constexpr unsigned char kOnBothAndGiven = 7;
  std::vector<PrcExact::ChartPoint> chart;
  double length = 0;
  for (std::size_t i = 0; i < places.size(); ++i) {
    if (i > 0) length += places[i].point.Distance(places[i - 1].point);
    const gp_Pnt2d uv1 = surface1.place(places[i].uv[0]), uv2 = surface2.place(places[i].uv[1]);
    chart.push_back({PointOf(places[i].point), {uv1.X(), uv1.Y()}, {uv2.X(), uv2.Y()},
                     PointOf(places[i].tangent), length, /*step=*/1, kOnBothAndGiven});
  }
  for (PrcExact::ChartPoint& point : chart) point.parameter /= length;
  for (std::size_t i = 0; i + 1 < chart.size(); ++i) chart[i].step = 1 / length;
  return chart;
}

Ptr IntersectionOf(const std::vector<Crossing>& places, const StoredSurface& surface1,
                   const StoredSurface& surface2) {
  PrcExact::IntersectionCurve curve;
  curve.surface1 = surface1.record;
  curve.surface2 = surface2.record;
  curve.chart = ChartOf(places, surface1, surface2);
  curve.start.point = curve.chart.front().point;
  curve.end.point = curve.chart.back().point;
  // How far the curve rises above its chords: as an arc does that leaves them at the same angle.
  for (std::size_t i = 0; i + 1 < places.size(); ++i) {
    const gp_Vec chord(places[i].point, places[i + 1].point);
    const double angle =
        std::max(chord.Angle(places[i].tangent), chord.Angle(places[i + 1].tangent));
    const double rise = chord.Magnitude() * std::tan(std::min(angle, 2.0) / 2) / 2;
    curve.chordalTolerance = std::max(curve.chordalTolerance, rise);
  }
  return curve.Make();
}

}  // namespace

// ---- Tubes -------------------------------------------------------------------------------------

// A surface whose lines across a way are arcs round it: a fillet, a bore, a pipe.
struct RareKinds::Tube {
  Surface surface;
  Handle(Geom_Curve) way;   // of the arcs' centres
  bool isAlongU = false;    // the way's parameter is the surface's u, or v
  double start = 0, end = 0;  // of the way
  double sides[2] = {0, 0};   // the first and the last line along it
  bool isRegular = true;      // the other parameter is an angle

  double Along(const gp_Pnt2d& uv) const { return isAlongU ? uv.X() : uv.Y(); }
  double Across(const gp_Pnt2d& uv) const { return isAlongU ? uv.Y() : uv.X(); }
  gp_Pnt2d UV(double along, double across) const {
    return isAlongU ? gp_Pnt2d(along, across) : gp_Pnt2d(across, along);
  }
  gp_Pnt At(double along, double across) const {
    const gp_Pnt2d uv = UV(along, across);
    return surface->Value(uv.X(), uv.Y());
  }
  gp_Vec Arm(double along, double across) const {
    return gp_Vec(way->Value(along), At(along, across));
  }
  // From the first side to the last, always positive.
  double Width(double along) const {
    if (isRegular) return std::fabs(sides[1] - sides[0]);
    const double angle = AngleOf(Arm(along, sides[1]), along);
    return angle < 0.01 ? angle + kTurn : angle;
  }
  double Angle(double along, double across) const {
    const double part = (across - sides[0]) / (sides[1] - sides[0]), guess = part * Width(along);
    if (isRegular) return guess;
    const double angle = AngleOf(Arm(along, across), along);
    return angle + kTurn * std::round((guess - angle) / kTurn);
  }
  // Which way the arcs turn about the way.
  double Sense() const {
    const double middle = (start + end) / 2;
    gp_Pnt centre;
    gp_Vec tangent;
    way->D1(middle, centre, tangent);
    return Axis(middle).Dot(tangent) > 0 ? 1 : -1;
  }
  gp_Vec Axis(double along) const {
    return Arm(along, sides[0])
        .Crossed(Arm(along, sides[0] + 0.2 * (sides[1] - sides[0])))
        .Normalized();
  }
  Handle(Geom_Curve) Line(double across) const {
    return isAlongU ? surface->VIso(across) : surface->UIso(across);
  }
  Ptr LineRecord(double across) const { return PrcOfShape::CurveOf(Line(across), start, end); }
  Ptr WayRecord() const { return PrcOfShape::CurveOf(way, start, end); }

 private:
  // In [0, kTurn).
  double AngleOf(const gp_Vec& arm, double along) const {
    const gp_Vec x = Arm(along, sides[0]).Normalized(), y = Axis(along).Crossed(x);
    const double angle = std::atan2(arm.Dot(y), arm.Dot(x));
    return angle < 0 ? angle + kTurn : angle;
  }
};

namespace {

// A curve through points that a function tells, at their parameters.
template <class PointAt>
Handle(Geom_Curve) Through(double start, double end, int count, bool isClosed, PointAt pointAt) {
  const int points = isClosed ? count - 1 : count;
  Handle(TColgp_HArray1OfPnt) through = new TColgp_HArray1OfPnt(1, points);
  Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, count);
  for (int i = 1; i <= count; ++i) {
    const double t = start + (end - start) * (i - 1) / (count - 1);
    if (i <= points) through->SetValue(i, pointAt(t));
    parameters->SetValue(i, t);
  }
  GeomAPI_Interpolate spline(through, parameters, isClosed, /*Tolerance=*/1e-12);
  spline.Perform();
  if (!spline.IsDone()) return nullptr;
  return Handle(Geom_Curve)(spline.Curve());
}

}  // namespace

std::optional<RareKinds::Tube> RareKinds::TubeOf(const Surface& surface, const Bounds& b) {
  Tube tube;
  tube.surface = surface;
  const auto set = [&](bool isAlongU) {
    tube.isAlongU = isAlongU;
    tube.start = isAlongU ? b.u1 : b.v1;
    tube.end = isAlongU ? b.u2 : b.v2;
    tube.sides[0] = isAlongU ? b.v1 : b.u1;
    tube.sides[1] = isAlongU ? b.v2 : b.u2;
    if (m_random.Whole(0, 1)) std::swap(tube.sides[0], tube.sides[1]);
  };
  if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface)) {
    set(/*isAlongU=*/false);
    tube.way = new Geom_Line(cylinder->Position().Axis());
    return tube;
  }
  if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface)) {
    set(/*isAlongU=*/true);
    const gp_Ax3 place = torus->Position();
    const gp_Dir axis = place.XDirection().Crossed(place.YDirection());
    tube.way = new Geom_Circle(gp_Ax2(place.Location(), axis, place.XDirection()),
                               torus->MajorRadius());
    return tube;
  }
  if (!surface->IsKind(STANDARD_TYPE(Geom_BSplineSurface))) return {};
  tube.isRegular = false;
  for (const bool isAlongU : {true, false}) {
    set(isAlongU);
    double radius = 0;
    const auto centre = [&](double along) {
      const auto at = [&](double part) {
        return tube.At(along, tube.sides[0] + part * (tube.sides[1] - tube.sides[0]));
      };
      // The kernel's own circle through three points leaves open, by chance, whether there is one.
      const gp_Vec u(at(0), at(0.35)), v(at(0), at(0.7)), normal = u.Crossed(v);
      if (normal.Magnitude() <= 1e-9 * u.Magnitude() * v.Magnitude()) {
        throw Standard_Failure("no arc");
      }
      const gp_Vec toCentre = (v.Crossed(normal) * u.SquareMagnitude() +
                               normal.Crossed(u) * v.SquareMagnitude()) /
                              (2 * normal.SquareMagnitude());
      const gp_Pnt result = at(0).Translated(toCentre);
      if (radius == 0) radius = toCentre.Magnitude();
      for (const double part : {0.0, 0.15, 0.5, 1.0}) {
        if (std::fabs(at(part).Distance(result) - radius) > 10 * m_precision || radius > m_size)
          throw Standard_Failure("no arc of that radius");
      }
      return result;
    };
    try {
      const bool isClosed = centre(tube.start).Distance(centre(tube.end)) < m_precision;
      tube.way = Through(tube.start, tube.end, 81, isClosed, centre);
      if (!tube.way) continue;
      for (int i = 0; i < 80; ++i) {
        const double along = tube.start + (tube.end - tube.start) * (i + 0.5) / 80;
        if (tube.way->Value(along).Distance(centre(along)) > 5 * m_precision) {
          throw Standard_Failure("an uneven way");
        }
      }
      return tube;
    } catch (const Standard_Failure&) {
    }
  }
  return {};
}

// What a ball touches on one side.
struct RareKinds::Contact {
  Ptr edge;               // or
  StoredSurface support;  // with the centre at `radius` along its normals
  Surface surface;
  double radius = 0;
};

// Some fillets of the kernel are no rounder than that, and no ball leaves them.
static constexpr double kEvenness = 3e-4;

// A neighbour along that side if the ball touches it all along, the plane that touches a straight
// side, or the side itself.
RareKinds::Contact RareKinds::ContactOf(const Tube& tube, double across, const TopoDS_Face& face) {
  Contact contact;
  contact.radius = tube.Arm(tube.start, across).Magnitude();
  // A ball that lies beside a wall does not pass through it elsewhere.
  const auto isCut = [&](const Surface& surface, const Bounds& b, const gp_Pnt& centre) {
    for (int i = 0; i < 100; ++i) {
      const gp_Pnt p = surface->Value(b.u1 + (b.u2 - b.u1) * (i % 10) / 9,
                                      b.v1 + (b.v2 - b.v1) * (i / 10) / 9);
      if (p.Distance(centre) < 0.99 * std::fabs(contact.radius)) return true;
    }
    return false;
  };
  // The fillet may run on beyond the neighbour's face: the bounds grow as far as the ball touches.
  const auto touch = [&](const Surface& surface, Bounds& b) {
    const gp_Pnt2d middle((b.u1 + b.u2) / 2, (b.v1 + b.v2) / 2);
    constexpr int kPlaces = 20;
    for (int i = 0; i <= kPlaces; ++i) {
      const double along = tube.start + (tube.end - tube.start) * i / kPlaces;
      const gp_Pnt point = tube.At(along, across), centre = tube.way->Value(along);
      const GeomAPI_ProjectPointOnSurf feet(centre, surface);
      bool touches = false;
      for (int k = 1; k <= feet.NbPoints() && !touches; ++k) {
        touches = feet.Point(k).Distance(point) < 20 * m_precision &&
                  std::fabs(feet.Distance(k) / std::fabs(contact.radius) - 1) < kEvenness;
        if (!touches) continue;
        double u = 0, v = 0;
        feet.Parameters(k, u, v);
        gp_Pnt foot;
        gp_Vec du, dv;
        surface->D1(u, v, foot, du, dv);
        const bool isAbove = du.Crossed(dv).Dot(gp_Vec(foot, centre)) > 0;
        if (i > 0 && isAbove != (contact.radius > 0)) return false;
        contact.radius = isAbove ? std::fabs(contact.radius) : -std::fabs(contact.radius);
        const gp_Pnt2d uv = Unwrapped(*surface, {u, v}, middle);
        b = {std::min(b.u1, uv.X()), std::max(b.u2, uv.X()), std::min(b.v1, uv.Y()),
             std::max(b.v2, uv.Y())};
      }
      if (!touches) return false;
    }
    contact.surface = surface;
    return true;
  };
  for (TopExp_Explorer at(face, TopAbs_EDGE); at.More(); at.Next()) {
    const TopoDS_Edge edge = TopoDS::Edge(at.Current());
    if (BRep_Tool::Degenerated(edge)) continue;
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last);
    const double width = std::fabs(tube.sides[1] - tube.sides[0]);
    const double off = tube.Across(curve->Value((first + last) / 2)) - across;
    if (std::fabs(off) > 1e-3 * width) continue;
    for (const TopoDS_Shape& other : m_facesOfEdges.FindFromKey(edge)) {
      if (other.IsSame(face)) continue;
      const TopoDS_Face neighbour = TopoDS::Face(other.Oriented(TopAbs_FORWARD));
      const Surface surface = PrcOfShape::Basis(BRep_Tool::Surface(neighbour));
      Bounds bounds = PrcOfShape::BoundsOf(neighbour);
      const gp_Pnt centre = tube.way->Value((tube.start + tube.end) / 2);
      if (isCut(surface, bounds, centre) || !touch(surface, bounds)) continue;
      contact.support = Unchanged(PrcOfShape::SurfaceOf(surface, bounds));
      return contact;
    }
  }
  if (tube.way->IsKind(STANDARD_TYPE(Geom_Line)) && m_random.Whole(0, 1)) {
    const Surface plane = new Geom_Plane(tube.At(tube.start, across), tube.Arm(tube.start, across));
    const double far = 10 * m_size + std::fabs(tube.start) + std::fabs(tube.end);
    Bounds bounds = {-far, far, -far, far};
    if (touch(plane, bounds)) {
      contact.support = Unchanged(PrcOfShape::SurfaceOf(plane, bounds));
      return contact;
    }
  }
  // Some fillets have slanted arcs, whose ends the ball passes a little before or after.
  for (int i = 0; i <= 20; ++i) {
    const double along = tube.start + (tube.end - tube.start) * i / 20;
    gp_Pnt point;
    gp_Vec tangent;
    tube.Line(across)->D1(along, point, tangent);
    const gp_Vec arm = tube.Arm(along, across);
    if (std::fabs(arm.Dot(tangent.Normalized())) > 20 * m_precision ||
        std::fabs(arm.Magnitude() / std::fabs(contact.radius) - 1) > kEvenness) {
      throw Standard_Failure("a ball touches elsewhere");
    }
  }
  contact.surface = nullptr;
  contact.edge = tube.LineRecord(across);
  return contact;
}

// ---- Faces -------------------------------------------------------------------------------------

RareKinds::RareKinds(const TopoDS_Shape& shape, double precision, unsigned seed)
    : m_precision(precision), m_random(seed) {
  Bnd_Box box;
  BRepBndLib::Add(shape, box);
  m_size = std::sqrt(box.SquareExtent());
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, m_facesOfEdges);
}

// Where the centre lies between the points of its way, as a part of the whole: on the chord, since
// points between are found in planes across it.
static double PartOfWay(const std::vector<Crossing>& chart, double part, const gp_Pnt& centre) {
  const int last = static_cast<int>(chart.size()) - 2;
  const int chord = std::clamp(static_cast<int>(part * (last + 1)), 0, last);
  double length = 0, before = 0;
  for (int i = 0; i <= last; ++i) {
    if (i == chord) {
      const gp_Vec step(chart[i].point, chart[i + 1].point);
      before = length + gp_Vec(chart[i].point, centre).Dot(step) / step.Magnitude();
    }
    length += chart[i].point.Distance(chart[i + 1].point);
  }
  return before / length;
}

// The way as places where both surfaces cross when each is moved by the radius.  Empty when they
// don't cross clearly.
std::vector<Crossing> RareKinds::WayOf(const Tube& tube, const std::array<Contact, 2>& contacts) {
  std::vector<Crossing> chart;
  Surface moved[2];
  for (int i = 0; i < 2; ++i) {
    moved[i] = new Geom_OffsetSurface(contacts[i].surface, contacts[i].radius);
  }
  const int count = m_random.Whole(9, 40);
  for (int k = 0; k < count; ++k) {
    const double along = tube.start + (tube.end - tube.start) * k / (count - 1);
    Crossing at;
    gp_Vec tangent;
    tube.way->D1(along, at.point, tangent);
    for (int i = 0; i < 2; ++i) {
      const GeomAPI_ProjectPointOnSurf feet(at.point, contacts[i].surface);
      const gp_Pnt contact = tube.At(along, tube.sides[i]);
      double nearest = HUGE_VAL, u = 0, v = 0;
      for (int foot = 1; foot <= feet.NbPoints(); ++foot) {
        const double distance = feet.Point(foot).Distance(contact);
        if (distance < nearest) nearest = distance, feet.Parameters(foot, u, v);
      }
      at.uv[i] = {u, v};
      if (k > 0) at.uv[i] = Unwrapped(*contacts[i].surface, at.uv[i], chart.back().uv[i]);
    }
    if (!Refine(moved, tangent, 1e-5 * m_precision, at) ||
        (k > 0 && at.runsAgainst != chart[0].runsAgainst)) {
      return {};
    }
    chart.push_back(at);
  }
  if (chart.front().point.Distance(chart.back().point) < m_precision) {
    chart.back().point = chart.front().point;
  }
  return chart;
}

// v runs from the first contact to the second, or is the angle from the first one on a whole tube.
RareKinds::Stored RareKinds::AsBall(const Tube& tube, const TopoDS_Face& face) {
  const double width = tube.Width(tube.start);
  const bool isWhole = width > kWidestBall || m_random.Whole(1, 4) == 1;
  const double second =
      width > kWidestBall ? tube.sides[0] + 0.3 * kTurn / width * (tube.sides[1] - tube.sides[0])
                          : tube.sides[1];
  const Contact first = ContactOf(tube, tube.sides[0], face);
  const std::array<Contact, 2> contacts = {first, ContactOf(tube, second, face)};
  PrcExact::RollingBall ball;
  ball.surface1 = contacts[0].support.record;
  ball.surface2 = contacts[1].support.record;
  ball.edge1 = contacts[0].edge;
  ball.edge2 = contacts[1].edge;
  ball.radius1 = std::fabs(contacts[0].radius);
  ball.radius2 = std::fabs(contacts[1].radius);
  ball.newerFlags = {true, contacts[0].radius > 0, contacts[1].radius > 0};
  ball.isLinearInV = isWhole;

  StoredSurface stored;
  stored.keepsLines = tube.isRegular;
  stored.isBall = !isWhole;
  std::function<double(double)> wayOf = [](double along) { return along; };
  double start = tube.start, end = tube.end;
  ball.spine = tube.WayRecord();
  if (contacts[0].surface && contacts[1].surface && m_random.Whole(0, 1)) {
    // The way is where both surfaces cross, moved by the radius.
    const auto chart = WayOf(tube, contacts);
    if (!chart.empty()) {
      const auto offset = [&](const Contact& contact) {
        return Unchanged(PrcExact::OffsetSurface(contact.support.record, contact.radius,
                                                 contact.support.record->domain));
      };
      ball.spine = IntersectionOf(chart, offset(contacts[0]), offset(contacts[1]));
      start = 0, end = 1;
      stored.keepsLines = false;
      wayOf = [tube, chart](double along) {
        const double part = (along - tube.start) / (tube.end - tube.start);
        return PartOfWay(chart, part, tube.way->Value(along));
      };
    }
  }
  stored.place = [tube, isWhole, wayOf](const gp_Pnt2d& uv) {
    const double along = tube.Along(uv), angle = tube.Angle(along, tube.Across(uv));
    return gp_Pnt2d(wayOf(along), isWhole ? angle : angle / tube.Width(along));
  };
  ball.domain = {{start, 0}, {end, isWhole ? kTurn : 1}};
  stored.record = ball.Make();
  return stored;
}

// Points and derivatives at some places, from which both contacts, the way and the angle are
// interpolated: as many as it takes to be precise.
RareKinds::Stored RareKinds::AsSections(const Tube& tube) const {
  if (tube.Width(tube.start) > kWidestBall) return {};
  const Handle(Geom_Curve)
      curves[] = {tube.Line(tube.sides[0]), tube.Line(tube.sides[1]), tube.way};
  const auto isPrecise = [&](double along, double step) {
    for (const Handle(Geom_Curve) & curve : curves) {
      gp_Pnt p[2];
      gp_Vec d[2], dd[2];
      curve->D2(along, p[0], d[0], dd[0]);
      curve->D2(along + step, p[1], d[1], dd[1]);
      // The middle of the curve of fifth degree that has these at its ends.
      const gp_XYZ middle = (p[0].XYZ() + p[1].XYZ()) / 2 + (d[0] - d[1]).XYZ() * (5 * step / 32) +
                            (dd[0] + dd[1]).XYZ() * (step * step / 64);
      if (curve->Value(along + step / 2).Distance(gp_Pnt(middle)) > m_precision) return false;
    }
    return true;
  };
  int steps = 1;
  const double length = tube.end - tube.start;
  for (int i = 0; i < steps; ++i) {
    if (isPrecise(tube.start + length * i / steps, length / steps)) continue;
    steps *= 2, i = -1;
    if (steps > 256) return {};
  }

  constexpr double kSecondRail = 2;
  PrcExact::SampledFillet fillet;
  for (int i = 0; i <= steps; ++i) {
    PrcExact::SampledFillet::Section section;
    section.parameter = tube.start + length * i / steps;
    section.number = i == 0 || i == steps ? 6 : 3;
    for (int k = 0; k < 3; ++k) {
      gp_Pnt p;
      gp_Vec d, dd;
      curves[k]->D2(section.parameter, p, d, dd);
      section.points[0][k] = PointOf(p);
      section.points[1][k] = PointOf(d);
      section.points[2][k] = PointOf(dd);
    }
    const double step = 1e-3 * length;
    const double at = std::clamp(section.parameter, tube.start + step, tube.end - step);
    const double before = tube.Width(at - step), after = tube.Width(at + step);
    section.angle = {tube.Width(section.parameter), (after - before) / (2 * step),
                     (after - 2 * tube.Width(at) + before) / (step * step)};
    fillet.sections.push_back(section);
  }
  fillet.reference = kSecondRail;
  fillet.values = {0, kSecondRail};
  fillet.orientation = tube.Sense() > 0 ? 1 : -1;
  fillet.domain = {{tube.start, 0}, {tube.end, kSecondRail}};
  StoredSurface stored;
  stored.record = fillet.Make();
  stored.keepsLines = tube.isRegular;
  stored.place = [tube](const gp_Pnt2d& uv) {
    const double along = tube.Along(uv);
    return gp_Pnt2d(along,
                    kSecondRail * tube.Angle(along, tube.Across(uv)) / tube.Width(along));
  };
  return stored;
}

// u turns about the way, and begins at the first line along it.
RareKinds::Stored RareKinds::AsCircles(const Tube& tube) const {
  double widest = 0;
  for (int i = 0; i <= 8; ++i) {
    const double along = tube.start + (tube.end - tube.start) * i / 8;
    gp_Pnt centre;
    gp_Vec tangent;
    tube.way->D1(along, centre, tangent);
    if (std::fabs(tube.Axis(along).Dot(tangent.Normalized())) < 1 - 1e-9) return {};
    widest = std::max(widest, tube.Width(along));
  }
  const double sense = tube.Sense();
  PrcExact::Domain domain{{0, tube.start}, {widest, tube.end}};
  if (sense < 0) domain.min[0] = -widest, domain.max[0] = 0;
  StoredSurface stored;
  stored.record =
      PrcExact::BlendOfCurves(tube.WayRecord(), tube.LineRecord(tube.sides[0]), {}, domain);
  stored.keepsLines = tube.isRegular;
  stored.place = [tube, sense](const gp_Pnt2d& uv) {
    const double along = tube.Along(uv);
    return gp_Pnt2d(sense * tube.Angle(along, tube.Across(uv)), along);
  };
  return stored;
}

// A profile that a line moves, both beginning in one point.
RareKinds::Stored RareKinds::AsSum(const Surface& surface, const Bounds& b) const {
  if (!surface->IsKind(STANDARD_TYPE(Geom_Plane)) &&
      !surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) &&
      !surface->IsKind(STANDARD_TYPE(Geom_SurfaceOfLinearExtrusion))) {
    return {};
  }
  const gp_Pnt origin = surface->Value(b.u1, 0);
  return Unchanged(PrcExact::FromCurves(
      PointOf(origin), PrcOfShape::CurveOf(surface->VIso(0), b.u1, b.u2),
      PrcOfShape::CurveOf(surface->UIso(b.u1), b.v1, b.v2), {{b.u1, b.v1}, {b.u2, b.v2}}));
}

// The distance from a surface beside it.
RareKinds::Stored RareKinds::AsOffset(const Surface& surface, const Bounds& b) {
  if (surface->IsKind(STANDARD_TYPE(Geom_OffsetSurface))) {
    return Unchanged(PrcOfShape::SurfaceOf(surface, b));
  }
  const double distance = m_size * m_random(0.01, 0.1) * (m_random.Whole(0, 1) ? 1 : -1);
  const Handle(Geom_OffsetSurface) beside = new Geom_OffsetSurface(surface, -distance);
  Surface base = beside->Surface();
  if (base.IsNull()) {
    const Surface part = new Geom_RectangularTrimmedSurface(beside, b.u1, b.u2, b.v1, b.v2);
    const GeomConvert_ApproxSurface spline(part, m_precision, GeomAbs_C2, GeomAbs_C2,
                                           /*MaxDegU=*/12, /*MaxDegV=*/12, /*MaxSegments=*/20,
                                           /*PrecisCode=*/1);
    if (!spline.HasResult()) return {};
    base = spline.Surface();
  }
  // Closest together along the border: some fillets end in a side that is all but a point, and bend
  // sharply beside it.  A ring that all but touches its axis does so for a twentieth of its turn.
  constexpr int kSteps = 64;
  const auto place = [](double min, double max, int i) {
    return min + (max - min) * (1 - std::cos(i * kTurn / (2 * kSteps))) / 2;
  };
  for (int i = 0; i <= kSteps; ++i) {
    for (int k = 0; k <= kSteps; ++k) {
      const double u = place(b.u1, b.u2, i), v = place(b.v1, b.v2, k);
      gp_Pnt p, q;
      gp_Vec du, dv, surfaceDu, surfaceDv;
      base->D1(u, v, p, du, dv);
      surface->D1(u, v, q, surfaceDu, surfaceDv);
      const gp_Vec normal = du.Crossed(dv);
      if (normal.Magnitude() < 1e-6 * du.Magnitude() * dv.Magnitude()) continue;  // a pole
      // Where the surface bends as sharply as the distance is long, the base folds over, maybe in
      // a place between these.  Close to that it is far smaller than the surface.
      if (normal.Magnitude() < 0.1 * surfaceDu.Crossed(surfaceDv).Magnitude()) return {};
      const gp_Pnt moved = p.Translated(normal.Normalized() * distance);
      if (moved.Distance(q) > 5 * m_precision) return {};
    }
  }
  return Unchanged(PrcExact::OffsetSurface(PrcOfShape::SurfaceOf(base, b), distance,
                                           {{b.u1, b.v1}, {b.u2, b.v2}}));
}

RareKinds::Stored RareKinds::SurfaceOf(const TopoDS_Face& face, const Bounds& b) {
  const Surface surface = PrcOfShape::Basis(BRep_Tool::Surface(face));
  std::array<int, 5> kinds = {0, 1, 2, 3, 4};
  std::shuffle(kinds.begin(), kinds.end(), m_random.engine);
  const auto tube = TubeOf(surface, b);
  // What is made of circles winds no more than once.
  const bool isThread = surface->IsUPeriodic() && b.u2 - b.u1 > 1.0001 * kTurn;
  for (const int kind : kinds) {
    if (isThread && kind != 4) continue;
    Stored stored;
    try {
      if (kind == 0 && tube) stored = AsBall(*tube, face);
      if (kind == 1 && tube) stored = AsSections(*tube);
      if (kind == 2 && tube) stored = AsCircles(*tube);
      if (kind == 3) stored = AsSum(surface, b);
      if (kind == 4) stored = AsOffset(surface, b);
    } catch (const Standard_Failure&) {  // the kernel's own algorithms
      continue;
    }
    if (!stored) continue;
    const gp_Pnt2d middle((b.u1 + b.u2) / 2, (b.v1 + b.v2) / 2);
    stored->isTurned =
        TurnsOver(stored->place, middle, 1e-3 * (b.u2 - b.u1), 1e-3 * (b.v2 - b.v1));
    return stored;
  }
  return {};
}

// ---- Edges -------------------------------------------------------------------------------------

// Along the contacts of a ball the parameter is that of its way, and may run against the edge.
static Ptr SideOfBall(const StoredSurface& ball, const std::vector<gp_Pnt2d>& places,
                      const std::vector<PrcPoint>& points) {
  const int side = places[0].Y() > 0.5;
  for (const gp_Pnt2d& place : places) {
    if (std::fabs(place.Y() - side) > 1e-6) return nullptr;
  }
  const double start = places.front().X(), end = places.back().X();
  PrcExact::BlendBoundary curve;
  curve.blend = ball.record;
  curve.side = side;
  curve.points = points;
  curve.values = {-1, -1};
  curve.start.point = points.front();
  curve.end.point = points.back();
  curve.range = start < end ? PrcExact::Range{start, end} : PrcExact::Range{-start, -end, -1};
  return curve.Make();
}

// Planes across a chord must meet the curve once: it may not bend round between two places.
static bool BendsBetween(const Geom_Curve& curve, double first, double last, int places) {
  constexpr int kLooks = 8;
  const double step = (last - first) / (places - 1);
  for (int i = 0; i < (places - 1) * kLooks; ++i) {
    const double start = first + i / kLooks * step;
    const gp_Vec chord(curve.Value(start), curve.Value(start + step));
    const gp_Vec tangent = curve.DN(start + (i % kLooks + 0.5) / kLooks * step, 1);
    if (tangent.Dot(chord) < 0.7 * tangent.Magnitude() * chord.Magnitude()) return true;
  }
  return false;
}

Ptr RareKinds::CurveOf(const TopoDS_Edge& edge, const SurfaceOfFace& surfaceOf, bool mayTouch) {
  struct Side {
    TopoDS_Face face;
    StoredSurface surface;
  };
  std::vector<Side> sides;
  for (const TopoDS_Shape& face : m_facesOfEdges.FindFromKey(edge)) {
    if (BRep_Tool::IsClosed(edge, TopoDS::Face(face))) return nullptr;  // a seam
    const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
    sides.push_back({forward, surfaceOf(forward)});
  }
  if (sides.size() != 2) return nullptr;
  int count = m_random.Whole(9, 40);
  std::vector<Crossing> chart;
  std::vector<PrcPoint> points;
  std::array<std::vector<gp_Pnt2d>, 2> places;
  Surface surfaces[2];
  Handle(Geom2d_Curve) curves[2];
  double first = 0, last = 0, first2d = 0, last2d = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  while (count < 400 && BendsBetween(*curve, first, last, count)) count *= 2;
  for (int i = 0; i < 2; ++i) {
    surfaces[i] = PrcOfShape::Basis(BRep_Tool::Surface(sides[i].face));
    curves[i] = BRep_Tool::CurveOnSurface(edge, sides[i].face, first2d, last2d);
    if (!curves[i]) return nullptr;
  }
  // Everywhere: surfaces of the kernel's fillets may meet their neighbours only here and there.
  constexpr int kLooks = 8;
  std::vector<Crossing> touched;
  bool crosses = true, touches = mayTouch;
  for (int k = 0; touches && k <= (count - 1) * kLooks; ++k) {
    const double t = first + (last - first) * k / ((count - 1) * kLooks);
    Crossing at;
    for (int i = 0; i < 2; ++i) at.uv[i] = curves[i]->Value(t);
    touches = LieTogether(surfaces, curve->DN(t, 1), m_precision, at);
    if (k % kLooks == 0) touched.push_back(at);
  }
  for (int k = 0; k < count; ++k) {
    const double t = first + (last - first) * k / (count - 1);
    Crossing at;
    gp_Vec tangent;
    curve->D1(t, at.point, tangent);
    points.push_back(PointOf(at.point));
    for (int i = 0; i < 2; ++i) {
      at.uv[i] = curves[i]->Value(t);
      places[i].push_back(sides[i].surface.place(at.uv[i]));
    }
    crosses = crosses && Refine(surfaces, tangent, 1e-5 * m_precision, at) &&
              (k == 0 || at.runsAgainst == chart[0].runsAgainst);
    chart.push_back(at);
  }
  for (int i = 0; i < 2; ++i) {
    if (!sides[i].surface.isBall) continue;
    if (const Ptr side = SideOfBall(sides[i].surface, places[i], points)) return side;
  }
  if (touches) chart = touched;
  if (!crosses && !touches) return nullptr;
  if (TopExp::FirstVertex(edge).IsSame(TopExp::LastVertex(edge))) {
    chart.back().point = chart.front().point;
  }
  return IntersectionOf(chart, sides[0].surface, sides[1].surface);
}
