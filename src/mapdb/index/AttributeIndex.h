#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/index/AttrIndexBlock.h"

namespace Qz::MapDb {

class AttrImplBase;
class SpatialIndex;
class SpatialSearcher;

// The features of one feature set by the keys that the attribute's codec makes of their values. In
// memory lies the table of attribute keys; the blocks behind it are read when needed. Read once and
// then shared by all readers.
class AttributeIndex {
 public:
  // Reads the index at the offset; null when it is damaged. Number is the attribute's position in
  // its feature set. The codec and the set's spatial index must outlive the index.
  static std::unique_ptr<AttributeIndex> Read(InputStream& stream, uint32_t offset, uint32_t number,
                                              const AttrImplBase* codec,
                                              const SpatialIndex* spatialIndex);

  uint32_t GetAttrNumber() const { return number_; }
  const AttrImplBase& GetCodec() const { return *codec_; }
  const SpatialIndex& GetSpatialIndex() const { return *spatialIndex_; }

  static constexpr uint32_t notFound = 0xFFFFFFFF;
  uint32_t GetCount() const { return static_cast<uint32_t>(table_.size() / 8); }
  uint32_t Find(uint32_t attributeKey) const;  // the first-level index of the key, or notFound
  uint32_t GetOffset(uint32_t firstLevelIndex) const {
    return LoadLittle<uint32_t>(&table_[firstLevelIndex * size_t{8} + 4]);
  }

  // Reads the blocks of a key; false when there is no such block or it is damaged.
  bool Get2ndLvBlock(InputStream& stream, uint32_t firstLevelIndex,
                     AttrIndex2ndLvBlock& block) const;
  bool Get3rdLvBlock(InputStream& stream, uint32_t firstLevelIndex, uint32_t secondLevelIndex,
                     AttrIndex3rdLvBlock& block) const;

  std::unique_ptr<SpatialSearcher> CreateSearcher(OrvikReaderImpl* reader,
                                                  uint16_t featSetId) const;

 private:
  AttributeIndex(uint32_t number, const AttrImplBase* codec, const SpatialIndex* spatialIndex)
      : number_(number), codec_(codec), spatialIndex_(spatialIndex) {}

  uint32_t number_;
  const AttrImplBase* codec_;
  const SpatialIndex* spatialIndex_;
  std::vector<uint8_t> table_;  // as stored: key and offset, sorted by key
};

}  // namespace Qz::MapDb
