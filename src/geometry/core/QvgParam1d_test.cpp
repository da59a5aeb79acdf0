/*
 * Puts the plain mapping and the repeating ones through the same checks, first with random
 * coefficients and trims, then with fixed numbers at the seam and for refused input. EveryKind
 * pairs each mapping with a period written down here, so the expected values don't come from the
 * code being tested. Values of s are mostly compared without regard to whole periods, since a
 * repeating mapping may move s by some of them.
 */
#include "geometry/core/QvgParam1d.h"

#include <gtest/gtest.h>

#include <memory>

#include "geometry/core/QvgAngleParam1d.h"
#include "tests/support/Random.h"

namespace {

const double kPi = QvgMath::Pi();

// A mapping of each kind, with its analytic period; 0 for none.
struct Kind {
  std::unique_ptr<QvgParam1d> param;
  double period;
};

std::vector<Kind> EveryKind(double start) {
  std::vector<Kind> kinds;
  kinds.push_back({std::make_unique<QvgParam1d>(), 0});
  kinds.push_back(
      {std::make_unique<QvgPeriodicParam1d>(QvgInterval(start, start + 5), start, 5), 5});
  // The 100 is the analytic value of half a turn, hence the period of 200.
  kinds.push_back({std::make_unique<QvgAngleParam1d>(QvgInterval(0, 1), 100, start), 200});
  kinds.push_back({std::make_unique<QvgAngleDegParam1d>(QvgInterval(start, start + 360)), 360});
  kinds.push_back({std::make_unique<QvgAngleRadParam1d>(QvgInterval(start, start + 2 * kPi)),
                   2 * kPi});
  return kinds;
}

// How far apart a and b are when whole periods don't count.
double Apart(double a, double b, double period) {
  // The remainder is taken to the nearest multiple: 359 and 1 with a period of 360 differ by -2,
  // so they are 2 apart. A period of 0 would give NaN and is compared directly.
  return std::fabs(period > 0 ? std::remainder(a - b, period) : a - b);
}

bool AnyHolds(const QvTStructArray<QvgInterval>& pieces, double value, double period) {
  for (QvgInterval piece : pieces) {
    const double middle = piece.Mid();
    // The copy of the value that is closest to the piece.
    const double near = period > 0 ? middle + std::remainder(value - middle, period) : value;
    // The piece is a copy, so widening it for rounding leaves the list unchanged.
    if (piece.Enlarge(1e-9).IsPointIn(near, false)) return true;
  }
  return false;
}

// Complements AnyHolds, which would also accept pieces that are too long or overlap: the sum of
// the lengths must match as well.
double Measure(const QvTStructArray<QvgInterval>& pieces) {
  double sum = 0;
  for (const QvgInterval& piece : pieces) sum += piece.Length();
  return sum;
}

}  // namespace

