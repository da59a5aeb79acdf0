// The operations of QvgBSplineSurface that change it, or make others of it.
#include <algorithm>
#include <memory>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgSplineNet.h"

// The address of the weights is passed even when the array is empty, as it is for the extrusion of
// a curve without weights.
static enum_QvStatus stCreate(const QvgSplineNet& net, QvgBSplineSurface*& out) {
  return QvgBSplineSurface::Create(net.poles, &net.weights, net.u.knots, net.v.knots, net.u.mults,
                                   net.v.mults, net.u.degree, net.v.degree, nullptr, nullptr, out);
}

// ---- Cutting -----------------------------------------------------------------------------------

enum_QvStatus QvgBSplineSurface::CutCopy(const QvgDomain& domain,
                                         Handle(Geom_BSplineSurface)& part) const {
  // With more, OpenCASCADE would take a bound for a knot near it, and cut there.
  constexpr double kTolerance = 1e-12;
  // An infinite bound passes the width check of TrimExact, since infinity minus 1.5 is above zero,
  // and is stopped here.
  const QvgVector2d min = domain.Min(), max = domain.Max();
  for (const double bound : {min.x, min.y, max.x, max.y}) {
    if (!std::isfinite(bound)) return QvReported(kStatusInvalidInput);
  }
  // Segment changes the surface it is called on, so it works on a copy. TrimExact passes its own
  // m_occSurface as `part`; that member must stay as it was until the checks below have passed.
  QvgBSplineSurface cut;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    cut.m_occSurface = Handle(Geom_BSplineSurface)::DownCast(m_occSurface->Copy());
    // Segment takes both bounds of u and then both of v, not two corners.
    cut.m_occSurface->Segment(min.x, max.x, min.y, max.y, kTolerance, kTolerance);
  }));
  // Of a range next to nothing, OpenCASCADE makes a surface that lacks some of its poles.
  const Geom_BSplineSurface& made = *cut.m_occSurface;
  // A spline of degree 3 needs at least 4 poles, so 3 poles or fewer are refused here, in either
  // direction.
  if (made.NbUPoles() <= made.UDegree() || made.NbVPoles() <= made.VDegree()) {
    return QvReported(kStatusSevere);
  }
  // The result is measured against what was asked for, so that a cut made at another place is
  // reported and not handed on.
  const QvgDomain result = cut.GetDomain();
  for (int i = 0; i < 2; ++i) {
    if (!QvgMath::IsEqual(result.Min()[i], min[i]) || !QvgMath::IsEqual(result.Max()[i], max[i])) {
      return QvReported(kStatusSevere);
    }
  }
  part = cut.m_occSurface;
  return kStatusOk;
}

// Moves bounds that almost touch a knot onto it and leaves the cut to TrimExact.
enum_QvStatus QvgBSplineSurface::Trim(const QvgDomain& domain) {
  const QvgDomain whole = GetDomain();
  // Each domain includes the other within tolerance, so they are the same but for rounding, and
  // the surface keeps its own bounds.
  if (whole.IncludesTol(domain, false) && domain.IncludesTol(whole, false)) return kStatusOk;
  // A bound that is this near to a knot is meant to be the knot.
  QvgVector2d min = domain.Min(), max = domain.Max();
  for (int i = 0; i < 2; ++i) {
    for (double* bound : {&min[i], &max[i]}) {
      // The tolerance grows with the size of the bound. A bound that is no number fails the
      // comparison with each knot, stays as it is, and is refused by TrimExact.
      const double tol = 100.0 * QvgMath::ToleranceZero(*bound);
      for (const double knot : i == 0 ? m_occSurface->UKnots() : m_occSurface->VKnots()) {
        if (std::fabs(knot - *bound) < tol) *bound = knot;
      }
    }
  }
  return TrimExact({min, max});
}

