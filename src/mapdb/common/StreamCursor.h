#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#include "mapdb/common/InputStream.h"
#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

// Reads the tables of a file one after the other. A read that the file does not hold gives 0 or
// nothing, allocates nothing and leaves the cursor failed for good: read a whole header, ask once.
class StreamCursor {
 public:
  StreamCursor(InputStream& stream, uint64_t offset) : stream_(stream), at_(offset) {}

  bool failed() const { return failed_; }
  uint64_t position() const { return at_; }  // in the file
  uint64_t left() const {                    // bytes up to the end of the file
    const uint64_t size = stream_.GetFileSize();
    return failed_ || at_ > size ? 0 : size - at_;
  }

  // The next number, as in cursor.read<uint16_t>().
  template <typename Number>
  requires std::is_arithmetic_v<Number> Number read() {
    uint8_t bytes[sizeof(Number)];
    return copy(bytes, sizeof bytes) ? LoadLittle<Number>(bytes) : Number{};
  }

  bool copy(void* to, size_t size) {
    if (size > left()) failed_ = true;
    if (failed_ || size == 0) return !failed_;
    failed_ = !stream_.Read(to, size, at_);
    at_ += size;
    return !failed_;
  }

  std::vector<uint8_t> bytes(uint64_t count) {
    if (count > left()) failed_ = true;
    std::vector<uint8_t> result(failed_ ? 0 : static_cast<size_t>(count));
    if (!copy(result.data(), result.size())) result.clear();
    return result;
  }

  // The text up to its ending zero, which is passed.
  std::string text() {
    const char* const found = failed_ ? nullptr : stream_.ReadString(at_);
    failed_ = !found;
    const std::string result = found ? found : "";
    if (found) at_ += result.size() + 1;
    return result;
  }

  void skip(uint64_t count) {
    if (count > left()) failed_ = true;
    if (!failed_) at_ += count;
  }

 private:
  InputStream& stream_;
  uint64_t at_;
  bool failed_ = false;
};

}  // namespace Qz::MapDb
