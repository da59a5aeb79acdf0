/*
 * Finds the points of a B-spline surface that are nearest to a given point, or the feet of the
 * perpendiculars from it. The constructor cuts the surface into Bezier patches, puts them into a
 * binary tree whose nodes carry a bounding sphere and two cones of tangent directions, and lists
 * the creases. A search walks down from the root, skips nodes by range, distance and direction,
 * halves patches that bend too much and solves on the leaves; the halves stay for later questions.
 * ComputeMinima then searches the edges of the range and the creases with curve projectors,
 * sharing one best distance throughout. Questions change the tree and the borders, so two must not
 * run on one object at once.
 */
#include "geometry/solvers/QvgProjectPointOnBSurface.h"

#include <GeomConvert_BSplineSurfaceToBezierSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <algorithm>
#include <cfloat>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/solvers/QvgBezierPatchSolve.h"
#include "geometry/solvers/QvgHalveBezier.h"
#include "geometry/solvers/QvgProjectPointOnBCurve.h"
#include "geometry/solvers/QvgProjectionQuery.h"

namespace {

constexpr unsigned long kNodeSize = 140;

// An estimate that grows with the number of poles: degree 3 by 3 gives 224 + 16 * 5 * 5 = 624.
unsigned long stBezierSurfaceMemorySize(int uDegree, int vDegree) {
  return 224 + 16ul * (uDegree + 2) * (vDegree + 2);
}

// False for a foot outside the domain that is searched; one that only rounding puts there moves in.
bool stMoveInto(const QvgDomain& domain, double tol, QvgProjPtOnSurf& foot) {
  // The derivatives turn the gap in parameters into a length in space: 0.001 in u at a speed of 50
  // makes 0.05, which a tolerance of 0.1 lets pass. So they must be taken by the surface's own
  // parameters, as `uv` is. The distance and the derivatives stay those of the foot before it
  // moved.
  const QvgVector2d inside = domain.ClosestPoint(foot.uv), way = inside - foot.uv;
  const QvgVector3d &su = foot.derivatives[3], &sv = foot.derivatives[1];
  if ((way.x * su + way.y * sv).length() > tol) return false;
  foot.uv = inside;
  return true;
}

Handle(Geom_BSplineSurface) stForConverter(const Handle(Geom_BSplineSurface) & surface) {
  TColStd_Array1OfReal u = surface->UKnots(), v = surface->VKnots();
  // Both calls are made before the test, because each one stretches its own array; joined in one
  // condition, the second might be skipped.
  const bool isShortInU = QvgStretchShortSpans(u), isShortInV = QvgStretchShortSpans(v);
  if (!isShortInU && !isShortInV) return surface;
  // The copy feeds the converter alone. The tree takes its domains from the knots of the original,
  // so that results keep the surface's own parameters.
  const auto stretched = Handle(Geom_BSplineSurface)::DownCast(surface->Copy());
  stretched->SetUKnots(u);
  stretched->SetVKnots(v);
  return stretched;
}

// Appends the result unless one stands there that is near in space and by its parameters.  The two
// sides of a seam both stay.
void stAddSurfaceSolution(QvTStructArray<QvgProjPtOnSurf>& results, unsigned int first,
                          const QvgProjPtOnSurf& result, double tol, const QvgVector2d& half) {
  theSearchEffort.Spend((results.GetSize() - first) / 50);
  // Starts at `first`, so that results which the caller had before are neither compared nor
  // changed. Of two equal ones the earlier stays, which makes the order of the calls matter.
  for (unsigned int i = first; i < results.GetSize(); ++i) {
    const QvgProjPtOnSurf& other = results[i];
    // With u from 0 to 1 and closed, the points at u = 0 and u = 1 coincide in space, but their
    // gap of 1 is not below the half of 0.5, so both are kept.
    if (std::fabs(other.uv.x - result.uv.x) < half.x &&
        std::fabs(other.uv.y - result.uv.y) < half.y &&
        other.Point().SquareDistance(result.Point()) < tol * tol) {
      return;
    }
  }
  results.Add(result);
}

}  // namespace

