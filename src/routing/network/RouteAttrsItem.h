#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/records/RouteRecord.h"
#include "routing/model/Edges.h"

namespace micro {

using Qz::MapDb::Restriction;
using Qz::MapDb::RouteAttrsValue;

// Whether the restriction only makes its way dearer.
inline bool onlyCosts(Restriction word) {
  return Qz::MapDb::RestrictionType(word) == 5 || Qz::MapDb::RestrictionType(word) == 6;
}

// A copy of one routing record, which outlasts the reader's next read. Unlike the reader's value it
// tells the restrictions that forbid a way from those that only make it dearer.
class RouteAttrsItem final : public RouteAttrsValue {
 public:
  void Assign(RouteAttrsValue& value, int32_t shortcutLevel);

  int32_t GetShortcutLevel() const { return shortcutLevel_; }  // 0 for a road, else 1 to 4

  // With a time, those that don't hold at any moment of the two hours from then on only cost. They
  // keep their places: a search tells its ways apart by them, and one may end while it is driven.
  uint32_t GetRestrictions(const Restriction** list, bool toEnd, uint32_t time) override;
  uint32_t GetUnblockedRestrictions(const Restriction** list, bool toEnd, uint32_t) override {
    return HandOut(unblocked_[toEnd], list);
  }
  const Qz::MapDb::TimeRelatedInfo* GetTimeRelatedInfo() const override { return &timeInfo_; }

  bool GetConnectedDirEdge(DirectedEdgeId& edge, bool toEnd) const override {
    if (record_.ends[toEnd].isConnected) edge = record_.ends[toEnd].edge;
    return record_.ends[toEnd].isConnected;
  }
  bool GetUpLink(DirectedEdgeId& shortcut, bool forward) const override {
    if (upLinks_[forward]) shortcut = *upLinks_[forward];
    return upLinks_[forward].has_value();
  }
  uint8_t GetUpLink(FeatureId&) const override { return 0; }
  bool GetDownLink(DirectedEdgeId& edge) const override {
    if (hasDownLink_) edge = record_.downLink;
    return hasDownLink_;
  }
  // Only shortcuts keep their end points.
  bool GetEndPoint(BinPoint& point, bool last) override {
    point = record_.endPoints[last];
    return hasDownLink_;
  }

  bool IsTrafficDirectionFlowOpen(bool forward) const override {
    return record_.trafficFlow & (forward ? 1 : 2);
  }
  uint8_t GetTrafficDirectionFlow() const override { return record_.trafficFlow; }
  uint16_t GetGradeLevel(bool toEnd) const override { return record_.ends[toEnd].gradeLevel; }
  uint16_t GetTurnCost(bool toEnd) const override { return record_.ends[toEnd].angle; }
  uint8_t GetRoadType() const override { return record_.roadType; }
  uint8_t GetSubRoadType() const override { return record_.subRoadType; }
  uint8_t GetFunctionClass() const override { return record_.functionClass; }
  uint8_t GetSpeedCategory() const override { return record_.speedCategory; }
  uint8_t GetSpeed() const override { return record_.speed; }
  uint8_t GetDriveSideFlag() const override { return record_.driveSide; }
  uint32_t GetLength() const override { return record_.length; }
  uint32_t GetHighwayLength() const override { return record_.highwayLength; }
  uint32_t GetBridgeLength() const override { return record_.bridgeLength; }
  uint32_t GetTunnelLength() const override { return record_.tunnelLength; }
  uint32_t GetDownLinkCount() const override { return record_.downLinkCount; }
  bool IsThroughTraffic() const override { return record_.isThroughTraffic; }
  bool IsToll() const override { return record_.isToll; }
  bool IsFerry() const override { return record_.isFerry; }
  bool IsHov() const override { return record_.isHov; }
  bool IsUnpavedRoad() const override { return record_.isUnpaved; }

  int32_t FromOrvik(const FeatureId&, Qz::MapDb::BitSpan) override { return -1; }

 private:
  static uint32_t HandOut(const std::vector<Restriction>& words, const Restriction** list) {
    *list = words.empty() ? nullptr : words.data();
    return static_cast<uint32_t>(words.size());
  }
  void AssignEnd(RouteAttrsValue& value, bool toEnd);
  bool IsInForce(Restriction word, uint32_t time) const;

  Qz::MapDb::RouteRecord record_;
  int32_t shortcutLevel_ = 0;
  bool hasDownLink_ = false;
  // By direction.
  std::optional<DirectedEdgeId> upLinks_[2];
  std::vector<Restriction> blocking_[2], unblocked_[2], atTime_[2];
  Qz::MapDb::TimeRelatedInfo timeInfo_;
};

}  // namespace micro
