#pragma once

#include <vector>

#include "maneuvers/rules/LocalDataLogic.h"

// What the branches at the start of an edge mean for the driver.
namespace ruvadav {

inline bool usable(const Fan& fan) {
  return !isOneOf(fan.linkKind, {0, LINK_CLOSED, LINK_RESTRICTED, 32});
}

// The branch closest to the route, the first of equals; null when there is none.
const Fan* nearestFan(const Edge& edge, const Fan* except = nullptr);
const Fan* nearestUsable(const Edge& edge, const Fan* except = nullptr);
// Whether nobody would take the branch for the way on: a drive or a lane beside a road.
inline bool isLesserWay(const Fan& fan, const Edge& route) {
  return fan.roadType > road::sideRoad && route.roadType <= road::sideRoad;
}
// The only branch that may be taken, lesser ways apart; null when there are more or none.
const Fan* onlyChoice(const Edge& edge);
// Null unless there is exactly one.
inline const Fan* onlyFan(const Edge& edge) {
  return edge.fans.size() == 1 ? edge.fans.data() : nullptr;
}

inline bool oppositeSides(const Fan& p, const Fan& q) {
  return (p.angle > 180 && q.angle < 180) || (p.angle < 180 && q.angle > 180);
}
// Whether there are exactly two branches, one on either side.
inline bool isCrossing(const Edge& edge) {
  return edge.fans.size() == 2 && oppositeSides(edge.fans[0], edge.fans[1]);
}
// The rel from one edge into a branch at the start of another.
inline int relTurn(const Edge& from, const Edge& to, const Fan& fan) {
  return norm(relOf(from, to) + fan.angle);
}
// Whether a way that turns by `route` is plainly the straight one beside one that turns by
// `branch`.
bool straightPair(int route, int branch);

// The route goes to the side on which the branch does not lie.
inline TurnType awayFrom(const Fan& fan, TurnType left, TurnType right) {
  return fan.isOnLeft() ? right : left;
}
inline TurnType keep(const Fan& fan) { return awayFrom(fan, TURN_KEEP_LEFT, TURN_KEEP_RIGHT); }
inline TurnType bear(const Fan& fan) { return awayFrom(fan, TURN_SLIGHT_LEFT, TURN_SLIGHT_RIGHT); }
// For a way with so many branches on either side of it; there must be one.
TurnType keepAmong(int onLeft, int onRight);

TurnType defaultTurn(int rel);
// What is said at a junction that no rule knows better.
TurnType turnByFans(const Edge& from, const Edge& to);

// The branches that a driver could take for the route.
std::vector<const Fan*> branches(const LocalDataLogic& logic, const Edge& from, const Edge& to);
int competing(const LocalDataLogic& logic, const Edge& from, const Edge& to);
// How many could be taken for the highway; a ramp on the right could not.
int highwayBranches(const Edge& edge);

}  // namespace ruvadav
