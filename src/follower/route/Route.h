#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "follower/route/Point.h"

namespace Qz::Events::Internal {
class Edge;
class Route;
class Segment;
}  // namespace Qz::Events::Internal

namespace Qz::Guidance {
struct AudioDataNode;
}

// The routes as the follower keeps them. Road, lane, segment and turn types are the numbers of the
// events' enumerations. The From functions take what the event has and leave the rest as it is.
namespace Qz::Navigation {

inline constexpr int32_t otherRoadType = 8;

// A piece of road in the order of travel. Its shape may come later than its id.
struct Edge {
  void FromEdge(const Events::Internal::Edge& event);
  void ToEdge(Events::Internal::Edge& event) const;

  int32_t id = -1;
  int32_t lengthInMeters = 0;
  int32_t roadType = otherRoadType;
  float speedLimitInKMH = 0;  // the legal limit; 0 when it isn't known
  std::string name;
  std::vector<Point> points;
};

// The way to one maneuver, and what is said on it.
struct Segment {
  using Audio = std::shared_ptr<Guidance::AudioDataNode>;

  void FromSegment(const Events::Internal::Segment& event);
  void ToSegment(Events::Internal::Segment& event) const;
  // Sets the four thresholds of the prompts from the segment's speed and road type.
  void CalculateThresholds();
  // Whether it has edges, and each of them its shape.
  bool CheckIfComplete() const;

  bool EndsInTightTurn() const { return segmentType == 1; }
  // Seconds for so many metres at the segment's speed; `otherwise` when that isn't known.
  float SecondsFor(int32_t metres, float otherwise) const;

  int32_t lengthInMeters = 0;
  int32_t distanceToDestInMeters = -1;  // from the segment's end
  float timeToDestination = 0;          // seconds, the same
  int32_t roadType = otherRoadType;
  float speedLimitInKMH = 0;  // the usual speed
  int32_t segmentType = 0;
  int32_t turnType = 0;
  int32_t exitNumber = -1;
  std::string exitName;
  std::string displayStreetName;
  std::string alternateDisplayStreetName;
  std::vector<bool> lanesInRoute;
  std::vector<int32_t> laneTypes;
  std::vector<Edge> edges;

  int32_t prepareTimeInSeconds = 0;
  int32_t actionTimeInSeconds = 0;
  int32_t prepareMinDistance = 0;  // metres
  int32_t actionMinDistance = 0;

  // Which prompts were played, or are not to be.
  bool infoDone = false;
  bool prepareDone = false;
  bool actionDone = false;
  bool adiDone = false;

  Audio dataAudio;  // the road's name
  Audio actionAudio;
  Audio prepareAudio;
  Audio infoAudio;
};

struct Route {
  // Appends the event's segments.
  void FromRoute(const Events::Internal::Route& event);
  // With `completeOnly` it ends before the first segment that lacks a shape.
  void ToRoute(Events::Internal::Route& event, bool completeOnly) const;

  // Sets what lies between the end of each segment and the destination.
  void CalculateTimeAndDistanceToDestination();

  // Metres, by the segments.
  int32_t GetLength() const;
  int32_t GetSegmentCount() const { return static_cast<int32_t>(segments.size()); }
  // Null for an index outside the route.
  Segment* GetSegment(int32_t index) const {
    return index >= 0 && index < GetSegmentCount() ? segments[static_cast<size_t>(index)].get()
                                                   : nullptr;
  }

  int32_t routeId = -1;
  double timestamp = 0;
  int32_t velocityNorthInMS = 0;
  int32_t velocityEastInMS = 0;
  int32_t delayTime = 0;    // seconds lost in traffic
  int32_t delayLength = 0;  // the last metres of the route, over which they are lost
  std::vector<std::shared_ptr<Segment>> segments;
  // So many segments from the start are complete and were passed on to the engine.
  int32_t passedOnCount = 0;
  bool completeRoute = true;  // no more segments will come
  bool dataSource2 = false;   // made on the device
  bool mixed = false;         // its beginning was replaced
  int32_t mixSegmentIndex = -1;
  Segment::Audio destinationAudio;
};

using Routes = std::vector<std::shared_ptr<Route>>;

// The number of a route or an edge, from the text that events carry.
int32_t idOf(const std::string& text);

}  // namespace Qz::Navigation
