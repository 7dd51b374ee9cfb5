/*
 * Reads an attribute index's table of keys and leads from it to the blocks. Find turns an
 * attribute key into a first-level index, from which Get2ndLvBlock reaches the key's intervals and
 * Get3rdLvBlock the features of one interval. Read checks only that the table is there in full;
 * the offsets in it are put to the test when a block is read.
 */
#include "mapdb/index/AttributeIndex.h"

#include "mapdb/common/InputStream.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/index/FirstWith.h"
#include "mapdb/query/AttrSearcher.h"

namespace Qz::MapDb {

std::unique_ptr<AttributeIndex> AttributeIndex::Read(InputStream& stream, uint32_t offset,
                                                     uint32_t number, const AttrImplBase* codec,
                                                     const SpatialIndex* spatialIndex) {
  StreamCursor cursor(stream, offset);
  const uint64_t count = cursor.read<uint32_t>();
  cursor.skip(8);  // two words that nobody reads
  // The count is held in 64 bits, so that 8 * count cannot overflow.
  std::vector<uint8_t> table = cursor.bytes(8 * count);
  if (cursor.failed() || !codec || !spatialIndex) return nullptr;
  std::unique_ptr<AttributeIndex> index(new AttributeIndex(number, codec, spatialIndex));
  index->table_ = std::move(table);
  return index;
}

uint32_t AttributeIndex::Find(uint32_t attributeKey) const {
  const auto keyAt = [this](uint32_t i) { return LoadLittle<uint32_t>(&table_[i * size_t{8}]); };
  const uint32_t found =
      FirstWith(0, GetCount(), [&](uint32_t i) { return keyAt(i) >= attributeKey; });
  // FirstWith gives the place where the key would stand: among 3, 7 and 9, key 8 gives 2, where 9
  // stands, hence notFound.
  return found < GetCount() && keyAt(found) == attributeKey ? found : notFound;
}

bool AttributeIndex::Get2ndLvBlock(InputStream& stream, uint32_t firstLevelIndex,
                                   AttrIndex2ndLvBlock& block) const {
  // GetOffset does not check its index, so the range test goes first.
  return firstLevelIndex < GetCount() &&
         block.FromInputStream(stream, GetOffset(firstLevelIndex)) > 0;
}

bool AttributeIndex::Get3rdLvBlock(InputStream& stream, uint32_t firstLevelIndex,
                                   uint32_t secondLevelIndex, AttrIndex3rdLvBlock& block) const {
  // Read anew on each call, whereas AttrIdxCache keeps this block between calls.
  AttrIndex2ndLvBlock second;
  return Get2ndLvBlock(stream, firstLevelIndex, second) && secondLevelIndex < second.GetCount() &&
         block.FromInputStream(stream, second.GetItem(secondLevelIndex).offset) > 0;
}

std::unique_ptr<SpatialSearcher> AttributeIndex::CreateSearcher(OrvikReaderImpl* reader,
                                                                uint16_t featSetId) const {
  return std::make_unique<AttrSearcher>(*this, reader, featSetId);
}

}  // namespace Qz::MapDb
