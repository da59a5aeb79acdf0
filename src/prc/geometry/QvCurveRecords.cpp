// How exact curves are read, kind by kind.  To read a further kind, write its function and its row.

#include <algorithm>
#include <cmath>
#include <utility>

#include "brep/QvTopoContext.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgEquationCurve.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/analytic/QvgHyperbola.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgParabola.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/analytic/QvgTransfoCurve.h"
#include "geometry/blends/QvgBBoundary.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/intersections/QvgSatOffIntCur.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgSplineNet.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/geometry/QvShapeRecord.h"
#include "prc/reading/QvKindTable.h"

namespace {

using CurvePtr = QvPtr<QvgCurve>;

// After this version intersection curves and the boundaries of blends have more flags.
constexpr unsigned int kLastVersionWithoutFlags = 7053;

// Collects what curves have in common while a record is read, since the curve itself can only be
// built once its own fields are known. ReadHeader fills the private fields, the reading function
// of the kind fills `param`, and Make puts both on the new curve.
class CurveRecord : public QvShapeRecord {
 public:
  using QvShapeRecord::QvShapeRecord;

  // What all curves begin with.  B-splines have no transform.
  int ReadHeader(bool hasTransform);

  // Makes a curve with all that was read before its own fields.  `param` was stored as a plain
  // mapping, and becomes one of the kind `paramType`.  Null when that cannot be.
  template <class Curve, class... Argument>
  QvPtr<Curve> Make(unsigned int paramType = kTypeParam1d, Argument&&... arguments) const {
    // The pointer owns the curve before Prepare sees it, so a curve that is refused is released on
    // return and the caller gets null.
    const QvPtr<Curve> curve = new Curve(std::forward<Argument>(arguments)...);
    return Prepare(*curve, paramType) ? curve : nullptr;
  }
  void SetHeader(QvgCurve& curve) const;

  bool Is3d() const { return m_is3d; }

  QvgParam1d param;

 private:
  bool Prepare(QvgCurve& curve, unsigned int paramType) const;

