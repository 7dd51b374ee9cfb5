// Where the road splits into ways that run nearly side by side.
#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

// Needs j.allowed, which ForkCommonCondition has ensured for both rules that use this.
void keepOrGoOn(const Junction& j, int status) {
  if (status == goesOn) return merge(j, 1);
  AssignTurnType(j, keep(*j.allowed));
}

}  // namespace

bool ForkCommonCondition(const Junction& j) {
  // A sharp bend is accepted only on a long edge: with a bend of 90, a length of 100 fails and 150
  // passes.
  return j.allowed && (spread(*j.allowed) <= 25 || j.bfCont) && j.turn <= 25 &&
         (bend(j.N) <= 75 || j.N.length >= 150);
}

// endsContinuing asks this too, so that TemplateContinue leaves such a junction alone when the
// names before and after are not similar.
bool nameGoesWithBranch(const Junction& j) {
  const Fan* f = j.allowed;
  // The equality shuts out a branch that also has the name of the road after the junction; a test
  // of the AsBefore bit would let it in.
  return f && j.turn <= 25 && f->roadType != road::sideRoad && f->nameMatch == Fan::AsBefore &&
         within(j.dev(*f), j.turn, 50);
}

int staysOnStreet(const Junction& j) {
  return !j.bfCont && j.turn <= 8 && j.sameText() && !j.logic.IsPoor(j.N.names) &&
         !j.E.isHighwayOrRamp() && !j.N.isHighwayOrRamp() && j.U1 &&
         !(j.U1->nameMatch & Fan::AsBefore) && (j.U1->isRamp() || spread(*j.U1) >= 20);
}

// Expects a keep to the left or right, as anything but TURN_KEEP_RIGHT can become TURN_SLIGHT_LEFT
// below. If there is no allowed branch the first fan is compared, so j.N must have one.
void AssignTurnType(const Junction& j, int type) {
  // Who leaves a street that runs on straighter does more than keep to a side.
  const Fan& branch = j.allowed ? *j.allowed : j.N.fans.front();
  // With a turn of 20 and a branch deviating by 5, a keep becomes a slight turn; with the two
  // values swapped it stays a keep.
  if (branch.nameMatch == Fan::AsBefore && !j.similar() && !j.E.isRamp() &&
      j.turn > j.dev(branch)) {
    type = type == TURN_KEEP_RIGHT ? TURN_SLIGHT_RIGHT : TURN_SLIGHT_LEFT;
  }
  j.last.turnType = type;
  start(j, 1);
}

// The branch lies on the left.
int TEMPLATE_LEFT_FORK_0(const Junction& j) {
  if (!ForkCommonCondition(j) || j.allowed->fanMarkHigh || j.allowed->angle <= 314) return 0;
  const Fan& f = *j.allowed;
  if (j.bfCont || f.priority > j.N.functionClass || !j.similar()) return breaks;
  // The street must outrank the branch clearly: function class 6 against 2 goes on, 6 against 3
  // still breaks, unless the branch is a link.
  return j.E.functionClass - f.priority > 3 || f.isLink() ? goesOn : breaks;
}

// The branch lies on the right.
int TEMPLATE_RIGHT_FORK_0(const Junction& j) {
  if (!ForkCommonCondition(j) || j.allowed->angle > 45) return 0;
  const Fan& f = *j.allowed;
  const int lead = j.N.functionClass - f.priority;
  // The branch rivals the route in straightness. At a turn of 12 and a lead of 2, a deviation of
  // 10 counts and one of 14 does not; with equal rank, 14 would count as well.
  const bool asStraight = j.dev(f) <= 15 && (lead == 0 || (j.dev(f) <= j.turn && lead <= 2));
  if (lead < 0 || asStraight || !j.similar() || j.E.isRamp() || j.N.isRamp()) return breaks;
  // One sign of a lesser branch is enough to pass it in silence. By now the names are similar and
  // neither edge is a ramp.
  const bool lesser = !(f.nameMatch & Fan::AsBefore) || lead > 3 || f.roadType == road::sideRoad ||
                      (f.roadType > road::sideRoad && j.N.roadType <= road::sideRoad) ||
                      (f.subRoadType == sub::turnLink && j.N.subRoadType != sub::turnLink);
  return lesser ? goesOn : breaks;
}

