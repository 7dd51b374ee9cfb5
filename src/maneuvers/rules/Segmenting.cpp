/*
 * Gathers the route's edges, in order, into the segments of the shared LocalDataLogic. A new
 * segment is made from the last of its edges and then absorbs those before it, while a merge
 * absorbs edges into the segment at the back. Both go through mergeAt, which settles names and
 * class by the farthest absorbed edge before the length grows, since the name rules compare the
 * old length. U-turn segments skip that step and keep what their last edge gave them.
 */
#include "maneuvers/rules/Segmenting.h"

#include "maneuvers/names/ChineseWords.h"

namespace ruvadav {
namespace {

Segment& AddNewSegmentByEdge(LocalDataLogic& logic, int index) {
  const Edge& edge = logic.edges[index];
  Segment& segment = logic.segments.emplace_back();
  segment.roadClass = edge.roadClass;
  segment.speedLimit = edge.speedLimit;
  segment.functionClass = edge.functionClass;
  segment.length = edge.length;
  segment.firstEdge = index;
  segment.edgeCount = 1;
  segment.segmentFlags = {.hov = edge.hov,
                          .classMark = edge.classMark,
                          .tollBooth = edge.tollBooth,
                          .auxMark = edge.auxMark,
                          .leftHandTraffic = edge.leftHandTraffic};
  segment.names = edge.names;
  segment.signs = edge.signs;
  return segment;
}

void cover(Segment& segment, int index, const Edge& edge) {
  // A new segment starts from its last edge, so earlier ones must pull this back: with edges 4 to
  // 6 it goes from 6 to 4.
  segment.firstEdge = std::min(segment.firstEdge, index);
  ++segment.edgeCount;
  segment.length += edge.length;
  Segment::Flags& flags = segment.segmentFlags;
  // One edge without hov clears the flag, while the marks below stay once an edge has set them.
  // classMark is left to the callers.
  flags.hov &= edge.hov;
  flags.tollBooth |= edge.tollBooth;
  flags.auxMark |= edge.auxMark;
  flags.leftHandTraffic |= edge.leftHandTraffic;
}

// Poor names give way easily, good ones only on a short link: at a turn of 20, a well-named link
// 40 long takes the names of a well-named edge, but one 50 long keeps its own.
void AssignNewName(const LocalDataLogic& logic, Segment& segment, const Edge& edge) {
  const int turn = turnOf(logic.LastEdgeOf(segment), edge);
  const bool replace =
      logic.IsPoor(segment.names)
          ? segment.isRamp() || segment.isLink() || logic.fullModeC ||
                (turn <= 45 && segment.length <= 250)
          : segment.isLink() && segment.length <= 49 && !logic.IsPoor(edge.names) && turn <= 24;
  if (!replace) return;
  Names names = edge.names;
  appendExitNames(names, segment.names);
  segment.names = std::move(names);
}

bool namesStructure(const RUVADAV_NAME& name) {
  return name.text.ends_with(chinese::bridge) || name.text.ends_with(chinese::tunnel);
}

// The names that both have; failing that, the first list unless only the second names a street.
Names MergeName(const LocalDataLogic& logic, const Names& first, const Names& second) {
  Names common;
  const auto collect = [&](auto accept) {
    for (const RUVADAV_NAME& a : first) {
      for (const RUVADAV_NAME& b : second) {
        if (a.text == b.text && accept(a)) common.push_back(a);
      }
    }
  };
  // Shared names are passed over until one is neither a route number nor a structure; from then on
  // any is taken. Of a shared number, street and bridge, in that order, the street and the bridge
  // remain.
  collect([&](auto& name) {
    return !common.empty() || (!startsLikeRouteNumber(name) && !namesStructure(name));
  });
  if (common.empty() && !hasStreetName(first) && !hasStreetName(second)) {
    collect([](auto& name) { return !namesStructure(name); });
  }
  if (!common.empty()) return common;
  const bool secondIsBetter = !hasStreetName(first) && hasStreetName(second) &&
                              !namesStructure(second.front()) && !logic.IsUnnamed(second);
  return secondIsBetter ? second : first;
}

void CNAssignNewName(const LocalDataLogic& logic, Segment& segment, const Edge& edge) {
  const auto length = static_cast<std::uint32_t>(edge.length);
  const bool weak = logic.IsPoor(segment.names) || segment.isLink() ||
                    (segment.length <= length / 2 && !logic.IsPoor(edge.names));
  // The order decides whose names win when nothing is shared. A poorly named segment 100 long
  // yields to an edge of 25, but not to one of 24.
  segment.names = weak && length >= segment.length / 4
                      ? MergeName(logic, edge.names, segment.names)
                      : MergeName(logic, segment.names, edge.names);
}

void mergeClass(bool toBest, Segment& segment, const Edge& edge) {
  if (segment.roadClass == edge.roadClass) return;
  const bool higherFunction = edge.functionClass > segment.functionClass;
  const bool higherClass = edge.roadClass < segment.roadClass;
  // A smaller roadClass is the higher one. Links take over any differing class; other segments
  // need an edge that is higher in at least one of the two ranks.
  if (!segment.isLink() && !higherFunction && !higherClass) return;
  segment.functionClass = edge.functionClass;
  if (!toBest || segment.isLink()) {
    segment.roadClass = edge.roadClass;
  } else if (higherClass) {
    // Reads the names that mergeAt has just settled, so the class must come after them.
    const bool namedRamp = !higherFunction && segment.names.front().text == chinese::ramp;
    segment.roadClass = namedRamp ? std::uint8_t{ROAD_CLASS_RAMP} : edge.roadClass;
  }
}

void mergeAt(LocalDataLogic& logic, int first, int count) {
  // AddNewSegment arrives here with 0 when it takes a single edge.
  if (count < 1) return;
  Segment& segment = logic.segments.back();
  const Edge& farthest = logic.edges[first + count - 1];
  const bool toBest = logic.market.traits.mergesToBest;
  if (!sameText(segment, farthest)) {
    (toBest && logic.fullModeC ? CNAssignNewName : AssignNewName)(logic, segment, farthest);
  }
  mergeClass(toBest, segment, farthest);
  for (int i = first; i < first + count; ++i) {
    const Edge& edge = logic.edges[i];
    cover(segment, i, edge);
    // The edge keeps its signs: later steps ask it whether they stand at the segment's end.
    if (!logic.fullModeC || !edge.signs.empty()) segment.signs = edge.signs;
    appendExitNames(segment.names, edge.names);
  }
}

}  // namespace

void Merge(LocalDataLogic& logic, int count) { mergeAt(logic, logic.NextEdge(), count); }

void AddNewSegment(LocalDataLogic& logic, int count) {
  const int first = logic.NextEdge();
  if (first + count > logic.GetEdgeCount()) return;
  AddNewSegmentByEdge(logic, first + count - 1);
  // With next edge 4 and a count of 3, edge 6 has made the segment; 4 and 5 are absorbed now, and
  // 5 is the one compared for names and class.
  mergeAt(logic, first, count - 1);
}

void AddUTurnSegment(LocalDataLogic& logic, int count) {
  const int first = logic.NextEdge();
  if (first + count > logic.GetEdgeCount()) return;
  Segment& segment = AddNewSegmentByEdge(logic, first + count - 1);
  segment.turnIcon = 0;
  for (int i = first; i < first + count - 1; ++i) {
    cover(segment, i, logic.edges[i]);
    segment.segmentFlags.classMark |= logic.edges[i].classMark;
  }
}

// The lists must be two different ones, as `to` grows while `from` is read. Duplicates are kept.
void appendExitNames(Names& to, const Names& from) {
  std::ranges::copy_if(from, std::back_inserter(to), INameLogic::IsExitName);
}

}  // namespace ruvadav
