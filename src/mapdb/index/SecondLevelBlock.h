#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "mapdb/common/BitStream.h"

namespace Qz::MapDb {

// Where a feature is filed: its key and the file address of its record.
struct SpatialKeyDwordItem {
  uint32_t key = 0xFFFFFFFF;
  uint32_t address = 0;

  bool operator==(const SpatialKeyDwordItem&) const = default;
};

// One packed block of a two-level spatial index. Keys and addresses grow almost evenly, so each
// item holds only its distance from the straight line through the block.
class SecondLevelBlock {
 public:
  static constexpr size_t headerSize = 36;

  // Reading. The block keeps the given bytes in use; false, and an empty block, when they are none.
  // There may be more of them than the block takes.
  bool SetInBuffer(const uint8_t* bytes, size_t size);  // the caller's
  bool SetInBuffer(std::unique_ptr<uint8_t[]> bytes, size_t size);

  // What a block takes in the file, by its header.
  static uint64_t SizeOf(const uint8_t* header);

  uint32_t GetCount() const { return header_.count; }
  size_t GetSize() const { return headerSize + PackedSize(); }
  // Where the record at a position begins; behind the last one, where that ends.
  uint32_t GetAddress(uint32_t position) const {
    return position < header_.count ? AddressAt(position) : header_.end.address;
  }
  bool UnPackItem(uint32_t position, SpatialKeyDwordItem& item) const;
  // The first position of [first, last) whose key is not below, or above, the key; else last.
  // Fastest when that is near the first.
  uint32_t LowerBound(uint32_t first, uint32_t last, uint64_t key) const;
  uint32_t UpperBound(uint32_t first, uint32_t last, uint64_t key) const {
    return LowerBound(first, last, key + 1);
  }

  // Writing.
  SecondLevelBlock() = default;
  // B is the number of block bits in a feature index, largestSize the most bytes of a block.
  SecondLevelBlock(unsigned blockBits, uint32_t largestSize, uint32_t smallestCount)
      : blockBits_(blockBits), largestSize_(largestSize), smallestCount_(smallestCount) {}
  // Takes the first count items of n, sorted by key; the item behind them, of the next block or the
  // sentinel, must be there too.
  bool Fill(const SpatialKeyDwordItem* items, uint32_t n, uint32_t count);
  // Chooses the count with the fewest bits per item.
  bool Fill(const SpatialKeyDwordItem* items, uint32_t n);
  std::vector<uint8_t> Encode() const;

 private:
  struct Header {
    SpatialKeyDwordItem start, end;  // of the first item, and of the one behind the block
    uint32_t count = 0;
    uint32_t keyBits = 0, addressBits = 0;  // of each item
    int32_t smallestKey = 0, smallestAddress = 0;
  };

  size_t PackedSize() const {
    return static_cast<size_t>(
        (uint64_t{header_.count} * (header_.keyBits + header_.addressBits) + 7) / 8);
  }
  void SetHeader(const Header& header);
  uint32_t Packed(uint32_t position, unsigned skipped, unsigned bits) const {
    const size_t start = size_t{position} * (header_.keyBits + header_.addressBits);
    return BitStream::Field(packed_, PackedSize(), start + skipped, bits);
  }
  uint32_t KeyAt(uint32_t position) const {
    return header_.start.key + position * keySlope_ - static_cast<uint32_t>(header_.smallestKey) -
           Packed(position, 0, header_.keyBits);
  }
  uint32_t AddressAt(uint32_t position) const {
    return header_.start.address + position * addressSlope_ -
           static_cast<uint32_t>(header_.smallestAddress) -
           Packed(position, header_.keyBits, header_.addressBits);
  }

  Header header_;
  uint32_t keySlope_ = 0, addressSlope_ = 0;
  const uint8_t* packed_ = nullptr;
  std::unique_ptr<uint8_t[]> owned_;

  unsigned blockBits_ = 0;
  uint32_t largestSize_ = 0;
  uint32_t smallestCount_ = 0;
  std::vector<SpatialKeyDwordItem> residuals_;
};

}  // namespace Qz::MapDb
