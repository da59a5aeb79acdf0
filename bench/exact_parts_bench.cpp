// Parts that are stored as exact geometry alone, until they show: what `import_bench` is for stored
// triangles.  README.md explains the columns.
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepGProp.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GProp_GProps.hxx>
#include <GeomLib_Tool.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <benchmark/benchmark.h>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>

#include "bench/InTurns.h"
#include "bench/ProcessMemory.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/ItemTessellation.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvProductTessellation.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/random/PrcOfShape.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcGeometry.h"
#include "tests/support/ReadBodies.h"

namespace {

using Bytes = std::vector<unsigned char>;
using PrcExact::Ptr;

/// The memory that some work takes, in bytes: the most at any time, and what is left after it.
struct Memory {
  double most = 0;
  double kept = 0;

  // Does the work at once and measures it by differences from what the process held before. It
  // leaves KeepMemory on, which the timings after it in BM_Mesh and BM_Assembly rely on.
  template <class Work>
  explicit Memory(const Work& work) {
    KeepMemory(false);
    // VmHWM is a high-water mark, so an earlier and larger peak would hide that of `work` if it
    // were not forgotten first.
    ForgetPeak();
    const std::size_t resident = ProcessMemory("VmRSS"), inUse = MemoryInUse();
    // The result lives until the constructor ends, so `kept` includes what it holds, such as a
    // whole scene in BM_Assembly.
    [[maybe_unused]] const auto result = work();
    most = static_cast<double>(ProcessMemory("VmHWM") - resident);
    kept = static_cast<double>(MemoryInUse() - inUse);
    KeepMemory(true);
  }
};

// ---- Meshes ------------------------------------------------------------------------------------

/// What a mesh is worth.  The error is the largest distance between it and the surfaces.
struct Quality {
  int triangles = 0;
  double area = 0;
  double error = 0;

  /// `distance` tells how far a point is from the surface of the triangle's face.
  template <class Distance>
  void Add(const std::array<QvgVector3d, 3>& t, const Distance& distance) {
    ++triangles;
    // The product of two vectors is the cross product here, and half its length is the area. The
    // order of the corners does not matter.
    area += ((t[1] - t[0]) * (t[2] - t[0])).length() / 2;
    error = std::max(error, distance((t[0] + t[1] + t[2]) * (1 / 3.0)));
    for (int i = 0; i < 3; ++i) {
      error = std::max(error, distance((t[i] + t[(i + 1) % 3]) * 0.5));
    }
  }
};

// The function that receives the faces captures nothing, so it passes them on through this
// variable. Make takes them out again before it returns.
QvPtr<QvArrayOfTessData> theFaces;  // of the body that was cut last

/// The first body of a file, which Make cuts and meshes as the import does it.
class OurMesh {
 public:
  // Reading happens here and not in Make, so timing Make leaves it out. The first item of the
  // first part must be a QvBrepModel, as the result of the cast is used at once.
  explicit OurMesh(const Bytes& file)
      : m_read(Read(file)),
        m_item(*m_read->Occurence(0, 0)->Part()->RepresentationItems()[0]),
        m_body(QvCast<QvBrepModel>(&m_item)->BrepData()) {}

  // Installs a function that catches the faces, cuts and meshes the item, and removes the function
  // again, so that later imports do not deliver their faces here.
  OurMesh& Make() {
    QvProductTessellation::stSetProcessTessellationFn(
        [](QvRepresentationItem*, const QvGraphicParameters& settings) {
          theFaces = settings.ArrayOfTessData();
          return kStatusOk;
        });
    QvReadGraphicParameters settings = m_read->options.GraphicParameters();
    settings.TessMode(QvGraphicParameters::kTessBoundary | QvGraphicParameters::kTessSeeds);
    settings.SetForceSameEdgeTessellation(true);
    settings.SetDeliverEachItem(true);
    TessellateItem(m_item, settings);
    // The mesh now belongs to this object alone, and `theFaces` does not keep it alive into the
    // next measurement.
    m_faces = theFaces;
    theFaces = nullptr;
    QvProductTessellation::stSetProcessTessellationFn(nullptr);
    return *this;
  }

