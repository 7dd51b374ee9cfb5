/*
 * Answers questions about one piece of a route from lists that run side by side: `attributes` goes
 * by edge index and `navInfos` by segment index. Index lookups go through `at`, so a wrong index
 * ends in null or 0, while a segment's own edge indexes are used unchecked. Truncate therefore has
 * to cut the lists to matching lengths.
 */
#include "maneuvers/route/NavRoute.h"

#include <algorithm>

namespace micro {
namespace {

template <typename T>
T* at(std::vector<T>& list, int index) {
  return index >= 0 && index < std::ssize(list) ? &list[index] : nullptr;
}

template <typename T>
int append(std::vector<T>& to, const std::vector<T>& from) {
  to.insert(to.end(), from.begin(), from.end());
  return static_cast<int>(to.size());
}

}  // namespace

using namespace ruvadav;

Segment* NavRoute::GetSegmentAt(int segment) { return at(segments, segment); }

Edge* NavRoute::GetEdgeAt(int edge) { return at(edges, edge); }

QzAttribute* NavRoute::GetQzFeatIdAt(int edge) { return at(attributes, edge); }

int NavRoute::GetTmcIds(int edge, unsigned* ids, int capacity) {
  const QzAttribute* attribute = at(attributes, edge);
  // Without this a negative capacity would come back as a negative count.
  if (!attribute || capacity <= 0) return 0;
  const int count = std::min(capacity, static_cast<int>(attribute->tmcIds.size()));
  std::copy_n(attribute->tmcIds.begin(), count, ids);
  return count;
}

int NavRoute::GetJunctionView(int segment, std::vector<NavJunctionMedia>& views) {
  if (!at(segments, segment)) return 0;
  const auto& found = attributes[segments[segment].lastEdge()].junctionViews;
  // Answers 0 even if the caller's list already holds views; GetNavInfo gives that list's size
  // when a known segment adds nothing.
  return found.empty() ? 0 : append(views, found);
}

int NavRoute::GetNavInfo(int segment, std::vector<NavInfoItem>& items) {
  return at(navInfos, segment) ? append(items, navInfos[segment]) : 0;
}

int NavRoute::GetExit(int edge, RUVADAV_SIGNPOST& signpost) {
  const auto found = std::ranges::find(exits, edge, &RUVADAV_SIGNPOST::edgeIndex);
  return found == exits.end() ? 0 : append(signpost.signs, found->signs);
}

int NavRoute::GetCameraDataBySegment(int segment, int offset, std::vector<QZ_CAMERA>& cameras) {
  cameras.clear();
  const Segment* found = at(segments, segment);
  // Offsets count from the segment's first edge: with firstEdge 12 and edgeCount 3, offsets 0 to 2
  // reach edges 12 to 14.
  if (!found || offset < 0 || offset >= found->edgeCount) return 0;
  return append(cameras, attributes[found->firstEdge + offset].cameras);
}

int NavRoute::GetValidSegment(VALID_SEGMENT* three) {
  int count = 0;
  for (const int index : validSegments) {
    VALID_SEGMENT& entry = *three++;
    entry.index = index;
    // The entry's name stays as the caller left it.
    if (index < 0) continue;
    entry.name = segments[index].names.front().text;
    ++count;
  }
  return count;
}

void NavRoute::ChangeToWaypoint(int leg) {
  if (segments.empty()) return;
  Segment& last = segments.back();
  // The side survives one call; a second would find no destination type and fall to plain
  // TURN_WAYPOINT.
  last.turnType = last.turnType == TURN_DESTINATION_LEFT    ? TURN_WAYPOINT_LEFT
                  : last.turnType == TURN_DESTINATION_RIGHT ? TURN_WAYPOINT_RIGHT
                                                            : TURN_WAYPOINT;
  last.turnIcon = static_cast<std::uint8_t>(leg);
}

void NavRoute::Truncate(int segment) {
  // Read before the lists shrink, as this segment goes too. If segment 2 starts at edge 7, edges 0
  // to 6 and the exits below edge 7 remain.
  const int edge = segments[segment].firstEdge;
  segments.resize(segment);
  navInfos.resize(segment);
  edges.resize(edge);
  attributes.resize(edge);
  std::erase_if(exits, [edge](const RUVADAV_SIGNPOST& exit) { return exit.edgeIndex >= edge; });
}

}  // namespace micro
