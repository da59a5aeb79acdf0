// How exact surfaces are read, kind by kind.  To read a further kind, write its function and its
// row.

#include <cmath>

#include "geometry/analytic/QvgBlendProeNeu.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgCylindricalSurface.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfFromCurves.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/analytic/QvgTransfoSurface.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/blends/QvgGenericFilletCatia.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/blends/QvgRuledSurface.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "prc/geometry/QvShapeRecord.h"
#include "prc/reading/QvKindTable.h"

namespace {

using SurfacePtr = QvPtr<QvgSurface>;

// After this version rolling-ball blends have more flags.
constexpr unsigned int kLastVersionWithoutFlags = 7053;

// Holds what stands before a surface's own fields until the surface can be made. ReadHeader comes
// first, then the fields of the kind, then Make. A plane calls ReadPlace in between, since its
// header has no place. A B-spline does without Make and takes the base data alone.
class SurfaceRecord : public QvShapeRecord {
 public:
  using QvShapeRecord::QvShapeRecord;

  // What all surfaces begin with.  B-splines and planes have neither transform nor parameters
  // there.
  int ReadHeader(bool hasPlace);
  // The place and the parameters of a plane.
  int ReadPlace();

  // Makes a surface with all that was read before its own fields.  Both parameters were stored as
  // plain mappings, and become ones of these kinds (see QvgParam2d::ReconstructFromType).  Null
  // when that cannot be.
  template <class Surface>
  QvPtr<Surface> Make(unsigned int typeU = kTypeParam1d, unsigned int typeV = kTypeParam1d,
                      double startV = 0.0) const {
    const QvPtr<Surface> surface = new Surface;
    // A null result says nothing about the reader: callers have read their fields before they come
    // here, so the next record is still found.
    return Prepare(*surface, typeU, typeV, startV) ? surface : nullptr;
  }
  using QvShapeRecord::SetBaseData;

 private:
  // The domain, and how the parameters of the file become those of the shape beneath.
  int ReadParameters();
  bool Prepare(QvgSurface& surface, unsigned int typeU, unsigned int typeV, double startV) const;

