// China: highways, ramps, roundabouts and ferries.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

constexpr Action* CHNMergeRamp2Highway = MergeRamp2Highway;

// By the branches that compete; 0 when none does.
int keepSide(const Junction& j, const Edge& from) {
  // Rivals at 180 degrees or more count as left, the others as right: angles of 200, 300 and 40
  // give two on the left and one on the right. Without a rival the result is 0, so the calling
  // template does not match and nothing is said.
  const auto rivals = branches(j.logic, from, j.N);
  const auto onLeft = std::ranges::count_if(rivals, [](const Fan* f) { return f->angle >= 180; });
  const auto onRight = std::ssize(rivals) - onLeft;
  return rivals.empty() ? 0 : j.say(keepAmong(static_cast<int>(onLeft), static_cast<int>(onRight)));
}

int rampBecomesHighway(const Junction& j) {
  // The branch list holds closed roads too, so even a closed branch at the start of the highway
  // rules this out.
  return j.E.isRamp() && j.N.isHighway() && j.N.fans.empty() && j.turn <= 45;
}

bool highwayChangesName(const Junction& j) {
  return j.N.isHighway() && j.last.isHighway() && highwayBranches(j.N) == 0 &&
         !j.logic.NamesMatch(j.last.names, j.N.names) && fold(smoothTurn(j.G, j.N)) < 60;
}

bool endRamp(const Junction& j) {
  const bool alt = j.logic.altModeA;
  // The first list is asked in both modes, but its first rule merges under altModeA and starts a
  // segment otherwise. The second list is reached only under altModeA and only when nothing in the
  // first applied. A true result ends the loop in TemplateCHNHighwayExit.
  return applyFirst(j, {{TEMPLATE_RAMP2LOCAL_CHN_0, alt ? merge : start},
                        {TEMPLATE_RAMP2LOCAL_CHN_1, start},
                        {TEMPLATE_RAMP2LOCAL_0, start}}) ||
         (alt && applyFirst(j, {{TEMPLATE_RAMP2LOCAL_1, merge},
                                {TEMPLATE_RAMP2LOCAL_2, merge},
                                {TEMPLATE_RAMP2LOCAL_3, start},
                                {TEMPLATE_RAMP2LOCAL_4, merge}}));
}

int rampWithoutChoice(const Junction& j) {
  // A ramp with no branches at all passes as well, since none_of holds for an empty list.
  return j.bothRamps() && j.turn <= 160 && std::ranges::none_of(j.N.fans, &Fan::isAllowed);
}

}  // namespace

int TEMPLATE_LOCAL2RAMP_CHN_0(const Junction& j) {
  // The code below reads j.allowed without a test of its own, so rampLeavesStreet must hold only
  // where there is such a branch.
  if (!rampLeavesStreet(j)) return 0;
  // The shift drops the two lowest bits: marks 4 to 7 match, 3 and 8 do not. This comes before the
  // angle is measured, so marked ramps get their type from the branch alone.
  if (j.N.edgeMarks >> 2 == 1) return j.say(bear(*j.allowed));
  const int rel = smoothTurn(j.E, j.N);
  return j.say(fold(rel) <= 44 ? keep(*j.allowed) : rel > 180 ? TURN_LEFT : TURN_RIGHT);
}

// Among branches that compete.
int TEMPLATE_LOCAL2RAMP_CHN_1(const Junction& j) {
  return j.G.isLocal() && j.N.isRamp() && fold(smoothTurn(j.G, j.N)) <= 45 ? keepSide(j, j.G) : 0;
}

// To the right of a road that runs on, beside one that is closed.
int TEMPLATE_LOCAL2RAMP_CHN_2(const Junction& j) {
  if (!j.last.isStreet() || !j.N.isRamp() || j.fanCount() != 2 ||
      j.N.fans[0].linkKind == j.N.fans[1].linkKind || smoothTurn(j.E, j.N) > 45) {
    return 0;
  }
  // Exactly two branches are left at this point, so if the first may not be taken the second is
  // the one to measure against.
  const Fan& f = j.N.fans[j.N.fans[0].isAllowed() ? 0 : 1];
  if (f.angle < 180) return 0;
  // A branch that keeps the old name has the wider limit. At 15 degrees it yields keep right,
  // while a branch with another name yields a bare 1: the step still applies, but no turn type is
  // said here.
  return j.relf(f) < (f.nameMatch == Fan::AsBefore ? 20 : 10) ? j.say(TURN_KEEP_RIGHT) : 1;
}

