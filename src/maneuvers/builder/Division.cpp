/*
 * Measures a route against the road features of the device's map in two passes. The first goes
 * forward and accepts maneuvers while their indexes hold, their ends lie in the coverage and some
 * road lies between them. The second goes back from the last accepted one until a maneuver's last
 * edge is found again as a road of the map. It uses the indexes unchecked, so it has to come after
 * the first. Apart from that, the end of an edge can be turned into a location with heading and
 * name.
 */
#include "maneuvers/builder/Division.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "maneuvers/builder/Headings.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "routing/network/RouteAttrsAccess.h"

namespace micro {
namespace {

using namespace ruvadav;
using namespace Qz::MapDb;

const FeatType roads = PlombSymbol::RECORD_TYPE_ROAD;

BaseIntLatLon toPosition(const RUVADAV_POINT& point) { return {point.latitude, point.longitude}; }

bool covers(const BinRectangle& coverage, const RUVADAV_POINT& point) {
  return toPosition(point).IsValid() && coverage.Contains(toBinPoint(toPosition(point)));
}

bool IsSegmentInDataRange(OrvikReader& reader, const BinRectangle& coverage, const Segment& segment,
                          const Edges& edges) {
  // The subtraction cannot overflow as firstEdge + edgeCount could. With 5 edges, firstEdge 7 and
  // edgeCount 1 the last test is 1 > -2, so the segment is refused.
  if (segment.firstEdge < 0 || segment.edgeCount < 1 ||
      segment.edgeCount > std::ssize(edges) - segment.firstEdge) {
    return false;
  }
  const Shape &first = edges[segment.firstEdge].points, &last = edges[segment.lastEdge()].points;
  if (first.empty() || last.empty() || !covers(coverage, first.front()) ||
      !covers(coverage, last.back())) {
    return false;
  }
  // Points have lost their last digit, so a road may run just outside their rectangle.
  constexpr int margin = 10;
  const BinPoint a = toBinPoint(toPosition(first.front())), b = toBinPoint(toPosition(last.back()));
  const BinRectangle between(std::min(a.x, b.x) - margin, std::min(a.y, b.y) - margin,
                             std::max(a.x, b.x) + margin, std::max(a.y, b.y) + margin);
  ResultSet found;
  return reader.Query(found, roads, between) == 0 && found.Next(false);
}

bool IsEdgeInDataRange(OrvikReader& reader, const BinRectangle& coverage, const Edge& edge) {
  // An empty shape would pass here and then break front(). The first pass has refused segments
  // whose last edge has no points.
  if (!std::ranges::all_of(edge.points, [&](auto& point) { return covers(coverage, point); }))
    return false;
  const BaseIntLatLon from = toPosition(edge.points.front()), to = toPosition(edge.points.back());
  const BaseIntLatLon middle{(from.lat + to.lat) / 2, (from.lon + to.lon) / 2};
  // As far as a road of this length can lie from the middle between its ends.
  constexpr double unitsPerMetre = 10 / metresPerUnit, mostUnits = 1e6;
  // A degree of longitude shrinks with the cosine of the latitude, so the box must grow: at 60
  // degrees the cosine is 0.5 and the size doubles. The clamp below keeps the cast to int in range
  // near the poles.
  const double halfSize =
      (edge.length / 2.0 + 2) * unitsPerMetre / std::cos(middle.lat * std::numbers::pi / 180e5);
  std::vector<FeatureId> near;
  OrvikHelperEx::QueryBaseEdges(
      toBinPoint(middle), static_cast<int>(std::clamp(halfSize, 0.0, mostUnits)), near, &reader);

  RouteAttrsAccess records(&reader);
  return std::ranges::any_of(near, [&](const FeatureId& road) {
    std::vector<BinPoint> shape;
    // Length, number of points and both ends must agree. The ends may be swapped, since the edge
    // may run against the road's own direction.
    if (std::cmp_not_equal(records.GetLength(road), edge.length) ||
        OrvikHelperEx::GetShapePoints(road, shape, &reader) != std::ssize(edge.points)) {
      return false;
    }
    const BaseIntLatLon a = toLatLon(shape.front()), b = toLatLon(shape.back());
    return (a == from && b == to) || (a == to && b == from);
  });
}

}  // namespace

int coveredManeuvers(OrvikReader& reader, const Segments& segments, const Edges& edges,
                     int mostMetres) {
  BinRectangle coverage;
  if (!reader.GetCoverage(roads, coverage, nullptr)) return 0;
  // The same lost digit may put the map's outermost roads outside it.
  coverage.Union(BinPoint(coverage.min.x - 10, coverage.min.y - 10));
  coverage.Union(BinPoint(coverage.max.x + 10, coverage.max.y + 10));
  int covered = 0;
  std::int64_t metres = 0;
  for (const Segment& segment : segments) {
    metres += segment.length;
    // Stopping at the first failure keeps the result a count from the start. With 48280 metres
    // allowed and maneuvers of 30000, 15000 and 5000, the sums are 30000, 45000 and 50000, so two
    // are covered.
    if (metres > mostMetres || !IsSegmentInDataRange(reader, coverage, segment, edges)) break;
    ++covered;
  }
  while (covered > 0 &&
         !IsEdgeInDataRange(reader, coverage, edges[segments[covered - 1].lastEdge()])) {
    --covered;
  }
  return covered;
}

std::optional<Location> SetDivisionDest(Edge edge) {
  CalcHeading(edge);
  std::string name;
  // The last match wins, so a street name replaces an alternative one, and that a route number.
  for (const int kind :
       {RUVADAV_NAME::RouteNumber, RUVADAV_NAME::Alternative, RUVADAV_NAME::Street}) {
    for (const RUVADAV_NAME& each : edge.names) {
      if (each.kind == kind) name = each.text;
    }
  }
  Location end;
  if (edge.points.empty() || !end.Locate(toPosition(edge.points.back()), 0, edge.endHeading, name))
    return {};
  return end;
}

}  // namespace micro
