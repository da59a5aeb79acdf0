#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "brep/QvFace.h"
#include "prc/compact/QvXKCurve.h"

class QvXKRecordReader;
class QvgBSplineCurve;

/// Marks a face that was read as an iso face, for whoever writes it again: the letter I, and for a
/// whole B-spline surface the bits of its borders (QvXKIsoBSplineSurface::GetEdgeSense).
constexpr unsigned int kIsoFaceInformation = 109;
int XKSetIsoFaceInformation(QvFace& face, const unsigned int* value);

/// What an iso face was found to be when it was packed.  Senses are those on the surface that the
/// reader will make.
struct XKIsoFaceData {
  bool isSameWithShell = false;
  bool isLoopSameWithSurface = false;
  // The numbers of edges that other sides brought along; -1 for new ones.
  int edge3Ref = -1;
  int edge4Ref = -1;
  /// Between the third and the fourth side, when both are new.
  std::optional<QvgVector3d> compactFourthPt;
};

/// For each loop of a face, and each of its coedges, a curve in the parameter plane that runs as
/// the loop does; null for the coedge's own.
using QvXKLoopsWithUVDropCurve = std::vector<std::vector<QvPtr<QvgBSplineCurve>>>;

/// The surface of a face as a compact body stores it: at most what does not follow from the face's
/// boundary.  There are two sorts of kinds:
///
///   iso       a patch with four sides along the lines of the surface.  Two of them are stored.
///             They give the surface, and it gives the other two (QvXKUnstoredEdges.h).
///   analytic  all loops are stored, and tell radius, seam and side.
///
/// The kinds are in QvXKFaceKinds.h.
class QvXKFace {
 public:
  virtual ~QvXKFace() = default;

  /// Makes the kind that `id` stands for, as QvXKRecordReader::get_XK_id gave it.  1, or 0 with the
  /// reader's error set, also for what is no face.
  static int Make(QvXKRecordReader& reader, unsigned int id, std::unique_ptr<QvXKFace>& face);

  /// The code of the kind: kTypeXKIsoPlane and so on.
  virtual unsigned int GetType() const = 0;
  /// Also true for the codes of families, such as kTypeXKCone.
  virtual bool IsKindOf(unsigned int type) const { return type == kTypeXKFace; }
  virtual bool IsIsoFace() const { return false; }

  // What stands in front of the loops and behind them.  1, or 0 with the reader's error set.
  virtual int DeserializeFront(QvXKRecordReader&) { return 1; }
  virtual int Deserialize(QvXKRecordReader&) { return 1; }

  /// A torus whose loops are all single points also stores a point that lies on the face.
  virtual bool TakesPointOnTorus() const { return false; }
  virtual void SetPtOnTorus(const QvgVector3d&) {}

  /// Gives the face its surface.  Its loops are there, and their edges have vertices and curves; an
  /// iso face still lacks the curves of its last two sides.
  virtual enum_QvStatus CreateQvFace(QvFace& face) = 0;
  /// Of an iso kind: tells the face so.
  virtual void MarkAsIso(QvFace& face) const { XKSetIsoFaceInformation(face, nullptr); }

  // ---- Packing ---------------------------------------------------------------------------------

  /// The normal of the surface that the reader will make points to the other side.
  bool GetIsSurfaceOrientationInverse() const { return m_isInverse; }
  void SetSurfaceOrientaionIsInverse(bool isInverse) { m_isInverse = isInverse; }
  /// Better traces than those of the model, where there are any: the curves of an iso face are
  /// looked for with them.  The first call counts.
  void SetLoopsWithUVDropCurve(const QvXKLoopsWithUVDropCurve& loops) {
    if (m_traces.empty()) m_traces = loops;
  }
  const QvXKLoopsWithUVDropCurve& GetUVLoopCurveArray() const { return m_traces; }
  /// Set by InitXKIsoFace.
  const std::optional<XKIsoFaceData>& GetIsoFaceData() const { return m_isoFaceData; }
  void SetIsoFaceData(const XKIsoFaceData& data) { m_isoFaceData = data; }

 private:
  bool m_isInverse = false;
  std::optional<XKIsoFaceData> m_isoFaceData;
  QvXKLoopsWithUVDropCurve m_traces;
};

/// The kind of an iso face.
template <class Base, unsigned int type>
class QvXKIsoKind : public QvXKKind<Base, type> {
 public:
  using QvXKKind<Base, type>::QvXKKind;
  bool IsIsoFace() const override { return true; }
};

/// All faces on a B-spline surface.
using QvXKBSplineFace = QvXKKind<QvXKFace, kTypeXKBSplineSurface>;

// What several kinds do.

/// Where the loop begins the coedge, and where it leaves it.
QvgVector3d QvXKFirstPoint(const QvCoEdge& coedge);
QvgVector3d QvXKLastPoint(const QvCoEdge& coedge);
/// A direction away from the face, as seen from the axis: there a seam is in nobody's way.  Zero
/// when the face lies all round the axis.
QvgVector3d QvXKDirectionOfSeam(const QvFace& face, const QvgVector3d& axisPoint,
                                const QvgVector3d& axis);

// These make the surface and give it to the face.  Where a surface has a radius, its angles are
// stretched to lengths.
enum_QvStatus QvXKSetPlane(QvFace& face, const QvgVector3d& origin, const QvgVector3d& normal);
enum_QvStatus QvXKSetCylinder(QvFace& face, const QvgAxis2Placement& placement, double radius);
enum_QvStatus QvXKSetSphere(QvFace& face, const QvgAxis2Placement& placement, double radius);
/// The half of the cone that holds the circle in the XY plane of the placement.
enum_QvStatus QvXKSetCone(QvFace& face, const QvgAxis2Placement& placement, double radius,
                          double semiAngleDegrees);
