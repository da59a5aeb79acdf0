/*
 * Strings curves together into one curve, in which piece i covers the parameters from i to i + 1,
 * run backwards where its sense is false. PlaceAt turns such a parameter into a piece and the
 * piece's own parameter, and CutPiece trims the first and last piece of a range; evaluation,
 * boxes, breaks and projection build on these two. Loose curves are joined into chains by their
 * nearest ends. Projection leaves out pieces by their outlines and pays for long searches from a
 * shared budget. Conversion turns each piece into a spline and merges them.
 */
#include "geometry/analytic/QvgCompositeCurve.h"

#include <cfloat>
#include <deque>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgShapeParts.h"

// ---- The chain ----------------------------------------------------------------------------------

enum_QvStatus QvgCompositeCurve::Create(const QvTArray<QvgCurve*>& curves, bool closed,
                                        const QvTArray<bool>* senses, unsigned int dim,
                                        QvgCompositeCurve*& out) {
  // Held by a smart pointer until Release, so that an early return frees the chain and leaves
  // `out` as it was.
  QvPtr<QvgCompositeCurve> chain = new QvgCompositeCurve;
  if (dim == 2) QV_RETURN_IF_FAILED(chain->ConvertTo2D());
  for (unsigned int i = 0; i < curves.GetSize(); ++i) {
    // A sense that is not given counts as forward. Null curves are stored as they are, which is
    // why later methods test each piece before they use it.
    chain->AppendStored(curves.begin()[i], !senses || i >= senses->GetSize() || senses->begin()[i]);
  }
  chain->m_closed = closed;
  // Has to come after m_closed is set, which decides between a plain and a periodic parameter.
  QV_RETURN_IF_FAILED(chain->CountPieces());
  out = chain.Release();
  return kStatusOk;
}

// The pointers are lent: the chain goes on holding its pieces.
enum_QvStatus QvgCompositeCurve::GetData(QvTArray<const QvgCurve*>& curves, bool& closed,
                                         QvTArray<bool>* senses, unsigned int& dim) const {
  curves.ReSet();
  for (const QvPtr<const QvgCurve>& curve : m_curves) curves.Add(curve.Value());
  closed = m_closed;
  if (senses) *senses = m_senses;
  dim = GetDim();
  return kStatusOk;
}

void QvgCompositeCurve::AppendStored(const QvPtr<const QvgCurve>& curve, bool sense) {
  m_curves.Add(curve);
  m_senses.Add(sense);
}

// Sets the range to the number of pieces: three pieces run from 0 to 3, and a closed chain has the
// period 3. It must run after each change of the pieces or of m_closed, and it replaces whatever
// parameter the chain had before.
enum_QvStatus QvgCompositeCurve::CountPieces() {
  const QvgInterval all(0.0, m_curves.GetSize());
  if (!m_closed) return SetParam(QvgParam1d(all, 1.0, 0.0));
  return SetParam(QvgPeriodicParam1d(all, 0.0, m_curves.GetSize()));
}

// True where the chain's pieces can be taken out one by one without moving a point or shifting a
// parameter. With a transform or another parameter, the chain has to stay whole as a piece of its
// own.
bool QvgCompositeCurve::IsPlain() const {
  const QvgParam1d* const param = GetParam();
  return !HaveTransform() && param && param->GetCoeffA() == 1.0 && param->GetCoeffB() == 0.0 &&
         param->GetMin() == 0.0 && param->GetMax() == m_curves.GetSize();
}

// Adds a curve at either end. A plain chain is not nested but taken apart, so that its pieces
// become pieces of this one.
enum_QvStatus QvgCompositeCurve::AddCurve(const QvPtr<const QvgCurve>& curve, bool sense,
                                          bool atFront, bool closed) {
  if (!curve) return QvReported(kStatusNullPointer);
  const auto* const chain = QvCast<QvgCompositeCurve>(curve.Value());
  if (chain && chain->IsPlain()) {
    // In front, the last one of them goes first.
    const unsigned int count = chain->m_curves.GetSize();
    for (unsigned int i = 0; i < count; ++i) {
      // Pieces 0, 1, 2 are appended in this order, but go in front as 2, 1, 0, because each
      // insertion pushes the former ones back. A reversed chain swaps the two cases.
      const unsigned int next = sense != atFront ? i : count - 1 - i;
      // A piece that was already reversed runs forward again in a reversed chain.
      QV_RETURN_IF_FAILED(AddCurve(chain->m_curves.begin()[next],
                                   chain->m_senses.begin()[next] == sense, atFront, closed));
    }
    return kStatusOk;
  }
  const unsigned int place = atFront ? 0 : m_curves.GetSize();
  m_curves.InsertAt(place, curve);
  m_senses.InsertAt(place, sense);
  // Adding can close a chain but not open it; whoever needs that calls SetClosedChain(false)
  // first.
  m_closed |= closed;
  return CountPieces();
}