  bool m_is3d = true;
  bool m_isPlaced = false;
  QvgTransform m_transform;
};

// The order is that of the record. The dimension must be known before the transform, because
// Deserialize2 is told whether it reads a 3d one.
int CurveRecord::ReadHeader(bool hasTransform) {
  if (!ReadBaseData() || !Read(m_is3d)) return 0;
  if (!Reader().CheckSchemaForNewData(kPrcGeomCurve)) return 0;
  // A B-spline record goes on with its own fields here. Asking it for a placement would take the
  // first of them and shift everything behind it.
  if (!hasTransform) return 1;
  if (!Read(m_isPlaced)) return 0;
  return !m_isPlaced || m_transform.Deserialize2(&Reader(), m_is3d);
}

void CurveRecord::SetHeader(QvgCurve& curve) const {
  SetBaseData(curve);
  if (!m_is3d) curve.ConvertTo2D();
  if (m_isPlaced) curve.SetTransform(m_transform);
}

// One sum tests all four numbers: a NaN or an infinity in any of them leaves the sum not finite,
// as even inf + -inf gives NaN. Finite numbers whose sum overflows, such as 1e308 + 1e308, are
// refused too. The header goes on before the parameter, and a mapping that cannot become
// `paramType` refuses the curve.
bool CurveRecord::Prepare(QvgCurve& curve, unsigned int paramType) const {
  const double numbers = param.GetMin() + param.GetMax() + param.GetCoeffA() + param.GetCoeffB();
  if (!std::isfinite(numbers)) return false;
  SetHeader(curve);
  QvPtr<QvgParam1d> made;
  if (QvFailed(param.ReconstructFromType(paramType, 0.0, 0.0, QvOut(made)))) return false;
  return !QvFailed(curve.SetParam(*made));
}

// ---- Kinds with a formula ----------------------------------------------------------------------

int ReadLine(CurveRecord& record, CurvePtr& curve) {
  if (!record.Read(record.param)) return 0;
  // The result tells whether the record could be read, not whether a curve came of it. When Make
  // refuses, `curve` stays null and the result is still 1, so that the reader can go on behind
  // this record. The other kinds keep the same rule.
  curve = record.Make<QvgLine>();
  return 1;
}

int ReadCircle(CurveRecord& record, CurvePtr& curve) {
  double radius = 0.0;
  if (!record.Read(record.param, radius)) return 0;
  // The stored mapping becomes one of an angle here, not the plain default of Make. If that fails
  // there is no circle, but the record counts as read.
  if (const auto circle = record.Make<QvgCircle>(kTypeAngleRadParam1d)) {
    circle->SetRadii(radius, radius);
    curve = circle;
  }
  return 1;
}

int ReadEllipse(CurveRecord& record, CurvePtr& curve) {
  double radius1 = 0.0, radius2 = 0.0;
  if (!record.Read(record.param, radius1, radius2)) return 0;
  if (const auto ellipse = record.Make<QvgEllipse>(kTypeAngleRadParam1d)) {
    ellipse->SetRadii(radius1, radius2);
    curve = ellipse;
  }
  return 1;
}

int ReadHyperbola(CurveRecord& record, CurvePtr& curve) {
  double axis1 = 0.0, axis2 = 0.0;
  char type = 0;
  if (!record.Read(record.param, axis1, axis2, type)) return 0;
  if (const auto hyperbola = record.Make<QvgHyperbola>()) {
    // Only 0 means by height; any other value, 1 as well as 7, is taken as by angle.
    hyperbola->SetData(axis1, axis2, type == 0 ? kHyperbolaByHeight : kHyperbolaByAngle);
    curve = hyperbola;
  }
  return 1;
}

int ReadParabola(CurveRecord& record, CurvePtr& curve) {
  double focalLength = 0.0;
  char type = 0;
  if (!record.Read(record.param, focalLength, type)) return 0;
  if (const auto parabola = record.Make<QvgParabola>()) {
    // Here 0 means by length and any other value by height, so the numbers do not mean the same as
    // for a hyperbola.
    parabola->SetData(focalLength, type == 0 ? kParabolaByLength : kParabolaByHeight);
    curve = parabola;
  }
  return 1;
}

int ReadPolyLine(CurveRecord& record, CurvePtr& curve) {
  QvTStructArray<QvgVector3d> points;
  unsigned int count = 0;
  if (!record.Read(record.param, count)) return 0;
  // `count` is the number of points itself, not the index of the last one as in a B-spline. A 2d
  // polyline stores no z.
  if (!QvReadPointsAndWeights(record.Reader(), count, record.Is3d(), points, nullptr)) return 0;
  if (const auto polyLine = record.Make<QvgPolyLine>()) {
    polyLine->GetPoints() = points;
    curve = polyLine;
  }
  return 1;
}

// Two kinds: one with a constant pitch, one whose radius, height and angle are functions.
int ReadHelix(CurveRecord& record, CurvePtr& curve) {
  enum { kConstantPitch = 0, kVariablePitch = 1 };
  char kind = 0;
  bool orientation = false;
  QvgVector3d first, a, b;
  if (!record.Read(record.param, kind)) return 0;
  // An unknown kind has to fail instead of giving a null curve: the fields that follow depend on
  // it, so the end of the record could not be found.
  if (kind != kConstantPitch && kind != kVariablePitch) return record.Reader().Fail();
  // The coordinates of `a` and `b` alternate in the record. The numbers 1 2 3 4 5 6 give a = (1,
  // 3, 5) and b = (2, 4, 6).
  if (!record.Read(orientation, first, a.x, b.x, a.y, b.y, a.z, b.z)) return 0;
  QvPtr<QvgHelix> helix;
  if (kind == kConstantPitch) {
    double pitch = 0.0, growth = 0.0;
    if (!record.Read(pitch, growth)) return 0;
    helix = record.Make<QvgHelix>(kTypeParam1d, orientation, first, a, b, pitch, growth);
  } else {
    double n[4] = {};
    QvPtr<QvgMathFunction1d> radius, height, angle;
    if (!record.Read(n[0], n[1], n[2], n[3], radius, height, angle)) return 0;
    // Release gives the functions up to the constructor, which has run before Make can refuse the
    // helix. A function may be null here, if the record holds none or one of another kind.
    helix = record.Make<QvgHelix>(kTypeParam1d, orientation, first, a, b, radius.Release(),
                                  height.Release(), angle.Release(), n);
  }
  // A helix that cannot be initialized is dropped, yet the record was read to its end and so the
  // result is 1.
  if (helix && !QvFailed(helix->Initialize())) curve = helix;
  return 1;
}

int ReadEquationCurve(CurveRecord& record, CurvePtr& curve) {
  QvgInterval interval;
  QvPtr<QvgMathFunction1d> x, y, z;
  // A 2d curve has no third function in its record. `z` then stays null and is handed on as null.
  if (!record.Read(record.param, interval, x, y) || (record.Is3d() && !record.Read(z))) return 0;
  if (const auto equation = record.Make<QvgEquationCurve>()) {
    equation->SetData(interval, x.Release(), y.Release(), z.Release());
    curve = equation;
  }
  return 1;
}

// ---- B-splines ---------------------------------------------------------------------------------

int ReadBSplineCurve(CurveRecord& record, CurvePtr& curve) {
  QvDeserialization& reader = record.Reader();
  bool isRational = false;
  unsigned int degree = 0, lastPoint = 0, lastKnot = 0;
  if (!reader.Read(isRational, degree, lastPoint, lastKnot)) return 0;
  QvgSplineNet net;
  net.u.degree = degree;
  // The record gives the index of the last pole, so 3 stands for four poles; knots are counted the
  // same way. Adding 1ULL widens the sum: with 4294967295 an unsigned int would wrap to 0 and
  // nothing would be read.
  if (!QvReadPointsAndWeights(reader, 1ULL + lastPoint, record.Is3d(), net.poles,
                              isRational ? &net.weights : nullptr)) {
    return 0;
  }
  if (!QvReadKnots(reader, 1ULL + lastKnot, net.u.knots, net.u.mults)) return 0;
  unsigned int knotType = 0, form = 0;  // what the writer knew about them
  if (!reader.Read(knotType, form)) return 0;

  const QvPtr<QvgBSplineCurve> spline = new QvgBSplineCurve;
  // Make is passed over because this kind has no `param` in its record, and Prepare would set one
  // that was never read. The spline takes its parameter from the knots, so only the header is set.
  record.SetHeader(*spline);
  if (!QvFailed(spline->CreateFromNet(net, record.Is3d() ? 3 : 2, /*periodic=*/nullptr))) {
    curve = spline;
  }
  return 1;
}

// ---- Curves made of others ---------------------------------------------------------------------

// What goes round repeats, so that edges may run over its end.  The stored mapping doesn't tell.
void LetRepeat(const QvgInterval& period, const QvgParam1d& stored, QvgCurve& curve) {
  QvPtr<QvgParam1d> around;
  // When no periodic mapping can be made, the curve keeps the one that it got from Make.
  if (!QvFailed(stored.ReconstructFromType(kTypePeriodicParam1d, period.Min(), period.Length(),
                                           QvOut(around)))) {
    curve.SetParam(*around);
  }
}
void LetRepeatLike(const QvgCurve& base, const QvgParam1d& stored, QvgCurve& curve) {
  // The whole interval of the base is taken as one period. For a base that runs from 0 to 4 the
  // curve repeats every 4.
  if (base.IsPeriodic()) LetRepeat(base.GetInterval(), stored, curve);
}

int ReadCompositeCurve(CurveRecord& record, CurvePtr& curve) {
  if (!record.Read(record.param)) return 0;
  // The chain is made before its parts are read and may be null. The parts are read all the same,
  // to reach the end of the record.
  const auto chain = record.Make<QvgCompositeCurve>();
  bool isWhole = chain != nullptr;
  const auto readPart = [&] {
    CurvePtr part;
    bool isForward = false;
    if (!record.Read(part, isForward)) return 0;
    // One missing part spoils the chain for good. Later parts are still read but no longer
    // appended, as a chain with a gap would have its parameters shifted.
    isWhole = isWhole && part;
    if (isWhole) chain->AppendStored(part, isForward);
    return 1;
  };
  bool isClosed = false;
  if (!record.Reader().ReadList(readPart) || !record.Read(isClosed)) return 0;
  if (!isWhole || chain->CurveCount() == 0) return 1;
  chain->SetClosedChain(isClosed);
  curve = chain;

  // What only says that it is closed would jump at its end.
  const QvContextSerialData* const context = record.Reader().CurrentContext();
  // Without a context or a topological context the tolerance is 1e-6, which is also the least it
  // can be: 1e-9 becomes 1e-6, while 1e-3 stays.
  const double tolerance = std::max(context && context->TopoContext()
                                        ? context->TopoContext()->GetTolerance() : 0.0, 1e-6);
  if (isClosed && chain->IsClosed(&tolerance)) {
    // Each part takes one unit of the chain's parameter, so a closed chain of four curves gets the
    // period from 0 to 4.
    LetRepeat({0.0, static_cast<double>(chain->CurveCount())}, record.param, *chain);
  }
  return 1;
}

int ReadTransfoCurve(CurveRecord& record, CurvePtr& curve) {
  CurvePtr base;
  QvPtr<QvgMathFunction3d> map;
  if (!record.Read(record.param, base, map)) return 0;
  if (!base) return 1;
  if (const auto mapped = record.Make<QvgTransfoCurve>()) {
    mapped->SetData(base, map);
    // The mapped curve runs with the parameter of its base, so it goes round exactly when the base
    // does.
    LetRepeatLike(*base, record.param, *mapped);
    curve = mapped;
  }
  return 1;
}

int ReadOffsetCurve(CurveRecord& record, CurvePtr& curve) {
  CurvePtr base;
  QvgVector3d normal;
  double distance = 0.0;
  if (!record.Read(record.param, base, normal, distance)) return 0;
  // Reading the base has counted it once already. With this second count an offset weighs twice
  // its base plus one, so offsets nested on a simple curve weigh 3, 7, 15 and so on.
  record.Count(base);
  // ReadRecord tests the size too, but only after this function has returned. Here the test has to
  // come before Initialize, which would already work on the costly base.
  if (!base || QvShapeRecord::IsTooLarge(record.Size(/*isChain=*/false))) return 1;
  const auto offset = record.Make<QvgSatOffIntCur>(kTypeParam1d, base, distance, normal);
  if (!offset) return 1;
  LetRepeatLike(*base, record.param, *offset);
  if (!QvFailed(offset->Initialize(/*tolerance=*/0.0))) curve = offset;
  return 1;
}

int ReadCurveOnSurface(CurveRecord& record, CurvePtr& curve) {
  double tolerance = 0.0;
  CurvePtr curveUV;
  QvPtr<QvgSurface> surface;
  QvgDomain domain;  // the surface knows its own
  // `domain` is read only to get past it. A missing curve or surface is looked for after that,
  // when the whole record has been consumed.
  if (!record.Read(record.param, tolerance, curveUV, surface, domain)) return 0;
  if (!curveUV || !surface) return 1;
  if (const auto drawn = record.Make<QvgSatCrvOnSurf>(kTypeParam1d, surface, curveUV)) {
    LetRepeatLike(*curveUV, record.param, *drawn);
    drawn->Initialize(tolerance, /*setParameterMapping=*/false);  // without one it still has points
    curve = drawn;
  }
  return 1;
}

// ---- Intersections -----------------------------------------------------------------------------

int ReadChartPoint(CurveRecord& record, QvgChartPoint& point) {
  double parameterPerLength = 0.0;  // follows from the points
  char flags = 0;
  if (!record.Read(point.point, point.uv[0], point.uv[1], point.tangent, point.parameter,
                   parameterPerLength, flags)) {
    return 0;
  }
  // Where char is signed, a stored 0xFF would arrive as -1; the cast makes it 255 before it is
  // widened.
  point.SetFlags(static_cast<unsigned char>(flags));
  return 1;
}

int ReadLimit(CurveRecord& record, QvgIntersectionCurveLimit& limit) {
  QvgVector3d point;
  unsigned int type = 0;
  if (!record.Read(point, type)) return 0;
  // Types 0 to 3 are taken as they are. A higher one, such as 7, becomes a plain limit and keeps
  // its point, so it costs neither the curve nor the rest of the record.
  limit = {point, type > 3 ? kLimitPlain : EIntersectionLimitType(type)};
  return 1;
}

int ReadIntersectionCurve(CurveRecord& record, CurvePtr& curve) {
  QvPtr<QvgSurface> surface1, surface2;
  bool sense1 = false, sense2 = false, flag = false, hasGivenParameters = false;
  if (!record.Read(record.param, surface1, surface2, sense1, sense2)) return 0;
  // Version 7053 still lacks this flag and 7054 has it. Reading it from an older file would shift
  // the chart that follows; there it stays false.
  if (record.Reader().FileVersion() > kLastVersionWithoutFlags && !record.Read(flag)) return 0;
  QvSArray<QvgChartPoint> chart;
  const auto readPoint = [&] {
    QvgChartPoint point;
    if (!ReadChartPoint(record, point)) return 0;
    chart.Add(point);
    return 1;
  };
  QvgIntersectionCurveLimit start, end;
  double chordTolerance = 0.0, angleTolerance = 0.0;
  if (!record.Reader().ReadList(readPoint) || !ReadLimit(record, start) ||
      !ReadLimit(record, end) || !record.Read(chordTolerance, angleTolerance, hasGivenParameters)) {
    return 0;
  }
  // Tested only now, when all fields have been consumed. A single chart point does not span a
  // curve, so at least two are needed.
  if (!surface1 || !surface2 || chart.GetSize() < 2) return 1;
  const auto made = record.Make<QvgIntersectionCurve>(kTypeParam1d, surface1, surface2, sense1,
                                                      sense2);
  if (!made) return 1;
  // The points are moved, not copied, so `chart` must not be used after this line.
  made->ChartPoint() = std::move(chart);
  made->SetLimits(start, end);
  made->SetTolerances(chordTolerance, angleTolerance);
  made->SetGivenParametrisation(hasGivenParameters);
  made->SetExtraBoolean(flag);
  // Make has already set a parameter from the same mapping. The chart needs its own step, and the
  // curve is given out only if that succeeds.
  if (!QvFailed(made->SetChartParam(record.param))) curve = made;
  return 1;
}

// ---- Fillets -----------------------------------------------------------------------------------

int ReadBlendBoundary(CurveRecord& record, CurvePtr& curve) {
  QvPtr<QvgSurface> surface, further;
  int side = 0;
  QvgBBoundary::Stored stored;
  const auto readPoint = [&] {
    QvgVector3d point;
    if (!record.Read(point)) return 0;
    stored.chartPoints.Add(point);
    return 1;
  };
  if (!record.Read(record.param, surface, side) || !record.Reader().ReadList(readPoint)) return 0;
  if (!record.Read(stored.tolerances[0], stored.tolerances[1], further)) return 0;
  // In files up to version 7053 the three flags are absent and keep what Stored begins with. The
  // first is turned round only when it was read.
  if (record.Reader().FileVersion() > kLastVersionWithoutFlags) {
    if (!record.Read(stored.flags[0], stored.flags[1], stored.flags[2])) return 0;
    stored.flags[0] = !stored.flags[0];  // files state the opposite
  }
  if (!record.Read(stored.parameters[0], stored.parameters[1]) ||
      !ReadLimit(record, stored.start) || !ReadLimit(record, stored.end)) {
    return 0;
  }
  stored.surface = further;

  // The surface is read as one of any kind, and only here must it be a blend. Another kind, or a
  // side other than 0 and 1, leaves the curve null without failing the file.
  const QvCstPtr<QvgBlendXt> blend = QvCast<QvgBlendXt>(surface.Value());
  if (!blend || (side != 0 && side != 1)) return 1;
  const auto edge = record.Make<QvgBBoundary>();
  if (!edge) return 1;
  edge->SetData(blend, side);
  edge->SetStored(stored);
  // Along a fillet that closes, the edge goes round as the fillet does.
  const QvgParam1d* const along = blend->GetParam()->GetUParam(/*analyticOrder=*/true);
  double period = 0.0;
  // No period means that the fillet does not close, and the edge keeps the parameter from Make.
  if (along && !QvFailed(along->GetPeriod(period))) {
    QvPtr<QvgParam1d> round;
    record.param.ReconstructFromType(kTypePeriodicParam1d, along->GetMin(), period, QvOut(round));
    // The outcome is judged by `round` being null. Unlike in LetRepeat, an edge that ought to go
    // round but cannot is dropped.
    if (!round || QvFailed(edge->SetParam(*round))) return 1;
  }
  curve = edge;
  return 1;
}

// ReadInPlace and QvSkipCurve both look a code up here. The code of the row also names the schema
// whose newer data ReadRecord passes over after the kind's own fields.
const struct CurveRow {
  unsigned int code;
  int (*read)(CurveRecord& record, CurvePtr& curve);
} kCurves[] = {
    {kPrcGeomBBoundary, ReadBlendBoundary},
    {kPrcGeomBSplineCurve, ReadBSplineCurve},
    {kPrcGeomCircle, ReadCircle},
    {kPrcGeomCompositeCurve, ReadCompositeCurve},
    {kPrcGeomSatCrvOnSurf, ReadCurveOnSurface},
    {kPrcGeomEllipse, ReadEllipse},
    {kPrcGeomEquationCurve, ReadEquationCurve},
    {kPrcGeomHelix, ReadHelix},
    {kPrcGeomHyperbola, ReadHyperbola},
    {kPrcGeomIntersectionCurve, ReadIntersectionCurve},
    {kPrcGeomLine, ReadLine},
    {kPrcGeomSatOffIntCur, ReadOffsetCurve},
    {kPrcGeomParabola, ReadParabola},
    {kPrcGeomPolyLine, ReadPolyLine},
    {kPrcGeomTransfoCurve, ReadTransfoCurve},
};

// Reads the record behind its type code.
int ReadRecord(QvDeserialization& reader, const CurveRow& row, CurvePtr& curve,
               QvContextSerialData::ShapeSize& size) {
  CurveRecord record(reader);
  if (!record.ReadHeader(/*hasTransform=*/row.code != kPrcGeomBSplineCurve)) return 0;
  // The function of the row must consume exactly the fields of its kind, because the newer data is
  // looked for right behind them.
  if (!row.read(record, curve) || !reader.CheckSchemaForNewData(row.code)) return 0;
  size = record.Size(/*isChain=*/row.code == kPrcGeomCompositeCurve);
  // A shape that is too large becomes null, but it was read completely and the file goes on.
  if (QvShapeRecord::IsTooLarge(size)) curve = nullptr;
  return 1;
}

int ReadInPlace(QvDeserialization& reader, CurvePtr& curve) {
  // Lives until the function returns, so curves inside this one are read at a deeper level.
  // Nesting that is not granted fails the reading.
  const QvDeserialization::Nesting nesting(reader);
  unsigned int code = 0;
  if (!nesting) return reader.Fail();
  if (!reader.Read(code)) return 0;
  // Code 0 is a null curve. It takes no number, so later references are not shifted by it.
  if (code == 0) return 1;
  const CurveRow* const row = QvFindRow(kCurves, code);
  if (!row && !reader.CheckSchemaForNewData(code)) return 0;
  QvContextSerialData* const context = reader.CurrentContext();
  // The number is taken before the contents are read, so a composite curve comes before its parts:
  // if it is 5, two simple parts become 6 and 7. An unknown kind takes a number as well, or every
  // later reference would miss by one.
  const unsigned int number = context ? context->AddPtrToIdReferenceCurve(nullptr, 0) : 0;
  if (!row) return 1;

  QvContextSerialData::ShapeSize size;
  if (!ReadRecord(reader, *row, curve, size)) return 0;
  if (context && curve) {
    // Fills the place reserved above. A curve that came out null leaves it empty, and references
    // to it then give null.
    context->AddPtrToIdReferenceCurve(curve, number);
    context->SetSizeOf(curve, size);
  }
  return 1;
}

}  // namespace

