/*
 * Merges the pieces of one area and joins their boundary stretches, pairs of point numbers, into
 * longer ones. Group only collects holes and stretches; ConnectEntryExitPairs then checks, sorts
 * and joins them ring by ring. Point numbers run on through all rings of the area, so a table of
 * ring ends tells which ring a point is on.
 */
#include "mapdb/query/PolygonPart.h"

#include <algorithm>

namespace Qz::MapDb {

namespace {

// The stretch runs past the ring's last point and on from its first. Equal ends count as wrapping
// too.
bool wraps(const EntryExitPair& stretch) { return stretch.entry >= stretch.exit; }

// Joins the stretches of one ring, which come in the order of their entries. False when together
// they cover the whole ring.
bool joinRing(const EntryExitPair* pair, const EntryExitPair* end,
              std::vector<EntryExitPair>& joined) {
  // Needs at least one stretch, as the first is read unchecked.
  joined.clear();
  EntryExitPair current = *pair;
  for (++pair; pair != end; ++pair) {
    if (wraps(current)) {
      // A plain stretch that begins later lies within it.
      if (!wraps(*pair)) continue;
      current.exit = std::max(current.exit, pair->exit);
      if (current.exit >= current.entry) return false;
    } else if (!wraps(*pair)) {
      if (pair->entry > current.exit) {
        joined.push_back(current);
        current = *pair;
      } else {
        current.exit = std::max(current.exit, pair->exit);
      }
    } else if (pair->entry > current.exit) {
      if (pair->exit < current.entry) {
        joined.push_back(current);
        current = *pair;
      } else {
        // The new stretch reaches round into the current one: {1, 5} and {8, 2} become {8, 5}.
        current = {pair->entry, std::max(pair->exit, current.exit)};
      }
    } else {
      // It begins within the current stretch, so the ring is closed if it also reaches round to
      // that one's entry: {2, 6} with {5, 3} covers all, with {5, 1} it gives {2, 1}.
      if (pair->exit >= current.entry) return false;
      current.exit = pair->exit;
    }
  }
  // A last stretch that wraps may reach round into the first ones.
  if (wraps(current)) {
    auto reached = joined.begin();
    // All stretches in joined are plain and ascend, so the first one out of reach ends the search.
    // With {1, 2}, {5, 6} and a last {8, 3}, the first is swallowed and {5, 6}, {8, 3} remain.
    for (; reached != joined.end() && current.exit >= reached->entry; ++reached)
      current.exit = std::max(current.exit, reached->exit);
    joined.erase(joined.begin(), reached);
  }
  joined.push_back(current);
  return true;
}

}  // namespace

uint32_t PointIndex2RingIndex(const uint32_t* ends, uint32_t ringCount, uint32_t point) {
  // Finds the first end greater than the point, so the ends must ascend: with {4, 10}, point 3
  // gives 0, point 4 gives 1 and point 10 gives 2, the ring count.
  return static_cast<uint32_t>(std::upper_bound(ends, ends + ringCount, point) - ends);
}

bool PolygonPart::Group(const PolygonPart& other) {
  if (other.reference != reference) return false;
  if (cellType != other.cellType) cellType = 1;
  holes.insert(holes.end(), other.holes.begin(), other.holes.end());
  std::sort(holes.begin(), holes.end());
  pairs.insert(pairs.end(), other.pairs.begin(), other.pairs.end());
  return true;
}

bool PolygonPart::ConnectEntryExitPairs(const uint32_t* ends, uint32_t ringCount) {
  const auto ringOf = [&](uint32_t point) { return PointIndex2RingIndex(ends, ringCount, point); };
  // These checks come before any change, and they keep ends[ring] below within the table.
  for (const uint32_t hole : holes)
    if (hole >= ringCount) return false;
  for (const EntryExitPair& pair : pairs)
    if (ringOf(pair.entry) == ringCount || ringOf(pair.entry) != ringOf(pair.exit)) return false;

  std::sort(pairs.begin(), pairs.end(),
            [](const EntryExitPair& a, const EntryExitPair& b) { return a.entry < b.entry; });
  std::vector<EntryExitPair> all, joined;
  for (size_t first = 0, next; first < pairs.size(); first = next) {
    const uint32_t ring = ringOf(pairs[first].entry);
    for (next = first + 1; next < pairs.size() && pairs[next].entry < ends[ring];) ++next;
    if (joinRing(&pairs[first], pairs.data() + next, joined)) {
      all.insert(all.end(), joined.begin(), joined.end());
    } else if (ring == 0) {
      // Ring 0 has the lowest points and so comes first: holes has not grown yet, and pairs keeps
      // its sorted but unjoined stretches.
      partial = false;
      return true;
    } else {
      holes.push_back(ring);
    }
  }
  pairs = std::move(all);
  return true;
}

}  // namespace Qz::MapDb