// Cuts at the very bounds given, without moving them to knots. Both widths have to be above zero;
// one reversed direction is enough for a refusal.
enum_QvStatus QvgBSplineSurface::TrimExact(const QvgDomain& domain) {
  // Written so that what is no number fails too.
  const QvgVector2d size = domain.Diagonal();
  if (!(size.x > 0.0 && size.y > 0.0)) return kStatusSevere;
  // This has to be read before the cut, after which GetDomain speaks of the smaller surface.
  const QvgDomain before = GetDomain();
  QV_RETURN_IF_FAILED(CutCopy(domain, m_occSurface));
  // A changed domain makes stored answers wrong: a surface closed over [0, 360] is open once it is
  // cut to [10, 80]. So the periodic answers and the cache of projected points are dropped.
  if (domain.Min() != before.Min() || domain.Max() != before.Max()) {
    m_periodic[0] = m_periodic[1] = PeriodicAnswer();
    QV_RETURN_IF_FAILED(DeleteProjectPointCache());
  }
  return InitParam();
}

// A spline surface is its own exact NURBS form, so a trimmed copy with deviation 0 will do. What a
// copy can't give is left to the base class: a domain beyond the surface, no weights where there
// are some, or Bezier pieces where there are none.
enum_QvStatus QvgBSplineSurface::MakeQvNurb(const QvgDomain* domain,
                                            const QvgApproxParameters& params,
                                            QvgBSplineSurface*& out, double* deviation) const {
  if ((domain && !GetDomain().IncludesTol(*domain, /*strict=*/false)) ||
      (params.NonRational && IsRational()) ||
      (params.PiecewiseBezier && !QvBSplineSurfaceIsPiecewiseBezier(*this))) {
    return QvgSurface::MakeQvNurb(domain, params, out, deviation);
  }
  // The QvPtr frees the copy if Trim fails; `out` is set after that, so a failure leaves it alone.
  QvPtr<QvgBSplineSurface> made = new QvgBSplineSurface(*this);
  if (domain) QV_RETURN_IF_FAILED(made->Trim(*domain));
  out = made.Release();
  if (deviation) *deviation = 0.0;
  return kStatusOk;
}

// ---- Parameters --------------------------------------------------------------------------------

enum_QvStatus QvgBSplineSurface::Reparameterize(const QvgDomain& domain) {
  // Only the knots move, while poles, weights and multiplicities stay. The shape is the same and
  // parameters scale evenly: from [-2, 0] to [0, 10], a knot at -1 goes to 5.
  QV_RETURN_IF_FAILED(Edit([&](Geom_BSplineSurface& surface) {
    TColStd_Array1OfReal u(surface.UKnots()), v(surface.VKnots());
    Knot_Array_Reparametrize(u, domain.Min().x, domain.Max().x);
    Knot_Array_Reparametrize(v, domain.Min().y, domain.Max().y);
    surface.SetUKnots(u);
    surface.SetVKnots(v);
  }));
  QV_RETURN_IF_FAILED(DeleteProjectPointCache());
  return InitParam();
}

// The domain stays and parameters are mirrored in it: over [-2, 0], what was at -0.5 is now at
// -1.5. That is why the projection cache has to go, though InitParam isn't called.
enum_QvStatus QvgBSplineSurface::Reverse(bool inU) {
  QV_RETURN_IF_FAILED(
      Edit([&](Geom_BSplineSurface& surface) { inU ? surface.UReverse() : surface.VReverse(); }));
  return DeleteProjectPointCache();
}

enum_QvStatus QvgBSplineSurface::SwapUV() {
  QV_RETURN_IF_FAILED(Edit([](Geom_BSplineSurface& surface) { surface.ExchangeUV(); }));
  // The periodic answers are stored by direction, u first, and have to change places with the
  // poles and knots.
  std::swap(m_periodic[0], m_periodic[1]);
  QV_RETURN_IF_FAILED(DeleteProjectPointCache());
  return InitParam();
}

// OpenCASCADE sets both degrees in one call, so the other direction is given the degree it has.
// Points and parameters stay as they were, and the projection cache is left alone.
enum_QvStatus QvgBSplineSurface::IncreaseDegree(bool inU, unsigned int degree) {
  return Edit([&](Geom_BSplineSurface& surface) {
    surface.IncreaseDegree(inU ? degree : surface.UDegree(), inU ? surface.VDegree() : degree);
  });
}

