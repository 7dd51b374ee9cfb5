/*
 * Gives a ferry passage one segment of its own and then starts another for the land behind it,
 * setting the turn type of the last segment before new ones are added.
 */
#include "maneuvers/templates/Templates.h"

namespace ruvadav {

int CountFerryEdgeCount(const LocalDataLogic& logic, int first) {
  return logic.Skip(first + 1, [](const Edge& edge) { return edge.isFerry(); }) - first;
}

bool TemplateFerry(const Junction& j) {
  LocalDataLogic& logic = j.logic;
  if (!j.last.isFerry() && !j.N.isFerry()) return false;
  if (!j.N.isFerry()) {
    j.last.turnType = TURN_CONTINUE;
  } else if (j.last.isFerry()) {
    j.last.turnType = logic.fullModeB ? TURN_EXIT_FERRY : TURN_CONTINUE;
    Merge(logic, CountFerryEdgeCount(logic, j.n));
  } else {
    j.last.turnType = TURN_ENTER_FERRY;
    AddNewSegment(logic, 1);
    // One less, because the first ferry edge has already made the segment.
    Merge(logic, CountFerryEdgeCount(logic, j.n) - 1);
  }
  AddNewSegment(logic, 1);  // on land
  return true;
}

}  // namespace ruvadav
