// Straight on: where a segment simply grows, and where it ends without a turn.
#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

// How many edges up to this one are a single gentle road without branches.
int CountUniformEdgesBackward(const LocalDataLogic& logic, int index) {
  int first = index;
  for (; first > 0; --first) {
    const Edge &later = logic.edges[first], &earlier = logic.edges[first - 1];
    if (earlier.roadClass != later.roadClass || !earlier.fans.empty() ||
        shapeTurn(later, earlier) > 25) {
      break;
    }
  }
  return index - first + 1;
}

// False where N is only the short start of a turn into another road.
bool staysOnCourse(const Junction& j, int shortLength) {
  return !j.next || j.N.length > shortLength || turnOf(j.E, *j.next) <= 62 ||
         sameText(j.E, *j.next);
}

bool keepsGoodName(const Junction& j) { return j.sameText() && !j.logic.IsPoor(j.N.names); }

int noChoice(const Junction& j) { return j.turn <= 50 && !j.U1; }

// Whether a road of no lower rank goes on about as straight as the route. That the street keeps its
// name tells a driver the way only where it runs straight on, or over a crossing.
bool roadParts(const Junction& j) {
  if (keepsGoodName(j) && (j.turn <= 8 || isCrossRoad(j))) return false;
  return std::ranges::any_of(j.N.fans, [&](const Fan& fan) {
    return usable(fan) && !fan.isLink() && !isLesserWay(fan, j.N) &&
           fan.priority >= j.N.functionClass && 3 * j.dev(fan) <= 4 * j.turn;
  });
}

}  // namespace

bool endsContinuing(const Junction& j) {
  return j.classBoundary() || (j.bothRamps() && j.allowed && spread(*j.allowed) <= 54) ||
         (j.N.isRamp() && j.U1 && spread(*j.U1) <= 44 && (j.E.isRamp() || j.U1->isRamp())) ||
         (j.logic.context.dataVariant == 1 && j.bfCont) ||
         (nameGoesWithBranch(j) && !j.similar()) || roadParts(j);
}

bool isCrossRoad(const Junction& j) {
  return isCrossing(j.N) && spread(*j.A1) > 29 && fold(j.A1->angle - j.A2->angle) > 134;
}

const Edge* straightAcross(const Junction& j) {
  if (j.N.subRoadType != sub::innerLink || j.G.subRoadType == sub::innerLink) return nullptr;
  const Edge* behind = j.logic.GetEdge(j.logic.SkipSubType(j.n, sub::innerLink));
  const bool straight = behind && within(turnOf(j.G, j.N), turnOf(j.N, *behind), 45) &&
                        turnOf(j.G, *behind) <= 35 && j.competingFromG() == 0;
  return straight ? behind : nullptr;
}

int statusAtNewName(const Junction& j, int rel) {
  if (j.N.subRoadType == sub::innerLink || j.competingFromG() > 0 ||
      fold(rel) > (j.G.subRoadType == sub::turnLink ? 16 : 37)) {
    return 0;
  }
  return j.last.isLink() ? goesOn : breaks;
}

// A street becomes a highway.
int TEMPLATE_CONTINUE_BREAK_0(const Junction& j) {
  const bool applies = j.N.isHighway() && !j.E.isHighwayOrRamp() && !j.sameText() && j.turn <= 45 &&
                       (!j.U1 || spread(*j.U1) > 44) && j.E.functionClass <= j.N.functionClass;
  return applies ? breaks : 0;
}

// Nameless ramps cross a street and lead back onto the highway.
int TEMPLATE_CONTINUE_BREAK_1(const Junction& j) {
  const bool applies = j.bothRamps() && isCrossing(j.N) && j.turn <= 16 && !j.A1->isRamp() &&
                       !j.A2->isRamp() && (j.A1->isAllowed() || j.A2->isAllowed()) &&
                       spread(*j.A1) > 44 && j.logic.IsPoor(j.E.names) &&
                       j.logic.IsPoor(j.N.names) && j.logic.LeadsToHighway(j.n + 1);
  return applies ? breaks : 0;
}

