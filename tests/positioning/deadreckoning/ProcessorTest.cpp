/*
 * Drives a simulated vehicle whose true place is known and measures how far the processor's output
 * strays from it. The truth advances in steps of 100 milliseconds; speed and turn samples are made
 * from it at each step, fixes and matches once a second, with errors a test can set. Leaving out
 * the fixes makes a tunnel. Samples carry their own time, while the processor also reads a
 * separate clock that tests can move alone.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/deadreckoning/QzDRProcessor.h"
#include "positioning/support/RoadMap.h"
#include "support/TemporaryFolder.h"

namespace CPNL {
namespace {

// The processor's clock. Driving moves it along with the sample times, and tests of waiting push
// it ahead by itself.
uint32_t testTick = 0;
uint32_t getTestTick() { return testTick; }

// A vehicle with a fix a second and ten pairs of sensor samples.
class DeadReckoning : public testing::Test {
 protected:
  DeadReckoning() {
    testTick = 1000;
    start();
  }

  void start() {
    // The old processor has to be gone before the new one is built, because both use the same
    // folder. Assignment alone would build the new one first.
    processor_.reset();
    processor_ = std::make_unique<QzDRProcessor>(parameters_, folder_.path(), getTestTick);
  }

  // The heading is rounded to whole degrees, so a fix can be half a degree off even without any
  // error set.
  TxVehicleLocation fix() const {
    TxVehicleLocation fix = CPNL::Test::fixAt(place_, static_cast<int>(std::lround(heading_)),
                                              speed_, static_cast<int>(time_ / 1000));
    fix.m_nSysMilliSec = time_;
    fix.m_nDimension = 2;
    fix.m_NumSats = 8;
    fix.m_nHdop = 10;
    return fix;
  }

  void giveFix() { processor_->Run(fix(), match_); }

  void giveSamples() {
    const double turn = QzDRMath::DegreeToRadians(turning_ + gyroBias_);
    // The speed sensor tells kilometres per hour: 15 metres per second become 54. Both samples
    // carry the same time, which makes them a pair.
    processor_->RunVSS(speed_ * sensorFactor_ * 3.6, time_, match_);
    processor_->RunYAW(turn, time_, match_);
  }

  // What the engine tells after a cycle.
  void match() {
    match_.m_Location = fix();
    match_.m_nNavStatus = NAV_STATUS_ROAD | NAV_STATUS_ALIGNED;
    processor_->BufferDRMM(match_.m_Location, match_.m_Location);
  }

  // Drives on, with or without fixes.
  void drive(int seconds, bool fixes) {
    for (int i = 0; i < seconds * 10; ++i) {
      // The truth moves before anything is measured. On a full second the match comes first, then
      // the samples, then the fix.
      time_ += 100;
      testTick += 100;
      heading_ += turning_ * 0.1;
      place_.east += speed_ * 0.1 * std::sin(QzDRMath::DegreeToRadians(heading_));
      place_.north += speed_ * 0.1 * std::cos(QzDRMath::DegreeToRadians(heading_));
      if (onRoad_ && time_ % 1000 == 0) match();
      giveSamples();
      if (fixes && time_ % 1000 == 0) giveFix();
    }
  }

  // Metres between the output and the vehicle.
  double error() {
    QzDRCalibType type;
    TxVehicleLocation location;
    // Taking the output uses it up, so a second call without a drive between would fail here.
    EXPECT_TRUE(processor_->Output(location, type));
    const TxPoint truth = CPNL::Test::at(place_);
    return QzMath::distance_DM5(location.m_nLat, location.m_nLon, truth.m_nLat, truth.m_nLon) *
           CPNL::Test::metresPerUnit;
  }

  support::TemporaryFolder folder_;
  QzNavParameters parameters_;
  std::unique_ptr<QzDRProcessor> processor_;
  QzMatchFeedback match_;

  uint32_t time_ = 100000;
  CPNL::Test::Place place_;
  double heading_ = 40;
  double speed_ = 15;
  double turning_ = 0;  // degrees a second
  bool onRoad_ = false;
  double gyroBias_ = 0;
  double sensorFactor_ = 1;
};

TEST_F(DeadReckoning, CarriesThePositionThroughATunnel) {
  drive(30, true);
  EXPECT_LT(error(), 2);
  drive(20, false);
  EXPECT_LT(error(), 3);  // of 300 metres

  TxVehicleLocation location;
  QzDRCalibType type;
  // The error check above has consumed the output, so one more second is needed to get a new one.
  drive(1, false);
  ASSERT_TRUE(processor_->Output(location, type));
  EXPECT_EQ(type, DR_CALIB_MATCH);
  EXPECT_EQ(location.m_bIsValid, 1);
  EXPECT_EQ(location.m_nSysMilliSec, time_);
  EXPECT_NEAR(location.m_nHeading, 40, 1);
  EXPECT_NEAR(location.m_nSpeed, 15 / CPNL::Test::metresPerSpeedUnit, 1);
  EXPECT_FALSE(processor_->Output(location, type)) << "nothing new";

  drive(10, true);
  EXPECT_LT(error(), 2);
}

TEST_F(DeadReckoning, FollowsABendInATunnel) {
  drive(30, true);
  // Over 20 seconds this makes a bend of 90 degrees.
  turning_ = 4.5;
  drive(20, false);
  EXPECT_LT(error(), 4);
}

TEST_F(DeadReckoning, MatchesPullTheTrackTowardsTheRoad) {
  double errors[2];
  for (const bool onRoad : {false, true}) {
    onRoad_ = onRoad;
    gyroBias_ = 0;
    start();
    drive(30, true);
    // The bias appears only in the tunnel, where no stop or fix can reveal it. One degree a second
    // for 20 seconds at 15 metres per second leads about 52 metres astray, hence the bound of 45;
    // matches must pull that below 36.
    gyroBias_ = 1;
    drive(20, false);
    errors[onRoad] = error();
  }
  EXPECT_GT(errors[false], 45);
  EXPECT_LT(errors[true], 36);
}

TEST_F(DeadReckoning, LearnsTheGyroscopesBiasAtAStop) {
  gyroBias_ = 1;
  drive(20, true);
  speed_ = 0;
  // Ten seconds at rest give 100 samples from which the bias can be learnt before the tunnel.
  drive(10, true);
  speed_ = 15;
  drive(20, true);
  drive(20, false);
  EXPECT_LT(error(), 5) << "unlearnt it would be 50 metres";
}

TEST_F(DeadReckoning, ReverseGearDrivesBackwards) {
  drive(20, true);
  processor_->Run(1, time_);
  speed_ = -5;  // the truth; the sensor knows no direction
  // The two signs cancel, so the sensor shows +18 kilometres per hour while the vehicle moves
  // back, and the gear alone tells the direction.
  sensorFactor_ = -1;
  drive(5, false);
  EXPECT_LT(error(), 3);
}

TEST_F(DeadReckoning, WaitsForAFixAndThenStartsAnyway) {
  TxVehicleLocation location;
  QzDRCalibType type;
  giveSamples();
  // The first samples start the wait. At exactly 5000 milliseconds it still holds, and one more
  // ends it; the output then is the start position from the parameters, with no calibration.
  testTick += 5000;
  giveSamples();
  EXPECT_FALSE(processor_->Output(location, type));
  testTick += 1;
  giveSamples();
  ASSERT_TRUE(processor_->Output(location, type));
  EXPECT_EQ(type, DR_CALIB_NONE);
  EXPECT_DOUBLE_EQ(location.m_nLat, parameters_.m_nStartLat);
  EXPECT_DOUBLE_EQ(location.m_nLon, parameters_.m_nStartLon);
}

TEST_F(DeadReckoning, PairsSamplesOfOneMoment) {
  drive(10, true);
  TxVehicleLocation location;
  QzDRCalibType type;
  for (const auto& [gap, pairs] : {std::pair(50u, true), std::pair(51u, false)}) {
    // Takes any output left over, so that the result below can only come from the new pair. A gap
    // of 50 milliseconds still makes a pair and 51 does not.
    processor_->Output(location, type);
    time_ += 1000;
    processor_->RunYAW(0, time_, match_);
    processor_->RunVSS(54, time_ + gap, match_);
    EXPECT_EQ(processor_->Output(location, type), pairs) << gap;
  }
}

TEST_F(DeadReckoning, StartsWhereTheLastRunEnded) {
  drive(20, true);
  speed_ = 0;
  drive(1, true);
  const auto stored = QzMemDRLocAccessor::ReadMemDRLocation(folder_.path());
  ASSERT_TRUE(stored) << "stored when the vehicle stops";
  // The file holds degrees and locations count in 1e-5 degrees, hence the factor.
  EXPECT_NEAR(stored->m_Location.m_dLat * 1e5, CPNL::Test::at(place_).m_nLat, 3);

  // In a garage, and the host ends the program before any sample came.
  start();
  // This ends a processor that never had a sample, and the stored place must survive that.
  start();
  TxVehicleLocation location;
  QzDRCalibType type;
  giveSamples();
  testTick += 5001;
  time_ += 100;
  giveSamples();
  ASSERT_TRUE(processor_->Output(location, type));
  EXPECT_NEAR(location.m_nLat, stored->m_Location.m_dLat * 1e5, 1);
}

TEST_F(DeadReckoning, BelievesAJumpWhenTenFixesAgree) {
  drive(20, true);
  // After a jump of 20 kilometres, nine fixes in a row are still disbelieved; the next two bring
  // the tenth and the track follows.
  place_.north += 20000;
  drive(9, true);
  EXPECT_GT(error(), 1000);
  drive(2, true);
  EXPECT_LT(error(), 3);
}

}  // namespace
}  // namespace CPNL
