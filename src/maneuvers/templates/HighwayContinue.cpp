// Staying on a highway, and changing to another.
#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

// Takes null as "no ramp", so callers can pass a fan that may be missing.
bool isRampAhead(const Fan* fan) { return fan && fan->isRamp() && spread(*fan) <= 45; }

int splitHighway(const Junction& j, const Fan& branch) {
  return j.say(j.logic.SimilarFirstSix(j.E.names, j.N.names)
                   ? keep(branch)
                   : awayFrom(branch, TURN_HIGHWAY_LEFT, TURN_HIGHWAY_RIGHT));
}

// Where this holds, j.allowed is set, and the transition rules use it without another check.
bool highwayForks(const Junction& j) {
  return j.E.isHighway() && j.allowed && spread(*j.allowed) <= 44 && j.turn <= 45;
}

TurnType ontoRamp(const Fan& fan) {
  return awayFrom(fan, TURN_HIGHWAY_RAMP_LEFT, TURN_HIGHWAY_RAMP_RIGHT);
}

}  // namespace

// Also ensures j.only for the rules that read it afterwards.
bool passesExit(const Junction& j) {
  return j.bothHighways() && j.only && !j.only->isHighway() && j.turn <= 45 && j.sameText();
}

int statusByLanes(const Junction& j) {
  const Fan& f = *j.only;
  // Lanes are compared only for a branch of nearly the same rank, and where all three counts are
  // known. Function class 5 against 3 goes on at once; 5 against 4 is left to the lanes.
  if (j.E.functionClass - f.priority > 1 || f.reach > 180 || j.E.laneCount == 0 ||
      j.N.laneCount == 0 || f.branchLanes == 0) {
    return goesOn;
  }
  if (j.E.laneCount == 1 || f.branchLanes > j.N.laneCount) return breaks;
  if (!(f.signMatch & Fan::NumberedSign)) return goesOn;
  // With this sign match alone and no bfCont, a one-lane branch breaks off a road of three lanes,
  // but from one of four it falls through to the last comparison.
  if (f.signMatch == Fan::NumberedSign && (f.branchLanes != 1 || j.E.laneCount <= 3 || j.bfCont)) {
    return breaks;
  }
  // A branch with more lanes than j.N has returned above, so what breaks here is an equal number.
  return f.branchLanes < j.N.laneCount ? goesOn : breaks;
}

// Into a carpool lane, which is only told when it leads elsewhere.
int TEMPLATE_HIGHWAY_HOV_ENTER_0(const Junction& j) {
  if (!j.N.hov || j.E.hov || !j.N.isHighwayOrRamp() || !j.only || j.only->angle > 45 ||
      !j.only->isHighway() || j.only->nameMatch != Fan::AsBefore || j.turn > 45 || !j.similar()) {
    return 0;
  }
  const Edge* joined =
      j.logic.GetEdge(j.logic.Skip(j.n + 1, [](const Edge& edge) { return edge.fans.empty(); }));
  // If no edge with a fan follows, joined is null and the lane is announced, just as when the
  // names differ.
  return joined && j.logic.Similar(j.E.names, joined->names) ? goesOn
                                                             : j.say(TURN_KEEP_LEFT, breaks);
}

// Ramps leave on both sides.
int TEMPLATE_HIGHWAY_BREAK_0(const Junction& j) {
  const bool applies =
      j.bothHighways() && isCrossing(j.N) && isRampAhead(j.A1) && isRampAhead(j.A2) && j.turn <= 45;
  return applies ? breaks : 0;
}

// They do so one shortly after the other.
int TEMPLATE_HIGHWAY_BREAK_1(const Junction& j) {
  if (!j.bothHighways() || !isRampAhead(j.only) || j.N.length > 100) return 0;
  const auto run = j.likeRun();
  const Fan* second = run.behind ? onlyFan(*run.behind) : nullptr;
  // The test of second must come first: it fails when run.behind is null, which keeps the later
  // conditions from reading through it.
  const bool applies = isRampAhead(second) && oppositeSides(*j.only, *second) &&
                       run.metres <= 100 && run.behind->isHighway() &&
                       turnOf(j.N, *run.behind) <= 16 &&
                       j.logic.SimilarFirstSix(j.E.names, j.N.names);
  // The count takes in the run as well, so that one maneuver covers both exits.
  return applies ? j.say(TURN_KEEP_MIDDLE, run.count + 1) : 0;
}

// The highway itself splits.
int TEMPLATE_HIGHWAY_BREAK_2(const Junction& j) {
  const bool applies =
      j.bothHighways() && j.allowed && j.allowed->isHighway() && spread(*j.allowed) <= 45;
  return applies ? splitHighway(j, *j.allowed) : 0;
}

// The map says that it does.
int TEMPLATE_HIGHWAY_BREAK_NT_0(const Junction& j) {
  // Unlike the rule before, this looks at j.only and asks neither whether it may be taken nor how
  // far off it lies.
  return j.logic.context.dataVariant == 1 && j.bothHighways() && j.only && j.bfCont
             ? splitHighway(j, *j.only)
             : 0;
}

