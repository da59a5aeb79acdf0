/*
 * Creates both kinds of wire body through CreateIn, and replaces single pieces in a wire body's
 * list.
 */
#include "brep/QvWireBody.h"

enum_QvStatus QvSingleWireBody::Create(QvTopoContext* context, unsigned char behaviour,
                                       QvSingleWireBody*& out) {
  return CreateIn(context, behaviour, out);
}

enum_QvStatus QvWireBody::Create(QvTopoContext* context, unsigned char behaviour,
                                 QvWireBody*& out) {
  return CreateIn(context, behaviour, out);
}

enum_QvStatus QvWireBody::SetWireEdgeAt(unsigned int index, const QvPtr<QvWireEdge>& wireEdge) {
  // The list never grows here: with two pieces, index 2 is refused.
  if (index >= m_wireEdges.GetSize()) return QvReported(kStatusSevere);
  m_wireEdges[index] = wireEdge;
  return kStatusOk;
}
