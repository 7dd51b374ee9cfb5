#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace CPNL {

// The admin areas of an edge in one block: first the entries, each a value and the places of two
// texts in the block (0 for none) as 32-bit words of the machine, then the texts, each with its
// closing zero.
struct AdminBuffer {
  static constexpr size_t entrySize = 3 * sizeof(uint32_t);

  int16_t m_nCount = 0;
  std::vector<uint8_t> m_vData;

  void Clear() { *this = AdminBuffer(); }

  // Both take an entry's number and give nothing for what the block doesn't hold.
  int32_t GetValue(int entry) const;
  // `which` is 0 or 1.
  std::string_view GetText(int entry, int which) const;

 private:
  uint32_t GetWord(int entry, int word) const;
};

}  // namespace CPNL
