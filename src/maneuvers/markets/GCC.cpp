// The Gulf states.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

int straightPastSideRoad(const Junction& j) {
  return j.turn <= 16 && j.allowed && j.allowed->roadType == road::sideRoad;
}

}  // namespace

// At a large crossing.
int TEMPLATE_TURN_RIGHT_NT_0(const Junction& j) {
  const bool applies = j.fanCount() > 2 && j.U2 && j.U1->nameMatch == Fan::AsBefore &&
                       j.dev(*j.U1) <= 45 && within(j.rel, 90, 139);
  return applies ? j.say(TURN_RIGHT) : 0;
}

// Over a link that cuts the corner.
int TEMPLATE_TURN_RIGHT_GCC_0(const Junction& j) {
  const bool applies = j.N.subRoadType == sub::turnLink && j.fanCount() > 1 && j.N.length <= 180 &&
                       j.rel <= 60 && j.next && within(relOf(j.E, *j.next), 45, 140);
  return applies ? j.say(TURN_RIGHT, 2) : 0;
}

bool TemplateTurnRightNT(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_TURN_RIGHT_NT_0, start}}) || TemplateTurnRight(j);
}

bool TemplateTurnRightGCC(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_TURN_RIGHT_GCC_0, start}}) || TemplateTurnRightNT(j);
}

// At the far end of an inner link.
int TEMPLATE_TURN_LEFT_GCC_0(const Junction& j) {
  const bool applies = j.N.subRoadType == sub::innerLink && j.N.length <= 50 && j.fanCount() == 2 &&
                       j.rel >= 300 && j.next && within(relOf(j.N, *j.next), 245, 295) &&
                       !j.next->isRoundaboutOrFerry();
  return applies ? j.say(TURN_LEFT, 2) : 0;
}

bool TemplateTurnLeftGCC(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_TURN_LEFT_GCC_0, start}}) || TemplateTurnLeft(j);
}

// A ramp runs straight over a crossing.
int TEMPLATE_CONTINUE_GCC_0(const Junction& j) {
  return j.E.isRamp() && j.fanCount() == 2 && j.turn <= 16 && (!j.U1 || spread(*j.U1) > 75);
}

bool TemplateContinueGCC(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_CONTINUE_GCC_0}, {straightPastSideRoad}}) ||
         TemplateContinueTA(j);
}

// The map calls it a fork. This rule and the next give a turn type.
int TEMPLATE_FORK_GCC_0(const Junction& j) {
  return j.only && j.U1 && j.bfCont && j.turn <= 45 ? keep(*j.only) : 0;
}

// Both ways are straight.
int TEMPLATE_FORK_GCC_1(const Junction& j) {
  if (!j.only || !j.U1 || j.turn > 16 || j.dev(*j.U1) > 16) return 0;
  const Fan& f = *j.only;
  const bool ofRank = (j.N.roadType == road::sideRoad || f.roadType != road::sideRoad) &&
                      f.priority >= j.N.functionClass;
  return f.isOnLeft() || ofRank ? keep(f) : 0;
}

bool TemplateForkGCC(const Junction& j) {
  return applyFirst(
             j, {{TEMPLATE_FORK_GCC_0, AssignTurnType}, {TEMPLATE_FORK_GCC_1, AssignTurnType}}) ||
         TemplateFork(j);
}

// One edge that bends all the way back.
int TEMPLATE_U_TURN_GCC_0(const Junction& j) {
  return within(j.rel, 250, 290) && !j.N.isRamp() && j.allowed && j.dev(*j.allowed) < 36 &&
         within(relOfEnds(j.E, j.N), 165, 195) && j.E.oneWay && j.N.oneWay;
}

// Two short ones through the median.
int TEMPLATE_U_TURN_GCC_1(const Junction& j) {
  if (j.last.isHighwayOrRamp() || j.last.edgeCount <= 1 || !j.next) return 0;
  const Edge& before = j.logic.edges[j.n - 2];
  const bool applies = j.E.length <= 32 && j.N.length <= 30 && j.E.fans.empty() &&
                       j.next->fans.empty() && sameText(before, *j.next) &&
                       turnOf(before, *j.next) > 164 && j.E.oneWay && j.N.oneWay;
  return applies ? 2 : 0;
}

bool TemplateUTurnGCC(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_U_TURN_GCC_0, makeUTurn}, {TEMPLATE_U_TURN_GCC_1, makeUTurn}}) ||
         TemplateUTurn(j);
}

}  // namespace ruvadav
