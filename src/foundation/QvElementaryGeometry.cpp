/*
 * Points, vectors, lines, planes and matrices in plain arrays of doubles are measured, projected
 * and inverted here. Most functions load their arrays into vector values, calculate with these and
 * store the result last, so input and output may often be the same array. A line is six doubles,
 * an origin and a direction, and matrices lie row by row. Directions are normalized where they are
 * used, so callers may pass any length. Return codes differ: projections answer 1 for success,
 * invert4x4 answers 0.
 */
#include "foundation/QvElementaryGeometry.h"

#include <algorithm>
#include <cmath>

namespace {

QvgVector3d stVector(const double* v) { return {v[0], v[1], v[2]}; }

void stStore(const QvgVector3d& v, double* out) {
  out[0] = v.x;
  out[1] = v.y;
  out[2] = v.z;
}

// Works on a copy, so the caller's direction keeps its length. A zero vector stays zero.
QvgVector3d stUnit(const double* v) {
  double unit[3] = {v[0], v[1], v[2]};
  unit_vector(unit);
  return stVector(unit);
}

// Directions this close to parallel have no common normal worth using.
bool stAreParallel(double cosine) { return std::fabs(cosine - 1.0) < 1e-6; }

}  // namespace

void get_type_point(double x, double y, double z, double* out) { stStore({x, y, z}, out); }

void set_type_point(const double* src, double* dst) { stStore(stVector(src), dst); }

// The second output is another point of the line, not its direction: (1, 2, 3) with direction (0,
// 0, 1) gives (1, 2, 4).
void get_type_droite(double x, double y, double z, double dx, double dy, double dz, double* p1,
                     double* p2) {
  stStore({x, y, z}, p1);
  stStore({x + dx, y + dy, z + dz}, p2);
}

// Fills six doubles, the origin a and the unit direction towards b. If both points coincide, the
// direction is zero.
void set_type_droite(const double* a, const double* b, double* line) {
  const QvgVector3d from = stVector(a), way = stVector(b) - from;
  stStore(from, line);
  stStore(way, line + 3);
  unit_vector(line + 3);
}

double scalaire(const double* a, const double* b) { return stVector(a).dot(stVector(b)); }

double scalaire2d(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1]; }

double dot_product(double ax, double ay, double az, double bx, double by, double bz) {
  return ax * bx + ay * by + az * bz;
}

QvgVector3d cross_product(double ax, double ay, double az, double bx, double by, double bz) {
  return QvgVector3d(ax, ay, az) * QvgVector3d(bx, by, bz);
}

// Returns the length of the product, which is the area of the parallelogram that a and b span.
double vectoriel(const double* a, const double* b, double* out) {
  stStore(stVector(a) * stVector(b), out);
  return norme(out);
}

double norme(const double* v) { return stVector(v).length(); }

// The test keeps a zero vector as it is instead of dividing by zero.
void unit_vector(double* v) {
  const double length = norme(v);
  if (length > 0.0) stStore(stVector(v) / length, v);
}

double* invert_vect(double* v) {
  stStore(-stVector(v), v);
  return v;
}

double distance(const double* a, const double* b) { return stVector(a).Distance(stVector(b)); }

double distance_pointPoint(double ax, double ay, double az, double bx, double by, double bz) {
  return QvgVector3d(ax, ay, az).Distance({bx, by, bz});
}

double distance2d(const double* a, const double* b) {
  return QvgVector2d(a[0], a[1]).Distance({b[0], b[1]});
}

// By Pythagoras: for the x axis and the point (3, 4, 0), 25 - 9 leaves 16, hence 4. Rounding may
// take the difference just below zero for points on the line, which fabs keeps from becoming NaN.
double distance_pointDroite(const double* origin, const double* direction, const double* point) {
  const QvgVector3d way = stVector(point) - stVector(origin);
  const double along = way.dot(stUnit(direction));
  return std::sqrt(std::fabs(way.lengthSqr() - along * along));
}

// The result has a sign, positive to the left of the way from a to b: with a = (0, 0), b = (2, 0)
// and the point (1, 3) it is 6 / 2 = 3. If a and b coincide, it is the plain distance to a.
double distance2d_PointDroite(const double* point, const double* a, const double* b) {
  const QvgVector2d way(b[0] - a[0], b[1] - a[1]), to(point[0] - a[0], point[1] - a[1]);
  const double length = way.length();
  return length > 0.0 ? (way.x * to.y - way.y * to.x) / length : to.length();
}