// The street itself becomes the ramp.
int TEMPLATE_LOCAL2RAMP_CHN_3(const Junction& j) {
  // This covers the gentle ramps that TEMPLATE_LOCAL2RAMP_CHN_1 leaves alone, because keepSide
  // gives 0 when nothing competes.
  const bool applies = j.N.isRamp() && j.last.isLocal() && fold(smoothTurn(j.G, j.N)) <= 45 &&
                       j.competingFromG() == 0;
  return applies ? j.say(TURN_CONTINUE) : 0;
}

int TEMPLATE_LOCAL2RAMP_CHN_4(const Junction& j) {
  if (!rampLeavesStreet(j) || spread(*j.allowed) > 45) return 0;
  const int rel = smoothTurn(j.E, j.N);
  return j.say(fold(rel) <= 44 ? keep(*j.allowed)
               : rel > 180     ? TURN_SLIGHT_LEFT
                               : TURN_SLIGHT_RIGHT);
}

// The ramps up to the highway, without it.
int TEMPLATE_RAMP2RAMP_CHN_0(const Junction& j) {
  if (!j.E.isRamp()) return 0;
  const auto run = j.runTo(j.n + plainRamps(j, 45));
  // The edge behind the ramps is missing when the route ends on them, so it is tested before it is
  // read. A usable branch at the highway, or a turn of more than 45 degrees into it, gives up the
  // whole run, not just its last ramp.
  const bool applies = run.behind && run.behind->isHighway() && !nearestUsable(*run.behind) &&
                       turnOf(run.tail, *run.behind) <= 45;
  return applies ? run.count : 0;
}

// The side follows from where the highway comes, or else from the turn into it.
int TEMPLATE_RAMP2HIGHWAY_CHN_1(const Junction& j) {
  if (!j.last.isRamp() || !j.N.isHighway()) return 0;
  for (const Fan& fan : j.N.fans) {
    // A branch named like the road ahead that points at least 135 degrees away is taken as the
    // highway arriving from behind. The first such branch decides and the rest are not looked at.
    if (fan.nameMatch != Fan::AsAfter || j.dev(fan) < 135) continue;
    if (j.relf(fan) == 180) return 1;
    // The side is opposite to the one the highway comes from: a branch at 150 gives left, one at
    // 210 gives right. Exactly 180 favours neither, so the line above returns 1 without a turn
    // type.
    return j.say(j.relf(fan) < 180 ? TURN_ENTER_HIGHWAY_LEFT : TURN_ENTER_HIGHWAY_RIGHT);
  }
  return j.say(j.rel > 179 ? TURN_ENTER_HIGHWAY_LEFT : TURN_ENTER_HIGHWAY_RIGHT);
}

bool TemplateCHNHighwayEnter(const Junction& j) {
  if (!j.E.isRamp() && !j.N.isRamp() && !j.last.isRamp()) return false;
  // Each step sees what the one before has left.
  const auto applyAll = [&logic = j.logic](std::initializer_list<Step> steps) {
    bool changed = false;
    // The compound assignment calls applyNext even when changed is already true. One call can
    // therefore handle the street into the ramp and then the ramp into the highway.
    for (const Step& step : steps) changed |= applyNext(logic, step);
    return changed;
  };
  if (j.logic.altModeA) {
    return applyAll(
        {{TEMPLATE_LOCAL2RAMP_CHN_4, start}, {TEMPLATE_RAMP2HIGHWAY_0, CHNMergeRamp2Highway}});
  }
  return applyAll({{TEMPLATE_LOCAL2RAMP_CHN_0, start},
                   {TEMPLATE_LOCAL2RAMP_CHN_1, start},
                   {TEMPLATE_LOCAL2RAMP_CHN_2, start},
                   {TEMPLATE_LOCAL2RAMP_CHN_3, start},
                   {TEMPLATE_RAMP2RAMP_CHN_0, MergeRamp2Highway},
                   {rampBecomesHighway, MergeRamp2Highway},
                   {TEMPLATE_RAMP2HIGHWAY_CHN_1, start}});
}

