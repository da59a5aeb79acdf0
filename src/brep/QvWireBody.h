#pragma once

#include "brep/QvBody.h"
#include "brep/QvWireEdge.h"

/// A body that is a single piece of curve: what a curve item shows.
class QvSingleWireBody
    : public QvKind<QvSingleWireBody, QvBody, kTypeSingleWireBody, kPrcSingleWireBody> {
 public:
  /// `out` is a new, empty body that the caller owns.  See InitialiseTopoContext.
  static enum_QvStatus Create(QvTopoContext* context, unsigned char behaviour,
                              QvSingleWireBody*& out);

  /// Null until it is set.
  const QvPtr<QvWireEdge>& WireEdge() const { return m_wireEdge; }
  void SetWireEdge(const QvPtr<QvWireEdge>& wireEdge) { m_wireEdge = wireEdge; }

  /// `out` is a new body, which the caller owns, in a context of its own.  It shares nothing with
  /// this one.
  enum_QvStatus Copy(QvSingleWireBody*& out) const;

  // See QvBody.
  unsigned int GetSerializationCompressType2() const override {
    return kPrcSingleWireBodyCompressed;
  }

 private:
  QvPtr<QvWireEdge> m_wireEdge;
};

/// A body of several pieces of curve.
class QvWireBody : public QvKind<QvWireBody, QvBody, kTypeWireBody, kPrcWireBody> {
 public:
  // See QvSingleWireBody.
  static enum_QvStatus Create(QvTopoContext* context, unsigned char behaviour, QvWireBody*& out);

  const QvSArray<QvPtr<QvWireEdge>>& WireEdges() const { return m_wireEdges; }
  unsigned int NbWireEdges() const { return m_wireEdges.GetSize(); }
  void AddWireEdge(const QvPtr<QvWireEdge>& wireEdge) { m_wireEdges.Add(wireEdge); }
  /// -1 for an index outside the list.
  enum_QvStatus SetWireEdgeAt(unsigned int index, const QvPtr<QvWireEdge>& wireEdge);

  // See QvSingleWireBody.
  enum_QvStatus Copy(QvWireBody*& out) const;

 private:
  QvSArray<QvPtr<QvWireEdge>> m_wireEdges;
};
