#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

#include "routing/model/OrigDestInfo.h"
#include "routing/search/AlternateRouteCandidates.h"

namespace micro {

struct OrigRouteLink {
  Link link;                        // to the end of the origin's edge
  std::optional<Link> predictLink;  // the step that must follow it
};

struct DestRouteLink {
  Link link;                    // over the destination's edge, where the forward side meets it
  std::vector<Link> destLinks;  // from the destination back to the edges before
};

// The search for the routes of one leg: set the times, then the origins and destinations, call
// FindRoute and retrieve. The records and the cost model must outlive it. Used by the reader's
// thread.
class RouterAlgorithm {
 public:
  RouterAlgorithm(RouteAttrsAccess& access, const BaseCostModel& costs);
  virtual ~RouterAlgorithm() = default;

  virtual bool FindRoute() = 0;
  // The edges through a meeting in travel order, shortcuts among them; none without one.
  DirectedEdges RouteRetrieve(const MeetNodesInfo& meeting) const;
  DirectedEdges RouteRetrieve() const { return RouteRetrieve(best_); }
  // The same as vertices; the costs and times of each are those of the side that reached it.
  std::vector<RouteVertexEx> RetrieveRoute(const MeetNodesInfo& meeting) const;
  std::vector<RouteVertexEx> RetrieveRoute() const { return RetrieveRoute(best_); }
  int32_t GetRouteCost() const { return best_.cost; }
  // The meetings that are dearer than the best one, by rising cost.
  std::vector<MeetNodesInfo> GetMeetCandidate() const;
  // Also those as cheap as the best one, but none whose forward vertex was seen; notes theirs.
  std::vector<MeetNodesInfo> GetMeetCandidate(std::set<int32_t>& seen) const;

  void SetMaxRouteResultNum(uint32_t count) { maxRouteResultNum_ = count; }
  uint32_t GetMaxRouteResultNum() const { return maxRouteResultNum_; }
  void SetOrigStartTime(uint32_t time) { origStartTime_ = time; }
  uint32_t GetOrigStartTime() const { return origStartTime_; }
  void SetDestPredictTime(uint32_t time) { destPredictTime_ = time; }

  // These replace the links of their end; false when no candidate has one.
  bool SetOrigin(const OrigDestInfos& origins);
  bool SetDestination(const OrigDestInfos& destinations);
  const std::vector<OrigRouteLink>& GetOrigRouteLinkVector() const { return origRouteLinks_; }
  const std::vector<DestRouteLink>& GetDestRouteLinkVector() const { return destRouteLinks_; }
  void SetPredictLink(size_t origin, const Link& link) {
    origRouteLinks_[origin].predictLink = link;
  }
  // Takes that share of an edge for the best route's cost.
  bool SetOrigDestInSameEdgeEnv(const DirectedEdgeId& edge, double ratio);

  TravelNetwork& GetNetwork(bool forward) { return (forward ? forward_ : backward_).GetNetwork(); }
  uint32_t GetPromoteLevel() const {
    return std::max(forward_.GetCurrentLevel(), backward_.GetCurrentLevel());
  }
  const std::vector<RouteVertexEx>& GetVisitedNodes(bool forward) const {
    return (forward ? forward_ : backward_).GetAllVisitedNodes();
  }

 protected:
  RouteGraphSearchEx forward_, backward_;
  std::vector<OrigRouteLink> origRouteLinks_;
  std::vector<DestRouteLink> destRouteLinks_;
  uint32_t origStartTime_ = 0, destPredictTime_ = 0;
  uint32_t maxRouteResultNum_ = 1;

  MeetNodesInfo best_;
  AlternateRouteCandidates candidates_{forward_, backward_};
};

}  // namespace micro
