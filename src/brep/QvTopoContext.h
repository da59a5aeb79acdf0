#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "prc/model/QvPRCBase.h"

class QvBody;
class QvBrepData;
class QvCoEdge;
class QvEdge;
class QvFace;
class QvLoop;
class QvVertex;

/// What a group of bodies shares: tolerances, scale, and how their data was made.  The bodies keep
/// their context alive, and not the other way round.
///
/// Lengths are those of the bodies' own coordinates; times the scale they are the model's units.
class QvTopoContext : public QvKind<QvTopoContext, QvPRCBase, kTypeTopoContext, kPrcTopoContext> {
 public:
  explicit QvTopoContext(unsigned char behaviour = 0) : m_behaviour(behaviour) {}
  QvTopoContext(const QvTopoContext&) = delete;
  QvTopoContext& operator=(const QvTopoContext&) = delete;

  /// `out` is a new context with the values of `source`, and without bodies; without a source it
  /// has those of a new one.
  static void CreateWithSameParams(const QvPtr<QvTopoContext>& source, QvPtr<QvTopoContext>& out);

  // ---- Values --------------------------------------------------------------------------------

  struct CharacteristicValuesType {
    double granularity = 0.001;          // the smallest length that matters
    double tolerance = 0.001;            // how far apart two ends may lie that count as one
    double smallestFaceThickness = 0.1;  // the smallest distance between two faces
    double scale = 1.0;                  // from the bodies' coordinates to the model's units
  };
  const CharacteristicValuesType& CharacteristicValues() const { return m_values; }
  void SetCharacteristicValues(const CharacteristicValuesType& values);
  /// Whether a file or a caller gave the values.  Whoever needs them and finds them missing takes
  /// granularity and thickness from the current model file, with the operation below.
  bool AreAllCharacteristicSet() const { return m_areValuesSet; }
  void SetCharacteristicValuesFromStepSession();

  double GetTolerance() const { return m_values.tolerance; }
  void SetTolerance(double tolerance) { m_values.tolerance = tolerance; }
  /// What holds for an edge, a vertex or a face whose own tolerance is given: at least the
  /// context's.
  double GetElemTolerance(double tolerance) const {
    return tolerance > m_values.tolerance ? tolerance : m_values.tolerance;
  }
  double GetCurrentScale() const { return m_values.scale; }
  void SetCurrentScale(double scale) { m_values.scale = scale; }
  double GetGranularityNoUnit() const { return m_values.granularity; }
  double GetGranularityInUnits() const { return m_values.granularity * m_values.scale; }
  double GetSmallestFaceThicknessNoUnit() const { return m_values.smallestFaceThickness; }
  double GetSmallestFaceThicknessInUnits() const {
    return m_values.smallestFaceThickness * m_values.scale;
  }

  // ---- Behaviour: how the data was made ------------------------------------------------------

  /// All flags as one byte; files store the lowest three.
  unsigned char Behaviour() const { return m_behaviour; }
  void SetBehaviour(unsigned char behaviour) { m_behaviour = behaviour; }

  /// The first loop of each face is its outer one.
  bool IsOuterLoopFirstLoop() const { return Has(kOuterLoopFirstLoop); }
  void SetOuterLoopFirstLoop(bool on) { Set(kOuterLoopFirstLoop, on); }
  /// UV curves may leave the surface's domain.
  bool IsUVNotClamped() const { return Has(kUVNotClamped); }
  void SetUVNotClamped(bool on) { Set(kUVNotClamped, on); }
  /// Faces may cross the seams of closed surfaces.
  bool IsNotSplit() const { return Has(kNotSplit); }
  void SetNotSplit(bool on) { Set(kNotSplit, on); }
  /// Curves and surfaces may be of other kinds than B-splines.
  bool CanHaveAnalyticElement() const { return Has(kCanHaveAnalyticElement); }
  void SetCanHaveAnalyticElement(bool on) { Set(kCanHaveAnalyticElement, on); }
  /// Nothing has changed since the data was read.
  bool Unchanged() const { return Has(kUnchanged); }
  void SetUnchanged(bool on) { Set(kUnchanged, on); }

