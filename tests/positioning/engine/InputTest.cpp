/*
 * Checks how raw input is tamed and how a matching step reports back: a signal strength built from
 * whether GPS is usable, an average over recent sensor samples, the filter that keeps jumps out of
 * the position, and the feedback given when two candidates compete. The first three keep state
 * from call to call, so the order of calls and the times passed in decide the results. The
 * feedback test makes a new step for each case.
 */
#include <gtest/gtest.h>

#include "positioning/engine/MatchFeedback.h"
#include "positioning/engine/QzLocCorrecter.h"
#include "positioning/engine/QzSignalIndicate.h"
#include "positioning/engine/SensorAverage.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

TEST(SignalIndicate, RisesFastAndFallsEverSlower) {
  QzSignalIndicate signal;
  // The signal is captured by reference and keeps its level, so each call goes on from where the
  // one before stopped.
  const auto after = [&signal](bool usable, int updates) {
    std::vector<int> strengths;
    for (int i = 0; i < updates; ++i) {
      signal.UpdateGPSSignal(usable);
      strengths.push_back(signal.GetSignal());
    }
    return strengths;
  };
  EXPECT_EQ(after(true, 6), (std::vector{2, 4, 6, 8, 10, 10}));
  // Starts from the 10 reached above: two steps of 2, then single ones, with 5 held for two
  // updates and 4 for three.
  EXPECT_EQ(after(false, 8), (std::vector{8, 6, 5, 5, 4, 4, 4, 3}));
  EXPECT_EQ(after(false, 20).back(), 0);
  // Another 70 updates must not take the level below 0.
  EXPECT_EQ(after(false, 70).back(), 0);
}

TEST(SensorAverage, CoversATenthOfASecond) {
  SensorAverage average;
  average.Add(1, 0);
  average.Add(2, 10);
  EXPECT_DOUBLE_EQ(average.Add(3, 20), 2);
  // At 200 the samples from 0 to 20 are too old to count, so the 4 stands alone.
  EXPECT_DOUBLE_EQ(average.Add(4, 200), 4);
  for (int i = 0; i < 5; ++i) average.Add(10, 201);
  // The 4 from time 200 is recent enough, but five newer samples have pushed it out.
  EXPECT_DOUBLE_EQ(average.Add(10, 202), 10) << "of five samples at most";
}

TEST(LocCorrecter, KeepsJumpsOutOfThePosition) {
  const auto ahead = [](int units, int second) {
    TxVehicleLocation fix = fixAt({}, 0, 0, second);
    fix.m_nLat += units;
    fix.m_nSpeed = 200;
    fix.SpeedToVelocity();
    return fix;
  };
  QzLocCorrecter correcter;
  correcter.UpdateGPS(ahead(0, 1));
  correcter.UpdateGPS(ahead(30, 2));
  EXPECT_FALSE(correcter.bGPSJump());
  EXPECT_EQ(correcter.GetGPS().m_nLat, originLat + 30);

  // 100 units within one second count as a jump. The raw fix keeps them, while the corrected
  // position may move at most a few units beyond the accepted 30.
  correcter.UpdateGPS(ahead(130, 3));
  EXPECT_TRUE(correcter.bGPSJump());
  EXPECT_EQ(correcter.GetRawGPS().m_nLat, originLat + 130);
  EXPECT_LT(correcter.GetGPS().m_nLat, originLat + 40);
  correcter.UpdateGPS(ahead(150, 30));
  EXPECT_FALSE(correcter.bGPSJump()) << "after a gap nothing is compared";
}

// Two candidates whose roads part: how far apart, at which angle, and whether one is on the route.
TEST(MatchFeedback, LeavesOutWhatIsAmbiguous) {
  struct Case {
    double apart;
    int turn;
    bool onRoute;
    bool usable;
    bool ambiguous;
    // Latitude of the feedback, which shows the choice: the first candidate lies at 0, the second
    // at the distance given in the case.
    double lat;
  };
  // With 10 between them the candidate on the route is taken although it is sorted second; at 40
  // the first one stays. A turn of 50 makes the feedback usable without a route, where 30 does
  // not.
  for (const Case& test :
       {Case{0, 0, false, true, false, 0}, Case{20, 30, true, false, true, 0},
        Case{20, 50, false, true, true, 0}, Case{10, 30, true, true, true, 10},
        Case{10, 30, false, false, true, 0}, Case{40, 30, true, true, true, 0}}) {
    SCOPED_TRACE(test.apart);
    QzStep step;
    step.m_Candidates.resize(2);
    step.m_Candidates[1].m_dLat = test.apart;
    step.m_Candidates[1].m_nHeading = static_cast<int16_t>(test.turn);
    step.m_Candidates[1].m_bOnRoute = test.onRoute;
    // Points into the vector of candidates, so that must have its final size by now.
    step.m_Sorted = {&step.m_Candidates[0], &step.m_Candidates[1]};

    TxIndicator indicator;
    indicator.m_nNeMode = NE_MODE_TILES;
    QzMatchFeedback feedback;
    UpdateDRFeadbackLocation(step, {}, {}, indicator, feedback);
    EXPECT_EQ(feedback.m_bFeedbackUsable, test.usable);
    EXPECT_EQ(feedback.m_bFeedbackAmbiguous, test.ambiguous);
    EXPECT_EQ(feedback.m_Location.m_nLat, test.lat);
    EXPECT_EQ(indicator.m_DRFeedback.m_nProbability, 30);
    EXPECT_FALSE(indicator.m_DRFeedback.m_bFallback);
  }

  // Without candidates the feedback falls back to the vehicle location of the indicator, hence the
  // 7.
  TxIndicator indicator;
  indicator.m_VehicleLocation.m_nLat = 7;
  QzMatchFeedback feedback;
  UpdateDRFeadbackLocation({}, {}, {}, indicator, feedback);
  EXPECT_EQ(feedback.m_Location.m_nLat, 7);
  EXPECT_EQ(feedback.m_nFeedbackHeadingDiff, 90);
  EXPECT_TRUE(indicator.m_DRFeedback.m_bFallback);
}

}  // namespace
