/*
 * Splits the pieces of outline that faces share, so that meshes on both sides of an edge get the
 * same points. Each piece is found by the pool indices of its two ends, whichever comes first, and
 * lists the faces that use it. Splitting records a middle point, hands curve and parameters down
 * to the halves, and tells the listed faces, which then become users of the halves. A split piece
 * stays on record, so a face added later, or a stripe, is led through its middle points down to
 * pieces that are still whole. Edges have to be added before their pieces are split, as halves
 * take their curve only at the split.
 */
#include "tessellation/refined/OutlinePieces.h"

#include <algorithm>
#include <new>
#include <vector>

#include "geometry/shape/QvgCurve.h"
#include "tessellation/brep/SeamPoints.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/refined/FaceRefinement.h"

// ---- Pieces -------------------------------------------------------------------------------------

unsigned long long OutlinePieces::KeyOf(int a, int b) {
  // The smaller index fills the upper 32 bits, so ends 7 and 3 give the same key as 3 and 7.
  // Indices must not be negative: the sign bits would spill over the other half.
  return static_cast<unsigned long long>(std::min(a, b)) << 32 | std::max(a, b);
}

OutlinePieces::Piece& OutlinePieces::PieceBetween(int a, int b) {
  // The map holds pointers, so a reference to a piece stays good while further pieces are added,
  // which Halve relies on.
  Piece*& piece = m_pieces[KeyOf(a, b)];
  if (!piece) piece = new (m_context) Piece;
  return *piece;
}

const OutlinePieces::Piece* OutlinePieces::FindPiece(int a, int b) const {
  const auto piece = m_pieces.find(KeyOf(a, b));
  return piece == m_pieces.end() ? nullptr : piece->second;
}

void OutlinePieces::AddEdge(const QvgCurve& curve,
                            const QvTStructArray<QvTessellatedPoint>& points) {
  for (unsigned int i = 1; i < points.GetSize(); ++i) {
    const int a = points[i - 1].IndexInPool(), b = points[i].IndexInPool();
    if (a == b) continue;
    Piece& piece = PieceBetween(a, b);
    piece.curve = &curve;
    // `from` belongs to the end with the smaller index, not to the start of the edge. Point 9 at
    // 0.2 followed by point 4 at 0.3 gives from = 0.3 and to = 0.2, so `from` may be the larger.
    piece.from = points[a < b ? i - 1 : i].Param();
    piece.to = points[a < b ? i : i - 1].Param();
  }
}

void OutlinePieces::AddFace(FaceRefinement& face) {
  const DlMeshState& mesh = face.Mesh();
  std::vector<DlOrientedSubseg> subsegs;  // which may be split meanwhile
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    subsegs.push_back(s);
  }
  for (const DlOrientedSubseg s : subsegs) AddUse(face, s);
}

void OutlinePieces::AddUse(FaceRefinement& face, DlOrientedSubseg subseg) {
  const DlMeshState& mesh = face.Mesh();
  const int a = mesh.Vertex(mesh.SubsegOrigin(subseg)).pointIndex;
  const int b = mesh.Vertex(mesh.SubsegDestination(subseg)).pointIndex;
  if (a == b) return;  // a pole
  Piece& piece = PieceBetween(a, b);
  // Already split: the face has to take the middle point now, and Tell comes back here with both
  // halves until they are whole.
  if (piece.middle >= 0) {
    Tell(face, subseg, piece.middle);
    return;
  }
  Use* const use = new (m_context) Use;
  use->face = &face;
  use->subseg = subseg;
  use->next = piece.uses;
  piece.uses = use;
}

// ---- Splitting ----------------------------------------------------------------------------------

// The parameter, between those of the ends, at which the curve is so far from its start.
static double stParameterAt(const QvgCurve& curve, double from, double to, const QvgVector3d& start,
                            double distance) {
  // Bisection, which also works when `from` is larger than `to`. It expects the distance to grow
  // along the piece; 40 halvings leave about 1e-12 of the range. If the curve can't be evaluated,
  // the middle of what is left has to do.
  double near = from, far = to;
  for (int i = 0; i < 40; ++i) {
    const double middle = (near + far) / 2.0;
    QvgVector3d point;
    if (QvFailed(curve.EvaluatePoint(middle, QvgMath::TolEvalPt(), /*onExtension=*/false, point))) {
      break;
    }
    (point.Distance(start) < distance ? near : far) = middle;
  }
  return (near + far) / 2.0;
}

// `distance` counts from the origin of the subseg; zero or less means halfway. True means that the
// piece was split, even if some face failed to take the point.
bool OutlinePieces::Split(const FaceRefinement& face, DlOrientedSubseg subseg, double distance) {
  const DlMeshState& mesh = face.Mesh();
  const QvgVector3d start = mesh.Vertex(mesh.SubsegOrigin(subseg)).point3d;
  const QvgVector3d end = mesh.Vertex(mesh.SubsegDestination(subseg)).point3d;
  const int a = mesh.Vertex(mesh.SubsegOrigin(subseg)).pointIndex;
  const int b = mesh.Vertex(mesh.SubsegDestination(subseg)).pointIndex;
  Piece& piece = PieceBetween(a, b);
  if (a == b || piece.middle >= 0) return false;

  const double length = start.Distance(end);
  QvgVector3d point = start + (end - start) * (distance > 0.0 ? distance / length : 0.5);
  double parameter = 0.0;
  if (piece.curve) {
    const double from = a < b ? piece.from : piece.to, to = a < b ? piece.to : piece.from;
    parameter =
        distance > 0.0 ? stParameterAt(*piece.curve, from, to, start, distance) : (from + to) / 2.0;
    piece.curve->EvaluatePoint(parameter, QvgMath::TolEvalPt(), /*onExtension=*/false, point);
  } else {
    face.MoveOntoSurface(subseg, point);
  }
  // Neither half may be a sliver: with a length of 10, a point 0.3 from an end is refused. The
  // negated test also refuses a NaN, and the pool gets the point only after it.
  const double least = 0.05 * length;
  if (!(point.Distance(start) > least && point.Distance(end) > least)) return false;

  Halve(piece, a, b, m_pool.Add(point), parameter);
  return true;
}

