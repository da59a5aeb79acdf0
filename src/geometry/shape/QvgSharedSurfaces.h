#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"

class QvgSurface;

// For a common change of surfaces that several pointers share, such as one move for all faces of a
// body.  MakeQvCstPtrMutable gives each pointer a copy of its own; here pointers that share a
// surface go on sharing it, and it is copied only when somebody else holds it too.
//
//     QvSArray<QvCstPtr<QvgSurface>*> pointers = ...;
//     QvSArray<QvgSurface*> surfaces;
//     QV_RETURN_IF_FAILED(MakeArrayOfQvCstPtrMutableForACommunTransformation(pointers, surfaces));
//     for (QvgSurface* surface : surfaces) surface->Transform(placement, nullptr);

/// Lists each surface once, in the order of the first pointer to it.  Empty pointers are left out.
enum_QvStatus GetPointersFromQvCstPtrArray(const QvSArray<QvCstPtr<QvgSurface>*>& pointers,
                                           QvSArray<const QvgSurface*>& out);

/// Adds each surface to `mutables`, ready to be changed, and to `sources` what the pointers held
/// before.  Answers a failed copy's status with all pointers as they were.
enum_QvStatus MakeArrayOfQvCstPtrMutableForACommunTransformation(
    const QvSArray<QvCstPtr<QvgSurface>*>& pointers, QvSArray<QvgSurface*>& mutables,
    QvSArray<const QvgSurface*>* sources = nullptr);

/// Points each pointer at the surface of `news` that stands where its own stands in `olds`.
/// Answers 20 when these lists differ in length, and -1 at the first surface that `olds` has not;
/// the pointers before it are changed by then.
enum_QvStatus SubstitutePointersInQvCstPtrArray(const QvSArray<QvCstPtr<QvgSurface>*>& pointers,
                                                const QvSArray<const QvgSurface*>& olds,
                                                const QvSArray<QvgSurface*>& news);
