// Europe: turns and U-turns, many of them over edges of a few metres.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

// At a bearing of 270, a branch at 30 makes this a plain left; a branch at 60 gives 0, and the
// junction is left to the rules that look further ahead.
int leftBesideBranch(const Junction& j) {
  return within(j.rel, 245, 300) && j.A1 && j.A1->angle <= 45 ? j.say(TURN_LEFT) : 0;
}

// TEMPLATE_TURN_LEFT_EU_2 and TEMPLATE_TURN_LEFT_EU_3 read j.next without testing it again, so the
// pointer tests here must stay.
bool isTinyLeft(const Junction& j) {
  return j.N.length <= 10 && !j.N.isLink() && j.only && within(j.rel, 245, 325) && j.next &&
         onlyFan(*j.next);
}

// Whether the edge may be a part of the road before the junction.
bool belongsToRoad(const Junction& j, const Edge& edge) {
  // A poor name counts as a match, so a short edge without a useful name does not spoil a U-turn.
  return sameText(j.E, edge) || j.logic.IsPoor(edge.names);
}

}  // namespace

bool isStaggeredRight(const Junction& j) {
  // The second turn is measured without its side. TEMPLATE_TURN_RIGHT_EU_2 therefore goes by the
  // bearing over both turns, and relies on the test of j.next made here.
  return j.N.length <= 10 && !j.N.oneWay && j.allowed && within(j.rel, 45, 135) && j.next &&
         onlyFan(*j.next) && within(turnOf(j.N, *j.next), 60, 120);
}

// Into a curve, right after another maneuver.
int TEMPLATE_TURN_SLIGHT_RIGHT_EU_0(const Junction& j) {
  // The edge starts within 20 of straight on, so the angle at the junction would hide the turn;
  // the curviness of at least 15 is what shows it.
  const bool applies = j.last.edgeCount <= 1 && j.last.length <= 10 && j.allowed &&
                       j.allowed->angle >= 310 && j.N.length >= 40 && j.N.isStreet() &&
                       j.rel <= 20 && curviness(j.N) >= 15;
  return applies ? j.say(TURN_SLIGHT_RIGHT) : 0;
}

// Over a short one-way curve.
int TEMPLATE_TURN_RIGHT_EU_1(const Junction& j) {
  const bool applies = j.N.length <= 50 && j.N.oneWay && j.U1 && j.U1->angle >= 300 &&
                       j.U1->isAllowed() && j.rel <= 75 && j.next && relOf(j.N, *j.next) <= 110 &&
                       curviness(j.N) >= 15;
  // Only the count is returned. The turn type is left to AssignRightTurn, which
  // TemplateTurnRightEU pairs with this rule.
  return applies ? 2 : 0;
}

// Two turns so close that they are one.
int TEMPLATE_TURN_RIGHT_EU_2(const Junction& j) {
  if (!isStaggeredRight(j)) return 0;
  const int rel = relOf(j.E, *j.next);
  // A combined bearing up to 24 is only a jog, and one of 90 falls in the refused middle band. A
  // bearing of 30 goes on to become a slight right, 150 a sharp right.
  if (fold(rel) <= 24 || within(fold(rel), 46, rel < 180 ? 134 : 114)) return 0;
  return j.say(rel <= 89 ? TURN_SLIGHT_RIGHT : TURN_SHARP_RIGHT, 2);
}

// Between one-way roads, where all branches are marked.
int TEMPLATE_TURN_RIGHT_EU_3(const Junction& j) {
  const bool applies = j.E.oneWay && j.N.oneWay && !j.bfCont && j.fanCount() >= 2 && j.U1 &&
                       j.U1->angle >= 180 && within(j.rel, 40, 120) &&
                       std::ranges::all_of(j.N.fans, &Fan::fanMarkLow);
  // A bearing of 50 is told as slight, 90 as a plain right.
  return applies ? j.say(j.rel <= 64 ? TURN_SLIGHT_RIGHT : TURN_RIGHT) : 0;
}

// Over junction links.
int TEMPLATE_TURN_RIGHT_EU_4(const Junction& j) {
  if (!j.N.isLink() || !within(j.rel, 45, 125) ||
      std::ranges::count_if(j.N.fans, &Fan::isAllowed) != 1) {
    return 0;
  }
  // The link shows only how the turn begins, so the bearing that counts is the one to the street
  // behind the links. A link at 50 before a street at 90 passes; before a street at 30 it does
  // not.
  const Edge* street = j.linkRun().behind;
  const bool applies = street && street->isStreet() && within(relOf(j.E, *street), 60, 125);
  return applies ? j.say(TURN_RIGHT, 2) : 0;
}