// All faces that have the piece get the point.
void OutlinePieces::Halve(Piece& piece, int a, int b, int middle, double parameter) {
  piece.middle = middle;
  for (const int outer : {a, b}) {
    Piece& half = PieceBetween(outer, middle);
    if (half.curve) continue;  // a corner of another edge, which may have a piece there itself
    half.curve = piece.curve;
    // The parameter at the outer end. With ends 3 and 8 at 0 and 1 and middle 12 at 0.4, one half
    // runs from 0 to 0.4 and the other from 1 to 0.4.
    const double own = outer == std::min(a, b) ? piece.from : piece.to;
    half.from = outer < middle ? own : parameter;
    half.to = outer < middle ? parameter : own;
  }
  for (const Use* use = piece.uses; use; use = use->next) Tell(*use->face, use->subseg, middle);
}

void OutlinePieces::Tell(FaceRefinement& face, DlOrientedSubseg subseg, int middle) {
  DlOrientedSubseg rest;
  // The insertion comes first, because AddUse reads the new ends from the mesh. A face that fails
  // gets no further uses and so drops out.
  if (!face.TryInsertOnPiece(subseg, middle, m_pool.Point3d(middle), rest)) return;
  AddUse(face, subseg);
  AddUse(face, rest);
}

// Puts a point that is already in the pool on a piece, or on whichever of its halves it belongs
// to.
void OutlinePieces::Insert(int from, int to, int point) {
  const QvgVector3d start = m_pool.Point3d(from), end = m_pool.Point3d(to);
  const QvgVector3d place = m_pool.Point3d(point);
  // Both halves are shorter.  Else two corners might each be put between the other and a third.
  const double length = start.Distance(end);
  if (point == from || point == to || !(place.Distance(start) < length) ||
      !(place.Distance(end) < length)) {
    return;
  }
  Piece& piece = PieceBetween(from, to);
  if (piece.middle < 0) {
    double parameter = 0.0;
    if (piece.curve) {
      parameter = stParameterAt(*piece.curve, from < to ? piece.from : piece.to,
                                from < to ? piece.to : piece.from, start, place.Distance(start));
    }
    Halve(piece, from, to, point, parameter);
    return;
  }
  // Two faces have each put a point there.  This one lies on one of the halves, and the other point
  // between it and the far end.
  const int middle = piece.middle;
  if (middle == point) return;
  // With ends at 0 and 10, a middle at 6 and the new point at 4, the piece from 0 to 6 gets 4, and
  // the piece from 4 to 10 gets 6. Both orders of splitting then end in the same pieces. The
  // lengths shrink with every call, which ends the recursion.
  const bool isFirst = place.Distance(start) < m_pool.Point3d(middle).Distance(start);
  const int near = isFirst ? from : to, far = isFirst ? to : from;
  Insert(near, middle, point);
  Insert(point, far, middle);
}

// ---- Stripes ------------------------------------------------------------------------------------

std::set<QvStripe*> stStripesOf(const QvSolidFaceTessData& record) {
  std::set<QvStripe*> stripes;
  for (const auto* loops :
       {&record.Loops(), &record.LoopsClosedInUV(), &record.UniquePointsLoops()}) {
    for (const QvArrayOfStripes& loop : *loops) {
      for (const QvPtr<QvStripe>& stripe : loop.Stripes()) stripes.insert(stripe.Value());
    }
  }
  return stripes;
}

void OutlinePieces::CompleteStripe(const QvgSurface& surface, double tolerance,
                                   QvStripe& stripe) const {
  // `i` moves on only when the piece before it is whole. Points 3, 8 with middle 12 become 3, 12,
  // 8, and then 3 to 12 is looked at for a middle of its own.
  for (unsigned int i = 1; i < stripe.GetNumberOfPoints();) {
    const int a = stripe.GetRealIndexInPool(i - 1), b = stripe.GetRealIndexInPool(i);
    const Piece* const piece = a == b ? nullptr : FindPiece(a, b);
    if (!piece || piece->middle < 0) {
      ++i;
      continue;
    }
    const QvgVector3d point = m_pool.Point3d(piece->middle);
    const double before = point.Distance(m_pool.Point3d(a));
    const double after = point.Distance(m_pool.Point3d(b));
    // The share of the way in space guides the place in the plane: distances of 2 and 6 give 0.25.
    const QvgVector2d uv = stPlaceBetween(surface, stripe.Points2d()[i - 1], stripe.Points2d()[i],
                                          before / (before + after), point, tolerance);
    stripe.InsertPointAt(i, piece->middle, QvPoint2dTess(uv));  // both halves may have further ones
  }
}

// Stripes get the splits made so far. A repeated call adds only later ones, as neighbours in a
// completed stripe have no split piece between them.
void OutlinePieces::CompleteStripes(const QvgSurface& surface, double tolerance,
                                    QvSolidFaceTessData& record) const {
  for (QvStripe* const stripe : stStripesOf(record)) {
    if (stripe->IsShadeAble()) CompleteStripe(surface, tolerance, *stripe);
  }
}
