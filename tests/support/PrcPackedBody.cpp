// Writes the records of a packed body.
#include <algorithm>
#include <stdexcept>

#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoBSplineSurface.h"
#include "prc/compact/QvXKPackedBody.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/PrcCompactFields.h"
#include "tests/support/PrcOfSurface.h"

namespace PrcCompact {

namespace {

// Behind the two marks that end a loop.
constexpr unsigned kKinds[] = {
    kTypeXKIsoPlane,   kTypeXKIsoCylinder,       kTypeXKIsoTorus,      kTypeXKIsoSphere,
    kTypeXKIsoCone,    kTypeXKIsoBSplineSurface, kTypeXKAnaPlane,      kTypeXKAnaCylinder,
    kTypeXKAnaTorus,   kTypeXKAnaSphere,         kTypeXKAnaCone,       kTypeXKAnaBSplineSurface,
    kTypeXKAnaGenericFace};

// The place in the list plus 2: a kTypeXKIsoPlane gives 2 and the last kind,
// kTypeXKAnaGenericFace, 14, which still fits the 4 bits that WriteFace spends. The order of the
// list is therefore part of the format.
unsigned CodeOf(const QvXKFace& record) {
  const auto kind = std::find(std::begin(kKinds), std::end(kKinds), record.GetType());
  if (kind == std::end(kKinds)) throw std::invalid_argument("no record for this kind of face");
  return static_cast<unsigned>(kind - kKinds) + 2;
}

// Writes the faces shell by shell, each with the edges it is the first to tell. Edges told
// elsewhere are named by number. m_isPatch says which of the two passes over a shell is running
// and reaches the vertices through it, so it has to be set before a face is written.
class PackedBodyWriter : public BodyWriter {
 public:
  /// What the file shares is known by its address: `surfaces` keeps that from being used again.
  PackedBodyWriter(const QvXKPackedBody& body, std::vector<PrcExact::Ptr>& surfaces)
      : BodyWriter(body.XKTolForCompactData()), m_body(body), m_surfaces(surfaces) {}

 private:
  using Face = QvXKPackedBody::Face;
  using Loop = QvSArray<QvPtr<QvCoEdge>>;

  Counts WriteShells(PrcWriter& out) override {
    const auto& connexes = m_body.Connexes();
    // The usual body of one connex with one shell needs a single bit. One connex with two shells
    // writes a 0, then the sizes 1 and 2.
    const bool isOneShell = connexes.size() == 1 && connexes[0].size() == 1;
    m_counts = {0, 0, m_body.NbIsoEdges()};
    out.Bit(isOneShell);
    if (!isOneShell) WriteSized(out, connexes.size());
    for (const QvXKPackedBody::Connex& connex : connexes) {
      if (!isOneShell) WriteSized(out, connex.size());
      for (const QvXKPackedBody::Shell& shell : connex) WriteShell(out, shell);
    }
    return m_counts;
  }

  void WriteShell(PrcWriter& out, const QvXKPackedBody::Shell& shell) {
    out.Bit(shell.size() == 1);
    if (shell.size() != 1) WriteSized(out, shell.size());
    // Faces with four sides go first, the others after them, each group in the order of the shell.
    for (const bool isPatch : {true, false}) {
      m_isPatch = isPatch;
      for (const Face& face : shell) {
        if (face.record->IsIsoFace() == isPatch) WriteFace(out, face);
      }
    }
    // These bits let a reader restore the order. If the first and third of three faces are
    // patches, the file has first, third, second, and then 1, 0, 1.
    for (const Face& face : shell) out.Bit(face.record->IsIsoFace());
  }

