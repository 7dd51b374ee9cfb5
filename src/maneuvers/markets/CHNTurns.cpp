// China: turns, U-turns and forks.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

void CHNAssignRightTurn(const Junction& j, int count) {
  start(j, j.say(rightTurn(relOf(j.G, j.N), 45, 124), count));
}

void CHNAssignLeftTurn(const Junction& j, int count) {
  // The angle runs to the last edge counted, not to the first link: with n at 5 and a count of 3
  // it is measured to edge 7. The count must be at least 1 and stay inside the route.
  start(j, j.say(leftTurn(smoothTurn(j.G, j.logic.edges[j.n + count - 1]), 234, 314), count));
}

bool NotRightBoundry(const Junction& j) {
  // Inner links are skipped so that the road beyond them is measured; if the route ends on them, N
  // stands in. True means that the angle is no right turn, such as 10 or 200, which is why the
  // caller negates it.
  const Edge* behind = j.logic.GetEdge(j.logic.SkipSubType(j.n, sub::innerLink));
  return !within(relOf(j.G, behind ? *behind : j.N), 16, 160);
}

int leftByShape(const Junction& j) {
  const int rel = smoothTurn(j.G, j.N);
  if (!within(rel, 200, 320)) return 0;
  // A turning link is called a plain left at any angle in the range; only other roads are graded
  // by the angle.
  return j.say(j.N.subRoadType == sub::turnLink ? TURN_LEFT : leftTurn(rel, 234, 314));
}

int backWithoutLinks(const Junction& j) {
  if (j.turn < 150 || j.E.isLink() || j.N.isLink()) return 0;
  // If either road is two-way, a usable branch is required, so a mere hairpin bend is no turn.
  // Between two one-way roads, 160 degrees suffice alone, while 155 also needs matching names and
  // no ramp.
  if (!j.E.oneWay || !j.N.oneWay) return j.U1 ? j.say(defaultTurn(j.rel)) : 0;
  const bool applies =
      j.turn >= 160 || (!j.N.isRamp() && j.logic.NamesMatch(j.last.names, j.N.names));
  return applies ? j.say(TURN_U_TURN) : 0;
}

// The deciding branch matters only when both lie on the same side; with one on either side the
// answer is the middle.
TurnType keepAmongTwo(const Fan& first, const Fan& second, const Fan& deciding) {
  return oppositeSides(first, second) ? TURN_KEEP_MIDDLE
                                      : awayFrom(deciding, TURN_KEEP_FAR_LEFT, TURN_KEEP_FAR_RIGHT);
}

int forkOfThree(const Junction& j, bool middle) {
  if (j.turn > 45) return 0;
  const auto rivals = branches(j.logic, j.E, j.N);
  // The flag selects which of the two layouts matches, so for the same two rivals exactly one of
  // TEMPLATE_CHN_FORK_0 and TEMPLATE_CHN_FORK_1 gets past this test.
  if (rivals.size() != 2 || oppositeSides(*rivals[0], *rivals[1]) != middle) return 0;
  return j.say(keepAmongTwo(*rivals[0], *rivals[1], *rivals[0]), breaks);
}

}  // namespace

int TEMPLATE_TURN_SLIGHT_RIGHT_CHN_0(const Junction& j) {
  // The branch must lie ahead on the left and still be within 16 degrees of the old direction, so
  // that it looks like the way straight on.
  const bool applies = !j.bfCont && within(j.rel, 25, 60) && j.U1 && j.U1->angle > 270 &&
                       j.dev(*j.U1) <= 16 &&
                       !isOneOf(j.N.subRoadType, {sub::turnLink, sub::innerLink});
  return applies ? j.say(TURN_SLIGHT_RIGHT) : 0;
}

// A jog to the right.
int TEMPLATE_TURN_SLIGHT_RIGHT_CHN_2(const Junction& j) {
  if (j.N.length > 25 || !within(j.rel, 45, 160)) return 0;
  const auto rivals = branches(j.logic, j.E, j.N);
  if (j.N.subRoadType != sub::innerLink && !rivals.empty()) {
    // The list is known not to be empty here, which min needs. If the closest rival shares a name
    // with the road before or after, this is treated as a real junction and not as a jog.
    const Fan* closest = std::ranges::min(rivals, {}, [](const Fan* fan) { return spread(*fan); });
    if (isOneOf(closest->nameMatch, {Fan::AsBefore, Fan::AsAfter})) return 0;
  }
  int metres = j.N.length;
  // The predicate adds each edge before judging it, so Skip must call it once per edge and in
  // order. With N at 10 metres, an edge of 8 is skipped at 18, and a following street of 12 stops
  // the search at 30; links are skipped at any length.
  const int behind = j.logic.Skip(j.n + 1, [&](const Edge& edge) {
    metres += edge.length;
    return metres < 25 || edge.isLink();
  });
  const Edge* street = j.logic.GetEdge(behind);
  // The count takes in the street itself: if it lies two edges after N, three edges are used.
  return street && turnOf(j.E, *street) <= 25 ? j.say(TURN_SLIGHT_RIGHT, behind - j.n + 1) : 0;
}