  /// The bodies came through the compact encoding.
  bool FromPrc() const { return m_fromPrc; }
  void SetFromPrc(bool fromPrc) { m_fromPrc = fromPrc; }

  // ---- Bodies --------------------------------------------------------------------------------

  /// In the order in which they joined.  They join and leave with QvBody::SetTopoContext.
  const QvTArray<QvBody*>& GetCountedObjectsWT() const;

  /// Items that still need the geometry of the bodies are counted.  The second answers whether that
  /// was the last one.
  void AddUser() { ++m_users; }
  bool RemoveUser() { return m_users == 0 || --m_users == 0; }

  /// Takes over the looser of both contexts' parameters.  -1, with nothing changed, when the scales
  /// differ.
  enum_QvStatus FusionParameters(const QvTopoContext& other);
  /// The same, and then all bodies of `other` move here, the last one first.
  enum_QvStatus Fusion(QvTopoContext& other);

  // ---- What the bodies consist of ------------------------------------------------------------
  //
  // Each item once, in the order in which the bodies use them; `out` is replaced.  With `only`,
  // those of that body alone.  `paths`, if given, tells for each item where it was met first: the
  // index of the face in its shell, of the loop in the face and of the coedge in the loop, and for
  // a vertex 0 for the start or 1 for the end of the edge.

  using Paths = QvSArray<QvTArray<unsigned int>>;
  void GetVertices(QvSArray<QvPtr<QvVertex>>& out, const QvBrepData* only = nullptr,
                   Paths* paths = nullptr) const;
  void GetEdges(QvSArray<QvPtr<QvEdge>>& out, const QvBrepData* only = nullptr,
                Paths* paths = nullptr) const;
  void GetCoEdges(QvSArray<QvPtr<QvCoEdge>>& out, const QvBrepData* only = nullptr,
                  Paths* paths = nullptr) const;
  void GetLoops(QvSArray<QvPtr<QvLoop>>& out, const QvBrepData* only = nullptr) const;
  /// With `onlyThis` false, the faces of all bodies but `body`.
  void GetFaces(QvSArray<QvPtr<QvFace>>& out, const QvBrepData* body = nullptr,
                bool onlyThis = true) const;
  /// The faces of the given bodies, or of all.  With duplicates, each comes as often as shells list
  /// it: files number faces like this.  20, with `out` untouched, for a body of another context.
  enum_QvStatus GetNonOrDuplicateFaces(QvSArray<QvPtr<QvFace>>& out, bool withDuplicates,
                                       const QvTArray<QvBody*>* bodies = nullptr) const;
  /// Appends the coedges that use the edge.
  void CollectCoEdges(const QvEdge& edge, QvSArray<QvPtr<QvCoEdge>>& out) const;

 private:
  friend class QvBody;
  void AddBody(QvBody* body);
  void RemoveBody(QvBody* body);
  void CloseGaps() const;

  enum Flag : unsigned char {
    kOuterLoopFirstLoop = 0x01,
    kUVNotClamped = 0x02,
    kNotSplit = 0x04,
    kCanHaveAnalyticElement = 0x08,
    kUnchanged = 0x80,
  };
  bool Has(Flag flag) const { return m_behaviour & flag; }
  void Set(Flag flag, bool on) {
    m_behaviour = static_cast<unsigned char>(on ? m_behaviour | flag : m_behaviour & ~flag);
  }

  // A body that leaves clears its place, and the gaps are closed later, all at once: contexts with
  // many small bodies lose them one by one.
  mutable QvTArray<QvBody*> m_bodies;
  mutable unsigned int m_gaps = 0;
  unsigned int m_users = 0;
  CharacteristicValuesType m_values;
  unsigned char m_behaviour;
  bool m_fromPrc = false;
  bool m_areValuesSet = false;
};
