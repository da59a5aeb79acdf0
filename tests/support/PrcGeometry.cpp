/*
 * Builds exact curves, surfaces, functions and topology as generic records and writes them into a
 * PRC file. Each builder returns a Record with a code and a list of Field callbacks in file order;
 * nothing is written until Record::WriteBody puts the common header in front and runs them.
 * Records used more than once are written in full the first time and by number afterwards, through
 * tables in the PrcWriter that Context::WriteBody clears. Store hangs the contexts on a file
 * structure, and FileOf wraps them in a whole model.
 */
#include "tests/support/PrcGeometry.h"

#include <type_traits>

namespace PrcExact {

namespace {

using Points = std::vector<PrcPoint>;
using Pair = std::array<double, 2>;

// --- Fields --------------------------------------------------------------------------------------

void Write(PrcWriter& out, bool value) { out.Bit(value); }
// The C++ type of a value picks its form in the file through these overloads. Builders therefore
// cast with care: an int passed where an unsigned char belongs would be written as another kind of
// field.
void Write(PrcWriter& out, double value) { out.Double(value); }
void Write(PrcWriter& out, int value) { out.Int(value); }
void Write(PrcWriter& out, unsigned value) { out.UInt(value); }
void Write(PrcWriter& out, unsigned char value) { out.Char(value); }
// No count goes with an array, as its size is fixed by the record.
template <std::size_t size>
void Write(PrcWriter& out, const std::array<double, size>& values) {
  for (const double value : values) out.Double(value);
}
void Write(PrcWriter& out, const Limit& limit) {
  out.Point(limit.point);
  out.UInt(limit.type);
}

// Curves, surfaces and topological items have numbers, each kind its own, in the order in which
// they begin: the first time in full, then by number.
void WriteShared(PrcWriter& out, const Ptr& record) {
  // A missing record looks like a reference to number 0, which no record has, as numbering starts
  // at 1.
  if (!record) {
    out.Bit(false);
    return out.UInt(0);
  }
  // The key is the address, so two equal records built separately are both written in full. Only a
  // shared Ptr is written by number.
  auto& numbers = out.exactNumbers[record->IsCurve() ? 0 : record->IsSurface() ? 1 : 2];
  // The number is taken before the record writes its own parts. An outer record thus gets 1 and
  // the first of the same kind inside it gets 2, which matches the order in which a reader meets
  // them.
  const auto [known, isNew] = numbers.emplace(record.get(), numbers.size() + 1);
  out.Bit(!isNew);
  isNew ? record->Write(out) : out.UInt(known->second);
}

// The captured Ptr keeps the record alive for as long as the field exists.
Field Shared(const Ptr& record) {
  return [record](PrcWriter& out, const Record&) { WriteShared(out, record); };
}
// Functions have no numbers: each use is written in full, and a missing one is a plain 0 without a
// bit before it.
Field Function(const Ptr& function) {
  return
      [function](PrcWriter& out, const Record&) { function ? function->Write(out) : out.UInt(0); };
}
template <class T>
Field Value(const T& value) {
  return [value](PrcWriter& out, const Record&) { Write(out, value); };
}
// A bit that tells whether the value is there.
template <class T>
Field Optional(const std::optional<T>& value) {
  return [value](PrcWriter& out, const Record&) {
    out.Bit(value.has_value());
    if (value) Write(out, *value);
  };
}
Field NewData(unsigned code) {
  return [code](PrcWriter& out, const Record&) { out.NewData(code); };
}
// For newer files only.
template <std::size_t size>
Field NewerFlags(const std::array<bool, size>& flags) {
  return [flags](PrcWriter& out, const Record&) {
    for (const bool flag : flags) {
      // For version 7053 and older the flags are dropped without a trace, since those files have
      // no place for them.
      if (out.Version() > 7053) out.Bit(flag);
    }
  };
}
// Of a curve: without z in the parameter plane.
void WritePoint(PrcWriter& out, const Record& owner, const PrcPoint& point, double factor = 1) {
  // The owner is asked when writing, not when building, so In2d still takes effect on a finished
  // curve.
  for (int i = 0; i < (owner.is3d ? 3 : 2); ++i) out.Double(factor * point[i]);
}

// What stands for a field in the lists below.
Field AsField(const Field& field) { return field; }
// Leaves out whatever converts to a Field, so a callback is stored as it is and not wrapped as a
// value. A Ptr goes to the overload below, which is preferred to the template.
template <class T, class = std::enable_if_t<!std::is_convertible_v<T, Field>>>
Field AsField(const T& value) {
  return Value(value);
}
Field AsField(const Ptr& record) { return Shared(record); }

// The order of the arguments is the order in the file, behind the header from WriteBody.
template <class... Fields>
Ptr Make(unsigned code, const Fields&... fields) {
  const Ptr record = std::make_shared<Record>(code);
  record->fields = {AsField(fields)...};
  return record;
}
template <class... Fields>
Ptr MakeCurve(unsigned code, const Range& range, const Fields&... fields) {
  const Ptr curve = Make(code, fields...);
  curve->range = range;
  return curve;
}
template <class... Fields>
Ptr MakeSurface(unsigned code, const Domain& domain, const Fields&... fields) {
  const Ptr surface = Make(code, fields...);
  surface->domain = domain;
  return surface;
}

// A net of points with their weights, which the coordinates are multiplied by.
Field Net(const Points& points, const std::vector<double>& weights) {
  // Writes no count, so callers put one before it. The point (2, 4, 6) with weight 0.5 becomes 1,
  // 2, 3, 0.5; without weights only the coordinates are written. If there are any weights, there
  // must be one for each point.
  return [=](PrcWriter& out, const Record& owner) {
    for (std::size_t i = 0; i < points.size(); ++i) {
      WritePoint(out, owner, points[i], weights.empty() ? 1 : weights[i]);
      if (!weights.empty()) out.Double(weights[i]);
    }
  };
}
Field Doubles(const std::vector<double>& values) {
  return [values](PrcWriter& out, const Record&) { out.Doubles(values); };
}
// Splines store the highest index instead of a count, so 4 points give 3. A count of 0 would wrap
// around to 4294967295.
unsigned Last(std::size_t count) { return static_cast<unsigned>(count) - 1; }

}  // namespace

// --- Headers -------------------------------------------------------------------------------------

void Record::WriteBase(PrcWriter& out) const {
  out.Bit(base.has_value());
  if (!base) return;
  PrcWriteAttributes(out, base->attributes);
  out.Name(base->name);
  out.UInt(base->id);
}

void Record::WritePlacement(PrcWriter& out) const {
  // A plane reaches this without a placement of its own, and the default one is then written.
  const PrcPlacement& moved = placement ? *placement : PrcPlacement();
  // Points in the parameter plane have two coordinates, so only 3D records can use the common way
  // of writing. For the others the bits of the behaviour decide which fields follow.
  if (is3d) return moved.WriteMovement(out);
  out.Char(moved.behaviour);
  if (moved.behaviour & 0x01) WritePoint(out, *this, moved.origin);
  if (moved.behaviour & 0x02) {
    WritePoint(out, *this, moved.xAxis);
    WritePoint(out, *this, moved.yAxis);
  }
  if (moved.behaviour & 0x08) out.Double(moved.scale);
}

void Record::WriteBody(PrcWriter& out) const {
  // Splines and planes depart from the common header. A spline has neither a placement nor a range
  // or domain; a plane writes its placement without the bit that announces one, and no bit for
  // swapped parameters.
  const bool isSpline = code == 13 || code == 80, isPlane = code == 86;
  if (IsFunction()) {
    // Closes the part common to a family: codes 902 to 906 come behind 901, the mappings 911 and
    // 912 behind 910.
    out.NewData(code < 910 ? 901 : 910);
  } else {
    WriteBase(out);
  }
  if (IsCurve() || IsSurface()) {
    out.UInt(extension);
    if (IsCurve()) out.Bit(is3d);
    out.NewData(IsCurve() ? 11 : 76);
    if (!isSpline && !isPlane) out.Bit(placement.has_value());
    if (isPlane || (!isSpline && placement)) WritePlacement(out);
  } else if (!IsFunction()) {
    out.NewData(142);
  }
  if (IsCurve() && !isSpline) {
    for (const double value : {range.min, range.max, range.a, range.b}) out.Double(value);
  }
  if (IsSurface() && !isSpline) {
    if (!isPlane) out.Bit(domain.isSwapped);
    // The namespace is spelled out because the record's own Write would hide the overloads above.
    for (const Pair& pair : {domain.min, domain.max, domain.a, domain.b})
      PrcExact::Write(out, pair);
  }
  // The fields get the record itself, which lets them ask whether it is 3D.
  for (const Field& field : fields) field(out, *this);
  out.NewData(code);
}

// Changes the given record and hands back the same one, so everybody who shares the curve sees it
// as 2D.
Ptr In2d(Ptr curve) {
  curve->is3d = false;
  return curve;
}

// --- Curves --------------------------------------------------------------------------------------

Ptr Line(const Range& range) { return MakeCurve(22, range); }
Ptr Circle(double radius, const Range& range) { return MakeCurve(14, range, radius); }
Ptr Ellipse(double radius1, double radius2, const Range& range) {
  return MakeCurve(17, range, radius1, radius2);
}
// The type is narrowed so that it goes out as a character and not as a signed integer; the
// parabola does the same.
Ptr Hyperbola(double semiAxis1, double semiAxis2, int type, const Range& range) {
  return MakeCurve(20, range, semiAxis1, semiAxis2, static_cast<unsigned char>(type));
}
Ptr Parabola(double focalLength, int type, const Range& range) {
  return MakeCurve(24, range, focalLength, static_cast<unsigned char>(type));
}

Ptr Polyline(const Points& points) {
  // The parameter grows by 1 from point to point, so four points span 0 to 3.
  return MakeCurve(25, {0, static_cast<double>(Last(points.size()))},
                   static_cast<unsigned>(points.size()), Net(points, {}));
}

Ptr Composite(const std::vector<std::pair<Ptr, bool>>& curvesWithSense, bool isClosed,
              const Range& range) {
  // The pairs are copied into the callback, which may run long after the caller's list is gone.
  const Field curves = [=](PrcWriter& out, const Record&) {
    out.UInt(curvesWithSense.size());
    for (const auto& [curve, sense] : curvesWithSense) {
      WriteShared(out, curve);
      out.Bit(sense);
    }
  };
  return MakeCurve(15, range, curves, isClosed);
}

Ptr TransformedCurve(const Ptr& curve, const Ptr& mapping, const Range& range) {
  return MakeCurve(26, range, curve, Function(mapping));
}

Ptr EquationCurve(const Range& own, const Ptr& x, const Ptr& y, const Ptr& z, const Range& range) {
  // Whether z is written depends on In2d, which may come after this call. In 2D even the 0 for a
  // missing function must not appear.
  const Field onlyIn3d = [z](PrcWriter& out, const Record& owner) {
    if (owner.is3d) Function(z)(out, owner);
  };
  return MakeCurve(18, range, own.min, own.max, Function(x), Function(y), onlyIn3d);
}

Ptr Spline(unsigned degree, const Points& points, const std::vector<double>& knots,
           const std::vector<double>& weights) {
  // Make is enough, as WriteBody writes no range for a spline. A cubic with 4 points and 8 knots
  // starts with the degree 3, then 3 and 7 as the last indices.
  return Make(13, !weights.empty(), degree, Last(points.size()), Last(knots.size()),
              Net(points, weights), Doubles(knots), 0u, 0u);
}

// The coordinates of both, in turn.
static Field Interleaved(const PrcPoint& a, const PrcPoint& b) {
  return Doubles({a[0], b[0], a[1], b[1], a[2], b[2]});
}

Ptr Helix(const PrcPoint& start, const PrcPoint& axisPoint, const PrcPoint& axisDirection,
          double pitch, double growth, bool turning, const Range& range) {
  // The character tells the two forms of helix apart: 0 here, with a fixed pitch and growth, and 1
  // for the one with laws, which has other fields behind it.
  return MakeCurve(19, range, static_cast<unsigned char>(0), turning, start,
                   Interleaved(axisPoint, axisDirection), pitch, growth);
}

Ptr HelixWithLaws(const PrcPoint& origin, const PrcPoint& z, const PrcPoint& x,
                  const std::array<double, 4>& stored, const Ptr& radius, const Ptr& height,
                  const Ptr& angle, const Range& range) {
  return MakeCurve(19, range, static_cast<unsigned char>(1), true, origin, Interleaved(z, x),
                   stored, Function(radius), Function(height), Function(angle));
}

Ptr OffsetCurve(const Ptr& curve, const PrcPoint& planeNormal, double distance,
                const Range& range) {
  return MakeCurve(23, range, curve, planeNormal, distance);
}

Ptr CurveOnSurface(const Ptr& curveIn2d, const Ptr& surface, double tolerance, const Range& range) {
  // The surface must not be null. Its domain is copied now, so a later change to the surface's
  // domain does not reach this curve.
  return MakeCurve(16, range, tolerance, curveIn2d, surface, surface->domain.min,
                   surface->domain.max);
}

Ptr IntersectionCurve::Make() const {
  // A copy of the chart, because the callback outlives this object.
  const std::vector<ChartPoint> points = chart;
  const Field writeChart = [points](PrcWriter& out, const Record&) {
    out.UInt(points.size());
    for (const ChartPoint& p : points) {
      out.Point(p.point);
      PrcExact::Write(out, p.uv1);
      PrcExact::Write(out, p.uv2);
      out.Point(p.tangent);
      out.Double(p.parameter);
      out.Double(p.step);
      out.Char(p.flags);
    }
  };
  return MakeCurve(21, range, surface1, surface2, flag1, flag2,
                   NewerFlags(std::array<bool, 1>{newerFlag}), writeChart, start, end,
                   chordalTolerance, tolerance, lastFlag);
}

Ptr BlendBoundary::Make() const {
  return MakeCurve(12, range, blend, side, static_cast<unsigned>(points.size()), Net(points, {}),
                   tolerance, second, surface, NewerFlags(newerFlags), values, start, end);
}

// --- Surfaces ------------------------------------------------------------------------------------

Ptr Plane(const Domain& domain) { return MakeSurface(86, domain); }
Ptr Cylinder(double radius, const Domain& domain) { return MakeSurface(82, domain, radius); }
Ptr Cone(double radius, double halfAngle, const Domain& domain) {
  return MakeSurface(81, domain, radius, halfAngle);
}
Ptr Sphere(double radius, const Domain& domain) { return MakeSurface(88, domain, radius); }
Ptr Torus(double majorRadius, double minorRadius, const Domain& domain) {
  return MakeSurface(92, domain, majorRadius, minorRadius);
}

Ptr SplineSurface(unsigned degreeU, unsigned degreeV, unsigned countInV, const Points& points,
                  const std::vector<double>& knotsU, const std::vector<double>& knotsV,
                  const std::vector<double>& weights) {
  // The count in u follows from the other two: 12 points with 4 in v make 3 rows, so the last
  // indices are 2 and 3. `countInV` must not be 0 and should divide the number of points.
  return Make(80, !weights.empty(), degreeU, degreeV, Last(points.size() / countInV),
              Last(countInV), Last(knotsU.size()), Last(knotsV.size()), Net(points, weights),
              Doubles(knotsU), Doubles(knotsV), 0u, 0u);
}

Ptr Revolution(const Ptr& profile, const PrcPoint& origin, const PrcPoint& x, const PrcPoint& y,
               const Domain& domain, double tolerance) {
  return MakeSurface(89, domain, tolerance, origin, x, y, profile);
}
Ptr Extrusion(const Ptr& profile, const PrcPoint& direction, const Domain& domain) {
  return MakeSurface(90, domain, direction, profile);
}
Ptr FromCurves(const PrcPoint& origin, const Ptr& first, const Ptr& second, const Domain& domain) {
  return MakeSurface(91, domain, origin, first, second);
}
Ptr Ruled(const Ptr& first, const Ptr& second, const Domain& domain) {
  return MakeSurface(87, domain, first, second);
}
Ptr BlendOfCurves(const Ptr& centre, const Ptr& point, const Ptr& tangent, const Domain& domain) {
  return MakeSurface(77, domain, centre, point, tangent);
}
Ptr TransformedSurface(const Ptr& surface, const Ptr& mapping, const Domain& domain) {
  return MakeSurface(93, domain, surface, Function(mapping));
}
Ptr CylindricalCoordinates(const Ptr& surface, double tolerance, const Domain& domain) {
  return MakeSurface(83, domain, surface, tolerance);
}
Ptr OffsetSurface(const Ptr& surface, double distance, const Domain& domain) {
  return MakeSurface(84, domain, surface, distance);
}

Ptr RollingBall::Make() const {
  return MakeSurface(78, domain, surface1, edge1, surface2, edge2, spine, NewerFlags(newerFlags),
                     radius1, radius2, further1, further2, static_cast<unsigned char>(isLinearInV));
}

Ptr SampledFillet::Make() const {
  const SampledFillet fillet = *this;
  const Field content = [fillet](PrcWriter& out, const Record&) {
    // The sections are stored by column, not one after another: first all parameters, then all
    // numbers, then for each of the three derivatives the points of all sections followed by their
    // angles.
    const auto& sections = fillet.sections;
    out.Int(static_cast<int>(sections.size()));
    for (const Section& section : sections) out.Double(section.parameter);
    for (const Section& section : sections) out.Int(section.number);
    for (int derivative = 0; derivative < 3; ++derivative) {
      for (const Section& section : sections) {
        for (const PrcPoint& point : section.points[derivative]) out.Point(point);
      }
      for (const Section& section : sections) out.Double(section.angle[derivative]);
    }
    out.Double(fillet.reference);
    PrcExact::Write(out, fillet.values);
    for (const int value : fillet.integers) out.Int(value);
    out.Int(fillet.orientation);
    for (const unsigned char flag : fillet.flags) out.Char(flag);
    // Doubles writes no count of its own, so it goes ahead here.
    out.UInt(fillet.further.size());
    out.Doubles(fillet.further);
  };
  return MakeSurface(79, domain, content);
}

// --- Functions -----------------------------------------------------------------------------------

Ptr Polynomial(const std::vector<double>& coefficients) {
  return Make(902, static_cast<unsigned>(coefficients.size()), Doubles(coefficients));
}
Ptr Trigonometric(double amplitude, double phase, double frequency, double offset) {
  return Make(903, amplitude, phase, frequency, offset);
}
Ptr Fraction(const Ptr& numerator, const Ptr& denominator) {
  return Make(904, Function(numerator), Function(denominator));
}
Ptr ArcTangentOfCosine(double a, double b, double c, double d, double stored) {
  return Make(905, a, b, c, d, stored);
}
Ptr Combination(const std::vector<std::pair<double, Ptr>>& functions) {
  // Each term is its coefficient followed by the whole function, even if the same function occurs
  // twice.
  const Field terms = [functions](PrcWriter& out, const Record& owner) {
    out.UInt(functions.size());
    for (const auto& [coefficient, function] : functions) {
      out.Double(coefficient);
      Function(function)(out, owner);
    }
  };
  return Make(906, terms);
}
Ptr LinearMapping(const std::array<double, 9>& matrix, const PrcPoint& translation) {
  return Make(911, matrix, translation);
}
Ptr NonLinearMapping(const Ptr& left, const Ptr& right, double angleFactor, double second,
                     const std::array<int, 3>& integers) {
  return Make(912, Function(left), Function(right), angleFactor, second, integers[0], integers[1],
              integers[2]);
}

// --- Topology ------------------------------------------------------------------------------------

// A list with its count, each item with `rest` behind it.
template <class Items, class WriteItem>
static Field List(const Items& items, WriteItem writeItem) {
  // Both the items and the way to write them are copied, so the list may be a temporary.
  return [=](PrcWriter& out, const Record&) {
    out.UInt(items.size());
    for (const auto& item : items) writeItem(out, item);
  };
}
static Field List(const std::vector<Ptr>& items) { return List(items, WriteShared); }

Ptr Vertex(const PrcPoint& point, std::optional<double> tolerance) {
  return Make(144, point, Optional(tolerance));
}
Ptr MultipleVertex(const Points& points) {
  return Make(143, static_cast<unsigned>(points.size()), Net(points, {}));
}
Ptr WireEdge(const Ptr& curve, std::optional<Pair> interval) {
  return Make(145, curve, Optional(interval));
}
Ptr Edge(const Ptr& curve, const Ptr& start, const Ptr& end, std::optional<Pair> interval,
         std::optional<double> tolerance) {
  // An edge begins with the fields of a wire edge, and NewData(145) closes that part before the
  // vertices follow.
  return Make(146, curve, Optional(interval), NewData(145), start, end, Optional(tolerance));
}
Ptr CoEdge(const Ptr& edge, const Ptr& curveIn2d, int senseInLoop, int senseOf2d) {
  return Make(147, edge, curveIn2d, static_cast<unsigned char>(senseInLoop),
              static_cast<unsigned char>(senseOf2d));
}

Ptr Loop(const std::vector<Neighbours>& coedges, int senseOnSurface) {
  const auto writeCoedge = [](PrcWriter& out, const Neighbours& item) {
    WriteShared(out, item.coedge);
    // A neighbour is given by number alone, so it must have been begun earlier in the same
    // context, or be this very coedge; otherwise `at` throws. In a pair of coedges only the later
    // one can name the other.
    out.UInt(item.neighbour ? out.exactNumbers[2].at(item.neighbour.get()) : 0);
  };
  return Make(148, static_cast<unsigned char>(senseOnSurface), List(coedges, writeCoedge));
}

Ptr Face(const Ptr& surface, const std::vector<Ptr>& loops, int outerLoop,
         std::optional<std::array<double, 4>> domain, std::optional<double> tolerance) {
  const Field writeLoops = [=](PrcWriter& out, const Record&) {
    // The count and the outer loop both come before the first loop.
    out.UInt(loops.size());
    out.Int(outerLoop);
    for (const Ptr& loop : loops) WriteShared(out, loop);
  };
  return Make(149, surface, Optional(domain), Optional(tolerance), writeLoops);
}

Ptr Shell(const std::vector<std::pair<Ptr, int>>& facesWithSense, bool isClosed) {
  const auto writeFace = [](PrcWriter& out, const std::pair<Ptr, int>& face) {
    WriteShared(out, face.first);
    out.Char(static_cast<unsigned char>(face.second));
  };
  return Make(150, isClosed, List(facesWithSense, writeFace));
}
Ptr Connex(const std::vector<Ptr>& shells) { return Make(151, List(shells)); }

// Bodies have one more header: whether they store a box.
Ptr Brep(const std::vector<Ptr>& connexes, std::optional<std::array<double, 6>> box) {
  // The character announces the box, but the box itself comes last, behind the connexes, and is
  // therefore appended afterwards.
  const Ptr body = Make(154, static_cast<unsigned char>(box ? 1 : 0), NewData(152), List(connexes));
  if (box) body->fields.push_back(Value(*box));
  return body;
}
Ptr SingleWire(const Ptr& edge) {
  return Make(153, static_cast<unsigned char>(0), NewData(152), edge);
}
Ptr WireBody(const std::vector<Ptr>& edges) {
  return Make(157, static_cast<unsigned char>(0), NewData(152), List(edges));
}

// Puts all faces into one open shell, each with the sense 1.
Ptr Sheet(const std::vector<Ptr>& faces) {
  std::vector<std::pair<Ptr, int>> facesWithSense;
  for (const Ptr& face : faces) facesWithSense.emplace_back(face, 1);
  return Brep({Connex({Shell(facesWithSense, /*isClosed=*/false)})});
}

void Context::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/false);
  out.Char(behaviour);
  out.Double(granularity);
  out.Double(tolerance);
  for (const std::optional<double>& value : {smallestThickness, scale}) {
    out.Bit(value.has_value());
    if (value) out.Double(*value);
  }
  out.NewData(141);
  // Numbers hold within one context only. A record used in two contexts is written in full in
  // each, and a leftover number would point to something a reader has not met there.
  for (auto& numbers : out.exactNumbers) numbers.clear();
  out.UInt(bodies.size());
  // Bodies are written directly, without a bit or a number; a missing one becomes 0 and keeps its
  // place.
  for (const Ptr& body : bodies) body ? body->Write(out) : out.UInt(0);
}