  // Errors take long to measure on splines.
  Quality Judge(bool hasError = true) const {
    Quality quality;
    for (unsigned int i = 0; i < m_faces->GetNumberOfTessData(); ++i) {
      // A face without a mesh has no entry. It adds nothing, so it shows as missing area and not
      // as an error.
      if (!(*m_faces)[i]) continue;
      const QvgSurface& surface = *m_body->GetFace(i)->Surface();
      const auto distance = [&surface, hasError](const QvgVector3d& point) {
        if (!hasError) return 0.0;
        QvTStructArray<QvgProjPtOnSurf> feet;
        // The surface may be extended, so that a point just beyond its border is measured to the
        // surface and not to the border.
        surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-9, /*onExtension=*/true,
                             feet);
        // A point without a foot makes the error infinite, so that a failed projection cannot pass
        // for a good mesh.
        return feet.GetSize() == 0 ? HUGE_VAL : feet[0].distance;
      };
      for (const QvTriangle& t : (*m_faces)[i]->SingleTriangles()) {
        const auto corner = [&](int k) {
          // The triangles hold indices into one pool of points that the faces share.
          return m_faces->PoolOfPoints()->Point3d(t.PointIndex(k));
        };
        quality.Add({corner(0), corner(1), corner(2)}, distance);
      }
    }
    return quality;
  }

 private:
  // An import may have left its function, which would cut the body at once.
  static std::unique_ptr<ModelReader> Read(const Bytes& file) {
    // This runs within the initializer of `m_read`, so the function is gone before the reader sees
    // the file.
    QvProductTessellation::stSetTessellateItemFn(nullptr);
    return std::make_unique<ModelReader>(file);
  }

  // Must stay the first member: `m_item` and `m_body` are initialized from it, and it is destroyed
  // after them.
  const std::unique_ptr<ModelReader> m_read;
  QvRepresentationItem& m_item;
  const QvPtr<QvBrepData> m_body;
  QvPtr<QvArrayOfTessData> m_faces;
};

/// A shape that BRepMesh_IncrementalMesh meshes.
class TheirMesh {
 public:
  // A copied TopoDS_Shape shares its faces with the original, and the mesh is stored in those
  // faces. Callers therefore pass a newly made shape for each mesh, or an earlier mesh could be
  // found and used again.
  TheirMesh(const TopoDS_Shape& shape, double deflection)
      : m_shape(shape), m_deflection(deflection) {}

  TheirMesh& Make() {
    // The constructor does the meshing. The deflection is an absolute length, and the default
    // limit for angles holds beside it, so a very coarse deflection does not make the mesh ever
    // coarser.
    BRepMesh_IncrementalMesh(m_shape, m_deflection);
    return *this;
  }

  Quality Judge(bool hasError = true) const {
    Quality quality;
    for (TopExp_Explorer at(m_shape, TopAbs_FACE); at.More(); at.Next()) {
      const TopoDS_Face& face = TopoDS::Face(at.Current());
      TopLoc_Location place;
      // This form of Surface has the location of the face applied already, while the nodes of the
      // mesh are stored without it. Hence only the nodes are transformed below.
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
      const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
      const auto distance = [&surface, hasError](const QvgVector3d& p) {
        if (!hasError) return 0.0;
        const gp_Pnt point(p.x, p.y, p.z);
        double u = 0, v = 0;
        // The limit is so wide that the distance of a point does not rule out its projection.
        GeomLib_Tool::Parameters(surface, point, /*MaxDist=*/1e9, u, v);
        return surface->Value(u, v).Distance(point);
      };
      // OpenCASCADE counts triangles, and the corners within each, from 1.
      for (int i = 1; i <= mesh->NbTriangles(); ++i) {
        const auto corner = [&](int k) {
          const gp_Pnt p = mesh->Node(mesh->Triangle(i)(k)).Transformed(place.Transformation());
          return QvgFromOcc(p);
        };
        quality.Add({corner(1), corner(2), corner(3)}, distance);
      }
    }
    return quality;
  }

 private:
  TopoDS_Shape m_shape;
  double m_deflection;
};

// The mesh object is made before the clock starts and destroyed after it stops, so reading a file
// or building a shape is not in the time.
template <class Mesh>
double SecondsToMake(Mesh&& mesh) {
  return Seconds([&] { mesh.Make(); });
}
template <class Mesh>
double MemoryToMake(Mesh&& mesh) {
  // Returns a pointer because Memory stores the result, and a reference would be copied as a whole
  // mesh object.
  return Memory([&] { return &mesh.Make(); }).most;
}

using MakeShape = std::function<TopoDS_Shape()>;

// The coarsest deflection whose mesh is as near to the shape as `error`.
double DeflectionFor(const MakeShape& make, double error) {
  double fine = error / 10, coarse = error * 10;
  for (int i = 0; i < 12; ++i) {
    const double middle = std::sqrt(fine * coarse);
    (TheirMesh(make(), middle).Make().Judge().error <= error ? fine : coarse) = middle;
  }
  return fine;
}

