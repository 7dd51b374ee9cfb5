#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "geometry/Polyline.h"
#include "renderer/config/QzMapCRC.h"

// One run of traffic. On an edge it covers the points from first to first + count, both included,
// and has no style; in a vertex buffer it covers count vertices from first on.
struct TrafficSegment {
  QzMapCRC m_flow;
  uint32_t m_first = 0;
  uint32_t m_count = 0;
  std::string m_style{};
};

// One line of a tile or of a route. Copies share the points.
struct QzMapEdge {
  explicit QzMapEdge(std::string style, std::shared_ptr<Qz::math::Polyline> line =
                                            std::make_shared<Qz::math::Polyline>())
      : points(std::move(line)), styleKey(std::move(style)) {}

  std::shared_ptr<Qz::math::Polyline> points;
  std::string styleKey;
  std::vector<TrafficSegment> leftTraffic;
  std::vector<TrafficSegment> rightTraffic;
};

using QzMapEdges = std::deque<QzMapEdge>;
using QzMapEdgesPtr = std::shared_ptr<QzMapEdges>;