enum_QvStatus QvgCompositeCurve::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  for (const QvPtr<const QvgCurve>& curve : m_curves) parts.Add(curve.Value());
  return kStatusOk;
}

// ---- Chaining loose curves ----------------------------------------------------------------------

namespace {

// A loose curve, or the chain that it has grown into, with its free ends.
struct QvTopoCurve {
  QvgCurve* curve = nullptr;      // null once it is part of another chain
  QvPtr<QvgCompositeCurve> made;  // the same, where the chain was made here
  QvgVector3d ends[2];
  bool isIsolated = false;
};

// Which end of a curve meets which end of another one.
struct Meeting {
  int partner = -1;
  int end = 0, partnerEnd = 0;
};

// The last one of several that are as near.  Whoever follows partners from one to the next thus
// comes to two that have each other.
Meeting stFindClosest(QvSArray<QvTopoCurve>& curves, int own, double tol) {
  Meeting found;
  if (curves[own].isIsolated) return found;
  double closest = tol;
  for (int i = 0; i < static_cast<int>(curves.GetSize()); ++i) {
    if (i == own || !curves[i].curve || curves[i].isIsolated) continue;
    for (const int end : {0, 1}) {
      for (const int partnerEnd : {0, 1}) {
        const double distance = curves[own].ends[end].Distance(curves[i].ends[partnerEnd]);
        // Written as a negation so that a distance that is not a number is passed over too. An
        // equal distance replaces the earlier find.
        if (!(distance <= closest)) continue;
        closest = distance;
        found = {i, end, partnerEnd};
      }
    }
  }
  // This may be remembered for good: joining uses up free ends and makes no new ones, so a curve
  // without a neighbour will not get one later.
  curves[own].isIsolated = found.partner < 0;
  return found;
}

// Wraps the curve as a forward piece, so that its two ends keep their places. `made` owns the new
// chain, and `curve` points to the same object.
enum_QvStatus stMakeChain(QvTopoCurve& loose) {
  QvTArray<QvgCurve*> single;
  single.Add(loose.curve);
  QV_RETURN_IF_FAILED(
      QvgCompositeCurve::Create(single, /*closed=*/false, nullptr, 3, QvOut(loose.made)));
  loose.curve = loose.made;
  return kStatusOk;
}

}  // namespace

