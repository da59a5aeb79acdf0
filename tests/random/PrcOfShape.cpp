/*
 * Turns an OpenCASCADE shape into a PRC body, exact or compact, and draws the random choices of
 * wording that vary the exact one. For the exact form `BodyMaker` walks solids, shells, faces,
 * wires and edges, and keeps each surface, vertex and edge record it makes in a map, so that
 * neighbours share them. Its random draws are made once for each such record, and vertices must be
 * left out before the first edge is made. For the compact form `CompactMaker` keeps no state: each
 * face carries its own edges as points, and a shape that does not fit throws
 * `std::invalid_argument`.
 */
#include "tests/random/PrcOfShape.h"

#include <BRepClass3d.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <stdexcept>

#include "tests/random/RareKinds.h"
#include "tests/support/PrcCompact.h"

namespace PrcOfShape {

namespace {

using PrcExact::Ptr;

// ---- Bodies ------------------------------------------------------------------------------------

class BodyMaker {
 public:
  // `tolerance` goes to the rare kinds alone. Vertices and edges are written with the tolerances
  // they have in the shape.
  BodyMaker(const TopoDS_Shape& shape, Way way, double tolerance, const Wording& wording)
      : m_shape(shape),
        m_way(way),
        m_wording(wording),
        m_rare(shape, tolerance, wording.seedOfRareKinds) {}

  // Only faces within solids are reached, and each solid becomes one connex. The vertices to leave
  // out are settled first because `VertexOf` is asked for them as soon as an edge is made.
  Ptr Make() {
    const TopoDS_Shape& shape = m_shape;
    LeaveOutVertices(shape);
    std::vector<Ptr> pieces;
    for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) {
      // In a file hollows come last; the kernel does not mind.
      const TopoDS_Shell outside = BRepClass3d::OuterShell(TopoDS::Solid(solid.Current()));
      std::vector<Ptr> shells;
      for (TopExp_Explorer at(solid.Current(), TopAbs_SHELL); at.More(); at.Next()) {
        std::vector<std::pair<Ptr, int>> faces;
        for (TopExp_Explorer face(at.Current(), TopAbs_FACE); face.More(); face.Next()) {
          const bool isTurned = StoredOf(TopoDS::Face(face.Current())).isTurned;
          // A stored surface with turned normals flips the sense of its face: forward gives 1,
          // forward on a turned surface 0, reversed on a turned one 1 again.
          const int sense = (face.Current().Orientation() == TopAbs_FORWARD) != isTurned;
          faces.emplace_back(FaceOf(TopoDS::Face(face.Current())),
                             m_wording.hasFaceSenses ? sense : kNotKnown);
        }
        // The outer shell goes to the front wherever the explorer meets it; the others keep their
        // order behind it.
        shells.insert(at.Current().IsSame(outside) ? shells.begin() : shells.end(),
                      PrcExact::Shell(faces, /*isClosed=*/true));
      }
      pieces.push_back(PrcExact::Connex(shells));
    }
    return PrcExact::Brep(pieces);
  }

 private:
  // Orientation plays no part, so the forward and the reversed use of an edge, vertex or face find
  // the same entry. The order itself follows addresses and means nothing; the maps are only looked
  // up, never walked through.
  struct Less {
    bool operator()(const TopoDS_Shape& a, const TopoDS_Shape& b) const {
      if (a.TShape().get() != b.TShape().get()) return a.TShape().get() < b.TShape().get();
      return a.Location().HashCode(1 << 30) < b.Location().HashCode(1 << 30);
    }
  };

  using Uses = std::vector<TopoDS_Edge>;

  // Null stands for a vertex that is left out. Otherwise all edges that meet here get the same
  // record.
  Ptr VertexOf(const TopoDS_Vertex& vertex) {
    if (m_leftOut.count(vertex)) return nullptr;
    Ptr& known = m_vertices[vertex];
    if (!known) {
      known = PrcExact::Vertex(PointOf(BRep_Tool::Pnt(vertex).XYZ()), BRep_Tool::Tolerance(vertex));
    }
    return known;
  }

