/*
 * Holds one piece of a route in public lists that are filled directly and read through the
 * INavRoute lookups. An edge index serves both `edges` and `attributes`, a segment index both
 * `segments` and `navInfos`, so whoever resizes one list must keep its partner in step. Pointers
 * to entries lead into these lists and may be stale once their size changes.
 */
#pragma once

#include <array>

#include "maneuvers/route/INavRoute.h"

namespace micro {

// The route as its builder fills it.
class NavRoute : public INavRoute {
 public:
  using QzAttribute = ::QzAttribute;
  using NavInfoAttribute = std::vector<NavInfoItem>;

  int GetSegmentCount() const override { return static_cast<int>(segments.size()); }
  ruvadav::Segment* GetSegmentAt(int segment) override;
  int GetEdgeCount() const override { return static_cast<int>(edges.size()); }
  ruvadav::Edge* GetEdgeAt(int edge) override;
  int GetQzFeatIdCount() const override { return static_cast<int>(attributes.size()); }
  QzAttribute* GetQzFeatIdAt(int edge) override;
  int GetTimeRestricionId(int) override { return 0; }
  int GetTimeZoneIndex(int) override { return 0; }
  int GetTmcIds(int edge, unsigned* ids, int capacity) override;
  ruvadav::RUVADAV_ADDRESS* GetDestination() override { return &destination; }
  int GetJunctionView(int segment, std::vector<NavJunctionMedia>& views) override;
  int GetNavInfo(int segment, std::vector<NavInfoItem>& items) override;
  int GetExit(int edge, RUVADAV_SIGNPOST& signpost) override;
  int GetCameraDataBySegment(int segment, int offset, std::vector<QZ_CAMERA>& cameras) override;
  int GetValidSegment(VALID_SEGMENT* three) override;
  const std::vector<RUVADAV_SIGNPOST>* GetExit() const override { return &exits; }

  // Unlike GetEdgeAt, this and GetLastEdge check nothing: the segment's indexes must lie within
  // `edges`.
  ruvadav::Edge& GetFirstEdge(const ruvadav::Segment& segment) { return edges[segment.firstEdge]; }
  ruvadav::Edge& GetLastEdge(const ruvadav::Segment& segment) { return edges[segment.lastEdge()]; }

  // The arrival becomes one at the waypoint that ends this leg.
  void ChangeToWaypoint(int leg);
  // Drops the segments from this one on, with all that belongs to them.
  void Truncate(int segment);

  ruvadav::RUVADAV_ADDRESS destination;
  ruvadav::RUVADAV_CONTEXT context;
  ruvadav::Segments segments;
  ruvadav::Edges edges;
  std::vector<QzAttribute> attributes;  // by edge
  // Sparse: an entry tells its edge in edgeIndex, and the lookup by edge takes the first that
  // fits.
  std::vector<RUVADAV_SIGNPOST> exits;
  std::vector<NavInfoAttribute> navInfos;  // by segment
  // Indexes into `segments`; a negative one means no road.
  std::array<int, 3> validSegments = {-1, -1, -1};
};

}  // namespace micro
