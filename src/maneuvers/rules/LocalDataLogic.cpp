/*
 * Measures stretches of the route and compares names for the rules, without changing edges or
 * segments. The angle between segments and the side of a U-turn both rest on the finders that skip
 * junction links, and LikeRun rests on continuesRoad. The name tests run `anyPair` over two lists
 * and leave the verdict on a pair to `nameLogic`; an empty list matches nothing there.
 */
#include "maneuvers/rules/LocalDataLogic.h"

#include <span>

#include "maneuvers/rules/Branches.h"

namespace ruvadav {
namespace {

using NameSpan = std::span<const RUVADAV_NAME>;

NameSpan firstSix(const Names& names) {
  return {names.data(), std::min<std::size_t>(names.size(), 6)};
}

template <typename Test>
bool anyPair(NameSpan first, NameSpan second, Test test) {
  for (const RUVADAV_NAME& a : first) {
    for (const RUVADAV_NAME& b : second) {
      if (test(a, b)) return true;
    }
  }
  return false;
}

bool continuesRoad(const Edge& from, const Edge& to) {
  if (from.roadClass != to.roadClass) return false;
  // Has to stand before the next test, which follows nearestFan's pointer, null without branches.
  if (to.fans.empty()) return shapeTurn(from, to) <= 60;
  // Where there are branches the bend may be 20 at most, and the nearest must leave at 60 to 120:
  // one at 40 ends the run.
  return from.functionClass == to.functionClass && sameText(from, to) &&
         within(spread(*nearestFan(to)), 60, 120) && shapeTurn(from, to) <= 20;
}

}  // namespace

int GetFirstNonIntersectionIndex(const Edges& edges, const Segment& segment) {
  for (int i = segment.firstEdge; i < segment.endEdge(); ++i) {
    if (!edges[i].isLink()) return i;
  }
  return -1;
}

int GetLastNonIntersectionIndex(const Edges& edges, const Segment& segment) {
  for (int i = segment.lastEdge(); i >= segment.firstEdge; --i) {
    if (!edges[i].isLink()) return i;
  }
  return -1;
}

double GetUTurnSide(const Edges& edges, const Segment& from, const Segment& to) {
  const int before = GetLastNonIntersectionIndex(edges, from);
  const int after = GetFirstNonIntersectionIndex(edges, to);
  // Also keeps an index of -1 from the lookups below.
  if (from.isLink() || to.isLink() || before < 0 || after < 0) return 0;
  const auto &in = edges[before].points, &out = edges[after].points;
  return in.size() < 2 || out.size() < 2 ? 0 : leftness(in.end()[-2], in.back(), out[1]);
}

bool hasStreetName(const Names& names) {
  return std::ranges::any_of(names, [](auto& name) { return name.kind == RUVADAV_NAME::Street; });
}

bool startsLikeRouteNumber(const RUVADAV_NAME& name) {
  return name.text.starts_with('G') || name.text.starts_with('S') || name.text.starts_with('X');
}

const Edge& LocalDataLogic::GetLastNoIntersectionEdge(const Segment& segment) const {
  const int found = GetLastNonIntersectionIndex(edges, segment);
  return edges[found < 0 ? segment.lastEdge() : found];
}

int LocalDataLogic::CHNCalcTurnAngle(const Segment& from, const Segment& to) const {
  // By sub road type: long links have been given the class of a local road.
  int before = from.lastEdge();
  while (before >= from.firstEdge &&
         isOneOf(edges[before].subRoadType, {sub::turnLink, sub::innerLink})) {
    --before;
  }
  const int after = GetFirstNonIntersectionIndex(edges, to);
  // When the walk back passes the whole segment, its last edge serves instead: for edges 4 to 6,
  // `before` ends at 3 and edge 6 is taken.
  return smoothTurn(edges[before < from.firstEdge ? from.lastEdge() : before],
                    edges[after < 0 ? to.firstEdge : after]);
}

int LocalDataLogic::RunLength(int first, int count) const {
  int metres = 0;
  for (int i = first; i < first + count; ++i) metres += edges[i].length;
  return metres;
}

int LocalDataLogic::LikeRun(int first) const {
  // Compares neighbours, not the first edge with the rest: within one road class and without
  // branches, three bends of 50 still make one run of four edges.
  int end = first + 1;
  while (end < GetEdgeCount() && continuesRoad(edges[end - 1], edges[end])) ++end;
  return end - first;
}

bool LocalDataLogic::LeadsToHighway(int first) const {
  for (int i = first; i < GetEdgeCount(); ++i) {
    // The first edge that is no ramp decides, so a highway at `first` itself answers true.
    if (!edges[i].isRamp()) return edges[i].isHighway();
    // A bend above 60 ends the search even if the next edge is the highway.
    if (GetEdge(i + 1) && turnOf(edges[i], edges[i + 1]) > 60) break;
  }
  return false;
}

bool LocalDataLogic::SimilarFirstSix(const Names& a, const Names& b, bool onlyStreets) const {
  return anyPair(firstSix(a), firstSix(b), [&](auto& x, auto& y) {
    return nameLogic.SimilarName(x, y, onlyStreets, true, false);
  });
}

bool LocalDataLogic::NamesMatch(const Names& a, const Names& b) const {
  const auto isStreet = [](const RUVADAV_NAME& name) {
    return name.kind == RUVADAV_NAME::Street && !startsLikeRouteNumber(name);
  };
  if (std::ranges::none_of(a, isStreet) || std::ranges::none_of(b, isStreet))
    return SimilarFirstSix(a, b);
  // A shared number no longer helps: {G2, Long Street} and {G2, Mill Road} do not match by G2. Had
  // one list held G2 alone, the numbers would have been compared above.
  return anyPair(firstSix(a), firstSix(b), [&](auto& x, auto& y) {
    return !startsLikeRouteNumber(x) && !startsLikeRouteNumber(y) &&
           nameLogic.SimilarName(x, y, true, true, false);
  });
}

bool LocalDataLogic::AreSidesOfOneRoad(const Names& a, const Names& b) const {
  // Poorness is judged by the first names, while the pairs run over the whole lists, not the first
  // six.
  return (IsPoor(a) && IsPoor(b)) ||
         anyPair(a, b, [&](auto& x, auto& y) { return nameLogic.SimilarName(x, y, true); });
}

}  // namespace ruvadav
