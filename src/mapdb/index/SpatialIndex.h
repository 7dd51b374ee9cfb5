#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/index/SecondLevelBlock.h"
#include "mapdb/index/SpatialKeyGenerator.h"

namespace Qz::MapDb {

class InputStream;
class OrvikReaderImpl;
class SpatialSearcher;

// Where the features of one feature set lie: by feature index, the key of the feature's cell and
// the address of its record. Features are numbered in the order of their keys. Read once and then
// shared by all readers, each of which brings its own stream of the file.
class SpatialIndex {
 public:
  enum Type : uint32_t { OneLevel = 1, TwoLevel = 2 };

  virtual ~SpatialIndex() = default;
  SpatialIndex(const SpatialIndex&) = delete;
  SpatialIndex& operator=(const SpatialIndex&) = delete;

  virtual Type GetType() const = 0;
  // The record's address and, on demand, its size; 0 when there is no such feature or its record
  // does not lie in the file.
  uint32_t GetFeatAddress(InputStream& stream, uint32_t index) const;
  uint32_t GetFeatAddress(InputStream& stream, uint32_t index, uint32_t& size) const;
  // All ones when there is no such feature; 2^64 - 2 for a feature that is filed without a key.
  uint64_t GetFeatKey(InputStream& stream, uint32_t index) const;

  // A searcher over this index, for the reader that will use it.
  virtual std::unique_ptr<SpatialSearcher> CreateSearcher(OrvikReaderImpl* reader,
                                                          uint16_t featSetId) const = 0;

  const SpatialKeyGenerator& GetKeyGenerator() const { return generator_; }
  // The keys of all features, when they are in memory; else null.
  virtual const KeyLib::UsedKeys* GetUsedKeys() const { return nullptr; }

  static constexpr uint32_t keyOfNone = 0xFFFFFFFE;  // stored for a feature without a key
  static uint64_t WidenKey(uint32_t stored) {
    return stored == keyOfNone ? ~uint64_t{1} : stored == 0xFFFFFFFF ? ~uint64_t{0} : stored;
  }

 protected:
  explicit SpatialIndex(const SpatialKeyGenerator& generator) : generator_(generator) {}

  // The item and the address where its record ends.
  virtual bool Find(InputStream& stream, uint32_t index, SpatialKeyDwordItem& item,
                    uint32_t& end) const = 0;

 private:
  SpatialKeyGenerator generator_;
};

class SpatialIndexCreator {
 public:
  static constexpr size_t headerSize = 36;

  // Reads the index whose header lies at the offset; null when it is of no known kind or damaged.
  static std::unique_ptr<SpatialIndex> CreateInstance(InputStream& stream, uint32_t offset);
};

// The whole table in memory.
class SpatialIndexOneLevel : public SpatialIndex {
 public:
  // The table holds the count of features and one item more, which ends the last record.
  SpatialIndexOneLevel(const SpatialKeyGenerator& generator, std::vector<uint8_t> table);

  Type GetType() const override { return OneLevel; }
  std::unique_ptr<SpatialSearcher> CreateSearcher(OrvikReaderImpl*, uint16_t) const override;

  const KeyLib::UsedKeys* GetUsedKeys() const override { return &keys_; }
  uint32_t GetFeatureCount() const { return keys_.count; }
  // The first feature from `first` on whose key is not below the key.
  uint32_t LowerBound(uint32_t first, uint64_t key) const;

 protected:
  bool Find(InputStream&, uint32_t index, SpatialKeyDwordItem&, uint32_t& end) const override;

 private:
  uint32_t AddressOf(uint32_t index) const {  // the item behind the last feature has one too
    return LoadLittle<uint32_t>(&table_[index * size_t{8} + 4]);
  }

  std::vector<uint8_t> table_;  // as stored
  KeyLib::UsedKeys keys_;       // in the table
};

// A table of blocks in memory; the blocks themselves are read when needed. A feature index consists
// of the block's number, in its high bits, and the position in the block.
class SpatialIndexTwoLevel : public SpatialIndex {
 public:
  struct Body {
    unsigned blockBits = 0;         // of a feature index
    uint32_t largestBlockSize = 0;  // bytes
    uint32_t featureCount = 0;      // feature indexes lie below it
    uint32_t blockCount = 0;
  };
  SpatialIndexTwoLevel(const SpatialKeyGenerator& generator, const Body& body,
                       std::vector<uint8_t> table);

  Type GetType() const override { return TwoLevel; }
  std::unique_ptr<SpatialSearcher> CreateSearcher(OrvikReaderImpl* reader,
                                                  uint16_t featSetId) const override;

  uint32_t GetBlockCount() const { return body_.blockCount; }
  uint32_t GetLargestBlockSize() const { return body_.largestBlockSize; }
  uint32_t GetFeatureCount() const { return body_.featureCount; }

  uint32_t GetBlockNumber(uint32_t index) const {
    return static_cast<uint32_t>(uint64_t{index} >> PositionBits());
  }
  uint32_t GetPosition(uint32_t index) const {
    return static_cast<uint32_t>(index & ((uint64_t{1} << PositionBits()) - 1));
  }
  uint32_t GetFeatIndex(uint32_t blockNumber, uint32_t position) const {
    return static_cast<uint32_t>((uint64_t{blockNumber} << PositionBits()) + position);
  }

  uint32_t GetBlockKey(uint32_t blockNumber) const {  // of its first item
    return LoadLittle<uint32_t>(&table_[blockNumber * size_t{8}]);
  }
  uint32_t GetBlockOffset(uint32_t blockNumber) const {
    return LoadLittle<uint32_t>(&table_[blockNumber * size_t{8} + 4]);
  }
  // The first block that may hold an item whose key is not below the key.
  uint32_t FindBlock(uint32_t key) const;

  // Reads a block from the file; false when there is none or it is damaged.
  bool GetBlock(InputStream& stream, uint32_t blockNumber, SecondLevelBlock& block) const;
  // Reads the bytes of a block into a buffer of the largest block size; their number, 0 on failure.
  size_t FillBlockBuf(InputStream& stream, uint32_t blockNumber, uint8_t* buffer) const;

 protected:
  bool Find(InputStream&, uint32_t index, SpatialKeyDwordItem&, uint32_t& end) const override;

 private:
  unsigned PositionBits() const { return 32 - body_.blockBits; }
  size_t BlockSize(InputStream& stream, uint32_t blockNumber) const;  // 0 for a damaged one

  Body body_;
  std::vector<uint8_t> table_;  // as stored
};

}  // namespace Qz::MapDb
