/*
 * Turns the ends of a route into links for the search and reads the found routes back out of its
 * two sides. SetOrigin and SetDestination fill the links, a derived class searches in FindRoute,
 * and best_ and candidates_ hold the meetings. A meeting refers to vertices by index, so it can be
 * read only until the sides are cleared.
 */
#include "routing/search/RouterAlgorithm.h"

#include <algorithm>

namespace micro {

RouterAlgorithm::RouterAlgorithm(RouteAttrsAccess& access, const BaseCostModel& costs)
    : forward_(access, costs, AbstractNetwork::Forward),
      backward_(access, costs, AbstractNetwork::Backward) {}

// For a fraction of 0.25 an origin passes on 0.75 and a destination 0.25. Edges that give no link
// are left out, and the call fails only when none remains.
bool RouterAlgorithm::SetOrigin(const OrigDestInfos& origins) {
  origRouteLinks_.clear();
  for (const OrigDestInfo& origin : origins)
    if (Link link;
        GetNetwork(true).BuildOrigLink(origin.edge, 1 - origin.fraction, link, origStartTime_))
      origRouteLinks_.push_back({link, std::nullopt});
  return !origRouteLinks_.empty();
}

bool RouterAlgorithm::SetDestination(const OrigDestInfos& destinations) {
  destRouteLinks_.clear();
  for (const OrigDestInfo& end : destinations) {
    DestRouteLink links{{},
                        GetNetwork(false).BuildDestLinks(end.edge, end.fraction, destPredictTime_)};
    // A destination must be enterable from both sides, or it is dropped.
    if (!links.destLinks.empty() &&
        GetNetwork(true).BuildOrigLink(end.edge, end.fraction, links.link, origStartTime_))
      destRouteLinks_.push_back(std::move(links));
  }
  return !destRouteLinks_.empty();
}

bool RouterAlgorithm::SetOrigDestInSameEdgeEnv(const DirectedEdgeId& edge, double ratio) {
  Link link;
  if (!GetNetwork(true).BuildOrigLink(edge, ratio, link, 0)) return false;
  // Only the cost is set, no meeting, so this gives RetrieveRoute nothing to join.
  best_.cost = link.cost;
  return true;
}

std::vector<RouteVertexEx> RouterAlgorithm::RetrieveRoute(const MeetNodesInfo& meeting) const {
  if (meeting.forwardVertex == noVertex || meeting.backwardVertex == noVertex) return {};
  std::vector<RouteVertexEx> route = forward_.WayBackFrom(meeting.forwardVertex);
  // The forward way runs from the meeting back to the origin and must be turned round; the
  // backward one already leads to the destination.
  std::ranges::reverse(route);
  const std::vector<RouteVertexEx> rest = backward_.WayBackFrom(meeting.backwardVertex);
  route.insert(route.end(), rest.begin() + 1, rest.end());  // both hold the meeting's edge
  return route;
}

DirectedEdges RouterAlgorithm::RouteRetrieve(const MeetNodesInfo& meeting) const {
  DirectedEdges edges;
  for (const RouteVertexEx& vertex : RetrieveRoute(meeting)) edges.push_back(vertex.nodeId.edge);
  return edges;
}

std::vector<MeetNodesInfo> RouterAlgorithm::GetMeetCandidate() const {
  std::vector<MeetNodesInfo> meetings = candidates_.Meetings();
  // This drops every meeting that costs the same as the best, even one elsewhere.
  std::erase_if(meetings, [&](const MeetNodesInfo& meeting) { return meeting.cost == best_.cost; });
  return meetings;
}

std::vector<MeetNodesInfo> RouterAlgorithm::GetMeetCandidate(std::set<int32_t>& seen) const {
  std::vector<MeetNodesInfo> meetings;
  for (const MeetNodesInfo& meeting : candidates_.Meetings()) {
    const bool isBest = meeting.cost == best_.cost && meeting.forwardVertex == best_.forwardVertex;
    // Here an equally cheap meeting at another forward vertex is kept. The caller's set carries
    // over between calls, so each forward vertex is given out once.
    if (!isBest && seen.insert(meeting.forwardVertex).second) meetings.push_back(meeting);
  }
  return meetings;
}

}  // namespace micro