enum_QvStatus QvgBSplineSurface::InsertKnot(bool inU, const double& t, unsigned int mult) {
  QvgKnots single;
  single.knots.Add(t);
  single.mults.Add(mult);
  return mult == 0 ? QvReported(kStatusInvalidInput) : InsertKnots(inU, single);
}

// Adds knots without changing the shape. The values are checked before Edit begins, and an empty
// list is a success that must return before knots[0] is read below.
enum_QvStatus QvgBSplineSurface::InsertKnots(bool inU, const QvgKnots& missing) {
  const int size = static_cast<int>(missing.knots.GetSize());
  for (const double knot : missing.knots) {
    if (!std::isfinite(knot)) return QvReported(kStatusInvalidInput);
  }
  if (size == 0) return kStatusOk;
  return Edit([&](Geom_BSplineSurface& surface) {
    // This array wraps the memory of `missing.knots` without copying it and counts from 1. The
    // multiplicities are unsigned there and have to be copied into integers.
    const TColStd_Array1OfReal knots(missing.knots[0], 1, size);
    TColStd_Array1OfInteger mults(1, size);
    for (int i = 0; i < size; ++i) mults(i + 1) = static_cast<int>(missing.mults[i]);
    // Standard_True adds the multiplicities to those already present: 2 more at a knot of
    // multiplicity 1 make 3. With false they would be the totals to reach.
    inU ? surface.InsertUKnots(knots, mults, QvgMath::ZeroTol(), Standard_True)
        : surface.InsertVKnots(knots, mults, QvgMath::ZeroTol(), Standard_True);
  });
}

// Gives both surfaces the same range, degree and knots in one direction, without changing their
// shapes. Both are edited in place, and a failure midway leaves the steps already done.
enum_QvStatus QvgBSplineSurface::MakeCompatible(bool inU, QvgBSplineSurface& other) {
  const int axis = inU ? 0 : 1;
  const QvgDomain own = GetDomain(), others = other.GetDomain();
  if (own.Range(axis).Min() != others.Range(axis).Min() ||
      own.Range(axis).Max() != others.Range(axis).Max()) {
    // Both are stretched to the union of their ranges: [1, 3] and [0, 1] both become [0, 3]. Knots
    // can be compared only after that.
    QvgInterval common = own.Range(axis);
    common.Union(others.Range(axis));
    const auto stretch = [&](QvgBSplineSurface& surface, const QvgDomain& domain) {
      // Reparameterize sets both directions, so the other one is given the bounds it already has.
      QvgVector2d min = domain.Min(), max = domain.Max();
      min[axis] = common.Min();
      max[axis] = common.Max();
      return surface.Reparameterize({min, max});
    };
    QV_RETURN_IF_FAILED(stretch(*this, own));
    QV_RETURN_IF_FAILED(stretch(other, others));
  }
  // Degrees come before knots, because raising a degree by one also raises the multiplicity of
  // each knot by one. Lists read earlier would be out of date.
  const unsigned int degree = std::max(GetDegree(inU), other.GetDegree(inU));
  if (GetDegree(inU) < degree) QV_RETURN_IF_FAILED(IncreaseDegree(inU, degree));
  if (other.GetDegree(inU) < degree) QV_RETURN_IF_FAILED(other.IncreaseDegree(inU, degree));

  QvgKnots knots, otherKnots, missing, otherMissing;
  QV_RETURN_IF_FAILED(GetKnots(inU, knots.knots, &knots.mults));
  QV_RETURN_IF_FAILED(other.GetKnots(inU, otherKnots.knots, &otherKnots.mults));
  // Both lists are worked out before either surface is changed, each holding what one lacks and
  // the other has.
  knots.FindMissing(otherKnots, missing);
  otherKnots.FindMissing(knots, otherMissing);
  QV_RETURN_IF_FAILED(InsertKnots(inU, missing));
  return other.InsertKnots(inU, otherMissing);
}

// ---- Joining and extending ---------------------------------------------------------------------

