/*
 * Finds the value behind a canonical Huffman code in a table that stays in the caller's memory.
 * Init checks the header and rows before it keeps the pointer, so after a failure Find has no
 * table and returns no value. Find picks the row of the code's length, and ValueAt follows the
 * pointer stored for that code.
 */
#include "mapdb/codecs/HuffmanDecoder.h"

#include <cstdio>

namespace Qz::MapDb {
namespace {

struct Row {
  // Aligned to the top of 32 bits, so it compares directly with a window.
  uint32_t firstCode;
  uint32_t pointerPosition;
  unsigned length;
};

Row loadRow(const uint8_t* bytes) {
  const auto word = LoadLittle<uint32_t>(bytes + 4);
  return {LoadLittle<uint32_t>(bytes), word & ((1u << HuffmanTable::bitsOfPosition) - 1),
          word >> HuffmanTable::bitsOfPosition};
}

}  // namespace

bool HuffmanTable::Init(const uint8_t* bytes, size_t size, uint32_t valueSize) {
  *this = HuffmanTable();
  if (!bytes || size <= headerSize) return false;
  const auto word = [bytes](unsigned i) { return LoadLittle<uint32_t>(bytes + 4 * i); };
  const uint32_t dataSize = word(0), rowCount = word(2), rows = word(3), pointerCount = word(4);
  if (size < dataSize)
    std::printf("byte stream is corrupted. The size should be at least: %u\n", dataSize);
  if (size != dataSize) return false;

  constexpr uint32_t longestCode = 32;
  if (rowCount == 0 || rowCount > longestCode || pointerCount < 2 || rows < headerSize ||
      uint64_t{rows} + uint64_t{rowCount} * rowSize > size)
    return false;
  for (uint32_t i = 0; i < rowCount; ++i) {
    const Row row = loadRow(bytes + rows + i * rowSize);
    // Find shifts by 32 minus the length, which is only defined for lengths from 1 to 32.
    if (row.length == 0 || row.length > longestCode || row.pointerPosition < headerSize)
      return false;
  }

  bytes_ = bytes;
  size_ = dataSize;
  rowCount_ = rowCount;
  rows_ = rows;
  // The list holds one pointer more than there are values.
  hasOneValue_ = pointerCount == 2;
  catchAll_ = word(7);
  valueSize_ = valueSize;
  return true;
}

HuffmanTable::Entry HuffmanTable::Find(uint32_t window) const {
  if (!bytes_) return {nullptr, false, 0};
  const uint8_t* at = bytes_ + rows_;
  if (hasOneValue_) return {ValueAt(loadRow(at).pointerPosition), false, 0};

  // Rows run from short to long codes with rising first codes, so the last row not above the
  // window has the right length.
  for (uint32_t i = 1; i < rowCount_ && LoadLittle<uint32_t>(at + rowSize) <= window; ++i)
    at += rowSize;
  const Row row = loadRow(at);
  // For codes 0, 10 and 11, a window of 0xC0000000 picks the row of length 2, and 3 - 2 = 1
  // selects its second pointer.
  const uint32_t index = (window >> (32 - row.length)) - (row.firstCode >> (32 - row.length));
  const uint64_t position = row.pointerPosition + uint64_t{index} * 4;
  if (position == catchAll_) return {nullptr, true, row.length};
  return {ValueAt(position), false, row.length};
}

const uint8_t* HuffmanTable::ValueAt(uint64_t pointerPosition) const {
  // The index comes from the input bits and can lead past the table; the 64-bit sums keep this
  // check from wrapping.
  if (pointerPosition + 4 > size_) return nullptr;
  const auto position = LoadLittle<uint32_t>(bytes_ + pointerPosition);
  return uint64_t{position} + valueSize_ <= size_ ? bytes_ + position : nullptr;
}

}  // namespace Qz::MapDb
