/*
 * Finds the places on the roads where one end of a leg may lie. Derive first tries the crossing of
 * two named streets, then rings around the location. CalcOrigDestInfo measures each road, and
 * AppendRoutableFeat adds it once for each direction that fits. The ring index and the wishes in
 * location_ outlive a call, so DeriveFurtherOut goes on from the last ring, and wishes once given
 * up stay so. KeepNearest may only follow a Derive that gave true, as it needs a sorted list that
 * isn't empty.
 */
#include "routing/service/RouteEnd.h"

#include <strings.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <utility>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "routing/costs/AvoidEdgeIdMap.h"
#include "routing/network/BaseNetwork.h"
#include "routing/service/RouterUtil.h"

namespace micro {

using namespace Qz::MapDb;

namespace {

// In millionths of a degree, which are taken for tenths of a metre.
constexpr int32_t ringRadii[] = {300,  500,  680,  1010,  1520,  2280,  3000,
                                 4000, 5000, 7500, 10000, 20000, 30000, 50000};
constexpr int32_t headingRadius = 500, nameRadius = 3000;  // how far these wishes are searched for

// Metres; candidates between two limits count as equally near.
constexpr int32_t bandLimits[] = {0,    1,    4,    7,    10,   13,   16,   19,  22,  25,  28,
                                  31,   36,   41,   46,   51,   56,   61,   66,  71,  76,  81,
                                  131,  181,  231,  281,  331,  381,  431,  481, 531, 581, 1081,
                                  1581, 2081, 2581, 3081, 3581, 4081, 4581, 5000};

constexpr int32_t noHeading = -1;

// From 0 to 180 for angles between 0 and 360: 350 and 10 differ by 340, which gives 20.
int32_t angleBetween(int32_t a, int32_t b) {
  const int32_t difference = std::abs(a - b);
  return difference > 180 ? 360 - difference : difference;
}

bool isAmong(uint8_t code, std::initializer_list<uint8_t> codes) {
  return std::ranges::find(codes, code) != codes.end();
}

bool IsRoutable(const RouteAttrsItem& record) {
  return !isAmong(record.GetRoadType(), {8, 9, 12}) && record.GetSubRoadType() != junctionSubType;
}

bool isPlainRoad(const RouteAttrsItem& record) {
  return !isAmong(record.GetRoadType(), {0, 1, 10}) &&
         !isAmong(record.GetSubRoadType(), {3, 5, 11});
}

// Whether a house number rules the road out. None does: the position alone tells where a house is.
bool FilterByDoorNumber(const FeatureId&, const Location&) { return false; }

// The same place for driving the other way: a fraction of 0.25 becomes 0.75, and segment index 1
// of 5 becomes 3.
OrigDestInfo ReverseOrigDestFeat(OrigDestInfo place) {
  place.edge = reversed(place.edge);
  place.fraction = 1 - place.fraction;
  place.segmentIndex = place.segmentCount - 1 - place.segmentIndex;
  return place;
}

std::vector<FeatureId> roadsAround(const BinPoint& point, int32_t halfSize, OrvikReader* reader) {
  std::vector<FeatureId> roads;
  if (point.IsValid()) OrvikHelperEx::QueryBaseEdges(point, halfSize, roads, reader);
  return roads;
}

std::vector<NAV_StreetName> namesOf(const FeatureId& road, OrvikReader* reader) {
  std::vector<NAV_StreetName> names;
  OrvikHelperEx::GetStreetNameEx(road, reader->GetFeatType(road), names, reader);
  return names;
}

// Whether the second edge leaves the first one's end, or arrives at its start.
bool meet(const DirectedEdgeId& a, const DirectedEdgeId& b, RouteAttrsAccess& access) {
  for (const auto direction : {AbstractNetwork::Backward, AbstractNetwork::Forward}) {
    BaseNetwork network(access, direction);
    network.SetCurrentEdge(a);
    for (DirectedEdgeId met; network.NextEdge(met);)
      if (met == b) return true;
  }
  return false;
}

// Those of both lists that meet one of the other list; they count as lying at the location.
OrigDestInfos FilterCrossRoadLinks(const OrigDestInfos& streets, const OrigDestInfos& crosses,
                                   RouteAttrsAccess& access) {
  // Where only one street is found, its places stay with their true distances and needn't meet
  // anything.
  if (streets.empty() || crosses.empty()) return streets.empty() ? crosses : streets;
  OrigDestInfos kept;
  for (const auto& [own, others] : {std::pair(&streets, &crosses), std::pair(&crosses, &streets)})
    for (const OrigDestInfo& place : *own)
      if (std::ranges::any_of(*others, [&](const OrigDestInfo& other) {
            return meet(place.edge, other.edge, access);
          }))
        kept.emplace_back(place).distance = 0;
  return kept;
}

}  // namespace

void FilterOrigDestCandidate(OrigDestInfos& candidates) {
  constexpr size_t most = 10;
  std::ranges::stable_sort(candidates, LessCost);
  // The first neighbours that LessCost tells apart end the nearest group: in 4, 4, 6 it stops at
  // the second 4 and the 6 goes. Without such a pair all are equal.
  const auto further = std::ranges::adjacent_find(candidates, LessCost);
  if (further != candidates.end()) candidates.erase(further + 1, candidates.end());
  candidates.resize(std::min(candidates.size(), most));
}

RouteEnd::RouteEnd(Kind kind, const Location& location, RouteAttrsAccess& access,
                   const AvoidEdgeIdMap& avoided, std::optional<FeatureId> road)
    : kind_(kind),
      location_(location),
      point_(toBinPoint(location)),
      access_(access),
      avoided_(avoided),
      road_(road),
      wantsPlainRoad_(kind == Destination) {
  if (location_.heading < 0 || location_.heading > (kind_ == Origin ? 359 : 360))
    location_.heading = noHeading;
}

bool RouteEnd::Derive() {
  candidates.clear();
  if (!road_ && !location_.streetName.empty() && !location_.crossStreetName.empty())
    DeriveCrossing();
  if (candidates.empty()) DeriveInRings();
  std::ranges::stable_sort(candidates, LessCost);
  return !candidates.empty();
}

// A waypoint's road is the same in every ring.
bool RouteEnd::DeriveFurtherOut() { return !road_ && ++ring_ < std::size(ringRadii) && Derive(); }

void RouteEnd::KeepNearest() {
  // The first limit not below the nearest distance: with the nearest at 5 m, places up to 7 m
  // stay; at 100 m, up to 131 m.
  const auto limit = std::ranges::lower_bound(bandLimits, candidates.front().distance);
  if (limit != std::end(bandLimits))
    std::erase_if(candidates, [&](const OrigDestInfo& place) { return place.distance > *limit; });
}

// --- Rings

void RouteEnd::DeriveInRings() {
  // A destination with a heading and a street name drops the heading after 50 m, the name after
  // 300 m and the plain road after 300 m again, and only then goes out to 5 km. Each time it
  // starts again at 30 m, because nearer roads may have failed only for the wish just dropped.
  while (ring_ < std::size(ringRadii)) {
    SearchRing();
    if (!candidates.empty()) return;
    ring_ = GiveUpWish() ? 0 : ring_ + 1;
  }
}

void RouteEnd::SearchRing() {
  const int32_t radius = ringRadii[ring_];
  // Degrees of longitude shrink towards the poles, so the square is widened: at 60 degrees a
  // radius of 300 asks for 600. What lies too far off is dropped by CalcOrigDestInfo.
  const double narrowing = std::cos(point_.GetLatitude() * std::numbers::pi / 180);
  const int32_t halfSize = toInt32(std::min<double>(radius / narrowing, BinPoint::maxX));
  for (const FeatureId& road : roadsAround(point_, halfSize, access_.Reader())) {
    if (road_ && road != *road_) continue;
    const std::optional<OrigDestInfo> place = CalcOrigDestInfo(road, location_.heading, radius);
    if (place && (road_ || IsWanted(*place))) AppendRoutableFeat(*place);
  }
}

// Judges by the ring that has just failed, so it must run before ring_ moves. False means that no
// wish can be dropped at this radius.
bool RouteEnd::GiveUpWish() {
  const int32_t radius = ringRadii[ring_];
  if (radius >= headingRadius && location_.heading != noHeading)
    location_.heading = noHeading;
  else if (radius >= nameRadius && !location_.streetName.empty())
    location_.streetName.clear();
  else if (radius >= nameRadius && wantsPlainRoad_)
    wantsPlainRoad_ = false;
  else
    return false;
  return true;
}

bool RouteEnd::IsWanted(const OrigDestInfo& place) const {
  // Nearer roads had their turn in the ring before: at a radius of 68 m, one at 49 m is skipped
  // and one at 50 m is looked at.
  if (ring_ > 0 && place.distance * 10 < ringRadii[ring_ - 1]) return false;
  if (avoided_.IsContain(place.edge) || FilterByDoorNumber(place.edge.id, location_)) return false;
  if (!location_.streetName.empty()) return HasStreetName(place.edge.id);
  const RouteAttrsItem* const record = access_.GetRouteAttrs(place.edge.id);
  return record && (!wantsPlainRoad_ || isPlainRoad(*record));
}

// Compares whole names, ignoring case, whereas FilterOrigDestByStreetName accepts a part of a name
// but minds the case.
bool RouteEnd::HasStreetName(const FeatureId& road) const {
  return std::ranges::any_of(namesOf(road, access_.Reader()), [&](const NAV_StreetName& street) {
    return strcasecmp(street.name.c_str(), location_.streetName.c_str()) == 0;
  });
}

// --- One road

// The nearest place within the radius where the road runs along the heading, or against it.
std::optional<OrigDestInfo> RouteEnd::CalcOrigDestInfo(const FeatureId& road, int32_t heading,
                                                       int32_t radius) const {
  constexpr int32_t tolerance = 15;  // degrees
  std::vector<BinPoint> shape;
  OrigDestInfo place;
  place.location = point_;
  place.edge = {road, 1};
  place.segmentCount = OrvikHelperEx::GetShapePoints(road, shape, access_.Reader()) - 1;
  const double length = std::max(access_.GetLength(road), 1u);

  double before = 0;
  for (int32_t i = 0; i < place.segmentCount; ++i) {
    const BinSegment segment(shape[i], shape[i + 1]);
    // Added up before any segment is skipped, since the fraction on a later segment needs the
    // length of all before it.
    const double start = std::exchange(before, before + segment.EarthDist());
    BinPoint nearest;
    const int32_t distance = toInt32(segment.DistToSegment(point_, nearest));
    if (distance >= place.distance) continue;
    if (heading >= 0 && heading < 360) {
      const int32_t bearing = (RouterUtil::GetAngle_Ex(segment.start, segment.end) + 90) % 360;
      const int32_t off = angleBetween(heading, bearing);
      // A road running against the heading fits too: 170 degrees off leaves 10 and passes, 20 off
      // is skipped. AppendRoutableFeat picks the direction from the bearing.
      if (std::min(off, 180 - off) >= tolerance) continue;
      place.bearing = bearing;
    }
    // On segments of 40 and 60 m, a point 15 m into the second gives 55 / 100 = 0.55. The cap
    // holds where the segments add up to more than the stored length.
    place.fraction =
        std::min((start + BinSegment(segment.start, nearest).EarthDist()) / length, 1.0);
    place.projection = nearest;
    place.distance = distance;
    place.segmentIndex = i;
  }
  // The radius is in tenths of a metre, the distance in metres. If no segment fitted, the distance
  // is the one OrigDestInfo starts with, which must therefore exceed every radius.
  return place.distance <= radius / 10 ? std::optional(place) : std::nullopt;
}

// Adds the directions in which the road may be driven, and which the heading does not oppose.
void RouteEnd::AppendRoutableFeat(const OrigDestInfo& place) {
  const RouteAttrsItem* const record = access_.GetRouteAttrs(place.edge.id);
  if (!record || !IsRoutable(*record)) return;
  const bool isAnyWay = location_.heading == noHeading;
  const int32_t off = angleBetween(place.bearing, location_.heading);
  // Heading 90 and bearing 265 are 175 apart, so only the reversed place can be added, and nothing
  // if the road is closed that way.
  const bool along = record->IsTrafficDirectionFlowOpen(true) && (isAnyWay || off <= 90);
  if (along) candidates.push_back(place);
  if (record->IsTrafficDirectionFlowOpen(false) && (isAnyWay || (off >= 90 && !along)))
    candidates.push_back(ReverseOrigDestFeat(place));
}

// --- Crossings

void RouteEnd::DeriveCrossing() {
  // The heading waits until both streets are found: at most one of them runs along it.
  const int32_t heading = std::exchange(location_.heading, noHeading);
  for (const FeatureId& road : roadsAround(point_, nameRadius, access_.Reader()))
    if (const auto place = CalcOrigDestInfo(road, noHeading, nameRadius))
      AppendRoutableFeat(*place);
  FilterOrigDestByStreetName();
  location_.heading = heading;
  if (heading != noHeading)
    std::erase_if(candidates, [&](const OrigDestInfo& place) {
      // The road needs a stretch along the heading, and the candidate must be driven that way: for
      // heading 80, a stretch with bearing 260 leaves only direction 0.
      const auto along = CalcOrigDestInfo(place.edge.id, heading % 360, nameRadius);
      return !along || (angleBetween(along->bearing, heading) < 90) != (place.edge.direction != 0);
    });
  if (!candidates.empty()) return;
  // Without the names, the rings that follow accept roads of any name, and a later Derive doesn't
  // try the crossing again.
  location_.streetName.clear();
  location_.crossStreetName.clear();
}

void RouteEnd::FilterOrigDestByStreetName() {
  OrigDestInfos streets, crosses;
  for (const OrigDestInfo& place : candidates)
    for (const NAV_StreetName& street : namesOf(place.edge.id, access_.Reader())) {
      // The first name that fits either street decides, so a candidate enters one list only; a
      // name that fits both counts as the street.
      const bool isStreet = street.name.find(location_.streetName) != std::string::npos;
      if (!isStreet && street.name.find(location_.crossStreetName) == std::string::npos) continue;
      (isStreet ? streets : crosses).push_back(place);
      break;
    }
  candidates = FilterCrossRoadLinks(streets, crosses, access_);
}

}  // namespace micro