// Joins curves whose ends are within `tol` and gives back one chain for each group, also for a
// curve that stays alone. A plain chain among the input may itself be extended and handed back,
// rather than a copy of it.
enum_QvStatus QvgCompositeCurve::CreateCompositesFromCurves(
    const QvTArray<QvgCurve*>& curves, double tol, QvTArray<QvgCompositeCurve*>& composites) {
  composites.ReSet();
  std::deque<QvPtrProtect> alive;  // a chain that fails takes no curve of the caller with it
  QvSArray<QvTopoCurve> loose;
  for (QvgCurve* const curve : curves) {
    if (!curve) return QvReported(kStatusNullPointer);
    alive.emplace_back(curve);
    QvTopoCurve next;
    next.curve = curve;
    QV_RETURN_IF_FAILED(curve->GetEnds(next.ends[0], next.ends[1]));
    loose.Add(next);
  }

  const auto join = [&](int index, const Meeting& meeting) {
    QvTopoCurve& own = loose[index];
    QvTopoCurve& other = loose[meeting.partner];
    const auto* const grown = QvCast<QvgCompositeCurve>(own.curve);
    if (!grown || !grown->IsPlain()) QV_RETURN_IF_FAILED(stMakeChain(own));
    // The partner's other end becomes the new end of the grown chain. If it also meets the chain's
    // remaining end, the ring is closed.
    const QvgVector3d free = other.ends[1 - meeting.partnerEnd];
    const bool closed = own.ends[1 - meeting.end].Distance(free) < tol;
    auto* const chain = QvCast<QvgCompositeCurve>(own.curve);
    chain->SetClosedChain(false);  // a ring has two ends once something is attached to it
    // Unlike ends follow each other as they are: the partner's start at the chain's end is
    // appended forward. Two ends that meet, or two starts, need the partner reversed.
    QV_RETURN_IF_FAILED(chain->AddCurve(QvPtr<const QvgCurve>(other.curve),
                                        meeting.end != meeting.partnerEnd,
                                        /*atFront=*/meeting.end == 0, closed));
    own.ends[meeting.end] = free;
    // A null curve takes the partner out of all further searches. Its chain may go now, since
    // AddCurve has taken over the pieces.
    other.curve = nullptr;
    other.made = nullptr;
    return kStatusOk;
  };
  // A pass joins a start curve at most once, so passes are repeated until one of them joins
  // nothing.
  for (bool joined = true; joined;) {
    joined = false;
    for (int i = 0; i < static_cast<int>(loose.GetSize()); ++i) {
      if (!loose[i].curve) continue;
      int own = i;
      Meeting meeting = stFindClosest(loose, own, tol);
      // Walks on until two curves choose each other, so that small gaps are closed before larger
      // ones. If a and b are 0.3 apart and b and c 0.1, the walk from a moves to b and joins c to
      // b first.
      while (meeting.partner >= 0) {
        const Meeting next = stFindClosest(loose, meeting.partner, tol);
        if (next.partner == own) {
          QV_RETURN_IF_FAILED(join(own, meeting));
          joined = true;
          break;
        }
        own = meeting.partner;
        meeting = next;
      }
    }
  }

  for (QvTopoCurve& left : loose) {
    if (!left.curve) continue;
    if (!QvCast<QvgCompositeCurve>(left.curve)) {
      QV_RETURN_IF_FAILED(stMakeChain(left));
    }
    // A chain made here is released to the caller; one that came from the caller is returned as
    // the same pointer.
    composites.Add(left.made ? left.made.Release() : QvCast<QvgCompositeCurve>(left.curve));
  }
  return kStatusOk;
}

// ---- Places -------------------------------------------------------------------------------------

enum_QvStatus QvgCompositeCurve::PlaceAt(double s, bool onExtension, Place& place) const {
  // Finds the piece for s and the parameter inside it. In a chain of three, 2.25 is a quarter into
  // piece 2, and 3 is the end of piece 2, as there is no piece 3. A joint such as 1 belongs to the
  // piece that starts there.
  const int count = static_cast<int>(m_curves.GetSize());
  // Has to come before the conversion to int below, which has no defined result for infinity or
  // for what is not a number.
  if (count == 0 || !std::isfinite(s)) return kStatusInvalidInput;
  if (!onExtension) s = QvgInterval(0.0, count).ClosestPoint(s);
  // On an extension the index stays on the outer piece and the fraction leaves 0 to 1: in a chain
  // of three, 3.5 gives piece 2 with 1.5, and -0.5 gives piece 0 with -0.5.
  place.index = static_cast<int>(QvgInterval(0.0, count - 1).ClosestPoint(std::floor(s)));
  place.fraction = s - place.index;
  const QvgCurve* const curve = m_curves[place.index].Value();
  if (!curve) return QvReported(kStatusNullPointer);
  // On a piece from 10 to 20, the fraction 0.25 means 12.5 forward and 17.5 backwards.
  place.parameter = curve->GetInterval().ParameterAt(m_senses[place.index] ? place.fraction
                                                                           : 1.0 - place.fraction);
  return kStatusOk;
}

// Gives the stretch of a piece that lies between two places, in the piece's own parameters; a
// piece strictly between them stays whole. Backwards, the chain enters at the maximum: entered at
// 17.5, a piece from 10 to 20 keeps 10 to 17.5.
QvgInterval QvgCompositeCurve::CutPiece(int index, const Place& from, const Place& to) const {
  const QvgInterval all = m_curves[index]->GetInterval();
  double min = all.Min(), max = all.Max();
  if (index == from.index) (m_senses[index] ? min : max) = from.parameter;
  if (index == to.index) (m_senses[index] ? max : min) = to.parameter;
  return {min, max};
}

