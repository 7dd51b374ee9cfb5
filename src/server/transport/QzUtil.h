#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/log/Logger.h"
#include "server/common/Protocol.h"

namespace com::quilfex::framework::protocol {
class ProtoStop;
}

// The little-endian words of the servers' formats, and small aids for trying a server by hand. Any
// thread may call. `Bytes` is a string, a vector or a queue.
class QzUtil {
 public:
  static constexpr size_t wordSize = 4;
  using Texts = std::initializer_list<std::string_view>;

  // Of `count` bytes, a word at most. 0 when they do not lie within the bytes.
  template <typename Bytes>
  static uint32_t readInt(const Bytes& bytes, size_t offset, size_t count = wordSize) {
    if (bytes.size() < count || offset > bytes.size() - count) return 0;
    uint32_t value = 0;
    for (size_t i = 0; i < count; ++i)
      value |= uint32_t{static_cast<unsigned char>(bytes[offset + i])} << (8 * i);
    return value;
  }

  // Appends a word.
  template <typename Bytes>
  static void writeInt(Bytes& bytes, size_t value) {
    for (size_t i = 0; i < wordSize; ++i) bytes.push_back(static_cast<char>(value >> (8 * i)));
  }
  // Inserts it; the position is the size at most.
  template <typename Bytes>
  static void writeInt(Bytes& bytes, size_t value, size_t position) {
    std::string word;
    writeInt(word, value);
    bytes.insert(bytes.begin() + static_cast<std::ptrdiff_t>(position), word.begin(), word.end());
  }

  // Replaces the stream's content, to be read from its start.
  static void StringToStream(const std::string& text, std::stringstream& stream);
  // Reads what is left in the stream. False, and `out` as it was, without one.
  static bool IostreamToString(const std::shared_ptr<std::iostream>& stream, std::string& out);

  static int64_t getTimeTicket();

  // One line of the texts and the time, to the console's log or to the standard output.
  static void debug(Qz::Foundation::Logger_Priority priority, Texts texts);
  static void debug(Texts texts);

  // Appends three fixes at the first of two made-up places, which lie a kilometre apart.
  static void SetGPSList(Qz::protocol::ProtoGpsList& list);
  // Kinds 1 and 2 are those places; any other changes nothing.
  static void SetStop(Qz::protocol::ProtoStop& stop, int kind);
};
