/*
 * Lets several pointers that share surfaces be changed together while they go on sharing. The
 * distinct surfaces are listed, those with holders outside the list are copied, and a last pass
 * points each pointer at its replacement. All copies exist before a pointer is touched, so a
 * failed copy changes nothing.
 */
#include "geometry/shape/QvgSharedSurfaces.h"

#include <unordered_map>

#include "geometry/shape/QvgSurface.h"

enum_QvStatus GetPointersFromQvCstPtrArray(const QvSArray<QvCstPtr<QvgSurface>*>& pointers,
                                           QvSArray<const QvgSurface*>& out) {
  std::unordered_map<const QvgSurface*, bool> isListed;
  for (const QvCstPtr<QvgSurface>* pointer : pointers) {
    const QvgSurface* surface = pointer->Value();
    // The exchange hands back the old mark, false on the first visit, so a surface held by three
    // pointers is added once.
    if (surface && !std::exchange(isListed[surface], true)) out.Add(surface);
  }
  return kStatusOk;
}

enum_QvStatus MakeArrayOfQvCstPtrMutableForACommunTransformation(
    const QvSArray<QvCstPtr<QvgSurface>*>& pointers, QvSArray<QvgSurface*>& mutables,
    QvSArray<const QvgSurface*>* sources) {
  std::unordered_map<const QvgSurface*, int> holders;
  for (const QvCstPtr<QvgSurface>* pointer : pointers) ++holders[pointer->Value()];

  QvSArray<const QvgSurface*> olds;
  GetPointersFromQvCstPtrArray(pointers, olds);
  QvSArray<QvPtr<QvgSurface>> copies;  // those that fail half-way go again
  QvSArray<QvgSurface*> news;
  for (const QvgSurface* old : olds) {
    QvgSurface* surface = const_cast<QvgSurface*>(old);  // held by nobody else
    // Two listed pointers and a reference count of 3 mean an outside holder, hence a copy; with a
    // count of 2 the surface itself is handed out.
    if (holders[old] < old->CountRef()) {
      QV_RETURN_IF_FAILED(old->Copy(surface));
      copies.Add(surface);
    }
    news.Add(surface);
  }

  mutables.Append(news);
  if (sources) sources->Append(olds);
  // Runs while `copies` still holds the new surfaces.
  return SubstitutePointersInQvCstPtrArray(pointers, olds, news);
}

enum_QvStatus SubstitutePointersInQvCstPtrArray(const QvSArray<QvCstPtr<QvgSurface>*>& pointers,
                                                const QvSArray<const QvgSurface*>& olds,
                                                const QvSArray<QvgSurface*>& news) {
  if (olds.GetSize() != news.GetSize()) return QvReported(kStatusInvalidInput);
  std::unordered_map<const QvgSurface*, QvgSurface*> newOf;
  for (unsigned int i = 0; i < olds.GetSize(); ++i) newOf[olds[i]] = news[i];
  for (QvCstPtr<QvgSurface>* pointer : pointers) {
    if (!*pointer) continue;
    const auto found = newOf.find(pointer->Value());
    if (found == newOf.end()) return QvReported(kStatusSevere);
    *pointer = found->second;
  }
  return kStatusOk;
}
