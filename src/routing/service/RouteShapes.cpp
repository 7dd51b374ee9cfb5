/*
 * Turns the edges of calculated routes into points to draw, a bounding box and a short list of
 * main streets. Shortcuts are opened level by level until their parts are no longer than the
 * scale, while the plain roads within a leg pass through a Thinner that leaves out close points.
 * The first and last road are cut at the places where the route begins and ends. Both
 * displayPoints give one list of points per edge, except that a leg of at most one edge takes its
 * points ready-made.
 */
#include "routing/service/RouteShapes.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "routing/model/Cost.h"
#include "routing/network/ShortcutCommon.h"

namespace micro::RouteShapes {

using namespace Qz::MapDb;
using OrvikHelperEx::IsShortcut;

namespace {

using Points = std::vector<BaseIntLatLon>;

std::vector<BinPoint> shapeOf(const DirectedEdgeId& road, OrvikReader* reader) {
  std::vector<BinPoint> shape;
  OrvikHelperEx::GetDirectedEdgeShapePoints(road, shape, reader->GetFeatType(road.id), reader);
  return shape;
}

std::vector<BinPoint> shapeOf(const DirectedEdges& roads, OrvikReader* reader) {
  std::vector<BinPoint> shape;
  for (const DirectedEdgeId& road : roads)
    std::ranges::copy(shapeOf(road, reader), std::back_inserter(shape));
  return shape;
}

void append(const std::vector<BinPoint>& shape, Points& points) {
  for (const BinPoint& point : shape) points.push_back(toLatLon(point));
}

std::vector<BinPoint> endsOf(const DirectedEdgeId& edge, OrvikReader* reader) {
  std::vector<BinPoint> ends;
  // The start in driving direction comes first, so direction 0 asks for the last point before the
  // first. An end that can't be read is left out, so callers may get fewer than two points.
  for (const bool last : {edge.direction == 0, edge.direction != 0})
    if (BinPoint end; RouteAttrAccess::GetEndPoint(edge.id, last, end, reader)) ends.push_back(end);
  return ends;
}

// Parts no longer than the scale are drawn as they are: shortcuts straight from end to end.
void ExpandShortcutByScaleMeter(const DirectedEdgeId& edge, int32_t scale, RouteAttrsAccess& access,
                                Points& points) {
  OrvikReader* const reader = access.Reader();
  const auto draw = [&](const DirectedEdgeId& drawn) {
    append(IsShortcut(drawn.id, reader) ? endsOf(drawn, reader) : shapeOf(drawn, reader), points);
  };
  DirectedEdges parts;
  if (!ShortcutCommon::ExpandFcShortcut(edge, parts, access)) {
    // Where the down links are damaged, the shortcut's own list of roads may still be sound.
    if (!ShortcutCommon::ExpandFcShortcutToBaseEdge(edge, parts, reader)) parts = {edge};
    // Drawn whatever their length, since there is no further level to open. An edge that neither
    // way could open stands for itself.
    std::ranges::for_each(parts, draw);
    return;
  }
  for (const DirectedEdgeId& part : parts) {
    // At a scale of 500, a part of 2000 m is opened again and one of 300 m is drawn. The length is
    // unsigned, so it is widened to compare rightly with a negative scale.
    if (int64_t{access.GetLength(part.id)} > scale)
      ExpandShortcutByScaleMeter(part, scale, access, points);
    else
      draw(part);
  }
}

// Thins the roads of one leg, one after the other.
class Thinner {
 public:
  explicit Thinner(int32_t scale) : scale_(scale) {}

  // Gives the points to keep of the next road, perhaps none. At a scale of 100, roads of 30 and 50
  // m after the first point only raise saved_ to 80; a third of 40 m would exceed the scale, so
  // its points are looked at one by one. Between calls saved_ stays within the scale, so the early
  // return for a larger value concerns only a negative scale.
  Points ExpandBaseEdgeByScaleMeter(const std::vector<BinPoint>& shape, int64_t length) {
    Points points;
    if (shape.empty() || saved_ > scale_) return points;
    if (!kept_.IsValid()) Keep(shape.front(), points);
    if (saved_ + length <= scale_) {
      saved_ += length;
      return points;
    }
    const float narrowing = NarrowingAt(shape[shape.size() / 2].GetLatitude());
    const auto segments = static_cast<int64_t>(shape.size() - 1);
    for (size_t i = 1; i < shape.size(); ++i) {
      // A point goes only if it is near both the last kept one and its successor. The road's last
      // point always stays, which sets saved_ back to 0 for the next road.
      if (i + 1 < shape.size() && IsNear(shape[i], kept_, narrowing) &&
          IsNear(shape[i], shape[i + 1], narrowing))
        saved_ += static_cast<int64_t>(i) * length / segments;
      else
        Keep(shape[i], points);
    }
    return points;
  }