// Whether the last row of one net is the first of the other.  Surfaces that were approximated one
// by one may be a little apart there, by no more than a thousandth of their size.
static bool stEdgesMeet(const QvgSplineNet& net, const QvgSplineNet& next) {
  QvgBoundingBox box;
  for (const QvgVector3d& pole : net.poles) box.Set(pole, /*extend=*/true);
  // With poles that span a diagonal of 20, edges up to 0.02 apart still count as one.
  const double near = std::max(1e-3 * box.Diagonal().length(), QvgMath::TolEvalPt());
  // Poles are stored row after row along u, so the last row starts one row length before the end.
  // `joint` means something only if both nets have rows of equal length, which is checked before
  // it is used.
  const unsigned int columns = next.CountColumns(), joint = net.poles.GetSize() - columns;
  if (net.CountColumns() != columns) return false;
  for (unsigned int i = 0; i < columns; ++i) {
    if (!(net.poles[joint + i].Distance(next.poles[i]) <= near)) return false;
  }
  return true;
}

// Joins copies, so neither input changes. Across the joint the two need the same range, degree and
// knots, hence MakeCompatible; along it only the degrees have to agree, as each part brings its
// own knots.
enum_QvStatus QvgBSplineSurface::ConcatenateWith(const QvgBSplineSurface* other, bool inU,
                                                 QvgBSplineSurface*& result) const {
  result = nullptr;
  if (!other) return QvReported(kStatusNullPointer);
  QvgBSplineSurface first(*this), second(*other);
  QV_RETURN_IF_FAILED(first.MakeCompatible(!inU, second));
  const unsigned int degree = std::max(GetDegree(inU), other->GetDegree(inU));
  if (first.GetDegree(inU) < degree) QV_RETURN_IF_FAILED(first.IncreaseDegree(inU, degree));
  if (second.GetDegree(inU) < degree) QV_RETURN_IF_FAILED(second.IncreaseDegree(inU, degree));

  QvgSplineNet net, next;
  QV_RETURN_IF_FAILED(first.GetNet(net));
  QV_RETURN_IF_FAILED(second.GetNet(next));
  // stEdgesMeet and Append work along u. For a joint in v, both nets are turned first and the
  // result is turned back.
  if (!inU) {
    net.SwapUV();
    next.SwapUV();
  }
  // The edges have to be compared before Append changes `net`. A failure of Append is returned
  // first, so weights that don't fit give its status and not the one for a gap.
  const bool isOneEdge = stEdgesMeet(net, next);
  QV_RETURN_IF_FAILED(net.Append(next));
  if (!isOneEdge) return kStatusSevere;
  if (!inU) net.SwapUV();
  return stCreate(net, result);
}

