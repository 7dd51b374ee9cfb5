/*
 * Loads the spatial index of a feature set from a stream and tells, for a feature index, the key
 * it is filed under and where its record lies. The header decides between two forms: one table of
 * all items held in memory, or a table of blocks whose contents are read from the stream when
 * asked for. Lookups in the base class go through the virtual Find, which yields an item and the
 * end of its record; the base class then checks the addresses against the file. The readers refuse
 * bad counts and sizes up front, because the accessors index the tables without checks of their
 * own.
 */
#include "mapdb/index/SpatialIndex.h"

#include <algorithm>
#include <new>

#include "mapdb/common/InputStream.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/index/FirstWith.h"
#include "mapdb/query/SpatialSearcher.h"

namespace Qz::MapDb {
namespace {

// How small the cells of a query get before they are taken as a whole: as small as there are any
// where items cost nothing to look at, coarser where blocks have to be read.
constexpr float oneLevelRatio = 1048576;
constexpr float twoLevelRatio = 8;

std::unique_ptr<SpatialIndex> readOneLevel(StreamCursor& body, const SpatialKeyGenerator& keys) {
  // Held in 64 bits so that count + 1 cannot wrap. With 0xFFFFFFFF stored, 32 bits would ask for
  // an empty table, and the constructor's size / 8 - 1 would run below zero.
  const uint64_t count = body.read<uint32_t>();
  std::vector<uint8_t> table = body.bytes(8 * (count + 1));
  if (body.failed()) return nullptr;
  // The constructor gets the count back from the size of the table: 24 bytes are three items,
  // hence two features and the closing item.
  return std::make_unique<SpatialIndexOneLevel>(keys, std::move(table));
}

std::unique_ptr<SpatialIndex> readTwoLevel(InputStream& stream, StreamCursor& cursor,
                                           const SpatialKeyGenerator& keys) {
  SpatialIndexTwoLevel::Body body;
  body.blockBits = cursor.read<uint8_t>();
  body.largestBlockSize = cursor.read<uint32_t>();
  body.featureCount = cursor.read<uint32_t>();
  body.blockCount = cursor.read<uint32_t>();
  const uint32_t offset = cursor.read<uint32_t>();
  // The block table lies at an offset of its own, so it takes a second cursor, and both must be
  // checked before the body is used.
  StreamCursor blocks(stream, offset);
  std::vector<uint8_t> table = blocks.bytes(uint64_t{8} * body.blockCount);
  // More than 32 block bits would wrap the subtraction in PositionBits and give a shift wider than
  // the value. Zero bits are allowed: the shift by 32 is then done on 64-bit values.
  if (cursor.failed() || blocks.failed() || body.blockBits > 32) return nullptr;
  // No block is larger than the file, whatever the file says.
  body.largestBlockSize =
      static_cast<uint32_t>(std::min<uint64_t>(body.largestBlockSize, stream.GetFileSize()));
  return std::make_unique<SpatialIndexTwoLevel>(keys, body, std::move(table));
}

}  // namespace

std::unique_ptr<SpatialIndex> SpatialIndexCreator::CreateInstance(InputStream& stream,
                                                                  uint32_t offset) {
  StreamCursor header(stream, offset);
  const uint32_t type = header.read<uint32_t>();
  KeyLib::Box box;
  box.sw.lat = header.read<int32_t>();
  box.sw.lon = header.read<int32_t>();
  box.ne.lat = header.read<int32_t>();
  box.ne.lon = header.read<int32_t>();
  const int32_t firstLevel = header.read<int32_t>(), deepestLevel = header.read<int32_t>();
  const float marginFactor = header.read<float>();
  const uint32_t bodyOffset = header.read<uint32_t>();
  // A failed read shows only here, after all fields were fetched. The settings must pass IsValid
  // before the key generator is built from them.
  if (header.failed() || (type != SpatialIndex::OneLevel && type != SpatialIndex::TwoLevel) ||
      !SpatialKeyGenerator::IsValid(box, firstLevel, deepestLevel, marginFactor))
    return nullptr;

  StreamCursor body(stream, bodyOffset);
  const bool isOneLevel = type == SpatialIndex::OneLevel;
  const SpatialKeyGenerator keys(box, firstLevel, deepestLevel, marginFactor,
                                 isOneLevel ? oneLevelRatio : twoLevelRatio);
  return isOneLevel ? readOneLevel(body, keys) : readTwoLevel(stream, body, keys);
}

uint32_t SpatialIndex::GetFeatAddress(InputStream& stream, uint32_t index) const {
  uint32_t size;
  return GetFeatAddress(stream, index, size);
}

uint32_t SpatialIndex::GetFeatAddress(InputStream& stream, uint32_t index, uint32_t& size) const {
  SpatialKeyDwordItem item;
  uint32_t end = 0;
  // An end before the address would wrap the size. Address 1000 and end 1240 give a size of 240;
  // on failure the caller's size stays as it was.
  if (!Find(stream, index, item, end) || item.address > end || end > stream.GetFileSize()) return 0;
  size = end - item.address;
  return item.address;
}

uint64_t SpatialIndex::GetFeatKey(InputStream& stream, uint32_t index) const {
  SpatialKeyDwordItem item;
  uint32_t end = 0;
  return Find(stream, index, item, end) ? WidenKey(item.key) : ~uint64_t{0};
}

// --- One level

SpatialIndexOneLevel::SpatialIndexOneLevel(const SpatialKeyGenerator& generator,
                                           std::vector<uint8_t> table)
    : SpatialIndex(generator),
      table_(std::move(table)),
      keys_{table_.data(), static_cast<uint32_t>(table_.size() / 8 - 1)} {}

std::unique_ptr<SpatialSearcher> SpatialIndexOneLevel::CreateSearcher(OrvikReaderImpl*,
                                                                      uint16_t) const {
  return std::make_unique<SpatialSearcherOneLevel>(*this);
}

// Searches ask for places in rising order, mostly near each other.
uint32_t SpatialIndexOneLevel::LowerBound(uint32_t first, uint64_t key) const {
  // Keys never fall as the index rises, so the condition changes from false to true at one place
  // at most, and the search can start at `first`.
  return FirstWithNear(first, keys_.count, [&](uint32_t i) { return keys_.KeyAt(i) >= key; });
}

bool SpatialIndexOneLevel::Find(InputStream&, uint32_t index, SpatialKeyDwordItem& item,
                                uint32_t& end) const {
  if (index >= keys_.count) return false;
  item = {keys_.KeyAt(index), AddressOf(index)};
  // For the last feature this reads the closing item: with five features, index 4 ends at the
  // address in the sixth item.
  end = AddressOf(index + 1);
  return true;
}

// --- Two levels

SpatialIndexTwoLevel::SpatialIndexTwoLevel(const SpatialKeyGenerator& generator, const Body& body,
                                           std::vector<uint8_t> table)
    : SpatialIndex(generator), body_(body), table_(std::move(table)) {}

std::unique_ptr<SpatialSearcher> SpatialIndexTwoLevel::CreateSearcher(OrvikReaderImpl* reader,
                                                                      uint16_t featSetId) const {
  return std::make_unique<SpatialSearcherTwoLevel>(*this, reader, featSetId);
}

// A block that begins with the key itself may follow others that end with it.
uint32_t SpatialIndexTwoLevel::FindBlock(uint32_t key) const {
  const uint32_t found =
      FirstWith(0, body_.blockCount, [&](uint32_t i) { return GetBlockKey(i) >= key; });
  // With blocks that begin with 10, 20, 20 and 30, key 20 finds block 1 but gives block 0, whose
  // last items may have key 20 as well.
  return found == 0 ? 0 : found - 1;
}

size_t SpatialIndexTwoLevel::BlockSize(InputStream& stream, uint32_t blockNumber) const {
  if (blockNumber >= body_.blockCount) return 0;
  const uint32_t offset = GetBlockOffset(blockNumber);
  uint64_t size;
  if (blockNumber + 1 < body_.blockCount) {
    const uint32_t end = GetBlockOffset(blockNumber + 1);
    // Offsets that do not rise give size 0, which callers take as a damaged block.
    size = end > offset ? end - offset : 0;
  } else {
    // The last block has no successor in the table to mark its end, so its own header must tell
    // the size.
    uint8_t header[SecondLevelBlock::headerSize];
    StreamCursor cursor(stream, offset);
    if (!cursor.copy(header, sizeof header)) return 0;
    size = SecondLevelBlock::SizeOf(header);
  }
  // FillBlockBuf writes into a buffer of the largest block size, so this limit is what keeps it
  // from writing past the end.
  return size <= body_.largestBlockSize ? static_cast<size_t>(size) : 0;
}

size_t SpatialIndexTwoLevel::FillBlockBuf(InputStream& stream, uint32_t blockNumber,
                                          uint8_t* buffer) const {
  const size_t size = BlockSize(stream, blockNumber);
  if (size == 0) return 0;
  StreamCursor cursor(stream, GetBlockOffset(blockNumber));
  return cursor.copy(buffer, size) ? size : 0;
}

bool SpatialIndexTwoLevel::GetBlock(InputStream& stream, uint32_t blockNumber,
                                    SecondLevelBlock& block) const {
  const size_t size = BlockSize(stream, blockNumber);
  if (size == 0) return false;
  // Bytes of a persistent stream are used where they are, without a copy. Otherwise the block
  // takes over a buffer of its own.
  if (stream.IsPersistent())
    return block.SetInBuffer(stream.ReadBuf(GetBlockOffset(blockNumber), size), size);
  // A failed allocation gives null instead of an exception and ends as false, the same as a block
  // that cannot be read.
  std::unique_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[size]);
  StreamCursor cursor(stream, GetBlockOffset(blockNumber));
  return bytes && cursor.copy(bytes.get(), size) && block.SetInBuffer(std::move(bytes), size);
}

bool SpatialIndexTwoLevel::Find(InputStream& stream, uint32_t index, SpatialKeyDwordItem& item,
                                uint32_t& end) const {
  SecondLevelBlock block;
  // With 20 block bits, 12 are left for the position: index 8195 is block 2, position 3.
  const uint32_t position = GetPosition(index);
  if (index >= body_.featureCount || !GetBlock(stream, GetBlockNumber(index), block) ||
      !block.UnPackItem(position, item))
    return false;
  // A record ends where the next one begins, so the address behind the item is asked for, and only
  // once the item itself was unpacked.
  end = block.GetAddress(position + 1);
  return true;
}

}  // namespace Qz::MapDb
