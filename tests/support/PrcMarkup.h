#pragma once

#include "tests/support/PrcRecord.h"

// Notes and dimensions, and the views that show them.

/// Names an entity of the tree, to give it a look of its own there.
struct PrcEntityReference : PrcStep {
  PrcEntityReference() : PrcStep(203) {}
  unsigned coordinateSystem = 0;
  std::optional<PrcReference> target;
  void WriteBody(PrcWriter& out) const override;

 protected:
  using PrcStep::PrcStep;
  void WriteContent(PrcWriter& out) const;
};

/// Ties a note to the entity that it is about, in one occurrence.
struct PrcLinkedItem : PrcEntityReference {
  PrcLinkedItem() : PrcEntityReference(204) {}
  std::optional<PrcReference> occurrence;
  bool showsMarkup = false;
  bool deletesMarkup = false;
  bool showsLeader = false;
  bool deletesLeader = false;
  void WriteBody(PrcWriter& out) const override;
};

/// The line from a note to what it is about.
struct PrcLeader : PrcStep {
  PrcLeader() : PrcStep(503) {}
  std::optional<PrcReference> linkedItem;
  std::optional<PrcReference> next;
  std::shared_ptr<PrcRecord> tessellation;
  void WriteBody(PrcWriter& out) const override;
};

/// A note or dimension.
struct PrcMarkup : PrcStep {
  PrcMarkup() : PrcStep(502) {}
  unsigned type = 0;
  unsigned subType = 0;
  PrcReferences linkedItems;
  PrcReferences leaders;
  std::shared_ptr<PrcRecord> tessellation;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcAnnotationItem : PrcStep {
  PrcAnnotationItem(const PrcReference& named) : PrcStep(504), markup(named) {}
  PrcReference markup;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcAnnotationSet : PrcStep {
  PrcAnnotationSet() : PrcStep(505) {}
  PrcRecords entities;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcReferenceFrame : PrcStep {
  PrcReferenceFrame() : PrcStep(506) {}
  PrcReferences linkedItems;
  void WriteBody(PrcWriter& out) const override;
};

/// The notes of a part or an occurrence.  Each kind names only those before it.
struct PrcMarkups {
  PrcRecords linkedItems;
  PrcRecords leaders;
  PrcRecords markups;
  PrcRecords annotations;
  void Write(PrcWriter& out) const;
};

/// Chooses what is shown.
struct PrcFilter : PrcEntity {
  PrcFilter() : PrcEntity(320) {}
  bool active = false;
  bool layersIncluded = false;
  std::vector<unsigned> layers;
  bool entitiesIncluded = false;
  PrcRecords entities;  // entity references
  void WriteBody(PrcWriter& out) const override;
};

/// An exact plane, of the default size.
struct PrcPlane : PrcRecord {
  PrcPlane() : PrcRecord(86) {}
  PrcPlacement placement;
  std::array<double, 4> domain = {-1, -1, 1, 1};  // u and v from, u and v to
  std::array<double, 4> coefficients = {1, 1, 0, 0};
  void WriteBody(PrcWriter& out) const override;
};

struct PrcCamera : PrcEntity {
  PrcCamera() : PrcEntity(742) {}
  bool orthographic = false;
  PrcPoint location = {0, 0, 10};
  PrcPoint lookAt = {0, 0, 0};
  PrcPoint up = {0, 1, 0};
  double xFov = 0.5;
  double yFov = 0.5;
  double aspectRatio = 1;
  double zNear = 0;
  double zFar = 100;
  double zoomFactor = 1;
  void WriteBody(PrcWriter& out) const override;
};

/// A light of any kind: `code` is 731 ambient, 732 point, 733 directional or 734 spot.
struct PrcLight : PrcEntity {
  explicit PrcLight(unsigned kind = 731) : PrcEntity(kind) {}
  unsigned ambient = 0;
  unsigned diffuse = 0;
  unsigned specular = 0;
  PrcPoint location = {};               // point and spot
  PrcPoint attenuation = {1, 0, 0};     // constant, linear, quadratic
  PrcPoint direction = {0, 0, -1};      // directional and spot
  double intensity = 1;                 // directional
  double fallOffAngle = 0;              // spot
  double fallOffExponent = 0;
  void WriteBody(PrcWriter& out) const override;
};

/// Camera, lights and clipping planes of a view.
struct PrcScene : PrcEntity {
  PrcScene() : PrcEntity(741) {}
  bool active = false;
  PrcRecords lights;
  std::optional<PrcCamera> camera;
  std::optional<PrcPoint> rotationCentre;
  PrcRecords clippingPlanes;
  unsigned backgroundStyle = 0;
  unsigned defaultStyle = 0;
  std::vector<std::pair<unsigned, unsigned>> stylesOfTypes;  // type code, style
  bool absolute = false;
  void WriteBody(PrcWriter& out) const override;
};

struct PrcView : PrcStep {
  PrcView() : PrcStep(501) {}
  PrcReferences annotations;
  std::optional<PrcPlane> plane = PrcPlane();
  std::optional<PrcScene> scene;
  bool annotationView = false;
  bool defaultView = false;
  bool withoutPlane = false;
  PrcReferences linkedItems;
  PrcRecords filters;
  void WriteBody(PrcWriter& out) const override;
};