  // One record serves every use of the edge, so it follows the curve's own direction, from `first`
  // to `last`; the sense of each coedge tells which way its loop runs.
  Ptr EdgeOf(const TopoDS_Edge& edge) {
    Ptr& known = m_edges[edge];
    if (known) return known;
    TopoDS_Vertex start, end;
    TopExp::Vertices(TopoDS::Edge(edge.Oriented(TopAbs_FORWARD)), start, end);
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
    // Only a pole, which is a single point in space, may lack a curve.
    if (!curve && !BRep_Tool::Degenerated(edge))
      throw std::invalid_argument("an edge has no curve");
    // A long pole is an edge without a curve between two separate vertices at one place. The
    // second one is made afresh and not kept in `m_vertices`, as the kernel has the same vertex at
    // both ends.
    if (!curve && m_wording.hasLongPoles) {
      const Ptr other = PrcExact::Vertex(PointOf(BRep_Tool::Pnt(end).XYZ()));
      return known = PrcExact::Edge(nullptr, VertexOf(start), other);
    }
    Ptr rare;
    // The rare kind may find nothing for this edge and return null; the choice then falls to the
    // common forms below. Poles make no draw here, since `curve` is tested first.
    if (curve && Maybe(m_wording.rareEdges)) {
      rare = m_rare.CurveOf(
          edge, [this](const TopoDS_Face& face) -> const StoredSurface& { return StoredOf(face); },
          m_wording.hasTouches);
    }
    if (rare) {
      known = PrcExact::Edge(rare, VertexOf(start), VertexOf(end), {}, BRep_Tool::Tolerance(edge));
    } else if (curve && Maybe(m_wording.partsOfCurves)) {
      // The record holds more of the curve than the edge needs, so the interval of the edge has to
      // be given with it.
      known = PrcExact::Edge(LongerCurveOf(curve, first, last), VertexOf(start), VertexOf(end),
                             std::array<double, 2>{first, last}, BRep_Tool::Tolerance(edge));
    } else {
      known = PrcExact::Edge(curve ? CurveOf(curve, first, last) : nullptr, VertexOf(start),
                             VertexOf(end), {}, BRep_Tool::Tolerance(edge));
    }
    return known;
  }

  // Returns the new coedge together with the first one made on the same edge, which is null for
  // the first itself. A third use is thus linked to the first, not to the second.
  PrcExact::Neighbours CoEdgeOf(const TopoDS_Edge& edge, const TopoDS_Face& face) {
    Ptr onSurface;
    int sense = edge.Orientation() == TopAbs_FORWARD, senseUV = sense;
    if (m_way != kBare) {
      double first = 0, last = 0;
      const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last);
      if (!curve) throw std::invalid_argument("an edge has no UV curve");
      // Only the first coedge of an edge gets the special start speed. The UV curve on the other
      // side runs evenly, so the two differ in how they run along the same edge.
      onSurface = UVCurveOf(curve, first, last, StoredOf(face),
                            m_firstOnEdge[edge] ? 1 : m_wording.startSpeed);
      // One of the two senses is withheld, never both.
      if (!BRep_Tool::Degenerated(edge) && Maybe(m_wording.openCoEdges)) {
        (Maybe(50) ? sense : senseUV) = kNotKnown;
      }
    }
    const Ptr coedge = PrcExact::CoEdge(EdgeOf(edge), onSurface, sense, senseUV);
    Ptr& first = m_firstOnEdge[edge];
    // The pair is built before `first` is set; the other way round the first coedge would become
    // its own neighbour.
    const PrcExact::Neighbours result{coedge, first};
    if (!first) first = coedge;
    return result;
  }

  // Where two loops touch, any way through them is a boundary.
  static std::vector<Uses> Chained(Uses uses) {
    // Each step takes one edge out of `uses`, so this ends with every loop closed or with an
    // exception. A full circle starts and ends at one vertex and is a loop by itself. No uses give
    // no loops, as for a whole sphere once its seam and poles are gone.
    std::vector<Uses> loops;
    while (!uses.empty()) {
      Uses loop = {uses.front()};
      uses.erase(uses.begin());
      const TopoDS_Vertex first = TopExp::FirstVertex(loop[0], /*CumOri=*/true);
      while (!TopExp::LastVertex(loop.back(), true).IsSame(first)) {
        const TopoDS_Vertex at = TopExp::LastVertex(loop.back(), true);
        const auto next = std::find_if(uses.begin(), uses.end(), [&](const TopoDS_Edge& edge) {
          return TopExp::FirstVertex(edge, true).IsSame(at);
        });
        if (next == uses.end()) throw std::invalid_argument("a loop is open");
        loop.push_back(*next);
        uses.erase(next);
      }
      loops.push_back(loop);
    }
    return loops;
  }

