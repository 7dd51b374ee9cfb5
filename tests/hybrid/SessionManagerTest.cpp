#include <gtest/gtest.h>

#include "hybrid/SessionManager.h"

namespace {

using namespace Qz::Hybrid;

TEST(SessionManager, KnowsTheLastOfEachKindAndForgetsOnlyTheLastNavigation) {
  SessionManager records;
  EXPECT_FALSE(records.GetLastRoutePlanActionRecord());
  EXPECT_FALSE(records.IsCurrentRouteLocalGenerated());

  records.RegisterPoiSearch(ActionHandleNetwork);
  records.RegisterGetRoutePlan(ActionHandleNetwork);
  records.RegisterGetNewRoute(ActionHandleLocal);
  records.RegisterReroute(ActionHandleNetwork);
  EXPECT_EQ(records.GetLastNavigationActionRecord()->actionType, ActionReroute);

  records.ClearAllRecords();
  EXPECT_FALSE(records.GetLastNavigationActionRecord());
  EXPECT_EQ(records.GetLastPoiSearchActionRecord()->method, ActionHandleNetwork);
  ASSERT_TRUE(records.GetLastRoutePlanActionRecord());
  EXPECT_EQ(records.GetLastRoutePlanActionRecord()->method, ActionHandleNetwork);
  EXPECT_TRUE(records.IsCurrentRouteLocalGenerated());
}

}  // namespace