/// A node covers a domain of the surface.  A leaf has the surface's Bezier patch there, an inner
/// node two children.
struct QvgProjectPointOnBSurface::Tree {
  // Makes a leaf and its bounds from the poles. The patch lies within the convex hull of its
  // poles, so a sphere round them encloses it as well.
  Tree(const QvgDomain& covered, const Handle(Geom_BezierSurface) & bezier)
      : domain(covered), patch(bezier) {
    const int nu = patch->NbUPoles();
    const int nv = patch->NbVPoles();
    const auto pole = [&](int i, int j) { return QvgFromOcc(patch->Pole(i, j).XYZ()); };
    const auto forEach = [&](int fromU, int fromV, auto visit) {
      for (int i = fromU; i <= nu; ++i) {
        for (int j = fromV; j <= nv; ++j) visit(i, j);
      }
    };
    const auto alongU = [&](int i, int j) { return pole(i, j) - pole(i - 1, j); };
    const auto alongV = [&](int i, int j) { return pole(i, j) - pole(i, j - 1); };

    forEach(1, 1, [&](int i, int j) { sphere.centre += pole(i, j); });
    sphere.centre /= nu * nv;
    forEach(1, 1, [&](int i, int j) {
      sphere.radius = std::max(sphere.radius, sphere.centre.Distance(pole(i, j)));
    });
    // The axis is the sum of the steps from pole to pole, so long steps count for more. The loops
    // begin at 2 in the direction of the step, as each pole is compared with the one before it.
    forEach(2, 1, [&](int i, int j) { uCone.axis += alongU(i, j); });
    forEach(1, 2, [&](int i, int j) { vCone.axis += alongV(i, j); });
    uCone.axis.normalize();
    vCone.axis.normalize();
    constexpr double kNarrowest = 0.1 * QvgMath::Pi() / 180.0;
    // The cones start at 0.1 degrees, about 0.001745 radians, rather than at nothing. The axes
    // must be complete before the steps are added, since a cone is opened round its axis.
    uCone.angle = vCone.angle = kNarrowest;
    forEach(2, 1, [&](int i, int j) { uCone.Add(alongU(i, j)); });
    forEach(1, 2, [&](int i, int j) { vCone.Add(alongV(i, j)); });
  }
  // Joins two subtrees. `domain` is declared before `left`, so it is read from `first` before the
  // move empties that pointer; the members must keep this order.
  Tree(std::unique_ptr<Tree> first, std::unique_ptr<Tree> second)
      : domain(first->domain), left(std::move(first)), right(std::move(second)) {
    domain.Union(right->domain);
    sphere = stUnionDisques(left->sphere, right->sphere);
    uCone = stUnionCones(left->uCone, right->uCone);
    vCone = stUnionCones(left->vCone, right->vCone);
  }

  // The length of the longest row of poles along u, or along v.
  double Width(bool alongU) const {
    // Works on a leaf only, as it reads the poles. The length of a row is that of its polygon,
    // which is never shorter than the way straight from its first pole to its last.
    const int rows = alongU ? patch->NbVPoles() : patch->NbUPoles();
    const int columns = alongU ? patch->NbUPoles() : patch->NbVPoles();
    double longest = 0.0;
    for (int row = 1; row <= rows; ++row) {
      double length = 0.0;
      for (int i = 2; i <= columns; ++i) {
        const gp_Pnt& from = alongU ? patch->Pole(i - 1, row) : patch->Pole(row, i - 1);
        length += from.Distance(alongU ? patch->Pole(i, row) : patch->Pole(row, i));
      }
      longest = std::max(longest, length);
    }
    return longest;
  }

