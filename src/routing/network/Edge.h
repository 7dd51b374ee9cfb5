#pragma once

#include <optional>

#include "routing/network/RouteAttrsAccess.h"

namespace micro {

// A directed edge with its record, so that one look-up serves all questions of a step. It lasts as
// long as the record does.
struct Edge {
  DirectedEdgeId id;
  RouteAttrsItem* record;

  // Nothing without a record.
  static std::optional<Edge> read(const DirectedEdgeId& id, RouteAttrsAccess& access) {
    RouteAttrsItem* const record = access.GetRouteAttrs(id.id);
    return record ? std::optional(Edge{id, record}) : std::nullopt;
  }

  RouteAttrsItem* operator->() const { return record; }
  bool isOpen() const { return record->IsTrafficDirectionFlowOpen(id.direction); }
  bool isInJunction() const { return record->GetSubRoadType() == junctionSubType; }
};

inline bool isInJunction(const DirectedEdgeId& id, RouteAttrsAccess& access) {
  const std::optional<Edge> edge = Edge::read(id, access);
  return edge && edge->isInJunction();
}

}  // namespace micro