enum_QvStatus QvgCompositeCurve::ConvertParamToSubCurveParam(double t, int& index,
                                                             double& subParameter) const {
  Place place;
  QV_RETURN_IF_FAILED(PlaceAt(ConvParamToAnalyticParam(t), /*onExtension=*/true, place));
  index = place.index;
  subParameter = place.parameter;
  return kStatusOk;
}

// Takes the interval in the curve's outer parameter and adds to the arrays without emptying them.
// The arrays run in step: entry i of each belongs to the same piece.
enum_QvStatus QvgCompositeCurve::GetSubCurves(const QvgInterval& interval,
                                              QvTArray<const QvgCurve*>& curves,
                                              QvTStructArray<QvgInterval>* intervals,
                                              QvTArray<bool>* senses) const {
  QvTStructArray<QvgInterval> stretches;
  if (!GetParam()) return QvReported(kStatusNullPointer);
  QV_RETURN_IF_FAILED(GetParam()->ConvIntervalToAnalyticPieces(interval, stretches));
  for (const QvgInterval& stretch : stretches) {
    Place from, to;
    QV_RETURN_IF_FAILED(PlaceAt(stretch.Min(), /*onExtension=*/false, from));
    QV_RETURN_IF_FAILED(PlaceAt(stretch.Max(), /*onExtension=*/false, to));
    // An interval that ends exactly at a joint also brings the next piece, with a stretch of
    // length zero.
    for (int i = from.index; i <= to.index; ++i) {
      if (!m_curves[i]) return QvReported(kStatusNullPointer);
      curves.Add(m_curves[i].Value());
      if (intervals) intervals->Add(CutPiece(i, from, to));
      if (senses) senses->Add(m_senses[i]);
    }
  }
  return kStatusOk;
}

// ---- Points and measures ------------------------------------------------------------------------

enum_QvStatus QvgCompositeCurve::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                       QvgVector3d& point) const {
  Place place;
  QV_RETURN_IF_FAILED(PlaceAt(s, onExtension, place));
  // PlaceAt has already refused a null piece, so the pointer can be used here.
  return m_curves[place.index]->EvaluatePoint(place.parameter, tol, onExtension, point);
}

enum_QvStatus QvgCompositeCurve::AnalyticEvaluate(double s, unsigned int order, bool side,
                                                  double tol, bool onExtension,
                                                  QvgVector3d* out) const {
  Place place;
  QV_RETURN_IF_FAILED(PlaceAt(s, onExtension, place));
  const QvgCurve& curve = *m_curves[place.index];
  QV_RETURN_IF_FAILED(curve.Evaluate(place.parameter, order, tol, onExtension, out, side));
  // A step of s is a step of the piece's whole length.
  const double length = curve.GetInterval().Length() * (m_senses[place.index] ? 1.0 : -1.0);
  // The chain rule for a linear change of parameter: derivative i is multiplied by the i-th power
  // of the signed length. For a reversed piece of length 10 that is -10 for the first and 100 for
  // the second.
  double factor = 1.0;
  for (unsigned int i = 1; i <= order; ++i) out[i] *= (factor *= length);
  return kStatusOk;
}

enum_QvStatus QvgCompositeCurve::AnalyticBoundingBox(const QvgInterval& interval,
                                                     QvgOrientedBox& box) const {
  Place from, to;
  QV_RETURN_IF_FAILED(PlaceAt(interval.Min(), /*onExtension=*/false, from));
  QV_RETURN_IF_FAILED(PlaceAt(interval.Max(), /*onExtension=*/false, to));
  QvgBoundingBox all;
  for (int i = from.index; i <= to.index; ++i) {
    QvgBoundingBox piece;
    if (!m_curves[i]) return QvReported(kStatusNullPointer);
    if (!theEvaluations.Spend(1)) return kStatusSevere;  // thousands of items may share the curve
    QV_RETURN_IF_FAILED(m_curves[i]->GetAABox(CutPiece(i, from, to), piece));
    all.Union(piece);
  }
  // Emptied first, so that a chain whose pieces all have no valid box answers with an empty one
  // and still succeeds.
  box.Destroy();
  if (!all.IsValid()) return kStatusOk;
  box.Set(all.Min());
  box.Set(all.Max());
  return kStatusOk;
}

