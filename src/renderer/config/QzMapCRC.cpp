/*
 * Computes a text's checksum byte by byte, through a table made at compile time.
 */
#include "renderer/config/QzMapCRC.h"

#include <array>
#include <ostream>

namespace {

// The common CRC-32's table. This checksum starts at 0 and is not inverted at the end.
constexpr auto table = [] {
  std::array<uint32_t, 256> made{};
  for (uint32_t byte = 0; byte < made.size(); ++byte) {
    uint32_t crc = byte;
    for (int bit = 0; bit < 8; ++bit) crc = (crc >> 1) ^ (crc & 1 ? 0xEDB88320 : 0);
    made[byte] = crc;
  }
  return made;
}();

}  // namespace

QzMapCRC::QzMapCRC(std::string_view text) : text_(text) {
  for (const char byte : text) Add(uint8_t(byte));
}

QzMapCRC::QzMapCRC(std::u32string_view codePoints) {
  for (const char32_t point : codePoints) {
    // Lowest byte first on every machine. "A" goes in as 0x41, 0, 0, 0, whereas the constructor
    // for bytes adds 0x41 alone.
    for (int shift = 0; shift < 32; shift += 8) Add(uint8_t(point >> shift));
    if (point >= 1 && point <= 127) text_ += char(point);
  }
}

// A zero byte leaves a value of 0 unchanged.
void QzMapCRC::Add(uint8_t byte) { value_ = table[(value_ ^ byte) & 0xFF] ^ (value_ >> 8); }

std::ostream& operator<<(std::ostream& stream, const QzMapCRC& crc) {
  return stream << crc.Value();
}
