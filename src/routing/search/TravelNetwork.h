#pragma once

#include <cstdint>
#include <vector>

#include "routing/costs/CostModels.h"
#include "routing/network/BaseNetwork.h"
#include "routing/search/RestrictionStates.h"

namespace micro {

// The road graph as one side of a search may drive it: without closed roads and forbidden ways,
// with a price on each link, with the move up to the shortcuts, and with junctions of several roads
// as single links from entry to exit. Forward a link pays for the edge that it enters, backward for
// the one that it leaves. Used by the reader's thread.
class TravelNetwork final : public BaseNetwork {
 public:
  static constexpr size_t mostLinks = 1024;

  TravelNetwork(RouteAttrsAccess& access, const BaseCostModel& costs, SEARCH_DIRECTION direction,
                bool junctionExpansion = true)
      : BaseNetwork(access, direction), costs_(costs), junctionExpansion_(junctionExpansion) {}

  // Whether routes may turn round at junctions and dead ends.
  void ResetConsiderUTurnFlag(bool flag) { considerUTurn_ = flag; }

  // The links from a node; none where no route can stand. Valid until the next call.
  const std::vector<Link>& Expand(const NodeId& node, uint32_t time);

  bool SetCurrentNode(const NodeId& node, uint32_t time) override;
  bool NextLink(Link& link) override;
  bool BuildOrigLink(const DirectedEdgeId& edge, double fraction, Link& link,
                     uint32_t time) override;
  std::vector<Link> BuildDestLinks(const DirectedEdgeId& edge, double fraction,
                                   uint32_t time) override;

 private:
  static constexpr size_t mostInnerNodes = 256;  // only a damaged junction has more

  // An edge inside a junction, or one behind it, with the cheapest way there from the entry.
  struct InnerNode {
    Link link;
    int32_t parent;  // -1 next to the entry
    bool isExit;
    bool isDone = false;
  };

  bool IsForward() const { return Direction() == Forward; }
  Step GetStep() const { return IsForward() ? Step::Forward : Step::Backward; }
  bool IsNavigable(const Edge& edge) const;
  bool MayEnter(const Edge& from, const Edge& to) const;
  std::optional<Edge> EndEdge(const DirectedEdgeId& id);
  Restrictions RestrictionsOf(const Edge& edge) const;
  Link Price(const Edge& from, const Edge& to) const;

  void ClimbBackward(const NodeId& node, const Edge& edge);
  void FollowRing(const NodeId& node, const Edge& from, bool mayTurnRound,
                  std::vector<Link>& links);
  void AddLinks(const NodeId& node, const Edge& from, const Edge& to, std::vector<Link>& links);

  void CrossJunction(const NodeId& entry);
  void FollowInnerNode(const NodeId& entry, int32_t index);
  void ReachInnerNode(const Link& link, int32_t parent, bool isExit);
  Link ExitLink(const NodeId& entry, const InnerNode& exit);

  const BaseCostModel& costs_;
  const bool junctionExpansion_;
  bool considerUTurn_ = true;

  // Of the current node.
  uint32_t time_ = 0;
  bool isExpanded_ = false;
  bool entersJunction_ = false;
  std::vector<Link> links_;
  size_t handedOut_ = 0;
  std::vector<InnerNode> innerNodes_;
  std::vector<uint64_t> states_;
};

}  // namespace micro