// At the far end of inner links.
int TEMPLATE_TURN_SLIGHT_RIGHT_CHN_3(const Junction& j) {
  const bool applies = j.G.subRoadType != sub::innerLink && j.E.subRoadType == sub::innerLink &&
                       (j.rel <= 80 || j.E.length <= 30) && within(relOf(j.G, j.N), 16, 50) &&
                       j.competingFromG() == 0;
  return applies ? j.say(TURN_SLIGHT_RIGHT) : 0;
}

// Into a long turning lane.
int TEMPLATE_TURN_SLIGHT_RIGHT_CHN_4(const Junction& j) {
  // onlyFan on the next edge must come before the read of its first branch, which needs a list
  // that is not empty.
  const bool applies =
      j.N.subRoadType == sub::turnLink && j.only && j.only->nameMatch == Fan::AsBefore &&
      j.only->priority == j.E.functionClass && j.N.length >= 100 && j.next && onlyFan(*j.next) &&
      j.next->fans[0].subRoadType == sub::turnLink && j.rel <= 60;
  return applies ? j.say(TURN_SLIGHT_RIGHT) : 0;
}

// Over junction links.
int TEMPLATE_TURN_RIGHT_CHN_0(const Junction& j) {
  if (!j.N.isLink() || j.turn > 160 ||
      (j.turn <= 15 && j.logic.SimilarFirstSix(j.last.names, j.N.names))) {
    return 0;
  }
  const auto run = j.linkRun();
  if (!run.behind) return 0;
  const int rel = smoothTurn(j.G, *run.behind);
  // A competing road raises the lower limit: an angle of 25 is a right turn without one, but not
  // beside one.
  if (!within(rel, j.competing() > 0 ? 31 : 17, 160)) return 0;
  // The road behind the links joins the segment, so two links give 3. A highway or ramp is left
  // out and the count stays 2, so that it can still begin a segment of its own.
  return j.say(j.N.subRoadType == sub::turnLink ? TURN_RIGHT : rightTurn(rel, 45, 124),
               run.count + (run.behind->isHighwayOrRamp() ? 0 : 1));
}

// By the shape alone.
int TEMPLATE_TURN_RIGHT_CHN_1(const Junction& j) {
  const int rel = smoothTurn(j.E, j.N);
  // From 50 degrees the angle alone is enough; at 30 the turn counts only when nothing competes.
  const bool applies = within(rel, 17, 160) && (rel >= 50 || j.competing() == 0);
  return applies ? j.say(rightTurn(rel, 49, 125)) : 0;
}

bool TemplateCHNTurnRight(const Junction& j) {
  // The second list is asked only when the first left the junction untouched, and only if the road
  // beyond the inner links really lies to the right.
  return applyFirst(j, {{TEMPLATE_TURN_SLIGHT_RIGHT_CHN_0, start},
                        {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_3, start},
                        {TEMPLATE_TURN_SLIGHT_RIGHT_1, start},
                        {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_2, start},
                        {TEMPLATE_TURN_RIGHT_CHN_0, start}}) ||
         (!NotRightBoundry(j) && applyFirst(j, {{TEMPLATE_TURN_RIGHT_CHN_1, start},
                                                {TEMPLATE_TURN_RIGHT_0, CHNAssignRightTurn},
                                                {TEMPLATE_TURN_RIGHT_1, CHNAssignRightTurn},
                                                {TEMPLATE_TURN_RIGHT_2, CHNAssignRightTurn},
                                                {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_4, start}}));
}

// Close beside one branch.
int TEMPLATE_TURN_LEFT_CHN_0(const Junction& j) {
  // A branch less than 25 degrees to the right does not make a left turn when the name stays the
  // same, as the road itself then bends left.
  if (!j.allowed || spread(*j.allowed) > 45 || j.N.isRoundaboutOrFerry() ||
      (j.allowed->angle < 25 && j.logic.NamesMatch(j.N.names, j.last.names))) {
    return 0;
  }
  const int rel = smoothTurn(j.E, j.N);
  return within(rel, 200, 343) ? j.say(leftTurn(rel, 224, 314)) : 0;
}

int TEMPLATE_TURN_LEFT_CHN_00(const Junction& j) {
  return leftOverInnerLinks(j, 200, 315, 200, 315);
}

// Off a road that runs on, whether it may be taken or not.
int TEMPLATE_TURN_LEFT_CHN_02(const Junction& j) { return j.only && leavesBranchAhead(j, *j.only); }

