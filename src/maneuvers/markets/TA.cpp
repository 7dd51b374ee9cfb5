// The layer that all markets but China share.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

// A nameless branch does not count as sharing a name.
bool sharesName(const Fan& fan) { return isOneOf(fan.nameMatch, {Fan::AsBefore, Fan::AsAfter}); }
bool isLinkAheadOnLeft(const Fan& fan) {
  return fan.angle >= 300 && fan.isAllowed() && fan.isLink();
}

}  // namespace

// Past the link for those who turn right.
int TEMPLATE_CONTINUE_TA_0(const Junction& j) {
  const Fan* f = j.U1;
  // The way on must be at least as straight as the link: a turn of 20 beside a link that deviates
  // by 40 passes, 30 beside 25 does not. The check of the edge after is waived where the route has
  // none.
  return f && f->subRoadType == sub::turnLink && f->angle <= 90 && f->isAllowed() &&
         f->nameMatch != Fan::AsBefore && (j.N.roadClass == j.E.roadClass || j.N.isLink()) &&
         j.turn <= 45 && j.turn <= j.dev(*f) && (!j.next || turnOf(j.E, *j.next) <= 60) &&
         j.similar();
}

// Past another street that forks off to the right.
int TEMPLATE_CONTINUE_TA_1(const Junction& j) {
  const Fan* f = j.allowed;
  // A branch at 19 or less is so close to straight on that the street must also keep a similar
  // name; one at 30 needs no such proof.
  return f && f->angle <= 89 && !j.E.isHighwayOrRamp() && !j.N.isHighwayOrRamp() && !j.bfCont &&
         !(j.N.subRoadType == sub::turnLink && bend(j.N) > 150) &&
         (f->priority < j.N.functionClass || f->reach > 19) && !sharesName(*f) &&
         shapeTurn(j.E, j.N) <= 16 && (f->angle > 19 || j.similar());
}

// Past the link for those who turn left.
int TEMPLATE_CONTINUE_TA_2(const Junction& j) {
  return j.only && isLinkAheadOnLeft(*j.only) && !j.bfCont && j.turn <= 16 && j.similar();
}

// The same, with a side street on the right.
int TEMPLATE_CONTINUE_TA_3(const Junction& j) {
  // isCrossing has to come first, since A1 and A2 are read without a test of their own.
  return isCrossing(j.N) && isLinkAheadOnLeft(*j.A1) && j.A2->angle >= 45 && !sharesName(*j.A2) &&
         !j.bfCont && shapeTurn(j.E, j.N) <= 16;
}

// Through a long right curve from which a road runs straight on.
int TEMPLATE_CONTINUE_TA_4(const Junction& j) {
  // The curve is measured from the start of one edge to the end of the other, while the joint
  // between them stays gentle. Start heading 0 and end heading 90 give 90, inside 60 to 135.
  return j.only && within(j.only->angle, 270, 345) && !j.bfCont &&
         within(norm(j.N.endHeading - j.E.startHeading), 60, 135) && shapeRel(j.E, j.N) <= 45 &&
         curviness(j.E) > 24 && curviness(j.N) > 24;
}

bool TemplateContinueTA(const Junction& j) {
  // endsContinuing holds back only the rules added here; TemplateContinue has been asked before
  // it.
  return TemplateContinue(j) ||
         (!endsContinuing(j) && applyFirst(j, {{TEMPLATE_CONTINUE_TA_0},
                                               {TEMPLATE_CONTINUE_TA_1},
                                               {TEMPLATE_CONTINUE_TA_2},
                                               {TEMPLATE_CONTINUE_TA_3},
                                               {TEMPLATE_CONTINUE_TA_4},
                                               {TEMPLATE_CONTINUE_18, merge}}));
}

// Over a link that cuts the corner.
int TEMPLATE_TURN_LEFT_TA_0(const Junction& j) {
  if (j.N.subRoadType != sub::turnLink || j.bfCont || !j.U1 || j.U1->angle > 60 ||
      !j.U1->isAllowed()) {
    return 0;
  }
  const auto run = j.likeRun();
  // The last link must run smoothly into the road behind, within 60, or the corner is not one
  // turn.
  if (!run.behind || turnOf(run.tail, *run.behind) > 60 || run.behind->isRoundaboutOrFerry()) {
    return 0;
  }
  const int rel = relOf(j.E, *run.behind);
  // From 344 up the whole movement is too near straight on to be a left. A run of two links gives
  // a count of three, as the road behind belongs to the turn.
  return within(rel, 180, 343) ? j.say(leftTurn(rel, 224, 314), run.count + 1) : 0;
}

