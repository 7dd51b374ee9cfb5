// Off a highway, along its ramps and back onto the streets.
#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

TurnType plainTurn(int rel) { return rel > 180 ? TURN_LEFT : TURN_RIGHT; }
TurnType exitBeside(const Fan& fan) { return awayFrom(fan, TURN_EXIT_LEFT, TURN_EXIT_RIGHT); }

bool RampCommonCondition(const Junction& j) {
  return j.bothRamps() && j.allowed && spread(*j.allowed) <= 55 && j.turn <= 90;
}

bool rampEndsInInnerLink(const Junction& j) {
  return j.E.isRamp() && j.N.subRoadType == sub::innerLink && j.next &&
         !j.next->isRoundaboutOrFerry();
}

int rampGoesOn(const Junction& j) { return j.bothRamps() && j.N.fans.empty(); }

void mergeThenStart(const Junction& j, int count) {
  merge(j, count);
  AddNewSegment(j.logic, 1);
}

}  // namespace

bool leavesHighway(const Junction& j) {
  return j.E.isHighway() && !j.N.isHighway() && j.allowed && spread(*j.allowed) <= 59 &&
         j.turn <= 60 && !j.logic.LeadsToHighway(j.n + 1);
}

// Without a ramp.
int TEMPLATE_HIGHWAY2LOCAL_0(const Junction& j) {
  if (!j.E.isHighway() || j.N.isHighwayOrRamp() || !j.U1) return 0;
  if (spread(*j.U1) > 45) return j.say(turnByFans(j.E, j.N));
  return j.say(j.turn > 64 ? plainTurn(j.rel) : exitBeside(*j.U1));
}

int TEMPLATE_HIGHWAY2RAMP_0(const Junction& j) {
  if (!leavesHighway(j)) return 0;
  return j.say(j.allowed->isRamp() ? keep(*j.allowed) : exitBeside(*j.allowed));
}

// The outermost of several ways.
int TEMPLATE_HIGHWAY2RAMP_1(const Junction& j) {
  const bool applies = j.E.isHighway() && !j.N.isHighway() && j.fanCount() >= 2 && j.U1 &&
                       j.U1->isAllowed() && spread(*j.U1) <= 44 && j.turn <= 45 &&
                       !oppositeSides(*j.U1, *nearestFan(j.N, j.U1)) &&
                       !j.logic.LeadsToHighway(j.n + 1);
  return applies ? j.say(exitBeside(*j.U1)) : 0;
}

// A ramp that turns off sharply.
int TEMPLATE_HIGHWAY2RAMP_2(const Junction& j) {
  const int rel = j.N.length <= 99 ? relOfEnds(j.E, j.N) : j.rel;
  const bool applies = j.E.isHighway() && j.N.isRamp() && j.allowed &&
                       j.allowed->isHighwayOrRamp() && j.dev(*j.allowed) <= 45 && fold(rel) > 55;
  return applies ? j.say(defaultTurn(rel)) : 0;
}

// A turn at the ramp's end.
int TEMPLATE_RAMP2LOCAL_0(const Junction& j) {
  return j.E.isRamp() && j.N.isStreet() && j.turn > 60 ? j.say(plainTurn(j.rel)) : 0;
}

// The ramp runs into the street.
int TEMPLATE_RAMP2LOCAL_1(const Junction& j) {
  return j.E.isRamp() && !j.N.isHighwayOrRamp() && !j.N.isRoundaboutOrFerry() && j.only &&
         spread(*j.only) >= 90 && j.turn <= 60 &&
         (!j.logic.fullModeC || j.logic.SimilarFirstSix(j.E.names, j.N.names));
}

// Across the near carriageway, then a turn.
int TEMPLATE_RAMP2LOCAL_2(const Junction& j) {
  const bool applies =
      rampEndsInInnerLink(j) && fold(relOfEnds(j.E, j.N)) <= 45 && turnOf(j.E, *j.next) > 44;
  return applies ? j.say(plainTurn(relOf(j.E, *j.next))) : 0;
}