  // While this is false the surface keeps the transform it was created with.
  bool m_isPlaced = false;
  QvgTransform m_transform;
  // Stays false for a plane, because ReadPlace finds no such flag in the file.
  bool m_isSwapped = false;
  QvgDomain m_domain;
  // Factor and offset of the mapping, x for u and y for v: a parameter t of the file becomes a * t
  // + b.
  QvgVector2d m_a, m_b;
};

// Takes the common part in file order. The schema check stands between the base data and the
// transform, because fields that a newer format adds to the common base follow the base data
// directly.
int SurfaceRecord::ReadHeader(bool hasPlace) {
  if (!ReadBaseData() || !Reader().CheckSchemaForNewData(kPrcGeomSurface)) return 0;
  if (!hasPlace) return 1;
  if (!Read(m_isPlaced)) return 0;
  // The transform is in the file only when the flag before it says so; reading it regardless would
  // eat the fields that follow.
  if (m_isPlaced && !m_transform.Deserialize2(&Reader(), /*is3d=*/true)) return 0;
  return Read(m_isSwapped) && ReadParameters();
}

// For planes these are fields of the kind itself. There is no flag in front of the transform, so
// it is read in any case and counts as placed.
int SurfaceRecord::ReadPlace() {
  m_isPlaced = true;
  return m_transform.Deserialize2(&Reader(), /*is3d=*/true) && ReadParameters();
}

int SurfaceRecord::ReadParameters() { return Read(m_domain, m_a, m_b); }

bool SurfaceRecord::Prepare(QvgSurface& surface, unsigned int typeU, unsigned int typeV,
                            double startV) const {
  // One sum tests all eight numbers: an infinity or a NaN in any of them carries through, and
  // opposite infinities add up to NaN. Finite numbers so large that the sum overflows are refused
  // too.
  const QvgVector2d numbers = m_domain.Min() + m_domain.Max() + m_a + m_b;
  if (!std::isfinite(numbers.x + numbers.y)) return false;
  SetBaseData(surface);
  if (m_isPlaced) surface.SetTransform(m_transform);
  // Each direction pairs its range with its own factor and offset. A range of 0.5 to 2 with factor
  // -1 and offset 2.5 runs from 2 back to 0.5.
  const QvgParam1d u(m_domain.Range(0), m_a.x, m_b.x), v(m_domain.Range(1), m_a.y, m_b.y);
  QvgParam2d param = m_isSwapped ? QvgParam2d(v, u) : QvgParam2d(u, v);
  if (m_isSwapped) param.SwapUV();  // the file tells both in the user's order
  // The conversion works on a local mapping, so the surface is given its parameters only once they
  // have become the kinds it needs.
  if (QvFailed(param.ReconstructFromType(typeU, 0.0, typeV, startV))) return false;
  surface.SetParam(param);
  return true;
}

// Lets one direction of a surface repeat like the curve that runs along it.  Where a direction goes
// round, one turn is all of it, and threads pass its seam.  Files may tell more: a box round UV
// curves, which begin in any turn.
void RepeatLike(const QvgCurve* curve, bool analyticU, QvgSurface& surface) {
  // Without a curve, or with one that has no parameters, the surface keeps what the file told.
  if (!curve || !curve->GetParam()) return;
  // Changes the parameters that the surface already holds, so this has to come after Make, which
  // sets them.
  QvgParam2d& param = *surface.GetParam();
  // `analyticU` names the direction of the curve: true where it runs along the surface's own U,
  // false where it runs along V.
  param.ReconstructLike(analyticU, *curve->GetParam());
  param.SetParam(*param.GetUParam(false), *param.GetVParam(false));  // each knows one turn
}

// ---- Kinds with a formula ----------------------------------------------------------------------

int ReadPlane(SurfaceRecord& record, SurfacePtr& surface) {
  if (!record.ReadPlace()) return 0;
  surface = record.Make<QvgPlane>();
  return 1;
}

// The pattern of the kinds below: read every field first, then make the shape. 0 means that
// reading failed. 1 with a null surface means that the record was read but gave no shape.
int ReadCylinder(SurfaceRecord& record, SurfacePtr& surface) {
  double radius = 0.0;
  if (!record.Read(radius)) return 0;
  // U is an angle round the axis; V keeps the plain mapping, as it runs along the axis.
  if (const auto cylinder = record.Make<QvgCylinder>(kTypeAngleRadParam1d)) {
    cylinder->SetRadius(radius);
    surface = cylinder;
  }
  return 1;
}

int ReadCone(SurfaceRecord& record, SurfacePtr& surface) {
  double radius = 0.0, halfAngle = 0.0;
  if (!record.Read(radius, halfAngle)) return 0;
  // As on a cylinder, U alone is an angle.
  if (const auto cone = record.Make<QvgCone>(kTypeAngleRadParam1d)) {
    cone->SetBotRadius(radius);
    cone->SetSemiAngle(halfAngle);
    surface = cone;
  }
  return 1;
}

int ReadSphere(SurfaceRecord& record, SurfacePtr& surface) {
  double radius = 0.0;
  if (!record.Read(radius)) return 0;
  // Both directions are angles, but they begin in different places: U at 0, and V at minus a
  // quarter turn, so that V = 0 is the equator and the poles lie at either end.
  if (const auto sphere = record.Make<QvgSphere>(kTypeAngleRadParam1d, kTypeAngleRadParam1d,
                                                 /*startV=*/-QvgMath::Pi_2())) {
    sphere->SetRadius(radius);
    surface = sphere;
  }
  return 1;
}

int ReadTorus(SurfaceRecord& record, SurfacePtr& surface) {
  double majorRadius = 0.0, minorRadius = 0.0;
  if (!record.Read(majorRadius, minorRadius)) return 0;
  // Both directions are full circles here, so both are angles that begin at 0, which is the
  // default start for V.
  if (const auto torus = record.Make<QvgTorus>(kTypeAngleRadParam1d, kTypeAngleRadParam1d)) {
    torus->SetMajorRadius(majorRadius);
    torus->SetMinorRadius(minorRadius);
    surface = torus;
  }
  return 1;
}

// ---- B-splines ---------------------------------------------------------------------------------

int ReadBSplineSurface(SurfaceRecord& record, SurfacePtr& surface) {
  QvDeserialization& reader = record.Reader();
  bool isRational = false;
  // The file stores the last index of points and knots, not how many there are: lastU = 3 means 4
  // points along U.
  unsigned int degreeU = 0, degreeV = 0, lastU = 0, lastV = 0, lastKnotU = 0, lastKnotV = 0;
  if (!reader.Read(isRational, degreeU, degreeV, lastU, lastV, lastKnotU, lastKnotV)) return 0;
  QvTStructArray<QvgVector3d> points;
  QvTArray<double> weights, knotsU, knotsV;
  QvTArray<unsigned int> multiplicitiesU, multiplicitiesV;
  // Null for a spline without weights. It tells the reading of points that none are stored, and
  // later tells the spline that it is not rational.
  QvTArray<double>* const usedWeights = isRational ? &weights : nullptr;
  // Added in 64 bits, so a last index of 2^32 - 1 gives 2^32 and not 0. If both counts are that
  // large, ~0ULL / countV is 2^32 - 1, less than countU, and the product below is replaced by the
  // largest number.
  const unsigned long long countU = 1ULL + lastU, countV = 1ULL + lastV;
  // 2^32 times 2^32 would count as none.
  const unsigned long long count = countU > ~0ULL / countV ? ~0ULL : countU * countV;
  if (!QvReadPointsAndWeights(reader, count, /*is3d=*/true, points, usedWeights)) return 0;
  // Knots come back with equal neighbours merged: 0 0 0 1 1 1 becomes the knots 0 and 1 with the
  // multiplicities 3 and 3, the form that CreateFromData is given.
  if (!QvReadKnots(reader, 1ULL + lastKnotU, knotsU, multiplicitiesU)) return 0;
  if (!QvReadKnots(reader, 1ULL + lastKnotV, knotsV, multiplicitiesV)) return 0;
  unsigned int knotType = 0, form = 0;  // what the writer knew about them
  if (!reader.Read(knotType, form)) return 0;

  // Created directly rather than by Make, because the header of a B-spline has no transform and no
  // mapping to apply.
  const QvPtr<QvgBSplineSurface> spline = new QvgBSplineSurface;
  record.SetBaseData(*spline);
  // Points, knots and degrees that do not fit together are for CreateFromData to refuse; the
  // surface then stays null and reading goes on.
  if (!QvFailed(spline->CreateFromData(points, usedWeights, knotsU, knotsV, multiplicitiesU,
                                       multiplicitiesV, degreeU, degreeV, /*uPeriodic=*/nullptr,
                                       /*vPeriodic=*/nullptr))) {
    surface = spline;
  }
  return 1;
}

// ---- Surfaces made of curves -------------------------------------------------------------------

int ReadSurfOfRevolution(SurfaceRecord& record, SurfacePtr& surface) {
  double tolerance = 0.0;
  QvgAxis2Placement axis;
  QvPtr<QvgCurve> profile;
  if (!record.Read(tolerance, axis, profile)) return 0;
  // U is the angle of the turn, so the profile runs along V, and it is V that may repeat like it.
  if (const auto revolution = record.Make<QvgSurfOfRevolution>(kTypeAngleRadParam1d)) {
    revolution->SetTolerance(tolerance);
    revolution->SetAxis(axis);
    revolution->SetGenCurve(profile);
    RepeatLike(profile, /*analyticU=*/false, *revolution);
    // RepeatLike copes with a null profile by itself, but Initialize is called only when there is
    // one.
    if (profile) revolution->Initialize();
    surface = revolution;
  }
  return 1;
}

int ReadSurfOfExtrusion(SurfaceRecord& record, SurfacePtr& surface) {
  QvgVector3d direction;
  QvPtr<QvgCurve> profile;
  if (!record.Read(direction, profile)) return 0;
  if (const auto extrusion = record.Make<QvgSurfOfExtrusion>()) {
    // Only where the direction points is kept: (0, 0, 5) goes in as (0, 0, 1).
    direction.normalize();  // one without length stays, and the surface answers for it
    extrusion->SetVectSweep(direction);
    extrusion->SetGenCurve(profile);
    // The profile runs along U here, unlike on a surface of revolution.
    RepeatLike(profile, /*analyticU=*/true, *extrusion);
    surface = extrusion;
  }
  return 1;
}

int ReadRuledSurface(SurfaceRecord& record, SurfacePtr& surface) {
  QvPtr<QvgCurve> curve1, curve2;
  if (!record.Read(curve1, curve2)) return 0;
  // Both curves have been read by now, so giving up here costs this surface and nothing behind it.
  if (!curve1 || !curve2) return 1;
  if (const auto ruled = record.Make<QvgRuledSurface>()) {
    ruled->SetCurves(curve1, curve2);
    // A curve shrunk to a point counts as going round, so a circle joined to its centre closes
    // like one joined to another circle.
    const auto goesRound = [](const QvgCurve& curve) {
      return curve.IsClosed() || curve.IsDegenerate();  // a disc may end in its centre
    };
    // Both must go round. Between a circle and an open curve the surface has two separate ends,
    // and letting it repeat would join them.
    if (goesRound(*curve1) && goesRound(*curve2)) {
      RepeatLike(curve1, /*analyticU=*/false, *ruled);
    }
    surface = ruled;
  }
  return 1;
}

int ReadSurfFromCurves(SurfaceRecord& record, SurfacePtr& surface) {
  QvgVector3d origin;
  QvPtr<QvgCurve> curve1, curve2;
  if (!record.Read(origin, curve1, curve2)) return 0;
  if (!curve1 || !curve2) return 1;
  if (const auto sum = record.Make<QvgSurfFromCurves>()) {
    sum->SetData(curve1, curve2, origin);
    // Only the first curve lends its period, to U. The direction of the second keeps the range
    // from the file.
    RepeatLike(curve1, /*analyticU=*/true, *sum);
    surface = sum;
  }
  return 1;
}

int ReadBlendProeNeu(SurfaceRecord& record, SurfacePtr& surface) {
  QvPtr<QvgCurve> centre, point, tangent;
  if (!record.Read(centre, point, tangent)) return 0;
  // The centre and the point on the section are needed; the tangent curve may be missing and is
  // handed on as null.
  if (!centre || !point) return 1;
  if (const auto blend = record.Make<QvgBlendProeNeu>(kTypeAngleRadParam1d)) {
    // The file has the centre first, but SetData takes the point first. Both are curves, so the
    // compiler would not notice an exchange.
    blend->SetData(point, centre, tangent);
    // U goes round the section and the centre curve runs along V, so V repeats like the centre.
    RepeatLike(centre, /*analyticU=*/false, *blend);
    surface = blend;
  }
  return 1;
}

// ---- Fillets known by sections -----------------------------------------------------------------

// `count` times the same field.
template <class List>
int ReadFields(SurfaceRecord& record, unsigned long long count, List& list) {
  using Field = std::decay_t<decltype(list[0])>;
  // How many stored numbers one field takes, rounded up: an int of 4 bytes gives (4 + 7) / 8 = 1,
  // and three doubles give (24 + 7) / 8 = 3. ReadEach is told the size of an entry from this.
  constexpr unsigned int numbers = (sizeof(Field) + sizeof(double) - 1) / sizeof(double);
  return record.Reader().ReadEach(count, numbers * kBytesOfNumber, [&] {
    Field field{};
    if (!record.Read(field)) return 0;
    // The list grows by one for each field that was really read, not by the count that the file
    // claims.
    list.Add(field);
    return 1;
  });
}

// Reads the samples as whole lists, one after another: all knots, then all multiplicities, then
// all positions and so on, not section by section. Their order here is the order in the file.
int ReadSampledFillet(SurfaceRecord& record, SurfacePtr& surface) {
  int places = 0;
  if (!record.Read(places)) return 0;
  // Must come before the lists: turned into an unsigned count, -1 would ask for 2^64 - 1 fields.
  // 3ULL below keeps three times a large count from overflowing an int.
  if (places < 0) return record.Reader().Fail();
  QvgFilletSamples samples;
  if (!ReadFields(record, places, samples.knots) ||
      !ReadFields(record, places, samples.multiplicities) ||
      !ReadFields(record, 3ULL * places, samples.positions) ||
      !ReadFields(record, places, samples.angles) ||
      !ReadFields(record, 3ULL * places, samples.tangents) ||
      !ReadFields(record, places, samples.angleDerivatives) ||
      !ReadFields(record, 3ULL * places, samples.secondDerivatives) ||
      !ReadFields(record, places, samples.angleSecondDerivatives) ||
      !record.Read(samples.railParameter, samples.vRange[0], samples.vRange[1])) {
    return 0;
  }
  // The arrays in the samples fix how many numbers and flags are read, so changing their length
  // changes the layout that is expected from the file.
  for (int& number : samples.furtherNumbers) {
    if (!record.Read(number)) return 0;
  }
  if (!record.Read(samples.orientation)) return 0;
  for (char& flag : samples.flags) {
    if (!record.Read(flag)) return 0;
  }
  // This last list brings its own length, so it does not depend on the number of places.
  if (!record.Reader().ReadList([&] {
        double value = 0.0;
        if (!record.Read(value)) return 0;
        samples.extraValues.Add(value);
        return 1;
      })) {
    return 0;
  }
  if (const auto fillet = record.Make<QvgGenericFilletCatia>()) {
    fillet->SetSamples(samples);
    // Samples that Initialise refuses leave the surface null, though the record has been read to
    // its end.
    if (!QvFailed(fillet->Initialise())) surface = fillet;
  }
  return 1;
}

// ---- Surfaces made of other surfaces -----------------------------------------------------------

int ReadTransfoSurface(SurfaceRecord& record, SurfacePtr& surface) {
  SurfacePtr base;
  QvPtr<QvgMathFunction3d> map;
  if (!record.Read(base, map)) return 0;
  // Without a base there is nothing to map, and without a map no place to put it, so either one
  // missing leaves the surface null.
  if (!base || !map) return 1;
  if (const auto mapped = record.Make<QvgTransfoSurface>()) {
    mapped->SetData(base, map);
    surface = mapped;
  }
  return 1;
}

int ReadCylindricalSurface(SurfaceRecord& record, SurfacePtr& surface) {
  SurfacePtr base;
  double tolerance = 0.0;
  if (!record.Read(base, tolerance)) return 0;
  // The tolerance has been read already, so the missing base is dropped with the reader at the
  // right place.
  if (!base) return 1;
  if (const auto cylindrical = record.Make<QvgCylindricalSurface>()) {
    cylindrical->SetData(base, tolerance);
    surface = cylindrical;
  }
  return 1;
}

int ReadOffsetSurface(SurfaceRecord& record, SurfacePtr& surface) {
  SurfacePtr base;
  double distance = 0.0;
  if (!record.Read(base, distance)) return 0;
  const auto offset = record.Make<QvgOffsetSurface>();
  // A missing base is not tested for here but passed on: SetData judges base and distance
  // together, and a failure leaves the surface null.
  if (offset && !QvFailed(offset->SetData(base, distance))) surface = offset;
  return 1;
}

// ---- Fillets of a rolling ball -----------------------------------------------------------------

// A rolling ball touches a surface or an edge on either side.
int ReadRollingBallBlend(SurfaceRecord& record, SurfacePtr& surface) {
  SurfacePtr support[2], bounds[2];
  QvPtr<QvgCurve> edge[2], spine;
  // These values stand for files up to version 7053, which do not store the flags: both radii then
  // keep the sign they have in the file.
  bool flag = true, isPositive[2] = {true, true};
  double radius[2] = {0.0, 0.0};
  char isTube = 0;
  if (!record.Read(support[0], edge[0], support[1], edge[1], spine)) return 0;
  if (record.Reader().FileVersion() > kLastVersionWithoutFlags &&
      !record.Read(flag, isPositive[0], isPositive[1])) {
    return 0;
  }
  if (!record.Read(radius[0], radius[1], bounds[0], bounds[1], isTube)) return 0;

  QvPtr<QvgBlendXt> blend;
  // On a tube V is an angle and U a plain length along it; for any other value both mappings stay
  // plain.
  if (isTube == 1) {
    blend = record.Make<QvgBlendXtLineairV>(kTypeParam1d, kTypeAngleRadParam1d);
  } else {
    blend = record.Make<QvgBlendXt>();
  }
  for (int side = 0; side < 2; ++side) {
    // True when a side has neither surface nor edge, and also when it has both. Exactly one is
    // allowed, so either case ends without a surface.
    if (!support[side] == !edge[side]) return 1;
    // The flag turns into the sign of the radius: 2 with a false flag becomes -2.
    if (!isPositive[side]) radius[side] = -radius[side];
  }
  // A side that has an edge passes a null surface here and gets its edge in the loop below, once
  // the blend is set up.
  if (!blend || QvFailed(blend->Initialize(support[0], support[1], spine, radius[0], radius[1]))) {
    return 1;
  }
  for (int side = 0; side < 2; ++side) {
    if (edge[side]) blend->SetCliffEdgeCurve(side, edge[side]);
  }
  // The flags are kept inverted, so a file without them stores false for all three.
  blend->SetStored({{bounds[0], bounds[1]}, {!isPositive[0], !isPositive[1], !flag}});
  // The ball rolls along U, so U repeats like the spine.
  RepeatLike(spine, /*analyticU=*/true, *blend);
  surface = blend;
  return 1;
}

// Joins a type code to its function. All of these return 0 only for a failed read, and leave the
// surface null for a shape that cannot be made. A code without a row is left to the file's schema.
const struct SurfaceRow {
  unsigned int code;
  int (*read)(SurfaceRecord& record, SurfacePtr& surface);
} kSurfaces[] = {
    {kPrcGeomBlendProeNeu, ReadBlendProeNeu},
    {kPrcGeomBlendXt, ReadRollingBallBlend},
    {kPrcGeomGenericFilletCatia, ReadSampledFillet},
    {kPrcGeomBSplineSurface, ReadBSplineSurface},
    {kPrcGeomCone, ReadCone},
    {kPrcGeomCylinder, ReadCylinder},
    {kPrcGeomCylindricalSurface, ReadCylindricalSurface},
    {kPrcGeomOffsetSurface, ReadOffsetSurface},
    {kPrcGeomPlane, ReadPlane},
    {kPrcGeomRuledSurface, ReadRuledSurface},
    {kPrcGeomSphere, ReadSphere},
    {kPrcGeomSurfOfRevolution, ReadSurfOfRevolution},
    {kPrcGeomSurfOfExtrusion, ReadSurfOfExtrusion},
    {kPrcGeomSurfFromCurves, ReadSurfFromCurves},
    {kPrcGeomTorus, ReadTorus},
    {kPrcGeomTransfoSurface, ReadTransfoSurface},
};

// Reads the record behind its type code.
int ReadRecord(QvDeserialization& reader, const SurfaceRow& row, SurfacePtr& surface,
               QvContextSerialData::ShapeSize& size) {
  SurfaceRecord record(reader);
  // For these two kinds the header ends after the base data: a plane reads its place itself and a
  // B-spline has none.
  const bool hasPlace = row.code != kPrcGeomBSplineSurface && row.code != kPrcGeomPlane;
  if (!record.ReadHeader(hasPlace) || !row.read(record, surface)) return 0;
  // Fields that a newer format adds to this kind stand behind the known ones, so the schema is
  // asked after the kind has read its own.
  if (!reader.CheckSchemaForNewData(row.code)) return 0;
  size = record.Size(/*isChain=*/false);
  // Dropped only now, with the whole record read, so a surface that costs too much does not
  // disturb what follows.
  if (QvShapeRecord::IsTooLarge(size)) surface = nullptr;
  return 1;
}

}  // namespace

