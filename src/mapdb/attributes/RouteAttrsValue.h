#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"
#include "mapdb/records/Restriction.h"
#include "mapdb/records/TimeRelatedInfo.h"

// What a route search reads of a road, or of a shortcut, which stands for a chain of roads. An edge
// runs from its from end to its to end, in the order of its shape points; forward means this way.
// Pointers lead into the value: they last until its next getter call or the next decode.
namespace Qz::MapDb {

class ConnectivityAttrValue : public AttrValue {
 public:
  const char* TypeName() const override { return "ConnectivityAttr"; }

  // An edge that is reached across that end; the others follow from edge to edge around the node.
  virtual bool GetConnectedDirEdge(DirectedEdgeId& edge, bool toEnd) const = 0;
  virtual uint16_t GetGradeLevel(bool toEnd) const = 0;
  // The restrictions of those who drive towards that end; their number. With a time, in seconds as
  // TimePoint counts them, those that are in force; with 0 all.
  virtual uint32_t GetRestrictions(const Restriction** list, bool toEnd, uint32_t time) = 0;
  // Those that only make a way worse.
  virtual uint32_t GetUnblockedRestrictions(const Restriction** list, bool toEnd,
                                            uint32_t time) = 0;
  virtual const TimeRelatedInfo* GetTimeRelatedInfo() const = 0;
  virtual bool IsTrafficDirectionFlowOpen(bool forward) const = 0;
  virtual uint8_t GetTrafficDirectionFlow() const = 0;  // 1 open forward, 2 backward, 3 both
  virtual bool IsThroughTraffic() const = 0;
};

class RouteAttrsValue : public ConnectivityAttrValue {
 public:
  const char* TypeName() const override { return "RouteAttrs"; }

  virtual uint8_t GetRoadType() const = 0;
  virtual uint8_t GetFunctionClass() const = 0;
  virtual uint8_t GetSpeedCategory() const = 0;  // 255 for shortcuts
  virtual uint8_t GetSpeed() const = 0;          // metres per second
  virtual uint8_t GetSubRoadType() const = 0;
  virtual uint16_t GetTurnCost(bool toEnd) const = 0;  // the heading there, in degrees
  virtual uint32_t GetLength() const = 0;
  virtual uint32_t GetDownLinkCount() const = 0;
  virtual uint32_t GetHighwayLength() const = 0;
  virtual uint32_t GetBridgeLength() const = 0;
  virtual uint32_t GetTunnelLength() const = 0;
  virtual bool GetEndPoint(BinPoint& point, bool last) = 0;
  virtual bool IsToll() const = 0;
  virtual bool IsFerry() const = 0;
  virtual bool IsHov() const = 0;
  virtual bool IsUnpavedRoad() const = 0;
  virtual bool GetDownLink(DirectedEdgeId& edge) const = 0;  // the first edge of a shortcut
  // The shortcut over this edge, as it is travelled with the edge travelled in that direction.
  virtual bool GetUpLink(DirectedEdgeId& shortcut, bool forward) const = 0;
  virtual uint8_t GetUpLink(FeatureId& shortcut) const = 0;  // its status, 0 for none
  virtual uint8_t GetDriveSideFlag() const = 0;              // 2: turns are mirrored
};

}  // namespace Qz::MapDb
