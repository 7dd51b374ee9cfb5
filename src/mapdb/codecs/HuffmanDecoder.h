#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

// How the values of a Huffman table are stored: numbers as they are; any other type says it by
// storedSize, Load(bytes) and Store(bytes), as FeatureId does.
template <typename Value>
struct StoredValue {
  static constexpr uint32_t storedSize = [] {
    if constexpr (std::is_arithmetic_v<Value>)
      return sizeof(Value);
    else
      return Value::storedSize;
  }();

  static Value load(const uint8_t* bytes) {
    if constexpr (std::is_arithmetic_v<Value>)
      return LoadLittle<Value>(bytes);
    else
      return Value::Load(bytes);
  }

  static void store(uint8_t* bytes, const Value& value) {
    if constexpr (std::is_arithmetic_v<Value>)
      StoreLittle(bytes, value);
    else
      value.Store(bytes);
  }
};

// A stored table of canonical codes, searched where it lies. The layout, all of it in 32-bit words
// counted from the first byte:
//   size, 0, rows, position of the rows, value pointers, their position, position of the values,
//   pointer position of the catch-all value or 0;
//   a row for each code length: first code, moved to the top; pointer position of its value, with
//   the length in the top 6 bits;
//   a pointer for each value in the order of the codes, and one to the end; the values.
class HuffmanTable {
 public:
  static constexpr uint32_t headerSize = 32;
  static constexpr uint32_t rowSize = 8;
  static constexpr unsigned bitsOfPosition = 26;

  // What a code stands for.
  struct Entry {
    const uint8_t* value;  // null: damaged table, or the catch-all code
    bool isCatchAll;
    unsigned length;
  };

  // Attaches to the bytes, which stay the caller's and must outlive the table. False, and no code
  // is found from then on, unless they are a table of just this size.
  bool Init(const uint8_t* bytes, size_t size, uint32_t valueSize);

  // The code that the window begins with, its first bit the highest one.
  Entry Find(uint32_t window) const;

 private:
  const uint8_t* ValueAt(uint64_t pointerPosition) const;

  const uint8_t* bytes_ = nullptr;
  uint32_t size_ = 0;
  uint32_t rowCount_ = 0;
  uint32_t rows_ = 0;
  bool hasOneValue_ = false;
  uint32_t catchAll_ = 0;
  uint32_t valueSize_ = 0;
};

// Reads values by a table in a column's common data. Reading changes nothing here, so readers in
// several threads may share a decoder.
template <typename Value>
class HuffmanDecoder {
 public:
  // See HuffmanTable::Init.
  bool Init(const uint8_t* table, size_t size) {
    return table_.Init(table, size, StoredValue<Value>::storedSize);
  }

  // Reads one value. False with a span that has not failed: the catch-all code was passed, and the
  // value follows in a form that the caller knows. A table of one value takes no bits.
  bool FromBits(BitSpan& in, Value& value) const {
    const HuffmanTable::Entry entry = table_.Find(ReverseBits(in.ahead()));
    if (!entry.value && !entry.isCatchAll) return in.fail();
    if (!in.skip(entry.length) || entry.isCatchAll) return false;
    value = StoredValue<Value>::load(entry.value);
    return true;
  }

 private:
  HuffmanTable table_;
};

}  // namespace Qz::MapDb
