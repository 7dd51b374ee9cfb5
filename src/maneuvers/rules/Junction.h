#pragma once

#include <initializer_list>
#include <utility>

#include "maneuvers/rules/Branches.h"
#include "maneuvers/rules/LocalDataLogic.h"
#include "maneuvers/rules/Segmenting.h"

namespace ruvadav {

// The place where the last segment ends, as the rules see it:
//
//                       / fans of N
//     ---G--->--links--E-->+--N-->--next-->
//
// It needs a segment before it and an edge behind it, and is stale once the segments change; only
// `logic` may be used then.
struct Junction {
  explicit Junction(LocalDataLogic& run)
      : logic(run),
        last(run.segments.back()),
        n(last.endEdge()),
        E(run.edges[n - 1]),
        G(run.GetLastNoIntersectionEdge(last)),
        N(run.edges[n]),
        next(run.GetEdge(n + 1)),
        rel(relOf(E, N)),
        turn(fold(rel)),
        bfCont(E.bifurcationToNext && N.bifurcationFromPrevious),
        only(onlyFan(N)),
        allowed(onlyChoice(N)),
        U1(nearestUsable(N)),
        U2(U1 ? nearestUsable(N, U1) : nullptr),
        A1(nearestFan(N)),
        A2(A1 ? nearestFan(N, A1) : nullptr) {}

  LocalDataLogic& logic;
  Segment& last;
  const int n;             // the index of N
  const Edge& E;           // the edge before the junction
  const Edge& G;           // the same, or the one before the junction links that end there
  const Edge& N;           // the edge behind it
  const Edge* const next;  // the one after N
  const int rel, turn;     // from E into N
  const bool bfCont;       // the map calls it a fork
  // Branches; null where there is no such one.
  const Fan* const only;           // the only one
  const Fan* const allowed;        // the only one but for drives and lanes, and it may be taken
  const Fan *const U1, *const U2;  // the nearest two that are usable
  const Fan *const A1, *const A2;  // the nearest two of all

  int fanCount() const { return static_cast<int>(N.fans.size()); }
  int relf(const Fan& fan) const { return norm(rel + fan.angle); }  // from E into a branch
  int dev(const Fan& fan) const { return fold(relf(fan)); }
  int competing() const { return ruvadav::competing(logic, E, N); }
  int competingFromG() const { return ruvadav::competing(logic, G, N); }
  bool sameText() const { return ruvadav::sameText(E, N); }
  bool similar() const { return logic.Similar(E.names, N.names); }
  bool bothHighways() const { return E.isHighway() && N.isHighway(); }
  bool bothRamps() const { return E.isRamp() && N.isRamp(); }
  // Whether a roundabout or a ferry begins or ends here.
  bool classBoundary() const {
    return E.isRoundabout() != N.isRoundabout() || E.isFerry() != N.isFerry() ||
           (logic.market.traits.marksSplit && E.classMark != N.classMark);
  }

  // Some edges from N on, and the one behind them.
  struct Run {
    int count;
    int metres;
    const Edge& tail;    // the last of them; E when there are none
    const Edge* behind;  // null at the end of the route
  };
  Run runTo(int end) const {
    return {end - n, logic.RunLength(n, end - n), logic.edges[end - 1], logic.GetEdge(end)};
  }
  Run likeRun() const { return runTo(n + logic.LikeRun(n)); }
  Run linkRun() const { return runTo(logic.SkipLinks(n)); }

  // How a rule that applies names the turn and gives its result.
  int say(TurnType type, int result = 1) const {
    last.turnType = type;
    return result;
  }
};

// Answers 0 when it does not apply; else a number of edges, or a status, which an action takes.
// It changes nothing but the last segment's turn type, and that only when it applies.
using Rule = int(const Junction&);
inline constexpr int goesOn = 1;  // a status: N joins the last segment
inline constexpr int breaks = 2;  // a status: N begins a new one

using Action = void(const Junction&, int result);
inline void start(const Junction& j, int count) { AddNewSegment(j.logic, count); }
inline void startOne(const Junction& j, int) { AddNewSegment(j.logic, 1); }
inline void merge(const Junction& j, int count) { Merge(j.logic, count); }
inline void CheckStatus(const Junction& j, int status) { (status == goesOn ? merge : start)(j, 1); }
// The same, with a turn type for the segment that ends.
template <TurnType type>
void statusAs(const Junction& j, int status) {
  if (status == breaks) j.last.turnType = type;
  CheckStatus(j, status);
}

struct Step {
  Rule* rule;
  Action* action = statusAs<TURN_CONTINUE>;
};

// Takes the action of the first rule that applies; false when none does.
inline bool applyFirst(const Junction& j, std::initializer_list<Step> steps) {
  for (const Step& step : steps) {
    if (const int result = step.rule(j)) {
      step.action(j, result);
      return true;
    }
  }
  return false;
}

// Knows one kind of maneuver, and takes edges into segments where it finds one. True says that it
// has. Those that go from junction to junction answer false where they stop, whatever they took.
using Template = bool(const Junction&);

// Goes on from junction to junction while `pass` answers true.
template <typename Pass>
bool repeat(LocalDataLogic& logic, Pass pass) {
  while (!logic.AtEnd() && pass(Junction(logic))) continue;
  return false;
}

// Applies one step at the junction that has been reached by now, if there is one.
inline bool applyNext(LocalDataLogic& logic, const Step& step) {
  return !logic.AtEnd() && applyFirst(Junction(logic), {step});
}

}  // namespace ruvadav