// The map calls it a fork, but it is a turn.
int TEMPLATE_TURN_RIGHT_EU_5(const Junction& j) {
  // This needs bfCont where TEMPLATE_TURN_RIGHT_EU_3 needs its absence, so the two cannot both
  // claim one junction.
  const bool applies = j.E.oneWay && j.N.oneWay && j.bfCont && j.fanCount() >= 2 && j.U1 &&
                       within(j.U1->angle, 180, 300) && within(j.rel, 60, 120) &&
                       !within(j.dev(*j.U1), 46, 119);
  return applies ? j.say(TURN_RIGHT) : 0;
}

bool TemplateTurnRightEU(const Junction& j) {
  // Rules that choose a type through say go with start, those that return a bare count with
  // AssignRightTurn. The shared TemplateTurnRightTA is asked only when no rule here applies.
  return applyFirst(j, {{TEMPLATE_TURN_SLIGHT_RIGHT_EU_0, start},
                        {rightBesideMinorBranch, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_EU_1, AssignRightTurn},
                        {TEMPLATE_TURN_RIGHT_EU_2, start},
                        {TEMPLATE_TURN_RIGHT_EU_3, start},
                        {TEMPLATE_TURN_RIGHT_EU_4, start},
                        {TEMPLATE_TURN_RIGHT_EU_5, start}}) ||
         TemplateTurnRightTA(j);
}

// Over two junction links in a line.
int TEMPLATE_TURN_LEFT_EU_1(const Junction& j) {
  const auto isShortLink = [](const Edge& edge) { return edge.isLink() && edge.length <= 50; };
  const Edge* street = j.logic.GetEdge(j.n + 2);
  // Testing street first also covers *j.next, since an edge two places on needs one in between.
  // With straight links, 330, 0 and 310 add up to 640, less 360 is 280: a left, though no single
  // step shows it.
  const bool applies = street && isShortLink(j.N) && isShortLink(*j.next) &&
                       within(j.rel, 245, 344) && turnOf(j.N, *j.next) <= 16 &&
                       within(relOf(*j.next, *street), 300, 344) &&
                       within(relOf(j.E, *street), 245, 300);
  return applies ? j.say(TURN_LEFT, 3) : 0;
}

// Two turns so close that they are one.
int TEMPLATE_TURN_LEFT_EU_2(const Junction& j) {
  const bool applies = isTinyLeft(j) && !j.N.oneWay && j.allowed && !j.logic.IsPoor(j.N.names) &&
                       within(turnOf(j.N, *j.next), 50, 120) && !sameText(j.E, *j.next);
  if (!applies) return 0;
  const int rel = relOf(j.E, *j.next);
  // Two lefts can add up past the half circle: 250 and 245 make 495, less 360 is 135, which on its
  // own would read as a right.
  return j.say(within(rel, 120, 180) ? TURN_SHARP_LEFT : defaultTurn(rel), 2);  // left twice
}

// Into a one-way street that forks at once.
int TEMPLATE_TURN_LEFT_EU_3(const Junction& j) {
  // isTinyLeft must come first: it makes sure of j.only, j.next and the fan that fans[0] reads.
  const bool applies = isTinyLeft(j) && j.N.oneWay && !j.only->isAllowed() &&
                       j.next->fans[0].isAllowed() && j.next->fans[0].angle <= 45 &&
                       relOf(j.N, *j.next) >= 300 && within(relOf(j.E, *j.next), 165, 300);
  return applies ? j.say(TURN_SHARP_LEFT, 2) : 0;
}

// Over the link for those who turn left.
int TEMPLATE_TURN_LEFT_EU_4(const Junction& j) {
  // A link at 320 and then a step of 310 make 630, less 360 is 270, well inside 225 to 315.
  const bool applies = j.N.isLink() && j.N.oneWay && j.allowed && j.allowed->angle <= 66 &&
                       j.rel >= 300 && j.next && j.next->fans.size() >= 2 &&
                       relOf(j.N, *j.next) >= 270 && within(relOf(j.E, *j.next), 225, 315);
  return applies ? j.say(TURN_LEFT, 2) : 0;
}

// In two gentle steps.
int TEMPLATE_TURN_LEFT_EU_5(const Junction& j) {
  // Both steps must be gentle. Steps of 350 and 280 also make 270, but 280 is under the floor of
  // 300 and is refused.
  const bool applies = j.N.length <= 25 && isCrossing(j.N) && j.U1 && j.rel >= 315 && j.next &&
                       relOf(j.N, *j.next) >= 300 && within(relOf(j.E, *j.next), 225, 315);
  return applies ? j.say(TURN_LEFT, 2) : 0;
}

