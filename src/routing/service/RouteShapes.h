#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinRectangle.h"
#include "routing/model/OrigDestInfo.h"
#include "routing/model/RouteTypes.h"
#include "routing/network/RouteAttrsAccess.h"

// What there is to show of routes. These run on the reader's thread.
namespace micro::RouteShapes {

// The shape of one edge from an origin on it to a destination on it. Null stands for the edge's own
// end; one of both is given.
std::vector<BaseIntLatLon> trimmedShape(const OrigDestInfo* origin, const OrigDestInfo* destination,
                                        OrvikReader* reader);

// The driven part of an origin's or a destination's edge, measured along its points.
struct PartialShape {
  std::vector<BaseIntLatLon> points;
  int32_t length = 0;  // metres
};
PartialShape GetOrigDestInfo(const OrigDestInfo& place, bool isOrigin, OrvikReader* reader);

// The shape of a road. For a shortcut the first joins the shapes of its roads, the second those of
// its parts one level down.
std::vector<BinPoint> GetShapePointsFromFeatId(const DirectedEdgeId& edge,
                                               RouteAttrsAccess& access);
std::vector<BinPoint> GetShapePoints(const DirectedEdgeId& edge, RouteAttrsAccess& access);

// Appends latitude and longitude of each point of each road.
void appendShapePoints(const BaseRouteInfo& route, std::vector<int32_t>& points,
                       RouteAttrsAccess& access);

// Without details smaller than the scale in metres; an edge may be left without points.
PartialRoutePoints displayPoints(const PartialRoute& leg, const PartialOrigDestPoints& ends,
                                 int32_t scale, RouteAttrsAccess& access);
// All legs as one, between the places on the first and the last edge; only shortcuts are thinned.
PartialRoutePoints displayPoints(const BaseRouteInfo& route, const OrigDestInfo& origin,
                                 const OrigDestInfo& destination, int32_t scale,
                                 RouteAttrsAccess& access);

// Around the ends of all edges; turned inside out when there is none.
Qz::MapDb::BinRectangle displayRectangle(const RouteHandleProxy& routes, OrvikReader* reader);

// The three streets that the route runs on the longest, the longest first.
std::vector<SummarySegment> summary(const BaseRouteInfo& route, RouteAttrsAccess& access);

}  // namespace micro::RouteShapes
