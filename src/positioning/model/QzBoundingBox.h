#pragma once

#include <cstdint>

namespace CPNL {

struct QzBoundingBox {
  int32_t m_nMinLat = 0;
  int32_t m_nMinLon = 0;
  int32_t m_nMaxLat = 0;
  int32_t m_nMaxLon = 0;

  QzBoundingBox() = default;
  QzBoundingBox(int minLon, int minLat, int maxLon, int maxLat);

  void SetBoundingBox(int minLon, int minLat, int maxLon, int maxLat);
  void SetBoundingBox(const QzBoundingBox& box) { *this = box; }

  // Whether the point lies in the box grown by the margin, which a negative one shrinks.
  bool BoundingBoxCheck(int lon, int lat, int margin) const;
  // Whether the boxes overlap; it is enough that they touch.
  bool BoundingBoxCheck(const QzBoundingBox& other) const;
};

}  // namespace CPNL
