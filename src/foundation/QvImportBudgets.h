#pragma once

#include "foundation/QvBudget.h"
#include "foundation/QvCoarsening.h"
#include "foundation/QvLimits.h"
#include "foundation/QvScopedValue.h"

/// What the records and exact shapes of a file, and then the polygons of its notes, may cost while
/// this lives.  The larger the file, the more.
///
///     const QvImportBudgets budgets(fileSize);
class QvImportBudgets {
 public:
  explicit QvImportBudgets(unsigned long long fileSize)
      : m_records(theRecordBytes.left, kRecordBytesOfAnyFile + kRecordBytesForByte * fileSize),
        m_points(theTessellatedPoints.left, TessellatedPointsFor(fileSize)),
        m_effort(theSearchEffort.left, kSearchStepsOfAnyFile + kSearchStepsForByte * fileSize),
        m_evaluations(theEvaluations.left,
                      kEvaluationsOfAnyFile + kEvaluationsForByte * fileSize),
        m_coarsening(theCoarsening, QvCoarsening(QvCoarsening::Left())) {}

 private:
  const QvScopedValue<unsigned long long> m_records, m_points, m_effort, m_evaluations;
  const QvScopedValue<QvCoarsening> m_coarsening;
};
