#include "host/scene/AFFINEPARTS.h"

#include <algorithm>
#include <cmath>
#include <utility>

// --- Quaternions and arrays of 3 x 3 ------------------------------------------------------------

using Rows = double[3][3];

static const double kSqrtHalf = 0.7071067811865476;

static HQUAT Qt_Conj(const HQUAT& q) { return {-q.x, -q.y, -q.z, q.w}; }

static HQUAT Qt_Mul(const HQUAT& a, const HQUAT& b) {
  return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
          a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
          a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
          a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

static double vdot(const double* a, const double* b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

static void vcross(const double* a, const double* b, double* out) {
  out[0] = a[1] * b[2] - a[2] * b[1];
  out[1] = a[2] * b[0] - a[0] * b[2];
  out[2] = a[0] * b[1] - a[1] * b[0];
}

// det(m) times the transposed inverse.
static void adjoint_transpose(const Rows& m, Rows& out) {
  vcross(m[1], m[2], out[0]);
  vcross(m[2], m[0], out[1]);
  vcross(m[0], m[1], out[2]);
}

static double norm_one(const Rows& m) {   // the largest sum of a column
  double largest = 0.0;
  for (int c = 0; c < 3; ++c)
    largest = std::max(largest, std::fabs(m[0][c]) + std::fabs(m[1][c]) + std::fabs(m[2][c]));
  return largest;
}

static double norm_inf(const Rows& m) {   // the largest sum of a row
  double largest = 0.0;
  for (const double(&row)[3] : m)
    largest = std::max(largest, std::fabs(row[0]) + std::fabs(row[1]) + std::fabs(row[2]));
  return largest;
}

static void stSetIdentity(Rows& m) {
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < 3; ++c) m[r][c] = r == c;
}

// Fills up to 4 x 4 with the identity's last row and column.
static void stPad(const Rows& rows, double (&out)[4][4]) {
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) out[r][c] = r < 3 && c < 3 ? rows[r][c] : r == c;
}

HQUAT Qt_FromMatrix(const double (&m)[4][4]) {
  const double trace = m[0][0] + m[1][1] + m[2][2];
  double q[4];   // x, y, z, w
  if (trace >= 0.0) {
    const double root = std::sqrt(trace + m[3][3]);
    const double s = 0.5 / root;
    q[0] = (m[2][1] - m[1][2]) * s;
    q[1] = (m[0][2] - m[2][0]) * s;
    q[2] = (m[1][0] - m[0][1]) * s;
    q[3] = root / 2.0;
  } else {
    // Start from the largest component, so that no small one is divided by.
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i]) i = 2;
    const int j = (i + 1) % 3;
    const int k = (i + 2) % 3;
    const double root = std::sqrt(m[i][i] - (m[j][j] + m[k][k]) + m[3][3]);
    const double s = 0.5 / root;
    q[i] = root / 2.0;
    q[j] = (m[i][j] + m[j][i]) * s;
    q[k] = (m[k][i] + m[i][k]) * s;
    q[3] = (m[k][j] - m[j][k]) * s;
  }
  const double scale = m[3][3] == 1.0 ? 1.0 : 1.0 / std::sqrt(m[3][3]);
  return {q[0] * scale, q[1] * scale, q[2] * scale, q[3] * scale};
}

// --- The rotation nearest to a matrix -----------------------------------------------------------

// The unit vector u whose mirror, v -> v - 2 (u.v) u, brings `v` onto the z axis, times the square
// root of 2, so that mirroring takes no factor.
static void make_reflector(const double* v, double (&u)[3]) {
  const double length = std::sqrt(vdot(v, v));
  u[0] = v[0];
  u[1] = v[1];
  u[2] = v[2] + (v[2] < 0.0 ? -length : length);
  const double scale = std::sqrt(2.0 / vdot(u, u));
  for (double& component : u) component *= scale;
}

static void reflect_cols(Rows& m, const double (&u)[3]) {
  for (int c = 0; c < 3; ++c) {
    const double s = u[0] * m[0][c] + u[1] * m[1][c] + u[2] * m[2][c];
    for (int r = 0; r < 3; ++r) m[r][c] -= u[r] * s;
  }
}

