#include "routing/service/Loops.h"

#include <algorithm>
#include <unordered_map>

#include "routing/model/Cost.h"

namespace micro {
namespace {

// Drives along a route and looks for turns to a road that it comes to later.
class Drive {
 public:
  Drive(const DirectedEdges& route, uint32_t startTime, TravelNetwork& network,
        RouteAttrsAccess& access)
      : route_(route), startTime_(startTime), network_(network), access_(access) {
    for (size_t i = 0; i < route.size(); ++i) lastUse_[route[i]] = i;
    network.ResetConsiderUTurnFlag(true);  // the route may turn round at its start
  }

  DirectedEdges WithoutLoops() {
    DirectedEdges kept;
    auto rest = route_.begin();
    std::vector<Place> turns;
    for (std::optional<Place> here = Start(); here;) {
      const std::optional<Place> next = Next(*here, &turns);
      const auto turn = std::ranges::find_if(
          turns, [&](const Place& place) { return next && IsBetter(place, *next); });
      if (turn != turns.end()) {
        kept.insert(kept.end(), rest, At(*here) + 1);
        rest = At(*turn);
      }
      here = turn != turns.end() ? *turn : next;
    }
    kept.insert(kept.end(), rest, route_.end());
    return kept;
  }

  std::optional<NodeId> FollowToEnd() {
    std::optional<Place> here = Start();
    while (here && here->road + 1 < route_.size()) here = Next(*here);
    return here ? std::optional(here->node) : std::nullopt;
  }

 private:
  // On a road of the route, with what the way there took.
  struct Place {
    size_t road;
    NodeId node;
    int32_t cost, time;
  };

  DirectedEdges::const_iterator At(const Place& place) const {
    return route_.begin() + static_cast<std::ptrdiff_t>(place.road);
  }

  std::optional<Place> Start() {
    Link link;
    if (!network_.BuildOrigLink(route_.front(), 0, link, startTime_)) return std::nullopt;
    return Place{0, link.node, 0, 0};
  }

  // On the next road outside a junction; nothing where a search forward wouldn't follow the route,
  // as on the private roads at its end. The turns are those to later roads.
  std::optional<Place> Next(const Place& here, std::vector<Place>* turns = nullptr) {
    if (turns) turns->clear();
    size_t road = here.road + 1;
    while (road < route_.size() && isInJunction(route_[road], access_)) ++road;
    std::optional<Place> next;
    if (road >= route_.size()) return next;
    const uint32_t time = startTime_ + static_cast<uint32_t>(here.time / 100);
    for (const Link& link : network_.Expand(here.node, time)) {
      const auto use = lastUse_.find(link.node.edge);
      if (link.node.isUp || use == lastUse_.end()) continue;
      const Place place{use->second, link.node, sumOf(here.cost, link.cost),
                        sumOf(here.time, link.time)};
      const bool turnsRound = link.node.edge == reversed(here.node.edge);
      if (link.node.edge == route_[road]) (next = place)->road = road;
      if (turns && place.road > road && link.junctionEdges.empty() && !turnsRound)
        turns->push_back(place);
    }
    return next;
  }

  // Whether the turn is cheaper than the way to the same road by the next one, and the route can be
  // followed behind it: a forbidden way may be longer than the turn.
  bool IsBetter(Place turn, const Place& next) {
    std::optional<Place> there = next;
    while (there && there->road < turn.road) there = Next(*there);
    if (!there || there->road != turn.road || there->cost <= turn.cost) return false;
    while (there && there->node != turn.node) {
      const std::optional<Place> behind = Next(turn);
      there = Next(*there);
      if (there && !behind) return false;
      if (behind) turn = *behind;
    }
    return true;
  }

  const DirectedEdges& route_;
  const uint32_t startTime_;
  TravelNetwork& network_;
  RouteAttrsAccess& access_;
  std::unordered_map<DirectedEdgeId, size_t, DirectedEdgeHash> lastUse_;
};

}  // namespace

DirectedEdges WithoutLoops(const DirectedEdges& route, uint32_t startTime, TravelNetwork& network,
                           RouteAttrsAccess& access) {
  return Drive(route, startTime, network, access).WithoutLoops();
}

std::optional<NodeId> FollowToEnd(const DirectedEdges& route, uint32_t startTime,
                                  TravelNetwork& network, RouteAttrsAccess& access) {
  return Drive(route, startTime, network, access).FollowToEnd();
}

}  // namespace micro
