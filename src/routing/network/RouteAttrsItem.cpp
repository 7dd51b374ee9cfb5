/*
 * Copies a routing record out of the reader's value and answers questions about its restrictions.
 * Assign overwrites all that a reused item held before, end by end, and sorts the restrictions
 * into those that block and those that only cost. For a given time, GetRestrictions then weakens
 * the blocking ones that are not in force.
 */
#include "routing/network/RouteAttrsItem.h"

#include <algorithm>
#include <span>

#include "mapdb/records/ValidityPeriod.h"

namespace micro {

using namespace Qz::MapDb;

void RouteAttrsItem::Assign(RouteAttrsValue& value, int32_t shortcutLevel) {
  shortcutLevel_ = shortcutLevel;
  record_ = {};
  record_.roadType = value.GetRoadType();
  record_.subRoadType = value.GetSubRoadType();
  record_.functionClass = value.GetFunctionClass();
  record_.speedCategory = value.GetSpeedCategory();
  record_.speed = value.GetSpeed();
  record_.trafficFlow = value.GetTrafficDirectionFlow();
  record_.driveSide = value.GetDriveSideFlag();
  record_.isThroughTraffic = value.IsThroughTraffic();
  record_.isToll = value.IsToll();
  record_.isFerry = value.IsFerry();
  record_.isHov = value.IsHov();
  record_.isUnpaved = value.IsUnpavedRoad();
  record_.length = value.GetLength();
  record_.highwayLength = value.GetHighwayLength();
  record_.bridgeLength = value.GetBridgeLength();
  record_.tunnelLength = value.GetTunnelLength();
  // This must be known before the ends are assigned, since AssignEnd copies end points only where
  // there is a down link.
  hasDownLink_ = value.GetDownLink(record_.downLink);
  if (hasDownLink_) record_.downLinkCount = value.GetDownLinkCount();
  for (const bool toEnd : {false, true}) AssignEnd(value, toEnd);

  timeInfo_.Clear();
  // Periods are consulted for blocking restrictions alone, so without any the copy is spared.
  if (blocking_[0].empty() && blocking_[1].empty()) return;
  if (const TimeRelatedInfo* const times = value.GetTimeRelatedInfo()) timeInfo_ = *times;
}

void RouteAttrsItem::AssignEnd(RouteAttrsValue& value, bool toEnd) {
  RouteRecord::End& end = record_.ends[toEnd];
  end.isConnected = value.GetConnectedDirEdge(end.edge, toEnd);
  end.angle = value.GetTurnCost(toEnd);
  end.gradeLevel = value.GetGradeLevel(toEnd);
  if (hasDownLink_) value.GetEndPoint(record_.endPoints[toEnd], toEnd);
  DirectedEdgeId shortcut;
  upLinks_[toEnd] = value.GetUpLink(shortcut, toEnd) ? std::optional(shortcut) : std::nullopt;

  blocking_[toEnd].clear();
  unblocked_[toEnd].clear();
  const Restriction* words = nullptr;
  const uint32_t count = value.GetRestrictions(&words, toEnd, 0);
  for (const Restriction word : std::span(words, count))
    (onlyCosts(word) ? unblocked_ : blocking_)[toEnd].push_back(word);
}

uint32_t RouteAttrsItem::GetRestrictions(const Restriction** list, bool toEnd, uint32_t time) {
  // Time 0 means that no time is known, and then every blocking restriction counts in full.
  if (time == 0 || blocking_[toEnd].empty()) return HandOut(blocking_[toEnd], list);
  constexpr uint32_t typeThatCosts = 5;
  atTime_[toEnd].clear();
  for (const Restriction word : blocking_[toEnd]) {
    const bool holds = !IsTimeDependent(word) || IsInForce(word, time);
    atTime_[toEnd].push_back(holds ? word
                                   : MakeRestriction(RestrictionPosition(word),
                                                     RestrictionKey(word), typeThatCosts, true));
  }
  return HandOut(atTime_[toEnd], list);
}

bool RouteAttrsItem::IsInForce(Restriction word, uint32_t time) const {
  const TimePoint from = TimePoint::FromSeconds(time);
  TimePoint to = from;
  to.AddHours(2);
  // One key may have several periods, and one that fits is enough. A time-dependent restriction
  // whose key has no period here counts as not in force.
  return std::ranges::any_of(timeInfo_.restrictions, [&](const TimeRelatedRestriction& timed) {
    return timed.key == RestrictionKey(word) &&
           ValidityPeriod(timed.period.data(), timed.period.size()).IsContain(from, to);
  });
}

}  // namespace micro
