#include "tessellation/delaunay/DlPredicates.h"

#include <algorithm>
#include <cstdint>

// An expansion is an exact number as a sum of doubles: by rising size, none overlapping another,
// zeros left out.  Its last part has the sign of the whole and nearly its value.  Sums and products
// of expansions are exact, and their types know how many parts they can have at most, so that all
// of them stand on the stack: with lists from the heap a ring of points takes five times as long.

static constexpr double kSplitter = 0x1p27 + 1.0;  // halves the 53 bits of a double
static constexpr double kResultErrBound = (1.0 + 8.0 * kDlEpsilon) * kDlEpsilon;
static constexpr double kCcwErrBoundB = (2.0 + 12.0 * kDlEpsilon) * kDlEpsilon;
static constexpr double kCcwErrBoundC = (1.0 + 6.0 * kDlEpsilon) * kDlEpsilon * kDlEpsilon;

namespace {

// The rounded result of an operation, and exactly what rounding took away.
struct Rounded {
  double value;
  double tail;
};

// Needs |a| >= |b|.
Rounded FastTwoSum(double a, double b) {
  const double x = a + b;
  return {x, b - (x - a)};
}

Rounded TwoSum(double a, double b) {
  const double x = a + b, bvirtual = x - a, avirtual = x - bvirtual;
  return {x, (a - avirtual) + (b - bvirtual)};
}

Rounded TwoDiff(double a, double b) {
  const double x = a - b, bvirtual = a - x, avirtual = x + bvirtual;
  return {x, (a - avirtual) + (bvirtual - b)};
}

double TwoDiffTail(double a, double b) { return TwoDiff(a, b).tail; }

// A double as the sum of two with half its bits, whose products are exact.
struct Halves {
  explicit Halves(double a) {
    const double c = kSplitter * a;
    high = c - (c - a);
    low = a - high;
  }
  double high, low;
};

Rounded TwoProduct(double a, double b, const Halves& bHalves) {
  const double x = a * b;
  const Halves aHalves(a);
  const double rest =
      x - aHalves.high * bHalves.high - aHalves.low * bHalves.high - aHalves.high * bHalves.low;
  return {x, aHalves.low * bHalves.low - rest};
}
Rounded TwoProduct(double a, double b) { return TwoProduct(a, b, Halves(b)); }

}  // namespace

// h = e + f; answers the number of its parts.
static int stFastExpansionSumZeroElim(int eLength, const double* e, int fLength, const double* f,
                                      double* h) {
  int i = 0, j = 0, length = 0;
  const auto next = [&] {
    if (i == eLength) return f[j++];
    if (j == fLength) return e[i++];
    return std::fabs(f[j]) > std::fabs(e[i]) ? e[i++] : f[j++];
  };
  double sum = next();
  for (int parts = eLength + fLength - 1; parts > 0; --parts) {
    const Rounded added = TwoSum(sum, next());
    sum = added.value;
    if (added.tail != 0.0) h[length++] = added.tail;
  }
  if (sum != 0.0 || length == 0) h[length++] = sum;
  return length;
}

// h = e * b
static int stScaleExpansionZeroElim(int eLength, const double* e, double b, double* h) {
  const Halves bHalves(b);
  int length = 0;
  const Rounded first = TwoProduct(e[0], b, bHalves);
  double sum = first.value;
  if (first.tail != 0.0) h[length++] = first.tail;
  for (int i = 1; i < eLength; ++i) {
    const Rounded product = TwoProduct(e[i], b, bHalves);
    const Rounded low = TwoSum(sum, product.tail);
    if (low.tail != 0.0) h[length++] = low.tail;
    const Rounded high = FastTwoSum(product.value, low.value);
    if (high.tail != 0.0) h[length++] = high.tail;
    sum = high.value;
  }
  if (sum != 0.0 || length == 0) h[length++] = sum;
  return length;
}