int QvDeserialization::DeserializePtrCurve(QvPtr<QvgCurve>& curve) {
  curve = nullptr;
  bool isReference = false;
  if (!Read(isReference)) return 0;
  if (!isReference) return ReadInPlace(*this, curve);
  unsigned int number = 0;
  if (!Read(number)) return 0;
  // Without a context a reference cannot be looked up. It has been consumed, though, so the result
  // is a null curve and not a failure.
  if (const QvContextSerialData* context = CurrentContext()) {
    curve = context->GetPtrFromIdReferenceCurve(number);
  }
  return 1;
}

int QvSkipCurve(QvDeserialization& reader, unsigned int code, bool& isKnown, bool& is3d) {
  if (code == kPrcCurveFamily) {
    // A newer kind, of which only this much is certain.
    isKnown = true;
    // The header and the mapping are read as for a kind with a transform, and `is3d` is set in
    // this branch alone.
    CurveRecord record(reader);
    if (!record.ReadHeader(/*hasTransform=*/true) || !record.Read(record.param)) return 0;
    is3d = record.Is3d();
    return 1;
  }
  const CurveRow* const row = QvFindRow(kCurves, code);
  isKnown = row != nullptr;
  CurvePtr curve;
  QvContextSerialData::ShapeSize size;
  // The curve is built as usual and dropped on return. For an unknown code the result is 0 with
  // `isKnown` false, which tells it from a damaged record of a known kind.
  return row && ReadRecord(reader, *row, curve, size);
}
