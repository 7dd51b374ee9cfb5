/*
 * Works out from sunrise and sunset whether it is day at the vehicle, and broadcasts the mode when
 * it changes. Matched positions drive the work, but a counter lets only some of them reach the
 * computation. A jump after a lost fix, a return to the foreground or Init sets that counter to
 * zero, so the next computation comes early. The host's question is answered from the stored mode
 * without computing.
 */
#include "services/DayNight.h"

#include <algorithm>

#include "foundation/util/SunRiseSet.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"

namespace Qz::Misc {

using namespace DerUvo::Events;
using Common::Util;

namespace {

// After a computation 300 matched positions are skipped, so the 301st is the next to be used.
constexpr int positionsBetweenComputations = 300;
constexpr double jumpMetres = 100'000;

std::string dateText(const std::tm& date) {
  return Util::ConvertToString(date.tm_year + 1900) + "/" + Util::ConvertToString(date.tm_mon + 1) +
         "/" + Util::ConvertToString(date.tm_mday);
}

}  // namespace

std::shared_ptr<DayNight> DayNight::GetInstance() {
  static const auto* const instance = new std::shared_ptr<DayNight>(std::make_shared<DayNight>());
  return *instance;
}

void DayNight::Init() {
  // Unknown differs from both results of Compute, so the next computation is sure to broadcast.
  mode_ = Mode::Unknown;
  positionsToSkip_ = 0;
}

// After a time without a fix the vehicle may stand in another part of the world.
void DayNight::CheckForJump(const VehiclePosition& position) {
  const auto status = position.getPositionStatus();
  if (isPositionLost_ && status == POSITION_STATUS_VALID) {
    const Location place = position.getMatchedLocation();
    const double distance =
        Util::GeoDistance(place.getLatitude(), place.getLongitude(), computedAt_.getLatitude(),
                          computedAt_.getLongitude());
    // The counter is cleared before the caller tests it, so this same position is computed.
    // Shorter moves leave the count running.
    if (distance > jumpMetres) positionsToSkip_ = 0;
    isPositionLost_ = false;
  } else if (status == POSITION_STATUS_INVALID || status == POSITION_STATUS_NO_FIX) {
    isPositionLost_ = true;
  }
}

void DayNight::handle(const VehiclePosition& position) {
  if (!position.hasMatchedLocation()) return;
  CheckForJump(position);
  if (positionsToSkip_ > 0) {
    --positionsToSkip_;
    return;
  }
  positionsToSkip_ = positionsBetweenComputations;
  computedAt_.copyFrom(position.getMatchedLocation());
  const Mode mode = Compute(computedAt_.getLatitude(), computedAt_.getLongitude());
  if (mode == mode_) return;
  mode_ = mode;
  Tell();
}

DayNight::Mode DayNight::Compute(double latitude, double longitude) const {
  const std::time_t now = time_->time(nullptr);
  // Both times are copied out of their pointers, so the second call cannot alter the first result.
  // The local date selects the day, while the hour is compared in UTC.
  const std::tm utc = *time_->gmtime(&now);
  const std::tm local = *time_->localtime(&now);
  float rise = 0, set = 0;
  const SunCourse course =
      GenSunRiseSetInGMT(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                         static_cast<float>(latitude), static_cast<float>(longitude), rise, set);
  // Hours as a decimal number: 18:30:00 becomes 18.5.
  const auto hour =
      static_cast<float>((utc.tm_min * 60 + utc.tm_hour * 3600 + utc.tm_sec) / 3600.0);
  // Far from Greenwich the day goes over midnight UTC, and the night lies between the two.
  const auto [first, last] = std::minmax(rise, set);
  // With rise 22 and set 8, the span is 8 to 22. Hour 12 lies inside it, but rise <= set is false,
  // so it is night; hour 23 lies outside and is day. With rise 6 and set 18, hour 12 is day and 18
  // already night.
  const bool isBetween = first <= hour && hour < last;
  const bool isDay =
      course == SunCourse::RisesAndSets ? isBetween == (rise <= set) : course == SunCourse::StaysUp;

  Common::TaggedLog{"Misc::handle(LocationUpdated)"}.info(
      "Calc DayNight: ", dateText(local), " (", latitude, ",", longitude, ") UTC Rise:", rise,
      " UTC Set:", set, "UTC Time: ", dateText(utc), "utcHour:", hour,
      " result:", isDay ? "day" : "night");
  return isDay ? Mode::Day : Mode::Night;
}

// Unknown would be sent as night, so callers must make sure that a mode has been computed.
void DayNight::Tell() const {
  DayNightModeStatusResponse response;
  response.setMode(mode_ == Mode::Day ? DayNightMode_Day : DayNightMode_Night);
  broadcast(response);
}

void DayNight::handle(const GetDayNightModeStatusRequest&) {
  if (mode_ != Mode::Unknown) Tell();
}

void DayNight::handle(const ApplicationLifecycletransitionRequest& change) {
  if (change.hasTransition() &&
      change.getTransition() == ApplicationLifecycleTransition_ToForeground)
    positionsToSkip_ = 0;
}

}  // namespace Qz::Misc