  // Halves the patch across its longer direction.
  void Subdivide(unsigned long& memory) {
    theSearchEffort.Spend(10 + CountPoles());
    // On a tie the cut goes across u.
    const bool inU = Width(true) >= Width(false);
    const QvgVector2d middle = domain.PointAt(0.5, 0.5);
    // For a domain of [0, 4] x [0, 2] cut in u, the middle is (2, 1): `end` becomes (2, 2) and
    // `start` becomes (2, 0), which gives [0, 2] x [0, 2] and [2, 4] x [0, 2].
    QvgVector2d end = domain.Max();
    QvgVector2d start = domain.Min();
    (inU ? end.x : end.y) = (inU ? start.x : start.y) = inU ? middle.x : middle.y;
    Handle(Geom_BezierSurface) halves[2];
    QvgHalveBezier(*patch, inU, halves);
    left = std::make_unique<Tree>(QvgDomain(domain.Min(), end), halves[0]);
    right = std::make_unique<Tree>(QvgDomain(start, domain.Max()), halves[1]);
    // Two patches take the place of one, so the growth is two nodes and one patch: 280 + 624 = 904
    // for degree 3 by 3. The degrees are read here, before the patch is let go.
    memory += 2 * kNodeSize + stBezierSurfaceMemorySize(patch->UDegree(), patch->VDegree());
    // This turns the leaf into an inner node, and comes last: if making a half throws, the node
    // still has its patch and counts as a leaf. Its sphere and cones stay, since they enclose both
    // halves too.
    patch.Nullify();
  }

  void Search(QvgProjectionQuery& query, const QvgDomain* range, int depth, unsigned long& memory,
              std::vector<QvgProjPtOnSurf>& results) {
    if (range && domain.IsDisjoint(*range)) return;
    if (!query.Reaches(sphere)) return;
    // At a foot the way to the point is at right angles to both tangents, so one cone that rules
    // this out is enough to skip the node. Nearest points on edges and creases need no right
    // angle; ComputeMinima looks for them separately.
    const QvgSphereView view(query.point, sphere);
    if (!view.MayBeUprightOn(uCone) || !view.MayBeUprightOn(vCone)) return;
    if (patch) {
      // A patch is divided while it bends, is larger than the tolerance and both limits allow it;
      // otherwise it is solved as it stands. The depth counts from the root, so the levels above
      // the first patches use some of it: 8 by 8 patches take 6. New nodes are counted for one
      // question, and the next one finds them already made.
      const bool divides = depth <= QvgProjectionQuery::kMaxDepth &&
                           std::max(uCone.angle, vCone.angle) > QvgProjectionQuery::kFlatAngle &&
                           sphere.radius > query.tol &&
                           query.newNodes < MostNewNodes();
      if (!divides) return SolvePatch(query, range, results);
      Subdivide(memory);
      query.newNodes += 2;
    }
    // The nearer half first, so that it may spare the other one.
    Tree* first = left.get();
    Tree* second = right.get();
    // Without a best distance both halves are searched in full anyway, so their order is left
    // alone.
    if (query.best && right->sphere.centre.SquareDistance(query.point) <
                          left->sphere.centre.SquareDistance(query.point)) {
      std::swap(first, second);
    }
    first->Search(query, range, depth + 1, memory, results);
    second->Search(query, range, depth + 1, memory, results);
  }

  // A patch of a high degree costs as much as several usual ones.
  int MostNewNodes() const {
    // Up to 16 poles, as for degree 3 by 3, the whole allowance holds; a patch of 8 by 8 poles
    // gets 16 / 64, a quarter of it. It multiplies first, so that the integer division does not
    // round the ratio to zero.
    constexpr int kUsualPoles = 16;
    return QvgProjectionQuery::kMaxNewNodes * kUsualPoles / std::max(kUsualPoles, CountPoles());
  }
  int CountPoles() const { return patch->NbUPoles() * patch->NbVPoles(); }

