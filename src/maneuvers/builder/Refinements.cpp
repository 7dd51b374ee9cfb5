#include "maneuvers/builder/Refinements.h"

#include <optional>

#include "maneuvers/builder/Structures.h"
#include "maneuvers/names/ChineseWords.h"
#include "maneuvers/names/Text.h"
#include "maneuvers/processors/Processors.h"

namespace micro {
namespace {

using namespace ruvadav;

void absorbIntoNext(Segments& segments, std::size_t index, bool copyAttributes = false) {
  MergeTwoSegments(segments[index], segments[index + 1], copyAttributes);
  segments.erase(segments.begin() + index);
}

// The rels of the ways that a driver may take for this turn.
std::optional<std::pair<int, int>> twinWindow(const Edges& edges, const Segment& turn,
                                              const Segment& next) {
  switch (turn.turnType) {
    case TURN_RIGHT:
      return {{45, 135}};
    case TURN_SHARP_RIGHT:
      return {{90, 180}};
    case TURN_SHARP_LEFT:
      return {{225, 270}};
    case TURN_LEFT:
      return {{225, 315}};
    case TURN_U_TURN_OTHER_SIDE:
      return {{135, 190}};
    case TURN_U_TURN:
      if (GetUTurnSide(edges, turn, next) != 0) return {{170, 225}};
  }
  return {};
}

void markTwinTurn(NavRoute& route, std::size_t index) {
  const Segment &turn = route.segments[index], &next = route.segments[index + 1];
  const auto window = twinWindow(route.edges, turn, next);
  if (!window) return;
  int onLeft = 0, onRight = 0;
  for (const Edge& edge : std::span(route.edges).subspan(next.firstEdge, next.edgeCount)) {
    for (const Fan& fan : edge.fans) {
      if (fan.isAllowed() && fan.subRoadType != sub::innerLink &&
          (edge.isLink() || spread(fan) <= 44) &&
          within(relTurn(route.GetLastEdge(turn), edge, fan), window->first, window->second)) {
        ++(fan.angle > 179 ? onLeft : onRight);
      }
    }
    if (!edge.isLink()) break;
  }
  if (onLeft + onRight == 0) return;
  route.navInfos[index].push_back({NavInfoItem::TwinTurn, keepAmong(onLeft, onRight)});
}

void HandleNonMergeTwinTurn(NavRoute& route) {
  for (std::size_t i = 0; i + 1 < route.segments.size(); ++i) markTwinTurn(route, i);
}

void HandleTwinTurn(NavRoute& route) {
  Segments& segments = route.segments;
  for (std::size_t i = 1; i + 1 < segments.size(); ++i) {
    const Segment& next = segments[i + 1];
    if (!segments[i].isRamp() || segments[i].length > 5 || next.isRoundabout() || next.isHighway())
      continue;
    route.navInfos[i - 1].push_back({NavInfoItem::MergedTwinTurn, -1});
    segments[i - 1].segmentFlags.tightTurn = false;
    ++i;
  }
}

// In Shanghai, the name counts where the way leads up to a highway or into a service road.
bool hasStrongName(NavRoute& route, std::size_t index) {
  const Segment &maneuver = route.segments[index], &next = route.segments[index + 1];
  const auto& admins = route.GetFirstEdge(next).admins;
  if (admins.empty() || admins[0].states.empty() || admins[0].states[0] != chinese::shanghai)
    return false;
  const bool fromStreet = !maneuver.isHighwayOrRamp();
  const bool toHighway = fromStreet && IsGotoHighway(route.segments, index);
  const bool inTheOpen = route.GetLastEdge(maneuver).subRoadType != sub::tunnel;
  if (next.isRamp()) return toHighway;
  if (next.roadClass == ROAD_CLASS_SERVICE) return inTheOpen;
  int metres = 0;
  for (const Edge& edge : std::span(route.edges).subspan(next.firstEdge, next.edgeCount)) {
    if ((edge.isRamp() && toHighway) || (edge.roadClass == ROAD_CLASS_SERVICE && inTheOpen))
      return true;
    if (!edge.isLink() && !(edge.isRamp() && fromStreet)) metres += edge.length;
    if (metres > 90) break;
  }
  return false;
}

void HandleStrongName(NavRoute& route) {
  for (std::size_t i = 0; i + 1 < route.segments.size(); ++i) {
    if (hasStrongName(route, i)) route.navInfos[i].push_back({NavInfoItem::StrongName, 1});
  }
}

void HandleTollStation(std::span<const Relations> relations, NavRoute& route) {
  for (const Segment& segment : route.segments) {
    for (int i = segment.firstEdge; i < segment.lastEdge(); ++i) {
      route.edges[i].tollBooth = related(relations[i].tollBooths, relations[i + 1].tollBooths,
                                         [](auto& a, auto& b) { return a.role != b.role; });
    }
  }
}

void HandleExitType(NavRoute& route) {
  for (RUVADAV_SIGNPOST& exit : route.exits) {
    for (RUVADAV_SIGN& sign : exit.signs) {
      sign.signKind = contains(sign.text, chinese::serviceArea)  ? RUVADAV_SIGN::ServiceArea
                      : contains(sign.text, chinese::expressway) ? RUVADAV_SIGN::HighwayDirection
                                                                 : RUVADAV_SIGN::OrdinaryExit;
      Edge* after = route.GetEdgeAt(exit.edgeIndex + 1);
      if (after && sign.signKind == RUVADAV_SIGN::ServiceArea) after->afterServiceArea = true;
    }
  }
}

// The three longest roads so far, the longest first.
class Ranking {
 public:
  struct Entry {
    int index = -1;
    std::uint32_t length = 0;
    std::string_view name = {};
  };

