// Seidel's method.  The sides of the polygon are put one by one, in random order, into a plane that
// is cut into trapezoids: each vertex sends a level line to both sides, up to the next side of the
// polygon.  A trapezoid so has a vertex on its top and one on its bottom.  Where no side joins
// these two, a diagonal does, and what lies between sides and diagonals has a single edge on one
// flank.  Such a piece is cut into triangles in one sweep along the other flank.
#include "text/zk3_tesselator.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <utility>
#include <vector>

namespace {

struct point_t {
  double x, y;
};

bool stSame(const point_t& a, const point_t& b) { return a.x == b.x && a.y == b.y; }

// Of two points at one height the right one is the higher: as if the plane were tilted by a hair,
// so that no two points are level, and no side is.
bool stAbove(const point_t& a, const point_t& b) { return a.y > b.y || (a.y == b.y && a.x > b.x); }

// Above 0 where c lies left of the way from a to b, 0 on it.  The sign is right wherever the
// differences are exact, as those of outlines in single precision are: when both products are too
// close to tell, their rounding errors are counted too.
double stTurn(const point_t& a, const point_t& b, const point_t& c) {
  const double ux = b.x - a.x, uy = b.y - a.y, vx = c.x - a.x, vy = c.y - a.y;
  const double left = ux * vy, right = uy * vx, turn = left - right;
  if (std::abs(turn) > 1e-15 * (std::abs(left) + std::abs(right))) return turn;
  return std::fma(ux, vy, -right) - std::fma(uy, vx, -right);
}

enum Side { kLeft, kRight };

class zk3_tesselator {
 public:
  zk3_tesselator(int ncontours, const int* counts, const double (*vertices)[2]);

  // Answers false for a polygon that crosses itself too badly.
  bool construct_trapezoids();
  int triangulate_monotone_polygons(int limit, int (*triangles)[3]);

 private:
  // Side i of the polygon goes from vertex i to the next one of the contour.  0 stands for none.
  struct Trapezoid {
    int sides[2];     // left and right
    int top, bottom;  // vertices
    int sink;         // its node
  };

  // What finds the trapezoid of a point.  A node that ends in a trapezoid becomes another kind when
  // the trapezoid is cut, so it stays a place to start from.
  struct Node {
    enum Kind { kVertex, kSide, kTrapezoid } kind;
    int index;
    int children[2];  // below and above a vertex, left and right of a side
  };

  // An edge between two vertices.  Edges 2k and 2k + 1 are the same one in both directions.
  struct Edge {
    int from, to;
    bool inside;  // the polygon lies left of it
  };

  const point_t& At(int vertex) const { return m_points[vertex]; }
  int AddNode(Node::Kind kind, int index);
  int AddTrapezoid(const Trapezoid& trapezoid);
  int Locate(int vertex, int toward, int node) const;
  Side SideOf(int side, int vertex) const;
  bool AddVertex(int vertex, int toward, int root);
  bool AddSide(int side);
  bool IsJoined(int side, int a, int b) const;
  std::vector<Edge> monotonate_trapezoids() const;
  std::vector<int> NextEdges(const std::vector<Edge>& edges) const;

