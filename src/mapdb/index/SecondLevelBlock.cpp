/*
 * Packs sorted pairs of key and address into blocks and reads them back. An item is stored as its
 * distance from a straight line through the block, less the smallest such distance, in just as
 * many bits as the largest result needs. Writing goes from Fill, which sets the header and the
 * residuals, to Encode; reading goes from SetInBuffer to the item methods. Both sides take their
 * slopes from SetHeader, so a change to its rounding would make existing blocks unreadable.
 */
#include "mapdb/index/SecondLevelBlock.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/index/FirstWith.h"

namespace Qz::MapDb {
namespace {

// What one block costs beyond its items: its header and its place in the block table.
constexpr uint64_t bitsPerBlock = 8 * (SecondLevelBlock::headerSize + 8);
// A count is chosen only if it costs less than this; otherwise the block has a single item.
constexpr double mostBitsPerItem = 256;

// How far the items lie below the straight line from the first of them on.
class Residuals {
 public:
  Residuals(uint32_t start, uint32_t slope) : start_(start), slope_(slope) {}

  uint32_t add(uint32_t value) {
    // The line minus the value, in wrapping 32-bit arithmetic and then read as signed. From 100
    // with slope 10, a third value of 117 gives 100 + 20 - 117 = 3, and 125 would give -5.
    const uint32_t residual = start_ + count_++ * slope_ - value;
    smallest_ = std::min(smallest_, static_cast<int32_t>(residual));
    largest_ = std::max(largest_, static_cast<int32_t>(residual));
    return residual;
  }
  int32_t smallest() const { return smallest_; }
  unsigned width() const {
    const uint32_t spread = static_cast<uint32_t>(largest_) - static_cast<uint32_t>(smallest_);
    // Residuals from -5 to 3 have a spread of 8 and take 4 bits. Equal residuals still take one
    // bit, because SetInBuffer refuses a width of 0.
    return std::max(1u, static_cast<unsigned>(std::bit_width(spread)));
  }