// Past an exit on the right.
int TEMPLATE_HIGHWAY_CONTINUE_CHN_1(const Junction& j) {
  // The angle limit admits only branches ahead and to the right: 30 passes, while 350, slightly to
  // the left, does not.
  if (!j.bothHighways() || !j.allowed || j.allowed->angle > 45) return 0;
  // A marked bifurcation is answered before passesExit and the lanes are asked, so they cannot
  // overrule it.
  if (j.E.bifurcationToNext && j.allowed->bifurcation) return breaks;
  return passesExit(j) ? statusByLanes(j) : 0;
}

bool TemplateCHNHighwayContinue(const Junction& first) {
  // Only the first junction is checked for a highway or ramp here. On later rounds the templates
  // must reject what does not suit them.
  return first.N.isHighwayOrRamp() && repeat(first.logic, [](const Junction& j) {
           return applyFirst(j, {{TEMPLATE_HIGHWAY_HOV_ENTER_0, CheckStatus},
                                 {TEMPLATE_HIGHWAY_BREAK_0, statusAs<TURN_STAY_ON_HIGHWAY>},
                                 {TEMPLATE_HIGHWAY_CONTINUE_4},
                                 {TEMPLATE_HIGHWAY_CONTINUE_CHN_1, statusAs<TURN_KEEP_LEFT>},
                                 {TEMPLATE_HIGHWAY_CONTINUE_2, statusAs<TURN_KEEP_RIGHT>}});
         });
}

// The ramp stays a segment of its own.
int TEMPLATE_HIGHWAY_TRANSITION_CHN_1(const Junction& j) {
  // One edge fewer than the shared rule counts: 3 becomes 2, and 1 becomes 0, which means no
  // match. The clamp keeps a 0 from the shared rule from turning into -1.
  return std::max(TEMPLATE_HIGHWAY_TRANSITION_1(j) - 1, 0);
}

int TEMPLATE_HIGHWAY_TRANSITION_CHN_3(const Junction& j) {
  return !j.logic.altModeA && highwayChangesName(j) ? j.say(TURN_STAY_ON_HIGHWAY) : 0;
}

// For a few metres only.
int TEMPLATE_HIGHWAY_TRANSITION_CHN_4(const Junction& j) {
  // The half is an integer division: a 20 metre edge is not short enough after 41 metres, as 41 /
  // 2 is 20, but it is after 42. cmp_less keeps the comparison right if the two lengths differ in
  // signedness.
  return j.N.length <= 29 && std::cmp_less(j.N.length, j.last.length / 2) && highwayChangesName(j);
}

bool TemplateCHNHighwayTransition(const Junction& j) {
  // TEMPLATE_HIGHWAY_TRANSITION_CHN_4 has to stand before TEMPLATE_HIGHWAY_TRANSITION_CHN_3. Both
  // need a change of name, and the latter would otherwise start a segment for the very short edges
  // too.
  return applyFirst(j, {{TEMPLATE_HIGHWAY_TRANSITION_CHN_0, start},
                        {TEMPLATE_HIGHWAY_TRANSITION_CHN_1, start},
                        {TEMPLATE_HIGHWAY_TRANSITION_CHN_2, start},
                        {TEMPLATE_HIGHWAY_TRANSITION_CHN_4, merge},
                        {TEMPLATE_HIGHWAY_TRANSITION_CHN_3, start}});
}

int TEMPLATE_HIGHWAY2RAMP_CHN_0(const Junction& j) {
  return j.only && j.only->isHighwayOrRamp() ? TEMPLATE_HIGHWAY2RAMP_0(j) : 0;
}

