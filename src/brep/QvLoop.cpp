#include "brep/QvLoop.h"

#include <cmath>

#include "brep/QvFace.h"
#include "brep/QvFindOwner.h"
#include "geometry/shape/QvgSurface.h"

QvLoop::QvLoop(QvSense orientation) : m_sense(orientation) {}

QvLoop::~QvLoop() {
  for (const QvPtr<QvCoEdge>& coEdge : m_coEdges) {
    if (coEdge->m_loop == this) coEdge->m_loop = nullptr;
  }
}

const QvgSurface* QvLoop::Surface() const { return m_surface; }
void QvLoop::SetSurface(const QvgSurface* surface) { m_surface = surface; }
void QvLoop::SetOwningFace(const QvFace* face) { m_surface = face->Surface(); }

// ---- The list of coedges -----------------------------------------------------------------------

// Each coedge remembers its loop and its place there, so that a walk round the loop needs no
// searches.  One that a damaged file lists twice remembers the last place, in the last loop.
void QvLoop::Place(unsigned int first) {
  for (unsigned int i = first; i < m_coEdges.GetSize(); ++i) {
    if (m_coEdges[i]->m_loop == this) m_coEdges[i]->m_placeInLoop = i;
  }
}

enum_QvStatus QvLoop::AddCoEdge(const QvPtr<QvCoEdge>& coEdge) {
  return InsertCoEdgeAt(m_coEdges.GetSize(), coEdge);
}

enum_QvStatus QvLoop::InsertCoEdgeAt(unsigned int index, const QvPtr<QvCoEdge>& coEdge) {
  if (!coEdge) return QvReported(kStatusNullPointer);
  if (index > m_coEdges.GetSize()) return QvReported(kStatusSevere);
  m_coEdges.InsertAt(index, coEdge);
  coEdge->m_loop = this;
  Place(index);
  return kStatusOk;
}

enum_QvStatus QvLoop::SetCoEdgeAt(unsigned int index, const QvPtr<QvCoEdge>& coEdge) {
  if (!coEdge) return QvReported(kStatusNullPointer);
  if (index >= m_coEdges.GetSize()) return QvReported(kStatusSevere);
  const QvPtr<QvCoEdge> replaced = m_coEdges[index];
  m_coEdges[index] = coEdge;
  if (replaced->m_loop == this) replaced->m_loop = nullptr;
  coEdge->m_loop = this;
  coEdge->m_placeInLoop = index;
  return kStatusOk;
}

enum_QvStatus QvLoop::RemoveCoEdgeAt(unsigned int index) {
  if (index >= m_coEdges.GetSize()) return QvReported(kStatusSevere);
  if (m_coEdges[index]->m_loop == this) m_coEdges[index]->m_loop = nullptr;
  m_coEdges.RemoveAt(index);
  m_coEdges.FreeExtra();  // the freed slot would keep the last coedge alive
  Place(index);
  return kStatusOk;
}

bool QvLoop::GetCoEdgeIndex(const QvCoEdge* coEdge, unsigned int& index) const {
  if (!coEdge) return false;
  unsigned int place = coEdge->m_placeInLoop;
  if (place >= m_coEdges.GetSize() || m_coEdges[place] != coEdge) {
    // It is in another loop, and perhaps in this one too.
    place = 0;
    while (place < m_coEdges.GetSize() && m_coEdges[place] != coEdge) ++place;
    if (place == m_coEdges.GetSize()) return false;
  }
  index = place;
  return true;
}

bool QvLoop::HasAllUVCurve() const {
  for (const QvPtr<QvCoEdge>& coEdge : m_coEdges) {
    if (!coEdge->CurveUV()) return false;
  }
  return true;
}

bool QvLoop::IsSingleVertexLoop() const {
  if (m_coEdges.GetSize() != 1) return false;
  const QvCoEdge& only = *m_coEdges[0];
  return !only.CurveUV() && !only.Curve3d() && (only.Start() == only.End() || only.IsPoint());
}

enum_QvStatus QvLoop::FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                        QvTopoItem*& owner, QvTArray<unsigned int>* path) const {
  const auto* coEdge = QvCast<QvCoEdge>(&item);
  const bool isMine = &item == this || (coEdge && coEdge->GetOwningLoop() == this);
  return QvFindOwner(*this, m_coEdges, kTypeCoEdge, kind, isMine, owner, path,
                     [&](const QvCoEdge& coEdge, unsigned int childKind, QvTopoItem*& found) {
                       return coEdge.FindOwningElement(childKind, item, found);
                     });
}

// ---- Closed or open in the parameter plane -----------------------------------------------------

// One direction of the junction from the end of a coedge to the start of the next one.  `shift`
// says by how many periods the chain has moved beyond the first one so far.  Whether the two ends
// meet; `end` and `start` come back as they were compared.
static bool stMeet(double& end, double& start, double width, bool isPeriodic, bool isClosing,
                   double& shift) {
  if (isPeriodic) {
    end -= shift;
    if (!isClosing) {
      // The multiple of the period that is nearest to the jump.
      double jump = start - end;
      if (std::fabs(jump) < width / 2) {
        jump = 0.0;
      } else {
        jump = std::floor(jump / width) * width;
        const double rest = end - (start - jump);
        if (rest > width / 2) {
          jump -= width;
        } else if (rest < -width / 2) {
          jump += width;
        }
      }
      shift = jump;
      start -= shift;
    }
  }
  return !(std::fabs(end - start) > width / 10);
}

enum_QvStatus QvLoop::IsClosedInUV(bool& closed, const double* periodU, const double* periodV,
                                   bool* openInU, QvgVector2d* gapStart,
                                   QvgVector2d* gapEnd) const {
  const unsigned int count = m_coEdges.GetSize();
  if (count == 0) return kStatusSevere;
  if (!m_surface && !(periodU && periodV)) return QvReported(kStatusNullPointer);
  QvgVector2d width = m_surface ? m_surface->GetDomain().Diagonal() : QvgVector2d();
  if (periodU) width.x = *periodU;
  if (periodV) width.y = *periodV;
  const bool isPeriodic[2] = {periodU != nullptr, periodV != nullptr};

  QvgVector2d shift, end, start;
  for (unsigned int i = 0; i < count; ++i) {
    const bool isClosing = i + 1 == count;
    QV_RETURN_IF_FAILED(m_coEdges[i]->EvaluateEndUV(end));
    QV_RETURN_IF_FAILED(m_coEdges[isClosing ? 0 : i + 1]->EvaluateStartUV(start));
    for (int axis = 0; axis < 2; ++axis) {
      if (!isClosing && std::fabs(end[axis] - start[axis]) < width[axis] / 2) continue;
      if (stMeet(end[axis], start[axis], width[axis], isPeriodic[axis], isClosing, shift[axis])) {
        continue;
      }
      closed = false;
      if (openInU) *openInU = axis == 0;
      if (gapStart) *gapStart = end;
      if (gapEnd) *gapEnd = start;
      return kStatusOk;
    }
  }

  QV_RETURN_IF_FAILED(m_coEdges[0]->EvaluateStartUV(start));
  closed = true;
  if (openInU) *openInU = false;
  if (gapStart) *gapStart = start;
  if (gapEnd) QV_RETURN_IF_FAILED(m_coEdges[count - 1]->EvaluateEndUV(*gapEnd));
  return kStatusOk;
}
