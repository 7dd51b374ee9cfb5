#include "routing/service/ConnectionCheck.h"

#include <algorithm>
#include <cstdlib>

#include "routing/service/RouteShapes.h"

namespace micro {
namespace {

// Tries the candidates of one end by walking away from them.
class Probe {
 public:
  Probe(bool isOrigin, const OrigDestInfos& others, RouterAlgorithm& search, bool& reached)
      : isOrigin_(isOrigin), others_(others), search_(search), reached_(reached) {}

  // Drops the candidates before the first connected one; false, and drops none, without one.
  bool FilterOrigDestByConnection(OrigDestInfos& candidates) {
    const auto first = std::ranges::find_if(
        candidates, [&](const OrigDestInfo& place) { return IsConnected(place); });
    if (first == candidates.end()) return reached_;
    candidates.erase(candidates.begin(), first);
    return true;
  }

 private:
  static constexpr size_t budget = 3;

  std::vector<Link> FirstLinks(const OrigDestInfo& place) {
    if (isOrigin_ && search_.SetOrigin({place})) return {search_.GetOrigRouteLinkVector()[0].link};
    if (!isOrigin_ && search_.SetDestination({place}))
      return search_.GetDestRouteLinkVector()[0].destLinks;
    return {};
  }

  bool IsConnected(const OrigDestInfo& place) {
    return std::ranges::any_of(FirstLinks(place), [&](const Link& link) {
      visited_.clear();
      return GetConnection(link.node);
    });
  }

  bool GetConnection(const NodeId& node) {
    if (visited_.size() >= budget || reached_) return true;
    if (std::ranges::find(visited_, node) != visited_.end()) return false;
    visited_.push_back(node);
    reached_ = std::ranges::find(others_, node.edge, &OrigDestInfo::edge) != others_.end();
    return reached_ ||
           std::ranges::any_of(
               search_.GetNetwork(isOrigin_).GetLinks(node, search_.GetOrigStartTime()),
               [&](const Link& link) { return !link.node.isUp && GetConnection(link.node); });
  }

  const bool isOrigin_;
  const OrigDestInfos& others_;
  RouterAlgorithm& search_;
  bool& reached_;  // the other end
  std::vector<NodeId> visited_;
};

// Degrees off straight on.
int32_t bendBetween(const DirectedEdgeId& from, const DirectedEdgeId& to,
                    RouteAttrsAccess& access) {
  const std::optional<Edge> a = Edge::read(from, access), b = Edge::read(to, access);
  if (!a || !b) return 180;
  return std::abs(
      180 - std::abs((*a)->GetTurnCost(from.direction) - (*b)->GetTurnCost(!to.direction)) % 360);
}

}  // namespace

bool DeriveConnection(RouteEnd& origin, RouteEnd& destination, RouterAlgorithm& search) {
  for (;;) {
    bool reached = false;
    const auto isConnected = [&](RouteEnd& end, const RouteEnd& other) {
      return Probe(&end == &origin, other.candidates, search, reached)
          .FilterOrigDestByConnection(end.candidates);
    };
    if (!isConnected(origin, destination)) {
      if (!origin.DeriveFurtherOut()) return false;
    } else if (!isConnected(destination, origin)) {
      if (!destination.DeriveFurtherOut()) return false;
    } else {
      return true;
    }
  }
}

bool IsDirectEdgeConnectOrigDest(const DirectedEdgeId& edge, int32_t extra,
                                 const OrigDestInfos& candidates, RouteEnd::Kind kind,
                                 RouteAttrsAccess& access) {
  const auto place = std::ranges::find(candidates, edge, &OrigDestInfo::edge);
  if (place == candidates.end()) return false;
  const int64_t driven =
      RouteShapes::GetOrigDestInfo(*place, kind == RouteEnd::Origin, access.Reader()).length;
  return access.GetLength(edge.id) < extra + driven;
}

void DerivePredict(const OrigDestInfos& origins, int32_t speed, RouterAlgorithm& search,
                   RouteAttrsAccess& access) {
  constexpr double seconds = 10;
  for (size_t i = 0; i < search.GetOrigRouteLinkVector().size(); ++i) {
    const NodeId node = search.GetOrigRouteLinkVector()[i].link.node;
    const auto place = std::ranges::find(origins, node.edge, &OrigDestInfo::edge);
    if (place == origins.end() ||
        (1 - place->fraction) * access.GetLength(node.edge.id) >= speed * seconds)
      continue;
    std::vector<Link> links = search.GetNetwork(true).GetLinks(node, search.GetOrigStartTime());
    std::erase_if(links, [](const Link& link) { return link.node.isUp; });
    const auto ahead = std::ranges::min_element(links, {}, [&](const Link& link) {
      return bendBetween(node.edge, link.node.edge, access);
    });
    if (ahead != links.end()) search.SetPredictLink(i, *ahead);
  }
}

}  // namespace micro
