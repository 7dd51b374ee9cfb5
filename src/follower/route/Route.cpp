/*
 * Copies routes between the internal messages and the follower's own structures, level by level
 * from route to segment to edge, and derives thresholds, times and distances from the result.
 * Reading overwrites only what the message contains and appends to the lists, so it is meant for
 * fresh objects; a second reading would add its segments to the first. Reading doesn't calculate
 * anything: CalculateThresholds and CalculateTimeAndDistanceToDestination have to follow once
 * speed limits, road types and lengths are in place.
 */
#include "follower/route/Route.h"

#include <algorithm>

#include "foundation/util/Util.h"
#include "messages/conversions/Units.h"
#include "messages/internal/Navigation.h"
#include "messages/internal/Navigation.pb.h"

namespace Qz::Navigation {

namespace {

namespace Internal = Events::Internal;
using Messages::cutToInt;

// The prompts' thresholds grow with the speed, from a least value on. Both numbers have 13 bits of
// fraction; the speed is in tenths of a route unit a second.
struct Threshold {
  int64_t least;
  int64_t bySpeed;

  // For the action distance the least value is 1638400 >> 13 = 200 quarters, or 50 route units. At
  // a speed of 1000 the other term wins with 30720000 >> 13 = 3750 quarters. The product is formed
  // in 64 bits, which has room for any speed.
  int32_t at(int32_t speed) const {
    return cutToInt(static_cast<double>(std::max(least, bySpeed * speed) >> 13));
  }
};

constexpr Threshold actionDistance{1638400, 30720};  // in quarters of a route unit
constexpr Threshold prepareDistance{7372800, 81920};
// With no share for the speed this is constantly 3 units, which become 7 whole seconds.
constexpr Threshold actionTime{24576, 0};  // in units of 2.5 s
constexpr Threshold prepareTime{49152, 293};
// Two units more, which is 5 seconds.
constexpr int32_t prepareTimeOnHighways = 2;

float metresPerSecond(float kmh) { return kmh * 1000 / 3600; }

// No road is longer. What is added up of lengths from outside needs some room.
int32_t boundedLength(double metres) { return std::clamp(cutToInt(metres), -1, 100'000'000); }

}  // namespace

int32_t idOf(const std::string& text) {
  // Stays 0 if the conversion doesn't store a number.
  int32_t id = 0;
  Common::Util::StrToInt(text, id);
  return id;
}

// Edges are nearly all of a route, so they are read straight from the message.
void Edge::FromEdge(const Internal::Edge& event) {
  const Internal::Impl::Edge& message = *event.getHandle();
  if (message.has_edgeid()) id = idOf(message.edgeid());
  if (message.has_lengthinmeters()) lengthInMeters = boundedLength(message.lengthinmeters());
  if (message.has_speedlimitinkmh()) speedLimitInKMH = message.speedlimitinkmh();
  if (message.has_name()) name = message.name();
  if (message.has_roadtype()) roadType = message.roadtype();
  // Counts the points already there, because the new ones are appended.
  points.reserve(points.size() + static_cast<size_t>(message.points_size()));
  for (const auto& point : message.points())
    points.push_back({point.latitude(), point.longitude()});
}

void Edge::ToEdge(Internal::Edge& event) const {
  // Writes the fields whether or not they were ever set, so a reader can't tell a default from a
  // value that was received.
  event.setEdgeId(std::to_string(id)).setLengthInMeters(lengthInMeters).setName(name);
  event.setSpeedLimitInKMH(speedLimitInKMH).setRoadType(Internal::NavigationRoadType{roadType});
  for (const Point& point : points)
    event.addPoints().setLatitude(point.latitude).setLongitude(point.longitude);
}

void Segment::FromSegment(const Internal::Segment& event) {
  if (event.hasLengthInMeters()) lengthInMeters = boundedLength(event.getLengthInMeters());
  if (event.hasDistanceToDestInMeters())
    distanceToDestInMeters = boundedLength(event.getDistanceToDestInMeters());
  if (event.hasSpeedLimitInKMH()) speedLimitInKMH = event.getSpeedLimitInKMH();
  if (event.hasTurn()) {
    const auto turn = event.getTurn();
    turnType = turn.getTurnType();
    displayStreetName = turn.getDisplayStreetName();
    alternateDisplayStreetName = turn.getAlternateDisplayStreetName();
    // The -1 marks a turn without an exit number; ToSegment leaves the field out for it, so that
    // its absence survives a round trip.
    exitNumber = turn.hasExitNumber() ? turn.getExitNumber() : -1;
  }
  if (event.hasSegmentType()) segmentType = event.getSegmentType();
  if (event.hasRoadType()) roadType = event.getRoadType();
  if (event.hasExitName()) exitName = event.getExitName();
  for (const auto& lane : event.allLanes()) {
    // The two lists are filled independently and may differ in length when a lane lacks one of its
    // fields. ToSegment therefore goes only as far as the shorter one.
    if (lane.hasInRoute()) lanesInRoute.push_back(lane.getInRoute());
    if (lane.hasLaneType()) laneTypes.push_back(lane.getLaneType());
  }
  edges.reserve(edges.size() + static_cast<size_t>(event.edgesCount()));
  for (const auto& edge : event.allEdges()) edges.emplace_back().FromEdge(edge);
}

void Segment::ToSegment(Internal::Segment& event) const {
  event.setLengthInMeters(lengthInMeters).setDistanceToDestInMeters(distanceToDestInMeters);
  event.setSpeedLimitInKMH(speedLimitInKMH).setExitName(exitName);
  event.setSegmentType(Internal::SegmentType{segmentType});
  event.setRoadType(Internal::NavigationRoadType{roadType});

  auto turn = event.mutableTurn();
  turn.setTurnType(DerUvo::Events::RouteTurnType{turnType}).setDisplayStreetName(displayStreetName);
  if (!alternateDisplayStreetName.empty())
    turn.setAlternateDisplayStreetName(alternateDisplayStreetName);
  if (exitNumber != -1) turn.setExitNumber(exitNumber);

  for (size_t i = 0; i < std::min(lanesInRoute.size(), laneTypes.size()); ++i)
    event.addLanes().setInRoute(lanesInRoute[i]).setLaneType(Internal::LaneType{laneTypes[i]});
  for (const Edge& edge : edges) {
    auto added = event.addEdges();
    edge.ToEdge(added);
  }
}

// Works from the speed limit, not from the vehicle's speed, so the results hold for the whole
// segment and need renewing only when its limit or road type changes.
void Segment::CalculateThresholds() {
  const int32_t speed = Messages::routeSpeedOfMetresPerSecond(metresPerSecond(speedLimitInKMH));
  // Multiplies before dividing, so that 3 units give 7 seconds and not 6.
  const auto seconds = [](int32_t units) { return 25 * units / 10; };
  const auto metres = [](int32_t quarters) {
    // The threshold is in quarters, hence the division by 4 after the conversion.
    return static_cast<int32_t>(Messages::metresOfRouteUnits(quarters) / 4);
  };
  const bool isHighway = roadType == Internal::NavigationRoadType_Highway;
  prepareTimeInSeconds = seconds(prepareTime.at(speed) + (isHighway ? prepareTimeOnHighways : 0));
  actionTimeInSeconds = seconds(actionTime.at(speed));
  prepareMinDistance = metres(prepareDistance.at(speed));
  actionMinDistance = metres(actionDistance.at(speed));
}

bool Segment::CheckIfComplete() const {
  // The test for edges is needed because none_of is true for an empty list.
  return !edges.empty() &&
         std::ranges::none_of(edges, [](const Edge& edge) { return edge.points.empty(); });
}

float Segment::SecondsFor(int32_t metres, float otherwise) const {
  const float speed = metresPerSecond(speedLimitInKMH);
  // At 108 km/h, 300 m take 10 seconds. Without a speed limit the caller's value is returned
  // instead of a division by zero.
  return speed > 0 ? static_cast<float>(metres) / speed : otherwise;
}

void Route::FromRoute(const Internal::Route& event) {
  if (event.hasRouteId()) routeId = idOf(event.getRouteId());
  if (event.hasTimestamp()) timestamp = event.getTimestamp();
  if (event.hasVelocityNorthInMS()) velocityNorthInMS = event.getVelocityNorthInMS();
  if (event.hasVelocityEastInMS()) velocityEastInMS = event.getVelocityEastInMS();
  // An absent, zero or negative delay leaves the member alone, and ToRoute likewise writes only a
  // positive one.
  if (event.getDelayTime() > 0) delayTime = event.getDelayTime();
  for (const auto& segment : event.allSegments())
    segments.emplace_back(std::make_shared<Segment>())->FromSegment(segment);
}

void Route::ToRoute(Internal::Route& event, bool completeOnly) const {
  event.setRouteId(std::to_string(routeId)).setTimestamp(timestamp);
  event.setVelocityNorthInMS(velocityNorthInMS).setVelocityEastInMS(velocityEastInMS);
  if (delayTime > 0) event.setDelayTime(delayTime);
  for (const auto& segment : segments) {
    // Stops instead of skipping, so that the route written has no gap in it; complete segments
    // behind an incomplete one are left out too.
    if (completeOnly && !segment->CheckIfComplete()) break;
    auto added = event.addSegments();
    segment->ToSegment(added);
  }
}

void Route::CalculateTimeAndDistanceToDestination() {
  float time = 0;
  double distance = 0;
  // Goes from the last segment to the first, and stores the sums before adding the segment's own
  // share. Both values thus count from the segment's end: lengths of 100, 200 and 300 m get
  // distances of 500, 300 and 0. This replaces a distance that came with the message. A segment
  // without a speed limit adds its length but no time.
  for (auto behind = segments.rbegin(); behind != segments.rend(); ++behind) {
    Segment& segment = **behind;
    segment.timeToDestination = time;
    segment.distanceToDestInMeters = boundedLength(distance);
    time += segment.SecondsFor(segment.lengthInMeters, 0);
    distance += segment.lengthInMeters;
  }
}

int32_t Route::GetLength() const {
  // A double, because 22 segments of the greatest permitted length would already overflow 32 bits.
  // The sum is bounded only at the end.
  double metres = 0;
  for (const auto& segment : segments) metres += segment->lengthInMeters;
  return boundedLength(metres);
}

}  // namespace Qz::Navigation
