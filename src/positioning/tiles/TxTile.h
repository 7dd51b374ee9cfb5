#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "positioning/model/TxEdge.h"

namespace CPNL {

// The edges of one area, by their index, and the texts of their names. Whoever makes a tile sets
// its id and box, adds resolved edges with ids that no other tile uses, and resolves their names.
class TxTile : public QzBoundingBox {
 public:
  using EdgeMap = std::map<TxIndex, std::unique_ptr<TxEdge>, TxIndexCmp>;

  int64_t m_nTileID = -1;
  EdgeMap m_mapEdges;
  TxStringTable m_mapStrings;
  bool m_bLinked = false;  // ResolveLink is done
  std::set<int64_t> m_setLinkedTiles;
  std::set<int64_t> m_setSurroundingTiles;  // the neighbours and the tiles that border edges reach

  TxTile() = default;
  // A copy isn't linked, and its names refer to its own texts.
  TxTile(const TxTile& other);
  TxTile& operator=(const TxTile&) = delete;

  // Both keep what is there under the same index or id, and then return false.
  bool AddEdge(const TxIndex& index, std::unique_ptr<TxEdge> edge);
  bool AddString(int id, std::string text);
  TxEdge* GetEdge(const TxIndex& index) const;
  // By m_nEdgeID.
  TxEdge* GetEdge(int id) const;
  const std::string* GetString(int id) const;

  void ResolveNames();
  // Gives every edge the tile's id and an index of this type.
  void ResolveFID(FID::TYPE type);
  void Clear();

  // ---- Links between edges, for schemes that build them.

  // Links the tile's edges with each other. Adds the tiles that its border edges reach.
  void ResolveLink(std::set<int64_t>* reached);
  // Links two tiles that are linked inside, both ways.
  void Link2Tile(TxTile& other);
  void CutLink(TxTile& other);
  // Takes the tile's nodes out of every list of other nodes.
  void ResolveCutLink();

  // Squares of 1024 units, numbered from coordinates.
  static void Coord2Ti(int lon, int lat, int64_t& id);
  static void Ti2Coord(int64_t id, int& lon, int& lat);
  // Adds the eight neighbours.
  static void SurroundingTiles(int64_t id, std::set<int64_t>& tiles);
};

}  // namespace CPNL