// Between two branches.
int TEMPLATE_FORK_1(const Junction& j) {
  const bool applies = j.A2 && !j.allowed && j.A1->isAllowed() && j.A2->isAllowed() &&
                       spread(*j.A2) <= 45 && oppositeSides(*j.A1, *j.A2) && j.turn <= 45;
  return applies ? j.say(TURN_KEEP_MIDDLE, breaks) : 0;
}

// In a long curve.
int TEMPLATE_FORK_2(const Junction& j) {
  // Sets no limit to j.turn, so it can still catch curves whose turn is above the 25 that
  // ForkCommonCondition allows.
  const bool applies = j.bfCont && j.allowed && spread(*j.allowed) <= 75 && j.E.points.size() > 3 &&
                       j.N.points.size() > 3 && bend(j.E) > 44 && bend(j.N) > 44;
  return applies ? j.say(keep(*j.allowed), breaks) : 0;
}

int TEMPLATE_FORK_3(const Junction& j) {
  return nameGoesWithBranch(j) ? j.say(keep(*j.allowed), breaks) : 0;
}

// No name tells the ways apart.
int TEMPLATE_FORK_4(const Junction& j) {
  const Fan* f = j.allowed;
  const bool applies = f && j.turn <= 25 && spread(*f) <= 45 && j.dev(*f) <= 50 &&
                       (j.logic.IsPoor(j.E.names) || j.logic.IsPoor(j.N.names));
  return applies ? j.say(keep(*f), breaks) : 0;
}

// Onto a ramp between the street and a side street.
int TEMPLATE_FORK_5(const Junction& j) {
  const bool applies = j.N.isRamp() && j.turn <= 45 && !j.E.isHighwayOrRamp() && isCrossing(j.N) &&
                       j.U2 && j.dev(*j.U1) <= 10 && spread(*j.U1) <= 25 &&
                       j.U1->roadClass == j.E.roadClass && spread(*j.U2) > 69;
  return applies ? j.say(bear(*j.U1), breaks) : 0;
}

// At a crossing.
int TEMPLATE_FORK_6(const Junction& j) {
  const bool applies = j.fanCount() == 3 && j.turn <= 16 && j.U2 && j.dev(*j.U1) <= j.turn &&
                       within(j.U1->nameMatch, 1, 3) && spread(*j.U2) > 69;
  return applies ? j.say(keep(*j.U1), breaks) : 0;
}

// The one competing branch has the names of both edges.
int TEMPLATE_FORK_7(const Junction& j) {
  // Exactly one competitor is required before the front of the list is read.
  if (j.turn > 45 || j.competing() != 1) return 0;
  const Fan& f = *branches(j.logic, j.E, j.N).front();
  return f.nameMatch == (Fan::AsBefore | Fan::AsAfter) ? j.say(keep(f), breaks) : 0;
}

bool TemplateFork(const Junction& j) {
  // The order matters: a street that plainly runs on is recognised before any fork rule can
  // announce it. The left and right rules return a bare status, so keepOrGoOn chooses the turn for
  // them, while the numbered rules name theirs through j.say.
  return applyFirst(j, {{staysOnStreet},
                        {TEMPLATE_LEFT_FORK_0, keepOrGoOn},
                        {TEMPLATE_RIGHT_FORK_0, keepOrGoOn},
                        {TEMPLATE_FORK_1, startOne},
                        {TEMPLATE_FORK_2, startOne},
                        {TEMPLATE_FORK_3, startOne},
                        {TEMPLATE_FORK_4, startOne},
                        {TEMPLATE_FORK_5, startOne},
                        {TEMPLATE_FORK_6, startOne},
                        {TEMPLATE_FORK_7, startOne}});
}

}  // namespace ruvadav
