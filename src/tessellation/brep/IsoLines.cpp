/*
 * Spreads lines of constant u and v over each region of a face and keeps the pieces that lie
 * inside its loops. TessellateIsos chooses the values; for each one, the places where the line
 * crosses the loops are gathered and sorted, and the middle of each gap between them decides
 * whether that piece belongs to the face. Pieces are cut on the surface, and their points go to
 * the record's pool and widen the shared bounding box.
 */
#include "tessellation/brep/IsoLines.h"

#include <algorithm>
#include <vector>

#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tessellation/brep/SeedDelaunay.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

static constexpr double kSame = QvgMath::ZeroTol();

// The box of the loops that are closed in the parameter plane.
static QvgDomain stComputeLoopsDomainUV(const QvSolidFaceTessData& record) {
  QvgDomain box;
  for (const QvArrayOfStripes& loop : record.LoopsClosedInUV()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      for (const QvPoint2dTess& uv : stripe->Points2d()) box.Set(uv, /*extend=*/true);
    }
  }
  return box;
}

// Where the line on which the coordinate `across` is `value` meets a piece of a loop.
static void stIntersectIsoWithSegment(int across, double value, const QvgVector2d& a,
                                      const QvgVector2d& b, std::vector<double>& places) {
  const int along = 1 - across;
  const double toA = a[across] - value, toB = b[across] - value;
  if ((toA > 0.0 && toB > 0.0) || (toA < 0.0 && toB < 0.0)) return;
  const bool isAOn = std::fabs(toA) < kSame, isBOn = std::fabs(toB) < kSame;
  if (isAOn) places.push_back(a[along]);
  if (isBOn) places.push_back(b[along]);
  if (isAOn || isBOn) return;
  // Here the ends lie on opposite sides, each at least kSame away, so the divisor can't be zero.
  // For toA = -0.6 and toB = 0.6 the share is 0.5, the middle of the piece.
  places.push_back(a[along] + (b[along] - a[along]) * toA / (toA - toB));
}

// One line: the pieces that lie in the face.
static enum_QvStatus stTessellateIsoInFace(const QvgSurface& surface,
                                           const QvGraphicParameters& settings, int across,
                                           double value, const QvgInterval& range,
                                           const QvSolidFaceTessData& record,
                                           QvArrayOfStripes& line) {
  const int along = 1 - across;
  const QvgDomain box = stComputeLoopsDomainUV(record);
  const QvgInterval side = box.Range(across), covered = box.Range(along);
  const double from = std::max(range.Min(), covered.Min());
  const double to = std::min(range.Max(), covered.Max());
  // Along a side of the box it would only repeat the outline.
  if (!(to - from >= kSame) || !(value - side.Min() >= kSame) || !(side.Max() - value >= kSame)) {
    return kStatusOk;
  }

  // The ends of the line count as places, so that one which crosses no loop still has a piece to
  // test.
  std::vector<double> places = {from, to};
  for (const QvArrayOfStripes& loop : record.LoopsClosedInUV()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      const QvTStructArray<QvPoint2dTess>& points = stripe->Points2d();
      for (unsigned int i = 1; i < points.GetSize(); ++i) {
        stIntersectIsoWithSegment(across, value, points[i - 1], points[i], places);
      }
    }
  }
  std::sort(places.begin(), places.end());

  QvTStructArray<QvTessellatedPoint> points;
  double start = from;
  for (const double end : places) {
    // Drops doubles, as from a corner that two pieces share, and places outside the range. As
    // crossings are not counted, a double can't turn inside into outside.
    if (!(end - start >= kSame) || end > to) continue;
    QvgVector2d a, b;
    a[across] = b[across] = value;
    a[along] = start;
    b[along] = end;
    // Moves on even when the piece is left out: with places 0, 0.9, 1.1 and 2 and a hole in the
    // middle, the last piece must start at 1.1.
    start = end;
    if (!stIsPointInExactlyOneLoop(record, (a + b) * 0.5)) continue;
    QV_RETURN_IF_FAILED(CurveTesselateIsoUVArrays(surface, &box, QvPoint2dTess(a),
                                                  QvPoint2dTess(b), settings, points));
    const QvPtr<QvStripe> piece = new QvStripe;
    piece->Allocate(points.GetSize());
    for (QvTessellatedPoint& point : points) {
      TessBoundingBoxAddPoint(point.Point3d());
      point.AddToStripe(*piece, *record.PoolOfPoints());
    }
    if (piece->GetNumberOfPoints() != 0) line.AddStripe(piece);
  }
  return kStatusOk;
}

enum_QvStatus TessellateIsos(const QvgSurface& surface, const QvGraphicParameters& settings,
                             QvSolidFaceTessData& record) {
  const QvgDomain domain = surface.GetDomain();
  // Lines that hold u run along v, and are counted by NumberIsoV; hence the crossed order.
  const unsigned int counts[] = {settings.NumberIsoV(), settings.NumberIsoU()};
  for (const QvgDomain& region : stComputeFaceRegions(record, surface)) {
    for (int across = 0; across < 2; ++across) {
      const QvgInterval range = region.Range(across), whole = domain.Range(across);
      // The region comes from floats.
      const bool isClosed = std::fabs(range.Min() - whole.Min()) <= QvgMath::ZeroTolSqrt() &&
                            std::fabs(range.Max() - whole.Max()) <= QvgMath::ZeroTolSqrt() &&
                            surface.IsClosed(/*inU=*/across == 0);
      for (unsigned int i = 0; i < counts[across]; ++i) {
        // Four lines on a closed direction stand at 1/8, 3/8, 5/8 and 7/8, three on an open one at
        // 1/4, 1/2 and 3/4.
        const double part =
            isClosed ? (i + 0.5) / counts[across] : (i + 1.0) / (counts[across] + 1);
        QvArrayOfStripes line;
        QV_RETURN_IF_FAILED(stTessellateIsoInFace(surface, settings, across,
                                                  range.ParameterAt(part), region.Range(1 - across),
                                                  record, line));
        // A line without pieces is not recorded, so there may be fewer than were asked for.
        if (line.Size() != 0) across == 0 ? record.AddIsoU(line) : record.AddIsoV(line);
      }
    }
  }
  return kStatusOk;
}