  void WriteFace(PrcWriter& out, const Face& face) {
    QvSArray<QvPtr<QvCoEdge>> coedges;
    face.face->GetCoEdges(coedges);
    // An edge is new for its creator alone, so one that two faces share is counted once.
    for (const QvPtr<QvCoEdge>& coedge : coedges) m_counts.edges += IsNew(*coedge);
    ++m_counts.faces;

    out.Bit(false);
    out.Bits(CodeOf(*face.record), 4);
    if (const auto* plane = dynamic_cast<const QvXKPlane*>(face.record)) {
      out.Double(plane->Normal().x);
      out.Double(plane->Normal().y);
      // For a normal of length one, z follows from x and y except for its sign: (0.6, 0, -0.8) is
      // written as 0.6, 0 and a 0 bit. A z of 0 counts as positive.
      out.Bit(plane->Normal().z >= 0);
    } else if (const auto* torus = dynamic_cast<const QvXKIsoTorus*>(face.record)) {
      out.Bit(torus->MajorRadiusIsFirst());
    }
    out.Bit(face.isSame);
    if (!m_isPatch) return WriteLoops(out, face);
    out.Bit(face.areLoopsSame.at(0));
    // A patch has one loop, and the methods below rely on its four sides following each other in
    // loop order.
    const Loop& sides = face.face->Loops()[0]->CoEdges();
    if (const auto* spline = dynamic_cast<const QvXKIsoBSplineSurface*>(face.record)) {
      WriteSplineSides(out, *spline, sides);
    } else {
      WriteSides(out, sides);
    }
  }

  // ---- Faces with four sides -------------------------------------------------------------------

  // Two sides in full.  The reader makes the others, unless another face has told them.
  void WriteSides(PrcWriter& out, const Loop& sides) {
    for (const int i : {0, 1}) WriteEdge(out, *sides[i]);
    for (const int i : {2, 3}) {
      out.Bit(IsNew(*sides[i]));
      if (!IsNew(*sides[i])) WriteNumber(out, EdgeOf(*sides[i]).Index());
    }
    // Sides 0 and 1 touch three of the four corners. The last one, between sides 2 and 3, is known
    // if either of these was told before; otherwise it is written as the beginning of side 3.
    if (IsNew(*sides[2]) && IsNew(*sides[3])) WriteCorner(out, *sides[3]);
  }

  void WriteSplineSides(PrcWriter& out, const QvXKIsoBSplineSurface& record, const Loop& sides) {
    using Side = QvXKIsoBSplineSurface::Side;
    bool bits[3] = {};
    record.GetEdgeSense(bits);
    for (const bool bit : bits) out.Bit(bit);
    WriteSpline(out, record.Spline().GetRecord());
    // A shared side is a 1 and the edge's number, a border 0 1, a circle 0 0 1 with its curve, and
    // what remains 0 0 0.
    for (int i = 0; i < 4; ++i) {
      const Side& side = record.GetSide(i);
      out.Bit(side.kind == Side::kShared);
      if (side.kind == Side::kShared) {
        WriteNumber(out, EdgeOf(*sides[i]).Index());
        continue;
      }
      out.Bit(side.kind == Side::kBorder);
      if (side.kind != Side::kBorder) out.Bit(side.kind == Side::kCircle);
      if (side.kind != Side::kCircle) continue;
      WriteKindOfArc(out, *side.circle);
      WriteCurve(out, *side.circle, m_tolerance);
    }
    const auto isShared = [&](int i) { return record.GetSide(i % 4).kind == Side::kShared; };
    // Corner i lies between side i and the one before it, i + 3 modulo 4: for corner 0 these are
    // sides 0 and 3. A shared side already brings its ends, so a corner is written only when
    // neither side is shared.
    for (int i = 0; i < 4; ++i) {
      if (!isShared(i) && !isShared(i + 3)) WriteCorner(out, *sides[i]);
    }
  }

  // ---- The others ------------------------------------------------------------------------------

