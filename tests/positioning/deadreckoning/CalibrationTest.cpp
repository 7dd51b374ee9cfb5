/*
 * Checks which source the calibrator takes as its reference, the fix, the match or the prediction,
 * and how the shape comparison judges matches beside fixes. The fixture starts with a good fix, a
 * match close to it and a raw track further off; tests then spoil some of these and look at the
 * returned type, the reference and the track. Both classes remember earlier calls, so the order
 * and number of calls matter.
 */
#include <gtest/gtest.h>

#include "positioning/deadreckoning/QzCalibrator.h"
#include "positioning/deadreckoning/QzDRShapeMatchUtil.h"

namespace CPNL {
namespace {

class Calibrator : public testing::Test {
 protected:
  Calibrator() {
    gps_.m_dLat = raw_.m_dLat = 48;
    gps_.m_dLon = raw_.m_dLon = 11;
    gps_.m_dHdop = 1;
    gps_.m_nNumSats = 8;
    gps_.m_nDimension = 2;
    gps_.m_nTimeTag = raw_.m_nTimeTag = 5000;
    // The raw track lies 0.001 degrees north of the fix, about 111 metres, and the match 0.0001,
    // about 11. The three latitudes differ, so a test can tell which one was taken.
    raw_.m_dLat += 0.001;
    match_.m_Matched = gps_;
    match_.m_Matched.m_dLat += 0.0001;
    match_.m_Matched.m_dSpeed = 10;
    // Both histories are filled to the limit with equal records, so matches and fixes agree until
    // a test moves one, and index 3 exists.
    for (size_t i = 0; i < QzMatchHistory::maxSize; ++i) {
      history_.m_Matched.emplace_back();
      history_.m_Current.emplace_back();
    }
  }

  QzDRCalibType calibrate() {
    return calibrator_.Proc(gps_, gps_, match_, history_, raw_, reference_);
  }

