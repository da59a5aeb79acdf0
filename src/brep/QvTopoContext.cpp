/*
 * Keeps the tolerances and flags that a group of bodies shares, lists the bodies, and collects the
 * items they consist of. A body that leaves only clears its place, and GetCountedObjectsWT closes
 * such gaps before it hands out the list. The collecting methods work alike: stForEachBody picks
 * the bodies, a walk goes through their faces or coedges, and a QvTopoCollector lets each item
 * through once.
 */
#include "brep/QvTopoContext.h"

#include "brep/QvTopoWalk.h"
#include "prc/model/QvStepSession.h"

void QvTopoContext::CreateWithSameParams(const QvPtr<QvTopoContext>& source,
                                         QvPtr<QvTopoContext>& out) {
  QvPtr<QvTopoContext> context = new QvTopoContext(source ? source->m_behaviour : 0);
  if (source) {
    context->m_fromPrc = source->m_fromPrc;
    context->SetCharacteristicValues(source->m_values);
  }
  // Set last, so `source` and `out` may be the same pointer.
  out = context;
}

void QvTopoContext::SetCharacteristicValues(const CharacteristicValuesType& values) {
  m_values = values;
  m_areValuesSet = true;
}

void QvTopoContext::SetCharacteristicValuesFromStepSession() {
  const QvProductSettings settings =
      thepStepSession ? thepStepSession->CurrentSettings() : QvProductSettings();
  // The settings are in the model's units, the values in the bodies' coordinates. A granularity of
  // 0.001 at scale 10 is kept as 0.0001. The scale must therefore be set before, and not be zero;
  // SetCurrentScale does not convert the values again.
  m_values.granularity = settings.granularity / m_values.scale;
  m_values.smallestFaceThickness = settings.precision / m_values.scale;
  m_areValuesSet = true;
}

// ---- Bodies ------------------------------------------------------------------------------------

void QvTopoContext::AddBody(QvBody* body) { body->m_placeInContext = m_bodies.Add(body); }

void QvTopoContext::RemoveBody(QvBody* body) {
  m_bodies[body->m_placeInContext] = nullptr;
  // The size still counts the cleared places. Of five bodies, the first two to leave just leave
  // gaps (5 / 2 is 2), and the third closes them.
  if (++m_gaps > m_bodies.GetSize() / 2) CloseGaps();
}

void QvTopoContext::CloseGaps() const {
  unsigned int count = 0;
  for (QvBody* body : m_bodies) {
    if (!body) continue;
    body->m_placeInContext = count;
    // `count` never gets ahead of the place being read, so the list can be packed while it is
    // walked. The order stays, and each body learns its new place, which RemoveBody relies on.
    m_bodies[count++] = body;
  }
  m_bodies.SetSize(count);
  m_gaps = 0;
}

const QvTArray<QvBody*>& QvTopoContext::GetCountedObjectsWT() const {
  if (m_gaps > 0) CloseGaps();
  return m_bodies;
}

enum_QvStatus QvTopoContext::FusionParameters(const QvTopoContext& other) {
  if (&other == this) return kStatusOk;
  if (!QvgMath::IsEqual(m_values.scale, other.m_values.scale)) return QvReported(kStatusSevere);
  m_values.tolerance = std::max(m_values.tolerance, other.m_values.tolerance);
  // These flags permit something, so one context that has them is enough. The outer loop coming
  // first is a promise and must hold in both: 0x03 here and 0x04 there give 0x06.
  m_behaviour |= other.m_behaviour & (kUVNotClamped | kNotSplit | kCanHaveAnalyticElement);
  if (!other.IsOuterLoopFirstLoop()) SetOuterLoopFirstLoop(false);
  return kStatusOk;
}

enum_QvStatus QvTopoContext::Fusion(QvTopoContext& other) {
  if (&other == this) return kStatusOk;
  QV_RETURN_IF_FAILED(FusionParameters(other));
  const QvPtrProtect protect(this);
  // A copy, because each move changes the list of `other`. That context may even go away with its
  // last body, and the loop does not touch it again.
  const QvTArray<QvBody*> bodies = other.GetCountedObjectsWT();
  for (unsigned int i = bodies.GetSize(); i-- > 0;) bodies[i]->SetTopoContext(this);
  return kStatusOk;
}

// ---- What the bodies consist of ----------------------------------------------------------------

// Calls visit(body) for each body with faces, or for `only` when it is one of them.
template <class Visit>
static void stForEachBody(const QvTopoContext& context, const QvBrepData* only,
                          const Visit& visit) {
  if (only) {
    // A body of another context yields nothing, not an error.
    if (only->TopoContext() == &context) visit(*only);
    return;
  }
  for (const QvBody* body : context.GetCountedObjectsWT()) {
    if (const auto* brepData = QvCast<QvBrepData>(body)) visit(*brepData);
  }
}

