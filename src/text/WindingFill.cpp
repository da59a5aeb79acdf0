// Level lines through all corners and crossings cut the plane into bands.  No two sides cross
// within a band, so that their order from left to right tells what is filled.  What lies between
// the same two sides in bands that follow each other is one piece, and is cut into triangles at
// once.
#include "text/WindingFill.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <utility>

namespace {

// Of an outline that only a damaged font has.
constexpr std::size_t kMaxSides = 2000, kMaxLevels = 6000;

// A side of a contour, from its lower end to its upper one.
struct Side {
  yx_Point2D bottom, top;
  int turn;  // 1 where the contour runs down it, so that it turns around what lies on the right
  int piece = -1;  // the last one of which it is the left border

  double At(double y) const {
    if (y == bottom.y) return bottom.x;
    if (y == top.y) return top.x;
    return bottom.x + (static_cast<double>(top.x) - bottom.x) * (y - bottom.y) /
                          (static_cast<double>(top.y) - bottom.y);
  }
};

struct Piece {
  const Side *left, *right;
  double bottom, top;
};

std::vector<Side> stSides(const std::vector<std::vector<yx_Point2D>>& contours) {
  std::vector<Side> sides;
  for (const std::vector<yx_Point2D>& contour : contours) {
    for (std::size_t i = 0; i < contour.size(); ++i) {
      const yx_Point2D &from = contour[i], &to = contour[(i + 1) % contour.size()];
      if (from.y > to.y) sides.push_back({to, from, 1});
      if (from.y < to.y) sides.push_back({from, to, -1});
    }
  }
  return sides;
}

// None when there are too many.
std::vector<double> stLevels(const std::vector<Side>& sides) {
  std::vector<double> levels;
  for (std::size_t i = 0; i < sides.size(); ++i) {
    if (levels.size() > kMaxLevels) return {};
    const Side& a = sides[i];
    levels.push_back(a.bottom.y);
    levels.push_back(a.top.y);
    for (std::size_t k = 0; k < i; ++k) {
      const Side& b = sides[k];
      const double bottom = std::max(a.bottom.y, b.bottom.y), top = std::min(a.top.y, b.top.y);
      if (bottom >= top) continue;
      const double below = a.At(bottom) - b.At(bottom), above = a.At(top) - b.At(top);
      if (below * above < 0) levels.push_back(bottom + (top - bottom) * (below / (below - above)));
    }
  }
  std::sort(levels.begin(), levels.end());
  levels.erase(std::unique(levels.begin(), levels.end()), levels.end());
  return levels;
}

// Adds what is filled between two levels, as a piece or to the piece below.
void stFillBand(std::vector<Side>& sides, double bottom, double top, std::vector<Piece>& pieces) {
  const double middle = (bottom + top) / 2;
  std::vector<std::pair<double, Side*>> crossed;
  for (Side& side : sides) {
    if (side.bottom.y <= bottom && top <= side.top.y) crossed.emplace_back(side.At(middle), &side);
  }
  std::sort(crossed.begin(), crossed.end());

  int turns = 0;
  Side* left = nullptr;
  for (const auto& [x, side] : crossed) {
    if (turns == 0) left = side;
    turns += side->turn;
    if (turns != 0 || left->At(middle) == x) continue;
    Piece* const below = left->piece < 0 ? nullptr : &pieces[left->piece];
    if (below && below->right == side && below->top == bottom) {
      below->top = top;
    } else {
      left->piece = static_cast<int>(pieces.size());
      pieces.push_back({left, side, bottom, top});
    }
  }
}

// The corners of all pieces on each level, from left to right.
class Corners {
 public:
  Corners(const std::vector<Piece>& pieces, std::vector<yx_Point2D>& points) {
    for (const Piece& piece : pieces) {
      for (double y : {piece.bottom, piece.top}) {
        for (const Side* side : {piece.left, piece.right}) {
          const yx_Point2D corner{static_cast<float>(side->At(y)), static_cast<float>(y)};
          const bool isNew = m_levels[y].emplace(corner.x, static_cast<int>(points.size())).second;
          if (isNew) points.push_back(corner);
        }
      }
    }
  }

  std::vector<int> Between(const Piece& piece, double y) const {
    // Where the two sides meet, rounding may exchange them.
    const auto ends = std::minmax(
        {static_cast<float>(piece.left->At(y)), static_cast<float>(piece.right->At(y))});
    const std::map<float, int>& level = m_levels.at(y);
    const auto end = level.upper_bound(ends.second);
    std::vector<int> corners;
    for (auto i = level.lower_bound(ends.first); i != end; ++i) corners.push_back(i->second);
    return corners;
  }

 private:
  std::map<double, std::map<float, int>> m_levels;
};

}  // namespace

void FillByWinding(const std::vector<std::vector<yx_Point2D>>& contours,
                   std::vector<yx_Point2D>& points, std::vector<int>& indices) {
  std::vector<Side> sides = stSides(contours);
  if (sides.size() > kMaxSides) return;
  const std::vector<double> levels = stLevels(sides);

  std::vector<Piece> pieces;
  for (std::size_t i = 1; i < levels.size(); ++i) {
    stFillBand(sides, levels[i - 1], levels[i], pieces);
  }

  const Corners corners(pieces, points);
  for (const Piece& piece : pieces) {
    const std::vector<int> bottom = corners.Between(piece, piece.bottom);
    const std::vector<int> top = corners.Between(piece, piece.top);
    for (std::size_t i = 1; i < top.size(); ++i) {
      indices.insert(indices.end(), {bottom[0], top[i], top[i - 1]});
    }
    for (std::size_t i = 1; i < bottom.size(); ++i) {
      indices.insert(indices.end(), {bottom[i - 1], bottom[i], top.back()});
    }
  }
}
