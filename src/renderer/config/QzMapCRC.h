#pragma once

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>

// A text as a compact key: its checksum, with the text kept beside it. Only the checksums are
// compared, so two texts with one checksum are one key.
class QzMapCRC {
 public:
  QzMapCRC() = default;
  explicit QzMapCRC(std::string_view text);
  // Over all four bytes of each code point; the text kept has only those from 1 to 127.
  explicit QzMapCRC(std::u32string_view codePoints);

  uint32_t Value() const { return value_; }
  const std::string& Text() const { return text_; }
  // True for the empty text.
  static bool null(const QzMapCRC& crc) { return crc.value_ == 0; }

  bool operator==(const QzMapCRC& other) const { return value_ == other.value_; }
  std::strong_ordering operator<=>(const QzMapCRC& other) const { return value_ <=> other.value_; }

 private:
  void Add(uint8_t byte);

  uint32_t value_ = 0;
  std::string text_;
};

std::ostream& operator<<(std::ostream& stream, const QzMapCRC& crc);

template <>
struct std::hash<QzMapCRC> {
  size_t operator()(const QzMapCRC& crc) const { return crc.Value(); }
};
