/*
 * Reads a compressed B-rep body and makes its shapes in two passes. ReadXK goes down from the body
 * over shells and faces to edges and vertices, and files what it finds in tables by number,
 * because a record may name an edge or a vertex that is described later. PopulateQvBrep then gives
 * the uses of edges their directions, makes the curves, and makes the faces, iso faces first, as
 * others need edges from them. A return of 0 means that the data can't be read on, whereas a body
 * that was read but makes no sense is dropped and reading continues.
 */
#include "prc/compact/QvXKBrepDataReader.h"

#include <algorithm>

#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/compact/QvXKIsoBSplineSurface.h"
#include "prc/compact/QvXKUnstoredEdges.h"
#include "prc/geometry/QvTopologyRecords.h"
#include "prc/model/QvCurve.h"

// References are read into an unsigned int, which holds no more bits than this.
static constexpr unsigned int kWidestNumber = 32;

// A body that can't be built comes back as null with 1: its data has been read to the end, so the
// reader stands where the next item begins.
int XKBrepDataDeserialFunction(QvDeserialization& reader, QvPtr<QvBrepData>& body) {
  QvXKBrepDataReader compact(reader, *body);
  if (!compact.ReadXK()) return 0;
  if (!compact.PopulateQvBrep()) body = nullptr;
  return 1;
}

// A curve by itself, behind its tolerance.
static int stReadCurve(QvDeserialization& reader, QvPtr<QvgCurve>& curve) {
  QvXKRecordReader compact(reader);
  double tolerance = 0.0;
  if (!compact.Read(tolerance)) return 0;
  // This has to come before the curve, whose compact numbers are read with this tolerance.
  compact.SetTolerance(tolerance);
  return QvXKCurve::DeserializeQvXKCurve(compact, curve);
}

int XKSingleWireBodyDeserialFunction(QvDeserialization& reader, QvPtr<QvSingleWireBody>& body) {
  QvPtr<QvgCurve> curve;
  if (!stReadCurve(reader, curve)) return 0;
  // As with a body, a curve that makes no sense costs the item but not the rest of the data.
  if (!curve) {
    body = nullptr;
    return 1;
  }
  const QvPtr<QvWireEdge> edge = new QvWireEdge;
  edge->SetCurve(curve);
  body->SetWireEdge(edge);
  body->SetCompact(true);
  return 1;
}

int XKCurveDeserialFunction(QvDeserialization& reader, QvCurve& item) {
  QvPtr<QvgCurve> curve;
  if (!stReadCurve(reader, curve)) return 0;
  // The item is a reference and can't be handed back as null, so here a missing curve is an error.
  if (!curve) return reader.Fail();
  item.SetCurveValue(curve);
  item.SetFromPrc(true);
  return 1;
}

// ---- Reading: the body, from above -------------------------------------------------------------

int QvXKBrepDataReader::ReadXK() {
  QvDeserialization& father = m_reader.Father();
  double tolerance = 0.0;
  if (!m_reader.Read(tolerance)) return 0;
  // An infinite, negative or NaN tolerance doesn't stop the reading. It clears m_isSound, and
  // PopulateQvBrep then gives up the body once all its bits are consumed.
  m_reader.SetTolerance(tolerance);
  // With 0 all points are stored in full.
  m_isSound = std::isfinite(tolerance) && tolerance >= 0.0;
  if (!m_reader.Get_xk_unsigned(m_widthOfNumbers) || m_widthOfNumbers > kWidestNumber) {
    return father.Fail();
  }
  // These are the first numbers for new vertices and edges of faces that aren't iso; iso faces
  // count on their own. If 6 is read for the edges, the first new edge of an ordinary face becomes
  // number 6 and the next one 7.
  if (!GetRef(m_nextVertex[1]) || !GetRef(m_nextEdge[1]) || !DeserializeQvXKBrep()) return 0;
  // What else belongs to the faces stands behind the whole geometry, in the order in which the
  // faces were read and not in that of their places in the shells.
  for (const Face& face : m_faces) {
    if (!QvReadTopoItem(father, *face.face)) return 0;
  }
  return father.CheckSchemaForNewData(kPrcBrepDataCompressed);
}

