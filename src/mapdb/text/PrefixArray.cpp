/*
 * Checks a table of offsets once, in Set, so that later reads can follow it without testing the
 * block's bounds again. Word reads the raw table, and Prefix turns two neighbouring offsets into a
 * view of the block. The searches are binary, either by the leading two bytes or, through
 * CountWhile, by the whole text.
 */
#include "mapdb/text/PrefixArray.h"

#include <algorithm>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {
namespace {

constexpr size_t bytesPerEntry = 8;

}  // namespace

bool PrefixArray::Set(const uint8_t* block, size_t blockSize, uint32_t tableOffset,
                      uint32_t count) {
  entries_ = block_ = nullptr;
  if (count == 0) return true;
  count_ = count;
  // The table needs count + 1 entries: 3 strings take 32 bytes, and with 31 the division gives 3
  // and the list is refused. The offset is tested first because the subtraction would wrap.
  if (!block || tableOffset > blockSize || count >= (blockSize - tableOffset) / bytesPerEntry)
    return false;
  block_ = block;
  entries_ = block + tableOffset;
  uint32_t last = 0;
  for (uint32_t i = 0; i <= count; ++i) {
    const uint32_t offset = Word(i, 1);
    // Offsets that never fall keep the length that Prefix subtracts from going below zero.
    if (offset < last || offset > blockSize) {
      entries_ = block_ = nullptr;
      return false;
    }
    last = offset;
  }
  return true;
}

uint32_t PrefixArray::Word(uint32_t entry, unsigned number) const {
  return LoadLittle<uint32_t>(entries_ + entry * bytesPerEntry + 4 * number);
}

std::string_view PrefixArray::Prefix(uint32_t i) const {
  if (!Validate() || i >= count_) return {};
  const uint32_t offset = Word(i, 1);
  return {reinterpret_cast<const char*>(block_) + offset, Word(i + 1, 1) - offset};
}

uint16_t PrefixArray::PrefixForPinyin(uint32_t i) const {
  const std::string_view text = Prefix(i);
  return text.size() < 2 ? 0xFFFF : LoadLittle<uint16_t>(text.data());
}

uint32_t PrefixArray::GetMatch(uint32_t i) const {
  return Validate() && i <= count_ ? Word(i, 0) : 0;
}

int32_t PrefixArray::Find(uint16_t code) const {
  if (code == 0xFFFF || !Validate()) return -1;
  uint32_t low = 0;
  for (uint32_t high = count_; low < high;) {
    const uint32_t middle = low + (high - low) / 2;
    const uint16_t found = PrefixForPinyin(middle);
    // Where several strings begin with the code, this may be any of them, not the first.
    if (found == code) return static_cast<int32_t>(middle);
    (code > found ? low : high) = code > found ? middle + 1 : middle;
  }
  return -1;
}

template <typename Test>
uint32_t PrefixArray::CountWhile(Test isBefore) const {
  uint32_t low = 0;
  for (uint32_t high = Validate() ? count_ : 0; low < high;) {
    const uint32_t middle = low + (high - low) / 2;
    if (isBefore(Prefix(middle)))
      low = middle + 1;
    else
      high = middle;
  }
  return low;
}

uint32_t PrefixArray::LowerBound(std::string_view text) const {
  return CountWhile([text](std::string_view prefix) { return prefix < text; });
}

uint32_t PrefixArray::UpperBound(std::string_view text) const {
  return CountWhile([text](std::string_view prefix) { return prefix <= text; });
}

uint32_t PrefixArray::Find(std::string_view text) const {
  // Among "a", "c", "e" the text "d" has upper bound 2 and gives 1. The max keeps an upper bound
  // of 0 from wrapping.
  return std::max(UpperBound(text), 1u) - 1;
}

}  // namespace Qz::MapDb