  QzCalibrator calibrator_{QzCalibrator::Settings()};
  QzGPSData gps_, raw_, reference_;
  QzCalibMatch match_;
  QzMatchHistory history_;
};

TEST_F(Calibrator, TheFifthGoodFixMovesTheTrack) {
  // The checks come before the call, so they see the state after 0 to 4 good fixes. The fix is the
  // reference from the first call on, but the track is moved onto it in the fifth.
  for (int i = 0; i < 5; ++i) {
    EXPECT_FALSE(calibrator_.IsResetPreStates());
    EXPECT_NE(raw_.m_dLat, gps_.m_dLat);
    EXPECT_EQ(calibrate(), DR_CALIB_GPS);
    EXPECT_EQ(reference_.m_dLat, gps_.m_dLat);
  }
  EXPECT_TRUE(calibrator_.IsResetPreStates());
  EXPECT_EQ(raw_.m_dLat, gps_.m_dLat);
}

TEST_F(Calibrator, OffRoadTheThirdGoodFixDoes) {
  match_.m_nNavStatus = 0;
  calibrate();
  calibrate();
  EXPECT_NE(raw_.m_dLat, gps_.m_dLat);
  calibrate();
  EXPECT_EQ(raw_.m_dLat, gps_.m_dLat);
}

TEST_F(Calibrator, UnambiguousMatchesStandInForBadFixes) {
  // A dilution of 9 rules the fix out, which leaves the match or, failing that, the prediction.
  gps_.m_dHdop = 9;
  struct Case {
    const char* what;
    void (*change)(QzCalibMatch&);
    QzDRCalibType type;
  };
  const QzCalibMatch good = match_;
  for (const Case& each : {
           Case{"good", [](QzCalibMatch&) {}, DR_CALIB_MATCH},
           {"fork near", [](QzCalibMatch& m) { m.m_nDistToBifurcation = 29; }, DR_CALIB_PREDICTION},
           {"fork far", [](QzCalibMatch& m) { m.m_nDistToBifurcation = 30; }, DR_CALIB_MATCH},
           {"across", [](QzCalibMatch& m) { m.m_nFeedbackHeadingDiff = 45; }, DR_CALIB_PREDICTION},
           {"unusable", [](QzCalibMatch& m) { m.m_bFeedbackUsable = false; }, DR_CALIB_PREDICTION},
           {"after a fork",
            [](QzCalibMatch& m) {
              m.m_bFeedbackAmbiguous = true;
              m.m_nDistFromBifurcation = 200;
            },
            DR_CALIB_PREDICTION},
           {"no match", [](QzCalibMatch& m) { m.m_Matched = {}; }, DR_CALIB_PREDICTION},
       }) {
    // The match is restored for each case, so one change cannot leak into the next; the calibrator
    // itself keeps running.
    match_ = good;
    each.change(match_);
    EXPECT_EQ(calibrate(), each.type) << each.what;
  }
}

TEST_F(Calibrator, MatchesFarFromTheFixesAreNotTrustedAtFirst) {
  // While the matches are still distrusted, a distance of 6 in the history is refused and 5 is
  // accepted. After that acceptance even 6 passes, so trust once gained is kept.
  gps_.m_dHdop = 9;
  history_.m_Matched[3].m_nLat = 6;
  EXPECT_EQ(calibrate(), DR_CALIB_PREDICTION);
  history_.m_Matched[3].m_nLat = 5;
  EXPECT_EQ(calibrate(), DR_CALIB_MATCH);
  history_.m_Matched[3].m_nLat = 6;
  EXPECT_EQ(calibrate(), DR_CALIB_MATCH);
}

TEST_F(Calibrator, FastDrivesEndTheDistrust) {
  gps_.m_dHdop = 9;
  // A distance of 11 would keep the distrust up. Speeds count in quarter miles per hour, so 72 is
  // 18 and not enough, while 88 is 22 and ends it.
  history_.m_Matched[3].m_nLat = 11;
  // 18 and 22 miles per hour.
  for (TxVehicleLocation& matched : history_.m_Matched) matched.m_nSpeed = 72;
  EXPECT_EQ(calibrate(), DR_CALIB_PREDICTION);
  for (TxVehicleLocation& matched : history_.m_Matched) matched.m_nSpeed = 88;
  EXPECT_EQ(calibrate(), DR_CALIB_MATCH);
}

TEST_F(Calibrator, EighthReferenceWithoutFixesIsTheMatch) {
  calibrator_.SaveDRGps(raw_);
  for (int i = 0; i < 17; ++i) {
    calibrator_.Proc(raw_, match_.m_Matched, reference_);
    // Rounds 0, 8 and 16 take the match and those between keep the raw track; 17 rounds show the
    // cycle twice over.
    EXPECT_EQ(reference_.m_dLat, i % 8 == 0 ? match_.m_Matched.m_dLat : raw_.m_dLat) << i;
  }
}

// Fixes to the north, 10 units apart, and matches beside them.
TEST(DRShapeMatch, FiveDifferentTracesCount) {
  QzDRShapeMatchUtil util;
  bool similar = false;
  double distance = -1;
  int second = 0;
  // The second runs on from call to call, so the trace stays continuous to the north while the
  // drift changes.
  const auto drive = [&](int seconds, double drift) {
    for (int i = 0; i < seconds; ++i, ++second) {
      TxVehicleLocation gps, match;
      gps.m_nSpeed = 100;
      gps.m_nLat = 10 * second;
      match = gps;
      match.m_nLon = drift * second;
      util.CheckGPSMMTraceSimilarity(gps, match, similar, distance);
    }
  };
  drive(5, 0);
  EXPECT_EQ(distance, -1) << "nothing to compare yet";
  drive(1, 0);
  EXPECT_TRUE(similar);
  EXPECT_NEAR(distance, 0, 1e-9);
  drive(20, 30);
  EXPECT_FALSE(similar);
  // Six seconds beside the fixes turn the verdict round after twenty that differed, so old traces
  // must drop out of the comparison.
  drive(6, 0);
  EXPECT_TRUE(similar);
}

TEST(DRShapeMatch, MovesAMatchThatStoodStill) {
  QzDRShapeMatchUtil util;
  bool similar;
  double distance;
  TxVehicleLocation gps, match;
  gps.m_nSpeed = match.m_nSpeed = 100;
  util.CheckGPSMMTraceSimilarity(gps, match, similar, distance);
  EXPECT_EQ(match.m_nLat, 0);
  gps.m_nLat = 10;
  util.CheckGPSMMTraceSimilarity(gps, match, similar, distance);
  // The fix moved 10 and the match 0, so the match is changed in place by a quarter of that step.
  EXPECT_DOUBLE_EQ(match.m_nLat, 2.5);
}

}  // namespace
}  // namespace CPNL
