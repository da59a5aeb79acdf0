/*
 * Moves a body between contexts, which several bodies may share, and lets it change the scale or
 * tolerance there only while it is alone.
 */
#include "brep/QvBody.h"

QvBody::~QvBody() {
  if (m_context) m_context->RemoveBody(this);
}

void QvBody::SetTopoContext(const QvPtr<QvTopoContext>& context) {
  if (context == m_context) return;
  const QvPtr<QvTopoContext> joined = context;  // the argument may go with the old context
  if (m_context) m_context->RemoveBody(this);
  m_context = joined;
  if (m_context) m_context->AddBody(this);
}

enum_QvStatus QvBody::InitialiseTopoContext(QvTopoContext* context, unsigned char behaviour) {
  if (context && context->Behaviour() != behaviour) return QvReported(kStatusSevere);
  // A null context has passed the check above and gets a new one here.
  SetTopoContext(context ? context : new QvTopoContext(behaviour));
  return kStatusOk;
}

// Needs a context: both setters return before this call when there is none.
bool QvBody::IsAloneInContext() const { return m_context->GetCountedObjectsWT().GetSize() == 1; }

enum_QvStatus QvBody::SetCurrentScale(double scale) {
  if (!m_context || m_context->GetCurrentScale() == scale) return kStatusOk;
  if (!IsAloneInContext()) return QvReported(kStatusSevere);
  m_context->SetCurrentScale(scale);
  return kStatusOk;
}

enum_QvStatus QvBody::SetTolerance(double tolerance) {
  if (!m_context || m_context->GetTolerance() == tolerance) return kStatusOk;
  if (!IsAloneInContext()) return QvReported(kStatusSevere);
  m_context->SetTolerance(tolerance);
  return kStatusOk;
}
