/*
 * Writes notes, the links and leaders that tie them to entities, and views with their planes,
 * cameras and lights, field by field in a fixed order. The bodies begin with the shared head from
 * WriteStep or WriteBase, except the plane, which writes a short one of its own. A call of NewData
 * closes the fields of a type code and is where extra data for that code goes; where there is user
 * data, it comes last. The stored bits carry no field names, so moving a line or a version test
 * changes the meaning of everything after it.
 */
#include "tests/support/PrcMarkup.h"

namespace {

void WriteOptional(PrcWriter& out, const std::optional<PrcReference>& reference) {
  out.Bit(reference.has_value());
  if (reference) reference->Write(out);
}

// The tessellation itself is stored in a later section; only its number stands here, and 0 means
// none.
void WriteTessellationNumber(PrcWriter& out, const std::shared_ptr<PrcRecord>& tessellation) {
  out.UInt(tessellation ? out.NumberOf(tessellation) : 0);
}

}  // namespace

// Stops before the user data, so that PrcLinkedItem can put its own fields in between.
void PrcEntityReference::WriteContent(PrcWriter& out) const {
  WriteStep(out);
  out.UInt(coordinateSystem);
  WriteOptional(out, target);
  out.NewData(203);
}

void PrcEntityReference::WriteBody(PrcWriter& out) const {
  WriteContent(out);
  out.UserData(userData);
}

// The part taken over from the entity reference keeps its own mark, 203, so new data for that code
// lands in the middle of this record, before the occurrence.
void PrcLinkedItem::WriteBody(PrcWriter& out) const {
  WriteContent(out);
  WriteOptional(out, occurrence);
  for (const bool flag : {showsMarkup, deletesMarkup, showsLeader, deletesLeader}) out.Bit(flag);
  out.NewData(204);
  out.UserData(userData);
}

void PrcLeader::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  WriteOptional(out, linkedItem);
  WriteOptional(out, next);
  WriteTessellationNumber(out, tessellation);
  out.NewData(503);
  out.UserData(userData);
}

void PrcMarkup::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  out.UInt(type);
  out.UInt(subType);
  PrcWriteReferences(out, linkedItems);
  PrcWriteReferences(out, leaders);
  WriteTessellationNumber(out, tessellation);
  out.NewData(502);
  out.UserData(userData);
}

void PrcAnnotationItem::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  markup.Write(out);
  out.NewData(504);
  out.UserData(userData);
}

void PrcAnnotationSet::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  entities.Write(out);
  out.NewData(505);
  out.UserData(userData);
}

void PrcReferenceFrame::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  PrcWriteReferences(out, linkedItems);
  out.NewData(506);
  out.UserData(userData);
}

void PrcMarkups::Write(PrcWriter& out) const {
  linkedItems.Write(out);
  leaders.Write(out);
  markups.Write(out);
  annotations.Write(out);
}

void PrcFilter::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.Bit(active);
  out.Bit(layersIncluded);
  out.UInts(layers);
  out.Bit(entitiesIncluded);
  entities.Write(out);
  out.NewData(320);
  out.UserData(userData);
}

void PrcPlane::WriteBody(PrcWriter& out) const {
  out.Bit(false);  // no attributes, name or identifier
  out.UInt(0);     // how it goes on beyond its domain
  out.NewData(76);
  placement.WriteMovement(out);
  for (const double value : domain) out.Double(value);
  for (const double value : coefficients) out.Double(value);
  out.NewData(86);
}

void PrcCamera::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.Bit(orthographic);
  out.Point(location);
  out.Point(lookAt);
  out.Point(up);
  for (const double value : {xFov, yFov, aspectRatio, zNear, zFar, zoomFactor}) out.Double(value);
  out.NewData(742);
}

void PrcLight::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  for (const unsigned color : {ambient, diffuse, specular}) out.UInt(color);
  out.NewData(731);
  // The blocks add up by kind: a spot light, 734, writes colours, location and attenuation, mark
  // 732, then direction and fall-off, mark 734. An ambient light, 731, ends after the colours.
  if (code == 732 || code == 734) {
    out.Point(location);
    out.Point(attenuation);
    out.NewData(732);
  }
  if (code == 733) {
    out.Point(direction);
    if (out.Version() > 8029) out.Double(intensity);
    out.NewData(733);
  }
  if (code == 734) {
    out.Point(direction);
    out.Double(fallOffAngle);
    out.Double(fallOffExponent);
    out.NewData(734);
  }
}

void PrcScene::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.Bit(active);
  lights.Write(out);
  out.Bit(camera.has_value());
  if (camera) camera->Write(out);
  out.Bit(rotationCentre.has_value());
  if (rotationCentre) out.Point(*rotationCentre);
  clippingPlanes.Write(out);
  out.UInt(backgroundStyle);
  out.UInt(defaultStyle);
  out.UInt(stylesOfTypes.size());
  for (const auto& [type, style] : stylesOfTypes) {
    out.UInt(type);
    out.UInt(style);
  }
  if (out.Version() > 8136) out.Bit(absolute);
  out.NewData(741);
}

void PrcView::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  PrcWriteReferences(out, annotations);
  // The plane has no presence bit, unlike the scene: a lone 0 takes the place of the whole record.
  if (plane) {
    plane->Write(out);
  } else {
    out.UInt(0);
  }
  // Fields came in with versions, and older files must lack even their presence bits. Version
  // 8000, for example, gets the scene and annotationView but none of the four fields below.
  if (out.Version() > 7045) {
    out.Bit(scene.has_value());
    if (scene) scene->Write(out);
  }
  if (out.Version() > 7308) out.Bit(annotationView);
  if (out.Version() > 8015) {
    out.Bit(defaultView);
    out.Bit(withoutPlane);
    PrcWriteReferences(out, linkedItems);
    filters.Write(out);
  }
  out.NewData(501);
  out.UserData(userData);
}