  void SolvePatch(QvgProjectionQuery& query, const QvgDomain* range,
                  std::vector<QvgProjPtOnSurf>& results) const {
    theSearchEffort.Spend(CountPoles());
    // The solver works on [0, 1] in both directions, so it is handed the factors between that
    // square and the domain: 1 / 4 in u for a patch that covers 4 units of u.
    const QvgVector2d size = domain.Diagonal();
    QvgProjPtOnSurf result;
    if (!stSolveOnPatch(*patch, query.point, query.tol, {1.0 / size.x, 1.0 / size.y}, result)) {
      return;
    }
    // Must come before the range is tested, because the range is given in the surface's
    // parameters.
    result.uv = domain.PointAt(result.uv.x, result.uv.y);
    // First of all: a foot outside must not rule out the range's own edges.
    if (range && !stMoveInto(*range, query.tol, result)) return;
    // What is taken here may still prove too far away once a nearer point turns up; ComputeMinima
    // sorts that out at its end.
    if (query.Takes(result.distance)) results.push_back(result);
  }

  QvgDomain domain;
  QvgBoundingSphere sphere;
  QvgDirectionCone uCone;
  QvgDirectionCone vCone;
  Handle(Geom_BezierSurface) patch;  // over [0, 1] x [0, 1]; null in an inner node
  std::unique_ptr<Tree> left;
  std::unique_ptr<Tree> right;
};

namespace {

/// Builds the tree over a rectangle of patches, as flat as possible.
template <class Tree>
struct TreeBuilder {
  GeomConvert_BSplineSurfaceToBezierSurface patches;
  const Geom_BSplineSurface& surface;
  // The count of the projector that is being built; each call of Build adds to it.
  unsigned long& memory;

  // The four bounds are patch numbers from 1, the last ones included. The side with more patches
  // is halved, u on a tie, until one patch is left: 3 by 5 splits in v into 1 to 3 and 4 to 5. A
  // rectangle of n patches gives 2n - 1 nodes.
  std::unique_ptr<Tree> Build(int firstU, int firstV, int lastU, int lastV) {
    memory += kNodeSize;
    if (firstU == lastU && firstV == lastV) {
      const Handle(Geom_BezierSurface) patch = patches.Patch(firstU, firstV);
      memory += stBezierSurfaceMemorySize(patch->UDegree(), patch->VDegree());
      // The patches begin where the surface does, which is not always its first knot.
      const int u = surface.FirstUKnotIndex() - 1 + firstU;
      const int v = surface.FirstVKnotIndex() - 1 + firstV;
      // With a first knot index of 4, the second patch in u has u = 4 - 1 + 2 = 5 and lies between
      // knots 5 and 6.
      return std::make_unique<Tree>(QvgDomain({surface.UKnot(u), surface.VKnot(v)},
                                              {surface.UKnot(u + 1), surface.VKnot(v + 1)}),
                                    patch);
    }
    if (lastU - firstU < lastV - firstV) {
      const int middle = firstV + (lastV - firstV) / 2;
      auto left = Build(firstU, firstV, lastU, middle);
      return std::make_unique<Tree>(std::move(left), Build(firstU, middle + 1, lastU, lastV));
    }
    const int middle = firstU + (lastU - firstU) / 2;
    auto left = Build(firstU, firstV, middle, lastV);
    return std::make_unique<Tree>(std::move(left), Build(middle + 1, firstV, lastU, lastV));
  }
};

}  // namespace

QvgProjectPointOnBSurface::QvgProjectPointOnBSurface(const Handle(Geom_BSplineSurface) & surface)
    : m_surface(surface) {
  TreeBuilder<Tree> builder{GeomConvert_BSplineSurfaceToBezierSurface(stForConverter(surface)),
                            *surface, m_memorySize};
  m_tree = builder.Build(1, 1, builder.patches.NbUPatches(), builder.patches.NbVPatches());
  // Uses the patches that the builder still holds, which spares a second conversion.
  FindCreases(builder.patches);
}

QvgProjectPointOnBSurface::~QvgProjectPointOnBSurface() = default;