// ---- Plates with holes -------------------------------------------------------------------------

constexpr double kPitch = 3, kThickness = 2;
// Places in each row of the smallest square grid that holds so many: 10 for 100, but 17 for 285,
// where the last places stay empty.
int Across(int holes) { return static_cast<int>(std::ceil(std::sqrt(holes))); }

// Changes the record it is given and returns the same one, so a record must not be shared between
// two places. The axes have to be perpendicular unit vectors; the third direction is x cross y.
Ptr At(Ptr record, const PrcPoint& origin, const PrcPoint& x = {1, 0, 0},
       const PrcPoint& y = {0, 1, 0}) {
  record->placement = PrcPlacement::At(origin);
  record->placement->behaviour = 0x03;
  record->placement->xAxis = x;
  record->placement->yAxis = y;
  return record;
}

/// A square plate with so many holes in rows, each with a radius of 1.
Ptr Plate(int holes) {
  // Needs at least one hole, as the size follows from the grid. Lower and upper side, walls and
  // outer sides make 2 + 100 + 4 = 106 faces for 100 holes.
  const int across = Across(holes);
  const double size = kPitch * across;
  const PrcPoint corners[] = {{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}};
  const PrcPoint along[] = {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
  // Reaches beyond the plate on either side, so that the loops and not the domain bound the
  // planes.
  const PrcExact::Domain wide{{-size, -size}, {2 * size, 2 * size}};
  const auto lift = [](PrcPoint point, double z) {
    point[2] = z;
    return point;
  };

  // Level 0 is the lower side.
  Ptr vertices[2][4], rims[2][4], onRims[2][4], uprights[4];
  std::vector<PrcExact::Neighbours> outlines[2];
  std::vector<Ptr> loops[2];
  for (const int level : {0, 1}) {
    const double z = level * kThickness;
    // The vertices come in a loop of their own because rim i ends in vertex i + 1, and the last
    // rim returns to vertex 0.
    for (int i = 0; i < 4; ++i) vertices[level][i] = PrcExact::Vertex(lift(corners[i], z));
    for (int i = 0; i < 4; ++i) {
      const PrcPoint& x = along[i];
      rims[level][i] = PrcExact::Edge(
          At(PrcExact::Line({0, size}), lift(corners[i], z), x, {-x[1], x[0], 0}),
          vertices[level][i], vertices[level][(i + 1) % 4]);
      // Kept for later: the outer sides name this use of the edge as the neighbour of their own.
      onRims[level][i] = PrcExact::CoEdge(rims[level][i]);
      outlines[level].push_back(onRims[level][i]);
    }
    loops[level].push_back(PrcExact::Loop(outlines[level]));
  }

  std::vector<std::pair<Ptr, int>> walls;
  for (int i = 0; i < holes; ++i) {
    // With 10 in a row, hole 12 is in column 2 of row 1, at (7.5, 4.5). A pitch of 3 and a radius
    // of 1 leave 1 between holes and 0.5 to the border.
    const PrcPoint centre = {kPitch * (i % across + 0.5), kPitch * (i / across + 0.5), 0};
    std::vector<Ptr> rings;
    for (const int level : {0, 1}) {
      const double z = level * kThickness;
      // The ring is a closed edge, so this one vertex is both its start and its end.
      const Ptr vertex = PrcExact::Vertex({centre[0] + 1, centre[1], z});
      const Ptr edge =
          PrcExact::Edge(At(PrcExact::Circle(1), lift(centre, z)), vertex, vertex);
      // The circle runs counterclockwise, as the outline does, and a hole has to run the other
      // way, hence 0 on both levels.
      const Ptr onPlane = PrcExact::CoEdge(edge, {}, /*senseInLoop=*/0);
      loops[level].push_back(PrcExact::Loop({onPlane}));
      // The wall uses the same edge as the plane. Its lower ring runs forwards and its upper one
      // backwards, so that the wall lies between them.
      const Ptr onWall = PrcExact::CoEdge(edge, {}, /*senseInLoop=*/level == 0);
      rings.push_back(PrcExact::Loop({{onWall, onPlane}}));
    }
    const PrcExact::Domain round{{0, -size}, {PrcExact::kTurn, 2 * size}};
    // The number beside a face tells whether its surface's normal points out of the plate. That of
    // a cylinder points away from the axis and so into the material: 0. Of the two planes, both
    // facing up, only the upper one gets 1.
    walls.emplace_back(PrcExact::Face(At(PrcExact::Cylinder(1, round), centre), rings), 0);
  }

  std::vector<std::pair<Ptr, int>> faces;
  for (const int level : {0, 1}) {
    const Ptr plane = At(PrcExact::Plane(wide), {0, 0, level * kThickness});
    faces.emplace_back(PrcExact::Face(plane, loops[level]), level);
  }
  faces.insert(faces.end(), walls.begin(), walls.end());
  // The uprights have to exist before the sides, as side i needs upright i + 1 too.
  for (int i = 0; i < 4; ++i) {
    uprights[i] = PrcExact::Edge(At(PrcExact::Line({0, kThickness}), corners[i], {0, 0, 1}),
                                 vertices[0][i], vertices[1][i]);
  }
  for (int i = 0; i < 4; ++i) {
    // The axes turn the normal outwards: along {1, 0, 0} and up {0, 0, 1} give {0, -1, 0}, away
    // from the plate at its first side.
    const Ptr side = At(PrcExact::Plane(wide), corners[i], along[i], {0, 0, 1});
    // Once around the side: along the lower rim, up, back along the upper rim and down. The 0
    // marks the edges that are run against their own direction.
    const Ptr loop = PrcExact::Loop({{PrcExact::CoEdge(rims[0][i]), onRims[0][i]},
                                     PrcExact::CoEdge(uprights[(i + 1) % 4]),
                                     {PrcExact::CoEdge(rims[1][i], {}, 0), onRims[1][i]},
                                     PrcExact::CoEdge(uprights[i], {}, 0)});
    faces.emplace_back(PrcExact::Face(side, {loop}), 1);
  }
  return PrcExact::Brep({PrcExact::Connex({PrcExact::Shell(faces, /*isClosed=*/true)})});
}

double AreaOfPlate(int holes) {
  const double size = kPitch * Across(holes);
  // A hole with radius 1 takes half a turn from either side, one turn in all, and adds a wall of
  // one turn times the thickness. For 100 holes that is 1800 + 240 + 628.3 = 2668.3.
  return 2 * size * size + 4 * size * kThickness + holes * PrcExact::kTurn * (kThickness - 1);
}

/// A pipe without an edge along its seam, and with so many holes, three in each ring.  One of them
/// lies over the seam.
constexpr int kAround = 3;
// Divides as double, so that a ring that is not full counts whole: 100 holes make 34 rings and a
// height of 102.
double HeightOfPipe(int holes) { return kPitch * std::ceil(double(holes) / kAround); }
Ptr Pipe(int holes) {
  // Chosen so that the circumference is three pitches, 9, which makes the radius about 1.43.
  constexpr double kRadius = kPitch * kAround / PrcExact::kTurn;
  const double height = HeightOfPipe(holes);
  const PrcExact::Domain domain{{0, -height}, {PrcExact::kTurn, 2 * height}};
  std::vector<Ptr> loops;
  for (const int level : {0, 1}) {
    const Ptr vertex = PrcExact::Vertex({kRadius, 0, level * height});
    const Ptr rim =
        PrcExact::Edge(At(PrcExact::Circle(kRadius), {0, 0, level * height}), vertex, vertex);
    loops.push_back(PrcExact::Loop({PrcExact::CoEdge(rim, {}, /*senseInLoop=*/level == 0)}));
  }
  for (int i = 0; i < holes; ++i) {
    std::vector<PrcPoint> corners;
    // Each hole is a polygon of 24 sides. Point 24 is computed from `k % 24`, so that it equals
    // point 0 exactly and the line closes.
    for (int k = 0; k <= 24; ++k) {
      const double angle = PrcExact::kTurn * (k % 24) / 24;
      // The hole is drawn on the unrolled pipe, and dividing by the radius turns lengths into
      // angles. The first hole of a ring has its centre at angle 0, so it spans about -0.7 to 0.7
      // across the seam.
      const double u = (kPitch * (i % kAround) + std::cos(angle)) / kRadius;
      const double z = kPitch * (i / kAround + 0.5) + std::sin(angle);
      corners.push_back({kRadius * std::cos(u), kRadius * std::sin(u), z});
    }
    const Ptr vertex = PrcExact::Vertex(corners[0]);
    const Ptr edge = PrcExact::Edge(PrcExact::Polyline(corners), vertex, vertex);
    loops.push_back(PrcExact::Loop({PrcExact::CoEdge(edge, {}, /*senseInLoop=*/0)}));
  }
  return PrcExact::Sheet({PrcExact::Face(PrcExact::Cylinder(kRadius, domain), loops)});
}

double AreaOfPipe(int holes) {
  // Unrolled, the pipe is a rectangle, and a polygon of 24 sides with radius 1 takes 12 sin(15°) =
  // 3.106 from it. For 1000 holes: 1002 * 9 - 3105.8 = 5912.2.
  return HeightOfPipe(holes) * kPitch * kAround - holes * 12 * std::sin(PrcExact::kTurn / 24);
}

// Has to keep the grid, the radius and the thickness of Plate, since the two meshes are compared
// and both areas are divided by AreaOfPlate.
TopoDS_Shape TheirPlate(int holes) {
  const int across = Across(holes);
  const double size = kPitch * across;
  BRepBuilderAPI_MakeFace face(gp_Pln(gp::XOY()), 0, size, 0, size);
  for (int i = 0; i < holes; ++i) {
    const gp_Pnt centre(kPitch * (i % across + 0.5), kPitch * (i / across + 0.5), 0);
    const TopoDS_Edge ring = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(centre, gp::DZ()), 1));
    // The ring runs counterclockwise like the outline. Reversed, it bounds a hole.
    face.Add(TopoDS::Wire(BRepBuilderAPI_MakeWire(ring).Wire().Reversed()));
  }
  return BRepPrimAPI_MakePrism(face.Face(), gp_Vec(0, 0, kThickness)).Shape();
}

