/*
 * Copies, joins, changes and reads leaders, which form chains through m_next. A leader holds its
 * follower, but not its linked item: it only enters itself there as a cyclic father, and ForgetSon
 * clears the pointer. SetNext refuses to close a ring, and the loops that follow a chain to its
 * end rely on that.
 */
#include "markup/QvMarkupLeader.h"

#include "markup/QvMarkupLinkedItem.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tessellation/data/QvMarkupTessData.h"

QvMarkupLeader::QvMarkupLeader() = default;

QvMarkupLeader::QvMarkupLeader(QvMarkupLinkedItem* item) {
  SetLinkedItem(item);
  m_line.anchorPoint = kAnchorTopLeft;
}

// In a loop, like whatever follows a chain here: it can be longer than the stack is deep.
QvMarkupLeader::QvMarkupLeader(const QvMarkupLeader& other) : QvKind(other) {
  QvMarkupLeader* copy = this;
  for (const QvMarkupLeader* source = &other; source; source = source->m_next) {
    if (source != &other) {
      // The first leader is this object, whose base is copied above; each later one is made here
      // and gets its QvStep part by assignment. SetNext must come before `next` goes out of scope,
      // because from then on the chain holds the new leader.
      const QvPtr<QvMarkupLeader> next = new QvMarkupLeader;
      next->QvStep::operator=(*source);
      copy->SetNext(next);
      copy = next;
    }
    // The copy shares the linked item and the drawing with its source, but has its own positions.
    copy->SetLinkedItem(source->m_linkedItem);
    copy->m_line = source->m_line;
    for (const QvPtr<QvMarkupPosition>& position : source->m_path) {
      copy->m_path.Add(position->Clone());
    }
    copy->m_tessellation = source->m_tessellation;
  }
}

// Takes the followers off one by one, so that their destructors don't call each other down the
// chain. It stops at a follower that somebody else holds too, which keeps the rest of the chain.
QvMarkupLeader::~QvMarkupLeader() {
  LeaveSons();
  while (m_next && !m_next->IsShared()) m_next = std::move(m_next->m_next);
}

void QvMarkupLeader::SetLinkedItem(QvMarkupLinkedItem* item) {
  // The old item is told before the pointer changes, so each entry as a father is taken back once.
  if (m_linkedItem) m_linkedItem->RemoveCyclicReferenceFather(this);
  m_linkedItem = item;
  if (m_linkedItem) m_linkedItem->AddCyclicReferenceFather(this);
}

void QvMarkupLeader::ForgetSon(const QvPRCAllBase* son) {
  if (son == m_linkedItem) m_linkedItem = nullptr;
}

void QvMarkupLeader::AddInterruption(double start, double end) {
  // Gaps lie flat in one list, start and end in turn: (2, 3) and (5, 6) give 2, 3, 5, 6. An empty
  // gap adds nothing.
  if (start == end) return;
  m_line.gaps.Add(start);
  m_line.gaps.Add(end);
}

void QvMarkupLeader::SetAnchorPoint(EAnchorPointType pointType, int frame) {
  m_line.anchorPoint = pointType;
  m_line.anchorFrame = frame;
}

enum_QvStatus QvMarkupLeader::AddPathLeaderPosition(const QvPtr<QvMarkupPosition>& position) {
  if (!position) return kStatusSevere;
  // A position is listed once, but a reference sets the linked item on each call, so the last one
  // added decides.
  m_path.AddUnique(position);
  if (const auto* reference = QvCast<QvMarkupPositionReference>(position.Value())) {
    SetLinkedItem(reference->Reference());
  }
  return kStatusOk;
}

void QvMarkupLeader::ApplyMoveToStubPoints(const QvgVector3d& move) {
  // The stub lies between the first two positions of the path, so only these move, and only if the
  // leader is marked as having one. A position in the plane takes x and y of the move; a reference
  // stays as it is.
  if (m_path.GetSize() < 2 || FindAdditionalDataIndex(kStubIdentifier) < 0) return;
  for (int i = 0; i < 2; ++i) {
    if (auto* inSpace = QvCast<QvMarkupPosition3d>(m_path[i].Value())) {
      inSpace->Position() += move;
    } else if (auto* inPlane = QvCast<QvMarkupPosition2d>(m_path[i].Value())) {
      inPlane->Position() += {move.x, move.y};
    }
  }
}

// Refuses a `next` from which this leader can be reached, and changes nothing then. If b follows
// a, b.SetNext(a) walks from a to b and fails. Null ends the chain here.
enum_QvStatus QvMarkupLeader::SetNext(const QvPtr<QvMarkupLeader>& next) {
  // A leader that follows no other can't be reached, unless it is `next` itself.
  for (const QvMarkupLeader* leader = next; leader; leader = m_isNext ? leader->m_next : nullptr) {
    if (leader == this) return kStatusSevere;
  }
  if (next) next->m_isNext = true;
  m_next = next;
  return kStatusOk;
}

int QvMarkupLeader::Deserialize2(QvDeserialization* reader) {
  if (!QvStep::Deserialize2(reader)) return 0;
  reader->Helper()->AddEntityByIdentifier(this);
  // A flag precedes each of the two references and says whether it is there.
  bool has = false;
  if (!reader->Read(has)) return 0;
  if (has) {
    QvPtr<QvMarkupLinkedItem> item;
    if (!QvUniqueIdForPdf::DeserializeUniqueId2(reader, item)) return 0;
    SetLinkedItem(item);
  }
  if (!reader->Read(has)) return 0;
  if (has) {
    QvPtr<QvMarkupLeader> next;
    if (!QvUniqueIdForPdf::DeserializeUniqueId2(reader, next)) return 0;
    SetNext(next);  // a leader that names itself stays the last one
  }
  unsigned int tessellation = 0;
  if (!reader->Read(tessellation)) return 0;
  reader->Helper()->AddNeedTessPtr(tessellation, this);
  return reader->EndRecord(kPrcMarkupLeader, QvDeserialization::kUserDataTolerated);
}