// The road changes its name.
int TEMPLATE_CONTINUE_BREAK_2(const Junction& j) {
  if (j.logic.altModeA || (j.last.isRamp() && j.N.isHighway()) || j.logic.IsUnnamed(j.N.names)) {
    return 0;
  }
  const bool onlyStreets = hasStreetName(j.last.names) && hasStreetName(j.N.names) &&
                           !(j.last.isHighway() && j.N.isHighway());
  // In a bend the name may have changed without a word. Who drives there already needs none.
  const auto isKnown = [&](const Names& names) {
    return j.logic.SimilarFirstSix(names, j.N.names, onlyStreets);
  };
  if (isKnown(j.last.names) || isKnown(j.G.names)) return 0;
  return statusAtNewName(j, relOf(j.G, j.N));
}

// It does so across an intersection.
int TEMPLATE_CONTINUE_BREAK_3(const Junction& j) {
  const Edge* behind = j.logic.altModeA ? nullptr : straightAcross(j);
  const bool applies = behind && !j.logic.SimilarFirstSix(j.last.names, j.N.names) &&
                       !j.logic.SimilarFirstSix(j.last.names, behind->names);
  return applies ? breaks : 0;
}

// A street runs on into the ramp of a highway.
int TEMPLATE_CONTINUE_BREAK_4(const Junction& j) {
  if (!j.N.isRamp() || j.E.isHighwayOrRamp() || j.E.length < 10 || j.turn > 60) return 0;
  if (j.U1 && (j.U1->angle <= 44 || j.dev(*j.U1) <= 44 || j.dev(*j.U1) < j.turn)) return 0;
  const Edge* behind = j.logic.GetEdge(j.logic.SkipRamps(j.n));
  return behind && behind->isHighway() ? breaks : 0;
}

// No other road.
int TEMPLATE_CONTINUE_0(const Junction& j) {
  return j.turn <= 150 &&
         std::ranges::all_of(j.N.fans, [](auto& fan) { return fan.roadType == road::minorWay; });
}

// Over a crossing.
int TEMPLATE_CONTINUE_1(const Junction& j) {
  return isCrossRoad(j) && !j.N.isLink() && j.turn <= 60 && !j.bfCont && j.dev(*j.A1) >= j.turn &&
         j.dev(*j.A2) >= j.turn && staysOnCourse(j, 23);
}

// Past a side street.
int TEMPLATE_CONTINUE_2(const Junction& j) {
  const Fan* f = j.allowed;
  if (!f || spread(*f) <= 44 || j.turn > 31 || fold(relOfEnds(j.E, j.N)) > 45) return 0;
  const int shape = shapeTurn(j.E, j.N);
  return shape <= 45 && j.dev(*f) - shape > 34 && (f->nameMatch != Fan::AsBefore || j.similar());
}

// The road splits into two carriageways.
int TEMPLATE_CONTINUE_3(const Junction& j) {
  return j.only && !j.only->isAllowed() && j.only->nameMatch == Fan::AsBefore &&
         spread(*j.only) <= 89 && j.N.oneWay && !j.E.oneWay && j.turn <= 60;
}

// They join again.
int TEMPLATE_CONTINUE_4(const Junction& j) {
  return j.only && j.only->nameMatch == Fan::AsBefore && spread(*j.only) >= 135 && !j.N.oneWay &&
         j.E.oneWay && shapeTurn(j.E, j.N) <= 75;
}

// Plainly the straightest way.
int TEMPLATE_CONTINUE_5(const Junction& j) {
  return !j.bfCont && j.turn <= 25 && j.U1 && j.U1->isAllowed() && j.dev(*j.U1) > 44 &&
         straightPair(j.turn, j.dev(*j.U1));
}

// Another road joins from behind.
int TEMPLATE_CONTINUE_5_1(const Junction& j) {
  return j.only && !j.only->isAllowed() && spread(*j.only) >= 120 && !j.bfCont && j.turn <= 50;
}

// No other road may be taken.
int TEMPLATE_CONTINUE_6(const Junction& j) {
  return !j.U1 && j.turn <= 35 && (fold(relOfEnds(j.E, j.N)) <= 40 || j.N.length >= 45);
}

// Many branches, all far off.
int TEMPLATE_CONTINUE_7(const Junction& j) {
  if (j.fanCount() < 3 || j.turn > 45 || spread(*j.A1) <= 74 ||
      std::abs(j.turn - j.dev(*j.A1)) <= 14 || std::abs(j.turn - j.dev(*j.A2)) <= 14) {
    return 0;
  }
  return j.E.subRoadType != sub::innerLink ||
         turnOf(j.E, j.logic.edges[j.n + 1 - CountUniformEdgesBackward(j.logic, j.n - 1)]) <= 5;
}

