#pragma once

#include "brep/QvShell.h"

/// One connected piece of a body.  The first shell is its outside, the others are its hollows.
class QvConnex : public QvKind<QvConnex, QvTopoItem, kTypeConnex, kPrcConnex> {
 public:
  const QvSArray<QvPtr<QvShell>>& Shells() const { return m_shells; }
  void AddShell(const QvPtr<QvShell>& shell) { m_shells.Add(shell); }
  /// -1 for an index outside the list.
  enum_QvStatus SetShellAt(unsigned int index, const QvPtr<QvShell>& shell);

  /// Whether the first shell is closed.
  bool IsSolid() const;

  /// All faces, with their senses in their shells if asked for.  A face that several shells list
  /// comes once for each.
  void GetFaces(QvSArray<QvPtr<QvFace>>& faces, QvTArray<QvSense>* senses = nullptr) const;
  /// Each once, in the order in which the faces use them.
  void GetEdges(QvSArray<QvPtr<QvEdge>>& out) const;
  void GetVertices(QvSArray<QvPtr<QvVertex>>& out) const;

  // See QvShell.  The worst answer of all shells.
  enum_QvStatus CalculateAllVertices(const QvTopoContext& context);

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item, QvTopoItem*& owner,
                                  QvTArray<unsigned int>* path = nullptr) const;

 private:
  QvSArray<QvPtr<QvShell>> m_shells;
};
