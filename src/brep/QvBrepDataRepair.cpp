// What files leave open in a body: neighbours, vertices, the senses of faces, and how far a vertex
// reaches.
#include <unordered_map>
#include <vector>

#include "brep/QvBrepData.h"
#include "brep/QvTopoWalk.h"

// Two sides of one edge are neighbours, whether the file says so or not.  Those that it names stay
// as they are: where a solid touches itself, they may tell which faces belong together.
static void stJoinSidesOfEdges(const QvBrepData& body) {
  std::unordered_map<const QvEdge*, QvCoEdge*> firstSides;
  ForEachCoEdge(body, [&](const QvPtr<QvCoEdge>& side, const QvTopoPlace&) {
    if (!side->Edge() || side->GetNeigh()) return;
    firstSides.emplace(side->Edge(), side).first->second->AddNeigh(side);
  });
}

// ---- Vertices ----------------------------------------------------------------------------------

namespace {

// Some files give each edge vertices of its own, beside those of the others by anything up to the
// tolerance.  Ends that meet in a loop are one corner all the same, and share a vertex: else each
// face beside it would end at another place.
class Corners {
 public:
  explicit Corners(double tolerance) : m_tolerance(tolerance) {}

  // Joins the coedge's vertex with that of the one before it in the loop.  An edge so short that
  // its file has rounded its curves away may have none: it ends where those beside it do.
  void Add(QvCoEdge& here) {
    QvCoEdge* const before = here.GetPreviousInLoop();
    if (!before) return;
    const QvPtr<QvVertex> last = EndInLoop(*before, /*isLast=*/true);
    const QvPtr<QvVertex> first = EndInLoop(here, /*isLast=*/false);
    if (last && first) {
      if (last != first) Join(last, first);
    } else if (last) {
      SetEndInLoop(here, /*isLast=*/false, last);
    } else if (first) {
      SetEndInLoop(*before, /*isLast=*/true, first);
    }
  }

  // Makes a vertex for each corner that has several places.  Answers whether any vertices are one.
  bool MakeVertices() {
    for (std::size_t i = 0; i < m_ends.size(); ++i) {
      End& corner = m_ends[CornerOf(i)];
      if (!corner.isSpread) continue;
      if (!corner.shared) corner.shared = new QvUniqueVertex(corner.sum / corner.count, 0.0);
      const QvVertex& own = *m_ends[i].vertex;
      const double reach = own.GetTolerance() + own.Point3d().Distance(corner.shared->Point3d());
      corner.shared->SetTolerance(std::max(corner.shared->GetTolerance(), reach));
    }
    return !m_ends.empty();
  }

  // The vertex of its corner, or itself.
  QvPtr<QvVertex> Shared(const QvPtr<QvVertex>& vertex) {
    const auto found = m_numbers.find(vertex);
    if (found == m_numbers.end()) return vertex;
    const End& corner = m_ends[CornerOf(found->second)];
    return corner.isSpread ? QvPtr<QvVertex>(corner.shared) : corner.vertex;
  }

 private:
  struct End {
    QvPtr<QvVertex> vertex;
    std::size_t next;  // an earlier one of the same corner; the first one stands for all
    QvgVector3d sum;   // of all places of the corner, as far as they are known
    unsigned int count = 1;
    bool isSpread = false;
    QvPtr<QvUniqueVertex> shared = nullptr;
  };

  static QvPtr<QvVertex> EndInLoop(const QvCoEdge& coEdge, bool isLast) {
    const QvSense sense = coEdge.OrientationWithLoop();
    if (sense == QvSense::kUnknown) return nullptr;
    return isLast == (sense == QvSense::kSame) ? coEdge.End() : coEdge.Start();
  }
  static void SetEndInLoop(QvCoEdge& coEdge, bool isLast, const QvPtr<QvVertex>& vertex) {
    const QvSense sense = coEdge.OrientationWithLoop();
    if (sense == QvSense::kUnknown) return;
    isLast == (sense == QvSense::kSame) ? coEdge.SetEnd(vertex) : coEdge.SetStart(vertex);
  }

  void Join(const QvPtr<QvVertex>& a, const QvPtr<QvVertex>& b) {
    const double reach =
        std::max(a->GetTolerance(), m_tolerance) + std::max(b->GetTolerance(), m_tolerance);
    if (!(a->Point3d().Distance(b->Point3d()) <= reach)) return;
    const auto [first, second] = std::minmax({CornerOf(NumberOf(a)), CornerOf(NumberOf(b))});
    if (first == second) return;
    End &corner = m_ends[first], &other = m_ends[second];
    // Of those at one place, the one that reaches farthest stands for all.
    if (other.vertex->GetTolerance() > corner.vertex->GetTolerance()) {
      std::swap(corner.vertex, other.vertex);
    }
    corner.isSpread =
        corner.isSpread || other.isSpread || !(corner.vertex->Point3d() == other.vertex->Point3d());
    corner.sum += other.sum;
    corner.count += other.count;
    other.next = first;
  }
  std::size_t NumberOf(const QvPtr<QvVertex>& vertex) {
    const auto [place, isNew] = m_numbers.emplace(vertex, m_ends.size());
    if (isNew) m_ends.push_back({vertex, m_ends.size(), vertex->Point3d()});
    return place->second;
  }
  std::size_t CornerOf(std::size_t i) {
    while (m_ends[i].next != i) i = m_ends[i].next = m_ends[m_ends[i].next].next;
    return i;
  }

  const double m_tolerance;
  std::unordered_map<const QvVertex*, std::size_t> m_numbers;
  std::vector<End> m_ends;
};

}  // namespace

static void stShareVertices(const QvBrepData& body) {
  Corners corners(body.GetTolerance());
  ForEachCoEdge(body,
                [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) { corners.Add(*coEdge); });
  if (!corners.MakeVertices()) return;
  ForEachCoEdge(body, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
    coEdge->SetStart(corners.Shared(coEdge->Start()));
    coEdge->SetEnd(corners.Shared(coEdge->End()));
  });
}

enum_QvStatus QvBrepData::CalculateAllVertices() {
  stJoinSidesOfEdges(*this);
  enum_QvStatus result = kStatusOk;
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    const enum_QvStatus status = connex->CalculateAllVertices(*TopoContext());
    if (QvFailed(status) && result != kStatusSevere) result = status;
  }
  stShareVertices(*this);
  return result;
}

enum_QvStatus QvBrepData::CalculateFacesOrientations() {
  stJoinSidesOfEdges(*this);
  enum_QvStatus result = kStatusOk;
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      const enum_QvStatus status = shell->CalculateFacesOrientations(*TopoContext());
      if (!QvFailed(result)) result = status;
    }
  }
  return result;
}

enum_QvStatus QvBrepData::UpdateTolerance() {
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  GetCoEdges(coEdges);
  enum_QvStatus result = kStatusOk;
  // A vertex of several positions moves when it grows, and may then miss an end that it had
  // covered. An end that became a position stays covered, so this comes to rest.
  constexpr int kMostPasses = 10;
  for (int pass = 0; pass < kMostPasses; ++pass) {
    bool isChanged = false;
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      isChanged |= coEdge->UpdateTolerance(GetTolerance()) == kStatusUpdate;
    }
    if (!isChanged) break;
    result = kStatusUpdate;
  }
  return result;
}