static QvTArray<unsigned int> stPath(std::initializer_list<unsigned int> indexes) {
  return QvTArray<unsigned int>(indexes.size(), indexes.begin());
}

void QvTopoContext::GetVertices(QvSArray<QvPtr<QvVertex>>& out, const QvBrepData* only,
                                Paths* paths) const {
  QvTopoCollector<QvVertex> vertices(out);
  if (paths) paths->SetDataSize(0);
  stForEachBody(*this, only, [&](const QvBrepData& body) {
    ForEachCoEdge(body, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace& at) {
      for (unsigned int end = 0; end < 2; ++end) {
        const bool isNew = vertices.Add(end == 0 ? coEdge->Start() : coEdge->End());
        // {2, 0, 3, 1} is the end of coedge 3 in loop 0 of face 2. Shell and body are not named,
        // so the path is ambiguous when there are several. Adding it only for a new vertex keeps
        // `paths` in step with `out`.
        if (isNew && paths) paths->Add(stPath({at.face, at.loop, at.coEdge, end}));
      }
    });
  });
}

void QvTopoContext::GetEdges(QvSArray<QvPtr<QvEdge>>& out, const QvBrepData* only,
                             Paths* paths) const {
  QvTopoCollector<QvEdge> edges(out);
  if (paths) paths->SetDataSize(0);
  stForEachBody(*this, only, [&](const QvBrepData& body) {
    ForEachCoEdge(body, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace& at) {
      const bool isNew = edges.Add(coEdge->Edge());
      if (isNew && paths) paths->Add(stPath({at.face, at.loop, at.coEdge}));
    });
  });
}

void QvTopoContext::GetCoEdges(QvSArray<QvPtr<QvCoEdge>>& out, const QvBrepData* only,
                               Paths* paths) const {
  QvTopoCollector<QvCoEdge> coEdges(out);
  if (paths) paths->SetDataSize(0);
  stForEachBody(*this, only, [&](const QvBrepData& body) {
    ForEachCoEdge(body, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace& at) {
      const bool isNew = coEdges.Add(coEdge);
      if (isNew && paths) paths->Add(stPath({at.face, at.loop, at.coEdge}));
    });
  });
}

void QvTopoContext::GetLoops(QvSArray<QvPtr<QvLoop>>& out, const QvBrepData* only) const {
  QvTopoCollector<QvLoop> loops(out);
  stForEachBody(*this, only, [&](const QvBrepData& body) {
    ForEachFace(body, [&](const QvPtr<QvFace>& face, QvSense, const QvPtr<QvShell>&) {
      // Taken from the faces and not from the coedges, so that a loop without coedges is found
      // too.
      for (const QvPtr<QvLoop>& loop : face->Loops()) loops.Add(loop);
    });
  });
}

void QvTopoContext::GetFaces(QvSArray<QvPtr<QvFace>>& out, const QvBrepData* body,
                             bool onlyThis) const {
  QvTopoCollector<QvFace> faces(out);
  stForEachBody(*this, onlyThis ? body : nullptr, [&](const QvBrepData& visited) {
    // Without a body nothing is skipped here, and the faces of all bodies are collected.
    if (!onlyThis && &visited == body) return;
    ForEachFace(visited, [&](const QvPtr<QvFace>& face, QvSense, const QvPtr<QvShell>&) {
      faces.Add(face);
    });
  });
}

enum_QvStatus QvTopoContext::GetNonOrDuplicateFaces(QvSArray<QvPtr<QvFace>>& out,
                                                    bool withDuplicates,
                                                    const QvTArray<QvBody*>* bodies) const {
  if (!bodies) bodies = &GetCountedObjectsWT();
  for (const QvBody* body : *bodies) {
    if (body->TopoContext() != this) return QvReported(kStatusInvalidInput);
  }
  // Made after the check, since it empties `out`, which must stay untouched on failure. It is
  // needed for that with duplicates too, although the faces then go past it.
  QvTopoCollector<QvFace> faces(out);
  for (const QvBody* body : *bodies) {
    const auto* brepData = QvCast<QvBrepData>(body);
    if (!brepData) continue;
    ForEachFace(*brepData, [&](const QvPtr<QvFace>& face, QvSense, const QvPtr<QvShell>&) {
      if (withDuplicates) {
        out.Add(face);
      } else {
        faces.Add(face);
      }
    });
  }
  return kStatusOk;
}

void QvTopoContext::CollectCoEdges(const QvEdge& edge, QvSArray<QvPtr<QvCoEdge>>& out) const {
  QvSArray<QvPtr<QvCoEdge>> all;
  GetCoEdges(all);
  for (const QvPtr<QvCoEdge>& coEdge : all) {
    // Compares the object, not its shape: a second edge in the same place does not count. Every
    // call walks all bodies.
    if (coEdge->Edge() == &edge) out.Add(coEdge);
  }
}
