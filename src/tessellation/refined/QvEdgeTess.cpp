/*
 * Lines up the stripes of the faces beside an edge: the first one taken fixes the list of points,
 * and later ones only look up their parameters for it.
 */
#include "tessellation/refined/QvEdgeTess.h"

#include <algorithm>

void QvEdgeTess::Take(const QvStripe& stripe, bool isAlong, bool isFirst,
                      const QvgSurface* surface) {
  QvTStructArray<QvgVector2d>& places = isFirst ? uvFirst : uvSecond;
  (isFirst ? surfaceFirst : surfaceSecond) = surface;
  QvTArray<int> indexes = stripe.GetPoint3dIndex();
  QvTStructArray<QvPoint2dTess> uvs = stripe.Points2d();
  if (!isAlong) {
    std::reverse(indexes.begin(), indexes.end());
    std::reverse(uvs.begin(), uvs.end());
  }
  if (pointIndices.GetSize() == 0) {
    // On a seam that the edge crosses, a point has two places one after the other.
    pointIndices = indexes;
    int* const end = std::unique(pointIndices.begin(), pointIndices.end());
    pointIndices.SetSize(static_cast<int>(end - pointIndices.begin()));
  }
  // Searching on from the last match keeps the order: indexes 4 7 7 9 give points 4 7 9, with the
  // uvs at 0, 1 and 3.
  unsigned int at = 0;
  for (const int point : pointIndices) {
    const int* const found = std::find(indexes.begin() + at, indexes.end(), point);
    if (found == indexes.end()) {  // where the mesh is open
      // The infinite place keeps both arrays in step, and the search position stays.
      places.Add(QvgVector2d(HUGE_VAL, HUGE_VAL));
      continue;
    }
    at = static_cast<unsigned int>(found - indexes.begin());
    places.Add(uvs[at++]);
  }
}