int QvDeserialization::DeserializeSurface2(QvPtr<QvgSurface>& surface, bool record) {
  surface = nullptr;
  // Surfaces can hold further surfaces, such as an offset of an offset. This object lives until
  // the function returns, so every level still open counts, and a file nested too deeply fails
  // instead of using up the stack.
  const Nesting nesting(*this);
  unsigned int code = 0;
  if (!nesting) return Fail();
  if (!Read(code)) return 0;
  if (code == 0) return 1;
  const SurfaceRow* const row = QvFindRow(kSurfaces, code);
  if (!row && !CheckSchemaForNewData(code)) return 0;
  QvContextSerialData* const context = CurrentContext();
  const bool takesNumber = record && context;
  // The number is taken before the record is read, so a surface comes before the parts inside it.
  // One that the schema stepped over takes a number too, or later references would be off by one.
  const unsigned int number = takesNumber ? context->AddPtrToIdReferenceSurface(nullptr, 0) : 0;
  if (!row) return 1;

  QvContextSerialData::ShapeSize size;
  if (!ReadRecord(*this, *row, surface, size)) return 0;
  // Kept for shapes made of this surface, which add its cost to their own.
  if (context && surface) context->SetSizeOf(surface, size);
  // Fills the place reserved above. For a surface that could not be made the place stays null, and
  // so does every reference to it.
  if (takesNumber && surface) context->AddPtrToIdReferenceSurface(surface, number);
  return 1;
}