// The ramp runs into the street.
int TEMPLATE_RAMP2LOCAL_CHN_0(const Junction& j) {
  return j.E.isRamp() && j.N.isStreet() && j.competing() == 0 && fold(smoothTurn(j.E, j.N)) <= 45;
}

// It ends in a fork.
int TEMPLATE_RAMP2LOCAL_CHN_1(const Junction& j) {
  return j.E.isRamp() && j.N.isStreet() && j.turn <= 45 ? keepSide(j, j.E) : 0;
}

// It forks, whatever closed roads there are.
int CHNRampCommonCondition(const Junction& j) {
  if (!j.bothRamps() || j.turn > 90 || std::ranges::count_if(j.N.fans, &Fan::isAllowed) != 1) {
    return 0;
  }
  // The search cannot come back empty, since exactly one allowed branch was counted above.
  const Fan& f = *std::ranges::find_if(j.N.fans, &Fan::isAllowed);
  return spread(f) <= 45 ? j.say(keep(f)) : 0;
}

int TEMPLATE_CHNEXIT_RAMP2RAMP_1(const Junction& j) { return j.E.isRamp() ? plainRamps(j, 45) : 0; }

bool TemplateCHNHighwayExit(const Junction& first) {
  if (!first.E.isHighwayOrRamp()) return false;
  // The result is dropped on purpose of the flow: the ramps behind are worked through whether or
  // not an exit was started here.
  applyFirst(first, {{TEMPLATE_HIGHWAY2RAMP_CHN_0, start}, {TEMPLATE_HIGHWAY2RAMP_1, start}});
  return repeat(first.logic, [](const Junction& j) {
    // endRamp is asked first, and once it has ended the ramp the loop stops. Plain ramps are
    // merged last, after both fork rules have had their chance.
    return !endRamp(j) && applyFirst(j, {{TEMPLATE_RAMP2RAMP_0, startOne},
                                         {CHNRampCommonCondition, start},
                                         {TEMPLATE_CHNEXIT_RAMP2RAMP_1, merge}});
  });
}

bool TemplateCHNRampTransition(const Junction& first) {
  return first.bothRamps() && repeat(first.logic, [](const Junction& j) {
           return applyFirst(j, {{rampWithoutChoice, merge}});
         });
}

// Straight through a small one.
int TEMPLATE_ROUNDABOUT_CHN_0(const Junction& j) {
  const auto ring = j.runTo(j.n + CountRotaryEdgeCount(j.logic, j.n));
  if (!ring.behind || ring.metres > 60 || j.turn > 30 || turnOf(j.N, ring.tail) > 30 ||
      turnOf(j.E, *ring.behind) > 20) {
    return 0;
  }
  // Each step inside the ring is checked for a competing road. With n at 5 and three ring edges,
  // the pairs 5-6 and 6-7 are tested; the way in and the way out are covered by the angles above.
  for (int i = j.n + 1; i < j.n + ring.count; ++i) {
    if (competing(j.logic, j.logic.edges[i - 1], j.logic.edges[i]) > 0) return 0;
  }
  return ring.count;
}

bool TemplateCHNRoundAbout(const Junction& j) {
  if (!j.N.isRoundabout()) return enterRoundabout(j);
  if (!j.last.isRoundabout()) {
    return applyFirst(j, {{TEMPLATE_ROUNDABOUT_CHN_0, merge}}) || enterRoundabout(j);
  }
  // The route is already on the ring, so its remaining edges are merged first and leaveRoundabout
  // then works on what follows them.
  merge(j, CountRotaryEdgeCount(j.logic, j.n));
  leaveRoundabout(j.logic);
  return true;
}

bool TemplateCHNFerry(const Junction& j) {
  // Equal values mean that the route either stays on the ferry or stays on land, so there is no
  // boundary to announce.
  if (j.last.isFerry() == j.N.isFerry()) return false;
  start(j, j.N.isFerry() ? j.say(TURN_ENTER_FERRY, CountFerryEdgeCount(j.logic, j.n))
                         : j.say(j.logic.altModeA ? TURN_CONTINUE : TURN_EXIT_FERRY));
  return true;
}

}  // namespace ruvadav