  void WriteLoops(PrcWriter& out, const Face& face) {
    const auto& loops = face.face->Loops();
    out.Bit(loops.GetSize() > 0);
    for (unsigned i = 0; i < loops.GetSize(); ++i) {
      out.Bit(face.areLoopsSame.at(i));
      for (const QvPtr<QvCoEdge>& coedge : loops[i]->CoEdges()) WriteEdge(out, *coedge);
      out.Bits(0b10, 2);
      // These 4 bits are as wide as a kind of face: 1 after the last loop, 0 after the ones before
      // it. That is why CodeOf starts at 2.
      out.Bits(i + 1 == loops.GetSize(), 4);
    }
    // What the loops cannot tell about the surface follows them. A plane adds nothing here, as
    // WriteFace has already written its normal.
    const auto write = [&](const QvgVector3d& point) { WritePoint(out, point, m_tolerance); };
    if (const auto* cylinder = dynamic_cast<const QvXKAnaCylinder*>(face.record)) {
      write(cylinder->Point());
      write(cylinder->Axis());
    } else if (const auto* cone = dynamic_cast<const QvXKAnaCone*>(face.record)) {
      write(cone->Point());
      write(cone->Apex());
    } else if (const auto* sphere = dynamic_cast<const QvXKAnaSphere*>(face.record)) {
      write(sphere->Centre());
    } else if (const auto* torus = dynamic_cast<const QvXKAnaTorus*>(face.record)) {
      if (torus->HasPointOnTorus()) write(torus->PointOnTorus());
      write(torus->Centre());
      write(torus->Major());
      // Unlike the other points of the torus, this one is written without the tolerance.
      out.Point({torus->Minor().x, torus->Minor().y, torus->Minor().z});
    } else if (const auto* spline = dynamic_cast<const QvXKAnaBSplineSurface*>(face.record)) {
      WriteSpline(out, spline->Spline().GetRecord());
    } else if (const auto* whole = dynamic_cast<const QvXKAnaGenericFace*>(face.record)) {
      m_surfaces.push_back(PrcExact::OfSurface(*whole->Surface()));
      m_surfaces.back()->Write(out);
    }
  }

  // ---- Edges -----------------------------------------------------------------------------------

  const QvXKEdge& EdgeOf(const QvCoEdge& coedge) const {
    return *m_body.XKGetTarget(coedge.Edge().Value());
  }
  // Compares addresses: the coedge that is the edge's creator writes it in full, and any other one
  // only gives its number.
  bool IsNew(const QvCoEdge& coedge) const { return EdgeOf(coedge).Creator() == &coedge; }

  void WriteEdge(PrcWriter& out, const QvCoEdge& coedge) {
    const QvXKEdge& edge = EdgeOf(coedge);
    out.Bit(IsNew(coedge));
    if (!IsNew(coedge)) return WriteNumber(out, edge.Index());
    // The kind comes before the two ends and the curve's own data after them, so a reader knows
    // what to expect and where it runs.
    WriteKind(out, *edge.GetXKCurve());
    for (const QvPtr<QvVertex>& vertex : {edge.Start(), edge.End()}) {
      WriteVertex(out, vertex.Value(), vertex->Point3d(), m_isPatch);
    }
    WriteCurve(out, *edge.GetXKCurve(), m_tolerance);
  }

  // Where the loop begins a side that is new.
  void WriteCorner(PrcWriter& out, const QvCoEdge& side) {
    // An edge that runs against its loop is entered at its end, so there the loop's beginning of
    // the side is End().
    const QvPtr<QvVertex> vertex =
        side.OrientationWithLoop() == QvSense::kOpposite ? side.End() : side.Start();
    WriteVertex(out, vertex.Value(), vertex->Point3d(), m_isPatch);
  }

  const QvXKPackedBody& m_body;
  std::vector<PrcExact::Ptr>& m_surfaces;
  bool m_isPatch = false;
  Counts m_counts = {};
};

}  // namespace

PrcExact::Ptr Body(const QvXKPackedBody& packed) {
  // The lambda holds the list, so the surfaces live as long as the record can be written. `packed`
  // is held by reference and has to outlive the record.
  const auto surfaces = std::make_shared<std::vector<PrcExact::Ptr>>();
  return BodyRecord(
      [&packed, surfaces](PrcWriter& out) { PackedBodyWriter(packed, *surfaces).Write(out); });
}

}  // namespace PrcCompact
