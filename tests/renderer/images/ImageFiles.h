/*
 * Builds small PNG files in memory for the tests: pngFile compresses the given rows and wraps them
 * in chunks, whose lengths and checksums pngChunk works out.
 */
#pragma once

#include <zlib.h>

#include <cstdint>
#include <string>

// PNG files laid by hand.
inline std::string bigEndian(uint32_t n) {
  return {char(n >> 24), char(n >> 16), char(n >> 8), char(n)};
}

// The length counts the data alone, while the checksum covers type and data.
inline std::string pngChunk(const std::string& type, const std::string& data) {
  const std::string body = type + data;
  return bigEndian(data.size()) + body +
         bigEndian(crc32(0, reinterpret_cast<const Bytef*>(body.data()), body.size()));
}

// The values go into the header as they are; the char base lets them stand in a braced string
// without narrowing.
enum PngType : char { Grey = 0, Rgb = 2, Palette = 3, GreyAlpha = 4, Rgba = 6 };

// The rows run from the top, and each begins with the byte 0, for "no filter".
inline std::string pngFile(uint32_t width, uint32_t height, char depth, PngType type,
                           const std::string& rows, const std::string& chunks = "",
                           bool interlaced = false) {
  // Starts as the worst-case size; compress then overwrites it with the real one, to which packed
  // is cut below.
  uLongf size = compressBound(rows.size());
  std::string packed(size, 0);
  compress(reinterpret_cast<Bytef*>(packed.data()), &size,
           reinterpret_cast<const Bytef*>(rows.data()), rows.size());
  return "\x89PNG\r\n\x1a\n" +
         pngChunk("IHDR", bigEndian(width) + bigEndian(height) +
                              std::string{depth, type, 0, 0, interlaced}) +
         chunks + pngChunk("IDAT", packed.substr(0, size)) + pngChunk("IEND", "");
}
