// China: straight on, which is never past a branch that competes.
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

bool entersHighwayRamp(const Junction& j) {
  if (!j.N.isRamp() || j.last.isRamp()) return false;
  const Edge* behind = j.logic.GetEdge(j.logic.SkipRamps(j.n));
  return behind && behind->isHighway();
}

int smoothByMode(const Junction& j) {
  return j.logic.altModeB ? TEMPLATE_CONTINUE_20(j) : TEMPLATE_CONTINUE_CHN_0_HYBRID(j);
}

int branchLeadsBack(const Junction& j) {
  if (!j.only) return 0;
  const int rel = smoothTurn(j.G, j.N);
  return rel <= 50 && fold(rel + j.only->angle) >= 151;
}

int noChoice(const Junction& j) { return !j.U1 && turnOf(j.G, j.N) <= 35; }

int throughLinksByMode(const Junction& j) {
  return j.logic.altModeB ? TEMPLATE_CONTINUE_CHN_01_WOL(j) || TEMPLATE_CONTINUE_CHN_03(j)
                          : TEMPLATE_CONTINUE_CHN_01_HYBRID(j);
}

int fromLinkToLink(const Junction& j) {
  return j.N.subRoadType == sub::turnLink && j.E.subRoadType == sub::innerLink && j.turn <= 60;
}

int lastMetres(const Junction& j) { return !j.next && j.N.length <= 2; }

int pastClosedRoad(const Junction& j) { return j.only && !j.only->isAllowed() && j.turn <= 60; }

// True to go on with the next junction.
bool continueOnce(const Junction& j) {
  if (j.classBoundary() || j.competing() > 0 || TEMPLATE_CONTINUE_BREAK_CHN_00(j) ||
      TEMPLATE_CONTINUE_BREAK_CHN_02(j)) {
    return false;
  }
  if (applyFirst(j, {{TEMPLATE_CONTINUE_BREAK_CHN_1},
                     {TEMPLATE_CONTINUE_BREAK_CHN_2},
                     {TEMPLATE_CONTINUE_BREAK_0},
                     {TEMPLATE_CONTINUE_BREAK_1},
                     {TEMPLATE_CONTINUE_BREAK_4}})) {
    return true;
  }
  if (entersHighwayRamp(j)) return false;
  if (applyFirst(j, {{smoothByMode},
                     {branchLeadsBack},
                     {TEMPLATE_CONTINUE_CHN_1},
                     {TEMPLATE_CONTINUE_CHN_2},
                     {TEMPLATE_CONTINUE_3},
                     {TEMPLATE_CONTINUE_4},
                     {TEMPLATE_CONTINUE_5},
                     {TEMPLATE_CONTINUE_CHN_5},
                     {noChoice},
                     {TEMPLATE_CONTINUE_7},
                     {TEMPLATE_CONTINUE_8},
                     {TEMPLATE_CONTINUE_9},
                     {TEMPLATE_CONTINUE_10},
                     {TEMPLATE_CONTINUE_11},
                     {TEMPLATE_CONTINUE_12},
                     {throughLinksByMode},
                     {fromLinkToLink}})) {
    return true;
  }
  // After one of these, the templates before this one are asked again.
  applyFirst(
      j,
      {{lastMetres}, {TEMPLATE_CONTINUE_CHN_05}, {pastClosedRoad}, {TEMPLATE_CONTINUE_18, merge}});
  return false;
}

}  // namespace

// The junction links lead into a turn.
int TEMPLATE_CONTINUE_BREAK_CHN_00(const Junction& j) {
  if (!j.N.isLink() ||
      (j.E.subRoadType == sub::innerLink && j.N.subRoadType == sub::innerLink && j.turn <= 49)) {
    return 0;
  }
  const Edge* behind = j.linkRun().behind;
  return behind && !behind->isRoundabout() && fold(smoothTurn(j.E, *behind)) > 43 ? breaks : 0;
}

// N leads between a main road and its side road.
int TEMPLATE_CONTINUE_BREAK_CHN_02(const Junction& j) {
  const bool applies =
      j.next && (j.E.roadType == road::sideRoad) != (j.next->roadType == road::sideRoad) &&
      straightBranch(j.N, j.rel) &&
      j.logic.NamesMatch(j.E.length <= 50 ? j.last.names : j.E.names, j.next->names);
  return applies ? breaks : 0;
}

// The road changes its name.
int TEMPLATE_CONTINUE_BREAK_CHN_1(const Junction& j) {
  if (j.logic.altModeA || j.logic.NamesMatch(j.last.names, j.N.names) ||
      j.logic.NamesMatch(j.G.names, j.N.names)) {
    return 0;
  }
  return statusAtNewName(j, smoothTurn(j.G, j.N));
}

// It does so across an intersection.
int TEMPLATE_CONTINUE_BREAK_CHN_2(const Junction& j) {
  const Edge* behind = j.logic.altModeA ? nullptr : straightAcross(j);
  return behind && !j.logic.NamesMatch(j.last.names, behind->names) ? breaks : 0;
}

// The same road, and smooth.
int TEMPLATE_CONTINUE_CHN_0_HYBRID(const Junction& j) {
  return j.competing() == 0 && j.logic.NamesMatch(j.G.names, j.N.names) &&
         fold(smoothTurn(j.G, j.N)) <= 40;
}

// Over a crossing, straight or a little to the right.
int TEMPLATE_CONTINUE_CHN_1(const Junction& j) {
  return isCrossRoad(j) && spread(*j.A1) >= turnOf(j.G, j.N) && smoothTurn(j.G, j.N) <= 45;
}

// Past a side street.
int TEMPLATE_CONTINUE_CHN_2(const Junction& j) {
  const Fan* f = j.allowed;
  return f && !(f->isLink() && f->length <= 19) && spread(*f) >= 45 && j.turn <= 45 &&
         (f->nameMatch != Fan::AsBefore || j.similar()) &&
         shapeTurn(j.E, j.N) <= std::min(45, j.dev(*f));
}

// The same street, and straighter than the branch.
int TEMPLATE_CONTINUE_CHN_5(const Junction& j) {
  return j.U1 && spread(*j.U1) > 25 && j.turn <= 75 && j.sameText() &&
         (j.turn <= 11 || (!j.bfCont && j.turn < j.dev(*j.U1) && shapeTurn(j.E, j.N) <= 11));
}

// Out of a short turning link.
int TEMPLATE_CONTINUE_CHN_01_WOL(const Junction& j) {
  return j.turn <= 60 && j.E.subRoadType == sub::turnLink && j.E.length <= 54 && j.competing() == 0;
}

// That, or into an inner link that leads straight across.
int TEMPLATE_CONTINUE_CHN_01_HYBRID(const Junction& j) {
  return TEMPLATE_CONTINUE_CHN_01_WOL(j) ||
         (j.turn <= 60 && j.N.subRoadType == sub::innerLink &&
          (!j.next || turnOf(j.E, *j.next) <= 24) && j.competing() == 0);
}

// A bend without a junction.
int TEMPLATE_CONTINUE_CHN_03(const Junction& j) {
  return j.N.fans.empty() && fold(smoothTurn(j.G, j.N)) <= 85;
}

// The same road past one branch.
int TEMPLATE_CONTINUE_CHN_05(const Junction& j) {
  return j.only && j.N.functionClass == j.E.functionClass && j.turn <= 45 && j.similar() &&
         j.competing() == 0;
}

bool TemplateCHNContinue(const Junction& first) { return repeat(first.logic, continueOnce); }

}  // namespace ruvadav
