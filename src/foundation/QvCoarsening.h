#pragma once

#include <array>
#include <map>

#include "foundation/QvgCountedObject.h"

/// How much coarser an import cuts the exact shapes that are still to come, so that its budgets
/// last for all of them: a file of 30 kB may hold a thousand balls of 8,000 points each.
///
/// All shapes, faces by their surfaces, are announced before the first one is cut, and each step of
/// one tells what it took.  So those to come are known to cost as much as others of their kind did:
///
///     theCoarsening.Announce(surface);
///     {
///       const QvCutting cutting(QvCoarsening::kLines, surface);
///       ... cuts the outline, with chord heights that are theCoarsening.Factor() times as large
///     }
///
/// File structures are announced in the same way: their shapes are not known before they are read.
/// They may hold anything, a chip with hundreds of balls or a pin, so they count only once half of
/// a budget is used.
///
/// Files far below their budgets are cut as they ask for, and so is everything without an import.
class QvCoarsening {
 public:
  /// The steps in which a shape is cut: into lines, into points between them, into triangles.  A
  /// file structure has one of its own, in which all its shapes are cut.
  enum EStep { kLines, kInside, kTriangles, kFileStructure, kStepCount };
  /// Of points, searches and evaluations.
  using Amounts = std::array<double, 3>;

  /// Without budgets nothing gets coarser.
  explicit QvCoarsening(const Amounts& budgets = {}) : m_budgets(budgets) {}
  /// What the present import may still spend.
  static Amounts Left();

  /// False when it makes no difference: there are no budgets, or not even a point for each shape.
  bool Announce(const QvgCountedObjectWithType* shape);
  /// Never falls: what comes last would look finer than the rest.
  double Factor() const { return m_factor; }

 private:
  friend class QvCutting;
  // One step for all shapes of a kind.
  struct Work {
    double toCome = 0, done = 0;
    Amounts sum = {}, most = {};  // of what it took

    // Without the costliest shape: one large ring may come before many small ones.
    double Usual(int i) const { return done > 1 ? (sum[i] - most[i]) / (done - 1) : 0; }
  };

  void Begin(EStep step, unsigned int kind);
  void Learn(EStep step, unsigned int kind, const Amounts& before);
  double FinenessFor(int i, double left) const;
  void Coarsen(double fineness);

  Amounts m_budgets;
  double m_announced = 0;
  double m_factor = 1;
  std::map<unsigned int, std::array<Work, kStepCount>> m_work;  // by kind
};

inline QvCoarsening theCoarsening;

/// Notes what is spent while it lives: on one step of one shape.
class [[nodiscard]] QvCutting {
 public:
  QvCutting(QvCoarsening::EStep step, const QvgCountedObjectWithType* shape)
      : m_step(step), m_kind(KindOf(shape)), m_before(QvCoarsening::Left()) {
    theCoarsening.Begin(m_step, m_kind);
  }
  ~QvCutting() { theCoarsening.Learn(m_step, m_kind, m_before); }
  QvCutting(const QvCutting&) = delete;
  QvCutting& operator=(const QvCutting&) = delete;

 private:
  friend class QvCoarsening;
  // Damaged faces may have no surface.
  static unsigned int KindOf(const QvgCountedObjectWithType* shape) {
    return shape ? shape->GetType() : 0;
  }

  const QvCoarsening::EStep m_step;
  const unsigned int m_kind;
  const QvCoarsening::Amounts m_before;
};
