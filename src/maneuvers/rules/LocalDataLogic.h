#pragma once

#include <atomic>

#include "maneuvers/records/Angles.h"
#include "maneuvers/records/Records.h"
#include "maneuvers/rules/Market.h"

namespace ruvadav {

// All that one run of the generator works on. Runs share nothing, so they may overlap.
struct LocalDataLogic {
  Edges& edges;  // each has a name from the clean-up on
  Segments& segments;
  const RUVADAV_CONTEXT& context;
  const Market& market;  // the context's
  const std::atomic<bool>& abortFlag;
  const RUVADAV_ADDRESS* address = nullptr;
  const int mode = 0;  // RuvadavProxy tells what it is

  // These follow from the above.
  const INameLogic& nameLogic = market.names;
  const bool fullModeA = mode == 0, fullModeB = fullModeA, fullModeC = fullModeA;
  const bool altModeA = mode == 1, altModeB = altModeA;

  int GetEdgeCount() const { return static_cast<int>(edges.size()); }
  // The first edge that is in no segment yet.
  int NextEdge() const { return segments.empty() ? 0 : segments.back().endEdge(); }
  bool AtEnd() const { return NextEdge() >= GetEdgeCount(); }
  // Null behind the last edge.
  const Edge* GetEdge(int i) const { return i < GetEdgeCount() ? &edges[i] : nullptr; }
  const Edge& FirstEdgeOf(const Segment& segment) const { return edges[segment.firstEdge]; }
  const Edge& LastEdgeOf(const Segment& segment) const { return edges[segment.lastEdge()]; }

  // The first index from i on whose edge fails the test; the edge count when none does.
  template <typename Test>
  int Skip(int i, Test test) const {
    while (i < GetEdgeCount() && test(edges[i])) ++i;
    return i;
  }
  int SkipLinks(int i) const {
    return Skip(i, [](const Edge& each) { return each.isLink(); });
  }
  int SkipRamps(int i) const {
    return Skip(i, [](const Edge& each) { return each.isRamp(); });
  }
  int SkipSubType(int i, int type) const {
    return Skip(i, [type](const Edge& each) { return each.subRoadType == type; });
  }

  // The segment's last edge that is no junction link; its last edge when all are.
  const Edge& GetLastNoIntersectionEdge(const Segment& segment) const;
  // The rel between two segments, with the junction links at their ends left out.
  int CHNCalcTurnAngle(const Segment& from, const Segment& to) const;

  int RunLength(int first, int count) const;
  // How many edges from this one on continue one road; at least 1.
  int LikeRun(int first) const;
  // Whether ramps that join smoothly lead from this edge to a highway.
  bool LeadsToHighway(int first) const;

  bool IsPoor(const Names& names) const { return nameLogic.IsPoorName(names.front()); }
  bool IsUnnamed(const Names& names) const { return nameLogic.IsUnnamed(names.front()); }
  bool Similar(const Names& a, const Names& b) const {
    return nameLogic.SimilarName(a.front(), b.front(), false);
  }
  // Whether one of the first six names of each is similar; if so asked, a street name.
  bool SimilarFirstSix(const Names& a, const Names& b, bool onlyStreets = false) const;
  // The same, but where both have street names, route numbers do not count.
  bool NamesMatch(const Names& a, const Names& b) const;
  // Whether these may be the two sides of one road.
  bool AreSidesOfOneRoad(const Names& a, const Names& b) const;
};

// Indexes of the segment's edges that are no junction links; -1 when all are.
int GetFirstNonIntersectionIndex(const Edges& edges, const Segment& segment);
int GetLastNonIntersectionIndex(const Edges& edges, const Segment& segment);

// To which side a U-turn between two segments goes: positive to the left, negative to the right,
// 0 where that cannot be told.
double GetUTurnSide(const Edges& edges, const Segment& from, const Segment& to);

// Whether two edges or segments have the same first name.
template <typename A, typename B>
bool sameText(const A& a, const B& b) {
  return a.names.front().text == b.names.front().text;
}

bool hasStreetName(const Names& names);
// Chinese route numbers, which the map may file as street names.
bool startsLikeRouteNumber(const RUVADAV_NAME& name);

}  // namespace ruvadav