  // The loops of a wire without seams and poles.  A tip becomes a loop of one point.
  std::vector<Uses> WithoutSeams(const Uses& wire, const TopoDS_Face& face) const {
    // A seam lies twice in the same wire, once on each side of the period. An edge that is closed
    // on the face but used once here stays a boundary.
    const auto isSeam = [&](const TopoDS_Edge& edge) {
      return BRep_Tool::IsClosed(edge, face) &&
             std::count_if(wire.begin(), wire.end(),
                           [&](const TopoDS_Edge& other) { return other.IsSame(edge); }) == 2;
    };
    // Poles stay in the wire as edges of their own, but only where no seam has to be cut out.
    if (m_wording.hasLongPoles && std::none_of(wire.begin(), wire.end(), isSeam)) return {wire};
    Uses others;
    std::vector<Uses> tips;
    const bool isCone =
        !Handle(Geom_ConicalSurface)::DownCast(Basis(BRep_Tool::Surface(face))).IsNull();
    for (std::size_t i = 0; i < wire.size(); ++i) {
      if (BRep_Tool::Degenerated(wire[i])) {
        // The tip counts where the face goes all round it, which shows in the seam that follows. A
        // whole cone has the wire circle, seam, tip, seam: the circle becomes one loop and the tip
        // another. The index wraps, as the wire may begin anywhere. Poles of other surfaces are
        // dropped.
        if (isCone && isSeam(wire[(i + 1) % wire.size()])) tips.push_back({wire[i]});
      } else if (!isSeam(wire[i])) {
        others.push_back(wire[i]);
      }
    }
    std::vector<Uses> loops = Chained(others);
    loops.insert(loops.end(), tips.begin(), tips.end());
    return loops;
  }

  Ptr FaceOf(const TopoDS_Face& turned) {
    // Loops are written as they run on the forward face. The orientation of `turned` is told by
    // the sense that `Make` gives the face in its shell.
    const TopoDS_Face face = TopoDS::Face(turned.Oriented(TopAbs_FORWARD));
    const TopoDS_Wire outer = BRepTools::OuterWire(face);
    // What runs against the rule says so.
    const bool isTurned = StoredOf(face).isTurned;
    const int sense = isTurned ? 0 : m_wording.hasLoopSenses ? 1 : kNotKnown;
    std::vector<Ptr> loops;
    for (TopExp_Explorer at(face, TopAbs_WIRE); at.More(); at.Next()) {
      const TopoDS_Wire wire = TopoDS::Wire(at.Current());
      Uses uses;
      for (BRepTools_WireExplorer edge(wire, face); edge.More(); edge.Next()) {
        uses.push_back(edge.Current());
      }
      // `BRepTools_WireExplorer` follows connected edges and stops where it finds no next one,
      // whereas `TopExp_Explorer` meets them all. Different counts mean that edges would be lost
      // silently.
      std::size_t count = 0;
      for (TopExp_Explorer edge(wire, TopAbs_EDGE); edge.More(); edge.Next()) ++count;
      if (count != uses.size()) throw std::invalid_argument("a wire cannot be followed");
      std::vector<Ptr> ofWire;
      for (const Uses& loop :
           m_way == kSeams ? std::vector<Uses>{uses} : WithoutSeams(uses, face)) {
        std::vector<PrcExact::Neighbours> coedges;
        for (const TopoDS_Edge& edge : loop) coedges.push_back(CoEdgeOf(edge, face));
        ofWire.push_back(PrcExact::Loop(coedges, sense));
      }
      // One wire can yield several loops: that of a whole cylinder, circle, seam, circle, seam,
      // yields two circles. Those of the outer wire go to the front, because the face names loop 0
      // as its outer one.
      loops.insert(wire.IsSame(outer) ? loops.begin() : loops.end(), ofWire.begin(), ofWire.end());
    }
    return PrcExact::Face(StoredOf(face).record, loops, /*outerLoop=*/0, ToldDomainOf(face));
  }

