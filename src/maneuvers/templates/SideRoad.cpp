// Between a main road and the side road that runs beside it.
#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

bool isSideRoad(const Edge& edge) { return edge.roadType == road::sideRoad; }

bool isMainRoadOf(const Junction& j, const Edge* edge) {
  return edge && !isSideRoad(*edge) && edge->functionClass >= j.E.functionClass &&
         j.logic.NamesMatch(j.last.names, edge->names);
}

TurnType toMain(int rel) { return rel > 180 ? TURN_SIDE_TO_MAIN_LEFT : TURN_SIDE_TO_MAIN_RIGHT; }
TurnType toSide(int rel) { return rel > 180 ? TURN_MAIN_TO_SIDE_LEFT : TURN_MAIN_TO_SIDE_RIGHT; }

}  // namespace

bool straightBranch(const Edge& N, int rel) {
  return std::ranges::any_of(
      N.fans, [rel](const Fan& fan) { return fan.isAllowed() && fold(rel + fan.angle) <= 15; });
}

// Over one short road.
int TEPLATE_F2Z_0(const Junction& j) {
  const bool applies = isSideRoad(j.E) && j.last.length >= 54 && !j.N.isLink() &&
                       within(j.turn, 10, 95) && isMainRoadOf(j, j.next) &&
                       straightBranch(j.N, j.rel) && turnOf(j.E, *j.next) <= 30;
  return applies ? j.say(toMain(j.rel), 2) : 0;
}

// Over junction links.
int TEPLATE_F2Z_1(const Junction& j) {
  if (!isSideRoad(j.E) || !j.N.isLink() || !(within(j.rel, 10, 90) || within(j.rel, 260, 350))) {
    return 0;
  }
  const auto run = j.linkRun();
  return isMainRoadOf(j, run.behind) ? j.say(toMain(j.rel), run.count + 1) : 0;
}

// Over one edge.
int TEMPLATE_Z2F_0(const Junction& j) {
  if (isSideRoad(j.G) || !j.next || !isSideRoad(*j.next)) return 0;
  const int offset = fold(smoothTurn(j.G, *j.next));
  const bool touches =
      !j.G.points.empty() && !j.next->points.empty() && j.G.points.back() == j.next->points.front();
  if (offset > 16 || (offset < 10 && touches) ||
      !j.logic.NamesMatch(j.G.length > 50 ? j.G.names : j.last.names, j.next->names)) {
    return 0;
  }
  const int firstLink =
      std::max(GetLastNonIntersectionIndex(j.logic.edges, j.last) + 1, j.last.firstEdge);
  const int rel = relOf(j.G, j.logic.edges[firstLink]);
  return straightBranch(j.N, rel) ? j.say(toSide(rel), 2) : 0;
}

// Directly.
int TEMPLATE_Z2F_1(const Junction& j) {
  if (isSideRoad(j.E) || !isSideRoad(j.N) || !j.logic.NamesMatch(j.last.names, j.N.names)) return 0;
  const bool staysOnIt =
      j.N.length > 19 || (j.next && isSideRoad(*j.next) && turnOf(j.N, *j.next) <= 95 &&
                          j.logic.NamesMatch(j.E.names, j.next->names));
  return staysOnIt && straightBranch(j.N, j.rel) ? j.say(toSide(j.rel)) : 0;
}

bool TemplateF2Z(const Junction& j) {
  return applyFirst(j, {{TEPLATE_F2Z_0, start}, {TEPLATE_F2Z_1, start}});
}

bool TemplateZ2F(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_Z2F_0, start}, {TEMPLATE_Z2F_1, start}});
}

}  // namespace ruvadav