enum_QvStatus QvgCompositeCurve::AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                                   QvTArray<double>& breaks) const {
  Place from, to;
  QV_RETURN_IF_FAILED(PlaceAt(interval.Min(), /*onExtension=*/false, from));
  QV_RETURN_IF_FAILED(PlaceAt(interval.Max(), /*onExtension=*/false, to));
  for (int i = from.index; i <= to.index; ++i) {
    if (!m_curves[i]) return QvReported(kStatusNullPointer);
    if (!theEvaluations.Spend(1)) return kStatusSevere;
    const QvgInterval all = m_curves[i]->GetInterval();
    QvTArray<double> ofPiece;
    // One that runs more than a turn has none to tell.
    m_curves[i]->GetBreaks(CutPiece(i, from, to), kinksOnly, ofPiece);
    for (const double t : ofPiece) {
      // Carries a break over into the chain's parameter: 12.5 on piece 2 from 10 to 20 becomes
      // 2.25, or 2.75 if the piece is reversed.
      const double share = all.NormalizedParameterAt(t);
      breaks.Add(i + (m_senses[i] ? share : 1.0 - share));
    }
    // The joints count as breaks even where the pieces meet smoothly. Both ends of each piece are
    // added, so an inner joint comes twice, and one may lie outside the interval.
    breaks.Add(i);
    breaks.Add(i + 1);
  }
  return kStatusOk;
}

enum_QvStatus QvgCompositeCurve::Length(const QvgInterval& interval, double tol,
                                        double& length) const {
  // A mirror is a negative factor.
  const QvgVector3d scale = GetTransform().GetScale();
  const double size = std::fabs(scale.x);
  // Lengths of the pieces can be scaled afterwards only if all three directions have the same
  // factor; otherwise the general method measures the transformed curve.
  if (!QvgMath::IsEqual(size, std::fabs(scale.y)) || !QvgMath::IsEqual(size, std::fabs(scale.z))) {
    return QvgCurve::Length(interval, tol, length);
  }
  QvTArray<const QvgCurve*> curves;
  QvTStructArray<QvgInterval> parts;
  QV_RETURN_IF_FAILED(GetSubCurves(interval, curves, &parts, nullptr));
  length = 0.0;
  for (unsigned int i = 0; i < curves.GetSize(); ++i) {
    double ofPiece = 0.0;
    // The pieces are measured without the chain's transform, so the tolerance is scaled back: with
    // the size 2, an error of 0.005 here is one of 0.01 in the result.
    QV_RETURN_IF_FAILED(curves[i]->Length(parts[i], tol / size, ofPiece));
    length += size * ofPiece;
  }
  return kStatusOk;
}

// ---- Projection ---------------------------------------------------------------------------------

const std::vector<QvgCompositeCurve::Outline>& QvgCompositeCurve::Outlines() const {
  if (m_outlines.size() == m_curves.GetSize()) return m_outlines;  // pieces are only added
  m_outlines.clear();
  for (const QvPtr<const QvgCurve>& curve : m_curves) {
    Outline& outline = m_outlines.emplace_back();
    // The entry is kept even when this fails, because outlines are looked up by the index of the
    // piece. Without a valid box, a piece is not left out of the search for the nearest point.
    if (!curve || QvFailed(curve->GetAABox(curve->GetInterval(), outline.box))) continue;
    QvgVector3d end;
    if (!QvCast<QvgLine>(curve.Value()) || QvFailed(curve->GetEnds(outline.start, end))) continue;
    const QvgVector3d way = end - outline.start;
    // Divided by the squared length, so that one dot product gives the share along the line: for a
    // line from 0 to 4 on x, the point at 3 gives 3 * 4 / 16 = 0.75.
    if (way.lengthSqr() > 0.0) outline.way = way / way.lengthSqr();
  }
  return m_outlines;
}