  // The choice between a rare and a plain surface is made once per face, whichever of `Make`,
  // `CoEdgeOf`, `ToldDomainOf` or the rare edges asks first. Record and `place` must come from the
  // same choice, or the UV curves would not lie on the surface.
  const StoredSurface& StoredOf(const TopoDS_Face& turned) {
    const auto [known, isNew] = m_surfaces.try_emplace(turned);
    if (!isNew) return known->second;
    const TopoDS_Face face = TopoDS::Face(turned.Oriented(TopAbs_FORWARD));
    if (Maybe(m_wording.rareFaces)) {
      if (const auto rare = m_rare.SurfaceOf(face, BoundsOf(face))) return known->second = *rare;
    }
    const double startOfU = StartOfU(face);
    known->second.isPlain = true;
    known->second.record = PlainSurfaceOf(face);
    // The shift matches the `startOfU` given to the record: with a start of 2, the kernel's u = 1
    // lies at 3.
    known->second.place = [startOfU](const gp_Pnt2d& uv) {
      return gp_Pnt2d(uv.X() + startOfU, uv.Y());
    };
    return known->second;
  }

  Ptr PlainSurfaceOf(const TopoDS_Face& face) const {
    const Handle(Geom_Surface) surface = Basis(BRep_Tool::Surface(face));
    Bounds b = BoundsOf(face, m_wording.hasTightDomains ? 0 : 0.001);
    // Without UV curves the domain need not follow the face, so elementary surfaces are written
    // whole, with a large finite range where they have no end. A plane gets -12345 to 12345 both
    // ways; a cylinder gets its full turn in u and that range in v.
    if (m_way == kBare && !m_wording.hasTightDomains) {
      Bounds all{};
      surface->Bounds(all.u1, all.u2, all.v1, all.v2);
      const auto isEndless = [](double value) { return std::fabs(value) > 1e50; };
      const bool isPlain = surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface));
      if (isPlain && !isEndless(all.u1)) b.u1 = all.u1, b.u2 = all.u2;
      if (isPlain && !isEndless(all.v1)) b.v1 = all.v1, b.v2 = all.v2;
      if (isPlain && isEndless(all.u1)) b.u1 = -12345, b.u2 = 12345;
      if (isPlain && isEndless(all.v1)) b.v1 = -12345, b.v2 = 12345;
    }
    // Widens only directions that do not close on themselves: both of a plane, v of a cylinder or
    // cone. It replaces what was set above. For v from 0 to 10 and an excess of 1000 the range
    // becomes -10000 to 10010.
    if (m_wording.excessOfDomains > 0) {
      const Bounds own = BoundsOf(face);
      const double u = m_wording.excessOfDomains * (own.u2 - own.u1);
      const double v = m_wording.excessOfDomains * (own.v2 - own.v1);
      const bool isPlane = surface->IsKind(STANDARD_TYPE(Geom_Plane));
      if (isPlane) b.u1 = own.u1 - u, b.u2 = own.u2 + u;
      if (isPlane || surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) ||
          surface->IsKind(STANDARD_TYPE(Geom_ConicalSurface))) {
        b.v1 = own.v1 - v, b.v2 = own.v2 + v;
      }
    }
    // The UV curves stay where they are.
    return SurfaceOf(surface, m_way == kBare ? b : WithTurnsMoved(b, *surface), StartOfU(face));
  }

  // True for cylinders, cones, spheres, tori and surfaces of revolution. A plane is elementary but
  // not periodic, and a periodic spline surface has no angle to shift.
  static bool TurnsAboutAxis(const Geom_Surface& surface) {
    return surface.IsUPeriodic() && (surface.IsKind(STANDARD_TYPE(Geom_SurfaceOfRevolution)) ||
                                     surface.IsKind(STANDARD_TYPE(Geom_ElementarySurface)));
  }

  double StartOfU(const TopoDS_Face& face) const {
    return TurnsAboutAxis(*Basis(BRep_Tool::Surface(face))) ? m_wording.startOfU : 0;
  }

  // What goes all round may begin anywhere.
  Bounds WithTurnsMoved(Bounds b, const Geom_Surface& surface) const {
    if (!m_wording.startOfTurns || !TurnsAboutAxis(surface)) return b;
    const auto move = [&](double& min, double& max) {
      // A range that falls short of a full turn has real ends and must stay.
      if (!(std::fabs(max - min - PrcExact::kTurn) < 1e-4 * PrcExact::kTurn)) return;
      // `max` is moved first, as it needs the old `min`. With a start of 5, a range from 0 to
      // `kTurn` becomes 5 to `kTurn` + 5.
      max += *m_wording.startOfTurns - min;
      min = *m_wording.startOfTurns;
    };
    move(b.u1, b.u2);
    if (surface.IsVPeriodic()) move(b.v1, b.v2);
    return b;
  }

  // UV curves tell it themselves.
  std::optional<std::array<double, 4>> ToldDomainOf(const TopoDS_Face& face) {
    const Handle(Geom_Surface) surface = Basis(BRep_Tool::Surface(face));
    // Rare surfaces are left out because their parameters need not be the kernel's, in which these
    // bounds are measured.
    if (m_way != kBare || !m_wording.startOfTurns || !StoredOf(face).isPlain ||
        !TurnsAboutAxis(*surface)) {
      return {};
    }
    const Bounds b = WithTurnsMoved(BoundsOf(face), *surface);
    // The bounds are in the kernel's parameters, so u is shifted as in `place`. The order is both
    // minima, then both maxima.
    const double start = m_wording.startOfU;
    return std::array<double, 4>{b.u1 + start, b.v1, b.u2 + start, b.v2};
  }

  // A chance of 0 makes no draw, so a choice that is switched off does not change the random
  // numbers of the others. A chance of 100 is always met.
  bool Maybe(int inHundred) { return inHundred > 0 && m_random.Whole(1, 100) <= inHundred; }

  // A pole has nothing but its vertex.
  void LeaveOutVertices(const TopoDS_Shape& shape) {
    // The explorer comes to a vertex once for every edge that uses it. Without this set a shared
    // vertex would be drawn for several times and left out more often.
    std::set<TopoDS_Shape, Less> met;
    for (TopExp_Explorer at(shape, TopAbs_VERTEX); at.More(); at.Next()) {
      if (met.insert(at.Current()).second && Maybe(m_wording.missingVertices)) {
        m_leftOut.insert(at.Current());
      }
    }
    // Poles are taken back in a second pass, since the same vertex also belongs to other edges and
    // may have been drawn through them.
    for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) {
      if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) continue;
      m_leftOut.erase(TopExp::FirstVertex(TopoDS::Edge(edge.Current())));
    }
  }

  // Stands beside 0 for against and 1 for along.
  static constexpr int kNotKnown = 2;  // a sense

  TopoDS_Shape m_shape;
  Way m_way;
  Wording m_wording;
  Random m_random;
  RareKinds m_rare;
  // `StoredOf` hands out references into this map; they stay valid while faces are added because a
  // `std::map` does not move its entries.
  std::map<TopoDS_Shape, StoredSurface, Less> m_surfaces;
  // `m_firstOnEdge` holds the coedge that later ones on the same edge name as their neighbour.
  std::map<TopoDS_Shape, Ptr, Less> m_vertices, m_edges, m_firstOnEdge;
  std::set<TopoDS_Shape, Less> m_leftOut;
};