// Lays a plane through the first line, parallel to both, and measures how far the second origin is
// from it. Parallel lines span no such normal, so there any point of one line serves; the inner
// fabs covers opposite directions.
double distance_droiteDroite(const double* line1, const double* line2) {
  const QvgVector3d u1 = stUnit(line1 + 3), u2 = stUnit(line2 + 3);
  if (stAreParallel(std::fabs(u1.dot(u2)))) return distance_pointDroite(line2, line2 + 3, line1);
  const QvgVector3d normal = u1 * u2;
  double foot[3];
  projet_pointOnPlan(line1, normal, line2, foot);
  return distance(line2, foot);
}

// The angle is in radians. A cosine of -0.5 counts as 0.5 and gives 60 degrees, about 1.047.
// Parallel lines that lie apart give exactly 0, without the rounding of acos.
double angle_droiteDroite(const double* line1, const double* line2) {
  const double cosine = stUnit(line1 + 3).dot(stUnit(line2 + 3));
  if (stAreParallel(cosine) && distance_droiteDroite(line1, line2) != 0.0) return 0.0;
  // The lines have no sense, so the angle is never blunt.  Rounding may take the cosine past 1.
  return std::acos(std::min(1.0, std::fabs(cosine)));
}

int projet_pointOnDroite(const double* origin, const double* direction, const double* point,
                         double* out) {
  const QvgVector3d from = stVector(origin), unit = stUnit(direction);
  stStore(from + (stVector(point) - from).dot(unit) * unit, out);
  return 1;
}

int projet_pointOnPlan(const double* origin, const double* normal, const double* point,
                       double* out) {
  const QvgVector3d p = stVector(point), unit = stUnit(normal);
  stStore(p - (p - stVector(origin)).dot(unit) * unit, out);
  return 1;
}

// Moves the point along the direction, not along the normal, until it meets the plane. For the
// plane z = 0, the point (0, 0, 2) and the direction (1, 0, -1), down is (0, 0, -2), share is
// sqrt(2), and the step 4 / sqrt(2) leads to (2, 0, 0).
int projet_pointOnPlanWithDir(const double* origin, const double* normal, const double* point,
                              const double* direction, double* out) {
  double foot[3];
  projet_pointOnPlan(origin, normal, point, foot);
  const QvgVector3d p = stVector(point), down = stVector(foot) - p, unit = stUnit(direction);
  const double share = unit.dot(down);
  // A direction within the plane never meets it; out is left untouched then.
  if (std::fabs(share) < kTinyElement) return 0;
  stStore(p + (down.lengthSqr() / share) * unit, out);
  return 1;
}

int barycentre(const double* points, unsigned int n, double* out) {
  QvgVector3d sum;
  // The index is widened before it is multiplied, so that 3 * i can't wrap at 32 bits.
  for (unsigned int i = 0; i < n; ++i) sum += stVector(points + 3 * std::size_t(i));
  stStore(n ? sum / n : sum, out);
  return n != 0;
}

// Adds up the normals of the triangles that fan out from the first point. Each is twice as long as
// its triangle is large, so big ones weigh more, and (a, b, c) is no unit vector: a unit square at
// z = 5 gives (0, 0, 2) and d = -10.
int equation_plan(unsigned int n, const double* points, double& a, double& b, double& c,
                  double& d) {
  if (n < 3 || !points) return 0;
  const QvgVector3d first = stVector(points);
  QvgVector3d sum, reference;
  for (std::size_t i = 1; i + 1 < n; ++i) {
    QvgVector3d normal =
        (stVector(points + 3 * i) - first) * (stVector(points + 3 * (i + 1)) - first);
    // Where the polygon is not convex, triangles turn the other way round.
    if (reference.lengthSqr() == 0.0) reference = normal;
    // The first triangle with an area decides the side. Without the turn, triangles of opposite
    // sense would cancel out.
    if (normal.dot(reference) < 0.0) normal = -normal;
    sum += normal;
  }
  a = sum.x;
  b = sum.y;
  c = sum.z;
  d = -sum.dot(first);
  return 1;
}

// Multiplies the matrix with rows u, v, w by the one with rows X, Y, Z. All three results exist
// before the first is stored, so outputs may overlap inputs.
void cross_vect(const double* u, const double* v, const double* w, const double* X,
                const double* Y, const double* Z, double* out_u, double* out_v, double* out_w) {
  const QvgVector3d x = stVector(X), y = stVector(Y), z = stVector(Z);
  const auto place = [&](const double* p) { return p[0] * x + p[1] * y + p[2] * z; };
  const QvgVector3d results[3] = {place(u), place(v), place(w)};
  stStore(results[0], out_u);
  stStore(results[1], out_v);
  stStore(results[2], out_w);
}

