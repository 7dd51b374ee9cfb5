/*
 * Compares the position, map matching and heading limits of the default thresholds with those for
 * pocket devices, over speed and error size.
 */
#include <gtest/gtest.h>

#include "positioning/model/TxNavThreshold.h"

namespace {

using namespace CPNL;

TEST(NavThreshold, PocketDevicesWidenTheLimits) {
  const TxNavThreshold base;
  EXPECT_EQ(base.GetPositionThresh(300, 10), 17);
  EXPECT_EQ(base.GetMMPositionThresh(300, 10), 16);
  EXPECT_EQ(base.GetHeadingThreshBySpeed(0), 45);

  const PocketThresh pocket;
  struct {
    int speed;
    int errSize;
    int position;
    int matching;
    // The pocket heading limit steps down at speeds 15 and 93. Below 15 it is 365, more than two
    // headings can differ, so heading rules nothing out there.
    int heading;
  } const cases[] = {{0, 0, 19, 16, 365}, {300, 10, 63, 44, 30}, {14, 0, 19, 16, 365},
                     {15, 0, 19, 16, 50}, {92, 0, 19, 16, 50},   {93, 0, 19, 16, 30}};
  for (const auto& each : cases) {
    EXPECT_EQ(pocket.GetPositionThresh(each.speed, each.errSize), each.position) << each.speed;
    EXPECT_EQ(pocket.GetMMPositionThresh(each.speed, each.errSize), each.matching) << each.speed;
    EXPECT_EQ(pocket.GetHeadingThreshBySpeed(each.speed), each.heading) << each.speed;
  }
}

}  // namespace