// ---- Compact bodies ----------------------------------------------------------------------------

class CompactMaker {
 public:
  // Takes every face of the shape, whether or not it belongs to a solid.
  static std::vector<PrcCompact::Face> Faces(const TopoDS_Shape& shape) {
    std::vector<PrcCompact::Face> faces;
    for (TopExp_Explorer at(shape, TopAbs_FACE); at.More(); at.Next()) {
      faces.push_back(FaceOf(TopoDS::Face(at.Current())));
    }
    return faces;
  }

 private:
  using Loop = std::vector<PrcCompact::Edge>;

  static void Require(bool condition) {
    if (!condition) throw std::invalid_argument("not for the compact form");
  }

  // Start and end follow the use of the edge in its wire, not the curve. Lines, arcs and full
  // circles are accepted; any other curve throws.
  static PrcCompact::Edge EdgeOf(const TopoDS_Edge& edge) {
    Require(!BRep_Tool::Degenerated(edge));
    const auto point = [](const TopoDS_Vertex& vertex) {
      return PointOf(BRep_Tool::Pnt(vertex).XYZ());
    };
    const TopoDS_Vertex start = TopExp::FirstVertex(edge, /*CumOri=*/true);
    const TopoDS_Vertex end = TopExp::LastVertex(edge, /*CumOri=*/true);
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
    PrcCompact::Edge made = {point(start), point(end)};
    if (curve->IsKind(STANDARD_TYPE(Geom_Line))) return made;
    const auto circle = Handle(Geom_Circle)::DownCast(curve);
    Require(!circle.IsNull());
    if (!start.IsSame(end)) {
      // The point halfway fixes the arc between its ends and is the same in both directions, so
      // orientation needs no care here.
      made.curve = PrcCompact::ArcThrough(PointOf(circle->Value((first + last) / 2).XYZ()));
      return made;
    }
    // The edge runs counterclockwise about its axis, which is stored on the grid of the points: a
    // long one is precise.
    const double length =
        edge.Orientation() == TopAbs_FORWARD ? circle->Radius() : -circle->Radius();
    // The length of the axis is the radius and its direction gives the way round: a circle of
    // radius 5 about Z, used in reverse, is stored with the axis (0, 0, -5).
    made.curve = PrcCompact::Circle(PointOf(circle->Location().XYZ()),
                                    PointOf(circle->Axis().Direction().XYZ() * length));
    return made;
  }

