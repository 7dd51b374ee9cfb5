#include "maneuvers/templates/Templates.h"

namespace ruvadav {

bool rampLeavesStreet(const Junction& j) {
  return j.N.isRamp() && !j.E.isHighwayOrRamp() && j.allowed && j.turn <= 60 &&
         j.dev(*j.allowed) <= 16;
}

int plainRamps(const Junction& j, int turn) {
  const Edge* previous = &j.E;
  return j.logic.Skip(j.n, [&](const Edge& edge) {
    const Edge& before = *std::exchange(previous, &edge);
    return edge.isRamp() && !nearestUsable(edge) && turnOf(before, edge) <= turn;
  }) - j.n;
}

void becomeHighway(LocalDataLogic& logic, bool takeNames) {
  Segment& segment = logic.segments.back();
  const Edge& highway = logic.LastEdgeOf(segment);
  if (!highway.isHighway()) return;
  segment.roadClass = ROAD_CLASS_HIGHWAY;
  segment.functionClass = highway.functionClass;
  segment.speedLimit = highway.speedLimit;
  segment.signs = highway.signs;
  if (takeNames) appendExitNames(segment.names, std::exchange(segment.names, highway.names));
}

void MergeRamp2Highway(const Junction& j, int count) {
  merge(j, count);
  becomeHighway(j.logic, j.logic.FirstEdgeOf(j.logic.segments.back()).isRamp());
}

int TEMPLATE_LOCAL2RAMP_0(const Junction& j) {
  if (!rampLeavesStreet(j)) return 0;
  return j.say(j.allowed->isRamp() ? keep(*j.allowed) : bear(*j.allowed));
}

// Straight across an intersection onto the ramp.
int TEMPLATE_LOCAL2RAMP_1(const Junction& j) {
  return j.E.isLink() && j.N.isRamp() && j.fanCount() == 3 && j.turn <= 30 &&
         turnOf(j.G, j.N) <= 30 && j.competing() == 0;
}

// The ramp leads onto the highway and nowhere else.
int TEMPLATE_RAMP2HIGHWAY_0(const Junction& j) {
  if (!j.E.isRamp()) return 0;
  const auto run = j.runTo(j.n + plainRamps(j, 50));
  const bool applies = run.behind && run.behind->isHighway() && !nearestUsable(*run.behind) &&
                       turnOf(run.tail, *run.behind) <= 55;
  return applies ? run.count + 1 : 0;
}

bool enterHighway(LocalDataLogic& logic, Action* mergeRamp2Highway) {
  bool changed = applyNext(logic, {TEMPLATE_LOCAL2RAMP_0, start});
  changed |= applyNext(logic, {TEMPLATE_LOCAL2RAMP_1, merge});
  return applyNext(logic, {TEMPLATE_RAMP2HIGHWAY_0, mergeRamp2Highway}) || changed;
}

bool TemplateHighwayEnter(const Junction& j) {
  return (j.E.isRamp() || j.N.isRamp()) && enterHighway(j.logic, MergeRamp2Highway);
}

}  // namespace ruvadav
