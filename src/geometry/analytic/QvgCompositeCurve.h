#pragma once

#include <vector>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// A chain of curves, each run through forwards or backwards, that behaves like one.  s counts the
/// pieces: 1.5 is half way through the second piece's own interval, whatever its length.
///
///     QvPtr<QvgCompositeCurve> outline;
///     QV_RETURN_IF_FAILED(QvgCompositeCurve::Create({line, arc}, /*closed=*/false, &senses, 3,
///                                                   QvOut(outline)));
///
/// Nobody asks whether the pieces meet.  They may be shared with others.  An empty chain
/// answers 20.
class QvgCompositeCurve
    : public QvgShapeKind<QvgCompositeCurve, QvgCurve, kTypeGeomCompositeCurve> {
 public:
  /// Without pieces and parameterisation; readers fill them in.
  QvgCompositeCurve() = default;
  /// Pieces without an entry in `senses` run forwards.  A closed chain repeats.
  static enum_QvStatus Create(const QvTArray<QvgCurve*>& curves, bool closed,
                              const QvTArray<bool>* senses, unsigned int dim,
                              QvgCompositeCurve*& out);
  /// Chains loose curves whose ends lie at most `tol` apart, the nearest ends first; one that meets
  /// no other is a chain of its own.  The caller owns the chains, which share the curves.  A chain
  /// among the curves grows itself, unless it is placed or trimmed, and is then handed out again.
  static enum_QvStatus CreateCompositesFromCurves(const QvTArray<QvgCurve*>& curves, double tol,
                                                  QvTArray<QvgCompositeCurve*>& composites);

  /// The pieces, which belong to the chain, and what it was made with; `senses` may be null.
  enum_QvStatus GetData(QvTArray<const QvgCurve*>& curves, bool& closed, QvTArray<bool>* senses,
                        unsigned int& dim) const;
  unsigned int CurveCount() const { return m_curves.GetSize(); }
  bool IsClosedChain() const { return m_closed; }
  /// Adds a piece at the end, or in front of all others; a chain adds all of its own, the other way
  /// round without `sense`, or itself when it is placed or trimmed.  The parameterisation becomes
  /// that of the new count.  200 for null.
  enum_QvStatus AddCurve(const QvPtr<const QvgCurve>& curve, bool sense, bool atFront, bool closed);
  /// The same without touching the parameterisation, for readers.
  void AppendStored(const QvPtr<const QvgCurve>& curve, bool sense);
  void SetClosedChain(bool closed) { m_closed = closed; }

  /// The pieces that an interval of t touches, in the order of the chain; of each, the part of its
  /// own interval that lies in it, and its sense.
  virtual enum_QvStatus GetSubCurves(const QvgInterval& interval, QvTArray<const QvgCurve*>& curves,
                                     QvTStructArray<QvgInterval>* intervals,
                                     QvTArray<bool>* senses) const;
  /// Which piece a t lies on, and where on it.
  enum_QvStatus ConvertParamToSubCurveParam(double t, int& index, double& subParameter) const;

  // See QvgGeometry and QvgCurve.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  enum_QvStatus Length(const QvgInterval& interval, double tol, double& length) const override;
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  /// The feet on all pieces, and the corners where they meet.
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;

 private:
  struct Place {
    int index = 0;
    double fraction = 0.0;  // of the piece, in the direction of the chain
    double parameter = 0.0;
  };
  enum_QvStatus PlaceAt(double s, bool onExtension, Place& place) const;
  // The piece's share of a stretch of s.
  QvgInterval CutPiece(int index, const Place& from, const Place& to) const;
  enum_QvStatus CountPieces();
  // Whether the chain is no more than its pieces: all of them, and where they are.
  bool IsPlain() const;

  /// What tells at once that a search need not look at a piece.
  struct Outline {
    QvgBoundingBox box;  // empty where it is not known
    // Of a line: a foot of P lies where (P - start) . way is from 0 to 1.
    QvgVector3d start, way;
  };
  const std::vector<Outline>& Outlines() const;
  // How far the nearest point of a stretch of s is at most: an end of the piece whose box is nearest.
  double MostDistance(const QvgVector3d& point, const Place& from, const Place& to) const;

  QvSArray<QvPtr<const QvgCurve>> m_curves;
  QvTArray<bool> m_senses;
  bool m_closed = false;
  mutable std::vector<Outline> m_outlines;  // none before the first search
};
