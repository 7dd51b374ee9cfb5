// Europe: forks, and the ways straight on.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

// N and its nearest usable branch must both be links and lie within 25 degrees. Like the other
// fork rules it returns a turn type, which AssignTurnType takes up, and 0 for no match.
int forkOfLinks(const Junction& j) {
  return j.N.isLink() && j.turn <= 25 && j.U1 && spread(*j.U1) <= 25 && j.U1->isLink() ? keep(*j.U1)
                                                                                       : 0;
}

int pastSideRoad(const Junction& j) {
  // The angle limit leaves out a side road that runs almost alongside to the right, at 10 degrees
  // for example.
  return j.E.roadType < road::sideRoad && j.allowed && j.allowed->roadType == road::sideRoad &&
         j.allowed->angle > 14 && j.turn <= 25;
}

}  // namespace

// The fork rules give a turn type. Here the ways part to either side.
int TEMPLATE_FORK_EU_1(const Junction& j) {
  if (j.bfCont || !j.allowed || !within(j.turn, 16, 45) || !within(j.dev(*j.allowed), 16, 45)) {
    return 0;
  }
  // The two ways must not both lie a little to the same side. Directions of 20 and 340 pass; 20
  // and 30 fail because the larger is not above 44, and 330 and 340 fail because the smaller is
  // not below 316.
  const int branch = j.relf(*j.allowed);
  return std::max(branch, j.rel) > 44 && std::min(branch, j.rel) < 316 ? keep(*j.allowed) : 0;
}

// The name changes at the fork.
int TEMPLATE_FORK_EU_2(const Junction& j) {
  // j.allowed is read without a test here, so ForkCommonCondition must hold only where there is an
  // allowed branch.
  return ForkCommonCondition(j) && !j.similar() ? keep(*j.allowed) : 0;
}

// Beside a side street.
int TEMPLATE_FORK_EU_3(const Junction& j) {
  // Testing U2 stands for U1 as well, so this relies on U1 being set wherever U2 is. The second
  // branch has to be at least 60 degrees away, which leaves the first as the only rival close by.
  const bool applies = !j.bfCont && j.turn <= 25 && j.U2 && spread(*j.U1) <= 45 &&
                       spread(*j.U2) >= 60 && !j.U1->isLink() &&
                       !isOneOf(j.U1->roadType, {road::sideRoad, 6});
  return applies ? keep(*j.U1) : 0;
}

// With a closed road between the two ways.
int TEMPLATE_FORK_EU_5(const Junction& j) {
  // Without a U2 there is a single usable branch. The closed road must be on the same side as that
  // branch and within 30 degrees of N, as with a closed road at 20 and the branch at 60.
  const bool applies = j.turn <= 45 && j.fanCount() >= 2 && j.U1 && !j.U2 && spread(*j.U1) <= 75 &&
                       !j.A1->isAllowed() && !oppositeSides(*j.U1, *j.A1) && spread(*j.A1) <= 30;
  return applies ? keep(*j.U1) : 0;
}

bool TemplateForkEU(const Junction& j) {
  // staysOnStreet comes first and has no AssignTurnType, because it answers that there is no fork
  // at all. The general TemplateFork is asked only when no rule here applies.
  return applyFirst(j, {{staysOnStreet},
                        {TEMPLATE_FORK_EU_0, AssignTurnType},
                        {TEMPLATE_FORK_EU_1, AssignTurnType},
                        {TEMPLATE_FORK_EU_2, AssignTurnType},
                        {TEMPLATE_FORK_EU_3, AssignTurnType},
                        {forkOfLinks, AssignTurnType},
                        {TEMPLATE_FORK_EU_5, AssignTurnType}}) ||
         TemplateFork(j);
}

