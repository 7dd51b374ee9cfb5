#include "maneuvers/templates/Templates.h"

namespace ruvadav {

void AssignRightTurn(const Junction& j, int count) {
  const Edge& target = j.logic.edges[j.n + count - 1];
  const int heading = j.E.length <= 49 && bend(j.E) <= 44 ? j.E.startHeading : j.E.endHeading;
  const int rel = norm(target.startHeading - heading);
  // In a hairpin, the first metres tell to which side it goes. Of several edges, the rules know
  // that they turn right, and right again.
  const bool isLeft = rel > 270 || (rel > 180 && count == 1 && shapeRel(j.E, j.N) > 180);
  startTurn(j, count, isLeft ? defaultTurn(rel) : rightTurn(rel, 60, 118));
}

// At a crossing.
int TEMPLATE_TURN_RIGHT_0(const Junction& j) {
  if (j.N.length < 20 || j.fanCount() != 2 || !within(j.A1->angle, 180, 317) ||
      spread(*j.A2) < 90 || j.dev(*j.A1) > 45 || j.relf(*j.A2) <= 180) {
    return 0;
  }
  const int shape = shapeRel(j.E, j.N);
  return shape > 41 && j.dev(*j.A1) < fold(shape);
}

// Off a road that runs on.
int TEMPLATE_TURN_RIGHT_1(const Junction& j) {
  return j.only && j.U1 && within(j.U1->angle, 180, 317) && j.dev(*j.U1) <= 25 &&
         within(shapeRel(j.E, j.N), 42, 138);
}

// At the end of a road.
int TEMPLATE_TURN_RIGHT_2(const Junction& j) {
  const Fan* f = j.allowed;
  return f && spread(*f) >= 136 && j.relf(*f) > 180 && within(shapeRel(j.E, j.N), 42, 180) &&
         !(f->nameMatch == Fan::AsBefore && j.sameText());
}

// Over junction links.
int TEMPLATE_TURN_RIGHT_3(const Junction& j) {
  if (!isOneOf(j.N.subRoadType, {sub::turnLink, sub::innerLink}) || !j.U1 || j.U1->angle < 300 ||
      !j.U1->isAllowed()) {
    return 0;
  }
  const auto run = j.likeRun();
  if (!run.behind || run.metres > 190 || run.behind->isRoundaboutOrFerry()) return 0;
  const int rel = relOf(j.E, *run.behind);
  return within(rel, 17, 179) ? j.say(rightTurn(rel, 60, 135), run.count + 1) : 0;
}

// Over a short curve that cuts the corner.
int TEMPLATE_TURN_RIGHT_4(const Junction& j) {
  const Fan* f = j.only;
  if (!f || !usable(*f) || f->angle < 285 || j.E.roadClass != j.N.roadClass || j.N.isRamp() ||
      j.N.length > 80 || bend(j.N) <= (j.N.length <= 40 ? 7 : 15) || f->length > 2 * j.N.length ||
      j.dev(*f) > 75) {
    return 0;
  }
  const auto run = j.likeRun();
  if (!run.behind) return 0;
  const bool isShort = run.metres <= 50;
  const int rel = isShort ? relOf(j.E, *run.behind) : relOfEnds(j.E, run.tail);
  if (!within(rel, 17, 179)) return 0;
  return j.say(rightTurn(rel, 45, 135),
               run.count + (isShort && !run.behind->isRoundaboutOrFerry() ? 1 : 0));
}

int TEMPLATE_TURN_SLIGHT_RIGHT_0(const Junction& j) {
  const bool applies =
      !j.bfCont && within(j.rel, 25, 60) && j.U1 && j.U1->angle > 270 && j.dev(*j.U1) <= 25;
  return applies ? j.say(TURN_SLIGHT_RIGHT) : 0;
}

// A jog to the right, after which the direction is the old one.
int TEMPLATE_TURN_SLIGHT_RIGHT_1(const Junction& j) {
  if ((j.N.length > 25 && j.N.subRoadType != sub::innerLink) || !within(j.rel, 16, 160) || !j.U1 ||
      j.dev(*j.U1) > 16 || j.competing() > 0) {
    return 0;
  }
  int metres = j.N.length;
  for (int i = j.n + 1; const Edge* edge = j.logic.GetEdge(i); metres += edge->length, ++i) {
    if (edge->length <= 20 && (edge->isLink() || metres <= 20)) continue;
    if (turnOf(j.E, *edge) > (edge->length > 49 ? 25 : 27)) return 0;
    return j.say(metres <= 9 ? TURN_KEEP_RIGHT : TURN_SLIGHT_RIGHT, i - j.n + 1);
  }
  return 0;
}

int rightBesideMinorBranch(const Junction& j) {
  return j.allowed && j.allowed->angle <= 30 && j.allowed->priority <= j.N.functionClass &&
         within(j.rel, 45, 135);
}

bool TemplateTurnRight(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_TURN_RIGHT_3, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_4, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_0, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_1, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_2, AssignRightTurn},
                        {TEMPLATE_TURN_SLIGHT_RIGHT_0, start},
                        {TEMPLATE_TURN_SLIGHT_RIGHT_1, start}});
}

}  // namespace ruvadav
