#include "brep/QvShell.h"

#include <algorithm>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "brep/QvCheckConsistency.h"
#include "brep/QvFindOwner.h"
#include "brep/QvTopoWalk.h"
#include "geometry/shape/QvgSurface.h"

void QvShell::AddFace(const QvPtr<QvFace>& face, QvSense orientation) {
  m_senses.Add(orientation);
  m_faces.Add(face);
}

enum_QvStatus QvShell::SetFaceAt(unsigned int index, const QvPtr<QvFace>& face,
                                 QvSense orientation) {
  if (index >= m_faces.GetSize()) return QvReported(kStatusSevere);
  m_faces[index] = face;
  m_senses[index] = orientation;
  return kStatusOk;
}

enum_QvStatus QvShell::RemoveFaceAt(unsigned int index) {
  if (index >= m_faces.GetSize()) return QvReported(kStatusSevere);
  m_faces.RemoveAt(index);
  m_faces.FreeExtra();  // the freed slot would keep the last face alive
  m_senses.RemoveAt(index);
  return kStatusOk;
}

unsigned int BuildCoEdgeFaceMap(const QvShell& shell, QvMapPtrToPtr& faceOfCoEdge) {
  ForEachCoEdge(shell, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace& place) {
    faceOfCoEdge.SetAt(coEdge, reinterpret_cast<void*>(std::uintptr_t(place.face)));
  });
  return shell.Faces().GetSize();
}

// ---- Closed or open ----------------------------------------------------------------------------

void QvShell::CheckIfClosed() {
  // For each ring of neighbours, the one coedge that stands in this shell, or the map itself for
  // several of them.
  QvMapPtrToPtr inShell;
  ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
    if (!coEdge->RingId()) return;
    void*& met = inShell[coEdge->RingId()];
    met = met && met != coEdge.Value() ? static_cast<void*>(&inShell) : coEdge.Value();
  });

  m_closed = true;
  ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
    if (!m_closed) return;
    if (coEdge->RingId() && inShell.GetValueAt(coEdge->RingId()) == &inShell) return;
    m_closed = coEdge->IsPoint();
  });
}

bool QvShell::IsManifold(QvSArray<QvTopoItem*>* items) const {
  QvCoEdgeCount count;
  ForEachCoEdge(*this,
                [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) { count.Add(*coEdge); });
  if (items && count.HasMoreThanTwo()) {
    QvMapPtrToPtr listed;
    ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
      if (count.IsOneOfMoreThanTwo(*coEdge) && !listed.GetValueAt(coEdge)) {
        listed.SetAt(coEdge, coEdge);
        items->Add(coEdge);
      }
    });
  }
  return !count.HasMoreThanTwo();
}

enum_QvStatus QvShell::CollectIncidentCoEdge(const QvVertex* vertex,
                                             QvTArray<QvCoEdge*>& out) const {
  if (!vertex) return kStatusInvalidInput;
  out.ReSet();
  ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
    if (coEdge->Start() == vertex || coEdge->End() == vertex) out.Add(coEdge);
  });
  return kStatusOk;
}

enum_QvStatus QvShell::FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                         QvTopoItem*& owner, QvTArray<unsigned int>* path) const {
  return QvFindOwner(*this, m_faces, kTypeFace, kind, &item == this, owner, path,
                     [&](const QvFace& face, unsigned int childKind, QvTopoItem*& found) {
                       return face.FindOwningElement(childKind, item, found, path);
                     });
}

// ---- Senses ------------------------------------------------------------------------------------

// The face of a neighbour of face `here`; -1 for none in the shell.
static int stFaceBeyond(const QvMapPtrToPtr& faceOfCoEdge, const QvCoEdge* other, int here) {
  void* face = nullptr;
  if (!other || !other->GetOwningLoop() || !faceOfCoEdge.Lookup(other, face)) return -1;
  const int beyond = static_cast<int>(reinterpret_cast<std::intptr_t>(face));
  return beyond == here ? -1 : beyond;
}