static void reflect_rows(Rows& m, const double (&u)[3]) {
  for (double(&row)[3] : m) {
    const double s = vdot(u, row);
    for (int c = 0; c < 3; ++c) row[c] -= u[c] * s;
  }
}

// The column with the largest element, or -1 when all are 0.
static int find_max_col(const Rows& m) {
  double largest = 0.0;
  int column = -1;
  for (const double(&row)[3] : m) {
    for (int c = 0; c < 3; ++c) {
      if (std::fabs(row[c]) <= largest) continue;
      largest = std::fabs(row[c]);
      column = c;
    }
  }
  return column;
}

static void stGetColumn(const Rows& m, int column, double (&out)[3]) {
  for (int r = 0; r < 3; ++r) out[r] = m[r][column];
}

// The rotation nearest to a matrix that keeps one direction alone, or none.  Changes m.
static void do_rank1(Rows& m, Rows& q) {
  stSetIdentity(q);
  const int column = find_max_col(m);
  if (column < 0) return;
  double left[3], right[3];
  stGetColumn(m, column, left);
  make_reflector(left, left);
  reflect_cols(m, left);
  make_reflector(m[2], right);
  reflect_rows(m, right);
  if (m[2][2] < 0.0) q[2][2] = -1.0;
  reflect_cols(q, left);
  reflect_rows(q, right);
}

// The same for one that flattens space onto a plane: mirrored into the x-y plane on both sides,
// it leaves the best turn in that plane.
static void do_rank2(Rows& m, const Rows& adjoint, Rows& q) {
  const int column = find_max_col(adjoint);
  if (column < 0) return do_rank1(m, q);
  double left[3], right[3];
  stGetColumn(adjoint, column, left);
  make_reflector(left, left);
  reflect_cols(m, left);
  vcross(m[0], m[1], right);
  make_reflector(right, right);
  reflect_rows(m, right);

  const double w = m[0][0], x = m[0][1], y = m[1][0], z = m[1][1];
  const bool isTurn = w * z > x * y;
  const double c = isTurn ? z + w : z - w;
  const double s = isTurn ? y - x : y + x;
  const double d = std::sqrt(c * c + s * s);
  stSetIdentity(q);
  q[0][0] = isTurn ? c / d : -c / d;
  q[1][1] = c / d;
  q[0][1] = isTurn ? -s / d : s / d;
  q[1][0] = s / d;
  reflect_cols(q, left);
  reflect_rows(q, right);
}

// Splits the 3 x 3 part of m into a rotation q, perhaps with a mirror, and a symmetric stretch s:
// m = q * s.  Newton's steps towards a matrix that is its own transposed inverse end there within
// 6 rounds for any sound matrix.  Answers the determinant that the last step saw.
static double polar_decomp(const double (&m)[4][4], double (&q)[4][4], double (&s)[4][4]) {
  const int kMaxRounds = 100;
  Rows step;
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < 3; ++c) step[r][c] = m[c][r];
  double one = norm_one(step);
  double inf = norm_inf(step);
  double determinant = 0.0;
  double change = 0.0;
  int round = 0;
  do {
    Rows adjoint;
    adjoint_transpose(step, adjoint);
    determinant = vdot(step[0], adjoint[0]);
    if (determinant == 0.0) {
      Rows flat;
      std::copy(&step[0][0], &step[0][0] + 9, &flat[0][0]);
      do_rank2(flat, adjoint, step);
      break;
    }
    const double gamma = std::sqrt(std::sqrt(norm_one(adjoint) * norm_inf(adjoint) / (one * inf)) /
                                   std::fabs(determinant));
    const double keep = gamma * 0.5;
    const double add = 0.5 / (gamma * determinant);
    Rows difference;
    for (int r = 0; r < 3; ++r) {
      for (int c = 0; c < 3; ++c) {
        difference[r][c] = step[r][c];
        step[r][c] = keep * step[r][c] + add * adjoint[r][c];
        difference[r][c] -= step[r][c];
      }
    }
    change = norm_one(difference);
    one = norm_one(step);
    inf = norm_inf(step);
  } while (change > one * 1e-6 && ++round < kMaxRounds);

  Rows rotation, stretch;
  for (int r = 0; r < 3; ++r) {
    for (int c = 0; c < 3; ++c) {
      rotation[r][c] = step[c][r];
      stretch[r][c] = step[r][0] * m[0][c] + step[r][1] * m[1][c] + step[r][2] * m[2][c];
    }
  }
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < r; ++c)
      stretch[r][c] = stretch[c][r] = (stretch[r][c] + stretch[c][r]) / 2.0;
  stPad(rotation, q);
  stPad(stretch, s);
  return determinant;
}

