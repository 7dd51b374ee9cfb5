#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "renderer/config/QzMapEnums.h"

// The form in which a binary parameter travels: a header of eight bytes, then its data.
namespace QzMapBinaryBlock {

using Bytes = std::vector<uint8_t>;

constexpr uint8_t BINARY_DATA_VERSION = 1;

inline Bytes header(eParameterBinary parameter) {
  return {'A', 'A', 'R', 'D', BINARY_DATA_VERSION, 0, uint8_t(parameter), 0};
}

// Where the data begins; the block's end when it lacks the parameter's header.
inline Bytes::const_iterator VerifyBinaryHeader(eParameterBinary parameter, const Bytes& block) {
  const Bytes expected = header(parameter);
  const auto [unmatched, data] = std::ranges::mismatch(expected, block);
  return unmatched == expected.end() ? data : block.end();
}

}  // namespace QzMapBinaryBlock
