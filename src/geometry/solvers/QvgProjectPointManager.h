#pragma once

#include <cstdint>

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"

class QvgBSplineCurve;
class QvgBSplineSurface;
class QvgProjectPointOnBCurve;
class QvgProjectPointOnBSurface;

/// Keeps the projectors of B-spline curves, or of surfaces, between two projections: they are slow
/// to make and grow with use.  A projector P is kept for its owner G, which remembers the index of
/// the entry in its `m_projectCacheIndex`; -1 stands for none.
///
///     QvPtr<P> projector = manager->GetProjectPointObject(m_projectCacheIndex);
///
/// Beyond 100 entries, or 200 MiB, the one that was used longest ago goes.  A caller holds its
/// projector with a QvPtr while it works: the next Add may drop the entry.
template <class P, class G>
class QvgProjectPointManager {
 public:
  static constexpr int kEntries = 100;
  static constexpr std::uint64_t kMaxBytes = 200u << 20;

  QvgProjectPointManager() {
    for (int i = 0; i < kEntries; ++i) m_elems[i].next = i + 1 < kEntries ? i + 1 : -1;
  }
  /// Owners may live on: they are told that their entries are gone.
  ~QvgProjectPointManager() {
    for (int i = 0; i < kEntries; ++i) {
      if (m_elems[i].owner) DeleteFromIndex(i);
    }
  }
  QvgProjectPointManager(const QvgProjectPointManager&) = delete;
  QvgProjectPointManager& operator=(const QvgProjectPointManager&) = delete;

  /// Shares the projector.  `index` becomes that of the new entry, or -1 on a failure.
  enum_QvStatus Add(const G* owner, P* projector, int& index) {
    index = -1;
    // The limit holds for what is there: the new projector grows later anyway.
    while (m_firstFree < 0 || CountBytes() > kMaxBytes) {
      const enum_QvStatus status = DeleteFromIndex(FindOldCalled());
      if (QvFailed(status)) return QvReported(status);
    }
    const int taken = m_firstFree;
    m_firstFree = m_elems[taken].next;
    m_elems[taken] = {projector, owner, -1, m_counter++};
    index = taken;
    return kStatusOk;
  }

  /// Null when there is no such entry.
  P* GetProjectPointObject(int index) {
    if (!IsUsed(index)) return nullptr;
    m_elems[index].lastUse = m_counter++;
    return m_elems[index].projector;
  }

  /// Drops an entry and tells its owner.  Answers 20 when there is none.
  enum_QvStatus DeleteFromIndex(int index) {
    if (!IsUsed(index)) return QvReported(kStatusInvalidInput);
    m_elems[index].owner->m_projectCacheIndex = -1;
    m_elems[index] = {nullptr, nullptr, m_firstFree, 0};
    m_firstFree = index;
    return kStatusOk;
  }

  /// The entry that was used longest ago, or -1.
  int FindOldCalled() const {
    int oldest = -1;
    for (int i = 0; i < kEntries; ++i) {
      if (!m_elems[i].owner) continue;
      if (oldest < 0 || m_elems[i].lastUse < m_elems[oldest].lastUse) oldest = i;
    }
    return oldest;
  }

 private:
  struct QvgPPMElem {
    QvPtr<P> projector;
    const G* owner = nullptr;   // null in a free entry
    int next = -1;              // the next free entry
    std::uint64_t lastUse = 0;  // never runs out, at one use a nanosecond for 500 years
  };

  bool IsUsed(int index) const { return index >= 0 && index < kEntries && m_elems[index].owner; }
  std::uint64_t CountBytes() const {
    std::uint64_t bytes = 0;
    for (const QvgPPMElem& elem : m_elems) {
      if (elem.projector) bytes += elem.projector->GetMemorySize();
    }
    return bytes;
  }

  QvgPPMElem m_elems[kEntries];
  int m_firstFree = 0;
  std::uint64_t m_counter = 1;
};

/// The two managers of the session; null outside of one, when each projection makes a projector
/// of its own.
QvgProjectPointManager<QvgProjectPointOnBCurve, QvgBSplineCurve>* ProjectPointManagerOnBCurve();
QvgProjectPointManager<QvgProjectPointOnBSurface, QvgBSplineSurface>*
ProjectPointManagerOnBSurface();

/// The projector of a curve or surface, whose data is `shape`: the one that the manager keeps, or a
/// new one, which it keeps from now on.  `manager` may be null, `index` is the owner's.
template <class P, class G, class Shape>
enum_QvStatus QvgGetProjector(QvgProjectPointManager<P, G>* manager, const G* owner, int& index,
                              const Shape& shape, QvPtr<P>& projector) {
  if (index >= 0) {
    projector = manager->GetProjectPointObject(index);
    return projector ? kStatusOk : QvReported(kStatusNullPointer);
  }
  QV_RETURN_IF_FAILED(P::Create(shape, QvOut(projector)));
  return manager ? manager->Add(owner, projector, index) : kStatusOk;
}

/// A session begins with two empty managers, and ends with none.
void QvgProjectPointManager_Init();
void QvgProjectPointManager_Destroy();
