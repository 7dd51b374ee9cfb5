/*
 * Works out what edges, turns and punishments cost under each route style. Times come from the
 * travel mode in hundredths of a second, while the criteria, restriction and class penalties are
 * counted in whole seconds and multiplied by 100 as they enter a turn cost. The distance styles
 * use the same scale for metres, so one second of penalty weighs as much as one metre.
 */
#include "routing/costs/CostModels.h"

#include <algorithm>
#include <span>

#include "mapdb/records/RoadKinds.h"
#include "routing/model/Cost.h"

namespace micro {

using namespace Qz::MapDb;

namespace {

bool isHighway(const Edge& edge) { return edge->GetRoadType() <= 2; }

std::span<const Restriction> unblockedRestrictions(const Edge& edge) {
  const Restriction* words = nullptr;
  const uint32_t count = edge->GetUnblockedRestrictions(&words, edge.id.direction, 0);
  return {words, count};
}

// Seconds for going from one type of road to another.
int32_t classPenalty(uint8_t from, uint8_t to, int32_t ofChange) {
  constexpr uint8_t frontageRoad = 5, ferry = 10;
  constexpr int32_t boarding = 1200;
  // This test comes first, so a step that meets it does not pay for boarding. Type 3 to 5 or back
  // costs the change, but 5 to 6 does not, as the larger type is then 6.
  if (IsFreeway(from) != IsFreeway(to) || (from != to && std::max(from, to) == frontageRoad))
    return ofChange;
  return to == ferry && from != ferry ? boarding : 0;
}

}  // namespace

int32_t BaseCostModel::GetCriteriaCost(const Edge& from, const Edge& to) const {
  constexpr int32_t ofToll = 7200, ofEnteringHov = 10;
  // The toll counts on every step onto a toll edge, even from another one; the lane penalty only
  // on entering.
  return (criteria_.bAvoidTollRoads && to->IsToll() ? ofToll : 0) +
         (criteria_.bUseHovLanes && !from->IsHov() && to->IsHov() ? ofEnteringHov : 0);
}

int32_t BaseCostModel::GetUnblockRestrictionCost(const Edge& from, const Edge& to) {
  constexpr int32_t seconds = 280;
  const std::span<const Restriction> left = unblockedRestrictions(from);
  // One shared key is enough, and more of them do not raise the penalty.
  const auto shared = std::ranges::find_first_of(left, unblockedRestrictions(to), {},
                                                 RestrictionKey, RestrictionKey);
  return shared != left.end() ? seconds : 0;
}

int32_t DynamicCM::CalcAvoidPunishCost(const Edge& edge) const {
  // Computed in 64 bits, then clamped: a travel cost of 6000 gives 54000 + 100000 = 154000.
  return saturated(int64_t{9} * GetTravelCost(edge) + 100000);
}

int32_t FastestCM::GetTurnCost(const Edge& from, const Edge& to) const {
  const int32_t seconds =
      GetCriteriaCost(from, to) + GetUnblockRestrictionCost(from, to) +
      classPenalty(from->GetRoadType(), to->GetRoadType(), Mode().Model().classChangePenalty);
  return Mode().GetTurnTime(from, to) + 100 * seconds;
}

int32_t FastestCM::PunishedTime(const Edge& edge, double extra) const {
  return toInt32(extra + Mode().Model().punishRatio * Mode().GetTravelTime(edge));
}

int32_t PreferHighwayCM::GetTravelCost(const Edge& edge) const {
  return isHighway(edge) ? Mode().GetTravelTime(edge) : PunishedTime(edge, 0.5);
}

int32_t PreferLocalStreetCM::GetTravelCost(const Edge& edge) const {
  // The extra is about 100 seconds for each highway edge, however short: at ratio 1.2 a time of
  // 1000 becomes 11200.5 before conversion.
  return isHighway(edge) ? PunishedTime(edge, 10000.5) : Mode().GetTravelTime(edge);
}

int32_t PreferLocalStreetCM::GetPunishCost(const Edge& edge) const { return isHighway(edge); }

int32_t AvoidHighwayCM::GetPunishCost(const Edge& edge) const {
  // Comes on top of the plain travel cost, and of the penalty if the edge is also in the avoided
  // map.
  return sumOf(FastestCM::GetPunishCost(edge), isHighway(edge) ? PunishedTime(edge, 100) : 0);
}

int32_t ShortestCM::GetTravelCost(const Edge& edge) const {
  return saturated(int64_t{100} * edge->GetLength());
}

int32_t ShortestCM::GetTurnCost(const Edge& from, const Edge& to) const {
  // Neither turn time nor class change counts here; a toll weighs like 7200 metres.
  return 100 * (GetCriteriaCost(from, to) + GetUnblockRestrictionCost(from, to));
}

int32_t PedestrianCM::GetPunishCost(const Edge& edge) const {
  constexpr int32_t ofJunction = 3000;
  if (isHighway(edge) || edge->GetRoadType() == 8)
    return toInt32(Mode().Model().punishRatio * GetTravelCost(edge));
  return edge.isInJunction() ? ofJunction : 0;
}

}  // namespace micro
