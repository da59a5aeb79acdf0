/*
 * Makes wires from points or from a stretch of a polyline, and reads them from a file. The
 * polyline version computes its points and passes them to the other one.
 */
#include "prc/model/QvPolyWire.h"

#include "geometry/analytic/QvgPolyLine.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/Qv3DWireTessData.h"

QvPtr<QvPolyWire> QvPolyWire::CreateFrom(const QvTStructArray<QvgVector3d>& points) {
  const QvPtr<Qv3DWireTessData> lines = new Qv3DWireTessData;
  for (const QvgVector3d& point : points) {
    for (const double value : {point.x, point.y, point.z}) {
      // Coordinates are stored flat and in single precision: the points (1, 2, 3) and (4, 5, 6)
      // become 1, 2, 3, 4, 5, 6.
      lines->Coords().Add(static_cast<float>(value));
    }
  }
  const QvPtr<QvPolyWire> wire = new QvPolyWire;
  wire->SetBaseTessData(lines);
  return wire;
}

enum_QvStatus QvPolyWire::CreateFrom(const QvgPolyLine& line, const QvgInterval* interval,
                                     QvPtr<QvPolyWire>& wire) {
  wire = nullptr;
  QvTStructArray<QvgVector3d> points;
  QV_RETURN_IF_FAILED(line.ComputePoints(interval, points));
  wire = CreateFrom(points);
  return kStatusOk;
}

int QvPolyWire::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  return reader->EndRecord(kPrcPolyWire, QvDeserialization::kUserDataRequired);
}