 private:
  uint32_t start_, slope_, count_ = 0;
  int32_t smallest_ = std::numeric_limits<int32_t>::max();
  int32_t largest_ = std::numeric_limits<int32_t>::min();
};

}  // namespace

bool SecondLevelBlock::SetInBuffer(const uint8_t* bytes, size_t size) {
  owned_.reset();
  header_ = {};
  packed_ = nullptr;
  if (!bytes || size < headerSize) return false;
  const auto word = [bytes](size_t i) { return LoadLittle<uint32_t>(bytes + 4 * i); };
  Header header;
  header.start = {word(0), word(1)};
  header.end = {word(2), word(3)};
  header.count = word(4);
  header.keyBits = word(5);
  header.addressBits = word(6);
  header.smallestKey = static_cast<int32_t>(word(7));
  header.smallestAddress = static_cast<int32_t>(word(8));
  const auto isWidth = [](uint32_t bits) { return bits >= 1 && bits <= 32; };
  // Everything is checked before the header is adopted, so a refused block stays empty with a
  // count of 0. The count must not be 0, as SetHeader divides by it.
  if (header.count == 0 || !isWidth(header.keyBits) || !isWidth(header.addressBits) ||
      SizeOf(bytes) > size)
    return false;
  SetHeader(header);
  packed_ = bytes + headerSize;
  return true;
}

uint64_t SecondLevelBlock::SizeOf(const uint8_t* header) {
  const uint64_t bits =
      uint64_t{LoadLittle<uint32_t>(header + 20)} + LoadLittle<uint32_t>(header + 24);
  // Widths are at most 32 bits; larger ones must not wrap the product.
  return headerSize +
         (LoadLittle<uint32_t>(header + 16) * std::min<uint64_t>(bits, 1 << 20) + 7) / 8;
}

bool SecondLevelBlock::SetInBuffer(std::unique_ptr<uint8_t[]> bytes, size_t size) {
  // The bytes are taken over only after this call, since it releases whatever the block owns.
  // Moving the pointer does not move the bytes, so packed_ remains valid.
  const bool valid = SetInBuffer(bytes.get(), size);
  owned_ = std::move(bytes);
  return valid;
}

void SecondLevelBlock::SetHeader(const Header& header) {
  header_ = header;
  keySlope_ = (header.end.key - header.start.key) / header.count;
  addressSlope_ = (header.end.address - header.start.address) / header.count;
}

bool SecondLevelBlock::UnPackItem(uint32_t position, SpatialKeyDwordItem& item) const {
  item = {};
  if (position >= header_.count) return false;
  item = {KeyAt(position), AddressAt(position)};
  return true;
}

uint32_t SecondLevelBlock::LowerBound(uint32_t first, uint32_t last, uint64_t key) const {
  // This needs keys in rising order. The wanted key has 64 bits, so that UpperBound can add 1 to
  // the highest 32-bit key without wrapping to 0.
  return FirstWithNear(first, std::min(last, header_.count),
                       [&](uint32_t position) { return KeyAt(position) >= key; });
}

bool SecondLevelBlock::Fill(const SpatialKeyDwordItem* items, uint32_t n, uint32_t count) {
  if (!items || count == 0 || n < count) return false;
  Header header;
  header.start = items[0];
  // With n equal to count this reads the sentinel behind the n items.
  header.end = items[count];
  header.count = count;
  SetHeader(header);
  Residuals keys(items[0].key, keySlope_), addresses(items[0].address, addressSlope_);
  residuals_.clear();
  for (uint32_t i = 0; i < count; ++i)
    residuals_.push_back({keys.add(items[i].key), addresses.add(items[i].address)});
  header_.keyBits = keys.width();
  header_.addressBits = addresses.width();
  header_.smallestKey = keys.smallest();
  header_.smallestAddress = addresses.smallest();
  // The smallest residual is known only after all items have been added, hence the second pass. It
  // makes every stored value zero or more: -5 and 3 become 0 and 8.
  for (SpatialKeyDwordItem& residual : residuals_) {
    residual.key -= static_cast<uint32_t>(keys.smallest());
    residual.address -= static_cast<uint32_t>(addresses.smallest());
  }
  return true;
}

bool SecondLevelBlock::Fill(const SpatialKeyDwordItem* items, uint32_t n) {
  if (!items || n == 0) return false;
  uint32_t best = 1;
  double lowest = mostBitsPerItem;
  // The positions in a block must fit into the bits that the block bits leave of 32. With 12 block
  // bits that is at most 2^20 items.
  for (uint64_t i = 2; i <= n && i <= uint64_t{1} << (32 - blockBits_); ++i) {
    const uint32_t count = static_cast<uint32_t>(i);
    const SpatialKeyDwordItem& last = items[count - 1];
    // A longer block has another slope, so the residuals are measured anew from the first item for
    // each count.
    Residuals keys(items[0].key, (last.key - items[0].key) / count);
    Residuals addresses(items[0].address, (last.address - items[0].address) / count);
    for (uint32_t j = 0; j + 1 < count; ++j) {
      keys.add(items[j].key);
      addresses.add(items[j].address);
    }
    const uint64_t bits = i * (keys.width() + addresses.width());
    // The size limit ends the trial, and then too small a best count is a failure. When the items
    // run out first, a small block is accepted.
    if (headerSize + (bits + 7) / 8 >= largestSize_) {
      if (best < smallestCount_) return false;
      break;
    }
    // Long blocks spread the fixed cost over more items but tend to need wider ones. 10 items of
    // 12 bits cost (120 + 352) / 10 = 47.2 bits each, 100 items of 14 bits only 17.52.
    const double cost = static_cast<double>(bits + bitsPerBlock) / static_cast<double>(i);
    if (cost < lowest) {
      lowest = cost;
      best = count;
    }
  }
  // The widths above are those of a slightly other line: a block may come out larger than allowed.
  while (Fill(items, n, best) && GetSize() > largestSize_ && best > 1) --best;
  // The loop fills before it tests the size, so header and residuals belong to the final count.
  return true;
}

// This needs a successful Fill before it, as reading a block sets no residuals.
std::vector<uint8_t> SecondLevelBlock::Encode() const {
  std::vector<uint8_t> bytes(GetSize());
  // The order must match the word numbers in SetInBuffer and the offsets in SizeOf.
  const uint32_t words[] = {header_.start.key,
                            header_.start.address,
                            header_.end.key,
                            header_.end.address,
                            header_.count,
                            header_.keyBits,
                            header_.addressBits,
                            static_cast<uint32_t>(header_.smallestKey),
                            static_cast<uint32_t>(header_.smallestAddress)};
  for (size_t i = 0; i < std::size(words); ++i) StoreLittle(&bytes[4 * i], words[i]);
  BitStream stream;
  stream.SetWriteStream(bytes.data() + headerSize, bytes.size() - headerSize);
  // The key goes before the address in each item; AddressAt skips keyBits to find the address.
  for (const SpatialKeyDwordItem& residual : residuals_) {
    stream.WriteBits(residual.key, header_.keyBits);
    stream.WriteBits(residual.address, header_.addressBits);
  }
  return bytes;
}

}  // namespace Qz::MapDb