 private:
  static float NarrowingAt(double latitude) {
    // Roughly the cosine of the latitude, in steps: 0.866 from 30 degrees, 0.5 from 60.
    return latitude < 30 || latitude >= 90 ? 1 : latitude < 60 ? 0.866f : 0.5f;
  }

  bool IsNear(const BinPoint& a, const BinPoint& b, float narrowing) const {
    const int64_t reach = scale_ - saved_;
    return std::abs(int64_t{a.y} - b.y) < reach &&
           std::abs(int64_t{a.x} - b.x) < toInt32(static_cast<float>(reach) * narrowing);
  }

  void Keep(const BinPoint& point, Points& points) {
    points.push_back(toLatLon(point));
    kept_ = point;
    saved_ = 0;
  }

  const int64_t scale_;
  int64_t saved_ = 0;  // metres passed over since the last point
  BinPoint kept_;      // the last point
};

std::vector<BaseEdgeSummary> streetsOf(const DirectedEdgeId& edge, RouteAttrsAccess& access) {
  OrvikReader* const reader = access.Reader();
  if (IsShortcut(edge.id, reader)) return ShortcutCommon::GetShortcutSummary(edge, reader);
  return {{OrvikHelperEx::GetStreetNameEx(edge.id, reader->GetFeatType(edge.id), reader),
           access.GetLength(edge.id)}};
}

}  // namespace

// At least one place must be given; if both are, they must lie on the same edge in the same
// direction, as only the origin's is read. Segment i runs from point i to i + 1: an origin on
// segment 2 goes on with point 3, a destination on segment 5 ends after point 5. With both on one
// segment only the two projections remain.
Points trimmedShape(const OrigDestInfo* origin, const OrigDestInfo* destination,
                    OrvikReader* reader) {
  const std::vector<BinPoint> shape = shapeOf((origin ? origin : destination)->edge, reader);
  const auto count = static_cast<int32_t>(shape.size());
  Points points;
  if (origin) points.push_back(toLatLon(origin->projection));
  const int32_t end = destination ? std::min(destination->segmentIndex + 1, count) : count;
  for (int32_t i = origin ? origin->segmentIndex + 1 : 0; i < end; ++i)
    points.push_back(toLatLon(shape[i]));
  if (destination) points.push_back(toLatLon(destination->projection));
  return points;
}

PartialShape GetOrigDestInfo(const OrigDestInfo& place, bool isOrigin, OrvikReader* reader) {
  PartialShape part{trimmedShape(isOrigin ? &place : nullptr, isOrigin ? nullptr : &place, reader)};
  // Measured along the trimmed points, because the stored length is that of the whole road. Fewer
  // than two points give 0.
  double metres = 0;
  for (size_t i = 1; i < part.points.size(); ++i)
    metres += BinSegment(toBinPoint(part.points[i - 1]), toBinPoint(part.points[i])).EarthDist();
  part.length = toInt32(metres + 0.5);
  return part;
}

std::vector<BinPoint> GetShapePointsFromFeatId(const DirectedEdgeId& edge,
                                               RouteAttrsAccess& access) {
  OrvikReader* const reader = access.Reader();
  return IsShortcut(edge.id, reader) ? shapeOf(ShortcutCommon::GetBaseEdges(edge, access), reader)
                                     : shapeOf(edge, reader);
}

// Opens the edge just once, where GetShapePointsFromFeatId goes down to the base roads. An edge
// that can't be opened gives its own shape.
std::vector<BinPoint> GetShapePoints(const DirectedEdgeId& edge, RouteAttrsAccess& access) {
  DirectedEdges parts;
  if (!ShortcutCommon::ExpandFcShortcut(edge, parts, access)) parts = {edge};
  return shapeOf(parts, access.Reader());
}

void appendShapePoints(const BaseRouteInfo& route, std::vector<int32_t>& points,
                       RouteAttrsAccess& access) {
  for (const PartialRoute& leg : route.legs)
    for (const DirectedEdgeId& edge : leg.edges)
      for (const BinPoint& point : GetShapePointsFromFeatId(edge, access))
        points.insert(points.end(), {toLatLon(point).lat, toLatLon(point).lon});
}

PartialRoutePoints displayPoints(const PartialRoute& leg, const PartialOrigDestPoints& ends,
                                 int32_t scale, RouteAttrsAccess& access) {
  if (leg.edges.size() <= 1) return {{ends.sameEdgePoints}};
  std::vector<Points> points(leg.edges.size());
  points.front() = ends.origPoints;
  points.back() = ends.destPoints;
  // One for the whole leg, so that short roads add up; a new one for each road would keep at least
  // its first point.
  Thinner thinner(scale);
  for (size_t i = 1; i + 1 < leg.edges.size(); ++i) {
    const DirectedEdgeId& edge = leg.edges[i];
    if (IsShortcut(edge.id, access.Reader()))
      ExpandShortcutByScaleMeter(edge, scale, access, points[i]);
    else
      points[i] = thinner.ExpandBaseEdgeByScaleMeter(shapeOf(edge, access.Reader()),
                                                     access.GetLength(edge.id));
  }
  return {std::move(points)};
}

PartialRoutePoints displayPoints(const BaseRouteInfo& route, const OrigDestInfo& origin,
                                 const OrigDestInfo& destination, int32_t scale,
                                 RouteAttrsAccess& access) {
  DirectedEdges edges;
  for (const PartialRoute& leg : route.legs)
    edges.insert(edges.end(), leg.edges.begin(), leg.edges.end());
  std::vector<Points> points(edges.size());
  for (size_t i = 0; i < edges.size(); ++i) {
    // A route of a single edge gets both ends here, so it is cut on both sides.
    const OrigDestInfo* const from = i == 0 ? &origin : nullptr;
    const OrigDestInfo* const to = i + 1 == edges.size() ? &destination : nullptr;
    if (from || to)
      points[i] = trimmedShape(from, to, access.Reader());
    else
      ExpandShortcutByScaleMeter(edges[i], scale, access, points[i]);
  }
  return {std::move(points)};
}

BinRectangle displayRectangle(const RouteHandleProxy& routes, OrvikReader* reader) {
  // Starts inside out, so that the first point sets all four sides; routes without edges leave it
  // that way. Only the ends of edges count, so a bend may reach beyond the box.
  BinRectangle box(BinPoint::maxX, BinPoint::maxY, -BinPoint::maxX, -BinPoint::maxY);
  for (const RouteStruct& route : routes)
    for (const PartialRoute& leg : route.route.legs)
      for (const DirectedEdgeId& edge : leg.edges)
        for (const BinPoint& end : endsOf(edge, reader))
          box = {std::min(box.min.x, end.x), std::min(box.min.y, end.y), std::max(box.max.x, end.x),
                 std::max(box.max.y, end.y)};
  return box;
}

std::vector<SummarySegment> summary(const BaseRouteInfo& route, RouteAttrsAccess& access) {
  constexpr size_t mostSegments = 3;
  std::map<std::string, SummarySegment> byName;
  int32_t order = 0;
  for (const PartialRoute& leg : route.legs)
    for (const DirectedEdgeId& edge : leg.edges)
      for (const auto& [name, length] : streetsOf(edge, access)) {
        if (name.empty()) continue;
        // The order number is used up even when the name is already there: A, B, A, C get 0, 1 and
        // 3. The numbers have gaps but still rise with the first appearance.
        SummarySegment& segment =
            byName.try_emplace(name, SummarySegment{name, order++, 0}).first->second;
        segment.length = sumOf(segment.length, length);
      }

  std::vector<SummarySegment> segments;
  for (const auto& entry : byName) segments.push_back(entry.second);
  // Longest first, not in driving order; streets of equal length stay in the map's order, by name.
  std::ranges::stable_sort(segments, std::greater(), &SummarySegment::length);
  segments.resize(std::min(segments.size(), mostSegments));
  return segments;
}

}  // namespace micro::RouteShapes
