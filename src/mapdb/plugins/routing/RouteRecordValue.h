#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/codecs/BitSpan.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/records/RouteRecord.h"
#include "mapdb/records/ValidityPeriod.h"

namespace Qz::MapDb {

// The getters that all routing plugins share: each plugin only reads its form of the record.
class RouteRecordValue : public RouteAttrsValue {
 public:
  bool GetConnectedDirEdge(DirectedEdgeId& edge, bool toEnd) const final;
  uint16_t GetGradeLevel(bool toEnd) const final { return record_.ends[toEnd].gradeLevel; }
  uint32_t GetRestrictions(const Restriction** list, bool toEnd, uint32_t time) override;
  uint32_t GetUnblockedRestrictions(const Restriction**, bool, uint32_t) final { return 0; }
  const TimeRelatedInfo* GetTimeRelatedInfo() const final { return &timeInfo_; }
  bool IsTrafficDirectionFlowOpen(bool forward) const final {
    return record_.trafficFlow >> (forward ? 0 : 1) & 1;
  }
  uint8_t GetTrafficDirectionFlow() const final { return record_.trafficFlow; }
  bool IsThroughTraffic() const final { return record_.isThroughTraffic; }
  uint8_t GetRoadType() const final { return record_.roadType; }
  uint8_t GetFunctionClass() const final { return record_.functionClass; }
  uint8_t GetSpeedCategory() const final { return record_.speedCategory; }
  uint8_t GetSpeed() const final { return record_.speed; }
  uint8_t GetSubRoadType() const final { return record_.subRoadType; }
  uint16_t GetTurnCost(bool toEnd) const final { return record_.ends[toEnd].angle; }
  uint32_t GetLength() const final { return record_.length; }
  uint32_t GetDownLinkCount() const final { return record_.downLinkCount; }
  uint32_t GetHighwayLength() const final { return record_.highwayLength; }
  uint32_t GetBridgeLength() const final { return record_.bridgeLength; }
  uint32_t GetTunnelLength() const final { return record_.tunnelLength; }
  bool GetEndPoint(BinPoint& point, bool last) override;
  bool IsToll() const final { return record_.isToll; }
  bool IsFerry() const final { return record_.isFerry; }
  bool IsHov() const final { return record_.isHov; }
  bool IsUnpavedRoad() const final { return record_.isUnpaved; }
  bool GetDownLink(DirectedEdgeId& edge) const final;
  bool GetUpLink(DirectedEdgeId& shortcut, bool forward) const final;
  uint8_t GetUpLink(FeatureId& shortcut) const final;
  uint8_t GetDriveSideFlag() const final { return record_.driveSide; }

  void Clear();

 protected:
  // Whether a restriction that depends on the time is in force. Records that are stored in plain
  // form name the periods in which it is not.
  virtual bool IsInForce(const ValidityPeriod& period, const TimePoint& time) const {
    return !period.IsContain(time);
  }

  RouteRecord record_;
  std::vector<Restriction> restrictions_[2];  // as stored: towards the to end, then the from end
  TimeRelatedInfo timeInfo_;

 private:
  std::vector<Restriction> filtered_;
};

// How many restrictions the two lists of a record hold: in the low and high half of a byte, or in
// two more bytes.
struct RestrictionCounts {
  uint32_t of[2] = {};

  void read(BitSpan& bits);
};

}  // namespace Qz::MapDb