  void offer(Entry road) {
    const auto isSame = [&](const Entry& entry) {
      return entry.index >= 0 && entry.name == road.name;
    };
    Entry &first = entries[0], &second = entries[1], &third = entries[2];
    if (road.index == first.index + 1) {
      const auto same = std::ranges::find_if(entries, isSame);
      if (same != entries.end()) road.length += same->length;
    }
    const auto replaceSecond = [&](const Entry& entry) {
      if (second.index >= 0 && !isSame(second)) third = second;
      second = entry;
    };
    if (road.length > first.length) {
      if (first.index >= 0 && !isSame(first)) replaceSecond(first);
      first = road;
    } else if (road.length > second.length && !isSame(first)) {
      replaceSecond(road);
    } else if (road.length > third.length && !isSame(first) && !isSame(second)) {
      third = road;
    }
  }

  std::array<Entry, 3> entries;
};

}  // namespace

void MergeExtraSegment(NavRoute& route, Passing waypoints) {
  Segments& segments = route.segments;
  if (segments.size() >= 2 && segments.front().length == 0 && !waypoints.atStart &&
      !isOneOf(segments.front().turnType, {TURN_U_TURN, TURN_U_TURN_OTHER_SIDE})) {
    absorbIntoNext(segments, 0);
  }
  // A destination at a corner, or as near to it as a place is rounded, lies on the road that leads
  // there, not on the one behind it.
  if (segments.size() >= 2 && segments.back().length <= 1 && !waypoints.atEnd) {
    absorbIntoNext(segments, segments.size() - 2, true);
    segments.back().segmentFlags.tightTurn = false;
  }
}

void AddNavInfo(std::span<const Relations> relations, NavRoute& route) {
  route.navInfos.assign(route.segments.size(), {});
  HandleNonMergeTwinTurn(route);
  HandleTwinTurn(route);
  ParseEdgeSpecialFlag(route);
  HandleStrongName(route);
  HandleTollStation(relations, route);
  HandleExitType(route);
}

void AddExtraTurnType(NavRoute& route) {
  for (std::size_t i = 0; i + 1 < route.segments.size(); ++i) {
    Segment& ring = route.segments[i];
    if (!ring.isRoundabout() || ring.turnType == TURN_ENTER_ROUNDABOUT) continue;
    int metres = 0;
    for (const Edge& edge : std::span(route.edges).subspan(ring.firstEdge, ring.edgeCount)) {
      if (edge.isRoundabout()) metres += edge.length;
    }
    if (metres > 20) ring.turnType = TURN_EXIT_ROUNDABOUT;
  }
}

void AddSummary(NavRoute& route) {
  Ranking ranking;
  for (int i = 0; i < route.GetSegmentCount(); ++i) {
    const Segment& road = route.segments[i];
    if (road.isRamp() || road.names.empty() || road.names.front().text == chinese::unnamedRoad)
      continue;
    ranking.offer({i, road.length, road.names.front().text});
  }
  std::ranges::transform(ranking.entries, route.validSegments.begin(), &Ranking::Entry::index);
}

}  // namespace micro
