// South America.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

int bothWaysStraight(const Junction& j) {
  const bool applies = j.allowed && j.turn <= 25 && j.dev(*j.allowed) <= 25;
  return applies ? j.say(keep(*j.allowed)) : 0;
}

// A fork with a side street on the other side, at least so far off.
int forkBesideStreet(const Junction& j, int leastSpread) {
  const bool applies = j.turn <= 25 && isCrossing(j.N) && j.U2 && spread(*j.U1) <= 25 &&
                       spread(*j.U2) >= leastSpread;
  return applies ? j.say(keep(*j.U1), breaks) : 0;
}

// A loop to the left that is entered and left at this rel or a gentler one.
int loopsBack(const Junction& j, int leastRel, int leastTurn) {
  if (j.rel < leastRel || j.N.length > 120) return 0;
  const auto run = j.likeRun();
  if (!run.behind || run.metres > 120 || relOf(run.tail, *run.behind) < leastRel ||
      turnOf(j.E, *run.behind) < leastTurn) {
    return 0;
  }
  const bool sameRoad = j.logic.AreSidesOfOneRoad(j.E.names, run.behind->names);
  return j.say(sameRoad ? TURN_U_TURN : TURN_SHARP_LEFT, run.count + 1);
}

}  // namespace

// The street jogs across another.
int TEMPLATE_CONTINUE_SA_0(const Junction& j) {
  return isCrossRoad(j) && j.turn > 15 && fold(relOfEnds(j.E, j.N)) <= 16 && j.sameText();
}

// A curve runs into a straight road.
int TEMPLATE_CONTINUE_SA_1(const Junction& j) {
  return j.only && !j.bfCont && within(j.only->angle, 90, 180) && j.dev(*j.only) >= 90 &&
         j.turn <= 75 && curviness(j.E) > 44 && curviness(j.N) <= 30;
}

// Past a nameless lesser way that curves off to the left.
int TEMPLATE_CONTINUE_SA_2(const Junction& j) {
  const Fan* f = j.only;
  return f && f->angle >= 300 && !j.bfCont && j.turn <= 15 && f->nameMatch == Fan::Nameless &&
         f->priority < j.N.functionClass && f->reach > 9 && j.sameText() && curviness(j.E) <= 30 &&
         curviness(j.N) <= 30;
}

// Past a local road on the left.
int TEMPLATE_CONTINUE_SA_3(const Junction& j) {
  const Fan* f = j.only;
  return f && f->angle >= 300 && !j.bfCont && j.turn <= 45 && isOneOf(f->roadType, {4, 6, 7}) &&
         f->priority < j.N.functionClass;
}

// A ramp's sharp corner without a choice.
int TEMPLATE_CONTINUE_SA_4(const Junction& j) {
  return j.only && !j.only->isAllowed() && (j.E.isRamp() || j.N.isRamp()) &&
         within(j.turn, 110, 165) && (j.logic.IsPoor(j.N.names) || !j.sameText());
}

// Out of junction links, by the straighter way.
int TEMPLATE_CONTINUE_SA_5(const Junction& j) {
  return j.last.isLink() && j.allowed && j.turn <= 60 && j.dev(*j.allowed) >= j.turn &&
         spread(*j.allowed) > 9;
}

// The same street through a large crossing.
int TEMPLATE_CONTINUE_SA_6(const Junction& j) {
  const int turn = turnOf(j.G, j.N);
  return j.fanCount() == 3 && !j.N.isLink() && turn <= 35 && j.U1 && j.U1->angle > 44 &&
         turn < 2 * fold(relTurn(j.G, j.N, *j.U1)) && j.logic.Similar(j.last.names, j.N.names);
}

bool TemplateContinueSA(const Junction& j) {
  return TemplateContinueTA(j) || (!j.classBoundary() && applyFirst(j, {{TEMPLATE_CONTINUE_SA_0},
                                                                        {TEMPLATE_CONTINUE_SA_1},
                                                                        {TEMPLATE_CONTINUE_SA_2},
                                                                        {TEMPLATE_CONTINUE_SA_3},
                                                                        {TEMPLATE_CONTINUE_SA_4},
                                                                        {TEMPLATE_CONTINUE_SA_5},
                                                                        {TEMPLATE_CONTINUE_SA_6}}));
}