enum_QvStatus QvgProjectPointOnBSurface::Create(const Handle(Geom_BSplineSurface) & surface,
                                                QvgProjectPointOnBSurface*& projector) {
  // If the constructor throws, the assignment does not happen and `projector` keeps its value.
  return QvgGuarded([&] { projector = new QvgProjectPointOnBSurface(surface); });
}

// Summed anew at each call, since the projectors of the borders grow by themselves when they are
// asked. Borders that were never searched have none and add nothing.
unsigned long QvgProjectPointOnBSurface::GetMemorySize() const {
  unsigned long size = m_memorySize;
  for (const auto* borders : {&m_edges, &m_creases}) {
    for (const Border& border : *borders) {
      if (border.projector) size += border.projector->GetMemorySize();
    }
  }
  return size;
}

// The derivative across a line of constant u (axis 0) or v, from the side above it or below.
QvgVector3d QvgProjectPointOnBSurface::TangentAcross(int axis, const QvgVector2d& uv,
                                                     bool above) const {
  // Finds the number of the knot span on the wanted side of t. With knots 0, 1, 2 and t = 1,
  // upper_bound passes two knots and gives span 2, from 1 to 2; lower_bound passes one and gives
  // span 1. The clamp keeps t at the very end in the last span.
  const auto span = [](const TColStd_Array1OfReal& knots, double t, bool up, int first, int last) {
    const double* begin = &knots.First();
    const double* end = begin + knots.Length();
    const double* next = up ? std::upper_bound(begin, end, t) : std::lower_bound(begin, end, t);
    return std::clamp(static_cast<int>(next - begin), first, last - 1);
  };
  theSearchEffort.Spend(20);
  const Geom_BSplineSurface& s = *m_surface;
  // Along the border itself the side does not matter to the caller, so the span above is taken
  // there.
  const int u = span(s.UKnots(), uv.x, axis == 0 ? above : true, s.FirstUKnotIndex(),
                     s.LastUKnotIndex());
  const int v = span(s.VKnots(), uv.y, axis == 1 ? above : true, s.FirstVKnotIndex(),
                     s.LastVKnotIndex());
  gp_Pnt point;
  gp_Vec su, sv;
  // LocalD1 evaluates the polynomial of the given span, which yields the derivative of one side
  // even exactly on a knot.
  s.LocalD1(uv.x, uv.y, u, u + 1, v, v + 1, point, su, sv);
  return QvgFromOcc((axis == 0 ? su : sv).XYZ());
}

// At an inner knot where the tangents across it differ on its two sides, at any of some places
// along it.  The patches tell: the surface itself would look for its knots anew at each place.
void QvgProjectPointOnBSurface::FindCreases(GeomConvert_BSplineSurfaceToBezierSurface& patches) {
  // Reduced to a direction: where just the speed changes across a knot, there is no crease.
  const auto tangent = [](const Geom_BezierSurface& patch, int axis, double across, double along) {
    gp_Pnt point;
    gp_Vec su, sv;
    patch.D1(axis == 0 ? across : along, axis == 0 ? along : across, point, su, sv);
    QvgVector3d direction = QvgFromOcc((axis == 0 ? su : sv).XYZ());
    direction.normalize();
    return direction;
  };
  const auto differ = [&](int axis, const Geom_BezierSurface& below,
                          const Geom_BezierSurface& above) {
    constexpr double kSmooth = 1e-9;
    const double places[] = {0.0, 0.37, 0.71, 1.0};
    return std::any_of(std::begin(places), std::end(places), [&](double along) {
      // The patch below ends at 1 where the one above begins at 0, so both tangents belong to the
      // same place.
      return tangent(below, axis, 1.0, along).Distance(tangent(above, axis, 0.0, along)) > kSmooth;
    });
  };
  const Geom_BSplineSurface& s = *m_surface;
  for (int axis = 0; axis < 2; ++axis) {
    const int rows = axis == 0 ? patches.NbUPatches() : patches.NbVPatches();
    const int columns = axis == 0 ? patches.NbVPatches() : patches.NbUPatches();
    for (int row = 1; row < rows; ++row) {
      // Patch `row` ends at this knot: with a first index of 1, the border after patch 1 is knot
      // 2.
      const int knot = row + (axis == 0 ? s.FirstUKnotIndex() : s.FirstVKnotIndex());
      const int mult = axis == 0 ? s.UMultiplicity(knot) : s.VMultiplicity(knot);
      // A knot of multiplicity m leaves the surface continuous in its derivatives up to degree -
      // m. For degree 3, multiplicity 2 still keeps the tangent, so only 3 or more needs a look at
      // the patches.
      if (mult < (axis == 0 ? s.UDegree() : s.VDegree())) continue;
      for (int column = 1; column <= columns; ++column) {
        const auto patch = [&](int i) {
          return axis == 0 ? patches.Patch(i, column) : patches.Patch(column, i);
        };
        if (!differ(axis, *patch(row), *patch(row + 1))) continue;
        const double value = axis == 0 ? s.UKnot(knot) : s.VKnot(knot);
        // The crease is entered once for the whole line, even if it shows in one column only;
        // IsNearest judges the single point later. Its projector is made when it is first
        // searched.
        m_creases.push_back({axis, value, /*hasBelow=*/true, /*hasAbove=*/true, nullptr});
        break;
      }
    }
  }
}