// --- The directions of a stretch ----------------------------------------------------------------

// s = u * diag(result) * transpose(u), by Jacobi's rotations: each clears one element beside the
// diagonal.
static HQUAT spect_decomp(const double (&s)[4][4], double (&u)[4][4]) {
  const int kMaxSweeps = 20;
  double diagonal[3] = {s[0][0], s[1][1], s[2][2]};
  double beside[3] = {s[1][2], s[2][0], s[0][1]};   // each named by the axis that it leaves out
  Rows axes;
  stSetIdentity(axes);
  for (int sweep = 0; sweep < kMaxSweeps; ++sweep) {
    if (std::fabs(beside[0]) + std::fabs(beside[1]) + std::fabs(beside[2]) == 0.0) break;
    for (int i = 2; i >= 0; --i) {
      if (beside[i] == 0.0) continue;
      const int p = (i + 1) % 3;
      const int q = (i + 2) % 3;
      const double h = diagonal[q] - diagonal[p];
      double tangent;
      if (std::fabs(h) + 100.0 * std::fabs(beside[i]) == std::fabs(h)) {
        tangent = beside[i] / h;
      } else {
        const double theta = 0.5 * h / beside[i];
        tangent = std::copysign(1.0 / (std::fabs(theta) + std::sqrt(theta * theta + 1.0)), theta);
      }
      const double cosine = 1.0 / std::sqrt(tangent * tangent + 1.0);
      const double sine = tangent * cosine;
      const double tau = sine / (cosine + 1.0);
      const auto turn = [&](double& a, double& b) {
        const double old = a;
        a -= sine * (b + tau * a);
        b += sine * (old - tau * b);
      };
      diagonal[p] -= tangent * beside[i];
      diagonal[q] += tangent * beside[i];
      beside[i] = 0.0;
      turn(beside[q], beside[p]);
      for (double(&row)[3] : axes) turn(row[p], row[q]);
    }
  }
  stPad(axes, u);
  return {diagonal[0], diagonal[1], diagonal[2], 1.0};
}

// The rotation nearest to q among the 24 that put axes on axes.  These are of three kinds: one
// component 1; two components sqrt(1/2); or all four 1/2.  The nearest of a kind takes the signs
// and the largest components of q, and q reaches with it the scalar part
//
//     largest,   sqrt(1/2) * (sum of the two largest),   1/2 * (sum of all).
static HQUAT stNearestAxesTurn(const HQUAT& q) {
  const double components[4] = {q.x, q.y, q.z, q.w};
  int order[4] = {0, 1, 2, 3};
  std::stable_sort(order, order + 4, [&](int a, int b) {
    return std::fabs(components[a]) > std::fabs(components[b]);
  });
  const double one = std::fabs(components[order[0]]);
  const double two = kSqrtHalf * (one + std::fabs(components[order[1]]));
  double all = 0.0;
  for (const double component : components) all += 0.5 * std::fabs(component);

  const int count = all > two && all > one ? 4 : two > one ? 2 : 1;
  const double size = count == 4 ? 0.5 : count == 2 ? kSqrtHalf : 1.0;
  double nearest[4] = {};
  for (int i = 0; i < count; ++i)
    nearest[order[i]] = std::copysign(size, components[order[i]]);
  return {nearest[0], nearest[1], nearest[2], nearest[3]};
}

