/*
 * Turns the angles, ranks and names of the branches at the start of an edge into a turn type or a
 * count of rivals. Angles grow clockwise, so a rel above 180 lies to the left; a fan's angle is
 * measured from the route, and relTurn makes a rel of it. turnByFans first weighs the nearest two
 * usable branches together, and leaves what remains to competingTurn, which looks at one.
 * `branches` and `competing` share one test, so the list's size equals the count.
 */
#include "maneuvers/rules/Branches.h"

namespace ruvadav {
namespace {

// `except` is compared by address, so it must point into this edge's own fans.
const Fan* nearest(const Edge& edge, const Fan* except, bool onlyUsable) {
  const Fan* best = nullptr;
  for (const Fan& fan : edge.fans) {
    if (&fan == except || (onlyUsable && !usable(fan))) continue;
    if (!best || spread(fan) < spread(*best)) best = &fan;
  }
  return best;
}

// `route` and `branch` are rels.
TurnType competingTurn(int route, int branch, const Fan& fan) {
  if (within(route, 181, 239)) return TURN_SHARP_LEFT;
  if (within(route, 240, 299)) return TURN_LEFT;
  if (!within(route, 31, 329)) {
    return straightPair(fold(route), fold(branch)) ? TURN_CONTINUE : keep(fan);
  }
  if (fan.isOnLeft()) {
    // The route is at 31 to 60 here. A branch that goes right as well asks for keeping: route 40
    // with a branch at 25 gives TURN_KEEP_RIGHT, with one at 10 TURN_SLIGHT_RIGHT.
    if (route <= 60) return branch > 180 || branch <= 16 ? TURN_SLIGHT_RIGHT : TURN_KEEP_RIGHT;
    if (route <= 180) return route <= 120 ? TURN_RIGHT : TURN_SHARP_RIGHT;
    return branch > 300 ? TURN_KEEP_RIGHT : TURN_SLIGHT_LEFT;
  }
  if (route <= 50) return branch < 75 ? TURN_KEEP_LEFT : TURN_SLIGHT_RIGHT;
  if (route <= 180) return TURN_RIGHT;
  return branch < 180 || branch > 343 ? TURN_SLIGHT_LEFT : TURN_KEEP_LEFT;
}

bool competes(const LocalDataLogic& logic, const Edge& from, const Edge& to, const Fan& fan) {
  if (!isOneOf(fan.linkKind, {4, LINK_ALLOWED})) return false;
  const int into = relTurn(from, to, fan);
  const bool minor = to.functionClass - fan.priority > 2 && from.functionClass - fan.priority > 1;
  // `into` is a rel, so 350 is beyond 5 just as 10 is.
  if (minor && into > 5 && to.roadClass <= fan.roadClass) return false;
  // Has to come before the road types are looked at: a branch of a marked fork competes even as a
  // minor way.
  if (from.bifurcationToNext && fan.bifurcation) return true;
  if (fan.roadType == road::minorWay || (to.subRoadType == sub::innerLink && to.length <= 9) ||
      (fan.subRoadType == sub::turnLink && fan.angle > 7)) {
    return false;
  }

  // Nobody on a main road takes its side road for it, or a drive.
  const bool sameRank = from.roadType >= road::sideRoad || to.roadType >= road::sideRoad ||
                        fan.roadType < road::sideRoad;
  const bool alike =
      (spread(fan) <= 30 && (within(fan.nameMatch, 1, 3) || to.laneCount < fan.branchLanes)) ||
      (spread(fan) <= 33 && fan.nameMatch == Fan::Nameless && logic.IsUnnamed(to.names) &&
       logic.IsUnnamed(from.names));
  if (alike) return sameRank || to.isRamp();
  // A branch that is not alike must lie closer. With the route straight on, one at 15 is far,
  // bending over 9 more, yet may compete as it is within 24; one at 30 may not.
  const bool far = fold(into) - turnOf(from, to) > 9 || spread(fan) > 59;
  return sameRank && (!far || spread(fan) <= 24);
}

}  // namespace

const Fan* nearestFan(const Edge& edge, const Fan* except) { return nearest(edge, except, false); }

const Fan* nearestUsable(const Edge& edge, const Fan* except) {
  return nearest(edge, except, true);
}

const Fan* onlyChoice(const Edge& edge) {
  const auto counts = [&](const Fan& fan) { return !isLesserWay(fan, edge); };
  // Forbidden roads count too, so one allowed and one forbidden road give null.
  if (std::ranges::count_if(edge.fans, counts) != 1) return nullptr;
  const Fan& fan = *std::ranges::find_if(edge.fans, counts);
  return fan.isAllowed() ? &fan : nullptr;
}

bool straightPair(int route, int branch) {
  if (route >= 32 || branch <= 32) return false;
  // As `branch` is at least 33 here, this can fail only for a route of 9, which needs 36. Further
  // on, a route of 19 needs 48 and one of 20 needs 60.
  if (route <= 9) return 3 * route + 8 < branch;
  return branch >= (route >= 20 ? 3 * route : 2 * (route + 5));
}

TurnType keepAmong(int onLeft, int onRight) {
  if (onLeft > 0 && onRight > 0) return TURN_KEEP_MIDDLE;
  if (onRight > 0) return onRight == 1 ? TURN_KEEP_LEFT : TURN_KEEP_FAR_LEFT;
  return onLeft == 1 ? TURN_KEEP_RIGHT : TURN_KEEP_FAR_RIGHT;
}

TurnType defaultTurn(int rel) {
  static constexpr std::pair<int, TurnType> upTo[] = {
      {16, TURN_CONTINUE},     {60, TURN_SLIGHT_RIGHT}, {110, TURN_RIGHT},
      {180, TURN_SHARP_RIGHT}, {249, TURN_SHARP_LEFT},  {299, TURN_LEFT},
      {343, TURN_SLIGHT_LEFT}};
  // Limits are inclusive and ascending, so the first hit decides: 110 is TURN_RIGHT, 111
  // TURN_SHARP_RIGHT. From 344 on the route is straight again.
  for (const auto& [limit, type] : upTo) {
    if (rel <= limit) return type;
  }
  return TURN_CONTINUE;
}

TurnType turnByFans(const Edge& from, const Edge& to) {
  const int rel = relOf(from, to);
  const auto straightUpTo = [rel](int limit) {
    return fold(rel) <= limit ? TURN_CONTINUE : defaultTurn(rel);
  };
  // Without branches a wide bend needs no turn: 100 gives TURN_CONTINUE, 111 TURN_SHARP_RIGHT.
  if (to.fans.empty()) return straightUpTo(110);
  const Fan* choice = onlyChoice(to);
  const Fan* p = choice ? choice : nearestUsable(to);
  if (!p) return straightUpTo(45);
  const Fan* q = choice ? nullptr : nearestUsable(to, p);
  const bool between = q && oppositeSides(*p, *q);
  if (from.bifurcationToNext && to.bifurcationFromPrevious) {
    return to.fans.size() == 2 && between && spread(*q) <= 29 ? TURN_KEEP_MIDDLE : keep(*p);
  }
  if (q && fold(rel) > 90) return defaultTurn(rel);
  // The route is the middle way here, so 18 is straight on, though defaultTurn would say
  // TURN_SLIGHT_RIGHT.
  if (between && spread(*q) <= 90) return straightUpTo(19);
  return competingTurn(rel, relTurn(from, to, *p), *p);
}

std::vector<const Fan*> branches(const LocalDataLogic& logic, const Edge& from, const Edge& to) {
  std::vector<const Fan*> found;
  for (const Fan& fan : to.fans) {
    if (competes(logic, from, to, fan)) found.push_back(&fan);
  }
  return found;
}

int competing(const LocalDataLogic& logic, const Edge& from, const Edge& to) {
  return static_cast<int>(std::ranges::count_if(
      to.fans, [&](const Fan& fan) { return competes(logic, from, to, fan); }));
}

int highwayBranches(const Edge& edge) {
  // A ramp at 330 counts, one at 30 does not, and nothing from 45 to 315 does.
  return static_cast<int>(std::ranges::count_if(edge.fans, [](const Fan& fan) {
    return fan.isAllowed() && (fan.angle > 315 || (fan.angle < 45 && !fan.isRamp()));
  }));
}

}  // namespace ruvadav
