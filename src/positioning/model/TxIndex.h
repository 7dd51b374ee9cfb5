#pragma once

#include <cstdint>

namespace CPNL {

struct FID {
  enum TYPE : int32_t {
    TYPE_INVALID = 0,
    TYPE_NR_EDGE = 1,       // route, segment and edge number
    TYPE_TILE_EDGE = 2,     // low and high half of the tile's id, edge id
    TYPE_TILE_FEATURE = 3,  // as the tile's data gives it; bit 20 of the second number: direction
  };
};

// Names an edge. What the numbers mean depends on the type.
struct TxIndexBase {
  int32_t m_nId0 = 0;
  int32_t m_nId1 = 0;
  int32_t m_nId2 = 0;
  int32_t m_nId3 = 0;
  FID::TYPE type = FID::TYPE_INVALID;

  void ReSet() { *this = TxIndexBase(); }
  bool IsValid() const {
    return type != FID::TYPE_INVALID && (m_nId0 | m_nId1 | m_nId2 | m_nId3) != 0;
  }
  bool operator==(const TxIndexBase&) const = default;
};

struct TxIndex : TxIndexBase {
  TxIndex() = default;
  TxIndex(int32_t id0, int32_t id1, int32_t id2, int32_t id3, FID::TYPE idType)
      : TxIndexBase{id0, id1, id2, id3, idType} {}

  bool operator==(const TxIndex&) const = default;
  // Equal but for the direction of a feature.
  bool IsSame(const TxIndex& other) const;
  // Turns a feature's direction round.
  void Reverse();
};

// Orders by the numbers alone.
struct TxIndexCmp {
  bool operator()(const TxIndexBase& a, const TxIndexBase& b) const;
};

// One occurrence of an edge in the routes.
struct RIndex {
  int32_t m_nRoute = 0;
  int32_t m_nSegment = 0;
  int32_t m_nEdge = 0;

  bool operator==(const RIndex&) const = default;
};

}  // namespace CPNL
