#include "positioning/tiles/TxTile.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/snapping/Snap.h"

namespace CPNL {

namespace {

constexpr int tileSizeBits = 10;
constexpr int tileSize = 1 << tileSizeBits;
constexpr int lowestLat = -9000000;
constexpr int lowestLon = -18000000;

// How far from its tile's border an end must lie to count as inside.
constexpr int borderBand = 68;
// Ends this near to each other, by Manhattan distance, meet.
constexpr int joinDistance = 4;

const TxPoint& EndOf(const TxEdge& edge, int end) {
  return end == 0 ? edge.m_vPoints.front() : edge.m_vPoints.back();
}

const std::vector<TxIndex>& ConnectedAt(const TxEdge& edge, int end) {
  return end == 0 ? edge.m_pLink->m_vHeadConnect : edge.m_pLink->m_vTailConnect;
}

int Distance(const TxPoint& a, const TxPoint& b) {
  return std::abs(a.m_nLat - b.m_nLat) + std::abs(a.m_nLon - b.m_nLon);
}

void Link(TxEdgeNode& from, TxEdgeNode& to) {
  from.AddSuccessors(&to);
  to.AddPredecessors(&from);
}

// The node of the other edge that meets this end; null if none does, or both.
TxEdgeNode* FindJoinEnd(const TxEdge& edge, int end, TxEdge& other) {
  const TxPoint& place = EndOf(edge, end);
  const int toHead = Distance(place, EndOf(other, 0));
  const int toTail = Distance(place, EndOf(other, 1));
  if (std::min(toHead, toTail) > joinDistance || toHead == toTail) return nullptr;
  return &other.m_pLink->m_Node[toHead < toTail ? 0 : 1];
}

// Links one end with those of the edges connected there that the tile has.
void LinkEnd(TxEdge& edge, int end, const TxTile& tile) {
  for (const TxIndex& index : ConnectedAt(edge, end)) {
    TxEdge* other = tile.GetEdge(index);
    if (!other || other->m_vPoints.empty()) continue;
    if (TxEdgeNode* joined = FindJoinEnd(edge, end, *other))
      Link(edge.m_pLink->m_Node[end], *joined);
  }
}

// Whether two copies of a feature are different pieces of it, cut at their tiles' border.
bool bTwoSameFIDEdgesClipped(const TxEdge& edge, const TxEdge& copy) {
  if (!(edge.m_FeatureID == copy.m_FeatureID)) return false;
  const auto ends = [](const TxEdge& of) {
    const TxPoint& head = EndOf(of, 0);
    const TxPoint& tail = EndOf(of, 1);
    return std::pair(std::minmax({head.m_nLat, tail.m_nLat}),
                     std::minmax({head.m_nLon, tail.m_nLon}));
  };
  return ends(edge) != ends(copy);
}

// The place on another tile's copy of the feature where travel that arrives at this node goes on.
bool GotCloneNodeFromEdge(const TxEdgeNode& node, TxEdge& copy, TxCloneNode& clone) {
  if (node.m_pQzEdge == &copy || !node.m_pQzEdge->m_FeatureID.IsSame(copy.m_FeatureID))
    return false;
  int lat;
  int lon;
  TxVehicleLocation end;
  if (!node.GetCoordinates(lat, lon) || !node.GetOutDirHeading(end.m_nHeading)) return false;
  end.m_nLat = lat;
  end.m_nLon = lon;

  const TxNavThreshold threshold;
  QzSnapCandidate found;
  const SnapOptions options{.flags = SNAP_LIMIT_HEADING | SNAP_LIMIT_DISTANCE,
                            .maxDist = threshold.m_nPosThresh,
                            .headingLimit = threshold.m_nHeadingThresh};
  if (Snap::Snap2Edge(copy, end, options, found) == 0 || !found.m_pNode) return false;
  clone = {found.m_pNode, found.m_dOffset};
  return true;
}

void TakeClone(TxEdgeNode& node, TxEdge& copy) {
  if (node.m_Clone.pNode || !GotCloneNodeFromEdge(node, copy, node.m_Clone)) return;
  node.m_Clone.pNode->m_vClonedBy.push_back(&node);
}

void DropClone(TxEdgeNode& node) {
  if (node.m_Clone.pNode) std::erase(node.m_Clone.pNode->m_vClonedBy, &node);
  node.m_Clone = {};
}

void TakeLinks(TxEdgeNode& node, const TxEdgeNode& copy) {
  for (TxEdgeNode* successor : copy.m_vSuccessors) Link(node, *successor);
  for (TxEdgeNode* predecessor : copy.m_vPredecessors) Link(*predecessor, node);
}

// The direction of Link2Tile that gives `tile` its links to the other one.
void LinkTo(const TxTile& tile, const TxTile& other) {
  for (const auto& [index, edge] : tile.m_mapEdges) {
    if (!edge->m_bBorder) continue;
    TxEdgeNode* nodes = edge->m_pLink->m_Node;
    TxEdge* copy = other.GetEdge(index);
    if (copy && copy->m_vPoints.empty()) copy = nullptr;
    if (copy) {
      edge->m_pLink->m_vLinkedTiles.push_back(other.m_nTileID);
      if (bTwoSameFIDEdgesClipped(*edge, *copy)) {
        TakeClone(nodes[0], *copy);
        TakeClone(nodes[1], *copy);
        continue;
      }
    }
    for (int end = 0; end < 2; ++end) {
      if (!(nodes[end].m_nFlags & TxEdgeNode::OUTSIDE)) continue;
      if (copy) TakeLinks(nodes[end], copy->m_pLink->m_Node[end]);
      LinkEnd(*edge, end, other);
    }
  }
}

bool Holds(const TxTile& tile, const TxEdgeNode* node) {
  return Expect(node && node->m_pQzEdge, "NULL!=pNode && NULL!=pNode->m_pQzEdge") &&
         tile.GetEdge(node->m_pQzEdge->m_FeatureID) == node->m_pQzEdge;
}

void CutLinksTo(const TxTile& tile, const TxTile& other) {
  const auto leadsThere = [&](TxEdgeNode* node) { return Holds(other, node); };
  for (const auto& [index, edge] : tile.m_mapEdges) {
    if (!edge->m_bBorder) continue;
    for (TxEdgeNode& node : edge->m_pLink->m_Node) {
      std::erase_if(node.m_vSuccessors, leadsThere);
      std::erase_if(node.m_vPredecessors, leadsThere);
      if (node.m_Clone.pNode && leadsThere(node.m_Clone.pNode)) DropClone(node);
    }
  }
}

}  // namespace

TxTile::TxTile(const TxTile& other)
    : QzBoundingBox(other), m_nTileID(other.m_nTileID), m_mapStrings(other.m_mapStrings) {
  for (const auto& [index, edge] : other.m_mapEdges)
    m_mapEdges.emplace_hint(m_mapEdges.end(), index, std::make_unique<TxEdge>(*edge));
  ResolveNames();
}

bool TxTile::AddEdge(const TxIndex& index, std::unique_ptr<TxEdge> edge) {
  return m_mapEdges.try_emplace(index, std::move(edge)).second;
}

bool TxTile::AddString(int id, std::string text) {
  return m_mapStrings.try_emplace(id, std::move(text)).second;
}

TxEdge* TxTile::GetEdge(const TxIndex& index) const {
  const auto found = m_mapEdges.find(index);
  return found == m_mapEdges.end() ? nullptr : found->second.get();
}

TxEdge* TxTile::GetEdge(int id) const {
  const auto found = std::ranges::find_if(
      m_mapEdges, [id](const auto& entry) { return entry.second->m_nEdgeID == id; });
  return found == m_mapEdges.end() ? nullptr : found->second.get();
}

const std::string* TxTile::GetString(int id) const {
  const auto found = m_mapStrings.find(id);
  return found == m_mapStrings.end() ? nullptr : &found->second;
}

void TxTile::ResolveNames() {
  for (const auto& [index, edge] : m_mapEdges) edge->ResolveName(&m_mapStrings);
}

void TxTile::ResolveFID(FID::TYPE type) {
  for (const auto& [index, edge] : m_mapEdges) {
    edge->m_nTileID = m_nTileID;
    TxIndex& id = edge->m_FeatureID;
    if (type == FID::TYPE_TILE_FEATURE)
      id.type = type;
    else
      id = TxIndex(QzMath::LOW(m_nTileID), QzMath::LOW(m_nTileID >> 32), edge->m_nEdgeID, id.m_nId3,
                   FID::TYPE_TILE_EDGE);
  }
}

void TxTile::Clear() {
  m_mapEdges.clear();
  m_mapStrings.clear();
}

void TxTile::ResolveLink(std::set<int64_t>* reached) {
  if (m_bLinked) return;
  m_bLinked = true;
  for (const auto& [index, edge] : m_mapEdges) edge->InitLink();

  for (const auto& [index, edge] : m_mapEdges) {
    edge->m_nTileID = m_nTileID;
    edge->m_bBorder = false;
    if (edge->m_vPoints.empty()) continue;
    for (int end = 0; end < 2; ++end) {
      const TxPoint& place = EndOf(*edge, end);
      if (!BoundingBoxCheck(place.m_nLon, place.m_nLat, -borderBand)) {
        edge->m_pLink->m_Node[end].m_nFlags |= TxEdgeNode::OUTSIDE;
        edge->m_bBorder = true;
        int64_t tile;
        Coord2Ti(place.m_nLon, place.m_nLat, tile);
        if (reached) reached->insert(tile);
      }
      LinkEnd(*edge, end, *this);
    }
  }
}

void TxTile::Link2Tile(TxTile& other) {
  if (!m_bLinked || !other.m_bLinked) return;
  if (m_setLinkedTiles.insert(other.m_nTileID).second) LinkTo(*this, other);
  if (other.m_setLinkedTiles.insert(m_nTileID).second) LinkTo(other, *this);
}

void TxTile::CutLink(TxTile& other) {
  if (m_setLinkedTiles.erase(other.m_nTileID)) CutLinksTo(*this, other);
  if (other.m_setLinkedTiles.erase(m_nTileID)) CutLinksTo(other, *this);
}

void TxTile::ResolveCutLink() {
  if (!m_bLinked) return;
  for (const auto& [index, edge] : m_mapEdges) {
    for (TxEdgeNode& node : edge->m_pLink->m_Node) {
      for (TxEdgeNode* successor : node.m_vSuccessors) successor->DelPredecessors(&node);
      for (TxEdgeNode* predecessor : node.m_vPredecessors) predecessor->DelSuccessors(&node);
      node.m_vSuccessors.clear();
      node.m_vPredecessors.clear();
      DropClone(node);
      for (TxEdgeNode* copy : node.m_vClonedBy) copy->m_Clone = {};
      node.m_vClonedBy.clear();
    }
  }
}

void TxTile::Coord2Ti(int lon, int lat, int64_t& id) {
  const int64_t row = (int64_t{lat} - lowestLat) >> tileSizeBits;
  const int64_t column = ((int64_t{lon} - lowestLon) >> tileSizeBits) & 0xFFFF;
  id = QzMath::LOW(row * 65536 + column);
}

void TxTile::Ti2Coord(int64_t id, int& lon, int& lat) {
  lon = static_cast<int>(id & 0xFFFF) * tileSize + lowestLon;
  lat = static_cast<int>(id >> 16 & 0xFFFF) * tileSize + lowestLat;
}

void TxTile::SurroundingTiles(int64_t id, std::set<int64_t>& tiles) {
  int lon;
  int lat;
  Ti2Coord(id, lon, lat);
  for (const int east : {-tileSize, 0, tileSize}) {
    for (const int north : {-tileSize, 0, tileSize}) {
      int64_t neighbour;
      Coord2Ti(lon + east, lat + north, neighbour);
      if (neighbour != id) tiles.insert(neighbour);
    }
  }
}

}  // namespace CPNL