// The nearest branch turns left too.
int TEMPLATE_TURN_LEFT_CHN_04(const Junction& j) {
  if (!j.U1) return 0;
  const int rel = smoothTurn(j.G, j.N);
  // Turn and branch angle are added to get the branch's direction as seen from G: 300 and 300 make
  // 600, which comes down to 240 and counts as a left turn.
  return within(rel, 180, 343) && within(norm(rel + j.U1->angle), 226, 314);
}

// Where six roads meet.
int TEMPLATE_TURN_LEFT_CHN_05(const Junction& j) {
  return j.fanCount() == 4 && j.competing() == 1 && within(relOf(j.G, j.N), 201, 325);
}

int TEMPLATE_TURN_SLIGHT_LEFT_CHN_1(const Junction& j) {
  const bool applies = j.U1 && j.dev(*j.U1) <= 16 && !(j.N.isLink() && j.N.length <= 19);
  return applies ? TEMPLATE_TURN_SLIGHT_LEFT_0(j) : 0;
}

bool TemplateCHNTurnLeft(const Junction& j) {
  // Steps paired with CHNAssignLeftTurn get their turn type from it, so TEMPLATE_TURN_LEFT_CHN_04
  // and TEMPLATE_TURN_LEFT_CHN_05 can return a bare 1. The earlier steps win where several would
  // match.
  return applyFirst(j, {{TEMPLATE_TURN_SLIGHT_LEFT_1, start},
                        {TEMPLATE_TURN_LEFT_5, start},
                        {TEMPLATE_TURN_LEFT_CHN_0, start},
                        {leftByShape, start},
                        {TEMPLATE_TURN_LEFT_CHN_00, CHNAssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_CHN_01, CHNAssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_CHN_02, CHNAssignLeftTurn},
                        {leftAtTee, CHNAssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_CHN_04, CHNAssignLeftTurn},
                        {TEMPLATE_TURN_LEFT_CHN_05, CHNAssignLeftTurn},
                        {TEMPLATE_TURN_SLIGHT_LEFT_CHN_1, start}});
}

// Over junction links.
int TEMPLATE_U_TURN_CHN_0(const Junction& j) {
  if (!j.N.isLink()) return 0;
  const auto run = j.linkRun();
  // The road behind the links belongs to the U-turn, hence one more than the number of links.
  return run.behind && turnOf(j.E, *run.behind) >= 160 ? run.count + 1 : 0;
}

// Over a turning lane, into the same road.
int TEMPLATE_U_TURN_CHN_2(const Junction& j) {
  if (!j.next || j.N.subRoadType != sub::turnLink) return 0;
  // When the turning lanes run to the end of the route, the index is pulled back to the last edge
  // so that the read below stays in range. With a lane at 5 and the road at 6 the count is 2.
  const int index = std::min(j.logic.SkipSubType(j.n, sub::turnLink), j.logic.GetEdgeCount() - 1);
  const Edge& back = j.logic.edges[index];
  const bool applies = turnOf(j.E, back) >= 130 && j.logic.AreSidesOfOneRoad(j.E.names, back.names);
  return applies ? j.say(TURN_U_TURN, index - j.n + 1) : 0;
}

bool TemplateCHNUTurn(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_U_TURN_CHN_0, makeUTurn},
                        {uTurnAtOrigin, makeUTurn},
                        {TEMPLATE_U_TURN_0, makeUTurn},
                        {TEMPLATE_U_TURN_2, crossMedian},
                        {TEMPLATE_U_TURN_3, makeUTurn},
                        {backWithoutLinks, startAfterUTurn},
                        {TEMPLATE_U_TURN_CHN_2, startAfterUTurn}});
}

int TEMPLATE_CHN_FORK_0(const Junction& j) { return forkOfThree(j, false); }

int TEMPLATE_CHN_FORK_1(const Junction& j) { return forkOfThree(j, true); }

// Whatever is left, by the branches that compete.
int TEMPLATE_CHN_FORK_3(const Junction& j) {
  const auto rivals = branches(j.logic, j.E, j.N);
  // Three or more rivals match nothing, since the keep types used here cannot tell that many ways
  // apart.
  switch (rivals.size()) {
    case 0:
      return goesOn;
    case 1:
      return j.say(keep(*rivals[0]), breaks);
    case 2:
      return j.say(keepAmongTwo(*rivals[0], *rivals[1], *rivals[1]), breaks);
    default:
      return 0;
  }
}

bool TemplateCHNFork(const Junction& j) {
  // TEMPLATE_CHN_FORK_3 has to stay last: it answers for no rival, one or two, and would hide the
  // rules behind it. Forks with two rivals and a turn of up to 45 degrees already match one of the
  // first two.
  return applyFirst(j, {{TEMPLATE_CHN_FORK_0, CheckStatus},
                        {TEMPLATE_CHN_FORK_1, CheckStatus},
                        {TEMPLATE_FORK_7, CheckStatus},
                        {TEMPLATE_CHN_FORK_3, CheckStatus}});
}

}  // namespace ruvadav