// Over a link that cuts the corner.
int TEMPLATE_RAMP2LOCAL_3(const Junction& j) {
  if (!j.E.isRamp() || j.N.subRoadType != sub::turnLink || j.turn > 45) return 0;
  const auto run = j.likeRun();
  const bool applies = run.behind && !run.behind->isRoundaboutOrFerry() &&
                       turnOf(j.N, *run.behind) <= 45 && turnOf(j.E, *run.behind) > 44;
  return applies ? j.say(plainTurn(relOf(j.E, *run.behind)), run.count + 1) : 0;
}

// Past such a link and straight over the crossing.
int TEMPLATE_RAMP2LOCAL_4(const Junction& j) {
  const bool applies = j.E.isRamp() && j.only && j.only->subRoadType == sub::turnLink &&
                       bend(j.N) <= 16 && j.turn <= 16 && j.next && isCrossing(*j.next) &&
                       turnOf(j.N, *j.next) <= 16 && !sameText(j.E, *j.next);
  return applies ? j.say(TURN_CONTINUE) : 0;
}

// Left over a slanting inner link.
int TEMPLATE_RAMP2LOCAL_5(const Junction& j) {
  const bool applies = rampEndsInInnerLink(j) && !within(relOfEnds(j.E, j.N), 17, 269) &&
                       within(relOf(j.E, *j.next), 240, 330);
  return applies ? j.say(TURN_LEFT) : 0;
}

int TEMPLATE_RAMP2RAMP_0(const Junction& j) {
  return RampCommonCondition(j) ? j.say(keep(*j.allowed), breaks) : 0;
}

// The ramp forks just before the street, so that the choice is the turn into it.
int TEMPLATE_RAMP2RAMP_TA_01(const Junction& j) {
  if (j.logic.context.dataVariant != 0 || !RampCommonCondition(j) || bend(j.N) > 90) return 0;
  const auto run = j.likeRun();
  if (!run.behind || run.metres > 120 || run.behind->isHighway() || run.behind->isRoundabout()) {
    return 0;
  }
  const Edge* street = j.logic.GetEdge(j.logic.SkipLinks(j.n + run.count));
  const Fan* joining = street ? onlyFan(*street) : nullptr;
  if (!joining || joining->isAllowed() || turnOf(j.E, *street) <= 44) return 0;
  const int rel = relOf(j.E, *street);
  if (j.allowed->isOnLeft())
    return j.say(rel <= 59 ? TURN_SLIGHT_RIGHT : TURN_RIGHT, run.count + 1);
  return rel > 180 ? j.say(TURN_LEFT, run.count + 1) : 0;
}

bool TemplateHighwayExit(const Junction& first) {
  if (!first.E.isHighwayOrRamp()) return false;
  if (applyFirst(first, {{TEMPLATE_HIGHWAY2LOCAL_0, start}})) return true;
  applyFirst(first, {{TEMPLATE_HIGHWAY2RAMP_0, start},
                     {TEMPLATE_HIGHWAY2RAMP_1, start},
                     {TEMPLATE_HIGHWAY2RAMP_2, start}});
  return repeat(first.logic, [](const Junction& j) {
    return !j.classBoundary() &&
           !applyFirst(j, {{TEMPLATE_RAMP2LOCAL_0, start},
                           {TEMPLATE_RAMP2LOCAL_1, merge},
                           {TEMPLATE_RAMP2LOCAL_2, mergeThenStart},
                           {TEMPLATE_RAMP2LOCAL_3, start},
                           {TEMPLATE_RAMP2LOCAL_4, mergeThenStart},
                           {TEMPLATE_RAMP2LOCAL_5, start}}) &&
           applyFirst(j, {{TEMPLATE_RAMP2RAMP_TA_01, start},
                          {TEMPLATE_RAMP2RAMP_0, startOne},
                          {rampGoesOn, merge}});
  });
}

bool TemplateRampTransition(const Junction& first) {
  return repeat(first.logic, [](const Junction& j) {
    return !applyFirst(j, {{TEMPLATE_RAMP2RAMP_TA_01, start}}) &&
           applyFirst(j, {{TEMPLATE_RAMP2RAMP_0, startOne}, {rampGoesOn, merge}});
  });
}

}  // namespace ruvadav
