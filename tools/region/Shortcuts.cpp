/*
 * Builds the levels of shortcuts, each from the one below, starting with the roads themselves. A
 * level joins edges into a chain where exactly two candidates meet, both are alike and no
 * forbidden way passes from one to the other. An edge that cannot be joined still becomes a
 * shortcut of its own, so the next level finds it. After each level the edges below learn which
 * shortcut begins or ends with them.
 */
#include "region/Shortcuts.h"

#include <algorithm>
#include <set>

namespace region {
namespace {

constexpr uint8_t privateRoad = 7, closed = 9;  // road types
constexpr uint8_t insideJunction = 4;           // sub type of a road inside a junction

// Every road as a chain of itself; the chains of the next level are made of these.
std::vector<Shortcut> roadsAsShortcuts(const Region& region) {
  // Metres per second by speed category: 700 m of category 0 take 700 / 35 = 20 s. Categories
  // above 16 use the last entry.
  static constexpr double speeds[] = {35, 35, 32, 27, 25, 22, 20, 17, 15,
                                      14, 12, 11, 10, 8,  6,  3,  1};
  const std::vector<Edge> edges = edgesOf(region);
  std::vector<Shortcut> result;
  for (uint32_t i = 0; i < edges.size(); ++i) {
    const Road& road = region.roads[i];
    Shortcut s;
    static_cast<Edge&>(s) = edges[i];
    s.roads = {{i, true}};
    s.functionClass = road.functionClass;
    s.forward = road.forward;
    s.backward = road.backward;
    s.through = road.through;
    s.hov = road.hov;
    s.toll = road.toll;
    s.unpaved = road.unpaved;
    s.driveSide = road.driveSide;
    s.length = region.length(road);
    s.highwayLength = road.type <= 1 ? s.length : 0;
    s.bridgeLength = road.subType == 12 ? s.length : 0;
    s.tunnelLength = road.subType == 11 ? s.length : 0;
    s.seconds = s.length / speeds[std::min<size_t>(road.speedCategory, 16)];
    result.push_back(std::move(s));
  }
  return result;
}

// Makes the shortcuts of one level. It refers to the region and to the list below, so both must
// outlive it.
class Level {
 public:
  Level(const Region& region, const std::vector<Shortcut>& below, uint32_t level)
      : region_(region), below_(below), level_(level), atNode_(region.nodes.size()) {
    for (uint32_t i = 0; i < below.size(); ++i)
      if (isCandidate(i))
        for (const bool isLast : {false, true}) atNode_[below[i].nodes[isLast]].push_back(i);
    // Pairs are kept in both orders, because chains are walked both ways. Of a way A, B, C no
    // chain joins A to B or B to C, so such turns stay at the ends of shortcuts.
    for (const Turn& turn : region.turns)
      for (size_t i = 1; i < turn.roads.size(); ++i) {
        restricted_.insert({turn.roads[i - 1], turn.roads[i]});
        restricted_.insert({turn.roads[i], turn.roads[i - 1]});
      }
  }

  std::vector<Shortcut> make() {
    std::vector<Shortcut> result;
    std::vector<bool> isTaken(below_.size());
    for (uint32_t i = 0; i < below_.size(); ++i) {
      if (isTaken[i] || !isCandidate(i)) continue;
      // Back to the first edge of the chain, then along it. One-way chains run with the traffic.
      Part first{i, below_[i].forward};
      // Stops where no edge fits or where a ring closes. In a ring a, b, c begun at a, it goes
      // back to c and b, and the chain becomes b, c, a.
      for (Part previous = first; step(previous, true) && previous.edge != i;) first = previous;
      Shortcut chain = begin(first);
      isTaken[first.edge] = true;
      // In a ring step() would go on without end, so an edge already taken stops the walk.
      for (Part part = first; step(part, false) && !isTaken[part.edge];) {
        isTaken[part.edge] = true;
        append(chain, part);
      }
      result.push_back(std::move(chain));
    }
    return result;
  }

 private:
  using Part = Shortcut::Part;

  // Level 3 takes edges of class 3 and above that are open in some direction. Testing the first
  // road is enough, since private roads are already kept out of the lowest level.
  bool isCandidate(uint32_t edge) const {
    const Shortcut& s = below_[edge];
    return s.functionClass >= level_ && (s.forward || s.backward) &&
           region_.roads[s.roads[0].edge].type != privateRoad;
  }
  // Here along means with the chain, not with the edge: an edge open only forward but driven
  // backward flows against the chain.
  bool flows(const Part& part, bool along) const {
    return along == part.isForward ? below_[part.edge].forward : below_[part.edge].backward;
  }
  uint8_t subType(const Part& part) const {
    return region_.roads[below_[part.edge].roads[0].edge].subType;
  }
  // The road at the end, or the beginning, of a driven edge.
  uint32_t roadAt(const Part& part, bool atEnd) const {
    const std::vector<Part>& roads = below_[part.edge].roads;
    return (atEnd == part.isForward ? roads.back() : roads.front()).edge;
  }