int QvXKBrepDataReader::GetRef(unsigned int& number) {
  return m_reader.GetUlongFromBinary(m_widthOfNumbers, number) ? 1 : m_reader.Father().Fail();
}

int QvXKBrepDataReader::DeserializeQvXKBrep() {
  // One bit spares both counts for the common shape of one connex with one shell.
  bool isOneShell = false;
  if (!m_reader.Read(isOneShell)) return 0;
  if (isOneShell) {
    const QvPtr<QvConnex> connex = new QvConnex;
    m_body.AddConnex(connex);
    return DeserializeQvXKShell(*connex);
  }
  unsigned int count = 0;
  if (!m_reader.Get_xk_unsigned(count)) return m_reader.Father().Fail();
  for (unsigned int i = 0; i < count; ++i) {
    if (!DeserializeQvXKConnex()) return 0;
  }
  return 1;
}

int QvXKBrepDataReader::DeserializeQvXKConnex() {
  unsigned int count = 0;
  if (!m_reader.Get_xk_unsigned(count)) return m_reader.Father().Fail();
  const QvPtr<QvConnex> connex = new QvConnex;
  m_body.AddConnex(connex);
  for (unsigned int i = 0; i < count; ++i) {
    if (!DeserializeQvXKShell(*connex)) return 0;
  }
  return 1;
}

// The iso faces of a shell come first; a bit for each place tells which of them it belongs to.
int QvXKBrepDataReader::DeserializeQvXKShell(QvConnex& connex) {
  bool isOneFace = false;
  unsigned int count = 1;
  if (!m_reader.Read(isOneFace)) return 0;
  if (!isOneFace && !m_reader.Get_xk_unsigned(count)) return m_reader.Father().Fail();
  // m_faces goes on through all shells, so the places of this one count from here.
  const std::size_t first = m_faces.size();
  for (unsigned int i = 0; i < count; ++i) {
    if (!DeserializeQvXKFace()) return 0;
    // Asked after each face, since the count comes from the data and may be large.
    if (m_reader.Father().MustBreak()) return m_reader.Father().Fail();
  }
  // Two counters deal the faces out to their places. If I0, I1, F0, F1, F2 were read and the bits
  // are 0, 1, 0, 0, 1, the shell gets F0, I0, F1, F2, I1.
  std::size_t next[2] = {first, first};  // of iso faces, and of the others
  while (next[1] < m_faces.size() && m_faces[next[1]].kind->IsIsoFace()) ++next[1];
  // Kept apart, because next[1] moves on while the faces are dealt out.
  const std::size_t endOfIso = next[1];

  const QvPtr<QvShell> shell = new QvShell;
  for (unsigned int i = 0; i < count; ++i) {
    bool isIso = false;
    if (!m_reader.Read(isIso)) return 0;
    const std::size_t place = next[isIso ? 0 : 1]++;
    // The bits ask for more faces of one sort than there are. The remaining bits still have to be
    // read, so the body is just marked as unsound.
    if (place >= (isIso ? endOfIso : m_faces.size())) {
      m_isSound = false;
    } else {
      const Face& face = m_faces[place];
      shell->AddFace(face.face, face.isSame ? QvSense::kSame : QvSense::kOpposite);
    }
  }
  connex.AddShell(shell);
  return 1;
}

// ---- Reading: faces ----------------------------------------------------------------------------

int QvXKBrepDataReader::DeserializeQvXKFace() {
  unsigned int id = 0;
  Face face;
  face.face = new QvFace;
  if (!m_reader.get_XK_id(id) || !QvXKFace::Make(m_reader, id, face.kind)) return 0;
  if (!face.kind->DeserializeFront(m_reader) || !m_reader.Read(face.isSame)) return 0;
  // Three layouts: a spline iso face has four sides, another iso face two edges and two sides
  // without a curve, and any other face loops of any length. Each of them reads the kind's own
  // numbers where its layout has them.
  const int isRead = id == kTypeXKIsoBSplineSurface ? ReadSplineSides(face)
                     : face.kind->IsIsoFace()       ? ReadIsoSides(face)
                                                    : DeserializeQvXKLoop(face);
  if (!isRead) return 0;
  // A single loop can be nothing but the outer one; among several, none is chosen here.
  if (face.face->Loops().GetSize() == 1) face.face->SetOuterLoopIndex(0);
  m_faces.push_back(std::move(face));
  return 1;
}

