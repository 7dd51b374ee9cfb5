#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "foundation/util/MD5.h"

namespace Qz::MapDb {

class InputStream;

using Md5Result = std::array<uint8_t, 16>;

// The digest that files carry, over data given in pieces.
class MD5Encoder {
 public:
  void CalcBegin() { md5_.reset(); }
  void CalcUpdate(const void* bytes, size_t length) { md5_.update(bytes, length); }
  void CalcEnd(Md5Result& result);

  // False, and no digest, for empty input.
  static bool Calculate(const void* bytes, size_t length, Md5Result& result);
  // Over the first length bytes of a file, a page at a time; false when they cannot be read.
  static bool Calculate(InputStream& stream, uint64_t length, Md5Result& result);

 private:
  MD5 md5_;
};

}  // namespace Qz::MapDb
