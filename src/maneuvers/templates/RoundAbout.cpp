#include "maneuvers/templates/Templates.h"

namespace ruvadav {

// Junction links count where the roundabout goes on behind them.
int CountRotaryEdgeCount(const LocalDataLogic& logic, int first) {
  for (int end = first + 1;;) {
    const int next = logic.SkipLinks(end);
    if (!logic.GetEdge(next) || !logic.GetEdge(next)->isRoundabout()) return end - first;
    end = next + 1;
  }
}

void leaveRoundabout(LocalDataLogic& logic) {
  if (logic.AtEnd()) return;
  logic.segments.back().turnType = TURN_EXIT_ROUNDABOUT;
  AddNewSegment(logic, 1);
}

bool enterRoundabout(const Junction& j) {
  const bool overLink = j.N.isLink() && j.next && j.next->isRoundabout() && onlyFan(*j.next);
  if (!j.N.isRoundabout() && !overLink) return false;
  start(j, j.say(TURN_ENTER_ROUNDABOUT, CountRotaryEdgeCount(j.logic, j.n)));
  leaveRoundabout(j.logic);
  return true;
}

// Around a small one and back.
int TEMPLATE_ROUNDABOUT_U_TURN_0(const Junction& j) {
  const auto ring = j.runTo(j.n + CountRotaryEdgeCount(j.logic, j.n));
  const bool applies = ring.behind && ring.metres <= 50 && sameText(j.E, *ring.behind) &&
                       turnOf(j.E, *ring.behind) >= 160;
  return applies ? j.say(TURN_U_TURN, ring.count + 1) : 0;
}

// Straight through a small one.
int TEMPLATE_ROUNDABOUT_0(const Junction& j) {
  const auto ring = j.runTo(j.n + CountRotaryEdgeCount(j.logic, j.n));
  const int firstBranch = j.logic.Skip(j.n + 1, [](const Edge& edge) { return edge.fans.empty(); });
  const bool applies = ring.behind && ring.metres <= 40 && firstBranch >= j.n + ring.count &&
                       j.turn <= 45 && turnOf(j.N, ring.tail) <= 60 &&
                       turnOf(j.E, *ring.behind) <= 25 && sameText(j.E, *ring.behind);
  return applies ? ring.count + 1 : 0;
}

bool TemplateRoundAbout(const Junction& j) {
  if (!j.last.isRoundabout()) {
    return (j.N.isRoundabout() && applyFirst(j, {{TEMPLATE_ROUNDABOUT_U_TURN_0, start},
                                                 {TEMPLATE_ROUNDABOUT_0, merge}})) ||
           enterRoundabout(j);
  }
  if (j.N.isRoundabout()) {
    const int count = CountRotaryEdgeCount(j.logic, j.n);
    if (!j.logic.GetEdge(j.n + count)) return false;
    merge(j, count);
  }
  leaveRoundabout(j.logic);
  return true;
}

}  // namespace ruvadav
