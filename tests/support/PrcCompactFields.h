#pragma once

#include <map>

#include "prc/compact/QvXKBSplineSurface.h"
#include "prc/compact/QvXKCurveKinds.h"
#include "tests/support/PrcGeometry.h"

// What all writers of compact bodies have in common: how numbers, points and spline surfaces are
// stored, and what stands round the faces.

namespace PrcCompact {

unsigned WidthOf(unsigned value);
/// A number behind its width.
void WriteSized(PrcWriter& out, unsigned value);
/// The nearest multiple of `step`: a sign and `width` bits.  Throws when they don't suffice.
void WriteOnGrid(PrcWriter& out, double value, double step, unsigned width);
void WriteOnGrid(PrcWriter& out, const QvgVector3d& point, double step, unsigned width);
/// A point by itself, on the finest grid of the body; in full where that is shorter.
void WritePoint(PrcWriter& out, const QvgVector3d& point, double tolerance);
// The kind of a curve, and what its record holds; the ends stand in between.
void WriteKind(PrcWriter& out, const QvXKCurve& curve);
void WriteCurve(PrcWriter& out, const QvXKCurve& curve, double tolerance);
/// A curve that belongs to no edge, with its kind and ends.
void WriteWholeCurve(PrcWriter& out, const QvXKCurve& curve, double tolerance);
/// Where only an arc can stand.
void WriteKindOfArc(PrcWriter& out, const QvXKCurve& arc);
void WriteSpline(PrcWriter& out, const QvXKBSplineSurface::Record& record);

/// What all bodies begin with, and then what `write` adds.
PrcExact::Ptr BodyRecord(const std::function<void(PrcWriter&)>& write);

/// Vertices and edges have numbers, those of four-sided faces before all others.
template <class Key>
struct Numbers {
  std::map<Key, unsigned> known;
  unsigned patchCount = 0;  // known only when everything was written once
  unsigned nextOfPatches = 0, nextOfOthers = 0;

  void Add(const Key& key, bool isOfPatch) {
    known[key] = isOfPatch ? nextOfPatches++ : patchCount + nextOfOthers++;
  }
  void Restart() { *this = {{}, nextOfPatches, 0, 0}; }
};

/// Writes a body whose faces someone else describes.
class BodyWriter {
 public:
  explicit BodyWriter(double tolerance) : m_tolerance(tolerance) {}
  virtual ~BodyWriter() = default;
  void Write(PrcWriter& out);

 protected:
  struct Counts {
    std::size_t faces, edges;
    unsigned edgesOfPatches;
  };
  /// Writes all shells.  It is called twice: the first time only to count.
  virtual Counts WriteShells(PrcWriter& out) = 0;

  void WriteNumber(PrcWriter& out, unsigned number) const;
  /// In full the first time, and then by its number.  `vertex` may be null: then equal points are
  /// the same vertex.
  void WriteVertex(PrcWriter& out, const void* vertex, const QvgVector3d& point, bool isOfPatch);

  const double m_tolerance;

 private:
  unsigned m_width = 0;  // of numbers
  Numbers<std::pair<const void*, PrcPoint>> m_vertices;
};

}  // namespace PrcCompact
