// Europe: highways on either side of the road, and roundabouts.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

// The highway gives its names wherever the segment has begun.
void mergeRamp2HighwayEU(const Junction& j, int count) {
  merge(j, count);
  becomeHighway(j.logic, true);
}

void turnAcrossRing(const Junction& j, int) {
  merge(j, 1);
  j.last.turnType = turnByFans(j.N, *j.next);
  AddNewSegment(j.logic, 1);
}

}  // namespace

int TEMPLATE_LOCAL2RAMP_EU_0(const Junction& j) {
  const bool applies = rampLeavesStreet(j) && (j.logic.IsPoor(j.N.names) || !j.sameText());
  return applies ? j.say(bear(*j.allowed)) : 0;
}

// One of two ramps.
int TEMPLATE_LOCAL2RAMP_EU_1(const Junction& j) {
  const bool applies = j.N.isRamp() && !j.E.isHighwayOrRamp() && j.U1 && j.U1->isRamp() &&
                       spread(*j.U1) <= 75 && j.turn <= 60 &&
                       !(j.U2 && spread(*j.U2) <= 44 && oppositeSides(*j.U1, *j.U2));
  return applies ? j.say(turnByFans(j.E, j.N)) : 0;
}

bool TemplateHighwayEnterEU(const Junction& j) {
  if (!j.E.isRamp() && !j.N.isRamp()) return false;
  const bool entered =
      applyFirst(j, {{TEMPLATE_LOCAL2RAMP_EU_0, start}, {TEMPLATE_LOCAL2RAMP_EU_1, start}});
  return enterHighway(j.logic, mergeRamp2HighwayEU) || entered;
}

// An exit on the right is unusual here, and is told.
int TEMPLATE_HIGHWAY_CONTINUE_LEFTDRIVE_1(const Junction& j) {
  return passesExit(j) && j.only->angle <= 45 ? breaks : 0;
}

int TEMPLATE_HIGHWAY_CONTINUE_LEFTDRIVE_2(const Junction& j) {
  return passesExit(j) && j.only->angle >= 315;
}

bool TemplateHighwayContinueLeftDrive(const Junction& first) {
  return repeat(first.logic, [](const Junction& j) {
    return applyFirst(j, {{TEMPLATE_HIGHWAY_BREAK_0, statusAs<TURN_KEEP_MIDDLE>},
                          {TEMPLATE_HIGHWAY_BREAK_1, start},
                          {TEMPLATE_HIGHWAY_CONTINUE_0},
                          {TEMPLATE_HIGHWAY_CONTINUE_LEFTDRIVE_1, statusAs<TURN_KEEP_LEFT>},
                          {TEMPLATE_HIGHWAY_CONTINUE_LEFTDRIVE_2, statusAs<TURN_KEEP_RIGHT>}});
  });
}

bool TemplateHighwayContinueEU(const Junction& j) {
  return j.last.segmentFlags.leftHandTraffic ? TemplateHighwayContinueLeftDrive(j)
                                             : TemplateHighwayContinue(j);
}

// From a ramp over one short straight edge of the ring: an ordinary turn.
int TEMPLATE_ROUNDABOUT_EU_0(const Junction& j) {
  return j.N.isRoundabout() && j.next && !j.next->isRoundabout() && j.E.isRamp() &&
         !j.last.isRoundabout() && j.N.length <= 25 && bend(j.N) <= 10;
}

bool TemplateRoundAboutEU(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_ROUNDABOUT_EU_0, turnAcrossRing}}) || TemplateRoundAbout(j);
}

}  // namespace ruvadav