// ---- Parts as engineers make them --------------------------------------------------------------

// What is left of `shape` when holes go into it.
TopoDS_Shape Without(const TopoDS_Shape& shape, const TopTools_ListOfShape& holes) {
  // The holes go in as one list and are cut in a single run, instead of a new cut of the whole
  // shape for each.
  BRepAlgoAPI_Cut cut;
  TopTools_ListOfShape shapes;
  shapes.Append(shape);
  cut.SetArguments(shapes);
  cut.SetTools(holes);
  cut.Build();
  return cut.Shape();
}

/// A plate with 100 drilled holes.  The rims of the holes are rounded, and so are all its corners.
TopoDS_Shape RoundedPlate() {
  constexpr int kAcross = 10;
  constexpr double kSize = kPitch * kAcross;
  TopTools_ListOfShape holes;
  for (int i = 0; i < kAcross * kAcross; ++i) {
    const gp_Pnt centre(kPitch * (i % kAcross + 0.5), kPitch * (i / kAcross + 0.5), -1);
    // The drill goes from -1 to 3 through a plate from 0 to 2, so that its ends do not coincide
    // with the sides of the plate.
    holes.Append(BRepPrimAPI_MakeCylinder(gp_Ax2(centre, gp::DZ()), 0.8, kThickness + 2).Shape());
  }
  const TopoDS_Shape drilled =
      Without(BRepPrimAPI_MakeBox(kSize, kSize, kThickness).Shape(), holes);
  BRepFilletAPI_MakeFillet rounded(drilled);
  // Goes by face because an edge is a seam only in relation to a face. An edge between two faces
  // therefore comes up twice.
  for (TopExp_Explorer face(drilled, TopAbs_FACE); face.More(); face.Next()) {
    for (TopExp_Explorer at(face.Current(), TopAbs_EDGE); at.More(); at.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(at.Current());
      const bool isSeam = BRep_Tool::IsClosed(edge, TopoDS::Face(face.Current()));
      // A seam is no corner and cannot be rounded. Contour is not 0 for an edge that was added
      // before or that joined a contour through its tangent neighbours, and such an edge is not
      // added again.
      if (!isSeam && rounded.Contour(edge) == 0) rounded.Add(0.3, edge);
    }
  }
  return rounded.Shape();
}