int TEMPLATE_HIGHWAY_CONTINUE_0(const Junction& j) {
  return j.last.isHighway() && j.N.isHighway() && j.N.fans.empty() && j.turn <= 45 && j.sameText();
}

// Past an exit on the usual side.
int TEMPLATE_HIGHWAY_CONTINUE_1(const Junction& j) {
  // The usual side follows the traffic: an angle of 30 counts where it keeps right, one of 330
  // where it keeps left.
  const bool applies =
      passesExit(j) && (j.N.leftHandTraffic ? j.only->angle > 314 : j.only->angle <= 45);
  return applies ? statusByLanes(j) : 0;
}

// Past an exit on the left.
int TEMPLATE_HIGHWAY_CONTINUE_2(const Junction& j) {
  if (!passesExit(j) || !j.allowed || j.allowed->angle <= 314) return 0;
  const Fan& f = *j.allowed;
  // A one-lane branch is lesser beside four lanes; beside three it takes a rank gap above 2, or a
  // ramp that deviates by more than 35. bfCont overrules all of these.
  const bool lesser = (j.N.laneCount > 3 && f.branchLanes == 1) ||
                      j.E.functionClass - f.priority > 2 || (f.isRamp() && j.dev(f) > 35);
  return lesser && !j.bfCont ? goesOn : breaks;
}

int TEMPLATE_HIGHWAY_CONTINUE_4(const Junction& j) {
  // Does without sameText: matching names are enough when no highway branches off.
  return j.last.isHighway() && j.N.isHighway() && j.turn <= 45 && highwayBranches(j.N) == 0 &&
         j.logic.NamesMatch(j.E.names, j.N.names);
}

bool TemplateHighwayContinue(const Junction& first) {
  // Repeats on the logic rather than on `first`, since a Junction is stale once segments have
  // grown. The check for a highway or ramp is made once; in later rounds the rules' own conditions
  // have to stop the loop.
  return first.N.isHighwayOrRamp() && repeat(first.logic, [](const Junction& j) {
           return applyFirst(j, {{TEMPLATE_HIGHWAY_HOV_ENTER_0, CheckStatus},
                                 {TEMPLATE_HIGHWAY_BREAK_0, statusAs<TURN_KEEP_MIDDLE>},
                                 {TEMPLATE_HIGHWAY_BREAK_1, start},
                                 {TEMPLATE_HIGHWAY_BREAK_2, start},
                                 {TEMPLATE_HIGHWAY_BREAK_NT_0, start},
                                 {TEMPLATE_HIGHWAY_CONTINUE_0},
                                 {TEMPLATE_HIGHWAY_CONTINUE_1, statusAs<TURN_KEEP_LEFT>},
                                 {TEMPLATE_HIGHWAY_CONTINUE_2, statusAs<TURN_KEEP_RIGHT>},
                                 {TEMPLATE_HIGHWAY_CONTINUE_4}});
         });
}

// Directly onto a highway of another number.
int TEMPLATE_HIGHWAY_TRANSITION_0(const Junction& j) {
  if (!highwayForks(j) || !j.N.isHighway()) return 0;
  for (const RUVADAV_NAME& a : j.E.names) {
    for (const RUVADAV_NAME& b : j.N.names) {
      // One similar pair of numbers means that the highway goes on, even if others differ. Where
      // either side has no number at all, nothing is found and the change is announced.
      if (a.nameClass == RUVADAV_NAME::NumberClass && b.nameClass == RUVADAV_NAME::NumberClass &&
          j.logic.nameLogic.SimilarName(a, b, false)) {
        return 0;
      }
    }
  }
  return j.say(awayFrom(*j.allowed, TURN_HIGHWAY_LEFT, TURN_HIGHWAY_RIGHT));
}

// Over one ramp.
int TEMPLATE_HIGHWAY_TRANSITION_1(const Junction& j) {
  if (!highwayForks(j) || !j.N.isRamp()) return 0;
  const auto run = j.likeRun();
  const Fan* joining = run.behind && run.behind->isHighway() ? onlyFan(*run.behind) : nullptr;
  // The highway behind the ramps must have a single fan that may not be taken, as where another
  // carriageway joins. The count covers the ramps in one maneuver.
  return joining && !joining->isAllowed() ? j.say(ontoRamp(*j.allowed), run.count + 1) : 0;
}

// Over several.
int TEMPLATE_HIGHWAY_TRANSITION_2(const Junction& j) {
  const bool applies = highwayForks(j) && !j.N.isHighway() && j.logic.LeadsToHighway(j.n + 1);
  return applies ? j.say(ontoRamp(*j.allowed)) : 0;
}

bool TemplateHighwayTransition(const Junction& j) {
  // The rule for one ramp has to precede the one for several, whose looser conditions could also
  // match its junctions but would not pass on the length of the run.
  return applyFirst(j, {{TEMPLATE_HIGHWAY_TRANSITION_0, start},
                        {TEMPLATE_HIGHWAY_TRANSITION_1, start},
                        {TEMPLATE_HIGHWAY_TRANSITION_2, start}});
}

}  // namespace ruvadav