// An upper limit for the distance to this part of the chain. It takes the piece whose box is
// nearest and measures to the two ends of its stretch; these lie on the chain, so the nearest
// point can't be further away. If nothing can be evaluated, the answer is DBL_MAX, which rules out
// no piece.
double QvgCompositeCurve::MostDistance(const QvgVector3d& point, const Place& from,
                                       const Place& to) const {
  const std::vector<Outline>& outlines = Outlines();
  int nearest = from.index;
  double toBox = DBL_MAX, toEnd = DBL_MAX;
  for (int i = from.index; i <= to.index; ++i) {
    if (!outlines[i].box.IsValid()) continue;
    const double away = outlines[i].box.MinimumDistanceTo(point);
    if (away < toBox) nearest = i;
    toBox = std::min(toBox, away);
  }
  if (!m_curves[nearest]) return toEnd;
  const QvgInterval piece = CutPiece(nearest, from, to);
  for (const double t : {piece.Min(), piece.Max()}) {
    QvgVector3d end;
    if (QvFailed(m_curves[nearest]->EvaluatePoint(t, QvgMath::TolEvalPt(), false, end))) continue;
    // The evaluated end may be off by this tolerance, and too small a limit would drop the piece
    // with the nearest point.
    toEnd = std::min(toEnd, end.Distance(point) + QvgMath::TolEvalPt());
  }
  return toEnd;
}

// Projects onto the pieces one by one and collects feet in the chain's parameter. With
// closestOnly, only the nearest ones remain, several if they are equally near.
enum_QvStatus QvgCompositeCurve::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                                    double tol, bool onExtension,
                                                    QvTArray<double>& solutions,
                                                    const double* distance,
                                                    const double* limit) const {
  solutions.ReSet();
  // Each piece would take its own nearest point for the one at the distance.  That is a length of
  // the model, and counts for all feet alone.
  const double factor = GetTransform().GetCanonicalLengthFactor();
  const double away = distance ? *distance * factor : 0.0;
  const double play = limit ? *limit * factor : tol;
  const double* const wanted = distance && !closestOnly ? &away : nullptr;
  const int count = static_cast<int>(m_curves.GetSize());
  if (count == 0) return QvReported(kStatusInvalidInput);
  // The nearest point of a trimmed chain lies on what is left of it.
  QvTStructArray<QvgInterval> parts;
  if (closestOnly && !onExtension) {
    QV_RETURN_IF_FAILED(
        ConvParamIntervalToAnalyticParamInterval(GetInterval(), parts, /*keepWhole=*/false));
  } else {
    parts.Add({0.0, double(count)});
  }

  // The caller pays for a search in a few pieces; a chain may have thousands.
  constexpr int kFreePieces = 10, kLooksForStep = 100;
  // Looking at the outlines has its price too: a chain of 5000 pieces pays 50 steps, and one of up
  // to 99 pays none.
  if (count > kFreePieces && !theSearchEffort.Spend(count / kLooksForStep)) return kStatusSevere;
  const std::vector<Outline>& outlines = Outlines();
  // A foot on a line is where the way to the point stands upright. If that is clearly before the
  // start or past the end, the line has none, and the costly search can be spared.
  const auto hasNoFoot = [&](const Outline& outline) {
    constexpr double kBeside = 0.001;  // what rounding puts there is still looked at
    const double share = (point - outline.start).dot(outline.way);
    return share < -kBeside || share > 1.0 + kBeside;
  };

  int searched = 0;
  double nearest = DBL_MAX, most = DBL_MAX;
  // Takes a foot from the parameter of its piece to that of the chain. A foot beyond an inner end
  // is dropped, since there the neighbour goes on and not this piece.
  const auto add = [&](int piece, double parameter, double away) {
    const QvgInterval all = m_curves[piece]->GetInterval();
    const double way = (parameter - all.Min()) / all.Length();
    const double share = m_senses[piece] ? way : 1.0 - way;
    // A piece goes on beyond an end only where the chain itself ends.
    constexpr double kRounding = 1e-9;
    if (share < -kRounding && piece > 0) return;
    if (share > 1.0 + kRounding && piece + 1 < count) return;
    if (closestOnly && away > nearest) return;
    // A nearer foot throws out all the former ones, while an equally near one joins them.
    if (closestOnly && away < nearest) solutions.ReSet();
    nearest = std::min(nearest, away);
    solutions.Add(piece + share);
  };
  for (const QvgInterval& part : parts) {
    Place from, to;
    QV_RETURN_IF_FAILED(PlaceAt(part.Min(), /*onExtension=*/false, from));
    QV_RETURN_IF_FAILED(PlaceAt(part.Max(), /*onExtension=*/false, to));
    // Else each piece on the way to the nearest one would be searched, since it is nearer than all
    // before it.
    if (closestOnly && count > kFreePieces) most = std::min(most, MostDistance(point, from, to));
    for (int i = from.index; i <= to.index; ++i) {
      if (!m_curves[i]) return QvReported(kStatusNullPointer);
      const QvgCurve& curve = *m_curves[i];
      // Only the first and last piece of an open chain can go on past their ends; a ring has no
      // such place.
      const bool beyond = onExtension && !m_closed && (i == 0 || i + 1 == count);
      const Outline& outline = outlines[i];
      const double within = beyond ? nearest : std::min(nearest, most);
      // A piece whose box is further away than a point already known can't hold the nearest one.
      // The comparison is strict, so that equally near pieces are still searched. For all feet,
      // distance says nothing, and only lines without a foot are left out.
      if (closestOnly ? outline.box.IsValid() && outline.box.MinimumDistanceTo(point) > within
                      : !beyond && hasNoFoot(outline)) {
        continue;
      }
      // Counts the pieces that are really searched, not those left out above.
      if (++searched > kFreePieces && !theSearchEffort.Spend(1)) {
        solutions.ReSet();  // a part of them would pass for all
        return kStatusSevere;
      }
      const QvgInterval all = CutPiece(i, from, to);
      QvTStructArray<QvgProjPtOnCrv> feet;
      curve.ProjectPoint(all, point, closestOnly, wanted, tol, beyond, feet, &play);
      for (const QvgProjPtOnCrv& foot : feet) add(i, foot.parameter, foot.distance);
      // No way stands upright on a corner, yet it may be the nearest point.
      for (const double end : {all.Min(), all.Max()}) {
        QvgVector3d corner;
        // Must be strictly nearer, so that a corner shared by two pieces, or already found as a
        // foot, is not added again at the same distance.
        if (closestOnly && !QvFailed(curve.EvaluatePoint(end, tol, false, corner)) &&
            corner.Distance(point) < nearest) {
          add(i, end, corner.Distance(point));
        }
      }
    }
  }
  return kStatusOk;
}