/// A slab with so many blocks on it, each with a blind hole that a ball end has milled: 7 faces.
TopoDS_Shape Studs(int count) {
  const int across = Across(count);
  TopTools_ListOfShape studs, holes, slab;
  for (int i = 0; i < count; ++i) {
    const double x = kPitch * (i % across), y = kPitch * (i / across);
    // The block starts at height 1, inside the slab, and ends at 4. The overlap joins the two, and
    // four sides and a top remain of the block.
    studs.Append(BRepPrimAPI_MakeBox(gp_Pnt(x + 0.5, y + 0.5, kThickness / 2), 2, 2, 3).Shape());
    // The cylinder starts at height 3, where the ball has its centre. The ball reaches down to
    // 2.4, so the hole ends above the slab's top at 2.
    const gp_Ax2 axis(gp_Pnt(x + 1.5, y + 1.5, kThickness + 1), gp::DZ());
    holes.Append(BRepPrimAPI_MakeCylinder(axis, 0.6, 3).Shape());
    holes.Append(BRepPrimAPI_MakeSphere(axis, 0.6).Shape());
  }
  slab.Append(BRepPrimAPI_MakeBox(kPitch * across, kPitch * across, kThickness).Shape());
  BRepAlgoAPI_Fuse fuse;
  fuse.SetArguments(slab);
  fuse.SetTools(studs);
  fuse.Build();
  return Without(fuse.Shape(), holes);
}

