/*
 * Whole files are taken into a string here, and 32-bit numbers and floats are read from or added
 * to such strings lowest byte first, whatever the processor's own order.
 */
#include "speech/common/Bytes.h"

#include <bit>
#include <filesystem>
#include <fstream>
#include <limits>

namespace Qz::Tts {

std::optional<std::string> readWholeFile(const std::string& path) {
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(path, error);
  // The size is bounded just below 1 GiB before memory is taken for it.
  if (error || size > std::numeric_limits<std::int32_t>::max() / 2) return {};
  std::string bytes(static_cast<std::size_t>(size), '\0');
  // A file that has shrunk since its size was taken fails this read, so it gives none instead of a
  // tail of zeros.
  if (!std::ifstream(path, std::ios::binary).read(bytes.data(), std::ssize(bytes))) return {};
  return bytes;
}

std::uint32_t readLittleEndian(std::string_view bytes) {
  std::uint32_t value = 0;
  for (std::size_t i = 0; i < 4 && i < bytes.size(); ++i)
    value |= std::uint32_t{static_cast<std::uint8_t>(bytes[i])} << 8 * i;
  return value;
}

// One to three bytes left over are dropped: 10 bytes give two floats.
std::vector<float> readFloats(std::string_view bytes) {
  std::vector<float> values(bytes.size() / 4);
  for (std::size_t i = 0; i < values.size(); ++i)
    values[i] = std::bit_cast<float>(readLittleEndian(bytes.substr(4 * i)));
  return values;
}

void appendFloats(std::string& bytes, std::span<const float> values) {
  for (const float value : values) appendLittleEndian(bytes, std::bit_cast<std::uint32_t>(value));
}

}  // namespace Qz::Tts