  int m_count;
  std::vector<point_t> m_points;
  std::vector<int> m_next, m_previous;
  std::vector<int>
      m_sites;  // the vertex that stands for all at the same place; 0 while it has no lines
  std::vector<int> m_roots[2];   // of each side, where the search for its two ends starts
  // The trapezoids that meet at each vertex's level line: above and below it, left and right of the
  // vertex.
  std::vector<int> m_above[2], m_below[2];
  std::vector<Trapezoid> m_trapezoids;
  std::vector<Node> m_nodes;
};

zk3_tesselator::zk3_tesselator(int ncontours, const int* counts, const double (*vertices)[2])
    : m_count(0), m_trapezoids(1), m_nodes(1) {
  m_points.push_back({});
  m_next.push_back(0);
  m_previous.push_back(0);
  for (int contour = 0; contour < ncontours; ++contour) {
    const int first = m_count + 1, last = m_count + counts[contour];
    for (int i = first; i <= last; ++i) {
      m_points.push_back({vertices[i][0], vertices[i][1]});
      m_next.push_back(i == last ? first : i + 1);
      m_previous.push_back(i == first ? last : i - 1);
    }
    m_count = last;
  }
  m_sites.resize(m_count + 1);
  for (Side side : {kLeft, kRight}) {
    m_above[side].resize(m_count + 1);
    m_below[side].resize(m_count + 1);
  }
  m_trapezoids.reserve(2 * m_count + 2);
  m_nodes.reserve(8 * m_count);
  const int plane = AddTrapezoid({});
  for (auto& roots : m_roots) roots.assign(m_count + 1, m_trapezoids[plane].sink);
}

int zk3_tesselator::AddNode(Node::Kind kind, int index) {
  m_nodes.push_back({kind, index, {}});
  return static_cast<int>(m_nodes.size()) - 1;
}

int zk3_tesselator::AddTrapezoid(const Trapezoid& trapezoid) {
  m_trapezoids.push_back(trapezoid);
  const int index = static_cast<int>(m_trapezoids.size()) - 1;
  m_trapezoids[index].sink = AddNode(Node::kTrapezoid, index);
  return index;
}

// The node of the trapezoid into which one comes from the vertex on the way toward the other one.
int zk3_tesselator::Locate(int vertex, int toward, int node) const {
  const point_t &from = At(vertex), &to = At(toward);
  for (;;) {
    const Node& n = m_nodes[node];
    if (n.kind == Node::kTrapezoid) return node;
    if (n.kind == Node::kVertex) {
      const point_t& p = At(n.index);
      node = n.children[stAbove(stSame(from, p) ? to : from, p)];
    } else {
      const point_t *low = &At(n.index), *high = &At(m_next[n.index]);
      if (stAbove(*low, *high)) std::swap(low, high);
      double turn = stTurn(*low, *high, from);
      if (turn == 0) turn = stTurn(*low, *high, to);  // it starts on this side, or at its end
      node = n.children[turn > 0 ? kLeft : kRight];
    }
  }
}

// On which side of a polygon's side the vertex lies.  One that touches it lies where its contour
// does.
Side zk3_tesselator::SideOf(int side, int vertex) const {
  const point_t *low = &At(side), *high = &At(m_next[side]);
  if (stAbove(*low, *high)) std::swap(low, high);
  for (int v : {vertex, m_next[vertex], m_previous[vertex]}) {
    const double turn = stTurn(*low, *high, At(v));
    if (turn != 0) return turn > 0 ? kLeft : kRight;
  }
  return kRight;
}

// Cuts the trapezoid around the vertex by its level line, unless a vertex at the same place did so.
bool zk3_tesselator::AddVertex(int vertex, int toward, int root) {
  if (m_sites[vertex]) return true;
  const int node = Locate(vertex, toward, root);
  const int upper = m_nodes[node].index;
  const Trapezoid whole = m_trapezoids[upper];
  for (int end : {whole.top, whole.bottom}) {
    if (end && stSame(At(end), At(vertex))) {
      m_sites[vertex] = end;
      return true;
    }
  }
  if (whole.top && !stAbove(At(whole.top), At(vertex))) return false;
  if (whole.bottom && !stAbove(At(vertex), At(whole.bottom))) return false;

  const int lower = AddTrapezoid(whole);
  m_trapezoids[upper].sink = AddNode(Node::kTrapezoid, upper);
  m_trapezoids[upper].bottom = m_trapezoids[lower].top = vertex;
  m_nodes[node] = {Node::kVertex, vertex, {m_trapezoids[lower].sink, m_trapezoids[upper].sink}};
  m_sites[vertex] = vertex;
  for (Side side : {kLeft, kRight}) {
    m_above[side][vertex] = upper;
    m_below[side][vertex] = lower;
    if (m_above[side][whole.bottom] == upper) m_above[side][whole.bottom] = lower;
  }
  return true;
}

// Cuts all trapezoids on the way from the side's upper end to its lower one.  The level line of a
// vertex beside the way ends there from now on, so on the far side of the way the trapezoids above
// and below that line are one.
bool zk3_tesselator::AddSide(int side) {
  int high = side, low = m_next[side];
  if (stSame(At(high), At(low))) return true;
  int highRoot = m_roots[0][side], lowRoot = m_roots[1][side];
  if (stAbove(At(low), At(high))) {
    std::swap(high, low);
    std::swap(highRoot, lowRoot);
  }
  if (!AddVertex(high, low, highRoot) || !AddVertex(low, high, lowRoot)) return false;
  const int end = m_sites[low];

  int current = m_nodes[Locate(high, low, highRoot)].index;
  if (m_trapezoids[current].top != m_sites[high]) return false;
  int pieces[2] = {};  // left and right of the way
  for (bool begins[2] = {true, true};;) {
    const Trapezoid whole = m_trapezoids[current];
    for (Side s : {kLeft, kRight}) {
      if (!begins[s]) continue;  // the piece above goes on
      if (s == kRight && begins[kLeft]) {
        pieces[s] = AddTrapezoid(whole);
        if (m_below[s][whole.top] == current) m_below[s][whole.top] = pieces[s];
      } else {
        pieces[s] = current;
        m_trapezoids[current].sink = AddNode(Node::kTrapezoid, current);
      }
      m_trapezoids[pieces[s]].sides[1 - s] = side;
    }
    m_nodes[whole.sink] = {Node::kSide, side,
                           {m_trapezoids[pieces[kLeft]].sink, m_trapezoids[pieces[kRight]].sink}};

    const int bottom = whole.bottom;
    if (bottom != end && (!bottom || !stAbove(At(bottom), At(end)))) return false;
    const Side beside = bottom == end ? kLeft : SideOf(side, bottom);
    for (Side s : {kLeft, kRight}) {
      begins[s] = bottom == end || s == beside;
      if (begins[s]) m_trapezoids[pieces[s]].bottom = bottom;
      if (m_above[s][bottom] == current) m_above[s][bottom] = pieces[bottom == end ? s : beside];
    }
    if (bottom == end) return true;
    current = m_below[1 - beside][bottom];

    // A sound polygon takes about 7 nodes for each vertex.  One whose sides all cross each other
    // would take thousands.
    if (m_nodes.size() > 32u * m_count + 100) return false;
  }
}

bool zk3_tesselator::construct_trapezoids() {
  std::vector<int> order;
  for (int i = 1; i <= m_count; ++i) order.push_back(i);
  std::shuffle(order.begin(), order.end(), std::minstd_rand(1));

  // After n / log(n) sides, then n / log(log(n)) and so on, the ends of all others are looked up:
  // so that no later search starts far from its goal.
  int inserted = 0;
  for (double share = std::log2(m_count);; share = std::log2(share)) {
    const int until = share >= 1 ? static_cast<int>(std::ceil(m_count / share)) : m_count;
    for (; inserted < until; ++inserted) {
      if (!AddSide(order[inserted])) return false;
    }
    if (inserted == m_count) return true;
    for (int i = inserted; i < m_count; ++i) {
      const int from = order[i], to = m_next[from];
      m_roots[0][from] = Locate(from, to, m_roots[0][from]);
      m_roots[1][from] = Locate(to, from, m_roots[1][from]);
    }
  }
}

bool zk3_tesselator::IsJoined(int side, int a, int b) const {
  const int from = m_sites[side], to = m_sites[m_next[side]];
  return (from == a && to == b) || (from == b && to == a);
}

// The polygon's sides, and the diagonals that cut it into pieces with a single edge on one flank.
std::vector<zk3_tesselator::Edge> zk3_tesselator::monotonate_trapezoids() const {
  std::vector<Edge> edges;
  edges.reserve(6 * m_count);
  for (int i = 1; i <= m_count; ++i) {
    const int from = m_sites[i], to = m_sites[m_next[i]];
    if (from == to || !from || !to) continue;  // a vertex between two at its own place has no lines
    edges.push_back({from, to, true});
    edges.push_back({to, from, false});
  }
  for (const Trapezoid& t : m_trapezoids) {
    const int left = t.sides[kLeft], right = t.sides[kRight];
    if (!left || !right || !t.top || !t.bottom) continue;
    if (!stAbove(At(m_next[right]), At(right))) continue;  // outside
    if (IsJoined(left, t.top, t.bottom) || IsJoined(right, t.top, t.bottom)) continue;
    edges.push_back({t.top, t.bottom, true});
    edges.push_back({t.bottom, t.top, true});
  }
  return edges;
}

// For each edge the one with which the piece to its left goes on: where the edge ends, the next one
// clockwise from the way back.
std::vector<int> zk3_tesselator::NextEdges(const std::vector<Edge>& edges) const {
  std::vector<int> begins(m_count + 2);  // of the edges from each vertex
  for (const Edge& edge : edges) ++begins[edge.from + 1];
  for (int i = 1; i <= m_count + 1; ++i) begins[i] += begins[i - 1];

  std::vector<int> ends = begins, around(edges.size());  // counterclockwise about each vertex
  for (std::size_t i = 0; i < edges.size(); ++i) {
    const point_t &center = At(edges[i].from), &to = At(edges[i].to);
    int place = ends[edges[i].from]++;
    for (; place > begins[edges[i].from]; --place) {
      const Edge& edge = edges[around[place - 1]];
      const bool up = stAbove(to, center), edgeUp = stAbove(At(edge.to), center);
      const double turn = up == edgeUp ? stTurn(center, to, At(edge.to)) : edgeUp ? -1 : 1;
      // A diagonal along a side, to a vertex that touches it, lies on the inner flank of the side.
      if (turn < 0 || (turn == 0 && edge.inside)) break;
      around[place] = around[place - 1];
    }
    around[place] = static_cast<int>(i);
  }

  std::vector<int> next(edges.size());
  for (int vertex = 1; vertex <= m_count; ++vertex) {
    for (int i = begins[vertex]; i < ends[vertex]; ++i) {
      next[around[i] ^ 1] = around[i == begins[vertex] ? ends[vertex] - 1 : i - 1];
    }
  }
  return next;
}

int zk3_tesselator::triangulate_monotone_polygons(int limit, int (*triangles)[3]) {
  const std::vector<Edge> edges = monotonate_trapezoids();
  const std::vector<int> next = NextEdges(edges);
  std::vector<char> seen(edges.size());
  std::vector<int> piece, stack;
  int count = 0;
  for (std::size_t start = 0; start < edges.size(); ++start) {
    if (seen[start]) continue;
    bool inside = true;
    piece.clear();
    for (int edge = static_cast<int>(start); !seen[edge]; edge = next[edge]) {
      seen[edge] = true;
      inside = inside && edges[edge].inside;
      piece.push_back(edges[edge].from);
    }
    if (!inside || piece.size() < 3) continue;

    // The sweep starts behind the single edge, which joins the lowest vertex and the highest.
    const auto below = [this](int a, int b) { return stAbove(At(b), At(a)); };
    const auto ends = std::minmax_element(piece.begin(), piece.end(), below);
    const int highest = *ends.second;
    std::rotate(piece.begin(), ends.first, piece.end());
    if (piece[1] == highest) std::rotate(piece.begin(), piece.begin() + 1, piece.end());

    // On the stack the flank bends inwards; each vertex that makes it bend outwards cuts a corner.
    stack.clear();
    for (int v : piece) {
      while (stack.size() > 1) {
        const int before = stack[stack.size() - 2];
        if (stTurn(At(before), At(stack.back()), At(v)) <= 0) break;
        if (count == limit) return count;
        triangles[count][0] = before;
        triangles[count][1] = stack.back();
        triangles[count][2] = v;
        ++count;
        stack.pop_back();
      }
      stack.push_back(v);
    }
  }
  return count;
}

}  // namespace

int zk3_char_tesselator::triangulate_polygon(int ncontours, const int* counts,
                                             const double (*vertices)[2], int (*triangles)[3]) {
  int count = 0;
  for (int i = 0; i < ncontours; ++i) {
    if (counts[i] < 0 || counts[i] > kMaxVertices - count) return 0;
    count += counts[i];
  }
  if (count < 3) return 0;
  for (int i = 1; i <= count; ++i) {
    if (!std::isfinite(vertices[i][0]) || !std::isfinite(vertices[i][1])) return 0;
  }
  zk3_tesselator tesselator(ncontours, counts, vertices);
  if (!tesselator.construct_trapezoids()) return 0;
  return tesselator.triangulate_monotone_polygons(count - 2 + 2 * (ncontours - 1), triangles);
}