int QvXKBrepDataReader::DeserializeQvXKFirstLoop(Face& face, QvPtr<QvLoop>& loop) {
  bool isSame = false;
  if (!m_reader.Read(isSame)) return 0;
  loop = new QvLoop(isSame ? QvSense::kSame : QvSense::kOpposite);
  face.face->AddLoop(loop);
  return 1;
}

// A tip: an edge that leads from a vertex straight to itself, and that nothing else uses.
static bool stIsPoint(const QvLoop& loop, const QvXKCurve* curve) {
  if (loop.CoEdges().GetSize() != 1 || !curve || !curve->IsLine()) return false;
  const QvCoEdge& coedge = *loop.CoEdges()[0];
  // The vertices are compared as objects, so two at the same place with different numbers make no
  // tip.
  return coedge.Start() == coedge.End() && !coedge.GetNeigh();
}

int QvXKBrepDataReader::DeserializeQvXKLoop(Face& face) {
  bool hasLoops = false, areAllPoints = true;
  if (!m_reader.Read(hasLoops)) return 0;
  // Starts as if a loop had just ended, since that mark means that another one follows. Two loops
  // stand as edges, end of loop, edges, end of face.
  for (Mark mark = hasLoops ? kEndOfLoop : kEndOfFace; mark != kEndOfFace;) {
    QvPtr<QvLoop> loop;
    Edge* edge = nullptr;  // the last one
    if (!DeserializeQvXKFirstLoop(face, loop)) return 0;
    do {
      if (!DeserializeQvXKEdge(face, *loop, mark, edge)) return 0;
    } while (mark == kEdge);
    if (edge && stIsPoint(*loop, edge->curve.get())) {
      edge->curve = nullptr;
    } else {
      areAllPoints = false;
    }
  }
  // The extra point is in the data just when these conditions hold, so reading it at another time
  // would shift everything behind it.
  if (hasLoops && areAllPoints && face.kind->TakesPointOnTorus()) {
    QvgVector3d point;
    if (!m_reader.DeserializeQvXKCompressedPoint(point)) return 0;
    face.kind->SetPtOnTorus(point);
  }
  // Here the surface's own numbers follow the loops, whose edges and vertices are known by then.
  return face.kind->Deserialize(m_reader);
}

int QvXKBrepDataReader::ReadIsoSides(Face& face) {
  QvPtr<QvLoop> loop;
  if (!DeserializeQvXKFirstLoop(face, loop)) return 0;
  for (int i = 0; i < 2; ++i) {
    Mark mark = kEdge;
    Edge* edge = nullptr;
    if (!DeserializeQvXKEdge(face, *loop, mark, edge)) return 0;
    // Both places must hold an edge, stored or named; a mark that ends a loop is an error.
    if (mark != kEdge) return m_reader.Father().Fail();
  }
  unsigned int numbers[2] = {0, 0};
  for (int i = 0; i < 2; ++i) {
    if (!m_reader.Read(face.isNew[i]) || (!face.isNew[i] && !GetRef(numbers[i]))) return 0;
  }
  face.hasUnstoredEdges = true;
  // A corner is stored only if neither side is shared. It stands behind both flags and numbers, so
  // the sides can't be added before it is read.
  if (face.isNew[0] && face.isNew[1] && !DeserializeQvXKVertex(face, face.corner)) return 0;
  for (int i = 0; i < 2; ++i) {
    // The loop thus holds the two read edges first and these sides after them. CreateFaces relies
    // on that order.
    if (face.isNew[i]) AddEdge(face, *loop);
    else AddUse(m_edges[numbers[i]], face, *loop);
  }
  return 1;
}

