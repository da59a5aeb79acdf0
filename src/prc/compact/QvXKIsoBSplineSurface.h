#pragma once

#include "brep/QvVertex.h"
#include "prc/compact/QvXKBSplineSurface.h"
#include "prc/compact/QvXKCurve.h"
#include "prc/compact/QvXKFace.h"

/// A whole B-spline surface as a face.  Its loop runs round the domain, and each of its four sides
/// is an edge of another face, or the border of the surface, or a line or an arc in its place.
class QvXKIsoBSplineSurface : public QvXKIsoKind<QvXKBSplineFace, kTypeXKIsoBSplineSurface> {
 public:
  struct Side {
    enum Kind { kShared, kBorder, kLine, kCircle };
    Kind kind = kShared;
    std::unique_ptr<QvXKCurve> circle;
    QvPtr<QvVertex> corner;  // where the side begins; null where a shared edge tells it
  };

  int Deserialize(QvXKRecordReader& reader) override;
  /// The kind of a side that is not shared.
  int ReadSide(QvXKRecordReader& reader, int index);
  Side& GetSide(int index) { return m_sides[index]; }
  const Side& GetSide(int index) const { return m_sides[index]; }
  const QvXKBSplineSurface& Spline() const { return m_surface; }
  QvXKBSplineSurface& Spline() { return m_surface; }
  /// Three bits: on which border the loop begins, and whether it goes on to the next one or back.
  void GetEdgeSense(bool (&bits)[3]) const {
    bits[0] = m_firstBorder % 2 == 1;
    bits[1] = m_firstBorder / 2 == 1;
    bits[2] = m_isRising;
  }
  void SetBorders(int first, bool isRising) {
    m_firstBorder = first;
    m_isRising = isRising;
  }

  /// Also gives the new sides their curves, in space and in the parameter plane, and vertices.
  enum_QvStatus CreateQvFace(QvFace& face) override;
  void MarkAsIso(QvFace& face) const override {
    const unsigned int bits = m_firstBorder + (m_isRising ? 4 : 0);
    XKSetIsoFaceInformation(face, &bits);
  }

 private:
  int BorderOf(int side) const { return (m_firstBorder + (m_isRising ? side : 4 - side)) % 4; }
  /// Whether the loop runs against the border's parameter.
  bool RunsBack(int border) const { return (border == 0 || border == 3) == m_isRising; }
  void LeadOn(QvCoEdge& side, int index) const;

  QvXKBSplineSurface m_surface;
  Side m_sides[4];
  // The borders have numbers: u at its minimum, v at its minimum, u at its maximum, v at its
  // maximum.
  int m_firstBorder = 0;
  bool m_isRising = false;  // the numbers grow from side to side
};
