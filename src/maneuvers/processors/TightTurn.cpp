#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

constexpr std::uint32_t tightSeconds = 29;

bool IsTightTurn(const LocalDataLogic& logic, const Segment& segment, const Segment& next) {
  int speed = speedOf(logic.FirstEdgeOf(next));
  // Through a gentle maneuver, some of the speed before it is kept.
  if (isOneOf(segment.turnType,
              {TURN_CONTINUE, TURN_SLIGHT_RIGHT, TURN_SLIGHT_LEFT, TURN_EXIT_LEFT, TURN_EXIT_RIGHT,
               TURN_KEEP_LEFT, TURN_KEEP_RIGHT, 60, TURN_KEEP_MIDDLE})) {
    speed = std::max(speed, (speed + speedOf(logic.LastEdgeOf(segment))) / 2);
  }
  return (next.isHighwayOrRamp() ? 1 : 2) * next.length / speed <= tightSeconds;
}

}  // namespace

int speedOf(const Edge& edge) {
  static constexpr int ofCategory[] = {35, 32, 27, 25, 22, 20, 17, 15, 14, 12, 11, 10, 8, 6, 3, 1};
  return edge.speedLimit ? std::max(edge.speedLimit * 10 / 36, 1)
                         : ofCategory[edge.speedCategory & 15];
}

void TightTurnProcessor(LocalDataLogic& logic) {
  for (std::size_t i = 0; i + 1 < logic.segments.size(); ++i) {
    Segment& segment = logic.segments[i];
    segment.segmentFlags.tightTurn = IsTightTurn(logic, segment, logic.segments[i + 1]);
  }
}

}  // namespace ruvadav