static void stRowsOf(const HQUAT& q, Rows& m) {
  m[0][0] = 1 - 2 * (q.y * q.y + q.z * q.z);
  m[0][1] = 2 * (q.x * q.y - q.w * q.z);
  m[0][2] = 2 * (q.x * q.z + q.w * q.y);
  m[1][0] = 2 * (q.x * q.y + q.w * q.z);
  m[1][1] = 1 - 2 * (q.x * q.x + q.z * q.z);
  m[1][2] = 2 * (q.y * q.z - q.w * q.x);
  m[2][0] = 2 * (q.x * q.z - q.w * q.y);
  m[2][1] = 2 * (q.y * q.z + q.w * q.x);
  m[2][2] = 1 - 2 * (q.x * q.x + q.y * q.y);
}

// The smallest turn that brings the line of one axis onto the line of `direction`, a unit vector.
static HQUAT stTurnOntoLine(const double (&direction)[3], int& axis) {
  axis = 0;
  for (int i = 1; i < 3; ++i)
    if (std::fabs(direction[i]) > std::fabs(direction[axis])) axis = i;
  double from[3] = {};
  from[axis] = std::copysign(1.0, direction[axis]);
  // The half way vector h gives the turn from a to b as (a x h, a . h).
  double half[3], normal[3];
  for (int i = 0; i < 3; ++i) half[i] = from[i] + direction[i];
  const double length = std::sqrt(vdot(half, half));
  vcross(from, half, normal);
  return {normal[0] / length, normal[1] / length, normal[2] / length, vdot(from, half) / length};
}

// A stretch has its directions in any order, and between equal factors any directions will do.
// Finds the turn p of the axes for which q * p is nearest to the identity, and exchanges the
// factors k to match.
static HQUAT snuggle(const HQUAT& q, HQUAT& k) {
  const double factors[3] = {k.x, k.y, k.z};
  if (k.x == k.y && k.x == k.z) return Qt_Conj(q);

  const int alone = k.x == k.y ? 2 : k.x == k.z ? 1 : k.y == k.z ? 0 : -1;
  double matched[3];
  HQUAT p;
  if (alone >= 0) {
    Rows axes;
    stRowsOf(q, axes);
    double direction[3];
    stGetColumn(axes, alone, direction);
    int axis = 0;
    p = Qt_Mul(Qt_Conj(q), stTurnOntoLine(direction, axis));
    for (int i = 0; i < 3; ++i) matched[i] = factors[i == axis ? alone : (alone + 1) % 3];
  } else {
    p = Qt_Conj(stNearestAxesTurn(q));
    Rows turn;
    stRowsOf(p, turn);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j)
        if (std::fabs(turn[j][i]) > 0.5) matched[i] = factors[j];
  }
  k = {matched[0], matched[1], matched[2], k.w};
  return p;
}

// --- Affine parts -------------------------------------------------------------------------------

void decomp_affine(const double (&matrix)[4][4], HAFFINEPARTS& parts) {
  parts.t = {matrix[0][3], matrix[1][3], matrix[2][3], 0.0};
  double rotation[4][4], stretch[4][4], axes[4][4];
  polar_decomp(matrix, rotation, stretch);
  // A matrix that flattens space has no determinant to tell this, but its rotation may mirror.
  double normal[3];
  vcross(rotation[0], rotation[1], normal);
  const bool isMirror = vdot(normal, rotation[2]) < 0.0;
  parts.f = isMirror ? -1.0 : 1.0;
  if (isMirror) {
    for (int r = 0; r < 3; ++r)
      for (int c = 0; c < 3; ++c) rotation[r][c] = -rotation[r][c];
  }
  parts.q = Qt_FromMatrix(rotation);
  parts.k = spect_decomp(stretch, axes);
  parts.u = Qt_FromMatrix(axes);
  parts.u = Qt_Mul(parts.u, snuggle(parts.u, parts.k));
}

