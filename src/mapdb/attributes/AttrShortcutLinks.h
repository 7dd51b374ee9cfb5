#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/records/BaseEdgeSummary.h"

// The road network has levels: a shortcut stands for a chain of edges of the level below.
// Each list getter gives the number of items and points at the first one, or at null; they last
// until the next decode.
namespace Qz::MapDb {

// On a shortcut: the edges that it covers, in order.
class AttrDownLinks : public AttrValue {
 public:
  const char* TypeName() const override { return "down links"; }
  virtual uint32_t GetDownLinks(const DirectedEdgeId** edges) const = 0;
  virtual uint32_t GetEdgeCount() const = 0;
};

// On an edge: the shortcut above it.
class AttrUpLink : public AttrValue {
 public:
  const char* TypeName() const override { return "up links"; }
  virtual FeatureId GetEdgeId() const = 0;
  virtual uint8_t GetStatus() const = 0;  // for which directions, as RouteAttrsValue::GetUpLink
};

class AttrDriveSide : public AttrValue {
 public:
  const char* TypeName() const override { return "Drive Side"; }
  virtual uint32_t GetDriveSideFlag() const = 0;
};

// Says all by being there.
class AttrExistance : public AttrValue {
 public:
  const char* TypeName() const override { return "existence"; }
  virtual bool Exist() const = 0;
};

// On a shortcut: all roads that it covers, in order, and the streets they belong to.
class AttrScExpand : public AttrValue {
 public:
  const char* TypeName() const override { return "ScExpand"; }
  virtual uint32_t GetExpandShortcuts(const DirectedEdgeId** edges) const = 0;
  virtual uint32_t GetEdgeSummarys(const BaseEdgeSummary** summaries) const = 0;
};

}  // namespace Qz::MapDb
