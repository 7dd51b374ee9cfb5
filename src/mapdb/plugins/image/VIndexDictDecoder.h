#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/common/StreamCursor.h"

namespace Qz::MapDb {

// A list of values in common data that fields name by their places, in a fixed number of bits.
// Filled once, then only read, by any number of threads.
template <typename Entry>
class VIndexDictDecoder {
 public:
  // Reads the size in bytes and the list. An empty list is as good as any.
  bool ReadFrom(StreamCursor& in) {
    const auto size = in.read<uint32_t>();
    return Init(in.bytes(size)) && !in.failed();
  }

  // False, and the list is empty, when the bytes end within a value.
  bool Init(std::vector<uint8_t> entries) {
    *this = VIndexDictDecoder();
    if (entries.size() % bytesPerEntry != 0) return false;
    entries_ = std::move(entries);
    count_ = entries_.size() / bytesPerEntry;
    if (count_ > 1) width_ = static_cast<unsigned>(std::bit_width(count_));
    return true;
  }

  unsigned Width() const { return width_; }  // of each field

  // Passes the field. False when it names no value; an empty list leaves the value as it was.
  bool DecodeFrom(BitSpan& in, Entry& value) const {
    if (count_ == 0) return true;
    const size_t index = in.read(width_);
    if (index >= count_) return false;
    value = StoredValue<Entry>::load(entries_.data() + index * bytesPerEntry);
    return true;
  }

 private:
  static constexpr size_t bytesPerEntry = StoredValue<Entry>::storedSize;

  std::vector<uint8_t> entries_;
  size_t count_ = 0;
  unsigned width_ = 0;
};

}  // namespace Qz::MapDb
