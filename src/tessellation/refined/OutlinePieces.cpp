#include "tessellation/refined/OutlinePieces.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "geometry/shape/QvgCurve.h"
#include "tessellation/brep/SeamPoints.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/refined/FaceRefinement.h"

// ---- Points and pieces --------------------------------------------------------------------------

OutlinePieces::Place OutlinePieces::PlaceOf(const QvgVector3d& point) {
  const auto stored = [](double x) { return static_cast<float>(x) + 0.0f; };  // no negative zeros
  return {stored(point.x), stored(point.y), stored(point.z)};
}

std::size_t OutlinePieces::PlaceHash::operator()(const Place& place) const {
  std::uint32_t bits[3];
  std::memcpy(bits, &place, sizeof bits);
  std::uint64_t hash = 0;
  for (const std::uint32_t next : bits) hash = ((hash ^ next) * 0x9E3779B97F4A7C15u) ^ hash >> 32;
  return hash ^ hash >> 32;
}

unsigned int OutlinePieces::NumberOf(const QvgVector3d& point) {
  const unsigned int next = static_cast<unsigned int>(m_numbers.size());
  return m_numbers.emplace(PlaceOf(point), next).first->second;
}

unsigned long long OutlinePieces::KeyOf(unsigned int a, unsigned int b) {
  return static_cast<unsigned long long>(std::min(a, b)) << 32 | std::max(a, b);
}

OutlinePieces::Piece& OutlinePieces::PieceBetween(unsigned int a, unsigned int b) {
  Piece*& piece = m_pieces[KeyOf(a, b)];
  if (!piece) piece = new (m_context) Piece;
  return *piece;
}

void OutlinePieces::AddEdge(const QvgCurve& curve,
                            const QvTStructArray<QvTessellatedPoint>& points) {
  for (unsigned int i = 1; i < points.GetSize(); ++i) {
    const unsigned int a = NumberOf(points[i - 1].Point3d()), b = NumberOf(points[i].Point3d());
    if (a == b) continue;
    Piece& piece = PieceBetween(a, b);
    piece.curve = &curve;
    piece.from = points[a < b ? i - 1 : i].Param();
    piece.to = points[a < b ? i : i - 1].Param();
  }
}

void OutlinePieces::AddFace(FaceRefinement& face) {
  const DlMeshState& mesh = face.Mesh();
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    AddUse(face, s);
  }
}

void OutlinePieces::AddUse(FaceRefinement& face, DlOrientedSubseg subseg) {
  const DlMeshState& mesh = face.Mesh();
  const unsigned int a = NumberOf(mesh.Vertex(mesh.SubsegOrigin(subseg)).point3d);
  const unsigned int b = NumberOf(mesh.Vertex(mesh.SubsegDestination(subseg)).point3d);
  if (a == b) return;  // a pole
  Use* const use = new (m_context) Use;
  Use*& first = PieceBetween(a, b).uses;
  use->face = &face;
  use->subseg = subseg;
  use->next = first;
  first = use;
}

// ---- Splitting ----------------------------------------------------------------------------------

// The parameter, between those of the ends, at which the curve is so far from its start.
static double stParameterAt(const QvgCurve& curve, double from, double to, const QvgVector3d& start,
                            double distance) {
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

bool OutlinePieces::Split(const FaceRefinement& face, DlOrientedSubseg subseg, double distance) {
  const DlMeshState& mesh = face.Mesh();
  const QvgVector3d start = mesh.Vertex(mesh.SubsegOrigin(subseg)).point3d;
  const QvgVector3d end = mesh.Vertex(mesh.SubsegDestination(subseg)).point3d;
  const unsigned int a = NumberOf(start), b = NumberOf(end);
  Piece& piece = PieceBetween(a, b);
  if (a == b || piece.middle >= 0) return false;

  const double length = start.Distance(end);
  QvgVector3d point = start + (end - start) * (distance > 0.0 ? distance / length : 0.5);
  double parameter = 0.0;
  if (piece.curve) {
    const double from = a < b ? piece.from : piece.to, to = a < b ? piece.to : piece.from;
    parameter = distance > 0.0 ? stParameterAt(*piece.curve, from, to, start, distance)
                               : (from + to) / 2.0;
    piece.curve->EvaluatePoint(parameter, QvgMath::TolEvalPt(), /*onExtension=*/false, point);
  } else {
    face.MoveOntoSurface(subseg, point);
  }
  const double least = 0.05 * length;
  if (!(point.Distance(start) > least && point.Distance(end) > least)) return false;

  piece.middle = m_pool.Add(point);
  point = m_pool.Point3d(piece.middle);
  const unsigned int middle = NumberOf(point);
  for (const unsigned int outer : {a, b}) {
    Piece& half = PieceBetween(outer, middle);
    half.curve = piece.curve;
    const double own = (outer < (outer == a ? b : a)) ? piece.from : piece.to;
    half.from = outer < middle ? own : parameter;
    half.to = outer < middle ? parameter : own;
  }
  for (const Use* use = piece.uses; use; use = use->next) {
    DlOrientedSubseg rest;
    if (!use->face->TryInsertOnPiece(use->subseg, piece.middle, point, rest)) continue;
    AddUse(*use->face, use->subseg);
    AddUse(*use->face, rest);
  }
  return true;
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

const OutlinePieces::Piece* OutlinePieces::FindPiece(int a, int b) const {
  const auto first = m_numbers.find(PlaceOf(m_pool.Point3d(a)));
  const auto second = m_numbers.find(PlaceOf(m_pool.Point3d(b)));
  if (first == m_numbers.end() || second == m_numbers.end()) return nullptr;
  const auto piece = m_pieces.find(KeyOf(first->second, second->second));
  return piece == m_pieces.end() ? nullptr : piece->second;
}

void OutlinePieces::CompleteStripe(const QvgSurface& surface, double tolerance,
                                   QvStripe& stripe) const {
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
    const QvgVector2d uv = stPlaceBetween(surface, stripe.Points2d()[i - 1], stripe.Points2d()[i],
                                          before / (before + after), point, tolerance);
    stripe.InsertPointAt(i, piece->middle, QvPoint2dTess(uv));  // both halves may have further ones
  }
}

void OutlinePieces::CompleteStripes(const QvgSurface& surface, double tolerance,
                                    QvSolidFaceTessData& record) const {
  for (QvStripe* const stripe : stStripesOf(record)) {
    if (stripe->IsShadeAble()) CompleteStripe(surface, tolerance, *stripe);
  }
}
