#pragma once

#include <algorithm>
#include <bit>
#include <cstring>
#include <string>
#include <type_traits>

namespace Qz::MapDb {

// Numbers as map files hold them: little-endian, at any address. The caller has checked that the
// bytes are there.
template <typename Number>
requires std::is_arithmetic_v<Number> Number LoadLittle(const void* from) {
  char bytes[sizeof(Number)];
  std::memcpy(bytes, from, sizeof bytes);
  if constexpr (std::endian::native == std::endian::big) std::reverse(bytes, bytes + sizeof bytes);
  Number value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

template <typename Number>
requires std::is_arithmetic_v<Number>
void StoreLittle(void* to, Number value) {
  char bytes[sizeof(Number)];
  std::memcpy(bytes, &value, sizeof bytes);
  if constexpr (std::endian::native == std::endian::big) std::reverse(bytes, bytes + sizeof bytes);
  std::memcpy(to, bytes, sizeof bytes);
}

template <typename Number>
void AppendLittle(std::string& to, Number value) {
  char bytes[sizeof(Number)];
  StoreLittle(bytes, value);
  to.append(bytes, sizeof bytes);
}

}  // namespace Qz::MapDb