void QvgProjectPointOnBSurface::FindEdges(const QvgDomain& domain) {
  // Repeated questions about the same range keep the four edges and their refined projectors.
  // Another range discards them, while creases belong to the whole surface and stay.
  if (m_edgeDomain.Min() == domain.Min() && m_edgeDomain.Max() == domain.Max()) return;
  m_edges.clear();
  for (int axis = 0; axis < 2; ++axis) {
    const QvgInterval range = domain.Range(axis);
    // An edge of a limited range may have surface beyond it, but only the side within the range
    // counts: the distance may well fall further outside.
    m_edges.push_back({axis, range.Min(), /*hasBelow=*/false, /*hasAbove=*/true, nullptr});
    m_edges.push_back({axis, range.Max(), /*hasBelow=*/true, /*hasAbove=*/false, nullptr});
  }
  m_edgeDomain = domain;
}

enum_QvStatus QvgProjectPointOnBSurface::PrepareProjector(Border& border) const {
  if (border.projector) return kStatusOk;
  // The line spans the whole surface and the range is passed with each question, so a crease's
  // projector serves every range. An iso-line of a B-spline surface is itself a B-spline curve,
  // which is why the cast holds.
  const Handle(Geom_Curve) line =
      border.axis == 0 ? m_surface->UIso(border.value) : m_surface->VIso(border.value);
  return QvgProjectPointOnBCurve::Create(Handle(Geom_BSplineCurve)::DownCast(line),
                                         QvOut(border.projector));
}

// Whether the distance grows on each side of the border where there is surface.  The way itself
// decides, not a step of Newton's method: where two creases cross, that one leads astray.
bool QvgProjectPointOnBSurface::IsNearest(const Border& border, const QvgVector2d& uv,
                                          const QvgVector3d& way, double tol) const {
  // A step along `outwards` shortens the distance when the way has a positive share in it. For a
  // way of (0, 0.5, 1) and a derivative of (0, 2, 0) the share is 0.5: above, the surface comes
  // nearer and the point is refused; below, the sign turns and -0.5 passes.
  const auto leadsAway = [&](bool above) {
    QvgVector3d outwards = TangentAcross(border.axis, uv, above);
    outwards.normalize();
    return way.dot(outwards) * (above ? 1.0 : -1.0) < tol;
  };
  // A side without surface passes unasked, so an edge is tested on one side and a crease on both.
  return (!border.hasAbove || leadsAway(true)) && (!border.hasBelow || leadsAway(false));
}