int QvDeserialization::DeserializePtrSurface(QvPtr<QvgSurface>& surface) {
  surface = nullptr;
  bool isReference = false;
  if (!Read(isReference)) return 0;
  // A surface met for the first time is stored in full and takes a number, so that later places
  // can refer to it.
  if (!isReference) return DeserializeSurface2(surface, /*record=*/true);
  unsigned int number = 0;
  if (!Read(number)) return 0;
  // Without a context no numbers are known; the reference stays null and reading goes on.
  if (const QvContextSerialData* context = CurrentContext()) {
    surface = context->GetPtrFromIdReferenceSurface(number);
  }
  return 1;
}

int QvSkipSurface(QvDeserialization& reader, unsigned int code, bool& isKnown) {
  // The family code stands for what all surfaces have in common, so there are no fields of a kind
  // to read behind the header.
  if (code == kPrcSurfaceFamily) {
    isKnown = true;
    return SurfaceRecord(reader).ReadHeader(/*hasPlace=*/true);
  }
  const SurfaceRow* const row = QvFindRow(kSurfaces, code);
  isKnown = row != nullptr;
  SurfacePtr surface;
  QvContextSerialData::ShapeSize size;
  // Surface and size are thrown away, and the skipped record takes no number of its own. An
  // unknown code returns 0 as well, without an error set, so callers must look at `isKnown` first.
  return row && ReadRecord(reader, *row, surface, size);
}
