/*
 * Reads one stored surface and keeps it only when it is a plane. DeserializeSurface2 reads the
 * type code and hands a plane to Deserialize2, which takes the fields in the order of the file. Of
 * these the placement alone is kept; the others are read so that the reader ends behind the
 * record.
 */
#include "prc/geometry/QvStoredPlane.h"

#include "geometry/core/QvgDomain.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPRCBaseName.h"
#include "prc/reading/QvDeserialization.h"

// The stored codes of surfaces.
constexpr unsigned int kFirstSurface = 77;
constexpr unsigned int kLastSurface = 93;
constexpr unsigned int kUnusedSurface = 85;
constexpr unsigned int kPlaneSurface = 86;
constexpr unsigned int kSurfaceBase = 76;

int QvStoredPlane::DeserializeSurface2(QvDeserialization* reader, QvPtr<QvStoredPlane>& plane) {
  plane = nullptr;
  unsigned int type = 0;
  if (!reader->Read(type)) return 0;
  if (type == 0) return 1;
  if (type != kPlaneSurface) {
    const bool isKnown = type >= kFirstSurface && type <= kLastSurface && type != kUnusedSurface;
    // Code 77 is a known kind other than a plane, so it fails. Code 94, or the unused 85, goes to
    // the schema check, and if that succeeds the result is 1 with a null plane.
    return !isKnown && reader->CheckSchemaForNewData(type) ? 1 : reader->Fail();
  }
  const QvPtr<QvStoredPlane> read = new QvStoredPlane;
  if (!read->Deserialize2(reader)) return 0;
  // Set after the whole record was read, so a failure halfway leaves the caller's pointer null.
  plane = read;
  return 1;
}

// Attributes, a name and an identifier, which nobody asks a plane for.
static int stSkipBaseData(QvDeserialization* reader) {
  bool hasBaseData = false;
  if (!reader->Read(hasBaseData)) return 0;
  if (!hasBaseData) return 1;
  QvPtr<QvArrayOfModellerAttributes> attributes;
  QvPRCBaseName name;
  unsigned int identifier = 0;
  if (!QvArrayOfModellerAttributes::DeserializeBlock(reader, attributes)) return 0;
  if (!reader->get_name(name)) return 0;
  return reader->Read(identifier);
}

int QvStoredPlane::Deserialize2(QvDeserialization* reader) {
  if (!stSkipBaseData(reader)) return 0;
  unsigned int extension = 0;
  if (!reader->Read(extension)) return 0;
  if (!reader->CheckSchemaForNewData(kSurfaceBase)) return 0;
  if (!m_transform.Deserialize2(reader, /*is3d=*/true)) return 0;
  QvgDomain domain;
  if (!domain.Deserialize(reader)) return 0;
  for (int i = 0; i < 4; ++i) {
    double parameterisation = 0.0;
    if (!reader->Read(parameterisation)) return 0;
  }
  return reader->CheckSchemaForNewData(kPlaneSurface);
}
