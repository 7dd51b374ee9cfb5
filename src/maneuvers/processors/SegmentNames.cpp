// The names of finished segments, and the numbers of their exits.
#include <functional>

#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

void addExitNumber(Segment& segment, RUVADAV_NAME name) {
  segment.names.push_back(std::move(name));
  segment.segmentFlags.hasExitNumber = true;
}

// The number of the exit that ends this way around a roundabout.
template <typename IsExit>
std::string countExits(const LocalDataLogic& logic, const Segment& ring, IsExit isExit) {
  int number = 1;
  for (int i = ring.firstEdge + 1; i < ring.endEdge(); ++i) {
    if (logic.edges[i].isRoundabout() && std::ranges::any_of(logic.edges[i].fans, isExit)) ++number;
  }
  return std::to_string(number);
}

// Where leaving a roundabout is no maneuver of its own kind.
void leaveByAngle(const LocalDataLogic& logic, Segment& ring) {
  const Edge* behind = logic.GetEdge(ring.endEdge());
  if (ring.turnType != TURN_EXIT_ROUNDABOUT || !behind) return;
  ring.turnType = turnByFans(logic.LastEdgeOf(ring), *behind);
  if (!ring.isRoundabout()) return;
  if (ring.turnType == TURN_KEEP_RIGHT) ring.turnType = TURN_SLIGHT_RIGHT;
  if (ring.turnType == TURN_KEEP_LEFT) ring.turnType = TURN_SLIGHT_LEFT;
}

void AssignNameList(Segment& ramp, const Segment& next) {
  const Names own = std::exchange(ramp.names, next.names);
  if (!ramp.segmentFlags.hasExitNumber && !next.segmentFlags.hasExitNumber) return;
  std::erase_if(ramp.names, INameLogic::IsExitName);
  if (ramp.segmentFlags.hasExitNumber) appendExitNames(ramp.names, own);
}

// Returns by how many segments to go on.
std::size_t AdjustNameSequence(Segments& segments, std::size_t index) {
  constexpr std::size_t lookAhead = 4;
  const Segment &before = segments[index - 1], &first = segments[index];
  if (first.isRamp() || first.names.size() < 2 || sameText(first, before) ||
      (first.isHighway() && !before.isHighway())) {
    return 1;
  }
  for (std::size_t count = 1; count <= lookAhead && index + count < segments.size(); ++count) {
    const Segment& after = segments[index + count];
    if (sameText(after, first)) continue;
    if (!sameText(after, before)) return count;
    for (Segment& between : std::span(segments).subspan(index, count)) {
      for (RUVADAV_NAME& name : std::span(between.names).subspan(1)) {
        if (name.text == before.names.front().text) std::swap(name, between.names.front());
      }
    }
    return count;
  }
  return lookAhead + 1;
}

}  // namespace

void ExitNumberProcessor(LocalDataLogic& logic) {
  for (Segment& segment : logic.segments) {
    if (isOneOf(segment.turnType, {TURN_ENTER_ROUNDABOUT, TURN_EXIT_ROUNDABOUT})) continue;
    for (const RUVADAV_SIGN& sign : segment.signs) {
      if (sign.kind != RUVADAV_NAME::ExitNumber) continue;
      addExitNumber(segment,
                    {.text = sign.text, .kind = sign.kind, .tag = sign.tag, .parts = sign.parts});
    }
  }
}

void RotaryExitProcessor(LocalDataLogic& logic) {
  const auto isExit = [](const Fan& fan) {
    return isOneOf(fan.linkKind, {4, LINK_ALLOWED, 32}) && fan.roadType != road::minorWay;
  };
  for (std::size_t i = 0; i + 1 < logic.segments.size(); ++i) {
    Segment &segment = logic.segments[i], &ring = logic.segments[i + 1];
    if (segment.turnType == TURN_ENTER_ROUNDABOUT) {
      addExitNumber(logic.fullModeA ? ring : segment,
                    {countExits(logic, ring, isExit), RUVADAV_NAME::RoundaboutExit});
    }
    if (!logic.fullModeA) leaveByAngle(logic, segment);
  }
}

int GetTurnIconByAngle(int rel, bool rightHandTraffic) {
  static constexpr int icons[2][8] = {{3, 4, 5, 6, 6, 0, 1, 4}, {3, 2, 1, 0, 6, 6, 5, 4}};
  return icons[rightHandTraffic][norm(rel + 22) / 45];
}

void CHNRotaryExitProcessor(LocalDataLogic& logic) {
  for (Segment& ring : logic.segments) {
    if (ring.turnType != TURN_EXIT_ROUNDABOUT) continue;
    addExitNumber(ring, {countExits(logic, ring, &Fan::isAllowed), RUVADAV_NAME::ExitNumber});
    if (const Edge* behind = logic.GetEdge(ring.endEdge())) {
      ring.turnIcon = static_cast<std::uint8_t>(GetTurnIconByAngle(
          relOf(logic.LastEdgeOf(ring), *behind), !ring.segmentFlags.leftHandTraffic));
    }
  }
}

void UnNamedRampProcessor(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  for (auto i = std::ssize(segments) - 2; i >= 1; --i) {
    if (segments[i].isRamp() && logic.IsPoor(segments[i].names) &&
        !logic.IsPoor(segments[i + 1].names)) {
      AssignNameList(segments[i], segments[i + 1]);
      if (segments[i].turnType != TURN_CONTINUE) continue;
      MergeTwoSegments(segments[i], segments[i + 1]);
      segments.erase(segments.begin() + i);
    }
  }
}

void NameSequenceProcessor(LocalDataLogic& logic) {
  for (std::size_t i = 1; i + 1 < logic.segments.size();)
    i += AdjustNameSequence(logic.segments, i);
  for (Segment& segment : logic.segments) {
    if (!segment.segmentFlags.hasExitNumber) continue;
    std::stable_partition(segment.names.begin(), segment.names.end(),
                          std::not_fn(INameLogic::IsExitName));
  }
}

}  // namespace ruvadav
