/*
 * Ties an item of the model to its exact body and reads both kinds of such items from a file.
 * Several items may share a body, but the body knows one owning item, which SetBrepData and the
 * destructor keep up to date. Scale, box and emptiness are answered from the body, with a fallback
 * or a status when there is none.
 */
#include "prc/model/QvBrepModel.h"

#include "brep/QvBrepData.h"
#include "brep/QvFace.h"
#include "geometry/analytic/QvgPlane.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvProductTessellation.h"

QvBrepModel::QvBrepModel() = default;
QvBrepModel::~QvBrepModel() { SetBrepData(nullptr); }

// Copies the pointer without SetBrepData, so the body's owner stays the one it was.
QvBrepModel::QvBrepModel(const QvBrepModel& other)
    : QvKind(other), m_oldType(other.m_oldType), m_body(other.m_body) {
  RemoveBaseTessData();
}

enum_QvStatus QvBrepModel::Create(QvBrepData* body, unsigned int oldType, QvBrepModel*& item) {
  if (!body) return QvReported(kStatusNullPointer);
  item = new QvBrepModel;
  item->m_oldType = oldType;
  return item->SetBrepData(body);
}

QvBrepData* QvBrepModel::BrepData() const { return m_body; }

enum_QvStatus QvBrepModel::SetBrepData(const QvPtr<QvBrepData>& body) {
  // The owner is cleared only if it is this item; a copy that goes away must not take the body
  // from another.
  if (m_body && m_body->GetOwningRepItem() == this) m_body->SetOwningRepItem(nullptr);
  m_body = body;
  if (m_body) m_body->SetOwningRepItem(this);
  return kStatusOk;
}

double QvBrepModel::CurrentScale() const { return m_body ? m_body->GetCurrentScale() : 1.0; }

enum_QvStatus QvBrepModel::SetCurrentScale(double scale) {
  return m_body ? m_body->SetCurrentScale(scale) : kStatusNullPointer;
}

enum_QvStatus QvBrepModel::GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) {
  if (!m_body) return kStatusNullPointer;
  m_body->GetOrCalculateBoundingBox(box, edgesSuffice);
  // The body's box is in its own coordinates. With a scale of 1000 a corner at (1, 2, 3) moves to
  // (1000, 2000, 3000).
  if (CurrentScale() != 1.0) box.Init(box.Min() * CurrentScale(), box.Max() * CurrentScale());
  return kStatusOk;
}

enum_QvStatus QvBrepModel::PopulateProductTessellation(bool force,
                                                       QvProductTessellation& tessellation) {
  // Triangles already there are enough unless `force` asks for new ones.
  return BaseTessData() && !force ? kStatusOk : tessellation.TessellateItem(*this);
}

bool QvBrepModel::HasNoGeometry() const { return !m_body || m_body->NbConnexes() == 0; }

enum_QvStatus QvBrepModel::RootBrepModel(QvTArray<const QvBrepModel*>& models) const {
  models.ReSet();
  models.Add(this);
  return kStatusOk;
}

int QvBrepModel::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader) || !ReadBodyReference(reader)) return 0;
  bool isClosed = false;
  if (!reader->Read(isClosed)) return 0;
  m_oldType = isClosed ? kClosedBody : kOpenBody;
  return reader->EndRecord(kPrcBrepModel, QvDeserialization::kUserDataTolerated);
}

// The default constructor runs first and sets the old type, then the body gets its owner.
QvPlane::QvPlane(const QvPtr<QvBrepData>& body) : QvPlane() { SetBrepData(body); }

QvgAxis2Placement QvPlane::GetAxis2Placement() const {
  const QvFace* const face = BrepData() ? BrepData()->GetFace(0) : nullptr;
  const auto* const plane = face ? QvCast<QvgPlane>(face->Surface()) : nullptr;
  return plane ? plane->GetTransform().GetAxis2Placement() : QvgAxis2Placement();
}

int QvPlane::Deserialize2(QvDeserialization* reader) {
  // Goes past QvBrepModel's reader, which would read a closed flag here and overwrite the old
  // type.
  if (!QvRepresentationItem::Deserialize2(reader) || !ReadBodyReference(reader)) return 0;
  return reader->EndRecord(kPrcPlane, QvDeserialization::kUserDataTolerated);
}
