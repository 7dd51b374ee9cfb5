// The passes over the edges, before there are segments.
#include <functional>

#include "maneuvers/names/ChineseWords.h"
#include "maneuvers/names/Text.h"
#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

using Name = RUVADAV_NAME;

// The number is checked before the highway: "US-101" is both to AmericanNameLogic and ends up in
// NumberClass.
void SetNameType(const INameLogic& logic, Names& names) {
  for (Name& name : names) {
    name.nameClass = name.kind == Name::RouteNumber || logic.IsRouteNumber(name) ? Name::NumberClass
                     : logic.IsHighwayName(name) ? Name::HighwayClass
                                                 : Name::OtherClass;
  }
}

// The order of the nameClass values decides which names lead; within a class, the names keep their
// order.
void OptimizeHighwayNames(Names& names) { std::ranges::stable_sort(names, {}, &Name::nameClass); }

// The counterpart for local roads: numbers go behind all other names.
void OptimizeLocalNames(Names& names) {
  std::stable_partition(names.begin(), names.end(),
                        [](auto& name) { return name.nameClass != Name::NumberClass; });
}

bool isKnownByNumber(const LocalDataLogic& logic, int index) {
  const Edge& edge = logic.edges[index];
  if (edge.isRamp()) return logic.LeadsToHighway(index);
  return edge.isHighway() || edge.functionClass > (edge.roadClass == ROAD_CLASS_SERVICE ? 3 : 4);
}

bool endsWithOneOf(const Name& name, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](auto word) { return name.text.ends_with(word); });
}

void HandleFRoadAndRampName(Edge& edge) {
  using namespace chinese;
  if (edge.isRamp()) {
    if (edge.names.empty()) edge.names.push_back({ramp});
  } else if (edge.roadType == road::sideRoad) {
    if (edge.names.empty()) edge.names.emplace_back();
    for (Name& name : edge.names) {
      // CHNNameLogic::IsSimilar strips this ending again to match a side road with its main road.
      // Names that already end in a word for a side road, bridge or tunnel are left alone.
      if (name.kind == Name::Street && !endsWithOneOf(name, {sideRoad, sideWay, bridge, tunnel})) {
        name.text += sideRoad;
      }
    }
  }
}

// Of each kind of name, those stay that the highway still has on the next edge, if there are any.
void HandleHighwayName(Names& names, const Names& next) {
  Names kept;
  std::vector<bool> matched(next.size());
  unsigned sharedKinds = 0;
  const auto namesStructure = [](const Name& name) {
    return endsWithOneOf(name, {chinese::bridge, chinese::tunnel, chinese::underpass});
  };
  for (const Name& name : names) {
    // Names of bridges and tunnels stay whatever the next edge is called, and do not count as
    // shared.
    if (namesStructure(name)) {
      kept.push_back(name);
      continue;
    }
    for (std::size_t i = 0; i < next.size(); ++i) {
      if (matched[i] || next[i].text != name.text) continue;
      kept.push_back(name);
      matched[i] = true;
      sharedKinds |= 1u << name.kind;
    }
  }
  // Kinds without a shared name keep theirs. With streets A and B here and only B on the next
  // edge, A goes, but a route number that the next edge lacks stays.
  for (const Name& name : names) {
    if (name.kind > Name::RouteNumber || sharedKinds >> name.kind & 1 || namesStructure(name))
      continue;
    kept.push_back(name);
    if (names.size() == 1 && name.kind == Name::Alternative) kept.back().kind = Name::Street;
  }
  // If nothing was kept, the old names stay, so the edge doesn't lose its last name.
  if (!kept.empty()) names = std::move(kept);
}

// Measures the turn between the roads on both sides of the links, not along the links. Between
// roads of the same name, 130 is enough; otherwise it takes 160. Without a road on either side, it
// is no U-turn.
bool IsUsedToUturn(const LocalDataLogic& logic, int index) {
  int before = index;
  while (before >= 0 && logic.edges[before].isLink()) --before;
  const Edge* after = logic.GetEdge(logic.SkipLinks(index));
  if (before < 0 || !after) return false;
  const Edge& from = logic.edges[before];
  return fold(relOfEnds(from, *after)) >= (sameText(from, *after) ? 130 : 160);
}

Name nameFrom(const RUVADAV_SIGN& sign) {
  return {.text = sign.text, .kind = sign.kind, .tag = sign.tag, .parts = sign.parts};
}

void AssignNameBySign(const LocalDataLogic& logic, const Names& signs, Edge& edge) {
  // A road with a good name of its own takes nothing but exit numbers from the signs. Ramps and
  // poorly named roads have their names replaced.
  if (!logic.IsPoor(edge.names) && !edge.isRamp()) {
    for (const RUVADAV_SIGN& sign : signs) {
      if (sign.kind == Name::ExitNumber) edge.names.push_back(nameFrom(sign));
    }
    return;
  }
  Names names;
  for (const RUVADAV_SIGN& sign : signs) {
    if (logic.market.traits.exitSignsName || sign.signKind != Name::OrdinaryExit) {
      names.push_back(nameFrom(sign));
    }
  }
  if (!names.empty()) edge.names = std::move(names);
  // Exit names go to the back, so that a road name leads wherever there is one.
  std::stable_partition(edge.names.begin(), edge.names.end(), std::not_fn(INameLogic::IsExitName));
}