// The street goes on behind a skewed inner link.
int TEMPLATE_CONTINUE_EU_GRC(const Junction& j) {
  // The nearest branch hugs the link while the second, on the other side, is nearly square to it.
  // The result of 2 takes in the link and the street behind it.
  const bool applies = j.N.subRoadType == sub::innerLink && j.N.length <= 50 && j.A2 &&
                       j.turn <= 90 && j.next && sameText(j.E, *j.next) &&
                       turnOf(j.N, *j.next) <= 90 && turnOf(j.E, *j.next) <= 45 &&
                       spread(*j.A1) <= 16 && spread(*j.A2) >= 75 && oppositeSides(*j.A1, *j.A2);
  return applies ? 2 : 0;
}

// It goes on behind a staggered crossing.
int TEMPLATE_CONTINUE_EU_DEU(const Junction& j) {
  // isStaggeredRight has to make sure that there is a next edge, as it is read here without a
  // test.
  return isStaggeredRight(j) && turnOf(j.E, *j.next) <= 25 && sameText(j.E, *j.next) ? 2 : 0;
}

// The only other way leads back.
int TEMPLATE_CONTINUE_EU_BEL_0(const Junction& j) {
  // The last condition uses the signed direction, so it admits only ways straight on or to the
  // right: 60 passes, 300 does not.
  return j.N.oneWay && j.fanCount() >= 2 && j.U1 && spread(*j.U1) >= 150 && j.dev(*j.U1) >= 125 &&
         j.rel <= 70;
}

// A carriageway runs through a web of links.
int TEMPLATE_CONTINUE_EU_BEL_1(const Junction& j) {
  // The lane count of the road before, two or more, sets a carriageway apart from a link that
  // merely crosses others.
  return j.E.oneWay && j.N.oneWay && j.fanCount() >= 3 && j.U1 && j.U1->isLink() &&
         spread(*j.U1) <= 35 && j.N.isLink() && j.N.length <= 25 && j.turn <= 20 &&
         j.E.laneCount >= 2;
}

bool TemplateComplexEU(const Junction& j) {
  // The first two rules return 2 and so merge a pair of edges; the other two are plain conditions
  // that merge one.
  return applyFirst(j, {{TEMPLATE_CONTINUE_EU_GRC, merge},
                        {TEMPLATE_CONTINUE_EU_DEU, merge},
                        {TEMPLATE_CONTINUE_EU_BEL_0, merge},
                        {TEMPLATE_CONTINUE_EU_BEL_1, merge}});
}

// The carriageways join at a crossing.
int TEMPLATE_CONTINUE_4_1(const Junction& j) {
  return j.fanCount() >= 3 && j.E.oneWay && !j.N.oneWay && j.E.functionClass == j.N.functionClass &&
         j.turn <= 45 && j.sameText();
}

// Out of junction links in the old direction.
int TEMPLATE_CONTINUE_4_2(const Junction& j) {
  // The turn out of the link may reach 60 degrees, since the road before the links is what counts:
  // measured from G it must stay within 30.
  return j.E.isLink() && j.turn <= 60 && turnOf(j.G, j.N) <= 30 && j.competingFromG() == 0;
}

// Only a junction link competes.
int TEMPLATE_CONTINUE_4_3(const Junction& j) {
  // The single competitor is counted before front() is called, which must not happen on an empty
  // list.
  return j.fanCount() == 3 && j.turn <= 15 && j.competing() == 1 &&
         branches(j.logic, j.E, j.N).front()->isLink() && j.similar();
}

// A like road joins from behind.
int TEMPLATE_CONTINUE_4_4(const Junction& j) {
  // A branch at 110 degrees or more from the old direction cannot be mistaken for the way on, so
  // equal classes do not make it a rival here.
  const Fan* f = j.allowed;
  return f && j.dev(*f) >= 110 && j.turn <= 45 && j.E.functionClass == f->priority &&
         j.E.roadClass == f->roadClass;
}