// With matrix = T F Q (U K U^-1), the inverse is Q^-1 (QU K^-1 (QU)^-1) F T^-1.
void invert_affine(const HAFFINEPARTS& parts, HAFFINEPARTS& inverse) {
  const auto reciprocal = [](double k) { return k == 0.0 ? 0.0 : 1.0 / k; };
  HAFFINEPARTS result;
  result.f = parts.f;
  result.q = Qt_Conj(parts.q);
  result.u = Qt_Mul(parts.q, parts.u);
  result.k = {reciprocal(parts.k.x), reciprocal(parts.k.y), reciprocal(parts.k.z), parts.k.w};

  const HQUAT back = {-parts.t.x, -parts.t.y, -parts.t.z, 0.0};
  HQUAT t = Qt_Mul(Qt_Conj(result.u), Qt_Mul(back, result.u));
  t = {result.k.x * t.x, result.k.y * t.y, result.k.z * t.z, 0.0};
  const HQUAT turn = Qt_Mul(result.q, result.u);
  t = Qt_Mul(turn, Qt_Mul(t, Qt_Conj(turn)));
  result.t = parts.f > 0.0 ? t : HQUAT{-t.x, -t.y, -t.z, -t.w};
  inverse = result;
}

static HQUAT stWide(const QUAT& q) { return {q.x, q.y, q.z, q.w}; }
static HQUAT stWide(const POINT3D& p) { return {p.x, p.y, p.z, 0.0}; }

static QUAT stNarrow(const HQUAT& q) {
  return QUAT(static_cast<float>(q.x), static_cast<float>(q.y), static_cast<float>(q.z),
              static_cast<float>(q.w));
}

static POINT3D stNarrowPoint(const HQUAT& q) {
  const QUAT narrow = stNarrow(q);
  return POINT3D(narrow.x, narrow.y, narrow.z);
}

void Convert(const AFFINEPARTS& from, HAFFINEPARTS& to) {
  to = {stWide(from.t), stWide(from.q), stWide(from.u), stWide(from.k), from.f};
}

void Convert(const HAFFINEPARTS& from, AFFINEPARTS& to) {
  to = {stNarrowPoint(from.t), stNarrow(from.q), stNarrow(from.u), stNarrowPoint(from.k),
        static_cast<float>(from.f)};
}

void MtoH(const MATRIX3D* matrix, double (&out)[4][4]) {
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) out[r][c] = matrix->m[c][r];
}

void MATRIX3D::AffineDecompose(AFFINEPARTS& parts) const {
  double columns[4][4];
  MtoH(this, columns);
  HAFFINEPARTS wide;
  decomp_affine(columns, wide);
  Convert(wide, parts);
  parts.q.Invert();   // what turns columns turns rows back
}

void MATRIX3D::AffineCompose(const AFFINEPARTS& parts) {
  SetScale(parts.k);
  if (parts.f < 0.0f) Scale(POINT3D(-1, -1, -1));
  Rotate(parts.q);
  Translate(parts.t);
}

void MATRIX3D::GetRotate(QUAT& rotation) const {
  AFFINEPARTS parts;
  AffineDecompose(parts);
  rotation = parts.q;
}

double MATRIX3D::Sign() const {
  double columns[4][4], rotation[4][4], stretch[4][4];
  MtoH(this, columns);
  return polar_decomp(columns, rotation, stretch) < 0.0 ? -1.0 : 1.0;
}

// --- Euler angles -------------------------------------------------------------------------------

namespace {

// The axes i, j and k of an order.  The third turn is about k, or about i again.
struct Order {
  explicit Order(int order)
      : turnsAlong(order & 1), repeats(order >> 1 & 1), isOdd(order >> 2 & 1) {
    static const int first[4] = {0, 1, 2, 0};
    static const int next[4] = {1, 2, 0, 1};
    i = first[order >> 3 & 3];
    j = next[i + isOdd];
    k = next[i + 1 - isOdd];
  }

  bool turnsAlong;   // each turn takes the next axis along
  bool repeats;
  bool isOdd;        // i, j and k are left-handed
  int i, j, k;
};

}  // namespace