bool TemplateTurnLeftEU(const Junction& j) {
  // leftBesideBranch stands first, so a left it recognises is settled before the rules that span
  // several edges.
  return applyFirst(j, {{leftBesideBranch, start},
                        {TEMPLATE_TURN_LEFT_EU_1, start},
                        {TEMPLATE_TURN_LEFT_EU_2, start},
                        {TEMPLATE_TURN_LEFT_EU_3, start},
                        {TEMPLATE_TURN_LEFT_EU_4, start},
                        {TEMPLATE_TURN_LEFT_EU_5, start}}) ||
         TemplateTurnLeftTA(j);
}

// Into a turning lane, at whose end the way leads back.
int TEMPLATE_U_TURN_EU_1(const Junction& j) {
  if (!j.N.oneWay || !j.A1 || !j.A1->isAllowed() || j.A1->angle > 45 || j.last.isHighwayOrRamp()) {
    return 0;
  }
  const auto run = j.likeRun();
  // The way back is compared with the lane, not with the road before it. Without an edge behind
  // the run there is nothing to turn into, and the rule gives 0.
  const bool applies =
      run.behind && turnOf(j.N, *run.behind) > 149 && belongsToRoad(j, *run.behind);
  return applies ? run.count + 1 : 0;
}

// At one junction.
int TEMPLATE_U_TURN_EU_2(const Junction& j) {
  // The sharp angle must also show in the course of the edges as a whole; a small hook between two
  // roads with nearly the same start heading is refused.
  if (j.N.fans.empty() || j.turn <= 145 || fold(relOfEnds(j.E, j.N)) <= 71 ||
      fold(j.E.startHeading - j.N.startHeading) <= 71) {
    return 0;
  }
  // Only a change between one-way sides of one road is told as a U-turn; any other sharp reversal
  // gets the ordinary turn for its bearing.
  const bool changesCarriageway =
      j.E.oneWay && j.N.oneWay && j.logic.AreSidesOfOneRoad(j.E.names, j.N.names);
  return j.say(changesCarriageway ? TURN_U_TURN : defaultTurn(j.rel));
}

// In three steps to the left.
int TEMPLATE_U_TURN_EU_3(const Junction& j) {
  const Edge* back = j.logic.GetEdge(j.n + 2);
  // Steps of 320, 260 and 320 make 900, less 720 is 180, a full reversal.
  const bool applies = back && j.N.length <= 20 && !j.N.fans.empty() && within(j.rel, 300, 345) &&
                       j.next->length <= 20 && j.next->fans.size() >= 2 &&
                       within(relOf(j.N, *j.next), 245, 330) &&
                       within(relOf(*j.next, *back), 300, 345) && turnOf(j.E, *back) >= 130 &&
                       belongsToRoad(j, j.N) && belongsToRoad(j, *j.next) && sameText(j.E, *back);
  return applies ? j.say(TURN_U_TURN, 3) : 0;
}

// In two steps to the right.
int TEMPLATE_U_TURN_EU_4(const Junction& j) {
  // Similar names allow a crossing edge of up to 25, other names only 10. Two turns of 90 make 180
  // and pass; two of 75 make 150 and fail the floor of 161.
  const bool applies = j.next && j.E.oneWay && j.next->oneWay && j.N.isStreet() &&
                       within(j.rel, 45, 120) && j.U1 && j.dev(*j.U1) <= 10 &&
                       within(relOf(j.N, *j.next), 45, 120) && turnOf(j.E, *j.next) >= 161 &&
                       j.N.length <= (j.logic.Similar(j.E.names, j.next->names) ? 25 : 10);
  return applies ? j.say(TURN_U_TURN, 2) : 0;
}

bool TemplateUTurnEU(const Junction& j) {
  // makeUTurn serves TEMPLATE_U_TURN_EU_1, which returns only a count; the rules with
  // startAfterUTurn have already chosen a type through say. A new rule must be paired to match.
  return applyFirst(j, {{TEMPLATE_U_TURN_0, makeUTurn},
                        {TEMPLATE_U_TURN_EU_1, makeUTurn},
                        {TEMPLATE_U_TURN_EU_2, startAfterUTurn},
                        {TEMPLATE_U_TURN_EU_3, startAfterUTurn},
                        {TEMPLATE_U_TURN_EU_4, startAfterUTurn}}) ||
         TemplateUTurn(j);
}

}  // namespace ruvadav
