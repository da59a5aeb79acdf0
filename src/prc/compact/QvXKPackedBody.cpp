/*
 * Turns the faces and edges of a body into compact records in two rounds. Pack lays out a slot per
 * face, then PackFaces tries PackIso on the faces in turn and keeps those it refuses for
 * PackOther, so that edges described by iso faces get the lowest numbers. Both rounds share the
 * record maps of the base class and the counter m_nextEdge; an edge that already has a record is
 * not described again. At the end the senses are filled in and checked, and a failure on the way
 * empties the whole object.
 */
#include "prc/compact/QvXKPackedBody.h"

#include <algorithm>

#include "prc/compact/QvXKAnalyticKinds.h"
#include "prc/compact/QvXKCurveEncoder.h"
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoAnalysis.h"

// A face that still has to be packed, and its place in the result.
struct QvXKPackedBody::Work {
  const QvFace& face;
  QvSense sense;
  // Refers into m_connexes, so the shells there must have their final size before a Work is made.
  Face& packed;
};

// ---- What can be packed at all -----------------------------------------------------------------

static bool stIsSound(const QvCoEdge& coedge) {
  // A NaN or infinite coordinate carries into the squared length, so one test covers all three.
  // Curves are not looked for here, since a tip may lack one.
  const QvPtr<QvVertex> start = coedge.Start(), end = coedge.End();
  return coedge.OrientationWithLoop() != QvSense::kUnknown && start && end &&
         std::isfinite(start->Point3d().lengthSqr()) && std::isfinite(end->Point3d().lengthSqr());
}

// A face without loops passes; a loop without coedges does not.
static bool stIsSound(const QvFace& face) {
  if (!face.Surface()) return false;
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    const auto& coedges = loop->CoEdges();
    if (loop->OrientationWithSurface() == QvSense::kUnknown || coedges.GetSize() == 0 ||
        !std::all_of(coedges.begin(), coedges.end(),
                     [](const QvPtr<QvCoEdge>& coedge) { return stIsSound(*coedge); })) {
      return false;
    }
  }
  return true;
}

// ---- Faces -------------------------------------------------------------------------------------

// Gives records and numbers to the edges that have none, and answers them.
std::vector<const QvCoEdge*> QvXKPackedBody::AddEdges(const QvFace& face) {
  std::vector<const QvCoEdge*> added;
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    // A seam brings its edge twice: the second coedge finds the record of the first, which stays
    // the creator.
    if (XKGetTarget(coedge->Edge())) continue;
    AddEdge(*coedge).SetIndex(m_nextEdge++);
    added.push_back(coedge);
  }
  return added;
}

bool QvXKPackedBody::PackIso(const Work& work) {
  const QvFace& face = work.face;
  std::unique_ptr<QvXKFace> record = QvXKMakeIsoKind(*this, face);
  if (!record) return false;
  XKSetTarget(&face, std::move(record));
  const std::vector<const QvCoEdge*> added = AddEdges(face);
  if (InitXKIsoFace(*this, face, work.sense)) return true;
  // The edges added here hold the last numbers given, so lowering the counter frees just those:
  // with 4 given before and 3 added, it goes from 7 back to 4. PackOther can then describe the
  // same edges anew.
  for (const QvCoEdge* coedge : added) XKSetTarget(coedge->Edge(), nullptr);
  m_nextEdge -= static_cast<int>(added.size());
  XKSetTarget(&face, nullptr);
  return false;
}

bool QvXKPackedBody::PackOther(const Work& work) {
  const QvFace& face = work.face;
  // Edges that an earlier face described keep their curve. A failure leaves records behind, which
  // Pack throws away with the rest.
  for (const QvCoEdge* coedge : AddEdges(face)) {
    QvXKEdge& edge = *XKGetTarget(coedge->Edge());
    std::unique_ptr<QvXKCurve> curve;
    if (!CreateXKCurve(*this, face, *coedge, curve)) return false;
    // A tip has no curve.
    if (!coedge->GetOwningLoop()->IsSingleVertexLoop()) {
      // Needs `curve`, so it comes before the move below.
      edge.AsRead()->SetCurve(curve->CurveBetween(edge.AsRead()->Start()->Point3d(),
                                                  edge.AsRead()->End()->Point3d()));
    }
    edge.SetQvXKCurve(std::move(curve));
  }

  std::unique_ptr<QvXKFace> record = QvXKMakeAnalyticKind(*this, face);
  if (!record) return false;
  XKSetTarget(&face, std::move(record));
  return true;
}