/// The same part as some systems write all of theirs: every surface and every curve is a spline.
TopoDS_Shape AsSplines(const TopoDS_Shape& shape) {
  const TopoDS_Shape splines = BRepBuilderAPI_NurbsConvert(shape, /*Copy=*/true).Shape();
  for (TopExp_Explorer at(splines, TopAbs_FACE); at.More(); at.Next()) {
    TopLoc_Location place;
    // With a location asked for, this gives the stored surface itself and not a moved copy, so the
    // changes below reach the shape. The conversion has made a copy, so `shape` stays as it was.
    const Handle(Geom_Surface)& stored = BRep_Tool::Surface(TopoDS::Face(at.Current()), place);
    const auto surface = Handle(Geom_BSplineSurface)::DownCast(stored);
    if (surface->IsUPeriodic()) surface->SetUNotPeriodic();
    if (surface->IsVPeriodic()) surface->SetVNotPeriodic();
  }
  return splines;
}

}  // namespace

// ---- Benchmarks --------------------------------------------------------------------------------

namespace {
/// A file with one body, and the same shape for OpenCASCADE.
struct Part {
  Bytes file;
  double size = 0;  // the diagonal of its box
  double area = 0;
  // Makes a shape without a mesh at each call, which the measurements need.
  MakeShape make;
};

// The stored body called `name` and the shape from `make` have to be the same part. Size and area
// come from the stored truths.
Part FileWith(const char* name, const MakeShape& make) {
  const BodyTruths truths(name);
  return {truths.File(), truths.bodies[0].box.Diagonal().length(), truths.bodies[0].area, make};
}

Part PlateWith(int holes) {
  const double size = kPitch * Across(holes);
  return {PrcExact::FileOf({Plate(holes)}), std::hypot(size, size, kThickness),
          AreaOfPlate(holes), [holes] { return TheirPlate(holes); }};
}

double AreaOf(const TopoDS_Shape& shape) {
  GProp_GProps area;
  BRepGProp::SurfaceProperties(shape, area);
  return area.Mass();
}

Part PartOf(const TopoDS_Shape& shape, PrcOfShape::Way way = PrcOfShape::kSeams,
            const PrcOfShape::Wording& wording = {}) {
  const Bytes file =
      PrcExact::FileOf({PrcOfShape::Body(shape, way, /*tolerance=*/0.001, wording)});
  Bnd_Box box;
  BRepBndLib::AddOptimal(shape, box, /*useTriangulation=*/false, /*useShapeTolerance=*/false);
  // Copies without the mesh, since the shape caught here is used for many measurements and must
  // not carry a mesh from one to the next.
  return {file, std::sqrt(box.SquareExtent()), AreaOf(shape), [shape] {
            return BRepBuilderAPI_Copy(shape, /*copyGeom=*/true, /*copyMesh=*/false).Shape();
          }};
}
}  // namespace

