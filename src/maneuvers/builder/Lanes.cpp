/*
 * Finds the lanes to take for every maneuver but the last, and the arrows to show on them.
 * HandleLaneInfo goes back from the maneuver's end to a road with lanes, follows a lane connection
 * from there along the route and has a LaneRow mark the lanes it names. Unmarked lanes get arrows
 * from the turn itself, then from the branches, and at last a straight one. The relations must be
 * those built for this same route, since both are indexed by edge.
 */
#include "maneuvers/builder/Lanes.h"

#include <charconv>

#include "maneuvers/names/Text.h"
#include "maneuvers/records/Angles.h"

namespace micro {
namespace {

using namespace ruvadav;
using Lane = RUVADAV_LANE;
using Qz::MapDb::LCInfo;

bool begins(const LCInfo& record) { return isOneOf(record.role, {role::begin, role::otherBegin}); }

TurnType AngleToLaneDirection(int rel) {
  // The first limit not below the angle wins, so the table must stay in rising order. An angle of
  // 90 is above 45 and within 125, which is a right turn; 350 is past the last limit and goes
  // straight on.
  static constexpr std::pair<int, TurnType> upTo[] = {
      {16, TURN_CONTINUE}, {45, TURN_SLIGHT_RIGHT}, {125, TURN_RIGHT}, {160, TURN_SHARP_RIGHT},
      {199, TURN_U_TURN},  {234, TURN_SHARP_LEFT},  {314, TURN_LEFT},  {343, TURN_SLIGHT_LEFT}};
  for (const auto& [limit, type] : upTo) {
    if (rel <= limit) return type;
  }
  return TURN_CONTINUE;
}

void ChangeLaneDirectionbyTurnType(Lane& lane, int type) {
  // Arrows are added to those already there, so one lane can gather several. The ranges rely on
  // the order of the turn types; a type that fits none counts as straight.
  lane.arrows |= within(type, TURN_SLIGHT_RIGHT, TURN_SHARP_RIGHT) ? Lane::Right
                 : within(type, TURN_SHARP_LEFT, TURN_SLIGHT_LEFT) ? Lane::Left
                 : type == TURN_U_TURN                             ? Lane::UTurn
                 : type == TURN_U_TURN_OTHER_SIDE                  ? Lane::OtherUTurn
                                                                   : Lane::Straight;
}

// The connection that begins on this edge and ends on the route; null when there is none.
const LCInfo* connectionAlongRoute(std::span<const Relations> relations, std::size_t index) {
  const LCInfo* found = nullptr;
  for (const Relations& later : relations.subspan(index + 1)) {
    // The connection must be recorded on each road it crosses, so a road without records breaks
    // it.
    if (later.laneConnections.empty()) return nullptr;
    bool goesOn = false;
    for (const LCInfo& start : relations[index].laneConnections) {
      if (!begins(start)) continue;
      const auto is = [&](int wanted) {
        return std::ranges::any_of(later.laneConnections, [&](const LCInfo& record) {
          return record.id == start.id && record.role == wanted;
        });
      };
      // As long as some connection passes through this road, the search goes on to the next, and
      // one that ends further along replaces an earlier find. If id 7 begins here, is middle on
      // the next road and end on the one after, it is found in the second round.
      goesOn |= is(role::middle);
      if (!is(role::end)) continue;
      found = &start;
      break;
    }
    if (!goesOn) break;
  }
  return found;
}

// The lanes of one maneuver, taken from one of its edges.
class LaneRow {
 public:
  LaneRow(const Relations& road, int direction) : road_(road) {
    for (auto lane = road.lanes.rbegin(); lane != road.lanes.rend(); ++lane) {
      if (!(lane->direction & 1)) continue;  // for the traffic that comes the other way
      lanes.push_back({.arrows = static_cast<std::uint16_t>(arrowsOf(lane->turns, direction))});
      // Noted apart from the arrows, which Recommend may fill in, so that an unmarked lane can
      // still take on those of the branches.
      unmarked_.push_back(lane->turns == 0);
    }
  }

  // False when the connection names none of the lanes.
  bool Recommend(const LCInfo& connection, int turnType) {
    const std::vector<std::size_t> named = Places(connection);
    for (const std::size_t place : named) {
      lanes[place].routeState = 1;
      // Painted arrows are kept; only a bare lane takes the direction of the maneuver.
      if (lanes[place].arrows == 0) ChangeLaneDirectionbyTurnType(lanes[place], turnType);
    }
    return !named.empty();
  }

