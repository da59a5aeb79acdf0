// Any bytes, read as the section of exact geometry.  What becomes a body is walked over, and its
// curves and surfaces are asked for a point.
#include <cstddef>
#include <cstdint>

#include "brep/QvBrepData.h"
#include "fuzz/KnownLeaks.h"
#include "fuzz/SectionMutation.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvFileStructure.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

// The input is one byte that picks the version, then the section, and the mutator changes both
// alike. LLVMFuzzerTestOneInput deserializes the section with an empty model registered, and Walk
// runs only if that model then holds a body. The status of the read is not looked at, so a body
// found after a failed read is walked as well.
static void Walk(const QvBrepData& body) {
  for (unsigned int i = 0; i < body.FaceCount(); ++i) {
    const QvgSurface* const surface = body.GetFace(i)->Surface();
    QvgVector3d point;
    if (surface) surface->EvaluatePoint(surface->GetDomain().PointAt(0.5, 0.5), point);
  }
  QvSArray<QvPtr<QvCoEdge>> coedges;
  body.GetCoEdges(coedges);
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    QvgVector3d start, end;
    if (coedge->Curve3d()) coedge->EvaluateEndsC3d(start, end);
  }
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size,
                                               std::size_t maxSize, unsigned seed) {
  Random random(seed);
  Bytes section(data, data + size);
  for (std::size_t changes = 1 + Below(3, random); changes > 0; --changes) Change(section, random);
  // Changes can lengthen the section, and data has room for maxSize bytes only, so the cut comes
  // before the copy.
  section.resize(std::min(section.size(), maxSize));
  std::copy(section.begin(), section.end(), data);
  return section.size();
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const TestSession session;
  const unsigned int versions[] = {7044, 7053, 7054, 8137};
  // A first byte of 6 gives index 2, so version 7054.
  RecordReader reader({data + 1, data + size}, versions[data[0] % 4]);
  const QvPtr<QvBrepModel> item = new QvBrepModel;
  // Has to come before the read, since the body is looked for in item afterwards.
  reader.Helper().AddNeedBodyPtrOnContext(1, 1, item);
  const QvPtr<QvFileStructure> structure = new QvFileStructure;
  QvPRCBase& section = structure->FileStructureGeometry();
  reader->ReadTyped(kPrcFileStructureGeometry, [&] { return section.Deserialize2(reader); });
  if (item->BrepData()) Walk(*item->BrepData());
  return 0;
}