// Grows the surface to reach `domain` and cuts nothing off where it is already larger. Without
// `type` its own type counts. A type that doesn't extend is refused even if there is nothing to
// do.
enum_QvStatus QvgBSplineSurface::ExtendTo(const QvgDomain& domain, const EQvgExtendType* type) {
  const EQvgExtendType kind = type ? *type : GetExtendType();
  const bool isCurved = kind == kExtendCurved || kind == kExtendCurvedToo;
  if (!isCurved && kind != kExtendStraight && kind != kExtendStraightToo) return kStatusSevere;

  const QvgDomain whole = GetDomain();
  // The sides in v are extended after those in u, so they run along the widened surface and the
  // corners get filled. Growing in u leaves the range in v as it was, so `whole` stays good for
  // both.
  for (int i = 0; i < 2; ++i) {
    const double from = domain.Min()[i], to = domain.Max()[i];
    if (from < whole.Min()[i] - QvgMath::ZeroTol()) {
      QV_RETURN_IF_FAILED(ExtendSide(/*inU=*/i == 0, /*atEnd=*/false, from, isCurved));
    }
    if (to > whole.Max()[i] + QvgMath::ZeroTol()) {
      QV_RETURN_IF_FAILED(ExtendSide(/*inU=*/i == 0, /*atEnd=*/true, to, isCurved));
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgBSplineSurface::ExtendSide(bool inU, bool atEnd, double to, bool isCurved) {
  QvgSplineNet net;
  QV_RETURN_IF_FAILED(GetNet(net));
  if (isCurved) {
    const QvgKnots& along = inU ? net.u : net.v;
    const unsigned int missing = along.CountMissingInEndSpan(atEnd);
    if (missing > 0) {
      // The knot goes into the surface itself, not into `net`, which therefore has to be read
      // again.
      QV_RETURN_IF_FAILED(InsertKnot(inU, along.GetInnerKnot(atEnd), missing));
      QV_RETURN_IF_FAILED(GetNet(net));
    }
  }
  // From here to the second swap, the direction to extend is u of the net.
  if (!inU) net.SwapUV();
  if (isCurved) {
    net.ExtendCurved(atEnd, to);
  } else {
    // The derivative at the edge is degree * (edge - next row) / span; with weights, times that of
    // the next row over that of the edge.  (Exact where this ratio is the same along the edge, as
    // on everything that is swept or turned.)
    const int last = static_cast<int>(net.u.knots.GetSize()) - 1;
    const int columns = static_cast<int>(net.CountColumns());
    // With 4 rows of 3 poles, the end has its edge at 9 and the next row at 6; the start has them
    // at 0 and 3.
    const int edge = atEnd ? static_cast<int>(net.poles.GetSize()) - columns : 0;
    const int inner = atEnd ? edge - columns : columns;
    const double end = net.u.knots[atEnd ? last : 0];
    // The factor is positive on both sides, since both differences change sign together. With
    // degree 2, end 1, inner knot 0.5 and `to` 1.7 it is 2 * 0.7 / 0.5 = 2.8, so the new row lies
    // 2.8 times the last step beyond the edge.
    const double factor = net.u.degree * (to - end) / (end - net.u.GetInnerKnot(atEnd));
    QvTStructArray<QvgVector3d> row;
    for (int c = 0; c < columns; ++c) {
      const double ratio = net.GetWeight(inner + c) / net.GetWeight(edge + c);
      row.Add(net.poles[edge + c] + factor * ratio * (net.poles[edge + c] - net.poles[inner + c]));
    }
    net.ExtendStraight(atEnd, to, row);
  }
  if (!inU) net.SwapUV();
  return CreateFromNet(net, nullptr, nullptr);
}

// ---- Moving, and what is made of others --------------------------------------------------------

enum_QvStatus QvgBSplineSurface::Transform(const QvgAxis2Placement& placement,
                                           const QvgVector3d* scale) {
  // Moving the poles moves the whole surface, and weights and knots stay. The domain is therefore
  // unchanged, and only the stored projections are out of date.
  if (placement.IsIdentity() && !scale) return kStatusOk;
  QV_RETURN_IF_FAILED(Edit([&](Geom_BSplineSurface& surface) {
    for (int i = 1; i <= surface.NbUPoles(); ++i) {
      for (int j = 1; j <= surface.NbVPoles(); ++j) {
        // Without its weight: with it, OpenCASCADE looks through all others each time.
        surface.SetPole(i, j, QvgMovePole(surface.Pole(i, j), placement, scale));
      }
    }
  }));
  return DeleteProjectPointCache();
}

enum_QvStatus QvgBSplineSurface::CreateIso(const double& value, const double&, bool isU,
                                           QvgCurve*& out) const {
  if (!std::isfinite(value)) return QvReported(kStatusInvalidInput);
  // Beyond the end of a closed surface its start follows.
  const QvgVector2d at = ConvParamToAnalyticParam({value, value}, /*analyticOrder=*/true);
  Handle(Geom_BSplineCurve) iso;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    // `isU` says which parameter is held fixed: with it, the curve runs along v.
    iso = Handle(Geom_BSplineCurve)::DownCast(isU ? m_occSurface->UIso(at.x)
                                                  : m_occSurface->VIso(at.y));
  }));
  QvgBSplineCurve* curve = nullptr;
  QV_RETURN_IF_FAILED(QvgBSplineCurve::CreateFromOCC(iso, /*dimension=*/3, curve));
  out = curve;
  return kStatusOk;
}