// A straight road keeps its name beside a lesser one.
int TEMPLATE_CONTINUE_8(const Junction& j) {
  const Fan* f = j.A1;
  return !j.bfCont && j.turn <= 16 && bend(j.N) <= 16 && bend(j.E) <= 16 && f && spread(*f) > 25 &&
         j.dev(*f) >= j.turn && f->nameMatch != Fan::AsBefore && f->priority <= j.N.functionClass &&
         j.similar() && (f->nameMatch != Fan::Nameless || !j.logic.IsPoor(j.N.names));
}

// Through a large crossing.
int TEMPLATE_CONTINUE_9(const Junction& j) {
  if (j.fanCount() < 3 || j.bfCont || spread(*j.A1) <= 59 || !oppositeSides(*j.A1, *j.A2) ||
      shapeTurn(j.G, j.N) > 45) {
    return 0;
  }
  const int turn = turnOf(j.G, j.N);
  if (turn > 60) return 0;
  const int lead = fold(relTurn(j.G, j.N, *j.A2)) - turn;
  return std::abs(turn - fold(relTurn(j.G, j.N, *j.A1))) > 12 &&
         (lead <= 0 || lead >= (j.logic.SimilarFirstSix(j.E.names, j.N.names) ? 15 : 25));
}

// Past a ramp on the right.
int TEMPLATE_CONTINUE_10(const Junction& j) {
  if (!j.U1 || !j.U1->isRamp() || j.U1->angle > 45 || j.E.isHighwayOrRamp() ||
      j.N.isHighwayOrRamp() || (j.N.subRoadType == sub::turnLink && bend(j.N) > 150)) {
    return 0;
  }
  const Fan* other = nearestFan(j.N, j.U1);
  return (!other || spread(*other) > 59) && shapeTurn(j.E, j.N) <= 16;
}

// A two-way road passes a lesser one that forks off to the left.
int TEMPLATE_CONTINUE_11(const Junction& j) {
  const Fan* f = j.U1;
  // Only the street's name lets a driver pass a way that could be his, and no name two of them.
  if (j.competing() > (j.similar() ? 1 : 0)) return 0;
  return f && f->angle >= 300 && !j.E.oneWay && !j.N.oneWay && !j.bfCont && j.dev(*f) > j.turn &&
         f->priority <= j.N.functionClass && (j.dev(*f) > 9 || f->priority != j.N.functionClass) &&
         (j.turn <= 16 || (j.similar() && shapeTurn(j.E, j.N) <= 25)) &&
         (fold(relOfEnds(j.E, j.N)) <= 40 || j.N.length > 44) && staysOnCourse(j, 24);
}

// A side street in a long curve.
int TEMPLATE_CONTINUE_12(const Junction& j) {
  const auto curves = [](const Edge& edge) { return edge.points.size() > 3 && bend(edge) > 44; };
  return curves(j.E) && curves(j.N) && j.only && j.only->linkKind != LINK_CLOSED &&
         j.dev(*j.only) > 89 && shapeTurn(j.E, j.N) <= 50 &&
         (j.N.names.front().text.size() <= 2 || j.E.names.front().text.size() <= 2 || j.similar());
}

// The middle one of three.
int TEMPLATE_CONTINUE_14(const Junction& j) {
  const bool applies = j.U2 && !j.allowed && oppositeSides(*j.U1, *j.U2) && spread(*j.U2) <= 25 &&
                       fold(j.N.endHeading - j.E.startHeading) <= 15;
  return applies ? breaks : 0;
}

// The same street, and straighter than the branch.
int TEMPLATE_CONTINUE_15(const Junction& j) {
  return !j.bfCont && j.U1 && spread(*j.U1) > 26 && j.turn <= 75 && keepsGoodName(j) &&
         (j.turn <= 11 || (j.turn < j.dev(*j.U1) && shapeTurn(j.E, j.N) <= 11));
}

// The same street bends where a much lesser one leaves.
int TEMPLATE_CONTINUE_16(const Junction& j) {
  const Fan* f = j.only;
  return f && !j.E.oneWay && !j.N.oneWay && !j.bfCont && j.N.functionClass - f->priority >= 2 &&
         !f->fanMarkLow && !isOneOf(f->nameMatch, {Fan::AsBefore, Fan::AsAfter}) && j.turn <= 150 &&
         (j.dev(*f) > 29 || j.dev(*f) >= j.turn) && keepsGoodName(j);
}

