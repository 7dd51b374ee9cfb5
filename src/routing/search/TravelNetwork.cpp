#include "routing/search/TravelNetwork.h"

#include <algorithm>

#include "mapdb/records/RoadKinds.h"
#include "routing/model/Cost.h"

namespace micro {

using Qz::MapDb::toInt32;

namespace {

Link moveUp(NodeId node) {
  node.isUp = true;
  return {node, 0, 0, {}};
}

// A damaged up link that leads no higher would let a route leap to some other place.
std::optional<Edge> readAbove(const Edge& edge, const DirectedEdgeId& upLink,
                              RouteAttrsAccess& access) {
  const auto level = edge->GetShortcutLevel();
  const std::optional<Edge> shortcut = Edge::read(upLink, access);
  return shortcut && (*shortcut)->GetShortcutLevel() > level ? shortcut : std::nullopt;
}

}  // namespace

// --- What may be driven, and at which price

bool TravelNetwork::IsNavigable(const Edge& edge) const {
  return edge.isOpen() &&
         costs_.Mode().Model().GetRoadNavigable(edge->GetRoadType(), edge->GetSubRoadType());
}

// Private roads and those closed to through traffic are only left. Since both sides of a search
// keep to that, routes use them at their two ends alone.
bool TravelNetwork::MayEnter(const Edge& from, const Edge& to) const {
  return (to->GetRoadType() != privateRoadType || from->GetRoadType() == privateRoadType) &&
         (to->IsThroughTraffic() || !from->IsThroughTraffic()) && !costs_.IsEdgeInAvoidedType(to) &&
         IsNavigable(to);
}

std::optional<Edge> TravelNetwork::EndEdge(const DirectedEdgeId& id) {
  const std::optional<Edge> edge = Edge::read(id, Access());
  return edge && !edge->isInJunction() && IsNavigable(*edge) ? edge : std::nullopt;
}

Restrictions TravelNetwork::RestrictionsOf(const Edge& edge) const {
  const Restriction* words = nullptr;
  const uint32_t count = edge->GetRestrictions(&words, edge.id.direction, time_);
  return {words, count};
}

Link TravelNetwork::Price(const Edge& from, const Edge& to) const {
  const Edge &before = IsForward() ? from : to, &driven = IsForward() ? to : from;
  const BaseTravelMode& mode = costs_.Mode();
  const int32_t punishment = costs_.GetPunishCost(driven);
  return {
      .node = {to.id, to->GetFunctionClass(), false, punishment > 0},
      .cost = sumOf(costs_.GetTravelCost(driven), costs_.GetTurnCost(before, driven), punishment),
      .time = sumOf(mode.GetTravelTime(driven), mode.GetTurnTime(before, driven),
                    mode.GetPunishTime(driven, punishment)),
      .junctionEdges = {}};
}

// --- From one edge to the next

bool TravelNetwork::SetCurrentNode(const NodeId& node, uint32_t time) {
  Expand(node, time);
  return isExpanded_;
}

bool TravelNetwork::NextLink(Link& link) {
  if (handedOut_ == links_.size()) return false;
  link = links_[handedOut_++];
  return true;
}

const std::vector<Link>& TravelNetwork::Expand(const NodeId& node, uint32_t time) {
  time_ = time;
  links_.clear();
  handedOut_ = 0;
  entersJunction_ = false;
  const std::optional<Edge> edge = Edge::read(node.edge, Access());
  isExpanded_ = edge && edge->isOpen() && !(junctionExpansion_ && edge->isInJunction());
  if (!isExpanded_) return links_;

  if (node.isUp && !IsForward())
    ClimbBackward(node, *edge);
  else
    FollowRing(node, *edge, considerUTurn_, links_);
  if (junctionExpansion_ && entersJunction_) CrossJunction(node);
  if (links_.size() > mostLinks) links_.resize(mostLinks);
  return links_;
}

// Backward a node has not paid for its own edge yet, so the shortcut that ends with it is free.
void TravelNetwork::ClimbBackward(const NodeId& node, const Edge& edge) {
  DirectedEdgeId id;
  if (!edge->GetUpLink(id, edge.id.direction)) return;
  const std::optional<Edge> shortcut = readAbove(edge, id, Access());
  if (!shortcut) return;
  GenerateNodes(Step::Up, node.state, RestrictionsOf(edge), RestrictionsOf(*shortcut), states_);
  for (const uint64_t state : states_)
    links_.push_back({{id, edge->GetFunctionClass(), false, false, state}, 0, 0, {}});
}

void TravelNetwork::FollowRing(const NodeId& node, const Edge& from, bool mayTurnRound,
                               std::vector<Link>& links) {
  DirectedEdgeId shortcut;
  bool leadsUp = !IsForward() && from->GetUpLink(shortcut, from.id.direction);
  uint32_t met = 0;
  SetCurrentEdge(from.id);
  for (Edge to{}; NextEdge(to.id, to.record); ++met) {
    // The shortcut that begins with an edge ends with it when both are driven the other way.
    const bool beginsShortcut = IsForward() && to->GetUpLink(shortcut, !to.id.direction);
    std::optional<Edge> next = to;
    if (node.isUp)
      next = beginsShortcut ? readAbove(to, reversed(shortcut), Access()) : std::nullopt;
    else
      leadsUp |= beginsShortcut;
    if (next && MayEnter(from, *next)) AddLinks(node, from, *next, links);
  }

  const Edge back{reversed(from.id), from.record};
  if (mayTurnRound && met != 1 && back.isOpen() && !Qz::MapDb::IsFreeway(from->GetRoadType()))
    AddLinks(node, from, back, links);
  if (leadsUp) links.push_back(moveUp(node));
}

void TravelNetwork::AddLinks(const NodeId& node, const Edge& from, const Edge& to,
                             std::vector<Link>& links) {
  GenerateNodes(GetStep(), node.state, RestrictionsOf(from), RestrictionsOf(to), states_);
  for (const uint64_t state : states_) {
    links.push_back(Price(from, to));
    links.back().node.state = state;
    entersJunction_ |= to.isInJunction();
  }
}

// --- Through junctions

// Replaces the links into the junction by one to each edge that is reached only through it.
void TravelNetwork::CrossJunction(const NodeId& entry) {
  innerNodes_.clear();
  std::erase_if(links_, [&](const Link& link) {
    const bool isInner = !link.node.isUp && isInJunction(link.node.edge, Access());
    if (isInner) ReachInnerNode(link, -1, false);
    return isInner;
  });

  // A junction has a handful of roads: a scan finds the cheapest sooner than a heap.
  for (;;) {
    const auto cheapest = std::ranges::min_element(innerNodes_, {}, [](const InnerNode& node) {
      return std::pair(node.isDone || node.isExit, node.link.cost);
    });
    if (cheapest == innerNodes_.end() || cheapest->isDone || cheapest->isExit) break;
    cheapest->isDone = true;
    FollowInnerNode(entry, static_cast<int32_t>(cheapest - innerNodes_.begin()));
  }
  for (const InnerNode& node : innerNodes_)
    if (node.isExit) links_.push_back(ExitLink(entry, node));
}

void TravelNetwork::FollowInnerNode(const NodeId& entry, int32_t index) {
  const Link inner = innerNodes_[index].link;
  std::vector<Link> steps;
  if (const std::optional<Edge> edge = Edge::read(inner.node.edge, Access()))
    FollowRing(inner.node, *edge, false, steps);
  for (Link& link : steps) {
    const std::optional<Edge> from = Edge::read(entry.edge, Access()),
                              to = Edge::read(link.node.edge, Access());
    if (link.node.isUp || !from || !to) continue;
    link.cost = sumOf(link.cost, inner.cost);
    link.time = sumOf(link.time, inner.time);
    if (to->isInJunction()) {
      ReachInnerNode(link, index, false);
      continue;
    }
    // A restriction may name the entry and the exit without the roads between them, or some of
    // those roads. Forward one that began on them goes on as well; backward each state is a way to
    // come, which the restrictions of both kinds must allow.
    const uint64_t seenInside = link.node.state;
    GenerateNodes(GetStep(), entry.state, RestrictionsOf(*from), RestrictionsOf(*to), states_);
    for (const uint64_t state : states_) {
      if (!IsForward() && state != seenInside) continue;
      link.node.state = state | seenInside;
      ReachInnerNode(link, index, true);
    }
  }
}

void TravelNetwork::ReachInnerNode(const Link& link, int32_t parent, bool isExit) {
  const auto isSame = [&](const Link& other) { return other.node == link.node; };
  if (isExit && std::ranges::any_of(links_, isSame)) return;
  const auto known = std::ranges::find_if(innerNodes_, isSame, &InnerNode::link);
  if (known == innerNodes_.end()) {
    if (innerNodes_.size() < mostInnerNodes) innerNodes_.push_back({link, parent, isExit});
  } else if (link.cost < known->link.cost) {
    *known = {link, parent, isExit};
  }
}

Link TravelNetwork::ExitLink(const NodeId& entry, const InnerNode& exit) {
  constexpr int64_t uTurnCost = 3000;
  Link link = exit.link;
  for (int32_t i = exit.parent; i >= 0; i = innerNodes_[i].parent)
    link.junctionEdges.push_back(innerNodes_[i].link.node.edge);

  std::optional<Edge> from = Edge::read(entry.edge, Access()),
                      to = Edge::read(link.node.edge, Access());
  if (!IsForward()) std::swap(from, to);
  const int32_t times = from && to ? costs_.Mode().GetUTurnPunishTime(*from, *to) : 0;
  if (times > 1) link.cost = sumOf(link.cost, uTurnCost * (times - 1));
  return link;
}

// --- The ends of a route

bool TravelNetwork::BuildOrigLink(const DirectedEdgeId& id, double fraction, Link& link,
                                  uint32_t time) {
  time_ = time;
  const std::optional<Edge> edge = EndEdge(id);
  if (!edge) return false;
  GenerateNodes(Step::Forward, 0, {}, RestrictionsOf(*edge), states_);
  if (states_.size() != 1) return false;
  const int32_t punishment = toInt32(costs_.GetPunishCost(*edge) * fraction);
  link = {.node = {id, (*edge)->GetFunctionClass(), false, punishment > 0, states_.front()},
          .cost = sumOf(toInt32(costs_.GetTravelCost(*edge) * fraction), punishment),
          .time = toInt32(0.5 + costs_.Mode().GetTravelTime(*edge) * fraction),
          .junctionEdges = {}};
  return true;
}

std::vector<Link> TravelNetwork::BuildDestLinks(const DirectedEdgeId& id, double fraction,
                                                uint32_t time) {
  constexpr size_t mostDestLinks = 1022;
  time_ = time;
  const std::optional<Edge> edge = EndEdge(id);
  if (!edge) return {};
  const auto share = [&](int32_t whole) { return toInt32(whole * fraction + 0.5); };
  const int32_t punishment = share(costs_.GetPunishCost(*edge));
  const int32_t cost = sumOf(share(costs_.GetTravelCost(*edge)), punishment);
  const int32_t travelTime = share(costs_.Mode().GetTravelTime(*edge));
  NodeId node{id, (*edge)->GetFunctionClass()};
  std::vector<uint64_t> states;
  GenerateNodes(Step::Backward, 0, {}, RestrictionsOf(*edge), states);

  std::vector<Link> links;
  for (const uint64_t state : states) {
    node.state = state;
    for (Link link : Expand(node, time)) {
      link.node.isPunished = punishment > 0;
      const std::optional<Edge> before = Edge::read(link.node.edge, Access()), last = EndEdge(id);
      if (link.node.isUp || !before || !last || links.size() == mostDestLinks ||
          std::ranges::find(links, link.node, &Link::node) != links.end())
        continue;
      link.cost = sumOf(cost, costs_.GetTurnCost(*before, *last));
      link.time = sumOf(travelTime, costs_.Mode().GetTurnTime(*before, *last));
      links.push_back(std::move(link));
    }
  }
  return links;
}

}  // namespace micro