// The direction is brought to length 1, so `range` and the parameter v are distances: (1, -2, 2)
// has length 3, yet v = 5 lies 5 away from the curve. The parameter u is that of the curve.
enum_QvStatus QvgBSplineSurface::CreateExtrudeSurface(const QvgBSplineCurve* curve,
                                                      const QvgVector3d& direction,
                                                      const QvgInterval& range,
                                                      QvgBSplineSurface*& result) {
  if (!curve) return QvReported(kStatusNullPointer);
  QvgVector3d way = direction;
  if (QvFailed(way.normalize())) return QvReported(kStatusException);
  // Each pole of the curve becomes a line.
  QvgSplineNet net, profile;
  QV_RETURN_IF_FAILED(curve->GetNet(profile));
  net.u = profile.u;
  for (const double end : {range.Min(), range.Max()}) {
    net.v.knots.Add(end);
    // Degree 1 with two end knots of multiplicity 2 gives two poles in v, one at each end of the
    // range.
    net.v.mults.Add(2);
  }
  net.v.degree = 1;
  for (unsigned int i = 0; i < profile.poles.GetSize(); ++i) {
    for (const double end : net.v.knots) {
      net.poles.Add(profile.poles[i] + end * way);
      // Both ends of a line take the weight of the curve's pole. For a curve without weights the
      // array stays empty.
      if (profile.weights.GetSize() > 0) net.weights.Add(profile.weights[i]);
    }
  }
  return stCreate(net, result);
}

enum_QvStatus QvgBSplineSurface::CreateSurfOfRevolution(const QvgBSplineCurve* curve,
                                                        const QvgVector3d& axisPoint,
                                                        const QvgVector3d& axisDirection,
                                                        const double& angle,
                                                        QvgBSplineSurface*& result) {
  result = nullptr;
  if (!curve) return QvReported(kStatusNullPointer);
  // Written so that an angle that is no number fails too.
  if (!(angle > 0.0 && angle <= 360.0)) return QvReported(kStatusInvalidInput);
  QvgVector3d axis = axisDirection;
  if (QvFailed(axis.normalize())) return QvReported(kStatusException);

  // Each pole of the curve turns as the poles of an arc about the axis do.
  QvgBSplineCurve* made = nullptr;
  // The poles of an arc of radius 1 in the plane serve as factors below: x along the radius of a
  // pole, y across it. This call takes radians.
  QV_RETURN_IF_FAILED(QvgBSplineCurve::CreateQuadraticCircleSegment(
      QvgAxis2Placement(), /*radius=*/1.0, 0.0, angle * QvgMath::Pi() / 180.0, /*dimension=*/2,
      made));
  const std::unique_ptr<QvgBSplineCurve> arcCurve(made);
  // The parameter u is to run in degrees from 0 to `angle`.
  QV_RETURN_IF_FAILED(arcCurve->Reparametrize({0.0, angle}));
  QvgSplineNet net, arc, profile;
  QV_RETURN_IF_FAILED(arcCurve->GetNet(arc));
  QV_RETURN_IF_FAILED(curve->GetNet(profile));
  net.u = arc.u;
  net.v = profile.u;
  for (unsigned int i = 0; i < arc.poles.GetSize(); ++i) {
    for (unsigned int j = 0; j < profile.poles.GetSize(); ++j) {
      const QvgVector3d way = profile.poles[j] - axisPoint;
      // `foot` is the nearest point on the axis and `x` leads from there to the pole; `axis * x`
      // is their cross product. About the z axis, the pole (2, 0, 5) has foot (0, 0, 5), and the
      // arc pole (0, 1) takes it to (0, 2, 5). A pole on the axis has x = 0 and stays in place.
      const QvgVector3d foot = axisPoint + way.dot(axis) * axis, x = profile.poles[j] - foot;
      net.poles.Add(foot + arc.poles[i].x * x + arc.poles[i].y * (axis * x));
      // The weights of the arc make the circles exact, so they are needed even if the curve has
      // none.
      net.weights.Add(arc.GetWeight(i) * profile.GetWeight(j));
    }
  }
  return stCreate(net, result);
}
