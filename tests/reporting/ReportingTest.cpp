#include <gmock/gmock.h>

#include "reporting/FeatureController.h"
#include "reporting/MisLogRecorder.h"

namespace {

using namespace Qz::DerUvo::Events;
using testing::Pair;

TEST(FeatureController, AFeatureIsWhatTheHostSaidLastOfItsExactKey) {
  Qz::Misc::FeatureController features;
  EXPECT_FALSE(features.IsFeatureAvailable("FE_TRAFFIC"));
  features.UpdateFeature("FE_TRAFFIC", true);
  features.UpdateFeature("FE_DSR", true);
  features.UpdateFeature("FE_DSR", false);
  EXPECT_TRUE(features.IsFeatureAvailable("FE_TRAFFIC"));
  EXPECT_FALSE(features.IsFeatureAvailable("fe_traffic"));
  EXPECT_FALSE(features.IsFeatureAvailable("FE_DSR"));
}

TEST(MisLogRecorder, BuildsItsRecordsAsTextUntilTheyAreCleared) {
  Qz::Misc::MisLogRecorder recorder(MISLogType_TripSummary, MISLogPriority_3);
  EXPECT_FALSE(recorder.BuildMISLogRequest());
  recorder.RecordMISLog(MISLogAttr_Latitude, 0.1f);
  recorder.RecordMISLog(MISLogAttr_Latitude, 1234567.0);
  recorder.RecordMISLog(MISLogAttr_Timestamp, -12345678901LL);
  recorder.BuildMISLogRequest();
  recorder.RecordMISLog(MISLogAttr_UserId, "x");

  const auto entry = recorder.BuildMISLogRequest();
  EXPECT_EQ(entry->getType(), 731);
  EXPECT_EQ(entry->getPriority(), 3);
  std::vector<std::pair<int64_t, std::string>> items;
  for (const auto& item : entry->allLogitems()) items.emplace_back(item.getAttr(), item.getValue());
  EXPECT_THAT(items, testing::ElementsAre(Pair(10101, "0.1"), Pair(10101, "1.23457e+06"),
                                          Pair(10003, "-12345678901"), Pair(10119, "x")));
  recorder.ClearRecords();
  EXPECT_FALSE(recorder.BuildMISLogRequest());
}

}  // namespace
