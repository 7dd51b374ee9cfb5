/*
 * Grows one side of a search as a table of vertices chained by prevIndex, with nodeMap_ to find a
 * node and openSet_ to order the open ones by key. Clear comes first, then Aim, because a vertex
 * takes its heuristic into its key when it is added. A popped index is put to Admits, and
 * AddConnectVertex then enters the nodes behind it through InsertVertex. Vertices stay in the
 * table until Clear, so their indexes remain valid that long.
 */
#include "routing/search/RouteGraphSearchEx.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "mapdb/geometry/BinSegment.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "routing/model/Cost.h"

namespace micro {

using namespace Qz::MapDb;

// The access and the model are held by reference and must outlive this side.
RouteGraphSearchEx::RouteGraphSearchEx(RouteAttrsAccess& access, const BaseCostModel& costs,
                                       AbstractNetwork::SEARCH_DIRECTION direction)
    : access_(access), model_(costs.Mode().Model()), network_(access, costs, direction) {}

void RouteGraphSearchEx::Clear(uint32_t maxLevel, bool turnsAnywhere) {
  network_.ResetConsiderUTurnFlag(true);
  turnsAnywhere_ = turnsAnywhere;
  vertices_.clear();
  nodeMap_.Clear();
  openSet_.clear();
  junctionEdges_.clear();
  isFull_ = false;
  Aim({}, {});
  level_ = 0;
  maxLevel_ = maxLevel;
  levelCounts_ = {};
  pushedEdges_.clear();
  poppedEdges_.clear();
  plainContinueLimit_ = heuristicContinueLimit_ = noLimit;
}

void RouteGraphSearchEx::Aim(const BinPoint& own, const BinPoint& other) {
  ownRefPoint_ = own;
  otherRefPoint_ = other;
  odDistance_ = toInt32(BinSegment(own, other).EarthDist());
}

// --- Vertices

// Halfway between the estimates of both sides, so that they agree. Only shortcuts know their ends.
int32_t RouteGraphSearchEx::CalHeuristicCost(const Edge& edge) const {
  // With a speed of 20, an end 1000 from the other start and 400 from the own one gives (50 - 20)
  // * 0.5 = 15, hence 1500. An end nearer to the own start raises the key, one nearer to the other
  // start lowers it, even below the cost.
  BinPoint end;
  if (!edge->GetEndPoint(end, edge.id.direction)) return 0;
  const double behind = BinSegment(end, ownRefPoint_).EarthDist() / model_.heuristicSpeed;
  const double ahead = BinSegment(end, otherRefPoint_).EarthDist() / model_.heuristicSpeed;
  return saturated(int64_t{100} * toInt32((ahead - behind) * 0.5));
}

int32_t RouteGraphSearchEx::AddVertex(const NodeId& node, int32_t cost, uint32_t time) {
  // With 65535 vertices in the table the next new node is refused and the flag stays up until
  // Clear. Known vertices can still get a cheaper way.
  isFull_ |= vertices_.size() == mostVertices;
  if (isFull_) return noVertex;
  RouteVertexEx& vertex = vertices_.emplace_back(RouteVertexEx{node, cost, cost, time});
  if (const std::optional<Edge> edge = Edge::read(node.edge, access_)) {
    vertex.key = sumOf(cost, CalHeuristicCost(*edge));
    vertex.shortcutLevel = static_cast<uint8_t>((*edge)->GetShortcutLevel());
  }
  // The map enters the last vertex of the table, so this must follow emplace_back. Both callers
  // have looked for the node first, which keeps it unique.
  nodeMap_.InsertLast();
  return static_cast<int32_t>(vertices_.size() - 1);
}

// A node entered before keeps its first cost and time, even if this link is cheaper.
int32_t RouteGraphSearchEx::InsertVertexNoOpenset(const Link& link, uint32_t time) {
  const int32_t known = FindVertex(link.node);
  return known != noVertex ? known : AddVertex(link.node, link.cost, time);
}

void RouteGraphSearchEx::InsertVertex(int32_t prevIndex, const Link& link, int32_t cost,
                                      uint32_t time) {
  int32_t index = FindVertex(link.node);
  if (index == noVertex)
    index = AddVertex(link.node, cost, time);
  else if (vertices_[index].isStart() || cost >= vertices_[index].cost)
    return;
  if (index == noVertex) return;

  RouteVertexEx& vertex = vertices_[index];
  // Shifting the key by the change in cost keeps its heuristic part without reading the edge
  // again: cost 500 and key 620 become 450 and 570. For a new vertex the change is 0.
  vertex.key = sumOf(vertex.key, cost - vertex.cost);
  vertex.cost = cost;
  vertex.time = time;
  vertex.prevIndex = prevIndex;
  // The edges of a replaced way stay in junctionEdges_, but no vertex points to them any more.
  vertex.junctionOffset = static_cast<uint32_t>(junctionEdges_.size());
  vertex.junctionCount = static_cast<uint16_t>(link.junctionEdges.size());
  junctionEdges_.insert(junctionEdges_.end(), link.junctionEdges.begin(), link.junctionEdges.end());
  // A vertex that was already popped is opened again when a cheaper way reaches it.
  if (!openSet_.contains(index)) Count(vertex, pushedEdges_, 1);
  openSet_.put(index, vertex.key);
}

int32_t RouteGraphSearchEx::PopOpenSet() {
  const int32_t index = openSet_.pop();
  Count(vertices_[index], poppedEdges_, -1);
  return index;
}

int32_t RouteGraphSearchEx::GetTopOpenVertexG() const {
  return openSet_.empty() ? INT32_MAX : GetTopOpenVertex().cost;
}

BinPoint RouteGraphSearchEx::GetTopOpenVertexPt() const {
  const DirectedEdgeId& edge = GetTopOpenVertex().nodeId.edge;
  BinPoint point;
  RouteAttrAccess::GetEndPoint(edge.id, edge.direction, point, access_.Reader());
  return point;
}

// --- Expansion

bool RouteGraphSearchEx::Admits(int32_t index) {
  constexpr int32_t startAreaCost = 30000;
  constexpr size_t startAreaVertices = 50;
  const RouteVertexEx& vertex = vertices_[index];
  if (!turnsAnywhere_ && (vertex.cost > startAreaCost || vertices_.size() > startAreaVertices))
    network_.ResetConsiderUTurnFlag(false);

  // This must precede the test below, which would otherwise compare with a limit that is still
  // due. The vertex asked about is already popped, so the top is the next one.
  UpdateLowLevelCostValue();
  // At level 0 every vertex passes. Later a lower one passes only below the limit of its kind:
  // plain if its key equals its cost, otherwise heuristic.
  return vertex.level() >= level_ ||
         vertex.key < (vertex.key == vertex.cost ? plainContinueLimit_ : heuristicContinueLimit_);
}

void RouteGraphSearchEx::UpdateLowLevelCostValue() {
  constexpr int32_t allowance = 60;
  if (openSet_.empty()) return;
  const RouteVertexEx& top = GetTopOpenVertex();
  // A plain top with key 900 sets the limit to 960, so lower vertices with plain keys up to 959
  // are still followed. Each limit is set once per promotion.
  if (plainContinueLimit_ == dueLimit && top.key == top.cost)
    plainContinueLimit_ = sumOf(top.key, allowance);
  if (heuristicContinueLimit_ == dueLimit && (top.key > top.cost || top.key < 0))
    heuristicContinueLimit_ = sumOf(top.key, allowance);
}

uint32_t RouteGraphSearchEx::CaculateTimeCost(uint32_t time, const Link& link,
                                              uint32_t earliest) const {
  const auto seconds = static_cast<uint32_t>(link.time / 100);
  if (isForward()) return time + seconds;
  // Going backward, time 1000 less 250 seconds gives 750, which an earliest time of 900 lifts to
  // 900. The inner min keeps the unsigned difference from wrapping.
  return time == 0 || earliest == 0 ? 0 : std::max(time - std::min(time, seconds), earliest);
}

void RouteGraphSearchEx::AddConnectVertex(int32_t index, uint32_t earliest) {
  // A copy, because InsertVertex may grow the table and move its vertices.
  const RouteVertexEx vertex = vertices_[index];
  const std::vector<Link>& links = network_.Expand(vertex.nodeId, vertex.time);
  // Below the shortcuts of its level, a side takes the first way up, and no other link.
  const bool movesUp = vertex.shortcutLevel < level_ &&
                       std::ranges::any_of(links, [](const Link& link) { return link.node.isUp; });
  const bool isContinued = vertex.level() < level_;
  for (const Link& link : links) {
    if (link.node.isUp != movesUp) continue;
    // At level 2 a road of class 3 passes (2 >= 2) and one of class 2 does not. Class 0 wraps
    // round to the largest number and passes at any level.
    if (movesUp || isContinued || link.node.functionClass - 1u >= level_)
      InsertVertex(index, link, sumOf(vertex.cost, link.cost),
                   CaculateTimeCost(vertex.time, link, earliest));
  }
}

// --- Levels

void RouteGraphSearchEx::Count(const RouteVertexEx& vertex, EdgeSet& counted, int32_t change) {
  // Edges are counted, not vertices: two states of one edge add 1 together, and the first one
  // popped takes it off again.
  const uint32_t level = vertex.level();
  if (level > level_ && level <= topLevel && !vertex.nodeId.isPunished &&
      counted.insert(vertex.nodeId.edge).second)
    levelCounts_[level] += change;
}

void RouteGraphSearchEx::Promote() {
  constexpr int32_t longRoute = 500000;
  if (level_ >= maxLevel_) return;
  const RcmItem::Promotion& needed = model_.promotions[level_ + 1];
  // At level 1 the open edges of levels 2 to 4 are added up; reaching the needed number exactly is
  // enough.
  if (std::accumulate(levelCounts_.begin() + level_ + 1, levelCounts_.end(), 0) <
      (odDistance_ <= longRoute ? needed.minValue : needed.maxValue))
    return;
  ++level_;
  pushedEdges_.clear();
  poppedEdges_.clear();
  // Both limits now wait for the next suitable tops. RaiseTo, in contrast, changes the level
  // alone.
  plainContinueLimit_ = heuristicContinueLimit_ = dueLimit;
}

// --- Ways

std::vector<int32_t> RouteGraphSearchEx::BuildVertexIndexVector(int32_t index) const {
  std::vector<int32_t> path;
  for (; index != noVertex; index = vertices_[index].prevIndex) path.push_back(index);
  return path;
}

std::vector<RouteVertexEx> RouteGraphSearchEx::WayBackFrom(int32_t index) const {
  std::vector<RouteVertexEx> way;
  bool isCovered = false;
  for (const int32_t i : BuildVertexIndexVector(index)) {
    const RouteVertexEx& vertex = vertices_[i];
    // An up node repeats the edge before it. Backward the shortcut that follows covers that edge.
    if (vertex.nodeId.isUp) {
      // Backward, the chain shortcut, up node, edge, start yields shortcut, start. If the way
      // begins at the up node, no shortcut covers the edge, so it stays and the way still begins
      // with the meeting's edge, as RetrieveRoute needs.
      isCovered = !isForward() && i != index;
      continue;
    }
    if (!std::exchange(isCovered, false)) way.push_back(vertex);
    // This runs for a covered edge too: only the edge itself drops out, not those inside its
    // junction.
    for (uint32_t passed = 0; passed < vertex.junctionCount; ++passed)
      way.emplace_back().nodeId.edge = junctionEdges_[vertex.junctionOffset + passed];
  }
  return way;
}

}  // namespace micro
