#include "maneuvers/builder/Structures.h"

#include <algorithm>
#include <span>

#include "maneuvers/names/ChineseWords.h"

namespace micro {
namespace {

using namespace ruvadav;

// Only the first occurrence counts.
bool endsWith(const RUVADAV_NAME& name, std::string_view word) {
  return name.text.ends_with(word) && name.text.find(word) == name.text.size() - word.size();
}

struct Structure {
  int subRoadType;
  std::span<const std::string_view> words;
  RUVADAV_NAME::Special special;
  NavInfoItem::Kind passed, whole;
};

const Structure* structureOf(const Edge& edge) {
  static constexpr std::string_view tunnelWords[] = {chinese::tunnel, chinese::underpass};
  static constexpr std::string_view bridgeWords[] = {chinese::bridge};
  static constexpr Structure structures[] = {{sub::tunnel, tunnelWords, RUVADAV_NAME::Tunnel,
                                              NavInfoItem::Tunnel, NavInfoItem::NamedTunnel},
                                             {sub::bridge, bridgeWords, RUVADAV_NAME::Bridge,
                                              NavInfoItem::Bridge, NavInfoItem::NamedBridge}};
  const auto* found = std::ranges::find(structures, edge.subRoadType, &Structure::subRoadType);
  return found == std::end(structures) ? nullptr : found;
}

RUVADAV_NAME* FindSpecialName(Edge& edge, std::string_view word) {
  const auto found =
      std::ranges::find_if(edge.names, [&](auto& name) { return endsWith(name, word); });
  return found == edge.names.end() ? nullptr : &*found;
}

bool SetNameFlag(Edge& edge, const Structure& structure) {
  return std::ranges::any_of(structure.words, [&](std::string_view word) {
    RUVADAV_NAME* name = FindSpecialName(edge, word);
    if (name) name->special = structure.special;
    return name != nullptr;
  });
}

// Structures of one kind with little road between them are told once.
void AddEdgeFlag(NavRoute& route, std::size_t index) {
  const Segment& maneuver = route.segments[index];
  const Structure* current = nullptr;
  std::uint32_t metresSince = 0;
  for (int offset = 0; offset < maneuver.edgeCount; ++offset) {
    Edge& edge = route.edges[maneuver.firstEdge + offset];
    const Structure* structure = structureOf(edge);
    if (structure && structure != current && SetNameFlag(edge, *structure)) {
      route.navInfos[index].push_back({structure->passed, offset});
    }
    metresSince = structure ? 0 : metresSince + edge.length;
    if (structure || metresSince > maneuver.length / 16) current = structure;
  }
}

// Whether the maneuver is one named structure; it has been given that name then.
bool nameAfterStructure(NavRoute& route, std::size_t index) {
  Segment& maneuver = route.segments[index];
  int first = maneuver.firstEdge;
  if (route.edges[first].isLink() && first + 1 < route.GetEdgeCount()) ++first;
  const Structure* structure = structureOf(route.edges[first]);
  if (!structure) return false;
  for (int i = first + 1; i < maneuver.endEdge(); ++i) {
    const bool isLastLink = i == maneuver.lastEdge() && route.edges[i].isLink();
    if (structureOf(route.edges[i]) != structure && !isLastLink) return false;
  }
  Names names;
  for (const std::string_view word : structure->words) {
    if (const RUVADAV_NAME* name = FindSpecialName(route.edges[first], word))
      names.push_back(*name);
  }
  if (names.empty()) return false;
  maneuver.names = std::move(names);
  AddEdgeFlag(route, index);
  for (NavInfoItem& item : route.navInfos[index]) {
    if (item.kind == structure->passed) item.kind = structure->whole;
  }
  return true;
}

}  // namespace

void ParseEdgeSpecialFlag(NavRoute& route) {
  const auto namesStructure = [](const RUVADAV_NAME& name) {
    return endsWith(name, chinese::bridge) || endsWith(name, chinese::tunnel);
  };
  for (std::size_t i = 0; i < route.segments.size(); ++i) {
    Names& names = route.segments[i].names;
    if (nameAfterStructure(route, i) || names.empty()) continue;
    const bool toldByName = (names.size() == 1 && endsWith(names[0], chinese::bridge)) ||
                            endsWith(names[0], chinese::tunnel) ||
                            endsWith(names[0], chinese::underpass);
    if (!toldByName) AddEdgeFlag(route, i);
    if (!std::ranges::all_of(names, namesStructure)) std::erase_if(names, namesStructure);
  }
}

}  // namespace micro
