/*
 * Reads numbers and texts from one packed block. Both getters go through GetWord, whose 0 for an
 * entry out of range becomes a value of 0 or an empty text.
 */
#include "positioning/model/AdminBuffer.h"

#include <algorithm>
#include <cstring>

namespace CPNL {

uint32_t AdminBuffer::GetWord(int entry, int word) const {
  // Entry 2, word 1 lies at 2 * 12 + 4 = 28. A negative entry wraps round here but is rejected
  // before the place is used.
  const size_t place = static_cast<size_t>(entry) * entrySize + word * sizeof(uint32_t);
  if (entry < 0 || entry >= m_nCount || place + sizeof(uint32_t) > m_vData.size()) return 0;
  uint32_t value;
  std::memcpy(&value, &m_vData[place], sizeof value);
  return value;
}

int32_t AdminBuffer::GetValue(int entry) const { return static_cast<int32_t>(GetWord(entry, 0)); }

std::string_view AdminBuffer::GetText(int entry, int which) const {
  const size_t place = GetWord(entry, 1 + which);
  if (place == 0 || place >= m_vData.size()) return {};
  const auto begin = m_vData.begin() + static_cast<std::ptrdiff_t>(place);
  const auto end = std::find(begin, m_vData.end(), 0);
  return {reinterpret_cast<const char*>(&*begin), static_cast<size_t>(end - begin)};
}

}  // namespace CPNL
