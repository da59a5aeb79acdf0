/*
 * Reads the bodies of one context in the order of their numbers and keeps what later records need
 * to name shared parts. Deserialize2 is the way in: ReadBodies fills the list of bodies, the
 * tables of items, surfaces and curves grow through the Add methods, and ForgetNumbers empties
 * them when the reading ends. Graphics of faces come by a separate call and wait until
 * TreatGraphics finds bodies to give them to. Numbers start at 1 in the tables and 0 names
 * nothing, so a lookup subtracts one.
 */
#include "prc/geometry/QvContextSerialData.h"

#include <algorithm>

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/geometry/QvTopologyRecords.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPRCAllBase.h"
#include "prc/reading/QvDeserialization.h"

QvContextSerialData::QvContextSerialData() = default;
QvContextSerialData::~QvContextSerialData() = default;

QvTopoContext* QvContextSerialData::TopoContext() const { return m_context; }

QvBody* QvContextSerialData::GetBodyPtr(unsigned int number) const {
  return number > 0 && number <= m_bodies.size() ? m_bodies[number - 1].Value() : nullptr;
}

QvBody* QvContextSerialData::CreateBodyPtrFromStep(const QvPRCAllBase* item, unsigned int number) {
  // A body that already has the number is answered before the item is looked at, so the item's
  // kind matters only for a new one.
  if (QvBody* const known = GetBodyPtr(number)) return known;
  if (!item || number == 0) return nullptr;
  QvPtr<QvBody> body;
  if (item->IsKindOf(kTypeCurve)) body = new QvSingleWireBody;
  if (item->IsKindOf(kTypeBrepModel) || item->IsKindOf(kTypeReferenceOnTopoItem)) {
    body = new QvBrepData;
  }
  if (!body) return nullptr;
  if (!m_context) m_context = new QvTopoContext;
  body->SetTopoContext(m_context);
  // Asking for number 5 in an empty list makes five places, of which 1 to 4 stay null until
  // somebody asks for them.
  if (number > m_bodies.size()) m_bodies.resize(number);
  m_bodies[number - 1] = body;
  return body;
}

unsigned int QvContextSerialData::GetBodyId(const QvBody* body) const {
  const auto found = std::find(m_bodies.begin(), m_bodies.end(), body);
  return found == m_bodies.end() ? 0 : static_cast<unsigned int>(found - m_bodies.begin() + 1);
}

int QvContextSerialData::Deserialize2(QvDeserialization* reader) {
  const int isRead = reader->ReadTyped(kPrcTopoContext, [&] { return ReadBodies(reader); });
  // The numbers go after a failure too. TreatGraphics can do without them, since it takes the
  // faces from the context.
  ForgetNumbers();
  if (isRead) TreatGraphics();
  else m_bodies.clear();
  return isRead;
}

// A writer marks bodies that it took from the compact encoding by an attribute, which nobody is to
// see.
static void stTakeCompactMark(QvBody& body) {
  QvArrayOfModellerAttributes* const attributes = body.GetModellerAttributes();
  if (!attributes) return;
  QvSArray<QvModellerAttribute>& list = attributes->ModellerAttributes();
  // Going from the back keeps the places still to be visited where they are when RemoveAt closes a
  // gap. With an empty list the test fails before i is used as an index.
  for (unsigned int i = list.GetSize(); i-- > 0;) {
    if (list[i].GetAttributeTitle() != L"__PRC_RESERVED_ATTRIBUTE_PRCCompressionError") continue;
    list.RemoveAt(i);
    body.SetCompact(true);
  }
}

int QvContextSerialData::ReadBodies(QvDeserialization* reader) {
  m_context = new QvTopoContext;
  if (!QvReadTopoContext(*reader, *m_context)) return 0;
  // Whether analytic elements come is not known until the bodies are read, so they are allowed
  // first and the flag is set to what was found at the end.
  m_context->SetCanHaveAnalyticElement(true);
  bool hasAnalyticElements = false;
  const auto readBody = [&] {
    QvPtr<QvBody> body;
    if (!QvReadBodyOfContext(*reader, body)) return 0;
    m_bodies.push_back(body);
    // A null body has its place in the list already, so the bodies after it keep their numbers.
    if (!body) return 1;
    stTakeCompactMark(*body);
    if (!hasAnalyticElements) {
      const auto* const brep = QvCast<QvBrepData>(body.Value());
      hasAnalyticElements = brep && brep->HasAnalyticElements();
    }
    return reader->MustBreak() ? 0 : 1;
  };
  if (!reader->ReadList(readBody)) return 0;
  m_context->SetCanHaveAnalyticElement(hasAnalyticElements);
  return 1;
}