// Whether the senses fit everywhere: a strip that is twisted once and closed has no outer side.
// Coedges are repaired on the way.
static bool stDoSensesFit(const QvShell& shell, const QvTopoContext& context,
                          const QvMapPtrToPtr& faceOfCoEdge) {
  unsigned char flags = kRepair | kCheckDirection | (shell.IsClosed() ? kEachNeedsNeighbour : 0);
  int merged = 0;
  for (unsigned int here = 0; here < shell.Faces().GetSize(); ++here) {
    for (const QvPtr<QvLoop>& loop : shell.Faces()[here]->Loops()) {
      for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
        if (stFaceBeyond(faceOfCoEdge, coEdge->GetNeigh(), here) < 0) continue;
        const bool isOpen = coEdge->Start() != coEdge->End();
        const enum_QvStatus status =
            coEdge->CheckConsistency(context, &shell, &faceOfCoEdge, flags);
        if (QvFailed(status) && status != kStatusWrongTolerances) return false;
        // Each merge looks through the whole shell.  A body that needs many is not worth the time.
        constexpr int kMostMerges = 1000;
        if (isOpen && coEdge->Start() == coEdge->End() && ++merged == kMostMerges) {
          flags &= ~kRepair;
        }
      }
    }
  }
  return true;
}

enum_QvStatus QvShell::CalculateFacesOrientations(
    const QvTopoContext& context, std::vector<std::vector<unsigned int>>* guessed) {
  QvMapPtrToPtr faceOfCoEdge;
  BuildCoEdgeFaceMap(*this, faceOfCoEdge);

  // The first known sense is trusted, and all others follow from it, from face to face.  A part
  // that no neighbour reaches begins with one of its own.
  const QvTArray<QvSense> before = m_senses;
  std::fill(m_senses.begin(), m_senses.end(), QvSense::kUnknown);
  bool isAllTold = true;
  const auto orientPart = [&](unsigned int first) {
    const bool isGuess = before[first] == QvSense::kUnknown;
    m_senses[first] = isGuess ? QvSense::kSame : before[first];
    bool touchesOthers = false;
    std::vector<unsigned int> part = {first}, toVisit = {first};
    while (!toVisit.empty()) {
      const unsigned int here = toVisit.back();
      toVisit.pop_back();
      for (const QvPtr<QvLoop>& loop : m_faces[here]->Loops()) {
        for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
          bool hasSeveral = false;
          const QvCoEdge* const other =
              coEdge->FindOnlyNeighInShell(*this, &faceOfCoEdge, hasSeveral);
          touchesOthers |= hasSeveral;
          const int beyond = stFaceBeyond(faceOfCoEdge, other, here);
          if (beyond < 0 || m_senses[beyond] != QvSense::kUnknown) continue;
          if (coEdge->OrientationWithLoop() == QvSense::kUnknown ||
              other->OrientationWithLoop() == QvSense::kUnknown ||
              loop->OrientationWithSurface() == QvSense::kUnknown ||
              other->GetOwningLoop()->OrientationWithSurface() == QvSense::kUnknown) {
            isAllTold = false;  // another neighbour may tell it
            continue;
          }
          m_senses[beyond] =
              coEdge->MustFacesHaveSameSense(*other) ? m_senses[here] : Opposite(m_senses[here]);
          part.push_back(beyond);
          toVisit.push_back(beyond);
        }
      }
    }
    if (guessed && isGuess && touchesOthers) guessed->push_back(part);
  };
  for (const bool isKnown : {true, false}) {
    for (unsigned int i = 0; i < m_faces.GetSize(); ++i) {
      if (m_senses[i] == QvSense::kUnknown && (before[i] != QvSense::kUnknown) == isKnown) {
        orientPart(i);
      }
    }
  }

  const bool isFitting = isAllTold && stDoSensesFit(*this, context, faceOfCoEdge);
  return isFitting ? kStatusOk : QvReported(kStatusSevere);
}

