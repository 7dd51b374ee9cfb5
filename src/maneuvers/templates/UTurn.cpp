#include <algorithm>
#include <cmath>

#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

// In the units of the points, as if they lay in a plane.
double distanceToPiece(const RUVADAV_POINT& point, const RUVADAV_POINT& a, const RUVADAV_POINT& b) {
  const double dx = 1.0 * b.longitude - a.longitude, dy = 1.0 * b.latitude - a.latitude;
  const double x = 1.0 * point.longitude - a.longitude, y = 1.0 * point.latitude - a.latitude;
  const double share = a == b ? 0 : std::clamp((x * dx + y * dy) / (dx * dx + dy * dy), 0.0, 1.0);
  return std::hypot(x - share * dx, y - share * dy);
}

// Whether the rels along `count` junction links add up to one swing to the left.
bool swingsLeft(const Junction& j, int count) {
  const int entry = relOf(j.G, j.N);
  if (within(entry, 46, 179)) return false;
  int sum = entry <= 179 ? -entry : entry;
  for (int i = j.n; i < j.n + count; ++i) {
    const Edge &link = j.logic.edges[i], &after = j.logic.edges[i + 1];
    const int curve = norm(link.endHeading - link.startHeading), rel = relOf(link, after);
    if (within(curve, 181, 334)) sum += curve;
    if (after.fans.empty()) continue;
    if (within(rel, 26, 179)) return false;
    sum += rel > 179 ? rel : -rel;
  }
  return sum > 500;
}

// The same to the right, where traffic keeps left.
bool swingsRight(const Junction& j, int count) {
  const int entry = relOf(j.G, j.N);
  if (within(entry, 181, 314)) return false;
  int sum = entry > 180 ? -entry : entry;
  for (int i = j.n; i < j.n + count; ++i) {
    const Edge& link = j.logic.edges[i];
    const int curve = norm(link.endHeading - link.startHeading);
    const int rel = relOf(link, j.logic.edges[i + 1]);
    if (within(curve, 26, 179)) sum += curve;
    if (within(rel, 181, 334)) return false;
    sum += rel > 180 ? -rel : rel;
  }
  return within(sum, 151, 209);
}

// For TEMPLATE_U_TURN_1. Links that still run straight on belong to the way before the turn.
void turnOverLinks(const Junction& j, int count) {
  LocalDataLogic& logic = j.logic;
  const int end = j.n + count, like = logic.LikeRun(j.n);
  j.last.turnType = TURN_U_TURN;
  if (sameText(j.G, j.N) && turnOf(j.G, j.N) <= 24 && like > 1 && j.N.length <= 119) {
    Merge(logic, like);
  }
  if (!logic.fullModeB) return AddUTurnSegment(logic, end - logic.NextEdge());
  AddUTurnSegment(logic, logic.LikeRun(logic.NextEdge()));
  // Also when it is the route's last edge, or the swing into it would be told as another turn.
  AddUTurnSegment(logic, 1);
}

}  // namespace

void startAfterUTurn(const Junction& j, int count) { AddUTurnSegment(j.logic, count); }

void makeUTurn(const Junction& j, int count) { startAfterUTurn(j, j.say(TURN_U_TURN, count)); }

void crossMedian(const Junction& j, int count) {
  if (j.logic.fullModeB &&
      j.logic.AreSidesOfOneRoad(j.E.names, j.logic.edges[j.n + count - 1].names)) {
    AddUTurnSegment(j.logic, count - 1);
    count = 1;
  }
  AddUTurnSegment(j.logic, count);
}

int uTurnAtOrigin(const Junction& j) {
  return j.last.firstEdge == 0 && j.last.isLink() && within(j.rel, 185, 210);
}

// Back along the same road.
int TEMPLATE_U_TURN_0(const Junction& j) {
  const auto &in = j.E.points, &out = j.N.points;
  if (j.last.isHighwayOrRamp() && (j.E.length < 50 || j.E.isHighwayOrRamp())) return 0;
  if (in.size() < 2 || out.size() < 2 || in.back() != out.front()) return 0;
  if (j.last.edgeCount > 1) return std::equal(in.begin(), in.end(), out.rbegin(), out.rend());
  // The first edge of a route is cut off at the origin.
  return in.end()[-2] == out[1] ||
         (in.size() == 2 && j.turn > 160 && j.E.roadType == j.N.roadType &&
          j.E.functionClass == j.N.functionClass && j.sameText() &&
          distanceToPiece(in.front(), out[0], out[1]) <= 5);
}

// Over junction links.
int TEMPLATE_U_TURN_1(const Junction& j) {
  if (!j.N.isLink()) return 0;
  const auto run = j.linkRun();
  const bool applies =
      run.behind && turnOf(j.G, *run.behind) >= 140 &&
      j.logic.AreSidesOfOneRoad(j.G.names, run.behind->names) &&
      (j.last.segmentFlags.leftHandTraffic ? swingsRight : swingsLeft)(j, run.count);
  return applies ? run.count + 1 : 0;
}

// Left and left again, from one carriageway to the other.
int TEMPLATE_U_TURN_2(const Junction& j) {
  if (!j.E.oneWay || !j.N.oneWay || !within(j.rel, 225, 315) || j.N.length > 50) return 0;
  const auto run = j.likeRun();
  const Edge* back = run.behind;
  if (!back || run.metres > 50 || !within(relOf(run.tail, *back), 225, 315) ||
      turnOf(j.E, *back) <= 160) {
    return 0;
  }
  if (j.logic.AreSidesOfOneRoad(j.E.names, back->names)) return j.say(TURN_U_TURN, run.count + 1);
  if (nearestUsable(*back)) return 0;
  return j.say(relOf(j.E, *back) <= 194 ? TURN_U_TURN : TURN_SHARP_LEFT, run.count + 1);
}

// Around a turning loop.
int TEMPLATE_U_TURN_3(const Junction& j) {
  if (!j.E.isLocal() || !j.N.isLocal() || !j.N.oneWay || j.N.points.empty()) return 0;
  const auto closes = [&](const Edge& edge) {
    return !edge.points.empty() && edge.points.back() == j.N.points.front();
  };
  if (j.N.points.size() > 3 && closes(j.N) && j.N.length <= 199) return 1;
  int metres = j.N.length;
  for (int i = j.n + 1; const Edge* edge = j.logic.GetEdge(i); metres += edge->length, ++i) {
    if (metres > 200 || !edge->fans.empty() || !sameText(j.N, *edge)) break;
    if (closes(*edge)) return i - j.n + (j.logic.GetEdge(i + 1) ? 2 : 1);
  }
  return 0;
}

// Where two carriageways meet in a point.
int TEMPLATE_U_TURN_5(const Junction& j) {
  return j.turn > 131 && !j.last.isHighwayOrRamp() && j.sameText() &&
         fold(relOfEnds(j.E, j.N)) > 144 && j.E.functionClass == j.N.functionClass && j.E.oneWay &&
         j.N.oneWay;
}

bool TemplateUTurn(const Junction& j) {
  return applyFirst(j, {{uTurnAtOrigin, makeUTurn},
                        {TEMPLATE_U_TURN_0, makeUTurn},
                        {TEMPLATE_U_TURN_1, turnOverLinks},
                        {TEMPLATE_U_TURN_2, crossMedian},
                        {TEMPLATE_U_TURN_3, makeUTurn},
                        {TEMPLATE_U_TURN_5, makeUTurn}});
}

}  // namespace ruvadav