// The same value in as few parts as possible, in place.  The last one is then the value, rounded.
static int stCompressExpansion(int length, double* e) {
  int bottom = length - 1;
  double sum = e[bottom];
  for (int i = length - 2; i >= 0; --i) {
    const Rounded added = FastTwoSum(sum, e[i]);
    sum = added.value;
    if (added.tail != 0.0) {
      e[bottom--] = added.value;
      sum = added.tail;
    }
  }
  int top = 0;
  for (int i = bottom + 1; i < length; ++i) {
    const Rounded added = FastTwoSum(e[i], sum);
    sum = added.value;
    if (added.tail != 0.0) e[top++] = added.tail;
  }
  e[top] = sum;
  return top + 1;
}

namespace {

template <int kRoom>
struct Expansion {
  int length;
  double parts[kRoom];

  double Top() const { return parts[length - 1]; }
  double CompressedTop() {
    length = stCompressExpansion(length, parts);
    return Top();
  }
};

template <int kE, int kF>
Expansion<kE + kF> operator+(const Expansion<kE>& e, const Expansion<kF>& f) {
  Expansion<kE + kF> sum;
  sum.length = stFastExpansionSumZeroElim(e.length, e.parts, f.length, f.parts, sum.parts);
  return sum;
}

template <int kE>
Expansion<2 * kE> operator*(const Expansion<kE>& e, double b) {
  Expansion<2 * kE> product;
  product.length = stScaleExpansionZeroElim(e.length, e.parts, b, product.parts);
  return product;
}

template <int kE>
Expansion<kE> operator-(Expansion<kE> e) {
  for (int i = 0; i < e.length; ++i) e.parts[i] = -e.parts[i];
  return e;
}

// (a + aTail) +- (b + bTail)
Expansion<4> TwoTwoSum(Rounded a, Rounded b) {
  const Rounded s0 = TwoSum(a.tail, b.tail);
  const Rounded s1 = TwoSum(a.value, s0.value);
  const Rounded s2 = TwoSum(s1.tail, b.value);
  const Rounded s3 = TwoSum(s1.value, s2.value);
  return {4, {s0.tail, s2.tail, s3.tail, s3.value}};
}

// p * q - r * s
Expansion<4> Exact(double p, double q, double r, double s) {
  const Rounded b = TwoProduct(r, s);
  return TwoTwoSum(TwoProduct(p, q), {-b.value, -b.tail});
}

bool Clears(double estimate, double bound) { return estimate >= bound || -estimate >= bound; }

}  // namespace

double stCounterClockwiseAdapt(QvgVector2d a, QvgVector2d b, QvgVector2d c, double detsum) {
  const double acx = a.x - c.x, bcx = b.x - c.x, acy = a.y - c.y, bcy = b.y - c.y;
  Expansion<4> det = Exact(acx, bcy, acy, bcx);
  double estimate = det.CompressedTop();
  if (Clears(estimate, kCcwErrBoundB * detsum)) return estimate;

  // The differences were rounded too.  With their tails the determinant is
  //   (acx + acxtail) (bcy + bcytail) - (acy + acytail) (bcx + bcxtail).
  const double acxtail = TwoDiffTail(a.x, c.x), bcxtail = TwoDiffTail(b.x, c.x);
  const double acytail = TwoDiffTail(a.y, c.y), bcytail = TwoDiffTail(b.y, c.y);
  const bool aIsExact = acxtail == 0.0 && acytail == 0.0;
  const bool bIsExact = bcxtail == 0.0 && bcytail == 0.0;
  if (aIsExact && bIsExact) return estimate;
  if (aIsExact || bIsExact) {
    if (Clears(estimate, kResultErrBound * detsum)) return estimate;
    return (det +
            (aIsExact ? Exact(acx, bcytail, acy, bcxtail) : Exact(acxtail, bcy, acytail, bcx)))
        .Top();
  }

  Expansion<8> withATails = det + Exact(acxtail, bcy, acytail, bcx);
  estimate = withATails.CompressedTop();
  if (Clears(estimate, kResultErrBound * detsum)) return estimate;
  Expansion<12> withTails = withATails + Exact(acx, bcytail, acy, bcxtail);
  estimate = withTails.CompressedTop();
  if (Clears(estimate, kCcwErrBoundC * detsum)) return estimate;
  return (withTails + Exact(acxtail, bcytail, acytail, bcxtail)).Top();
}

