#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/index/AttributeIndex.h"
#include "mapdb/query/SpatialSearcher.h"

namespace Qz::MapDb {

// Searches an attribute index for the features whose value matches a text pattern: key by key in
// the order of the pattern's keys, then by spatial key. A feature with several of the keys comes
// once for each. Set the pattern before the first Next.
class AttrSearcher : public SpatialSearcher {
 public:
  AttrSearcher(const AttributeIndex& index, OrvikReaderImpl* reader, uint16_t featSetId);

  void SetPattern(const std::string& pattern);

  void Reset() override;
  uint32_t Next() override;
  uint32_t NextScanAll() override;
  int32_t GetCurrentAttrKey(uint32_t& key) const override;

 protected:
  AttrIndex2ndLvBlock* SecondLevel(uint32_t firstLevelIndex) const;
  AttrIndex3rdLvBlock* ThirdLevel(uint32_t firstLevelIndex, uint32_t secondLevelIndex) const;

  const AttributeIndex& attributes_;
  OrvikReaderImpl* const reader_;
  const uint16_t featSetId_;
  AttrKeys keys_;  // of the pattern

 private:
  bool NextKey();
  bool NextRange();
  bool NextInterval();
  bool Fill();

  // The walk, from the outer to the inner loop.
  size_t nextKey_ = 0;
  uint32_t firstLevelIndex_ = AttributeIndex::notFound;
  size_t nextRange_ = 0;
  uint64_t low_ = 0, high_ = 0;              // the range
  uint32_t interval_ = 0, intervalEnd_ = 0;  // second-level items; the first is the next one
  uint32_t element_ = 0, elementEnd_ = 0;    // of the interval before
  std::array<uint32_t, 64> features_;        // decoded ahead
  size_t next_ = 0, end_ = 0;
};

}  // namespace Qz::MapDb
