#pragma once

#include "tests/support/PrcRecord.h"

// The items that a part consists of.

struct PrcItem : PrcStep {
  using PrcStep::PrcStep;
  unsigned coordinateSystem = 0;  // from 1 in the order of the file's, 0 for none

  std::shared_ptr<PrcRecord> tessellation;  // what is drawn; it may serve several items

 protected:
  void WriteItem(PrcWriter& out) const;
};

/// Where an exact body stands in the geometry section, both numbers from 1.
struct PrcBodyPlace {
  unsigned context = 1;
  unsigned body = 1;
};

/// An exact curve, and the start of the other items with exact geometry.
struct PrcCurveItem : PrcItem {
  PrcCurveItem() : PrcItem(233) {}
  std::optional<PrcBodyPlace> place;
  void WriteBody(PrcWriter& out) const override;

 protected:
  using PrcItem::PrcItem;
  void WritePlace(PrcWriter& out) const;
};

struct PrcBrepItem : PrcCurveItem {
  PrcBrepItem() : PrcCurveItem(232) {}
  bool closed = false;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcPlaneItem : PrcCurveItem {
  PrcPlaneItem() : PrcCurveItem(235) {}
  void WriteBody(PrcWriter& out) const override;
};

struct PrcDirection : PrcCurveItem {
  PrcDirection() : PrcCurveItem(234) {}
  std::optional<PrcPoint> origin;
  PrcPoint direction = {0, 0, 1};
  void WriteBody(PrcWriter& out) const override;
};

struct PrcPointSet : PrcItem {
  PrcPointSet() : PrcItem(236) {}
  std::vector<PrcPoint> points;
  void WriteBody(PrcWriter& out) const override;
};

/// A body that is nothing but its triangles.
struct PrcMesh : PrcItem {
  PrcMesh() : PrcItem(237) {}
  bool closed = false;
  void WriteBody(PrcWriter& out) const override;
};

/// A wire that is nothing but its points.
struct PrcPolyWire : PrcItem {
  PrcPolyWire() : PrcItem(238) {}
  void WriteBody(PrcWriter& out) const override;
};

struct PrcSet : PrcItem {
  PrcSet() : PrcItem(239) {}
  PrcRecords items;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcCoordinateSystem : PrcItem {
  PrcCoordinateSystem() : PrcItem(240) {}
  PrcPlacement placement;
  void WriteBody(PrcWriter& out) const override;
};