// Over a road that curves away.
int TEMPLATE_TURN_LEFT_TA_1(const Junction& j) {
  // An edge with two points is a straight line and cannot curve away.
  if (j.N.points.size() <= 2 || (j.bfCont && relOfEnds(j.E, j.N) <= 44) || !j.U1 ||
      j.U1->angle > 60 || (j.U1->nameMatch != Fan::AsBefore && j.dev(*j.U1) > 25) || j.turn > 60) {
    return 0;
  }
  const auto run = j.likeRun();
  if (run.metres > 180 || (run.count > 1 && j.next->isRoundaboutOrFerry())) return 0;
  // A single edge is judged by where its own end points, a longer run by the edge that follows.
  const int rel = run.count == 1 ? relOfEnds(j.E, j.N) : relOf(j.E, *j.next);
  const int curve = curviness(j.N);
  if (!within(rel, 200, 300) || curve <= 24) return 0;
  // Beyond 120 metres the curve itself is told, and the road behind is neither needed nor counted.
  // A curviness of 60 gives a slight left, 100 a plain one and 130 a sharp one.
  if (run.metres > 120) {
    return j.say(curve > 120   ? TURN_SHARP_LEFT
                 : curve <= 75 ? TURN_SLIGHT_LEFT
                               : TURN_LEFT,
                 run.count);
  }
  if (!run.behind) return 0;
  const Fan* choice = nearestUsable(*run.behind);
  // Another usable way at the end of the run calls for its own decision there, so the maneuver
  // stops short of the road behind; otherwise that road is counted too.
  if (choice && fold(relTurn(run.tail, *run.behind, *choice)) <= 135)
    return j.say(TURN_LEFT, run.count);
  return j.say(rel <= 244 ? TURN_SHARP_LEFT : TURN_LEFT, run.count + 1);
}

// Over inner links that start nearly straight.
int TEMPLATE_TURN_LEFT_TA_2(const Junction& j) {
  if (j.N.subRoadType != sub::innerLink || !j.U1 || j.U1->nameMatch != Fan::AsBefore ||
      j.U1->angle > 45 || j.dev(*j.U1) > 16 || j.rel <= 314) {
    return 0;
  }
  const auto run = j.likeRun();
  if (!run.behind || run.behind->isRoundabout()) return 0;
  // The links start above 314, so only the bearing to the road behind shows the left, say 330 at
  // first and 260 in all.
  const int rel = relOf(j.E, *run.behind);
  return within(rel, 210, 344) ? j.say(leftTurn(rel, 244, 300), run.count + 1) : 0;
}

// Across the other carriageway.
int TEMPLATE_TURN_LEFT_TA_3(const Junction& j) {
  if (!j.next || j.N.isLink() || j.N.length > 30 || bend(j.N) > 5 || !within(j.rel, 240, 300) ||
      !j.A1 || j.A1->nameMatch == Fan::AsBefore || !within(spread(*j.A1), 45, 135)) {
    return 0;
  }
  const int rel = relOf(j.E, *j.next);
  const Fan* across = nearestUsable(*j.next);
  // Usable roads must lie to the side at both ends of the short edge, which marks it as the gap
  // between two carriageways.
  const bool applies = within(rel, 190, 330) && across && within(spread(*across), 45, 135) &&
                       j.logic.LikeRun(j.n) == 1;
  return applies ? j.say(rel < 240 ? TURN_SHARP_LEFT : TURN_LEFT, 2) : 0;
}

bool TemplateTurnLeftTA(const Junction& j) {
  // TEMPLATE_TURN_LEFT_TA_3 comes after TemplateTurnLeft on purpose of order: it takes only
  // junctions the common rules refuse, and moved up it would claim two edges before they were
  // asked.
  return applyFirst(j, {{TEMPLATE_TURN_LEFT_TA_0, start},
                        {TEMPLATE_TURN_LEFT_TA_1, start},
                        {TEMPLATE_TURN_LEFT_TA_2, start}}) ||
         TemplateTurnLeft(j) || applyFirst(j, {{TEMPLATE_TURN_LEFT_TA_3, start}});
}

}  // namespace ruvadav
