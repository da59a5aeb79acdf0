#pragma once

#include "brep/QvTopoItem.h"

/// What all levels above the coedges do to find an owning element (QvTopoItem.h): the receiver
/// answers for itself, or asks its children in order.  ask(child, kind, found) passes the question
/// on, and `itself` tells that the item belongs to the receiver directly.
template <class Receiver, class Children, class Ask>
enum_QvStatus QvFindOwner(const Receiver& receiver, const Children& children,
                          unsigned int childKind, unsigned int kind, bool itself,
                          QvTopoItem*& owner, QvTArray<unsigned int>* path, const Ask& ask) {
  owner = nullptr;
  const bool wantsMyKind = kind == Receiver::kKind;
  if (wantsMyKind && itself) {
    owner = const_cast<Receiver*>(&receiver);
    return kStatusOk;
  }
  enum_QvStatus status = kStatusOk;
  for (unsigned int i = 0; i < children.GetSize(); ++i) {
    QvTopoItem* found = nullptr;
    const enum_QvStatus answer = ask(*children[i], wantsMyKind ? childKind : kind, found);
    if (QvFailed(answer)) {
      status = answer;
    } else if (found) {
      owner = wantsMyKind ? const_cast<Receiver*>(&receiver) : found;
      if (path) path->InsertAt(0, i);
      return kStatusOk;
    }
  }
  return status;
}