enum_QvStatus QvShell::ComputeLoopsOrientationWithNeightFace(unsigned int index) {
  if (index >= m_faces.GetSize()) return QvReported(kStatusSevere);
  QvMapPtrToPtr faceOfCoEdge;
  BuildCoEdgeFaceMap(*this, faceOfCoEdge);
  for (const QvPtr<QvLoop>& loop : m_faces[index]->Loops()) {
    for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
      QvSArray<QvPtr<QvCoEdge>> others;
      coEdge->FindNeighInShell(*this, &faceOfCoEdge, /*firstOnly=*/false, others);
      if (others.GetSize() != 1) continue;
      const QvLoop* otherLoop = others[0]->GetOwningLoop();
      if (!otherLoop) return QvReported(kStatusSevere);
      const QvSense sense = otherLoop->OrientationWithSurface();
      if (sense == QvSense::kUnknown) continue;
      const void* otherFace = faceOfCoEdge.GetValueAt(others[0]);
      // Given the senses of the faces, the loops follow: see MustFacesHaveSameSense.
      const bool sameFaces =
          m_senses[index] == m_senses[static_cast<int>(reinterpret_cast<std::intptr_t>(otherFace))];
      const bool sameWay = coEdge->OrientationWithLoop() == others[0]->OrientationWithLoop();
      loop->SetOrientationWithSurface(sameFaces != sameWay ? sense : Opposite(sense));
      break;
    }
    if (loop->OrientationWithSurface() == QvSense::kUnknown) return QvReported(kStatusSevere);
  }
  return kStatusOk;
}

// ---- Missing vertices --------------------------------------------------------------------------

enum_QvStatus QvShell::CalculateAllVertices(const QvTopoContext& context) {
  // Vertices that are made here count as missing for the next coedge: it adds its own ends to them,
  // and their point becomes the mean of all ends that meet there.  Those from before stay in place:
  // other edges may have a vertex of their own at the same one.
  std::unordered_set<const QvVertex*> present;
  ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
    present.insert(coEdge->Start());
    present.insert(coEdge->End());
  });
  present.erase(nullptr);

  enum_QvStatus result = kStatusOk;
  ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace& place) {
    if (!coEdge->Edge()) return;
    const bool isMissing[] = {present.count(coEdge->Start()) == 0,
                              present.count(coEdge->End()) == 0};
    if (!isMissing[0] && !isMissing[1]) return;
    const auto add = [&](int end, const QvgVector3d& point) {
      const QvPtr<QvVertex> vertex = coEdge->CompleteVertex(/*atEnd=*/end == 1);
      if (present.count(vertex) == 0) vertex->Positions().Add(point);
    };

    QvgVector3d ends[2];
    const bool hasEnds = !QvFailed(coEdge->EvaluateEndsC3d(ends[0], ends[1]));
    if (hasEnds) {
      for (int end = 0; end < 2; ++end) {
        if (isMissing[end]) add(end, ends[end]);
      }
    }

    const QvgSurface* surface = m_faces[static_cast<int>(place.face)]->Surface();
    if (!coEdge->CurveUV() || !surface) return;
    if (coEdge->OrientationUVWithLoop() == QvSense::kUnknown) {
      if (result != kStatusSevere) result = kStatusCoedgeOrientation;
      return;
    }
    for (int end = 0; end < 2; ++end) {
      if (!isMissing[end]) continue;
      QvgVector2d uv;
      QvgVector3d point;
      if (QvFailed(coEdge->EvaluateUVAtEdgeEnd(end == 1, uv)) ||
          QvFailed(
              surface->Evaluate(uv, 0, context.GetTolerance(), /*onExtension=*/true, &point))) {
        result = kStatusSevere;
        return;
      }
      // One that ends far from its edge is wrong, and would move the corner for all faces there.
      constexpr double kMostTolerances = 10.0;
      if (!hasEnds || point.Distance(ends[end]) <= kMostTolerances * context.GetTolerance()) {
        add(end, point);
      }
    }
  });
  return result;
}
