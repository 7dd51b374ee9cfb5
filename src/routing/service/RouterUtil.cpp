/*
 * Helpers around a route calculation: they turn clock or text into seconds, a point into places on
 * nearby roads, and edges into text lines. They keep no state between calls and work on the reader
 * or records that the caller lends. Places come out sorted by cost, one per open direction of a
 * road, and an edge is written road by road.
 */
#include "routing/service/RouterUtil.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "engine/QzTokenizer.h"
#include "engine/geometry/BaseLatLon.h"
#include "engine/geometry/CommonMethod.h"
#include "mapdb/common/QzTime.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/records/TimePoint.h"
#include "routing/network/ShortcutCommon.h"

namespace micro::RouterUtil {

using namespace Qz::MapDb;

// QzTime counts years from 1900 and months from 0, hence the two corrections. Seconds are left
// out, so the result stays the same for a whole minute.
uint32_t GetCurrentUTCSeconds() {
  const QzTime now = QzTime::GetLocalTime();
  return TimePoint{now.GetYear() + 1900, now.GetMonth() + 1, now.GetDay(), now.GetHour(),
                   now.GetMinute()}
      .ToSeconds();
}

// Fields are cut out by position, so separators are not looked at. Sixteen characters reach just
// to the minutes, and anything behind them is ignored.
uint32_t DecodingTimeString(const std::string& text) {
  if (text.size() < 16) return 0;
  const auto field = [&](size_t from, size_t length) {
    return std::atoi(text.substr(from, length).c_str());
  };
  return TimePoint{field(0, 4), field(5, 2), field(8, 2), field(11, 2), field(14, 2)}.ToSeconds();
}

uint32_t GetPredictDestUTCSeconds(uint32_t start, const BinPoint& from, const BinPoint& to,
                                  int32_t speed) {
  return start + static_cast<uint32_t>(toInt32(BinSegment(from, to).EarthDist() / speed));
}

int32_t GetAngle_Ex(const BinPoint& from, const BinPoint& to) {
  const double distance = BinSegment(from, to).EarthDist();
  if (from == to || distance == 0) return 0;
  // Measured along one meridian, so that only the difference in latitude counts.
  const double northward = from.y == to.y ? 0 : BinSegment({0, from.y}, {0, to.y}).EarthDist();
  // The quotient is cut to 1 because rounding may lift it slightly above, where asin gives no
  // number.
  double angle = std::asin(std::min(northward / distance, 1.0)) * 180 / std::numbers::pi;
  // The arcsine gives only 0 to 90 and the quadrant does the rest: 30 degrees stay 30 to the
  // south-east, and become 150 to the south-west, 210 to the north-west and 330 to the north-east.
  // Due north falls to the last branch, 180 + 90 = 270.
  if (to.y > from.y && to.x > from.x)
    angle = 360 - angle;
  else if (to.y < from.y && to.x < from.x)
    angle = 180 - angle;
  else if (to.y >= from.y && to.x <= from.x)
    angle = 180 + angle;
  return static_cast<int32_t>(angle + 0.5);
}

void SplitString(const std::string& text, std::vector<std::string>& parts,
                 const std::string& delimiter) {
  parts.clear();
  if (text.empty()) return;
  QzTokenizer::Split(text, delimiter, parts);
  // A text that ends with a delimiter ends with an empty part: "a,b," gives "a", "b" and "".
  if (!parts.back().empty() && delimiter.find(text.back()) != std::string::npos)
    parts.emplace_back();
}

OrigDestInfos ReverseGeoCode(const BinPoint& point, double delta, size_t maxCount,
                             OrvikReader* reader) {
  std::vector<FeatureId> roads;
  // The query takes millionths of a degree, so 0.001 becomes 1000. The clamp keeps the product
  // within 32 bits.
  OrvikHelperEx::QueryBaseEdges(point, toInt32(std::clamp(delta, 0.0, 180.0) * 1e6), roads, reader);
  OrigDestInfos places;
  for (const FeatureId& road : roads) {
    std::vector<BinPoint> shape;
    const int32_t count = OrvikHelperEx::GetShapePoints(road, shape, reader);
    if (count < 2) continue;
    OrigDestInfo place;
    place.location = point;
    double degrees, ratio;
    CommonMethod::CalcDistance(point, shape.data(), count, degrees, place.projection, ratio,
                               place.segmentIndex);
    if (1 - ratio <= 0.0001) place.segmentIndex = count - 1;
    place.distance = toInt32(BinSegment(point, place.projection).EarthDist());
    for (const bool forward : {true, false}) {
      place.edge = {road, forward};
      // The fraction counts in the direction of travel: a point a quarter along the shape has 0.25
      // forward and 0.75 backward.
      place.fraction = forward ? ratio : 1 - ratio;
      if (RouteAttrAccess::IsTrafficDirectionFlowOpen(road, forward, reader))
        places.push_back(place);
    }
  }
  // Sorting must come before the cut, or the cheapest places could be lost. Being stable, it
  // leaves equal places in the order found, forward first.
  std::ranges::stable_sort(places, LessCost);
  places.resize(std::min(places.size(), maxCount));
  return places;
}

void GenerateSingleRouteResult(const FeatureId& road, std::ostream& out, OrvikReader* reader) {
  std::vector<BinPoint> shape;
  OrvikHelperEx::GetShapePoints(road, reader->GetFeatType(road), shape, reader);
  out << "RF;(" << road.featSet << ',' << road.index << ");";
  for (const BinPoint& point : shape)
    out << toLatLon(point).lat << ',' << toLatLon(point).lon << ',';
  out << ";;;;;;;;;;;;\n";
}

void GenerateRoadPlombResult(const DirectedEdgeId& edge, std::ostream& out,
                             RouteAttrsAccess& access) {
  DirectedEdges roads;
  // An edge that does not expand is written as a single road.
  if (!ShortcutCommon::ExpandFcShortcutToBaseEdge(edge, roads, access)) roads = {edge};
  for (const DirectedEdgeId& road : roads) GenerateSingleRouteResult(road.id, out, access.Reader());
}

}  // namespace micro::RouterUtil