TEST(QvgParam1d, ConvertsThereAndBackForEveryKind) {
  Random random;
  for (int round = 0; round < 3000; ++round) {
    for (Kind& kind : EveryKind(random(-10, 10))) {
      QvgParam1d& param = *kind.param;
      const double period = kind.period;
      // Odd rounds run backwards. The accessor returns a reference, so this writes the coefficient
      // into the mapping and keeps its value for the expected results.
      const double a = param.GetCoeffA() = random(0.2, 4) * (round % 2 ? -1 : 1);
      const double b = param.GetCoeffB() = random(-20, 20);
      // One analytic period takes period / |A| in t: 360 with A = -2 is 180.
      const double userPeriod = period / std::fabs(a);
      const double min = random(-10, 10);
      // Every third trim is a full turn.
      const double length = period > 0 ? userPeriod * (round % 3 ? random(0, 1) : 1) : random(0, 9);
      const QvgInterval trim(min, min + length);
      // A and B are already in place, since they decide how long a trim may be; a full turn must
      // still be accepted.
      ASSERT_EQ(kStatusOk, param.SetTrimInterval(trim));
      SCOPED_TRACE(::testing::Message() << "kind " << param.GetType() << " round " << round);

      const double t = random(trim.Min(), trim.Max());
      const double s = param.ConvParamToAnalyticParam(t);
      EXPECT_LT(Apart(s, a * t + b, period), 1e-9);
      // No reference is needed: a trim of at most one turn holds a single fitting t, except at the
      // two ends of a full turn.
      EXPECT_LT(std::fabs(param.ConvAnalyticParamToParam(s) - t), 1e-9);

      // t may lie on either side of the middle, so the ends are sorted.
      const QvgInterval part(std::min(t, trim.Mid()), std::max(t, trim.Mid()));
      // The last interval has no length and must still give a piece that holds its point.
      for (const QvgInterval& interval : {part, trim, QvgInterval(t, t)}) {
        for (const bool keepWhole : {false, true}) {
          QvTStructArray<QvgInterval> pieces;
          ASSERT_EQ(kStatusOk, param.ConvIntervalToAnalyticInterval(interval, pieces, keepWhole));
          // A split at the seam must neither lose a stretch nor count one twice.
          EXPECT_NEAR(std::fabs(a) * interval.Length(), Measure(pieces), 1e-9);
          // Steps of 0.25 are exact in binary, so share reaches 1 and both ends are tested.
          for (double share = 0; share <= 1; share += 0.25) {
            EXPECT_TRUE(AnyHolds(pieces, a * interval.ParameterAt(share) + b, period));
          }
          if (!param.IsPeriodic()) continue;
          const double start = static_cast<QvgPeriodicParam1d&>(param).GetAnalPeriodStart();
          for (const QvgInterval& piece : pieces) {
            // An angle kept whole may run past its window, so the window test is for the others.
            if (keepWhole && param.IsAngular()) break;
            EXPECT_TRUE(QvgInterval(start, start + period).IncludesTol(piece, false));
          }
        }
      }

      // And back: any stretch of the analytic parameter.
      const double from = random(-10, 10);
      // A repeating kind gets at most one period, a plain one a fixed length of 3.
      const QvgInterval analytic(from, from + (period > 0 ? period * random(0, 1) : 3));
      QvTStructArray<QvgInterval> pieces;
      ASSERT_EQ(kStatusOk, param.ConvAnalyticIntervalToInterval(analytic, pieces));
      EXPECT_NEAR(analytic.Length() / std::fabs(a), Measure(pieces), 1e-9);
      for (double share = 0; share <= 1; share += 0.25) {
        // These values are in t, so whole turns are taken off with the period in t.
        EXPECT_TRUE(AnyHolds(pieces, (analytic.ParameterAt(share) - b) / a, userPeriod));
      }
    }
  }
}