// Brings to the front the name that a road further on has too.
bool GetMatchName(const INameLogic& logic, Names& names, Names& later, bool adjacent) {
  for (Name& wanted : later) {
    if (INameLogic::IsExitName(wanted)) continue;
    // An equal text is preferred. A merely similar name is replaced by the later one, so that both
    // edges spell it alike.
    auto found = std::ranges::find_if(
        names, [&](const Name& name) { return equalWithoutCase(name.text, wanted.text); });
    if (found == names.end()) {
      found = std::ranges::find_if(
          names, [&](const Name& name) { return logic.SimilarName(name, wanted, false); });
      if (found == names.end()) continue;
      *found = wanted;
    }
    std::swap(*found, names.front());
    // On the very next edge, the shared name is moved to the front as well, so both edges lead
    // with it.
    if (adjacent) std::swap(wanted, later.front());
    return true;
  }
  return false;
}

void TraceForMatchSignNames(LocalDataLogic& logic, int index) {
  Names& names = logic.edges[index].names;
  if (names.size() < 2) return;
  // From edge 4 it looks at edges 5 to 14 at most and stops at the first with a match.
  for (int i = index + 1; i <= index + 10 && i < logic.GetEdgeCount(); ++i) {
    Names& later = logic.edges[i].names;
    if (!logic.IsPoor(later) && GetMatchName(logic.nameLogic, names, later, i == index + 1)) return;
  }
}

}  // namespace

void NameCleanupProcessor(LocalDataLogic& logic) {
  for (int i = 0; i < logic.GetEdgeCount(); ++i) {
    Names& names = logic.edges[i].names;
    // Has to come first: it makes sure that there is a name, and the classes are judged by the
    // cleaned text.
    logic.nameLogic.CleanUp(names);
    SetNameType(logic.nameLogic, names);
    if (names.size() < 2 || logic.IsPoor(names)) continue;
    (isKnownByNumber(logic, i) ? OptimizeHighwayNames : OptimizeLocalNames)(names);
  }
}

void CHNNameCleanupProcessor(LocalDataLogic& logic) {
  // Runs backwards, so that the next edge's names are already cleaned and narrowed when this edge
  // is compared with them. A name shared by a whole highway thus carries through to its start.
  for (int i = logic.GetEdgeCount() - 1; i >= 0; --i) {
    Edge& edge = logic.edges[i];
    // Must precede CleanUp, which gives an empty list a blank; after that, a nameless ramp would
    // no longer be recognised by its empty list.
    HandleFRoadAndRampName(edge);
    logic.nameLogic.CleanUp(edge.names);
    const Edge* next = logic.GetEdge(i + 1);
    if (edge.isHighway() && next && next->isHighway() && !logic.IsPoor(edge.names)) {
      HandleHighwayName(edge.names, next->names);
    }
  }
}

void CHNDataProcessor(LocalDataLogic& logic) {
  Edges& edges = logic.edges;
  bool afterLongLink = false;
  for (int i = 0; i < logic.GetEdgeCount(); ++i) {
    // The length is that of the run from here on, so the flag carries the verdict to its later
    // links. With links of 80 and 40, the first sees 120 and passes; the second sees 40 and passes
    // through the flag.
    afterLongLink = edges[i].subRoadType == sub::turnLink &&
                    (afterLongLink || !logic.GetEdge(i + 1) ||
                     (logic.RunLength(i, logic.SkipSubType(i, sub::turnLink) - i) >= 111 &&
                      !IsUsedToUturn(logic, i)));
    if (afterLongLink) edges[i].roadClass = ROAD_CLASS_LOCAL;
  }
  // Leaves out the first and last edge, as both neighbours are read.
  for (int i = 1; i + 1 < logic.GetEdgeCount(); ++i) {
    if (edges[i].isRamp() && edges[i].length <= 59 && edges[i - 1].isLocal() &&
        edges[i + 1].isLocal()) {
      edges[i].roadClass = ROAD_CLASS_JUNCTION;
    }
  }
}

void NameAssignProcessor(LocalDataLogic& logic) {
  // Signs on one edge name the edge after it. Going backwards, the trace for matching names finds
  // later edges already named by their own signs.
  for (int i = logic.GetEdgeCount() - 1; i > 0; --i) {
    if (logic.edges[i - 1].signs.empty()) continue;
    AssignNameBySign(logic, logic.edges[i - 1].signs, logic.edges[i]);
    TraceForMatchSignNames(logic, i);
  }
}

}  // namespace ruvadav