// Over a short road that cuts the corner.
int TEMPLATE_TURN_RIGHT_SA_1(const Junction& j) {
  if (j.rel > 75 || !j.allowed || j.allowed->angle < 180 || j.N.length > 45) return 0;
  const auto run = j.likeRun();
  const bool applies = run.behind && run.metres <= 45 && !run.behind->isRoundabout() &&
                       relOf(j.N, *run.behind) <= 60 && within(relOf(j.E, *run.behind), 45, 145);
  return applies ? run.count + 1 : 0;
}

// The turn has begun on the short edge before.
int TEMPLATE_TURN_RIGHT_SA_2(const Junction& j) {
  const Fan* joined = onlyFan(j.E);
  return joined && !joined->isAllowed() && j.E.length <= 50 && j.U1 &&
         within(norm(j.E.endHeading - j.E.startHeading), 10, 90) &&
         norm(j.N.startHeading - j.E.startHeading) <= 180;
}

// Right and right again.
int TEMPLATE_TURN_RIGHT_SA_3(const Junction& j) {
  const bool applies = j.next && j.allowed && j.N.length <= 50 && bend(j.N) <= 10 &&
                       within(j.rel, 45, 135) && j.dev(*j.allowed) <= 16 &&
                       !j.next->isRoundabout() && onlyFan(*j.next) &&
                       within(relOf(j.N, *j.next), 45, 135);
  return applies ? 2 : 0;
}

bool TemplateTurnRightSA(const Junction& j) {
  return applyFirst(j, {{rightBesideMinorBranch, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_SA_1, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_SA_2, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_SA_3, AssignRightTurn}}) ||
         TemplateTurnRight(j);
}

// Over an inner link that the map calls a fork.
int TEMPLATE_TURN_LEFT_SA_0(const Junction& j) {
  if (j.N.subRoadType != sub::innerLink || !j.bfCont || !j.U1 || !within(j.U1->angle, 45, 90) ||
      !j.U1->isAllowed() || !within(j.rel, 270, 330) || !j.next) {
    return 0;
  }
  const auto run = j.runTo(j.n + j.logic.LikeRun(j.n + 1));
  const bool applies = run.metres <= 30 && !run.behind->isRoundaboutOrFerry() &&
                       within(relOf(j.E, *run.behind), 270, 330);
  return applies ? j.say(TURN_LEFT, run.count + 1) : 0;
}

bool TemplateTurnLeftSA(const Junction& j) {
  return TemplateTurnLeftTA(j) || applyFirst(j, {{TEMPLATE_TURN_LEFT_SA_0, start}});
}

int TEMPLATE_FORK_SA_1(const Junction& j) {
  return j.U2 && j.U2->isLink() ? forkBesideStreet(j, 45) : 0;
}

int TEMPLATE_FORK_SA_2(const Junction& j) { return forkBesideStreet(j, 80); }

bool TemplateForkSA(const Junction& j) {
  return TemplateFork(j) || applyFirst(j, {{bothWaysStraight, startOne},
                                           {TEMPLATE_FORK_SA_1, startOne},
                                           {TEMPLATE_FORK_SA_2, startOne}});
}

int TEMPLATE_U_TURN_SA_0(const Junction& j) { return bend(j.N) > 89 ? loopsBack(j, 270, 161) : 0; }

int TEMPLATE_U_TURN_SA_1(const Junction& j) { return loopsBack(j, 300, 151); }

bool TemplateUTurnSA(const Junction& j) {
  return TemplateUTurn(j) || applyFirst(j, {{TEMPLATE_U_TURN_SA_0, startAfterUTurn},
                                            {TEMPLATE_U_TURN_SA_1, startAfterUTurn}});
}

// At a large crossing, a turn that is a little sharp is a plain one.
int TEMPLATE_COMPLEX_SA_0(const Junction& j) {
  const bool applies = j.fanCount() > 2 && within(j.turn, 90, 130) && j.U2 && spread(*j.U1) > 59;
  return applies ? j.say(j.rel > 180 ? TURN_LEFT : TURN_RIGHT) : 0;
}

bool TemplateComplexSA(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_COMPLEX_SA_0, start}});
}

}  // namespace ruvadav