  // On to the only edge that goes on from this one, or back to the only one before it.
  bool step(Part& part, bool backward) const {
    const uint32_t node = below_[part.edge].nodes[part.isForward != backward];
    const std::vector<uint32_t>& edges = atNode_[node];
    // Only candidates are counted, so a side road that is none does not end the chain. The second
    // test rules out a loop, which stands twice at its node.
    if (edges.size() != 2 || edges[0] == edges[1]) return false;
    const uint32_t other = edges[0] == part.edge ? edges[1] : edges[0];
    const Shortcut &a = below_[part.edge], &b = below_[other];
    // Going on, an edge that starts at this node is driven forward. Going back, the same edge is
    // driven backward, as the chain must leave it here.
    const Part next{other, (b.nodes[0] == node) != backward};
    // Directions are compared along the chain, so those of the first edge hold for all of it and
    // append() leaves them alone. Toll and unpaved may differ, as append() merges them.
    const bool isAlike = a.functionClass == b.functionClass && a.through == b.through &&
                         a.hov == b.hov && flows(part, true) == flows(next, true) &&
                         flows(part, false) == flows(next, false);
    if (!isAlike || subType(part) == insideJunction || subType(next) == insideJunction ||
        region_.roads[roadAt(next, backward)].type == closed ||
        restricted_.contains({roadAt(part, !backward), roadAt(next, backward)}))
      return false;
    part = next;
    return true;
  }

  // Copies the edge as it is driven, so that a backward one swaps its ends, headings and
  // directions. Afterwards parts counts in the level below, while roads still counts in the
  // region.
  Shortcut begin(const Part& part) const {
    Shortcut chain = below_[part.edge];
    if (!part.isForward) {
      std::swap(chain.nodes[0], chain.nodes[1]);
      std::swap(chain.headings[0], chain.headings[1]);
      std::swap(chain.forward, chain.backward);
      reverse(chain.roads);
    }
    chain.parts = {part};
    return chain;
  }

  void append(Shortcut& chain, const Part& part) const {
    const Shortcut next = begin(part);
    chain.nodes[1] = next.nodes[1];
    chain.headings[1] = next.headings[1];
    chain.parts.push_back(part);
    chain.roads.insert(chain.roads.end(), next.roads.begin(), next.roads.end());
    chain.toll |= next.toll;
    chain.unpaved |= next.unpaved;
    chain.length += next.length;
    chain.highwayLength += next.highwayLength;
    chain.bridgeLength += next.bridgeLength;
    chain.tunnelLength += next.tunnelLength;
    chain.seconds += next.seconds;
  }

  // The order and the directions must change together: road 1 forward, 2 backward becomes 2
  // forward, 1 backward.
  static void reverse(std::vector<Part>& parts) {
    std::reverse(parts.begin(), parts.end());
    for (Part& part : parts) part.isForward = !part.isForward;
  }

  const Region& region_;
  const std::vector<Shortcut>& below_;
  uint32_t level_;
  std::vector<std::vector<uint32_t>> atNode_;  // candidates, a loop twice
  std::set<std::pair<uint32_t, uint32_t>> restricted_;
};

}  // namespace

// The links are indexed by how the edge is driven, 0 for backward and 1 for forward. A shortcut of
// one forward part gives that edge 6. In a longer one of forward parts the first edge gets 2, the
// last 4 and those between 0.
uint8_t UpLinks::status() const {
  const auto& [backward, forward] = links;
  if (forward.exists && backward.exists) return forward.isForward ? 6 : 5;
  if (forward.exists) return forward.isForward ? 4 : 1;
  if (backward.exists) return backward.isForward ? 3 : 2;
  return 0;
}

Shortcuts::Shortcuts(const Region& region) {
  const std::vector<Shortcut> roads = roadsAsShortcuts(region);
  const std::vector<Shortcut>* below = &roads;
  for (uint32_t number = lowestLevel; number <= highestLevel; ++number) {
    std::vector<Shortcut>& shortcuts = levels_[number - lowestLevel];
    shortcuts = Level(region, *below, number).make();
    std::vector<UpLinks>& up = upLinks_[number - 2];
    // There is an entry for each edge below, also for those that no shortcut begins or ends with.
    up.resize(below->size());
    for (uint32_t i = 0; i < shortcuts.size(); ++i) {
      // Driven forward the shortcut ends with its last edge, driven backward with its first.
      const Shortcut::Part first = shortcuts[i].parts.front(), last = shortcuts[i].parts.back();
      up[last.edge].shortcut = up[first.edge].shortcut = i;
      // If the shortcut has a single part, this line and the next fill the two different links of
      // the same edge, so neither overwrites the other.
      up[last.edge].links[last.isForward] = {true, true};
      up[first.edge].links[!first.isForward] = {true, false};
    }
    below = &shortcuts;
  }
}

}  // namespace region