// Compares at equal quality: the error of our mesh is measured first, then the deflection is
// sought with which the other mesher comes as near. Time and memory are taken with that
// deflection.
static void BM_Mesh(benchmark::State& state, const std::function<Part()>& makePart) {
  const Part part = makePart();
  const Quality ours = OurMesh(part.file).Make().Judge();
  const double deflection = DeflectionFor(part.make, ours.error);
  const Quality theirs = TheirMesh(part.make(), deflection).Make().Judge();
  const double ourMemory = MemoryToMake(OurMesh(part.file));
  const double theirMemory = MemoryToMake(TheirMesh(part.make(), deflection));
  double ourTime = HUGE_VAL, openTime = HUGE_VAL, theirTime = HUGE_VAL;
  // The three are measured in turns, so that a slow phase of the machine meets them alike, and the
  // least time of each is kept as the one least disturbed.
  for (auto _ : state) {
    ourTime = std::min(ourTime, SecondsToMake(OurMesh(part.file)));
    openTime = std::min(openTime, Seconds([&] { ImportedScene scene(part.file); }));
    theirTime = std::min(theirTime, SecondsToMake(TheirMesh(part.make(), deflection)));
  }
  state.counters["x_time"] = ourTime / theirTime;
  state.counters["x_time_open"] = openTime / theirTime;
  state.counters["us"] = 1e6 * ourTime;
  state.counters["x_triangles"] = static_cast<double>(ours.triangles) / theirs.triangles;
  state.counters["triangles"] = ours.triangles;
  // For a part with a diagonal of 200 the unit is 0.1, so an error of 0.08 shows as 0.8.
  state.counters["error"] = ours.error / (part.size / 2000);  // in chord heights
  state.counters["their_error"] = theirs.error / (part.size / 2000);
  // Beside a part that is read already.  A mesh of a few triangles takes less than can be measured.
  state.counters["x_memory"] = ourMemory / theirMemory;
  state.counters["area"] = ours.area / part.area;
  state.counters["their_area"] = theirs.area / part.area;
}
BENCHMARK_CAPTURE(BM_Mesh, cylinder, [] {
  return FileWith("cylinder", [] { return BRepPrimAPI_MakeCylinder(8, 25).Shape(); });
})->Iterations(200);
BENCHMARK_CAPTURE(BM_Mesh, cone, [] {
  return FileWith("cone", [] { return BRepPrimAPI_MakeCone(10, 4, 15).Shape(); });
})->Iterations(200);
BENCHMARK_CAPTURE(BM_Mesh, sphere, [] {
  return FileWith("sphere", [] { return BRepPrimAPI_MakeSphere(10).Shape(); });
})->Iterations(50);
BENCHMARK_CAPTURE(BM_Mesh, torus, [] {
  return FileWith("torus", [] { return BRepPrimAPI_MakeTorus(15, 4).Shape(); });
})->Iterations(50);
BENCHMARK_CAPTURE(BM_Mesh, plate_of_100_holes, [] { return PlateWith(100); })->Iterations(20);
BENCHMARK_CAPTURE(BM_Mesh, plate_of_100_rounded_holes, [] {
  return PartOf(RoundedPlate());
})->Iterations(10);
// Each of the 285 blocks has 7 faces and the slab has 6: 285 * 7 + 6 = 2001.
BENCHMARK_CAPTURE(BM_Mesh, slab_of_2001_faces, [] { return PartOf(Studs(285)); })->Iterations(10);

// The plate in other forms.  Both meshes are made for the same chord height, whatever errors they
// have.
static void BM_MeshPlateAs(benchmark::State& state, Part (*store)(const TopoDS_Shape&)) {
  const TopoDS_Shape plate = RoundedPlate();
  const Part part = store(plate);
  const double area = AreaOf(plate);  // that of the splines is off by a hundredth
  const double chordHeight = part.size / 2000;
  const Quality ours = OurMesh(part.file).Make().Judge(/*hasError=*/false);
  const Quality theirs = TheirMesh(part.make(), chordHeight).Make().Judge(/*hasError=*/false);
  // No Memory is measured here that would leave this on.
  KeepMemory(true);
  double openTime = HUGE_VAL, theirTime = HUGE_VAL;
  for (auto _ : state) {
    openTime = std::min(openTime, Seconds([&] { ImportedScene scene(part.file); }));
    theirTime = std::min(theirTime, SecondsToMake(TheirMesh(part.make(), chordHeight)));
  }
  state.counters["x_time_open"] = openTime / theirTime;
  state.counters["x_triangles"] = static_cast<double>(ours.triangles) / theirs.triangles;
  state.counters["triangles"] = ours.triangles;
  state.counters["area"] = ours.area / area;
  state.counters["their_area"] = theirs.area / area;
}
BENCHMARK_CAPTURE(BM_MeshPlateAs, splines, [](const TopoDS_Shape& plate) {
  return PartOf(AsSplines(plate));
})->Iterations(5);
BENCHMARK_CAPTURE(BM_MeshPlateAs, splines_without_uv_curves, [](const TopoDS_Shape& plate) {
  return PartOf(AsSplines(plate), PrcOfShape::kBare);
})->Iterations(5);
BENCHMARK_CAPTURE(BM_MeshPlateAs, rare_kinds, [](const TopoDS_Shape& plate) {
  PrcOfShape::Wording wording;
  wording.rareFaces = wording.rareEdges = 100;
  return PartOf(plate, PrcOfShape::kSeams, wording);
})->Iterations(5);