TEST(QvgParam1d, KeepsEveryPointWhenTheParameterChanges) {
  for (Kind& kind : EveryKind(0)) {
    QvgParam1d& param = *kind.param;
    SCOPED_TRACE(param.GetType());
    param.GetCoeffA() = -0.5;
    param.GetCoeffB() = 0.25;
    ASSERT_EQ(kStatusOk, param.SetTrimInterval({1, 4}));
    const auto analyticAt = [&](double share) {
      return param.ConvParamToAnalyticParam(param.GetInterval().ParameterAt(share));
    };
    // Points are named by their share of the interval, because their t changes below. Here t is
    // 1.6 and 3.4, which makes s -0.55 and -1.45 before whole periods.
    const double at0 = analyticAt(0.2), at1 = analyticAt(0.8);

    ASSERT_EQ(kStatusOk, param.Reparametrize({10, 20}));
    EXPECT_LT(Apart(at0, analyticAt(0.2), kind.period), 1e-12);
    // An interval without length is refused, and the next line shows that the old one stays.
    EXPECT_EQ(kStatusSevere, param.Reparametrize({3, 3}));
    EXPECT_EQ(20, param.GetMax());
    ASSERT_EQ(kStatusOk, param.Reverse());
    // A was negative from the start, so one reversal makes it positive.
    EXPECT_FALSE(param.IsReversed());
    // After the reversal, the point at share 0.8 is found at 0.2.
    EXPECT_LT(Apart(at1, analyticAt(0.2), kind.period), 1e-12);
    double factor = 0;
    ASSERT_EQ(kStatusOk, param.ConvToDeg(&factor));
    EXPECT_DOUBLE_EQ(20 * factor, param.GetMax());
    EXPECT_LT(Apart(at1, analyticAt(0.2), kind.period), 1e-12);

    QvgParam1d* copy = nullptr;
    QvgParam1d* stick = nullptr;
    ASSERT_EQ(kStatusOk, param.Copy(copy));
    ASSERT_EQ(kStatusOk, param.MakeStick(stick));
    EXPECT_EQ(param.GetType(), copy->GetType());
    EXPECT_EQ(param.IsPeriodic(), stick->IsPeriodic());
    EXPECT_EQ(param.IsAngular(), stick->IsAngular());
    double period = 0, stickPeriod = 0;
    EXPECT_EQ(param.GetPeriod(period), stick->GetPeriod(stickPeriod));
    // A kind without a period leaves both values at 0, so they agree as well.
    EXPECT_EQ(period, stickPeriod);
    EXPECT_EQ(param.GetMin(), stick->ConvParamToAnalyticParam(param.GetMin()));
    // Copy and MakeStick both hand over ownership.
    delete copy;
    delete stick;
  }
}

TEST(QvgPeriodicParam1d, KeepsItsTwoWindows) {
  const QvgAngleRadParam1d turn;
  EXPECT_EQ(2 * kPi, turn.ConvParamToAnalyticParam(2 * kPi)) << "the end stays the end";
  EXPECT_EQ(0, turn.AnalyticClampValue(2 * kPi, true)) << "the end becomes the start";
  // 7 lies beyond 2 pi, about 6.283, so one turn comes off and about 0.717 remains.
  EXPECT_EQ(7 - 2 * kPi, turn.ConvParamToAnalyticParam(7));
  EXPECT_EQ(20000, turn.AnalyticClampValue(20000, true));

  // At the seam of a full turn the reference tells the two ends apart.
  for (const double reference : {0.1, 6.0}) {
    // Both t = 0 and t = 2 pi fit this s; 0.1 is nearer the first and 6.0 the second.
    EXPECT_EQ(reference < 3 ? 0 : 2 * kPi, turn.ConvAnalyticParamToParam(2 * kPi, &reference));
  }
  const double reference = 0.1, tolerance = 0.2;
  // 6.28 is about 0.003 short of the end, within the tolerance, so it counts as the seam and the
  // reference moves it to 0.
  EXPECT_EQ(0, turn.ConvAnalyticParamToParam(6.28, &reference, &tolerance));

  QvgAngleRadParam1d acrossSeam;
  // This half turn passes 2 pi, so it must come out as 1.5 pi to 2 pi followed by 0 to 0.5 pi.
  ASSERT_EQ(kStatusOk, acrossSeam.SetTrimInterval({1.5 * kPi, 2.5 * kPi}));
  QvTStructArray<QvgInterval> pieces;
  ASSERT_EQ(kStatusOk, acrossSeam.ConvIntervalToAnalyticInterval(acrossSeam.GetInterval(), pieces));
  ASSERT_EQ(2u, pieces.GetSize());
  EXPECT_DOUBLE_EQ(1.5 * kPi, pieces[0].Min());
  EXPECT_DOUBLE_EQ(0.5 * kPi, pieces[1].Max());
  // 7 is longer than a turn. Both calls refuse it, each with its own status, and the trim interval
  // stays.
  EXPECT_EQ(kStatusInvalidInput, acrossSeam.ConvIntervalToAnalyticInterval({0, 7}, pieces));
  EXPECT_EQ(kStatusSevere, acrossSeam.SetTrimInterval({0, 7}));
  EXPECT_EQ(1.5 * kPi, acrossSeam.GetMin());

  EXPECT_TRUE(acrossSeam.ContainsValue(0, true));
  EXPECT_FALSE(acrossSeam.ContainsValue(0, false));
  // t = 0 is the same place as 2 pi, which lies inside the trim; without the period the nearest t
  // is its lower end.
  EXPECT_DOUBLE_EQ(2 * kPi, acrossSeam.ClampValue(0, true));
  EXPECT_EQ(1.5 * kPi, acrossSeam.ClampValue(0, false));
}