int QvXKBrepDataReader::ReadSplineSides(Face& face) {
  using Side = QvXKIsoBSplineSurface::Side;
  // The cast holds because DeserializeQvXKFace calls this for the id of that kind alone.
  auto& spline = static_cast<QvXKIsoBSplineSurface&>(*face.kind);
  QvPtr<QvLoop> loop;
  unsigned int numbers[4] = {0, 0, 0, 0};
  if (!DeserializeQvXKFirstLoop(face, loop) || !spline.Deserialize(m_reader)) return 0;
  for (int i = 0; i < 4; ++i) {
    bool isShared = false;
    if (!m_reader.Read(isShared)) return 0;
    if (isShared ? !GetRef(numbers[i]) : !spline.ReadSide(m_reader, i)) return 0;
  }
  const auto isShared = [&](int i) { return spline.GetSide(i).kind == Side::kShared; };
  for (int i = 0; i < 4; ++i) {
    // A corner is stored if neither side that meets there is shared; (i + 3) % 4 is the side
    // before. If side 1 alone is shared, corners 1 and 2 are left out and 0 and 3 are read.
    if (isShared(i) || isShared((i + 3) % 4)) continue;
    if (!DeserializeQvXKVertex(face, spline.GetSide(i).corner)) return 0;
  }
  // New edges get their numbers in this loop, in the order of the sides, so it must not be merged
  // with the reading above.
  for (int i = 0; i < 4; ++i) {
    if (isShared(i)) AddUse(m_edges[numbers[i]], face, *loop);
    else AddEdge(face, *loop);
  }
  return 1;
}

// ---- Reading: edges and vertices ---------------------------------------------------------------

QvPtr<QvCoEdge> QvXKBrepDataReader::AddUse(Edge& edge, const Face& face, QvLoop& loop) {
  const QvPtr<QvCoEdge> coedge = new QvCoEdge;
  loop.AddCoEdge(coedge);
  // The first use makes the edge, even if it just names one that is described later. All others
  // are tied to that first use as neighbours.
  if (edge.first) {
    edge.first->AddNeigh(coedge);
  } else {
    edge.first = coedge;
    const QvPtr<QvEdge> made = new QvEdge;
    made->SetTolerance(m_reader.XKTolForCompactData());
    coedge->SetEdge(made);
  }
  // The side changes with the sense of the loop and with that of the face, so turning both leaves
  // it as it was. OrientCoEdges compares it with the owner's.
  const bool isLeft = (loop.OrientationWithSurface() == QvSense::kSame) == face.isSame;
  // The pointer is kept until the shapes are made, so entries of m_edges must stay where they are
  // while it grows.
  m_uses.push_back({coedge, &edge, isLeft});
  ++edge.uses;
  return coedge;
}

QvXKBrepDataReader::Edge& QvXKBrepDataReader::AddEdge(const Face& face, QvLoop& loop) {
  Edge& edge = m_edges[m_nextEdge[face.kind->IsIsoFace() ? 0 : 1]++];
  // The use that describes an edge owns it and sets its direction. The next line takes the side
  // from the use that AddUse has just appended.
  edge.owner = AddUse(edge, face, loop);
  edge.isLeftOfOwner = m_uses.back().isLeft;
  return edge;
}

int QvXKBrepDataReader::DeserializeQvXKEdge(const Face& face, QvLoop& loop, Mark& mark,
                                            Edge*& edge) {
  bool isStored = false;
  unsigned int id = 0;
  mark = kEdge;
  if (!m_reader.Read(isStored)) return 0;
  // A named edge leaves `edge` alone, so the caller keeps the last one that was stored.
  if (!isStored) return DeserializeQvXKEdgeRef(face, loop);
  if (!m_reader.get_XK_id(id)) return 0;
  // The marks share the ids with the kinds of curves, and no vertices or numbers follow them.
  if (id == kTypeXKEndOfLoop || id == kTypeXKEndOfFace) {
    mark = id == kTypeXKEndOfLoop ? kEndOfLoop : kEndOfFace;
    return 1;
  }
  std::unique_ptr<QvXKCurve> curve;
  QvPtr<QvVertex> start, end;
  if (!QvXKCurve::Make(m_reader, id, curve)) return 0;
  if (!DeserializeQvXKVertex(face, start) || !DeserializeQvXKVertex(face, end)) return 0;
  if (!curve->Deserialize(m_reader)) return 0;
  // The edge takes its number only now that its vertices and curve have been read.
  edge = &AddEdge(face, loop);
  edge->owner->SetStart(start);
  edge->owner->SetEnd(end);
  edge->curve = std::move(curve);
  return 1;
}

