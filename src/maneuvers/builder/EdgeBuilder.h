#pragma once

#include <atomic>
#include <span>

#include "engine/geometry/BaseLatLon.h"
#include "maneuvers/builder/Headings.h"
#include "maneuvers/builder/Relations.h"
#include "maneuvers/route/NavRoute.h"
#include "routing/network/BaseNetwork.h"

namespace micro {

ruvadav::RoadClass RoadTypeMapping(int roadType, int subRoadType);

// Reads from the map all that guidance needs to know of a route's roads and junctions. It lives for
// one request, on the reader's thread.
class EdgeBuilder {
 public:
  explicit EdgeBuilder(OrvikReader& reader) : reader_(&reader), records_(&reader) {}

  // Fills the route's edges, attributes and exits, and one entry of `relations` for each edge. The
  // two shapes, unless empty, stand for those of the first and the last road. False when a road
  // cannot be read or the flag is set.
  bool BuildEdges(std::span<const DirectedEdgeId> ids, const Shape& origin,
                  const Shape& destination, const std::atomic<bool>& abortFlag, NavRoute& route,
                  std::vector<Relations>& relations);

  // The other roads at the end of this one, as they leave from there. Valid until the next call.
  const DirectedEdges& GetConnectedEdges(const DirectedEdgeId& edge);

  RouteAttrsAccess& Records() { return records_; }

 private:
  using FeatType = Qz::MapDb::FeatType;

  // Where one edge of the route leads into the next.
  struct Node {
    std::span<const DirectedEdgeId> driven;  // up to the edge before it
    DirectedEdgeId onward;
    ruvadav::Edge &before, &after;
    const Relations& relationsBefore;
    Relations& relationsAfter;
  };

  // EdgeBuilder.cpp
  bool BuildEdge(const DirectedEdgeId& id, const FeatType& type, ruvadav::Edge& edge);
  void ReadShape(const DirectedEdgeId& id, const FeatType& type, Shape& shape);
  void ReadAddress(const DirectedEdgeId& id, const FeatType& type, ruvadav::Edge& edge);
  QzAttribute ReadAttribute(const DirectedEdgeId& id, const FeatType& type);
  Relations ReadRelations(const DirectedEdgeId& id, const FeatType& type);
  std::vector<CVexSignage> ReadSigns(const FeatureId& id, const FeatType& type);

  // Fans.cpp
  void Describe(const Node& node);
  void ParseFanInfo(const Node& node, const DirectedEdgeId& branch);
  ruvadav::LinkKind LinkKindOf(std::span<const DirectedEdgeId> driven,
                               const DirectedEdgeId& branch);
  std::span<const Restriction> RestrictionsOf(const DirectedEdgeId& edge);
  const Restriction* IsBeginRestriction(std::span<const DirectedEdgeId> driven, std::uint32_t key);

  OrvikReader* const reader_;
  RouteAttrsAccess records_;
  BaseNetwork network_{records_, AbstractNetwork::Forward};
  // Kept for their storage.
  DirectedEdges connected_;
  std::vector<BinPoint> points_;
  Shape branchShape_;
};

}  // namespace micro
