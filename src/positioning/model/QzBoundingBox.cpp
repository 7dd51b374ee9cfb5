/*
 * Tests points and other boxes against a rectangle of longitudes and latitudes whose borders count
 * as inside.
 */
#include "positioning/model/QzBoundingBox.h"

#include <algorithm>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

QzBoundingBox::QzBoundingBox(int minLon, int minLat, int maxLon, int maxLat) {
  SetBoundingBox(minLon, minLat, maxLon, maxLat);
}

void QzBoundingBox::SetBoundingBox(int minLon, int minLat, int maxLon, int maxLat) {
  m_nMinLat = minLat;
  m_nMinLon = minLon;
  m_nMaxLat = maxLat;
  m_nMaxLon = maxLon;
}

// The limits are computed in 64 bits, so a large margin can't overflow them.
bool QzBoundingBox::BoundingBoxCheck(int lon, int lat, int margin) const {
  // The latitude first: it settles most cases and needs no cosine.
  if (lat < int64_t{m_nMinLat} - margin || lat > int64_t{m_nMaxLat} + margin) return false;
  if (margin == 0) return lon >= m_nMinLon && lon <= m_nMaxLon;
  const int cosLat = QzMath::GetCosLat(lat);
  // Away from the equator the same distance spans more longitude, so the margin is divided by the
  // cosine (times 8192): 100 becomes 200 at 4096. A cosine of 0 leaves the longitudes ungrown.
  const int64_t wide = cosLat ? int64_t{margin} * 8192 / cosLat : 0;
  return lon >= m_nMinLon - wide && lon <= m_nMaxLon + wide;
}

bool QzBoundingBox::BoundingBoxCheck(const QzBoundingBox& other) const {
  return std::max(m_nMinLat, other.m_nMinLat) <= std::min(m_nMaxLat, other.m_nMaxLat) &&
         std::max(m_nMinLon, other.m_nMinLon) <= std::min(m_nMaxLon, other.m_nMaxLon);
}

}  // namespace CPNL