int QvXKBrepDataReader::DeserializeQvXKEdgeRef(const Face& face, QvLoop& loop) {
  unsigned int number = 0;
  if (!GetRef(number)) return 0;
  // An unknown number makes an empty entry, which stays without an owner until its edge is
  // described.
  AddUse(m_edges[number], face, loop);
  return 1;
}

// A new vertex with its point, or the number of another one, which may come later.
int QvXKBrepDataReader::DeserializeQvXKVertex(const Face& face, QvPtr<QvVertex>& vertex) {
  bool isStored = false;
  unsigned int number = 0;
  QvgVector3d point;
  if (!m_reader.Read(isStored)) return 0;
  if (isStored ? !m_reader.DeserializeQvXKCompressedPoint(point) : !GetRef(number)) return 0;
  if (isStored) number = m_nextVertex[face.kind->IsIsoFace() ? 0 : 1]++;
  Vertex& place = m_vertices[number];
  // Whoever comes first makes the vertex. If an edge names number 5 early, the point read later
  // goes to the same object, and both edges share it.
  if (!place.vertex) place.vertex = new QvUniqueVertex;
  if (isStored) {
    place.vertex->SetPoint3d(point);
    place.hasPoint = true;
  }
  vertex = place.vertex;
  return 1;
}

// ---- Making the shapes -------------------------------------------------------------------------

bool QvXKBrepDataReader::PopulateQvBrep() {
  // The order matters: the first step makes sure that every edge has an owner, which the curves
  // rely on, and the faces need the curves.
  if (!m_isSound || !OrientCoEdges() || !CreateCurves() || !CreateFaces()) return false;
  QvTopoContext& context = *m_body.TopoContext();
  context.SetBehaviour(0);
  context.SetNotSplit(true);
  // The loosest of its compact bodies decides: with the tolerance of a finer one, others get slits.
  const double tolerance = m_reader.XKTolForCompactData();
  // If an earlier compact body left 0.01 and this one has 0.001, 0.01 stays.
  context.SetTolerance(context.FromPrc() ? std::max(context.GetTolerance(), tolerance) : tolerance);
  m_body.SetCompact(true);
  m_body.UpdateTolerance();
  for (const QvPtr<QvConnex>& connex : m_body.Connexes()) {
    for (const QvPtr<QvShell>& shell : connex->Shells()) shell->CheckIfClosed();
  }
  return true;
}

bool QvXKBrepDataReader::OrientCoEdges() {
  for (const Use& use : m_uses) {
    const Edge& edge = *use.edge;
    if (!edge.owner) return false;  // named, but never described
    // Two faces that have the edge on the same side of their loops run along it in opposite
    // directions. If the owner has it on the left, another left use runs against it and a right
    // one along with it.
    const bool runsAlong = use.coedge == edge.owner || use.isLeft != edge.isLeftOfOwner;
    use.coedge->SetOrientationWithLoop(runsAlong ? QvSense::kSame : QvSense::kOpposite);
  }
  return true;
}

// Where a body touches itself, four faces meet, and one more of them runs as the first one does.
// Which one, its loop tells: it has to lead on from edge to edge.
void QvXKBrepDataReader::FollowLoops() {
  for (const Use& use : m_uses) {
    const QvPtr<QvVertex> start = use.coedge->Start();
    // Two uses are settled by their sides. An edge with one vertex at both ends stays as it is
    // too, because its ends can't tell the loop a direction.
    if (use.edge->uses > 2 && use.coedge != use.edge->owner && start != use.coedge->End()) {
      use.coedge->SetOrientationWithLoop(QvSense::kUnknown);
    }
  }
  for (const Face& face : m_faces) {
    for (const QvPtr<QvLoop>& loop : face.face->Loops()) loop->CalculateCoEdgesOrientations();
  }
}

