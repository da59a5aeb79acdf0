#pragma once

/// What the present import may still spend of something; QvLimits.h tells how much there is, and
/// QvCoarsening.h how it lasts for all shapes.
/// Without an import there is no end.
struct QvBudget {
  unsigned long long left = ~0ULL;

  /// For what is done anyway: takes what there is.  False when nothing is left.
  bool Spend(unsigned long long amount) {
    left = left > amount ? left - amount : 0;
    return left > 0;
  }
  /// All or nothing, so that less may still do.
  bool Take(unsigned long long amount) {
    if (amount > left) return false;
    left -= amount;
    return true;
  }
};

/// What one of many may take while this lives, such as a face: half of what is left.  So the
/// others always get something.
///
///     const QvHalfOfBudget effort(theSearchEffort);
class QvHalfOfBudget {
 public:
  explicit QvHalfOfBudget(QvBudget& budget) : m_budget(budget), m_kept(budget.left / 2) {
    m_budget.left -= m_kept;
  }
  ~QvHalfOfBudget() { m_budget.left += m_kept; }
  QvHalfOfBudget(const QvHalfOfBudget&) = delete;
  QvHalfOfBudget& operator=(const QvHalfOfBudget&) = delete;

 private:
  QvBudget& m_budget;
  const unsigned long long m_kept;
};

/// Searches, in steps of some 100 nanoseconds: the nearest points of splines, ways through a mesh,
/// gaps in outlines, polygons of notes.  Edges that are nowhere near their surface make some
/// thousands of times as long.  Once it is used up, searches find nothing, and what needs them
/// fails.  A face may take half of what is left.
inline QvBudget theSearchEffort;

/// The points on exact geometry.  Faces that come later fail.
inline QvBudget theTessellatedPoints;

/// How often splines, curves and surfaces made of others are evaluated, each part by itself.  Once
/// it is used up, none has a point any more.  Planes, spheres and the like cost nothing.  A face
/// may take half of what is left.
inline QvBudget theEvaluations;

/// The bytes that records take in memory, counted roughly.  Sections may unfold a thousandfold, and
/// a record of ten bits may take hundreds of bytes.  Once it is used up, nothing more can be read.
inline QvBudget theRecordBytes;