// The curve begins behind the junction.
int TEMPLATE_CONTINUE_EU_0(const Junction& j) {
  // Two points make a straight line, so a third is needed for a curve. The edge as a whole may
  // turn by 60 degrees as long as its shape leaves the junction within 16.
  return j.N.points.size() >= 3 && j.turn <= 60 && j.U1 && j.dev(*j.U1) >= 75 &&
         shapeTurn(j.E, j.N) <= 16;
}

// Past the link for those who turn left.
int TEMPLATE_CONTINUE_GB_0(const Junction& j) {
  // An angle of 270 or more puts the turning link ahead on the left. The shape at the junction and
  // the line between the ends are limited separately, so a bend further along cannot slip through.
  return j.U1 && j.U1->subRoadType == sub::turnLink && j.U1->angle >= 270 && j.U1->isAllowed() &&
         (j.E.roadClass == j.N.roadClass || j.N.isLink()) && j.similar() &&
         shapeTurn(j.E, j.N) <= 45 && fold(relOfEnds(j.E, j.N)) <= 60;
}

// To the right of a traffic island.
int TEMPLATE_CONTINUE_GB_1(const Junction& j) {
  // The branch count is tested before A1 is read. The island shows as two open links between
  // two-way roads, with the other one ahead on the left at 300 degrees or more.
  const bool applies = !j.E.oneWay && !j.N.oneWay && within(j.turn, 15, 25) && j.N.isLink() &&
                       j.fanCount() == 2 && j.A1->isAllowed() && j.A1->isLink() &&
                       j.A1->angle >= 300;
  return applies ? breaks : 0;
}

bool TemplateContinueLeftDrive(const Junction& j) {
  // endsContinuing is asked before any rule. TEMPLATE_CONTINUE_GB_1 has to precede the general
  // rules, or one of them could take the junction first and the keep right would be lost.
  return !endsContinuing(j) && applyFirst(j, {{TEMPLATE_CONTINUE_BREAK_0},
                                              {TEMPLATE_CONTINUE_BREAK_1},
                                              {TEMPLATE_CONTINUE_GB_0},
                                              {TEMPLATE_CONTINUE_GB_1, statusAs<TURN_KEEP_RIGHT>},
                                              {TEMPLATE_CONTINUE_0},
                                              {TEMPLATE_CONTINUE_1},
                                              {TEMPLATE_CONTINUE_2},
                                              {TEMPLATE_CONTINUE_3},
                                              {TEMPLATE_CONTINUE_4},
                                              {TEMPLATE_CONTINUE_5},
                                              {TEMPLATE_CONTINUE_5_1},
                                              {TEMPLATE_CONTINUE_6},
                                              {TEMPLATE_CONTINUE_7},
                                              {TEMPLATE_CONTINUE_8},
                                              {TEMPLATE_CONTINUE_9},
                                              {TEMPLATE_CONTINUE_10},
                                              {TEMPLATE_CONTINUE_12},
                                              {TEMPLATE_CONTINUE_TA_4}});
}

bool TemplateContinueEU(const Junction& j) {
  // A class boundary is refused before anything is merged, so none of the rules below needs to
  // test for it.
  if (j.classBoundary()) return false;
  // The rules shared by all of Europe come first. Only then does the side of traffic choose the
  // list, and it is read from the edge ahead, so a route may change sides on its way.
  return applyFirst(j, {{TEMPLATE_CONTINUE_BREAK_4},
                        {TEMPLATE_CONTINUE_4_1},
                        {TEMPLATE_CONTINUE_4_2},
                        {TEMPLATE_CONTINUE_4_3},
                        {TEMPLATE_CONTINUE_4_4},
                        {TEMPLATE_CONTINUE_18, merge},
                        {TEMPLATE_CONTINUE_EU_0},
                        {pastSideRoad}}) ||
         (j.N.leftHandTraffic ? TemplateContinueLeftDrive(j) : TemplateContinueTA(j));
}

}  // namespace ruvadav
