#include "foundation/QvCoarsening.h"

#include <algorithm>
#include <cmath>

#include "foundation/QvBudget.h"

// Below that part of a budget nothing gets coarser, and below the second one nothing does for the
// sake of file structures that nobody has read yet.  The other half suffices for as many shapes as
// before, cut coarsely.
static constexpr double kFreePart = 1.0 / 8, kPartWithoutGuesses = 1.0 / 2;
// What is to come may want so much of what is left; if it wants more, it gets coarser until it
// wants only so much.  Grids often have a power of two of points in each direction, and need not
// answer to the first try.
static constexpr double kMostWanted = 0.9, kAim = 0.8;
static constexpr double kMostFactor = 1e6;

QvCoarsening::Amounts QvCoarsening::Left() {
  return {static_cast<double>(theTessellatedPoints.left), static_cast<double>(theSearchEffort.left),
          static_cast<double>(theEvaluations.left)};
}

bool QvCoarsening::Announce(const QvgCountedObjectWithType* shape) {
  if (m_announced >= m_budgets[0]) return false;
  ++m_announced;
  for (Work& work : m_work[QvCutting::KindOf(shape)]) ++work.toCome;
  return true;
}

void QvCoarsening::Begin(EStep step, unsigned int kind) {
  if (m_budgets[0] == 0) return;
  double& toCome = m_work[kind][step].toCome;
  toCome = std::max(toCome - 1, 0.0);
}

void QvCoarsening::Learn(EStep step, unsigned int kind, const Amounts& before) {
  if (m_budgets[0] == 0) return;
  const Amounts left = Left();
  Work& work = m_work[kind][step];
  ++work.done;
  double fineness = 1;
  for (std::size_t i = 0; i < left.size(); ++i) {
    const double cost = before[i] - left[i];
    work.sum[i] += cost;
    work.most[i] = std::max(work.most[i], cost);
    if (left[i] < (1 - kFreePart) * m_budgets[i]) {
      fineness = std::min(fineness, FinenessFor(i, left[i]));
    }
  }
  if (fineness < 1) Coarsen(fineness);
}

// With f times as many points along each line, lines cost f times as much, and areas f^2 times.  So
// all that is to come takes
//
//     lines f + areas f^2 = aim,   f = 2 aim / (lines + sqrt(lines^2 + 4 areas aim))
double QvCoarsening::FinenessFor(int i, double left) const {
  const bool isGuessing = left < (1 - kPartWithoutGuesses) * m_budgets[i];
  double lines = 0, areas = 0;
  for (const auto& [kind, steps] : m_work) {
    for (int step = 0; step < kStepCount; ++step) {
      if (step == kFileStructure && !isGuessing) continue;
      const Work& work = steps[step];
      // One more of each, since a face gets no more than half of what is left.
      const double count = work.toCome > 0 ? work.toCome + 1 : 0;
      (step == kLines ? lines : areas) += count * work.Usual(i);
    }
  }
  if (lines + areas <= kMostWanted * left) return 1;
  const double aim = kAim * left;
  return 2 * aim / (lines + std::sqrt(lines * lines + 4 * areas * aim));
}

// Chord heights grow with the square of the lengths that they belong to.
void QvCoarsening::Coarsen(double fineness) {
  m_factor = std::min(m_factor / (fineness * fineness), kMostFactor);
  // What it takes from now on is a guess, which counts no more than two shapes do.
  for (auto& [kind, steps] : m_work) {
    for (int step = 0; step < kStepCount; ++step) {
      Work& work = steps[step];
      if (work.done < 2) continue;
      for (std::size_t i = 0; i < work.sum.size(); ++i) {
        work.most[i] = work.Usual(i) * (step == kLines ? fineness : fineness * fineness);
      }
      for (std::size_t i = 0; i < work.sum.size(); ++i) work.sum[i] = 2 * work.most[i];
      work.done = 2;
    }
  }
}