bool QvXKBrepDataReader::CreateCurves() {
  for (const auto& [number, place] : m_vertices) {
    // One vertex that was named but never given a point is enough to give up the body.
    if (!place.hasPoint) return false;
  }
  for (auto& [number, edge] : m_edges) {
    // Tips and the sides that the data holds no curve for; the latter get theirs along with their
    // face.
    if (!edge.curve) continue;
    const QvCoEdge& owner = *edge.owner;
    owner.Edge()->SetCurve(
        edge.curve->CurveBetween(owner.Start()->Point3d(), owner.End()->Point3d()));
  }
  return true;
}

// Whether the surface has shrunk to a point at the vertex.
static bool stIsSingularAt(const QvgSurface& surface, const QvgVector3d& vertex, double tolerance) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  bool isAlongU = false, isSingular = false;
  // A failed projection, or one without a foot, counts as not singular.
  return !QvFailed(surface.ProjectPoint(vertex, /*nearestOnly=*/true, nullptr, tolerance,
                                        /*onExtension=*/false, feet)) &&
         feet.GetSize() > 0 &&
         !QvFailed(surface.IsSingularity(feet[0].uv, tolerance, isAlongU, isSingular)) &&
         isSingular;
}

// Whether a whole border of the surface lies there.  On the grid the pole of a spline is a tiny
// border, and no point any more.
static bool stHasBorderAt(const QvgSurface& surface, const QvgVector3d& vertex, double tolerance) {
  const QvgDomain domain = surface.GetDomain();
  const auto isThere = [&](int axis, double across) {
    for (const double along : {0.0, 0.2, 0.4, 0.6, 0.8, 1.0}) {
      const QvgVector2d uv =
          axis == 0 ? domain.PointAt(across, along) : domain.PointAt(along, across);
      QvgVector3d point;
      // Written with a negation so that a NaN distance counts as too far. All six samples of a
      // border have to be near the vertex.
      if (QvFailed(surface.EvaluatePoint(uv, point)) || !(point.Distance(vertex) <= tolerance)) {
        return false;
      }
    }
    return true;
  };
  return isThere(0, 0.0) || isThere(0, 1.0) || isThere(1, 0.0) || isThere(1, 1.0);
}

// Where a surface that goes round shrinks to a point, an edge that stays in its vertex is no short
// line: the loop turns there.
static void stTakeCurvesFromTips(const QvFace& face, double tolerance) {
  const QvgSurface& surface = *face.Surface();
  // Asked last in the condition below, so that just the few edges without length pay for it.
  const auto goesRound = [&] {
    return surface.IsClosed(/*inU=*/true, &tolerance) ||
           surface.IsClosed(/*inU=*/false, &tolerance);
  };
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    const QvPtr<QvgCurve> curve = coedge->Curve3d();
    if (!curve || coedge->Start() != coedge->End() || curve->GetInterval().Length() > 0.0 ||
        !goesRound()) {
      continue;
    }
    const QvgVector3d vertex = coedge->Start()->Point3d();
    if (stIsSingularAt(surface, vertex, tolerance) || stHasBorderAt(surface, vertex, tolerance)) {
      coedge->Edge()->SetCurve(nullptr);
    }
  }
}

// Surfaces without an end stop at QvgMath::Infinite, and a ship in millimetres is longer.
static bool stMayPassTheEnd(const QvSArray<QvPtr<QvCoEdge>>& coedges, const QvgSurface& surface) {
  const QvgVector3d origin = surface.GetTransform().GetLocation();
  return surface.IsInfinite() &&
         std::any_of(coedges.begin(), coedges.end(), [&](const QvPtr<QvCoEdge>& coedge) {
           // Half the limit leaves room, as only the starts of the edges are looked at and an edge
           // may reach farther.
           return coedge->Start()->Point3d().Distance(origin) > QvgMath::Infinite() / 2.0;
         });
}

