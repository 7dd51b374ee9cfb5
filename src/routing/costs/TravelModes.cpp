/*
 * Turns an edge's length, speed and angles into hundredths of a second for cars and pedestrians.
 * Speeds come from the cost model, except that cars take a shortcut's own speed. Turns are
 * measured as an angle, then sorted into sectors that index the model's turn table.
 */
#include "routing/costs/TravelModes.h"

#include <algorithm>

namespace micro {
namespace {

int32_t rounded(double time) {
  // The comparison also fails for infinity and NaN, which gives 0 before the cast could overflow.
  return time < INT32_MAX ? std::max(static_cast<int32_t>(time + 0.5), 1) : 0;
}

// 0 is straight on and 180 back; the angles below it turn to the side of the road that is driven
// on.
int32_t turnAngle(const Edge& from, const Edge& to) {
  constexpr uint8_t leftHand = 2;
  const int32_t back = from->GetTurnCost(from.id.direction) % 360;
  // Equal angles give 540 % 360 = 180, a turn back; 270 against 90 gives 720 % 360 = 0, straight
  // on.
  const int32_t angle = (to->GetTurnCost(!to.id.direction) - back + 540) % 360;
  return from->GetDriveSideFlag() == leftHand ? (360 - angle) % 360 : angle;
}

RCM_TURNCOST_CATEGORY GetSpecificTurnCategory(const Edge& from, const Edge& to) {
  using enum RCM_TURNCOST_CATEGORY;
  // The first match wins, so a pair of class 1 roads is LowPriority whatever its types.
  if (from->GetFunctionClass() == 1 && to->GetFunctionClass() == 1) return LowPriority;
  if (from->GetRoadType() == 6 && to->GetRoadType() == 6) return LowSpeedRoad;
  return from->GetSubRoadType() == 5 && to->GetSubRoadType() == 1 ? RampRoad : Ordinary;
}

}  // namespace

double BaseTravelMode::ModelSpeed(const Edge& edge) const {
  return model_.GetSpeed(edge->GetFunctionClass(), edge->GetRoadType(), edge->GetSubRoadType(),
                         edge->GetSpeedCategory());
}

double TravelByCar::Speed(const Edge& edge) const {
  return edge->GetShortcutLevel() > 0 ? edge->GetSpeed() : ModelSpeed(edge);
}

int32_t TravelByCar::GetTravelTime(const Edge& edge) const {
  const double seconds = edge->GetLength() / Speed(edge);
  const bool isSlowed = edge->IsUnpavedRoad() && edge->GetShortcutLevel() == 0;
  // An unpaved edge of 10 seconds takes 5 + 15 = 20, stored as 2000.
  return rounded(100 * (isSlowed ? 5 + 1.5 * seconds : seconds));
}

int32_t TravelByCar::GetTurnTime(const Edge& from, const Edge& to) const {
  constexpr uint8_t slipRoad = 3;
  // Sectors are 22.5 degrees wide and centred on their direction: 90 gives 405 / 90 = 4, and 350
  // gives 16, which wraps to 0.
  const int32_t sector = (4 * turnAngle(from, to) + 45) / 90 % RcmItem::sectors;
  const auto time = static_cast<int32_t>(
      100 * Model().GetTurnCost(sector, GetSpecificTurnCategory(from, to)) + 0.5);
  return from->GetSubRoadType() == slipRoad || to->GetSubRoadType() == slipRoad ? time / 2 : time;
}

int32_t TravelByCar::GetPunishTime(const Edge& edge, int32_t distance) const {
  return distance > 0 ? rounded(distance / Speed(edge)) : 0;
}

int32_t TravelByCar::GetUTurnPunishTime(const Edge& from, const Edge& to) const {
  const int32_t angle = turnAngle(from, to);
  // Allows 5 degrees either side of straight back.
  return angle >= 175 && angle <= 185 ? Model().GetUTurnPunishTimes() : 0;
}

int32_t TravelOnFoot::GetTravelTime(const Edge& edge) const {
  return rounded(100 * (edge->GetLength() / ModelSpeed(edge)));
}

}  // namespace micro