  // A loop that runs the other way.
  static void Turn(Loop& loop) {
    // Both the order and each edge must turn: AB, BC, CA becomes AC, CB, BA. A full circle starts
    // where it ends, so only its negated axis shows the change.
    std::reverse(loop.begin(), loop.end());
    for (PrcCompact::Edge& edge : loop) {
      std::swap(edge.start, edge.end);
      for (double& part : edge.curve.axis) part = -part;
    }
  }

  static PrcCompact::Face FaceOf(const TopoDS_Face& given) {
    const TopoDS_Face face = TopoDS::Face(given.Oriented(TopAbs_FORWARD));
    const bool isReversed = given.Orientation() == TopAbs_REVERSED;
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(Basis(BRep_Tool::Surface(face)));
    Require(!surface.IsNull());
    PrcCompact::Face made = {PrcCompact::kPlane, {}};
    if (surface->IsKind(STANDARD_TYPE(Geom_Plane))) {
      gp_Dir normal = surface->Position().Direction();
      // The loops of the forward face run about the normal given by the parameters, which opposes
      // the main direction in a left-handed frame. A reversed face flips it once more, and its
      // loops turn along with it below.
      if (!surface->Position().Direct()) normal.Reverse();
      if (isReversed) normal.Reverse();
      made.normal = PointOf(normal.XYZ());
      for (TopExp_Explorer at(face, TopAbs_WIRE); at.More(); at.Next()) {
        Loop loop;
        for (BRepTools_WireExplorer edge(TopoDS::Wire(at.Current()), face); edge.More();
             edge.Next()) {
          loop.push_back(EdgeOf(edge.Current()));
        }
        if (isReversed) Turn(loop);
        const bool isOuter = at.Current().IsSame(BRepTools::OuterWire(face));
        made.loops.insert(isOuter ? made.loops.begin() : made.loops.end(), loop);
      }
      return made;
    }
    // A torus is the only elementary surface left after these.
    made.kind = surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) ? PrcCompact::kCylinderPatch
                : surface->IsKind(STANDARD_TYPE(Geom_ConicalSurface))   ? PrcCompact::kConePatch
                : surface->IsKind(STANDARD_TYPE(Geom_SphericalSurface)) ? PrcCompact::kSpherePatch
                                                                        : PrcCompact::kTorusPatch;
    // In a left-handed frame the parameters see the surface from inside.
    const bool isInside = !surface->Position().Direct();
    // Being reversed and being seen from inside cancel each other.
    made.isTurned = isReversed != isInside;
    made.loops = {Sides(face)};
    if (isInside) {
      Turn(made.loops[0]);
      // Turning puts the sides 0, 1, 2, 3 in the order 3, 2, 1, 0. Moving the last to the front
      // gives 0, 3, 2, 1, so the first one still turns about the axis.
      std::rotate(made.loops[0].begin(), made.loops[0].end() - 1, made.loops[0].end());
    }
    return made;
  }

  // The four edges of a face between lines of its surface.  The first one turns about the axis.
  static Loop Sides(const TopoDS_Face& face) {
    Loop loop;
    std::vector<bool> isTurning;
    // The allowance grows with the value: 1e-9 near 0, about 1e-6 at 1000.
    const auto isSame = [](double a, double b) {
      return std::fabs(a - b) < 1e-9 * (1 + std::fabs(a));
    };
    for (BRepTools_WireExplorer edge(BRepTools::OuterWire(face), face); edge.More(); edge.Next()) {
      double first = 0, last = 0;
      const Handle(Geom2d_Curve) curve =
          BRep_Tool::CurveOnSurface(edge.Current(), face, first, last);
      const gp_Pnt2d a = curve->Value(first), b = curve->Value(last);
      const gp_Pnt2d middle = curve->Value((first + last) / 2);
      // Constant v means that only the angle u changes. The middle is checked too, as a bent curve
      // may begin and end at the same v.
      const bool isAlongU = isSame(a.Y(), b.Y()) && isSame(a.Y(), middle.Y());
      Require(isAlongU || (isSame(a.X(), b.X()) && isSame(a.X(), middle.X())));
      isTurning.push_back(isAlongU);
      loop.push_back(EdgeOf(edge.Current()));
    }
    int wires = 0;
    for (TopExp_Explorer at(face, TopAbs_WIRE); at.More(); at.Next()) ++wires;
    // The sides must alternate between turning and not turning. The size is tested before
    // `isTurning` is indexed. A whole turn passes as well, its seam counting as two of the four.
    Require(wires == 1 && loop.size() == 4 && isTurning[0] != isTurning[1] &&
            isTurning[0] == isTurning[2] && isTurning[1] == isTurning[3]);
    // As the kinds alternate, one step is enough to bring a turning side to the front.
    if (!isTurning[0]) std::rotate(loop.begin(), loop.begin() + 1, loop.end());
    return loop;
  }
};

}  // namespace