// Yields the adjugate without dividing by the determinant, which is the inverse when the
// determinant is 1, as for rotations.
int inverse_isometrie(const double* r0, const double* r1, const double* r2, double* o0,
                      double* o1, double* o2) {
  const QvgVector3d a = stVector(r0), b = stVector(r1), c = stVector(r2);
  const QvgVector3d bc = b * c, ca = c * a, ab = a * b;  // the columns of the adjugate
  stStore({bc.x, ca.x, ab.x}, o0);
  stStore({bc.y, ca.y, ab.y}, o1);
  stStore({bc.z, ca.z, ab.z}, o2);
  return 0;
}

// Treats v as a row, so its elements weigh the rows of m.
void multiply_matrix_vector(const double* m, double* v) {
  stStore(v[0] * stVector(m) + v[1] * stVector(m + 3) + v[2] * stVector(m + 6), v);
}

// Clears c before it reads a and b, so c must not overlap either of them.
void compmatrice(const double* a, const double* b, double* c) {
  std::fill(c, c + 16, 0.0);
  for (int row = 0; row < 4; ++row) {
    for (int k = 0; k < 4; ++k) {
      for (int col = 0; col < 4; ++col) c[4 * row + col] += a[4 * row + k] * b[4 * k + col];
    }
  }
}

// Indexes divisible by 5 are the diagonal. The negated comparison makes NaN fail as well.
int ident4x4(const double* m) {
  for (int i = 0; i < 16; ++i) {
    if (!(std::fabs(m[i] - (i % 5 == 0)) <= kTinyElement)) return 0;
  }
  return 1;
}

// Nine elements of a 3x3 matrix come first, with the diagonal at 0, 4 and 8, then three of
// translation, which must be zero.
int ident4x3(const double* m) {
  for (int i = 0; i < 12; ++i) {
    if (!(std::fabs(m[i] - (i < 9 && i % 4 == 0)) <= kTinyElement)) return 0;
  }
  return 1;
}

int istran4x3(const double* m) {
  return std::fabs(m[9]) > kTinyElement || std::fabs(m[10]) > kTinyElement ||
         std::fabs(m[11]) > kTinyElement;
}

double det2x2(double a, double b, double c, double d) { return a * d - b * c; }

double det3x3(double a1, double a2, double a3, double b1, double b2, double b3, double c1,
              double c2, double c3) {
  return a1 * det2x2(b2, b3, c2, c3) - b1 * det2x2(a2, a3, c2, c3) + c1 * det2x2(a2, a3, b2, b3);
}

// The determinant of what is left of m without one row and one column.
static double stMinor(const double* m, int withoutRow, int withoutColumn) {
  double e[9];
  int count = 0;
  for (int row = 0; row < 4; ++row) {
    for (int col = 0; col < 4; ++col) {
      if (row != withoutRow && col != withoutColumn) e[count++] = m[4 * row + col];
    }
  }
  // The rest was gathered by rows and is passed by columns, which doesn't change a determinant.
  return det3x3(e[0], e[3], e[6], e[1], e[4], e[7], e[2], e[5], e[8]);
}

double det4x4(const double* m) {
  return m[0] * stMinor(m, 0, 0) - m[1] * stMinor(m, 0, 1) + m[2] * stMinor(m, 0, 2) -
         m[3] * stMinor(m, 0, 3);
}

// Needs a separate result, since each minor reads the elements of the unchanged m.
void adjoint(double* m) {
  double result[16];
  for (int row = 0; row < 4; ++row) {
    for (int col = 0; col < 4; ++col) {
      const double minor = stMinor(m, row, col);
      // Row and column are swapped here: the adjoint is the transposed matrix of cofactors.
      result[4 * col + row] = (row + col) % 2 ? -minor : minor;
    }
  }
  std::copy(result, result + 16, m);
}

// Answers 1 for a tiny corner, with dst untouched, and 2 for a tiny 3x3 block, with dst holding
// the undivided adjoint.
int invert4x4(const double* src, double* dst) {
  const double corner = src[15];
  // Written so that an element that is no number fails too.
  if (!(std::fabs(corner) >= kTinyElement)) return 1;
  const double block = stMinor(src, 3, 3);
  std::copy(src, src + 16, dst);
  adjoint(dst);
  if (!(std::fabs(block) >= kTinyElement)) return 2;
  // The corner times the block is the whole determinant if the last row or the last column is zero
  // besides the corner. Scaling by 2 with corner 1 has the block 8 and 4 as first element of the
  // adjoint, so 0.5 results.
  for (int i = 0; i < 16; ++i) dst[i] /= corner * block;
  return 0;
}
