/*
 * Reads and writes the two lower levels of an attribute index. Reading sizes a block against what
 * the stream has left before taking its bytes; items and feature indexes are then decoded on
 * request. Writing goes from Compress, which cuts a list into blocks, to FillData, which picks
 * each block's length and turns its inner indexes into residuals. GetFeatIndex undoes that with
 * the same GetEst, so both sides must change together.
 */
#include "mapdb/index/AttrIndexBlock.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/BitStream.h"
#include "mapdb/common/InputStream.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/index/FirstWith.h"
#include "mapdb/query/OrvikReaderImpl.h"

namespace Qz::MapDb {
namespace {

constexpr uint32_t mostElements = (1 << 24) - 1;  // the count has 24 bits
// What two indexes cost in a bare head: 128 bits for 2 elements. A longer block has to beat that.
constexpr double mostBitsPerElement = 64;

}  // namespace

bool IndexBytes::read(InputStream& stream, uint64_t offset, size_t size) {
  // A persistent stream only lends its bytes, so it must outlive this object.
  if (stream.IsPersistent()) {
    data_ = stream.ReadBuf(offset, size);
  } else {
    owned_ = StreamCursor(stream, offset).bytes(size);
    data_ = owned_.size() == size ? owned_.data() : nullptr;
  }
  return data_ != nullptr;
}

// --- Second level

size_t AttrIndex2ndLvBlock::ByteSize(InputStream& stream, uint32_t offset) {
  StreamCursor cursor(stream, offset);
  // Multiplied in 64 bits, as a large count would overflow 32. A count of 3 gives 40 bytes in all,
  // and a count of 0 gives 4, which FromInputStream refuses.
  const uint64_t size = uint64_t{cursor.read<uint32_t>()} * itemSize;
  return size <= cursor.left() && !cursor.failed() ? static_cast<size_t>(size) + 4 : 0;
}

size_t AttrIndex2ndLvBlock::FromInputStream(InputStream& stream, uint32_t offset) {
  const size_t size = ByteSize(stream, offset);
  if (size <= 4 || !bytes_.read(stream, uint64_t{offset} + 4, size - 4)) return 0;
  count_ = static_cast<uint32_t>((size - 4) / itemSize);
  return size;
}

// Needs maxKey to rise from item to item. With intervals 10 to 20 and 30 to 40, key 35 gives 1
// here and 2 from FirstBeyond, so interval 1 holds it; key 25 gives 1 from both, so none does.
uint32_t AttrIndex2ndLvBlock::FirstReaching(uint32_t key) const {
  return FirstWith(0, count_, [&](uint32_t i) { return GetItem(i).maxKey >= key; });
}

uint32_t AttrIndex2ndLvBlock::FirstBeyond(uint32_t key) const {
  return FirstWith(0, count_, [&](uint32_t i) { return GetItem(i).minKey > key; });
}

// --- Third level

AttrIndex3rdLv AttrIndex3rdLv::Load(const uint8_t* bytes) {
  const uint32_t widthAndCount = LoadLittle<uint32_t>(bytes + 12);
  return {LoadLittle<uint32_t>(bytes), LoadLittle<uint32_t>(bytes + 4),
          LoadLittle<uint32_t>(bytes + 8), widthAndCount & 0xFF, widthAndCount >> 8};
}

void AttrIndex3rdLv::Store(uint8_t* bytes) const {
  StoreLittle(bytes, first);
  StoreLittle(bytes + 4, last);
  StoreLittle(bytes + 8, bias);
  StoreLittle(bytes + 12, uint32_t{width} | count << 8);
}

size_t AttrIndex3rdLv::TotalSize() const {
  // Only the inner elements take bits: 10 elements of width 5 make 40 bits, thus 21 bytes with the
  // head.
  return storedSize + (count <= 2 ? 0 : (size_t{width} * (count - 2) + 7) / 8);
}

size_t AttrIndex3rdLvBlock::ByteSize(InputStream& stream, uint32_t offset) {
  uint8_t bytes[AttrIndex3rdLv::storedSize];
  StreamCursor cursor(stream, offset);
  if (!cursor.copy(bytes, sizeof bytes)) return 0;
  const AttrIndex3rdLv head = AttrIndex3rdLv::Load(bytes);
  return head.IsValid() && head.TotalSize() - sizeof bytes <= cursor.left() ? head.TotalSize() : 0;
}

size_t AttrIndex3rdLvBlock::FromInputStream(InputStream& stream, uint32_t offset) {
  const size_t size = ByteSize(stream, offset);
  if (size == 0 || !bytes_.read(stream, offset, size)) return 0;
  head_ = AttrIndex3rdLv::Load(bytes_.data());
  return size;
}

bool AttrIndex3rdLvBlock::FromBuffer(const uint8_t* bytes, size_t size) {
  const AttrIndex3rdLv head =
      bytes && size >= AttrIndex3rdLv::storedSize ? AttrIndex3rdLv::Load(bytes) : AttrIndex3rdLv{};
  if (!head.IsValid() || head.TotalSize() > size) return false;
  head_ = head;
  bytes_.borrow(bytes);
  return true;
}

uint32_t AttrIndex3rdLvBlock::GetFeatIndex(uint32_t i) const {
  if (i == 0) return head_.first;
  // The last index comes from the head, since GetEst rounds its step down and may fall short of
  // it.
  if (i + 1 == head_.count) return head_.last;
  BitStream stream;
  stream.SetReadStream(bytes_.data() + AttrIndex3rdLv::storedSize,
                       head_.TotalSize() - AttrIndex3rdLv::storedSize);
  stream.SeekRead(size_t{head_.width} * (i - 1));
  // The arithmetic wraps at 32 bits, which lets a negative bias work: a stored -1 adds 1.
  return head_.GetEst(i) - stream.ReadBits(head_.width) - head_.bias;
}

uint32_t AttrIndex3rdLvBlock::lower_bound(uint32_t first, uint32_t last, uint64_t key,
                                          OrvikReaderImpl& reader, uint16_t featSetId) const {
  return FirstWith(first, last, [&](uint32_t i) {
    return reader.GetFeatKey({featSetId, GetFeatIndex(i)}) >= key;
  });
}

// --- Writing

uint32_t FeatIndexCompress::FillData(const uint32_t* indexes, uint32_t count, uint32_t maxBytes,
                                     AttrIndex3rdLv& head, std::vector<uint32_t>& residuals) {
  residuals.clear();
  if (!indexes || maxBytes == 0 || count == 0) return 0;
  // A head alone holds one or two indexes, so a call with indexes left takes at least one and
  // Compress comes to an end.
  head = {indexes[0], indexes[count > 1 ? 1 : 0], 0, 0, std::min(count, 2u)};
  double best = mostBitsPerElement;
  for (uint32_t end = 2; end < count && end < mostElements; ++end) {
    // The step changes with the end, so all distances are measured afresh. For 10, 13, 15, 20 and
    // end 3 the step is 3, the line gives 13 and 16, and the distances are 0 and 1, which need one
    // bit each.
    const uint32_t step = (indexes[end] - indexes[0]) / end;
    int32_t smallest = std::numeric_limits<int32_t>::max();
    int32_t largest = std::numeric_limits<int32_t>::min();
    for (uint32_t i = 1; i < end; ++i) {
      const int32_t distance = static_cast<int32_t>(indexes[0] + step * i - indexes[i]);
      smallest = std::min(smallest, distance);
      largest = std::max(largest, distance);
    }
    const uint32_t spread = static_cast<uint32_t>(largest) - static_cast<uint32_t>(smallest);
    // At least one bit, so that the size of a block with inner elements bounds its count, as
    // IsValid wants it.
    const unsigned width = std::max(1u, static_cast<unsigned>(std::bit_width(spread)));
    const uint64_t bits = uint64_t{end - 1} * width;
    if (AttrIndex3rdLv::storedSize + (bits + 7) / 8 >= maxBytes) break;
    const double cost = static_cast<double>(bits + 8 * AttrIndex3rdLv::storedSize) / (end + 1.0);
    if (cost < best) {
      best = cost;
      head = {indexes[0], indexes[end], static_cast<uint32_t>(smallest), width, end + 1};
    }
  }
  for (uint32_t i = 1; i + 1 < head.count; ++i)
    residuals.push_back(head.GetEst(i) - indexes[i] - head.bias);
  return head.count;
}

size_t FeatIndexCompress::Compress(const uint32_t* indexes, uint32_t count, uint32_t maxBytes,
                                   std::vector<std::vector<uint8_t>>& blocks) {
  blocks.clear();
  size_t largest = 0;
  AttrIndex3rdLv head;
  std::vector<uint32_t> residuals;
  // Ends when no index is left, or at once when maxBytes is 0, and then there are no blocks.
  while (const uint32_t taken = FillData(indexes, count, maxBytes, head, residuals)) {
    std::vector<uint8_t>& block = blocks.emplace_back(head.TotalSize());
    head.Store(block.data());
    BitStream stream;
    stream.SetWriteStream(block.data() + AttrIndex3rdLv::storedSize,
                          block.size() - AttrIndex3rdLv::storedSize);
    for (const uint32_t residual : residuals) stream.WriteBits(residual, head.width);
    largest = std::max(largest, block.size());
    indexes += taken;
    count -= taken;
  }
  return largest;
}

}  // namespace Qz::MapDb