// Plainly straighter than the nearest two.
int TEMPLATE_CONTINUE_17(const Junction& j) {
  return !j.bfCont && j.U1 && spread(*j.U1) > 44 && straightPair(j.turn, j.dev(*j.U1)) &&
         (!j.U2 || straightPair(j.turn, j.dev(*j.U2)));
}

// Straight through junction links; gives a number of edges.
int TEMPLATE_CONTINUE_18(const Junction& j) {
  if (!j.N.isLink() || j.turn > 60 || j.competing() > 0) return 0;
  const auto run = j.runTo(j.logic.Skip(
      j.n + 1, [&](const Edge& edge) { return edge.isLink() && turnOf(j.E, edge) <= 45; }));
  const bool applies =
      run.behind && turnOf(j.E, *run.behind) <= 30 && competing(j.logic, j.E, *run.behind) == 0;
  return applies ? run.count + 1 : 0;
}

// Past a branch at about a right angle.
int TEMPLATE_CONTINUE_19(const Junction& j) {
  return j.only && j.turn <= 26 && spread(*j.only) > 74 && j.dev(*j.only) > 44 &&
         j.dev(*j.only) >= 2 * j.turn;
}

// Nothing competes, and the shape is smooth.
int TEMPLATE_CONTINUE_20(const Junction& j) {
  if (j.competing() > 0) return 0;
  const bool wide = (j.N.fans.empty() || j.last.isLink()) &&
                    (j.logic.SimilarFirstSix(j.G.names, j.N.names) ||
                     (j.logic.IsUnnamed(j.G.names) && j.logic.IsUnnamed(j.N.names)));
  return fold(smoothTurn(j.G, j.N)) < (wide ? 60 : 40);
}

bool TemplateContinue(const Junction& j) {
  return !endsContinuing(j) && applyFirst(j, {{TEMPLATE_CONTINUE_BREAK_0},
                                              {TEMPLATE_CONTINUE_BREAK_1},
                                              {TEMPLATE_CONTINUE_BREAK_2},
                                              {TEMPLATE_CONTINUE_BREAK_3},
                                              {TEMPLATE_CONTINUE_BREAK_4},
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
                                              {TEMPLATE_CONTINUE_11},
                                              {TEMPLATE_CONTINUE_12},
                                              {noChoice},
                                              {TEMPLATE_CONTINUE_14, statusAs<TURN_KEEP_MIDDLE>},
                                              {TEMPLATE_CONTINUE_15},
                                              {TEMPLATE_CONTINUE_16},
                                              {TEMPLATE_CONTINUE_17},
                                              {TEMPLATE_CONTINUE_19},
                                              {TEMPLATE_CONTINUE_20}});
}

// Out of inner links that have bent: the turn counts from before them.
int TEMPLATE_TURN_COMPLEX_0(const Junction& j) {
  if (j.E.subRoadType != sub::innerLink || j.last.edgeCount <= 1 || j.fanCount() < 3) return 0;
  const int before = j.n - 1 - CountUniformEdgesBackward(j.logic, j.n - 1);
  if (turnOf(j.E, j.logic.edges[before + 1]) <= 4) return 0;
  if (!j.U1) return goesOn;
  if (before == 0) return 0;
  return j.say(before < 0 ? defaultTurn(j.rel) : turnByFans(j.logic.edges[before - 1], j.N),
               breaks);
}

// Into a side road that swings out and then runs alongside.
int TEMPLATE_TURN_COMPLEX_1(const Junction& j) {
  const bool applies = j.fanCount() >= 3 && j.N.roadType == road::sideRoad &&
                       relOfEnds(j.E, j.N) <= 20 && within(shapeTurn(j.E, j.N), 65, 90) &&
                       j.relf(j.A1->angle <= 89 ? *j.A2 : *j.A1) <= 25;
  return applies ? breaks : 0;
}

bool TemplateComplex(const Junction& j) {
  return applyFirst(j, {{TEMPLATE_TURN_COMPLEX_0, CheckStatus},
                        {TEMPLATE_TURN_COMPLEX_1, statusAs<TURN_KEEP_RIGHT>}});
}

}  // namespace ruvadav