// Gives the face a surface that reaches its edges.
static enum_QvStatus stReachEdges(QvFace& face, double tolerance) {
  const QvgSurface& surface = *face.Surface();
  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  if (!stMayPassTheEnd(coedges, surface)) return kStatusOk;

  const bool isClosed[] = {surface.IsClosed(/*inU=*/true), surface.IsClosed(/*inU=*/false)};
  QvgDomain domain = surface.GetDomain();
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    const QvPtr<QvgCurve> curve = coedge->Curve3d();
    // The end of an edge is left out, being the start of the next one in the loop. An edge without
    // a curve gives its start each time, which widens nothing further.
    for (const double place : {0.0, 0.25, 0.5, 0.75}) {
      QvgVector3d point = coedge->Start()->Point3d();
      QvTStructArray<QvgProjPtOnSurf> feet;
      if (curve) {
        QV_RETURN_IF_FAILED(curve->EvaluatePoint(curve->GetInterval().ParameterAt(place), tolerance,
                                                 /*onExtension=*/false, point));
      }
      QV_RETURN_IF_FAILED(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, tolerance,
                                               /*onExtension=*/true, feet));
      if (feet.GetSize() == 0) continue;
      QvgVector2d uv = feet[0].uv;
      // On an axis that isn't closed, 1.1 moves the value away from 0 whatever its sign, so -2000
      // becomes -2200. The middle of the range lies inside already and so widens nothing.
      for (int axis = 0; axis < 2; ++axis) {
        // Between those places an arc may reach farther.  What goes round has no more than a turn.
        uv[axis] = isClosed[axis] ? domain.Range(axis).Mid() : 1.1 * uv[axis];
      }
      domain.Set(uv, /*extend=*/true);
    }
  }
  QvPtr<QvgSurface> longer;
  QV_RETURN_IF_FAILED(surface.Copy(QvOut(longer)));
  QV_RETURN_IF_FAILED(longer->TrimOrExtend(domain));
  // Set as the last step: if one before it fails, the face keeps the surface it had. `surface`
  // refers to the old one and must not be used after this.
  face.SetSurface(longer);
  return kStatusOk;
}

bool QvXKBrepDataReader::CreateFaces() {
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  const auto create = [&](const Face& face) {
    const enum_QvStatus status = face.kind->CreateQvFace(*face.face);
    const QvgSurface* const surface = face.face->Surface();
    const bool isSpline = surface && QvCast<QvgBSplineSurface>(surface);
    // A spline is neither extended nor shrunk here: its surface stays as CreateQvFace made it.
    if (QvFailed(status) || isSpline) return status;
    if (face.hasUnstoredEdges) {
      QV_RETURN_IF_FAILED(QvXKCreateUnstoredEdges(*face.face, face.isNew, face.corner));
    }
    // A surface that the file holds in full has ends of its own.
    if (face.kind->GetType() != kTypeXKAnaGenericFace) {
      stReachEdges(*face.face, m_reader.XKTolForCompactData());
    }
    face.face->ShrinkGeometry(*context, /*exact=*/false);  // or it keeps the whole surface
    return kStatusOk;
  };
  // Neighbours need the edges of iso faces.
  for (const Face& face : m_faces) {
    if (!face.kind->IsIsoFace()) continue;
    // A side that a later face is to make has no ends yet.
    const auto& sides = face.face->Loops()[0]->CoEdges();
    // The first two sides are those that ReadIsoSides read as edges. One may name an edge that
    // another iso face makes, and that face must then have come earlier.
    if (face.hasUnstoredEdges && !(sides[0]->Start() && sides[1]->Start())) return false;
    // An iso face that fails ends the whole body, because its neighbours would lack edges.
    if (QvFailed(create(face))) return false;
    face.kind->MarkAsIso(*face.face);
  }
  // Has to wait for the iso faces, whose unstored sides get their vertices in the loop above.
  FollowLoops();  // all edges have their ends now
  for (const Face& face : m_faces) {
    if (face.kind->IsIsoFace()) continue;
    // The status is not looked at: a face that fails leaves the others as they are.
    create(face);
    if (face.face->Surface()) stTakeCurvesFromTips(*face.face, m_reader.XKTolForCompactData());
  }
  return true;
}