enum_QvStatus QvgProjectPointOnBSurface::ComputeMinima(const QvgVector3d& point, double tol,
                                                       const QvgDomain* domain,
                                                       const double* target,
                                                       const double* targetTol,
                                                       QvTStructArray<QvgProjPtOnSurf>& results) {
  // The tree, the edges and the creases all read and lower this one value, so that what is found
  // early spares work later.
  double best = DBL_MAX;
  QvgProjectionQuery query{point, tol, target, targetTol ? *targetTol : tol, &best};
  return QvgGuarded([&] {
    QvgDomain range = m_tree->domain;
    // Bounds beyond the surface are pulled back to it, so that the edges below lie on the surface.
    if (domain) range.Init(range.ClosestPoint(domain->Min()), range.ClosestPoint(domain->Max()));
    std::vector<QvgProjPtOnSurf> inside;
    m_tree->Search(query, domain ? &range : nullptr, 0, m_memorySize, inside);

    FindEdges(range);
    std::vector<QvgProjPtOnSurf> found;
    QvTStructArray<QvgProjPtOnCrv> onBorder;
    const auto searchOn = [&](Border& border) {
      if (QvFailed(PrepareProjector(border))) return;
      // A line of constant u runs along v, and the other way round.
      const QvgInterval along = range.Range(1 - border.axis);
      // The curve's ComputeMinima appends, so the solutions of the previous border must go first.
      onBorder.SetSize(0);
      // A point on a border is a point of the surface, so its distance may lower `best` even if
      // IsNearest then refuses it: a refusal means that the surface comes nearer still beside it.
      border.projector->ComputeMinima(point, tol, &along, target, targetTol, onBorder, &best);
      for (const QvgProjPtOnCrv& solution : onBorder) {
        // A curve smaller than the tolerance hands back its ends without comparing them with the
        // best distance, so that is done here.
        if (solution.distance > best + tol) continue;
        QvgProjPtOnSurf result;
        result.uv = border.axis == 0 ? QvgVector2d(border.value, solution.parameter)
                                     : QvgVector2d(solution.parameter, border.value);
        if (!IsNearest(border, result.uv, point - solution.Point(), tol)) continue;
        result.distance = solution.distance;
        result.derivatives[0] = solution.Point();
        found.push_back(result);
      }
    };
    for (Border& edge : m_edges) searchOn(edge);
    for (Border& crease : m_creases) {
      // A crease on the rim of the range is one of its edges already, and there only the inner
      // side may count.
      if (range.Range(crease.axis).IsPointIn(crease.value, /*strict=*/true)) searchOn(crease);
    }

    // A border's solution wins over the same one from inside.
    const unsigned int first = results.GetSize();
    const QvgVector2d half = range.Diagonal() / 2.0;
    for (const auto* list : {&found, &inside}) {
      for (const QvgProjPtOnSurf& result : *list) {
        // `best` may have fallen since a result was collected: with a tolerance of 0.01, a foot at
        // 5 is dropped here after an edge gave 3.
        if (result.distance > best + tol) continue;
        stAddSurfaceSolution(results, first, result, tol, half);
      }
    }
  });
}

enum_QvStatus QvgProjectPointOnBSurface::ComputeLocalExtrema(
    const QvgVector3d& point, double tol, const QvgDomain* domain, const double* target,
    const double* targetTol, QvTStructArray<QvgProjPtOnSurf>& results) {
  // No best distance is given, so far feet are kept as well as near ones. Edges and creases are
  // left out, as a right angle is what counts here.
  QvgProjectionQuery query{point, tol, target, targetTol ? *targetTol : tol};
  return QvgGuarded([&] {
    std::vector<QvgProjPtOnSurf> found;
    m_tree->Search(query, domain, 0, m_memorySize, found);
    const unsigned int first = results.GetSize();
    const QvgVector2d half = m_tree->domain.Diagonal() / 2.0;
    for (const QvgProjPtOnSurf& result : found) {
      // A foot on the line between two patches may be found from both; this keeps one of them.
      stAddSurfaceSolution(results, first, result, tol, half);
    }
  });
}
