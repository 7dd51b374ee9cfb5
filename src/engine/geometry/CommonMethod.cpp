/*
 * Finds the point of a polyline that is nearest to a given one, and how far along the line it
 * lies. CalcDistance takes the segments in turn: CalcIntersect drops the perpendicular,
 * IsBetweenPoints tells whether its foot is on the segment, and if not, the nearer end stands in.
 */
#include "engine/geometry/CommonMethod.h"

#include <algorithm>

namespace micro {

using Qz::MapDb::BinPoint;
using Qz::MapDb::toInt32;

double CommonMethod::PointDistance(const BinPoint& a, const BinPoint& b) {
  return std::hypot(b.GetLongitude() - a.GetLongitude(), b.GetLatitude() - a.GetLatitude());
}

bool CommonMethod::IsBetweenPoints(const BinPoint& a, const BinPoint& b, const BinPoint& p) {
  return p.x >= std::min(a.x, b.x) && p.x <= std::max(a.x, b.x) && p.y >= std::min(a.y, b.y) &&
         p.y <= std::max(a.y, b.y);
}

BinPoint CommonMethod::CalcIntersect(const BinPoint& a, const BinPoint& b, const BinPoint& p) {
  // Equal points span no line, and the division below would be by zero.
  if (a == b) return a;
  const double x = a.x, y = a.y, dx = b.x - x, dy = b.y - y;
  const double along = ((p.x - x) * dx + (p.y - y) * dy) / (dx * dx + dy * dy);
  return {toInt32(std::round(x + along * dx)), toInt32(std::round(y + along * dy))};
}

void CommonMethod::CalcDistance(const BinPoint& p, const BinPoint* points, int count,
                                double& minDistance, BinPoint& nearest, double& ratio,
                                int& segment) {
  // Far above a distance in degrees, so the first segment replaces it.
  minDistance = 99999;
  segment = 0;
  double total = 0, before = 0;
  for (int i = 0; i + 1 < count; ++i) {
    const BinPoint &from = points[i], &to = points[i + 1];
    BinPoint foot = CalcIntersect(from, to, p);
    if (!IsBetweenPoints(from, to, foot))
      foot = PointDistance(from, p) < PointDistance(to, p) ? from : to;
    if (const double distance = PointDistance(foot, p); distance < minDistance) {
      minDistance = distance;
      nearest = foot;
      // Here total covers only the earlier segments. With lengths 3 and 5 and a foot 1 into the
      // second, before is 4 and the ratio 4 / 8 = 0.5.
      before = total + PointDistance(from, foot);
      segment = i;
    }
    total += PointDistance(from, to);
  }
  ratio = total > 0 ? before / total : 0;
}

}  // namespace micro
