/*
 * Checks when the day and night service tells a mode and which one. The tests set the clock,
 * publish positions and status requests on the bus, and read the responses recorded since they
 * last looked. The service takes its time from the same clock object that the tests change.
 */
#include <gtest/gtest.h>

#include "messages/public/NavigationSDKBase/PointOfInterestData.h"
#include "services/DayNight.h"
#include "support/MainBus.h"

namespace {

using namespace Qz::DerUvo::Events;
using support::publish;

// The calendar of the process at a time that the test sets.
class SetTime : public Qz::Foundation::TimeStd {
 public:
  std::time_t now = 0;
  std::time_t time(std::time_t*) override { return now; }
};

class DayNightTest : public testing::Test {
 protected:
  // The modes that were told, as "d" and "n".
  std::string told() {
    // Taking the responses also empties the recorder, so each call covers only what came since the
    // last.
    std::string result;
    for (const auto& response : modes.take())
      result += response.getMode() == DayNightMode_Day ? 'd' : 'n';
    return result;
  }
  void drive(double latitude, double longitude, int status = 1, int times = 1) {
    VehiclePosition position;
    position.setPositionStatus(static_cast<PositionStatus>(status));
    position.mutableMatchedLocation().setLatitude(latitude).setLongitude(longitude);
    for (int i = 0; i < times; ++i) publish(position);
  }
  void setHour(int hour) { time->now = 1'711'929'600 + hour * 3600; }  // 1 April 2024

  // Must be declared before the service, which is constructed with it.
  std::shared_ptr<SetTime> time = std::make_shared<SetTime>();
  Qz::Misc::DayNight service{time};
  support::Recorder<DayNightModeStatusResponse> modes;
};

TEST_F(DayNightTest, TellsTheModeOfPlaceAndHour) {
  const struct {
    double longitude;
    int hour;
    const char* mode;
    double latitude = 52;
    int day = 0;
  } cases[] = {
      {13, 12, "d"},
      {13, 0, "n"},
      {13, 21, "n"},
      {174, 23, "d"},
      {174, 3, "d"},
      {174, 12, "n"},
      {19, 11, "d", 69.65, 81},
      {19, 23, "d", 69.65, 81},  // the midnight sun
      {19, 11, "n", 69.65, 264},
      {19, 23, "n", 69.65, 264},  // and the polar night
  };
  ApplicationLifecycletransitionRequest foreground;
  foreground.setTransition(ApplicationLifecycleTransition_ToForeground);
  publish(GetDayNightModeStatusRequest());
  EXPECT_EQ(told(), "") << "nothing is known yet";
  for (const auto& [longitude, hour, mode, latitude, day] : cases) {
    // Days count from 1 April, so 81 is 21 June and 264 is 21 December. Hours are UTC: at
    // longitude 174 the sun is 174 / 15 = 11.6 hours ahead, which makes 23 a morning.
    setHour(24 * day + hour);
    // Makes the service look again at the next position instead of after 300.
    publish(foreground);
    drive(latitude, longitude);
    // Discards what the position itself brought, so that only the answer to the request is
    // compared.
    told();
    publish(GetDayNightModeStatusRequest());
    EXPECT_EQ(told(), mode) << longitude << " at " << hour;
  }
}

TEST_F(DayNightTest, LooksAgainAfter300PositionsAfterAJumpAndAtAStart) {
  setHour(12);
  drive(52, 13);
  EXPECT_EQ(told(), "d");
  setHour(0);
  // These 300 positions pass in silence although night has come; the one after them brings the new
  // mode.
  drive(52, 13, 1, 300);
  EXPECT_EQ(told(), "");
  drive(52, 13);
  EXPECT_EQ(told(), "n");
  drive(52, 174);  // far away, but the fix was never lost
  EXPECT_EQ(told(), "");
  // With this status in between, the same jump as before does count.
  drive(52, 13, 3);
  drive(52, 174);
  EXPECT_EQ(told(), "d");
  service.Init();  // the SDK has been stopped and started
  drive(52, 174);
  EXPECT_EQ(told(), "d");
}

}  // namespace