// ---- The body ----------------------------------------------------------------------------------

// The reader finds out by itself how loops run along edges that another face described: against
// them, when both faces lie on the same side of their loops.
static bool stAreSensesClear(const QvXKPacking& packing, const QvBrepData& body) {
  QvSArray<QvPtr<QvFace>> faces;
  QvTArray<QvSense> senses;
  body.GetFaces(faces, &senses);
  std::unordered_map<const QvCoEdge*, bool> areLeft;
  for (unsigned int i = 0; i < faces.GetSize(); ++i) {
    for (const QvPtr<QvLoop>& loop : faces[i]->Loops()) {
      const bool isLeft = loop->OrientationWithSurface() == senses[i];
      for (const QvPtr<QvCoEdge>& coedge : loop->CoEdges()) areLeft[coedge] = isLeft;
    }
  }
  // If two faces both lie on the left, their coedges must run against each other: runsAlong is
  // false, and so is the comparison of the sides. If they ran the same way, true would meet false
  // and the body would be refused.
  return std::all_of(areLeft.begin(), areLeft.end(), [&](const auto& use) {
    const QvCoEdge& coedge = *use.first;
    const QvCoEdge* const creator = packing.XKGetTarget(coedge.Edge())->Creator();
    const bool runsAlong = coedge.OrientationWithLoop() == creator->OrientationWithLoop();
    return &coedge == creator || coedge.IsPoint() || runsAlong == (use.second != areLeft[creator]);
  });
}

int QvXKPackedBody::Pack(const QvBrepData& body) {
  std::vector<Work> works;
  for (const QvPtr<QvConnex>& connex : body.Connexes()) {
    m_connexes.emplace_back();
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      m_connexes.back().emplace_back(shell->Faces().GetSize());
    }
  }
  for (unsigned int i = 0; i < m_connexes.size(); ++i) {
    for (unsigned int j = 0; j < m_connexes[i].size(); ++j) {
      const QvShell& shell = *body.Connexes()[i]->Shells()[j];
      for (unsigned int k = 0; k < m_connexes[i][j].size(); ++k) {
        const QvFace& face = *shell.Faces()[k];
        works.push_back({face, shell.OrientationSurfaceWithShell()[k], m_connexes[i][j][k]});
      }
    }
  }
  // The check of senses uses the record of each edge without asking whether it exists, so
  // PackFaces has to succeed first.
  if (PackFaces(works) && stAreSensesClear(*this, body)) return 1;
  *this = QvXKPackedBody(XKTolForCompactData(), FromPrc());
  return 0;
}

bool QvXKPackedBody::PackFaces(const std::vector<Work>& works) {
  const auto isSound = [](const Work& work) {
    return work.sense != QvSense::kUnknown && stIsSound(work.face);
  };
  // The negated comparison also refuses a tolerance that is NaN.
  if (works.empty() || !(XKTolForCompactData() > 0.0) ||
      !std::all_of(works.begin(), works.end(), isSound)) {
    return false;
  }
  // What iso faces bring along has the first numbers.  A face that is listed twice has no record:
  // each stands in one place.
  std::vector<const Work*> others;
  for (const Work& work : works) {
    if (XKGetTarget(&work.face)) return false;
    if (!PackIso(work)) others.push_back(&work);
  }
  m_nbIsoEdges = m_nextEdge;
  for (const Work* work : others) {
    // A face without an iso form that is listed twice gets into `others` twice; its second turn
    // finds the record of the first.
    if (XKGetTarget(&work->face) || !PackOther(*work)) return false;
  }
  for (const Work& work : works) {
    const QvXKFace* const record = XKGetTarget(&work.face);
    const bool isInverse = record->GetIsSurfaceOrientationInverse();
    // An inverse record turns the normal round, so the senses of face and loops flip with it:
    // kSame on an inverse surface gives false, kOpposite gives true.
    work.packed = {&work.face, record, (work.sense == QvSense::kSame) != isInverse, {}};
    for (const QvPtr<QvLoop>& loop : work.face.Loops()) {
      const bool isSame = loop->OrientationWithSurface() == QvSense::kSame;
      work.packed.areLoopsSame.push_back(isSame != isInverse);
    }
  }
  return true;
}
