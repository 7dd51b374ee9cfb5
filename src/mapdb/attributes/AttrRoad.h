#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/records/RoadLanes.h"

// Single properties of roads. Forward is the way of a road's shape points. Each list getter gives
// the number of items and points at the first one, or at null; they last until the next decode.
namespace Qz::MapDb {

class AttrRoadAngle : public AttrValue {
 public:
  const char* TypeName() const override { return "Road Angle"; }
  virtual int32_t GetForwardAngle() const = 0;
  virtual int32_t GetBackwardAngle() const = 0;
};

class AttrRoadDistance : public AttrValue {
 public:
  const char* TypeName() const override { return "Distance"; }
  virtual uint32_t GetDistance() const = 0;  // metres
};

// The next edge around one of the road's ends.
class AttrDirectedEdge : public AttrValue {
 public:
  const char* TypeName() const override { return "directed edge"; }
  virtual const DirectedEdgeId& GetDirectedEdgeId() const = 0;
};

class AttrRoadType : public AttrValue {
 public:
  const char* TypeName() const override { return "RT"; }
  virtual uint8_t GetType() const = 0;
  virtual const char* GetCountry() const = 0;  // three letters, or null
};

class AttrRoadSubType : public AttrValue {
 public:
  const char* TypeName() const override { return "RST"; }
  virtual uint8_t GetType() const = 0;
};

class AttrDF : public AttrValue {
 public:
  const char* TypeName() const override { return "DF"; }
  virtual uint32_t GetDirection() const = 0;  // 1 open forward, 2 backward, 3 both
  virtual bool IsThroughTraffic() const = 0;
  virtual bool IsHov() const = 0;
};

class AttrSpeedLimit : public AttrValue {
 public:
  const char* TypeName() const override { return "Speed Limit"; }
  virtual uint32_t GetSpeedLimits(const SpeedLimit** limits) const = 0;
};

class AttrLaneInfo : public AttrValue {
 public:
  const char* TypeName() const override { return "Lane Info"; }
  virtual int32_t LaneCount() const = 0;  // -1: not known
  virtual uint32_t GetLaneInformation(const LaneInformation** lanes) const = 0;
  virtual uint32_t GetLaneDivider(const uint8_t** dividers) const = 0;  // one between two lanes
};

// Codes that are passed on as they are.
class AttrBorder : public AttrValue {
 public:
  const char* TypeName() const override { return "Border"; }
  virtual uint8_t GetBorderPointType() const = 0;
};

class AttrLaneCategory : public AttrValue {
 public:
  const char* TypeName() const override { return "Lane Category"; }
  virtual uint8_t GetCategory() const = 0;
};

class AttrNewRoad : public AttrValue {
 public:
  const char* TypeName() const override { return "New Road"; }
  virtual uint8_t GetFlag() const = 0;
};

class AttrEdgeID : public AttrValue {
 public:
  const char* TypeName() const override { return "Edge Id"; }
  virtual const char* GetID() const = 0;
};

}  // namespace Qz::MapDb