// From bytes to scene, in relation to cutting and meshing the body alone.
static void BM_Open(benchmark::State& state) {
  const Bytes file = BodyTruths("many-faces").File();
  KeepMemory(true);
  double opening = HUGE_VAL, meshing = HUGE_VAL;
  int triangles = 0;
  for (auto _ : state) {
    opening = std::min(opening, Seconds([&] {
                         // The scene is destroyed within the timed function, so that taking it
                         // down counts as well.
                         triangles = ImportedScene(file).Meshes()[0]->faceCount;
                       }));
    // Reading the file happens outside this time but inside `opening`, so the ratio shows what
    // reading and building the scene add.
    meshing = std::min(meshing, SecondsToMake(OurMesh(file)));
  }
  state.counters["x_meshing"] = opening / meshing;
  state.counters["ms"] = 1e3 * opening;
  state.counters["triangles"] = triangles;
}
BENCHMARK(BM_Open)->Iterations(20);

// Parts of 106 faces, each in a file structure of its own as assemblies hold them, in relation to
// one part.
static Bytes Assembly(int parts) {
  PrcModel model;
  PrcExact::Context context;
  context.bodies = {Plate(100)};
  for (int i = 0; i < parts; ++i) {
    PrcFileStructure& file = i == 0 ? model.File() : model.AddFile();
    PrcPart& part = file.AddPart("plate");
    part.items.Add<PrcBrepItem>().place = {1, 1};
    PrcExact::Store(file, {context});
    file.AddOccurrence("plate", part);
  }
  return model.Write();
}

static void BM_Assembly(benchmark::State& state) {
  const int parts = static_cast<int>(state.range(0));
  // `parts` should be 10 or more, or the tenth has no part in it.
  const Bytes one = Assembly(1), tenth = Assembly(parts / 10), all = Assembly(parts);
  const auto open = [](const Bytes& file) { return std::make_unique<ImportedScene>(file); };
  // Opens once beforehand, so that what is set up at the first opening is not counted as memory of
  // the single part.
  open(all);
  const Memory ofOne([&] { return open(one); }), ofAll([&] { return open(all); });
  double tenthTime = HUGE_VAL, time = HUGE_VAL;
  for (auto _ : state) {
    tenthTime = std::min(tenthTime, Seconds([&] { open(tenth); }));
    time = std::min(time, Seconds([&] { open(all); }));
  }
  state.counters["meshes"] = static_cast<double>(open(all)->Meshes().size());
  // About 10 if the time grows in step with the number of parts.
  state.counters["x_tenth"] = time / tenthTime;
  state.counters["ms"] = 1e3 * time;
  state.counters["MB_one"] = ofOne.most / 1e6;
  state.counters["MB_one_kept"] = ofOne.kept / 1e6;
  state.counters["MB"] = ofAll.most / 1e6;
  state.counters["MB_kept"] = ofAll.kept / 1e6;
}
BENCHMARK(BM_Assembly)->Arg(100)->Iterations(5);

// A part with many holes, in relation to one with fewer.
static void BM_Holes(benchmark::State& state, Ptr (*make)(int), double (*area)(int)) {
  const int fewer = static_cast<int>(state.range(0)), holes = static_cast<int>(state.range(1));
  const Bytes few = PrcExact::FileOf({make(fewer)}), many = PrcExact::FileOf({make(holes)});
  KeepMemory(true);
  double fewTime = HUGE_VAL, manyTime = HUGE_VAL;
  for (auto _ : state) {
    fewTime = std::min(fewTime, SecondsToMake(OurMesh(few)));
    manyTime = std::min(manyTime, SecondsToMake(OurMesh(many)));
  }
  // Judged once after the timing, as measuring errors would take long and is not part of making
  // the mesh.
  const Quality quality = OurMesh(many).Make().Judge();
  state.counters["x_fewer"] = manyTime / fewTime;
  state.counters["ms"] = 1e3 * manyTime;
  state.counters["triangles"] = quality.triangles;
  state.counters["area"] = quality.area / area(holes);
}
BENCHMARK_CAPTURE(BM_Holes, plate, Plate, AreaOfPlate)->Args({1000, 10'000})->Iterations(3);
BENCHMARK_CAPTURE(BM_Holes, pipe, Pipe, AreaOfPipe)->Args({100, 1000})->Iterations(10);
