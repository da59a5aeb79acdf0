#pragma once

#include <queue>
#include <vector>

#include "tessellation/brep/MeshFit.h"
#include "tessellation/delaunay/DlInsertion.h"

class OutlinePieces;

/// What the triangles of a refined mesh keep to.
struct RefinementLimits {
  double chordHeight = 0.0;    // how far they may be from the surface
  double smallestAngle = 0.0;  // in radians
  double tolerance = 0.0;      // no side becomes shorter
};

/// Adds vertices to the mesh of one face until all of its triangles keep to the limits.  The worst
/// one always comes first: the one farthest from the surface, then the narrowest.  Edges are
/// flipped to whatever makes the smallest angle in space larger.
///
///     FaceRefinement refinement(face, limits, pieces);
///     refinement.Start();
///     refinement.Run();   // again as long as neighbours split pieces of the outline
///
/// Where the outline itself is too coarse, a piece of it is split, in all faces that have it: see
/// OutlinePieces.
///
/// A triangle keeps a narrower angle between two neighbouring pieces of the outline, round a pole
/// or a tip, where a side is as short as the tolerance, and sometimes inside a bend that is little
/// wider than the height.
class FaceRefinement {
 public:
  FaceRefinement(FaceMesh& face, const RefinementLimits& limits, OutlinePieces& pieces)
      : m_face(face),
        m_mesh(face.mesh),
        m_limits(limits),
        m_pieces(pieces),
        m_fit(face, limits.chordHeight) {}

  /// Looks at all triangles.  Without it the mesh stays as it is, but for what neighbours add.
  void Start();
  /// Throws a QvDelaunayException when the face wants too many vertices.
  void Run();
  bool HasWork() const { return !m_far.empty() || !m_encroached.empty() || !m_narrow.empty(); }

  /// Whether more than a hundredth of the mesh has turned over: there it covers the surface twice.
  bool IsFolded() const;

  /// A face whose mesh has failed takes no more part.
  bool HasFailed() const { return m_hasFailed; }
  void GiveUp() { m_hasFailed = true; }

  // For OutlinePieces.
  const DlMeshState& Mesh() const { return m_mesh; }
  /// Brings a point near a piece of the outline to the surface, as far as it has one there.
  void MoveOntoSurface(DlOrientedSubseg piece, QvgVector3d& point) const;
  /// Puts a point between the ends of a piece, which then ends there; `rest` is its other half.
  /// False when the face has failed, maybe just now.
  bool TryInsertOnPiece(DlOrientedSubseg piece, int pointIndex, const QvgVector3d& point,
                        DlOrientedSubseg& rest);

 private:
  struct Candidate {
    double badness;
    unsigned int triangle;
    unsigned int version;  // of the triangle when it was looked at
    bool operator<(const Candidate& o) const {
      return badness != o.badness ? badness < o.badness : triangle > o.triangle;
    }
  };
  using Heap = std::priority_queue<Candidate>;
  struct TriangleState {
    unsigned int version = 0;
    bool isListed = false;   // to be looked at for flips
    bool isChanged = false;  // to be looked at for the limits
  };
  // Pieces of the outline that keep a new vertex away.
  struct Obstacle {
    DlOrientedSubseg encroached;  // the vertex lies inside the ball over it
    DlOrientedSubseg blocking;    // the vertex lies beyond it
  };

  bool TakeWorst(Heap& heap, DlOrientedTriangle& t);
  void CutGap(DlOrientedTriangle t);
  DlOrientedTriangle LongestSide(DlOrientedTriangle t) const;
  bool IsNarrowInPlane(DlOrientedTriangle longest) const;
  void ShortenOutline(DlOrientedTriangle t);
  void WidenAngle(DlOrientedTriangle t);
  DlLocation Locate(const MeshFit::Place& place, DlOrientedTriangle& t) const;
  bool FindCircumcentre(DlOrientedTriangle t, MeshFit::Place& place) const;
  Obstacle FindObstacle(DlOrientedTriangle t, const MeshFit::Place& place) const;
  bool SplitFor(DlOrientedTriangle t, DlOrientedSubseg piece);
  bool SplitBoundaryEdge(DlOrientedSubseg piece);
  double NarrowCornerAt(DlOrientedSubseg piece) const;
  void InsertSteinerVertex(const MeshFit::Place& place, DlOrientedTriangle t, bool isOnEdge);
  DlOrientedSubseg InsertOnPiece(DlOrientedSubseg piece, int pointIndex, const QvgVector3d& point);
  bool IsInBall(const QvgVector3d& point, DlOrientedTriangle edge) const;
  bool IsAtCorner(const QvgVector3d& point, DlOrientedTriangle t) const;

  TriangleState& StateOf(DlOrientedTriangle t);
  void List(DlOrientedTriangle t);
  void ListAbout(DlOrientedTriangle t);
  void FlipListed3d();
  bool FlipIfBetter(DlOrientedTriangle edge);
  bool FlipBesidePole(DlOrientedTriangle edge);
  bool CanFlip(DlOrientedTriangle edge) const;
  bool ShouldFlip3d(DlOrientedTriangle edge) const;
  QvgVector2d PlaceBeyond(DlOrientedTriangle edge) const;
  bool AreSame(const QvgVector3d& a, const QvgVector3d& b) const;
  void Judge(DlOrientedTriangle t);

  FaceMesh& m_face;
  DlMeshState& m_mesh;
  const RefinementLimits m_limits;
  OutlinePieces& m_pieces;
  const MeshFit m_fit;
  Heap m_far;
  Heap m_encroached;  // triangles in the ball over a piece of outline that is their side
  Heap m_narrow;
  std::vector<TriangleState> m_states;  // by triangle
  std::vector<unsigned int> m_listed;
  std::vector<unsigned int> m_changed;
  unsigned int m_added = 0;
  bool m_isStarted = false;
  bool m_isGoingRound = false;  // flips undo each other
  bool m_hasFailed = false;
};
