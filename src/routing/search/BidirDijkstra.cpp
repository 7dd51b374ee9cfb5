#include "routing/search/BidirDijkstra.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "routing/model/Cost.h"

namespace micro {
namespace {

// How much dearer than the best route an alternative may be, by the metres between the ends.
double alternateRatioOf(int32_t distance) {
  constexpr std::pair<int32_t, double> ratios[] = {
      {200000, 1.0}, {100000, 1.1}, {50000, 1.2}, {10000, 1.3}, {5000, 1.4}};
  for (const auto& [above, ratio] : ratios)
    if (distance > above) return ratio;
  return 1.5;
}

uint32_t secondsOf(const Link& link) { return static_cast<uint32_t>(link.time / 100); }

bool shareAnEdge(const RouteGraphSearchEx& a, const RouteGraphSearchEx& b) {
  std::unordered_set<DirectedEdgeId, DirectedEdgeHash> edges;
  for (const RouteVertexEx& vertex : a.GetAllVisitedNodes()) edges.insert(vertex.nodeId.edge);
  return std::ranges::any_of(b.GetAllVisitedNodes(), [&](const RouteVertexEx& vertex) {
    return edges.contains(vertex.nodeId.edge);
  });
}

}  // namespace

bool BidirDijkstra::FindRoute() {
  // A car that faces a long dead end can turn round only far from its start.
  if (RunsDry(false)) RunsDry(true);
  return HasMet();
}

// Whether a side came to the end of its roads before they met.
bool BidirDijkstra::RunsDry(bool turnsAnywhere) {
  // The better roads need not hang together, as at the border of a map. A side that was promoted
  // onto such a piece runs dry there, and gets another try below that level.
  for (uint32_t maxLevel = RouteGraphSearchEx::topLevel; InitOrigDest(maxLevel, turnsAnywhere);) {
    const RouteGraphSearchEx* const dry = Run();
    if (!dry || dry->GetCurrentLevel() == 0) return dry != nullptr;
    maxLevel = dry->GetCurrentLevel() - 1;
  }
  return false;
}

// --- The start

bool BidirDijkstra::InitOrigDest(uint32_t maxLevel, bool turnsAnywhere) {
  searchToggle_ = true;
  forward_.Clear(maxLevel, turnsAnywhere);
  backward_.Clear(maxLevel, turnsAnywhere);
  InitOrig();
  if (forward_.IsOpenSetEmpty()) return false;
  InitDest();
  if (backward_.IsOpenSetEmpty()) return false;

  const BinPoint origin = forward_.GetTopOpenVertexPt();
  const BinPoint destination = backward_.GetTopOpenVertexPt();
  forward_.Aim(origin, destination);
  backward_.Aim(destination, origin);
  const bool wantsAlternatives = maxRouteResultNum_ > 1;
  alternateRatio_ = wantsAlternatives ? alternateRatioOf(forward_.odDistance()) : 1;
  candidates_.Reset(wantsAlternatives ? 2 * maxRouteResultNum_ : 0, alternateRatio_);
  return true;
}

void BidirDijkstra::InitOrig() {
  for (const auto& [link, predicted] : origRouteLinks_) {
    const int32_t start =
        predicted ? forward_.InsertVertexNoOpenset({{link.node.edge}, 0, 0, {}}, origStartTime_)
                  : noVertex;
    const Link& first = predicted ? *predicted : link;
    forward_.InsertVertex(start, first, first.cost, origStartTime_ + secondsOf(first));
  }
}

void BidirDijkstra::InitDest() {
  for (const DestRouteLink& end : destRouteLinks_)
    backward_.InsertVertexNoOpenset(end.link, destPredictTime_);
  for (const DestRouteLink& end : destRouteLinks_)
    for (const Link& link : end.destLinks) {
      const uint32_t time = destPredictTime_ - std::min(destPredictTime_, secondsOf(link));
      backward_.InsertVertex(backward_.FindVertex(end.link.node), link, link.cost,
                             std::max(time, EarliestTime()));
    }
}

// --- The steps

// The side that ran dry before they met, if one did.
const RouteGraphSearchEx* BidirDijkstra::Run() {
  while (!aborted_.load(std::memory_order_relaxed)) {
    RouteGraphSearchEx& side = SelectGraphSearch();
    Search(side);
    if (NeedInsertNewNodesIntoPQ()) side.Promote();
    if (side.IsFull()) break;
    if (!side.IsOpenSetEmpty()) continue;
    const RouteGraphSearchEx& other = OtherThan(side);
    if (other.IsOpenSetEmpty()) return HasMet() ? nullptr : &side;
    // Where one-way roads begin or end, a side may run out on an edge of the other one before that
    // can record the meeting.
    if (!HasMet() && (side.GetCurrentLevel() > 0 || !shareAnEdge(side, other))) return &side;
  }
  return nullptr;
}

RouteGraphSearchEx& BidirDijkstra::SelectGraphSearch() {
  if (forward_.IsOpenSetEmpty()) return backward_;
  if (backward_.IsOpenSetEmpty()) return forward_;
  if (forward_.GetCurrentLevel() != backward_.GetCurrentLevel())
    return forward_.GetCurrentLevel() < backward_.GetCurrentLevel() ? forward_ : backward_;
  searchToggle_ = !searchToggle_;
  return searchToggle_ ? forward_ : backward_;
}

void BidirDijkstra::Search(RouteGraphSearchEx& side) {
  const int32_t index = side.PopOpenSet();
  UpdateRouteCost(side, index);
  if (side.Admits(index) && IsWorthFollowing(side.GetVertex(index), side))
    side.AddConnectVertex(index, EarliestTime());
}

bool BidirDijkstra::IsWorthFollowing(const RouteVertexEx& vertex,
                                     const RouteGraphSearchEx& side) const {
  // Where there are no shortcuts to reach, this alone keeps a promoted side from the whole map.
  if (HasMet() && vertex.cost > best_.cost * alternateRatio_) return false;
  return NeedInsertNewNodesIntoPQ() || vertex.shortcutLevel < side.GetCurrentLevel();
}

// No road of the route is reached before the forward side's front is; 0 when that is not known.
uint32_t BidirDijkstra::EarliestTime() const {
  if (!forward_.IsOpenSetEmpty()) return forward_.GetTopOpenVertex().time;
  return HasMet() ? backward_.GetVertex(best_.backwardVertex).time : 0;
}

// --- Meetings

void BidirDijkstra::UpdateRouteCost(RouteGraphSearchEx& side, int32_t index) {
  RouteGraphSearchEx& other = OtherThan(side);
  const RouteVertexEx& vertex = side.GetVertex(index);
  const int32_t twin = other.FindVertex(vertex.nodeId);
  if (twin == noVertex || other.IsOpen(twin) ||
      (vertex.isStart() && other.GetVertex(twin).isStart()))
    return;

  MeetNodesInfo meeting{index, twin, sumOf(vertex.cost, other.GetVertex(twin).cost)};
  if (!side.isForward()) std::swap(meeting.forwardVertex, meeting.backwardVertex);
  if (meeting.cost < best_.cost) {
    best_ = meeting;
    side.RaiseTo(other.GetCurrentLevel());
    other.RaiseTo(side.GetCurrentLevel());
  }
  candidates_.StoreAlternateRouteCandidate(meeting);
}

bool BidirDijkstra::NeedInsertNewNodesIntoPQ() const {
  if (!HasMet() || forward_.GetCurrentLevel() != backward_.GetCurrentLevel()) return true;
  if (maxRouteResultNum_ <= 1 || candidates_.size() >= maxRouteResultNum_) return false;
  const double fronts = double{1} * forward_.GetTopOpenVertexG() + backward_.GetTopOpenVertexG();
  return fronts / best_.cost <= alternateRatio_;
}

}  // namespace micro
