#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

void AssignLeftTurn(const Junction& j, int count) {
  const Edge& target = j.logic.edges[j.n + count - 1];
  const int rel = relOf(j.E, target);
  // In a hairpin, the first metres tell to which side it goes.
  const bool isRight = rel < 90 || (rel < 180 && shapeRel(j.E, target) < 180);
  startTurn(j, count, isRight ? defaultTurn(rel) : leftTurn(rel, 233, 299));
}

}  // namespace

bool leavesBranchAhead(const Junction& j, const Fan& fan) {
  if (!within(fan.angle, 46, 179) || j.dev(fan) > 45) return false;
  const int shape = shapeRel(j.E, j.N);
  return shape < 316 && j.dev(fan) < fold(shape);
}

int leftOverInnerLinks(const Junction& j, int enterLow, int enterHigh, int leaveLow,
                       int leaveHigh) {
  if (j.N.subRoadType != sub::innerLink || !j.U1 || j.U1->nameMatch != Fan::AsBefore ||
      !within(j.U1->angle, 45, 135) || j.dev(*j.U1) > 16 || !within(j.rel, enterLow, enterHigh)) {
    return 0;
  }
  const auto run = j.likeRun();
  return run.behind && within(relOf(j.E, *run.behind), leaveLow, leaveHigh) ? run.count + 1 : 0;
}

// At a crossing.
int TEMPLATE_TURN_LEFT_0(const Junction& j) {
  return j.fanCount() == 2 && spread(*j.A2) >= 90 && j.relf(*j.A2) <= 180 &&
         leavesBranchAhead(j, *j.A1);
}

// Off a road that runs on.
int TEMPLATE_TURN_LEFT_1(const Junction& j) {
  return j.allowed && leavesBranchAhead(j, *j.allowed);
}

int leftAtTee(const Junction& j) {
  return j.only && spread(*j.only) >= 136 && j.relf(*j.only) <= 180 &&
         within(shapeRel(j.E, j.N), 180, 315);
}

int TEMPLATE_TURN_LEFT_3(const Junction& j) { return leftOverInnerLinks(j, 240, 310, 220, 300); }

// Over one slanting inner link.
int TEMPLATE_TURN_LEFT_4(const Junction& j) {
  const bool applies = j.N.subRoadType == sub::innerLink && j.fanCount() == 2 && j.N.length <= 50 &&
                       j.U1 && j.A1->angle >= 280 && within(j.rel, 300, 344) && j.next &&
                       within(relOf(j.E, *j.next), 245, 330);
  return applies ? 2 : 0;
}

// Over junction links that offer no choice.
int TEMPLATE_TURN_LEFT_5(const Junction& j) {
  const bool cutsCorner = j.N.subRoadType == sub::turnLink;
  if (!j.N.isLink() || (cutsCorner && j.N.length > 120) ||
      (turnOf(j.G, j.N) <= 15 && j.logic.SimilarFirstSix(j.last.names, j.N.names))) {
    return 0;
  }
  const auto run = j.linkRun();
  if (!run.behind) return 0;
  for (int i = 1; i <= run.count; ++i) {
    if (competing(j.logic, j.G, j.logic.edges[j.n + i]) > 0) return 0;
  }
  const int rel = relOf(j.G, *run.behind);
  if (!within(rel, 180, j.competingFromG() > 0 ? 329 : 343)) return 0;
  return j.say(cutsCorner ? TURN_LEFT : leftTurn(rel, 234, 314), run.count + 1);
}

int TEMPLATE_TURN_SLIGHT_LEFT_0(const Junction& j) {
  const bool applies = !j.bfCont && within(j.rel, 300, 335) &&
                       (j.N.length > 79 || bend(j.N) <= 25) && j.U1 && j.U1->angle <= 89 &&
                       j.dev(*j.U1) <= j.turn;
  return applies ? j.say(TURN_SLIGHT_LEFT) : 0;
}

// A jog to the left, after which the direction is the old one.
int TEMPLATE_TURN_SLIGHT_LEFT_1(const Junction& j) {
  if (j.N.length > (j.N.isLink() ? 30 : 18) || !within(j.rel, 200, 315) || j.competing() > 0) {
    return 0;
  }
  int metres = j.N.length;
  for (int i = j.n + 1; const Edge* edge = j.logic.GetEdge(i); metres += edge->length, ++i) {
    const bool special = edge->isRoundaboutOrFerry();
    if ((edge->isLink() || edge->length <= 30) && metres <= 29 && !special) continue;
    const int target = special || (metres > 30 && !edge->isLink()) ? i - 1 : i;
    if (turnOf(j.E, j.logic.edges[target]) > 25) return 0;
    return j.say(metres <= 9 ? TURN_KEEP_LEFT : TURN_SLIGHT_LEFT, target - j.n + 1);
  }
  return 0;
}

bool TemplateTurnLeft(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_TURN_SLIGHT_LEFT_1, start},
                        {TEMPLATE_TURN_LEFT_4, AssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_3, AssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_0, AssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_1, AssignLeftTurn},
                        {leftAtTee, AssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_5, start},
                        {TEMPLATE_TURN_SLIGHT_LEFT_0, start}});
}

}  // namespace ruvadav