// ---- Conversion ---------------------------------------------------------------------------------

enum_QvStatus QvgCompositeCurve::MakeAnalyticNurb(const QvgInterval& interval,
                                                  const QvgApproxParameters& settings,
                                                  double& error, QvgBSplineCurve*& out) const {
  if (m_curves.GetSize() == 0) return QvReported(kStatusInvalidInput);
  QvSArray<QvPtr<QvgBSplineCurve>> splines;
  error = 0.0;
  for (unsigned int i = 0; i < m_curves.GetSize(); ++i) {
    if (!m_curves[i]) return QvReported(kStatusNullPointer);
    QvPtr<QvgBSplineCurve> spline;
    double ofPiece = 0.0;
    // The chain is cut by its parameter.
    QV_RETURN_IF_FAILED(QvgMakeSplineOfPart(*m_curves[i], m_curves[i]->GetInterval(), settings,
                                            ofPiece, QvOut(spline)));
    // The pieces lie side by side, so the chain is as far off as its worst piece, and the errors
    // don't add up.
    error = std::max(error, ofPiece);
    if (!m_senses[i]) QV_RETURN_IF_FAILED(spline->Reverse());
    // Every spline now runs from 0 to 1 in the direction of the chain, whatever range and sense
    // its piece had.
    QV_RETURN_IF_FAILED(spline->Reparametrize({0.0, 1.0}));
    splines.Add(spline);
  }
  // In pairs: one after the other would copy the first ones each time.
  for (unsigned int step = 1; step < splines.GetSize(); step *= 2) {
    // With five splines, the first round joins 1 to 0 and 3 to 2, the second joins 2 to 0, and the
    // third joins 4 to 0. The whole thus ends up in the first one.
    for (unsigned int i = 0; i + step < splines.GetSize(); i += 2 * step) {
      QV_RETURN_IF_FAILED(splines[i]->ConcatenateWith(splines[i + step], &settings.Tolerance));
      splines[i + step] = nullptr;
    }
  }
  QV_RETURN_IF_FAILED(splines[0]->Reparametrize({0.0, double(m_curves.GetSize())}));
  // The interval counts in pieces, so the spline must have the range from 0 to their number before
  // it is trimmed.
  QV_RETURN_IF_FAILED(splines[0]->Trim(interval));
  out = splines[0].Release();
  return kStatusOk;
}
