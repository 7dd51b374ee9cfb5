/*
 * Tests the parts beneath the processor one by one: heading and fix records, bias learning at
 * stops, the Kalman filter, the kernel density and the velocity factor. Most of them keep state
 * from sample to sample, so the tests feed a set number of samples and check just before and just
 * after a limit. The expected values can be worked out by hand from the inputs, apart from the
 * filter's first gains.
 */
#include <gtest/gtest.h>

#include "positioning/deadreckoning/Kde2d.h"
#include "positioning/deadreckoning/QzDRKalmanFilter.h"
#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/deadreckoning/QzDRVelocityCorrection.h"
#include "positioning/deadreckoning/QzGPSData.h"
#include "positioning/deadreckoning/QzZuper.h"

namespace CPNL {
namespace {

TEST(DRRecords, HeadingsStayOnTheCircle) {
  struct Case {
    double heading, rate, result;
  };
  // One second at the given rate: 359 + 2 wraps to 1 and 1 - 2 to 359, but exactly 360 stays 360.
  // The last rate is 2000 whole turns, so more than one turn must come off.
  for (const Case& each : {Case{359, 2, 1}, {1, -2, 359}, {358, 2, 360}, {10, 720000, 10}}) {
    QzYawData yaw;
    yaw.m_dWk = each.rate;
    EXPECT_NEAR(yaw.CalculateHeading(each.heading, 1000), each.result, 1e-9) << each.heading;
  }
}

TEST(DRRecords, FixesAreJudgedByTheirDilution) {
  struct Case {
    int hdop, pdop, dimension;
    bool plain, withPdop;
  };
  // The plain test accepts an hdop of 30 and refuses 31. With the pdop in use, a plausible one
  // decides instead: 0 passes despite an hdop of 31, and 20 fails despite 10. A pdop of 60 is over
  // the limit of 58, so the hdop decides again.
  for (const Case& each : {Case{30, 5, 2, true, true},
                           {31, 0, 2, false, true},
                           {10, 20, 2, true, false},
                           {10, 60, 2, true, true},  // implausible: the other tests decide
                           {31, 60, 2, false, false},
                           {10, 5, 3, false, false}}) {
    TxVehicleLocation fix;
    fix.m_nHdop = static_cast<uint8_t>(each.hdop);
    fix.m_nPdop = static_cast<uint8_t>(each.pdop);
    fix.m_nDimension = static_cast<uint8_t>(each.dimension);
    fix.m_NumSats = 4;
    QzGPSData data;
    data.Set(fix);
    EXPECT_EQ(data.IsValid(), each.plain) << each.hdop << " " << each.pdop;
    EXPECT_EQ(data.IsValid(true, 58, 10), each.withPdop) << each.hdop << " " << each.pdop;
  }
}

TEST(Zuper, LearnsTheBiasFrom51SamplesOfAStop) {
  QzZuper zuper;
  const auto stand = [&](int samples, double rate) {
    for (int i = 0; i < samples; ++i) zuper.Proc(0.1, rate);
  };
  // This sample counts towards the 51. With the 49 that follow there are 50 and no bias yet; the
  // next one sets it.
  zuper.Proc(0, 0.5);
  EXPECT_TRUE(zuper.IsHeadingHeld());
  stand(49, 0.5);
  EXPECT_FALSE(zuper.IsHeadingHeld());
  EXPECT_EQ(zuper.GetGyroBias(), 0);
  stand(1, 0.5);
  EXPECT_DOUBLE_EQ(zuper.GetGyroBias(), 0.5);
  EXPECT_FALSE(zuper.IsGyroCalibrated());

  // Calibration is completed by the first moving sample, not by the bias itself, and the signal to
  // keep and reset lasts for that one sample.
  zuper.Proc(5, 3);
  EXPECT_TRUE(zuper.IsGyroCalibrated());
  EXPECT_TRUE(zuper.IsKeepAndReset());
  zuper.Proc(5, 3);
  EXPECT_FALSE(zuper.IsKeepAndReset());

  // Once calibrated, only the filter corrects it, after stops that are long enough.
  zuper.SetKFDeltaWk(0.25);
  // A stop of 49 samples leaves 0.5; one of 50 adds the filter's 0.25. The rate of 9 shown during
  // these stops must have no effect.
  for (const auto& [samples, bias] : {std::pair(49, 0.5), std::pair(50, 0.75)}) {
    stand(samples, 9);
    zuper.Proc(5, 3);
    EXPECT_DOUBLE_EQ(zuper.GetGyroBias(), bias) << samples;
  }
}

TEST(DRKalmanFilter, CorrectsAndPredicts) {
  QzDRKalmanFilter filter;
  KFStates estimate;
  filter.Proc({.dE = 1}, estimate);
  EXPECT_DOUBLE_EQ(estimate.dE, 0.231661377);
  EXPECT_DOUBLE_EQ(estimate.dVe, 0.000293117);
  EXPECT_EQ(estimate.dN, 0);

  // What was expected leaves nothing to correct.
  const double expected = estimate.dE + estimate.dVe;
  filter.Proc({.dE = expected, .dVe = estimate.dVe}, estimate);
  EXPECT_DOUBLE_EQ(estimate.dE, expected);

  filter.ReSet_XpreAll();
  filter.Proc({}, estimate);
  EXPECT_EQ(estimate.dE, 0);
}

TEST(Kde2d, SumsTheKernelsOfItsPoints) {
  Eigen::VectorXd gx, gy;
  Eigen::MatrixXd z;
  const Eigen::VectorXd x = Eigen::Vector2d(20, 20), y = Eigen::Vector2d(0, 0);
  // A quarter of each bandwidth is the kernel's width, 1.6 and 0.075. Both points lie on the
  // middle of the grid, so the peak is twice one kernel, not divided by the number of points; 10
  // units away is 10 / 1.6 = 6.25 widths.
  Kde2d::kde2d(x, y, {6.4, 0.3}, {3, 5}, {10, 30}, {-2, 2}, gx, gy, z);
  EXPECT_EQ(gx, Eigen::Vector3d(10, 20, 30));
  ASSERT_EQ(z.rows(), 3);
  ASSERT_EQ(z.cols(), 5);
  EXPECT_NEAR(z(1, 2), 2 / (2 * M_PI * 1.6 * 0.075), 1e-9);
  EXPECT_NEAR(z(0, 2) / z(1, 2), std::exp(-0.5 * 6.25 * 6.25), 1e-12);
}

// A straight drive to the north at 15 m/s, a fix and a step a second; the sensor shows `sensor`.
double factorAfter(int fixes, double sensor, double turnAtEnd = 0) {
  QzDRVelocityCorrection correction(1);
  QzGPSData gps, previous;
  gps.m_dLat = 48;
  gps.m_dLon = 11;
  gps.m_dSpeed = 15;
  previous.m_dSpeed = sensor;
  for (int i = 0; i < fixes; ++i) {
    gps.m_nTimeTag = previous.m_nTimeTag = static_cast<uint32_t>(1000 * (i + 1));
    correction.AddGps(gps);
    QzGPSData current = previous;
    // A step runs from one fix to the next, so its sensor distance covers the same second as the
    // 15 metres added below.
    current.m_nTimeTag += 1000;
    correction.AddSensorData(current, previous);
    gps.m_dLat += QzDRMath::MeterToDegree(15);
  }
  // The factor is worked out when a straight drive ends, either by a reset or by a fix whose
  // heading has turned.
  if (turnAtEnd == 0) {
    correction.Reset();
  } else {
    gps.m_dHeading = turnAtEnd;
    correction.AddGps(gps);
  }
  return correction.GetVelocityScaleFactor();
}

TEST(DRVelocityCorrection, ComparesDistancesOfAStraightDrive) {
  EXPECT_EQ(factorAfter(60, 14.7), 1) << "too short";
  // 61 fixes are 60 seconds apart, or 900 metres, which is just enough. The factor is true
  // distance over sensor distance, 15 / 14.7 or about 1.02.
  EXPECT_NEAR(factorAfter(61, 14.7), 15 / 14.7, 1e-3);
  EXPECT_NEAR(factorAfter(300, 14.7), 15 / 14.7, 1e-3);
  // 15 / 12 would be 1.25 and 15 / 20 would be 0.75, but the factor is held between 0.95 and 1.05;
  // a sensor that shows 0 ends at the upper limit too.
  EXPECT_EQ(factorAfter(61, 12), 1.05);
  EXPECT_EQ(factorAfter(61, 0), 1.05);
  EXPECT_EQ(factorAfter(61, 20), 0.95);
  EXPECT_EQ(factorAfter(70, 14.7, 5), 1) << "still straight";
  // 354 is 6 degrees to the left of north, so the turn is measured round the circle; 5 degrees did
  // not yet end the drive.
  EXPECT_NEAR(factorAfter(70, 14.7, 354), 15 / 14.7, 1e-3) << "a bend ends the drive";
}

TEST(DRVelocityCorrection, RefinesTheFactorFromManySpeeds) {
  QzDRVelocityCorrection correction(1.04);
  for (int i = 0; i < 37; ++i) correction.UpdateVelocityObservation(20.4, 20);
  // 37 observations leave the given factor alone. Ten more are enough to replace it with the
  // observed ratio, 20.4 / 20 = 1.02.
  EXPECT_EQ(correction.GetVelocityScaleFactor(), 1.04);
  for (int i = 0; i < 10; ++i) correction.UpdateVelocityObservation(20.4, 20);
  EXPECT_NEAR(correction.GetVelocityScaleFactor(), 1.02, 0.002);
}

}  // namespace
}  // namespace CPNL