  // Lanes without marks get the arrows of the branches to which they lead.
  void CalcLaneDirection(const FAN_LANE_CONNECT& branch, int rel) {
    // The branch's angle is measured from the road taken, so the turn into that road is added to
    // get it as seen from the road before. A right turn of 90 and a branch at 270 make 360, which
    // is straight on.
    const TurnType direction = AngleToLaneDirection(norm(rel + branch.angle));
    for (const LCInfo& start : road_.laneConnections) {
      const auto onBranch = std::ranges::find(branch.connections, start.id, &LCInfo::id);
      if (!begins(start) || onBranch == branch.connections.end()) continue;
      for (const std::size_t place : Places(start)) {
        // A connection that ends on the branch counts for every unmarked lane. One that runs on
        // past the branch counts only while the lane's arrows are no higher than Straight.
        const bool leads = onBranch->role == role::end || (onBranch->role == role::middle &&
                                                           lanes[place].arrows <= Lane::Straight);
        if (leads && unmarked_[place]) ChangeLaneDirectionbyTurnType(lanes[place], direction);
      }
    }
  }

  std::vector<Lane> lanes;

 private:
  // The map counts from the right of the road's own direction.
  std::vector<std::size_t> Places(const LCInfo& connection) const {
    std::vector<std::size_t> found;
    for (std::int64_t number : ParseLC(connection.lanes)) {
      // Seen from the other direction the count starts at the far side: of 5 lanes, number 5
      // becomes 1. If 2 of them are the driver's, that is index 1, the rightmost of the row, while
      // number 3 stays 3 and is dropped as a lane of the other traffic.
      if (road_.backward) number = std::ssize(road_.lanes) + 1 - number;
      if (number > 0 && number <= std::ssize(lanes)) found.push_back(lanes.size() - number);
    }
    return found;
  }

  // Only a reference, so the relations must outlive the row.
  const Relations& road_;
  std::vector<bool> unmarked_;
};

}  // namespace

std::vector<int> ParseLC(std::string_view pairs) {
  std::vector<int> lanes;
  tokenizer tokens(pairs, ",");
  for (auto pair = tokens.parseToken(); !pair.empty(); pair = tokens.parseToken()) {
    int from = 0;
    // Only the number at the start of each pair is used, and a lane named twice is kept once. An
    // empty token ends the loop.
    const bool read =
        std::from_chars(pair.data(), pair.data() + pair.size(), from).ec == std::errc();
    if (read && std::ranges::find(lanes, from) == lanes.end()) lanes.push_back(from);
  }
  return lanes;
}

int arrowsOf(std::uint32_t marks, int direction) {
  const int straight = marks & 0x1 ? Lane::Straight : 0;
  const bool right = marks & 0x180E, left = marks & 0x2E0;
  const bool uTurn = marks & 0x10, otherUTurn = marks & 0x100;
  const bool turnsRight =
      isOneOf(direction, {TURN_SLIGHT_RIGHT, TURN_RIGHT, TURN_SHARP_RIGHT, TURN_U_TURN_OTHER_SIDE});
  // A lane marked both ways shows one side only, the right if the maneuver goes right and the left
  // otherwise. Marks 0x22 thus give Right for TURN_RIGHT and Left for TURN_LEFT. U-turn marks
  // count only when neither side is marked.
  if (right && (!left || turnsRight)) return straight | Lane::Right;
  if (left) return straight | Lane::Left;
  if (otherUTurn && (!uTurn || direction == TURN_U_TURN_OTHER_SIDE)) return Lane::OtherUTurn;
  return uTurn ? Lane::UTurn : straight;
}

void HandleLaneInfo(std::span<const Relations> relations, NavRoute& route) {
  // The last maneuver has no road after it to turn into.
  for (std::size_t i = 0; i + 1 < route.segments.size(); ++i) {
    Segment& maneuver = route.segments[i];
    // If no road of the maneuver has lanes, this stops at its first one, and Recommend then finds
    // no lane to mark.
    int index = maneuver.lastEdge();
    while (relations[index].lanes.empty() && index > maneuver.firstEdge) --index;
    const LCInfo* connection = connectionAlongRoute(relations, index);
    if (!connection) continue;

    const int rel = relOf(route.GetLastEdge(maneuver), route.edges[maneuver.endEdge()]);
    const int type = maneuver.turnType;
    // Other types do not give a side, so the angle between the roads decides instead.
    const bool isDirection = type <= TURN_SLIGHT_LEFT || type == TURN_U_TURN_OTHER_SIDE;
    LaneRow row(relations[index], isDirection ? type : AngleToLaneDirection(rel));
    if (!row.Recommend(*connection, type)) continue;
    for (const FAN_LANE_CONNECT& branch : relations[index + 1].branchLanes)
      row.CalcLaneDirection(branch, rel);
    for (Lane& lane : row.lanes) {
      // Has to come last: an earlier default would look like a painted arrow to Recommend.
      if (lane.arrows == 0) lane.arrows = Lane::Straight;
    }
    maneuver.lanes = std::move(row.lanes);
  }
}

}  // namespace micro
