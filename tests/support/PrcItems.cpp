/*
 * Writes the body of each kind of item in layers: the shared step and item fields first, then the
 * place for those with exact geometry, then the item's own fields, and last its type code and user
 * data. WriteItem ends its layer with 231 before any derived field goes out, so the order of calls
 * is the order in the stream.
 */
#include "tests/support/PrcItems.h"

void PrcItem::WriteItem(PrcWriter& out) const {
  WriteStep(out);
  out.UInt(coordinateSystem);
  // Numbers start at 1 here, so 0 is free to mean that nothing is drawn.
  out.UInt(tessellation ? out.NumberOf(tessellation) : 0);
  out.NewData(231);
}

void PrcCurveItem::WritePlace(PrcWriter& out) const {
  out.Bit(place.has_value());
  if (!place) return;
  out.UInt(place->context);
  out.UInt(place->body);
}

void PrcCurveItem::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  WritePlace(out);
  out.NewData(233);
  out.UserData(userData);
}

void PrcBrepItem::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  WritePlace(out);
  out.Bit(closed);
  out.NewData(232);
  out.UserData(userData);
}

void PrcPlaneItem::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  WritePlace(out);
  out.NewData(235);
  out.UserData(userData);
}

void PrcDirection::WriteBody(PrcWriter& out) const {
  // The user data goes out twice, behind 233 as part of the curve and again behind 234.
  PrcCurveItem::WriteBody(out);  // with its end: the direction follows a whole curve
  out.Bit(origin.has_value());
  if (origin) out.Point(*origin);
  out.Point(direction);
  out.NewData(234);
  out.UserData(userData);
}

void PrcPointSet::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  out.UInt(points.size());
  for (const PrcPoint& point : points) out.Point(point);
  out.NewData(236);
  out.UserData(userData);
}

void PrcMesh::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  out.Bit(closed);
  out.NewData(237);
  out.UserData(userData);
}

// Has no fields of its own: its points can come only through the tessellation that WriteItem
// refers to.
void PrcPolyWire::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  out.NewData(238);
  out.UserData(userData);
}

void PrcSet::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  items.Write(out);
  out.NewData(239);
  out.UserData(userData);
}

void PrcCoordinateSystem::WriteBody(PrcWriter& out) const {
  WriteItem(out);
  placement.Write(out);
  out.NewData(240);
  out.UserData(userData);
}
