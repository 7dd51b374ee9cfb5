#pragma once

#include <string>
#include <vector>

#include "renderer/builders/QzMapBaseEdgeBuilder.h"

// The roads of a tile, or its share of one route, as strips whose vertices lie on the centre line
// and carry a vector to the border: the width is applied when they are drawn, so they serve every
// zoom. The constructor makes all geometry.
class QzMapOffsetEdgeBuilder final : public QzMapBaseEdgeBuilder {
 public:
  // Only a route has a key. Strips are cut where a line turns by more than so many degrees.
  QzMapOffsetEdgeBuilder(WeakDevice renderInterface, const TilePtr& tile, eDestination destination,
                         const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory,
                         std::string routeKey, const QzMapEdgesPtr& edges, double maxSegmentAngle);

  // Without the textured strips.
  uint32_t Count() override { return m_plain.Count() + m_traffic.Count(); }

 private:
  enum TRAFFIC_SIDE { TRAFFIC_SIDE_LEFT, TRAFFIC_SIDE_RIGHT };

  bool DeliverTo(QzMapTile& tile, const Device& device) override;
  void BuildEdge(const Strip& strip) override;
  void BuildTraffic(const QzMapEdgeParams& params, const QzMapEdge& edge) override;
  void TrafficToEdgeSegments(const std::vector<TrafficSegment>& runs,
                             const Qz::math::Polyline& points, const std::string& styleKey,
                             TRAFFIC_SIDE side);
  void BuildGeometry();
  template <class Builder>
  void AddStrip(QzMapGeometry<Builder>& geometry, const Strip& strip) const;
  void AddSegment(std::vector<QzMapEdgeSegment>& group, QzMapVertexRange range,
                  const std::string& styleKey, eEdgeType type) const;

  const eDestination m_destination;
  const std::string m_routeKey;
  const double m_maxSegmentAngle;
  std::vector<Strip> m_edgeData;  // only during construction
  QzMapGeometry<QzMapOffsetEdgeBuilder> m_plain;
  QzMapGeometry<QzMapOffsetEdgeTrafficBuilder> m_traffic;
  QzMapGeometry<QzMapOffsetPatternedEdgeBuilder> m_patterned;
};