TEST(QvgPeriodicParam1d, MakesAnotherTheSame) {
  QvgAngleDegParam1d degrees;
  QvgAngleRadParam1d reversed({0, 2 * kPi});
  reversed.Reverse();
  ASSERT_EQ(kStatusOk, reversed.Trim({1, 3}));
  ASSERT_EQ(kStatusOk, reversed.MakeSame(degrees));
  double period = 0;
  degrees.GetPeriod(period);
  EXPECT_DOUBLE_EQ(2 * kPi, period);
  EXPECT_TRUE(degrees.IsReversed());
  EXPECT_EQ(3, degrees.GetMax());
  // A second call must not turn the direction back.
  ASSERT_EQ(kStatusOk, reversed.MakeSame(degrees));
  EXPECT_TRUE(degrees.IsReversed());
}

TEST(QvgParam1d, BecomesTheKindThatAFileNames) {
  const QvgParam1d stored({0, 1}, 2, 0.5);
  const struct {
    const char* what;
    unsigned int type;
    double start, period;
    enum_QvStatus status;
  } cases[] = {
      {"plain", kTypeParam1d, 0, 0, kStatusOk},
      {"periodic", kTypePeriodicParam1d, 1, 5, kStatusOk},
      {"degrees", kTypeAngleDegParam1d, 0, 0, kStatusOk},
      {"radians", kTypeAngleRadParam1d, 0, 0, kStatusOk},
      {"any angle", kTypeAngleParam1d, 0, 0, kStatusNullPointer},
      {"no period", kTypePeriodicParam1d, 1, 0, kStatusInvalidInput},
      {"negative period", kTypePeriodicParam1d, 1, -5, kStatusInvalidInput},
      {"endless period", kTypePeriodicParam1d, 1, INFINITY, kStatusInvalidInput},
      {"no number", kTypePeriodicParam1d, NAN, 5, kStatusInvalidInput},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgParam1d* out = nullptr;
    EXPECT_EQ(c.status, stored.ReconstructFromType(c.type, c.start, c.period, out));
    // Takes ownership on success and holds null after a refusal.
    const std::unique_ptr<QvgParam1d> made(out);
    if (QvFailed(c.status)) {
      EXPECT_EQ(nullptr, out);
      continue;
    }
    EXPECT_EQ(c.type, made->GetType());
    EXPECT_EQ(2, made->GetCoeffA());
    EXPECT_EQ(1, made->GetMax());
    // 2 * 0.5 + 0.5 is 1.5, which lies in the window of each kind made here, so no whole period is
    // added or taken off.
    EXPECT_EQ(1.5, made->ConvParamToAnalyticParam(0.5));
    if (c.type != kTypeParam1d) {
      // `out` still points to what `made` owns; this refusal comes before `out` is cleared.
      EXPECT_EQ(kStatusSevere, made->ReconstructFromType(kTypeParam1d, 0, 0, out))
          << "only from a plain one";
    }
  }

  // What no maker refused still comes to an end.
  const QvgPeriodicParam1d odd({0, 1}, 0, -3);
  // With A = 1 and B = 0 the value must come back unchanged, even though the constructor was given
  // the period -3.
  EXPECT_EQ(0.5, odd.ConvAnalyticParamToParam(odd.ConvParamToAnalyticParam(0.5)));
}
