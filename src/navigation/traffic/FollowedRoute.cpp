#include "navigation/traffic/FollowedRoute.h"

namespace Qz::Navigation {
namespace {

GeoPoint geoPointOf(const Point& point) {
  return {Common::Util::ConvertCoordinate(point.latitude),
          Common::Util::ConvertCoordinate(point.longitude)};
}

}  // namespace

TrafficAnchor FollowedRoute::Position() const {
  TrafficAnchor at;
  agent_.GetCurrentIndexOnRoute(at.routeId, at.segment, at.edge, at.point, at.offset, at.sessionId);
  return at;
}

GeoPoint FollowedRoute::GetCurrentPoint() const { return geoPointOf(agent_.GetCurrentPoint()); }

GeoPoint FollowedRoute::GetPointOnCurrentEdge(int32_t index) const {
  return geoPointOf(agent_.GetPointOnCurrentEdge(index));
}

int32_t FollowedRoute::GetDistanceToEdgePoint(int32_t edgeId, GeoPoint point, int32_t limit) const {
  if (point.latitude == 0 || point.longitude == 0) point = {};
  const float metres =
      agent_.GetDistanceToEdgePoint(edgeId, {point.latitudeInDegrees(), point.longitudeInDegrees()},
                                    Messages::exactMetresOfRouteUnits(limit));
  return metres > 0 ? Messages::routeUnitsOfMetres(Messages::cutToInt(metres)) : -1;
}

}  // namespace Qz::Navigation
