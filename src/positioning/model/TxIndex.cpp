/*
 * Compares, turns and orders the names of edges.
 */
#include "positioning/model/TxIndex.h"

#include <tuple>

namespace CPNL {

namespace {

constexpr int32_t directionBit = 1 << 20;

auto Numbers(const TxIndexBase& index) {
  return std::tie(index.m_nId0, index.m_nId1, index.m_nId2, index.m_nId3);
}

}  // namespace

bool TxIndex::IsSame(const TxIndex& other) const {
  TxIndex turned = other;
  // Takes over this index's direction bit, so the comparison below can't fail on it. Other types
  // must match exactly.
  if (type == FID::TYPE_TILE_FEATURE && other.type == type)
    turned.m_nId1 = (other.m_nId1 & ~directionBit) | (m_nId1 & directionBit);
  return *this == turned;
}

void TxIndex::Reverse() {
  if (type == FID::TYPE_TILE_FEATURE) m_nId1 ^= directionBit;
}

// Indices with equal numbers but different types count as the same key.
bool TxIndexCmp::operator()(const TxIndexBase& a, const TxIndexBase& b) const {
  return Numbers(a) < Numbers(b);
}

}  // namespace CPNL