// What the file tells of its bodies for readers that leave them out.
static void WriteSummary(PrcWriter& out, const Context& context) {
  out.UInt(context.bodies.size());
  for (const Ptr& body : context.bodies) {
    out.UInt(body ? body->code : 0);
    // Only these two kinds of body have the tolerance behind their code.
    if (body && (body->code == 155 || body->code == 156)) out.Double(context.tolerance);
  }
}

static void WriteGraphics(PrcWriter& out, const Context& context) {
  if (context.faceGraphics.empty()) return out.UInt(0);
  out.UInt(1);
  // The code of a face, the one kind of item that gets graphics here. The entries go by position,
  // so a face without graphics still takes one clear bit.
  out.UInt(149);
  out.UInt(context.faceGraphics.size());
  // Starts each context from the same values, so that graphics written earlier have no influence
  // on its first entry.
  out.lastGraphics = {0, 0, 1};
  for (const std::optional<PrcGraphics>& graphics : context.faceGraphics) {
    out.Bit(graphics.has_value());
    if (graphics) graphics->Write(out);
  }
}

// Replaces whatever content both sections had, so all contexts must come in one call. The contexts
// are copied, but their records are shared: a change to a record before the file is written still
// shows.
void Store(PrcFileStructure& file, const std::vector<Context>& contexts) {
  file.geometry.content = [contexts](PrcWriter& out) {
    out.UInt(contexts.size());
    for (const Context& context : contexts) context.Write(out);
  };
  file.extraGeometry.content = [contexts](PrcWriter& out) {
    out.UInt(contexts.size());
    for (const Context& context : contexts) {
      // Only versions after 7044 have the summary; the graphics are written for every version.
      if (out.Version() > 7044) WriteSummary(out, context);
      WriteGraphics(out, context);
    }
  };
}