int QvContextSerialData::DeserializeGraphics(QvDeserialization* reader) {
  return reader->ReadList([&] {
    unsigned int kind = 0;
    if (!reader->Read(kind)) return 0;
    // Lists of other kinds are still read to their end, or the reader would stand in the wrong
    // place for the next one.
    const bool isKept = kind == kPrcFace;
    if (isKept) m_faceGraphics.clear();
    reader->SetCurrentGraphics(QvGraphics());
    unsigned int count = 0;
    const auto readOne = [&] {
      bool hasGraphics = false;
      if (!reader->Read(hasGraphics)) return 0;
      QvGraphics graphics;
      if (hasGraphics && !reader->get_graphics(graphics)) return 0;
      if (hasGraphics && isKept) m_faceGraphics.emplace_back(count, graphics);
      // Faces without graphics count too. For the flags no, yes, no, yes the kept numbers are 1
      // and 3 and the count is 4.
      ++count;
      return 1;
    };
    if (!reader->ReadList(readOne)) return 0;
    if (isKept) m_faceCount = count;
    return 1;
  });
}

void QvContextSerialData::TreatGraphics() {
  // Keeping the graphics when there are no bodies yet lets a later call find both.
  if (m_faceGraphics.empty() || m_bodies.empty()) return;
  QvSArray<QvPtr<QvFace>> faces;
  m_context->GetNonOrDuplicateFaces(faces, /*withDuplicates=*/true);
  if (faces.GetSize() == m_faceCount) {
    for (const auto& [number, graphics] : m_faceGraphics) {
      QvFace& face = *faces[number];
      if (!face.Source()) face.SetSource(new QvSource);
      face.Source()->Graphics() = graphics;
    }
  }
  m_faceGraphics = {};
}

// Item 0 stands for "the next number".
template <class T>
static unsigned int stAdd(std::vector<QvPtr<T>>& list, T* item, unsigned int number) {
  if (number == 0) {
    list.emplace_back(item);
    return static_cast<unsigned int>(list.size());
  }
  if (number <= list.size()) list[number - 1] = item;
  return number;
}

template <class T>
static T* stGet(const std::vector<QvPtr<T>>& list, unsigned int number) {
  return number > 0 && number <= list.size() ? list[number - 1].Value() : nullptr;
}

unsigned int QvContextSerialData::AddPtrToIdReferenceTopology(QvTopoItem* item,
                                                              unsigned int number) {
  return stAdd(m_items, item, number);
}
unsigned int QvContextSerialData::AddPtrToIdReferenceSurface(QvgSurface* surface,
                                                             unsigned int number) {
  return stAdd(m_surfaces, surface, number);
}
unsigned int QvContextSerialData::AddPtrToIdReferenceCurve(QvgCurve* curve, unsigned int number) {
  return stAdd(m_curves, curve, number);
}
QvTopoItem* QvContextSerialData::GetPtrFromIdReferenceTopology(unsigned int number) const {
  return stGet(m_items, number);
}
QvgSurface* QvContextSerialData::GetPtrFromIdReferenceSurface(unsigned int number) const {
  return stGet(m_surfaces, number);
}
QvgCurve* QvContextSerialData::GetPtrFromIdReferenceCurve(unsigned int number) const {
  return stGet(m_curves, number);
}

unsigned long long QvContextSerialData::BytesOfTopology(unsigned int number) const {
  return number > 0 && number <= m_bytesOfItems.size() ? m_bytesOfItems[number - 1] : 0;
}

void QvContextSerialData::SetBytesOfTopology(unsigned int number, unsigned long long bytes) {
  // BytesOfTopology answers 0 for places past the end anyway, so the list need not grow for it.
  if (bytes == 0) return;
  if (number > m_bytesOfItems.size()) m_bytesOfItems.resize(number);
  m_bytesOfItems[number - 1] = bytes;
}

QvContextSerialData::ShapeSize QvContextSerialData::SizeOf(const QvgGeometry* shape) const {
  const auto found = m_sizes.find(shape);
  return found == m_sizes.end() ? ShapeSize() : found->second;
}

void QvContextSerialData::SetSizeOf(const QvgGeometry* shape, const ShapeSize& size) {
  // The place of a shape that is gone may be taken by a new one.
  if (size.pieces > 1 || size.evaluated > 1) m_sizes[shape] = size;
  else m_sizes.erase(shape);
}

void QvContextSerialData::ForgetNumbers() {
  m_items = {};
  m_bytesOfItems = {};
  m_surfaces = {};
  m_curves = {};
  // The keys are bare addresses, which mean nothing once their shapes are gone.
  m_sizes = {};
}