Wording::Wording(Random& random) {
  // True once in `outOf` draws on average. What is not drawn keeps its default, and the numbers
  // from 10 to 100 are chances in a hundred for `BodyMaker::Maybe`.
  const auto maybe = [&](int outOf) { return random.Whole(1, outOf) == 1; };
  const unsigned char behaviours[] = {0, 1, 4, 5};
  behaviour = behaviours[random.Whole(0, 3)];
  hasLoopSenses = !maybe(3);
  hasFaceSenses = !maybe(3);
  if (maybe(3)) openCoEdges = random.Whole(10, 100);
  if (maybe(3)) missingVertices = random.Whole(10, 100);
  if (maybe(3)) partsOfCurves = random.Whole(10, 100);
  if (maybe(3)) startOfU = random(-10, 10);
}

// Adds further variations to a wording and leaves the constructor's choices as they are.
void Wording::AddForeign(Random& random) {
  const auto maybe = [&](int outOf) { return random.Whole(1, outOf) == 1; };
  if (maybe(3)) startOfTurns = random(-10, 10);
  hasLongPoles = maybe(2);
  // A multiple of the face's own extent, added on each side in `PlainSurfaceOf`.
  if (maybe(3)) excessOfDomains = random(1000, 10000);
  hasTouches = maybe(2);
}

// The compact form takes nothing from `wording`. Either form throws `std::invalid_argument` for a
// shape it cannot express.
PrcExact::Ptr Body(const TopoDS_Shape& shape, Way way, double tolerance, const Wording& wording) {
  return way == kCompact ? PrcCompact::Body(CompactMaker::Faces(shape), tolerance)
                         : BodyMaker(shape, way, tolerance, wording).Make();
}

}  // namespace PrcOfShape