std::vector<unsigned char> FileOf(const Context& context, unsigned version,
                                  const Fineness& fineness, double unit) {
  PrcModel model;
  // A unit of 1 is left as unknown instead of being stored.
  model.unitIsKnown = unit != 1;
  model.unit = unit;
  model.File().chordHeightRatio = fineness.chordHeightRatio;
  model.File().angleTolerance = fineness.angleTolerance;
  PrcPart& part = model.AddPart("part");
  for (unsigned i = 0; i < context.bodies.size(); ++i) {
    // Unlike Context::WriteBody, this needs every body to be there.
    const unsigned code = context.bodies[i]->code;
    const bool isBrep = code == 154 || code == 156;
    PrcCurveItem& item = isBrep ? part.items.Add<PrcBrepItem>() : part.items.Add<PrcCurveItem>();
    // Points to the body by context and position, both counted from 1: the second body of the only
    // context is {1, 2}.
    item.place = {1, i + 1};
  }
  Store(model.File(), {context});
  model.AddOccurrence("part", part);
  return model.Write(version);
}

std::vector<unsigned char> FileOf(const std::vector<Ptr>& bodies, unsigned version,
                                  double tolerance) {
  Context context;
  // One number serves as both granularity and tolerance; callers who need them to differ fill a
  // Context themselves.
  context.granularity = context.tolerance = tolerance;
  context.bodies = bodies;
  return FileOf(context, version);
}

}  // namespace PrcExact