#ifdef __SIZEOF_INT128__
// The determinant as a whole number of 256 bits.  Points of one face nearly always differ so little
// in size that all their coordinates are multiples of one power of two, less than 2^61 times.
// False where they are not.
static bool stInCircleInIntegers(const QvgVector2d (&points)[4], double& det) {
  using Wide = unsigned __int128;

  double largest = 0.0;
  for (const QvgVector2d& p : points) largest = std::max({largest, std::fabs(p.x), std::fabs(p.y)});
  const int exponent = 60 - std::ilogb(largest);
  if (!(largest > 0.0) || std::abs(exponent) > 250) return false;  // the answer must be a double
  const double scale = std::ldexp(1.0, exponent);
  std::int64_t x[4], y[4];
  for (int i = 0; i < 4; ++i) {
    const double sx = points[i].x * scale, sy = points[i].y * scale;
    x[i] = static_cast<std::int64_t>(sx);
    y[i] = static_cast<std::int64_t>(sy);
    if (static_cast<double>(x[i]) != sx || static_cast<double>(y[i]) != sy) return false;
  }
  for (int i = 0; i < 3; ++i) {
    x[i] -= x[3];
    y[i] -= y[3];
  }

  // high * 2^128 + low, in two's complement.
  Wide high = 0, low = 0;
  for (int i = 0; i < 3; ++i) {
    const int q = (i + 1) % 3, r = (i + 2) % 3;
    const __int128 cross = static_cast<__int128>(x[q]) * y[r] - static_cast<__int128>(x[r]) * y[q];
    const Wide lift = static_cast<Wide>(static_cast<__int128>(x[i]) * x[i]) +
                      static_cast<Wide>(static_cast<__int128>(y[i]) * y[i]);
    const Wide size = cross < 0 ? -static_cast<Wide>(cross) : static_cast<Wide>(cross);
    const std::uint64_t size0 = size, size1 = size >> 64, lift0 = lift, lift1 = lift >> 64;
    const Wide low0 = static_cast<Wide>(size0) * lift0;
    const Wide middle = static_cast<Wide>(size1) * lift0 + (low0 >> 64);
    const Wide middle1 = static_cast<Wide>(size0) * lift1 + static_cast<std::uint64_t>(middle);
    Wide termLow = middle1 << 64 | static_cast<std::uint64_t>(low0);
    Wide termHigh = static_cast<Wide>(size1) * lift1 + (middle >> 64) + (middle1 >> 64);
    if (cross < 0) {
      termLow = -termLow;
      termHigh = ~termHigh + (termLow == 0);
    }
    low += termLow;
    high += termHigh + (low < termLow);
  }
  const bool isNegative = high >> 127;
  if (isNegative) {
    low = -low;
    high = ~high + (low == 0);
  }
  det = std::ldexp(static_cast<double>(high), 128) + static_cast<double>(low);
  det = std::ldexp(isNegative ? -det : det, -4 * exponent);
  return true;
}
#endif

double stInCircleExact(QvgVector2d a, QvgVector2d b, QvgVector2d c, QvgVector2d d) {
#ifdef __SIZEOF_INT128__
  double det;
  if (stInCircleInIntegers({a, b, c, d}, det)) return det;
#endif
  // The determinant from the coordinates as they are, without differences that would be rounded.
  const auto cross = [](QvgVector2d p, QvgVector2d q) { return Exact(p.x, q.y, q.x, p.y); };
  const auto lifted = [](const Expansion<12>& e, QvgVector2d p, double sign) {
    return e * p.x * (sign * p.x) + e * p.y * (sign * p.y);
  };
  const Expansion<4> ab = cross(a, b), bc = cross(b, c), cd = cross(c, d), da = cross(d, a);
  const Expansion<4> ac = cross(a, c), bd = cross(b, d);
  const Expansion<96> adet = lifted(bc + cd + -bd, a, 1.0);
  const Expansion<96> bdet = lifted(cd + da + ac, b, -1.0);
  const Expansion<96> cdet = lifted(da + ab + bd, c, 1.0);
  const Expansion<96> ddet = lifted(ab + bc + -ac, d, -1.0);
  return ((adet + bdet) + (cdet + ddet)).Top();
}