int convEulTypes(int code) {
  static const int turning[12] = {21, 3, 9, 7, 5, 11, 17, 15, 13, 19, 1, 23};
  const int sequence = code & 0xFF;
  if (sequence >= 12) return 0;
  return code & 0x100 ? turning[sequence] : 2 * sequence;
}

EulerAngles Eul_(float x, float y, float z, int order) {
  return {x, y, z, static_cast<double>(order)};
}

EulerAngles Eul_FromHMatrix(const double (&m)[4][4], int code) {
  const double kNoAngle = 1.9073486e-6;   // 16 times the precision of a float
  const Order order(code);
  const int i = order.i, j = order.j, k = order.k;
  EulerAngles angles;
  if (order.repeats) {
    const double sine = std::sqrt(m[i][j] * m[i][j] + m[i][k] * m[i][k]);
    const bool isPlain = sine > kNoAngle;
    angles.x = isPlain ? std::atan2(m[i][j], m[i][k]) : std::atan2(-m[j][k], m[j][j]);
    angles.y = std::atan2(sine, m[i][i]);
    angles.z = isPlain ? std::atan2(m[j][i], -m[k][i]) : 0.0;
  } else {
    const double cosine = std::sqrt(m[i][i] * m[i][i] + m[j][i] * m[j][i]);
    const bool isPlain = cosine > kNoAngle;
    angles.x = isPlain ? std::atan2(m[k][j], m[k][k]) : std::atan2(-m[j][k], m[j][j]);
    angles.y = std::atan2(-m[k][i], cosine);
    angles.z = isPlain ? std::atan2(m[j][i], m[i][i]) : 0.0;
  }
  if (order.isOdd) angles = {-angles.x, -angles.y, -angles.z, 0.0};
  if (order.turnsAlong) std::swap(angles.x, angles.z);
  angles.w = code;
  return angles;
}

EulerAngles Eul_FromQuat(const HQUAT& q, int order) {
  // The transpose of the quaternion's matrix, as SetRotate makes one for rows.
  const double square = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
  const double s = square > 0.0 ? 2.0 / square : 0.0;
  const double xx = q.x * q.x * s, xy = q.x * q.y * s, xz = q.x * q.z * s;
  const double yy = q.y * q.y * s, yz = q.y * q.z * s, zz = q.z * q.z * s;
  const double wx = q.w * q.x * s, wy = q.w * q.y * s, wz = q.w * q.z * s;
  const double matrix[4][4] = {{1.0 - (yy + zz), xy + wz, xz - wy, 0.0},
                               {xy - wz, 1.0 - (xx + zz), yz + wx, 0.0},
                               {xz + wy, yz - wx, 1.0 - (xx + yy), 0.0},
                               {0.0, 0.0, 0.0, 1.0}};
  return Eul_FromHMatrix(matrix, order);
}

HQUAT Eul_ToQuat(const EulerAngles& angles) {
  const Order order(static_cast<int>(angles.w));
  double turns[3] = {angles.x, angles.y, angles.z};
  if (order.turnsAlong) std::swap(turns[0], turns[2]);
  const int axes[3] = {order.i, order.j, order.repeats ? order.i : order.k};
  HQUAT whole = {0.0, 0.0, 0.0, 1.0};
  for (int n = 0; n < 3; ++n) {
    const double half = turns[n] / 2.0;
    double axis[3] = {};
    axis[axes[n]] = std::sin(half);
    whole = Qt_Mul({axis[0], axis[1], axis[2], std::cos(half)}, whole);
  }
  return whole;
}

void Eul_ToHMatrix(const EulerAngles& angles, double (&matrix)[4][4]) {
  Rows rotation;
  stRowsOf(Eul_ToQuat(angles), rotation);
  stPad(rotation, matrix);
}

POINT3D MATRIX3D::GetEulerAngles(int code) const {
  double columns[4][4];
  MtoH(this, columns);
  const EulerAngles angles = Eul_FromHMatrix(columns, convEulTypes(code));
  return POINT3D(static_cast<float>(angles.x), static_cast<float>(angles.y),
                 static_cast<float>(angles.z));
}
