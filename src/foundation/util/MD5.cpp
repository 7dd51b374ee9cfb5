#include "foundation/util/MD5.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <utility>
#include <vector>

namespace {

constexpr uint32_t initialState[4] = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};

constexpr uint32_t sines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

constexpr int rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

// Which word of the block a step takes: it starts at the first number and goes on by the second.
constexpr size_t words[4][2] = {{0, 1}, {1, 5}, {5, 3}, {0, 7}};

uint32_t loadWord(const uint8_t* bytes) {
  return static_cast<uint32_t>(bytes[0]) | static_cast<uint32_t>(bytes[1]) << 8 |
         static_cast<uint32_t>(bytes[2]) << 16 | static_cast<uint32_t>(bytes[3]) << 24;
}

void storeWord(uint32_t word, uint8_t* bytes) {
  for (int i = 0; i < 4; ++i) bytes[i] = static_cast<uint8_t>(word >> (8 * i));
}

// A step waits for the one before it through b alone, so b enters as late as the formulas allow;
// the two halves of the second round's function share no bits and may be added one by one.
template <size_t I>
[[gnu::always_inline]] inline void step(uint32_t (&state)[4], const uint32_t (&block)[16]) {
  constexpr size_t round = I / 16;
  constexpr int rotation = rotations[round][I % 4];
  uint32_t& a = state[(64 - I) % 4];
  const uint32_t b = state[(65 - I) % 4];
  const uint32_t c = state[(66 - I) % 4];
  const uint32_t d = state[(67 - I) % 4];

  a += block[(words[round][0] + words[round][1] * (I % 16)) % 16] + sines[I];
  if constexpr (round == 0) a += d ^ (b & (c ^ d));
  if constexpr (round == 1) a = a + (c & ~d) + (b & d);
  if constexpr (round == 2) a += b ^ (c ^ d);
  if constexpr (round == 3) a += c ^ (b | ~d);
  a = (a << rotation | a >> (32 - rotation)) + b;
}

template <size_t... I>
[[gnu::always_inline]] inline void allSteps(uint32_t (&state)[4], const uint32_t (&block)[16],
                                            std::index_sequence<I...>) {
  (step<I>(state, block), ...);
}

}  // namespace

void MD5::reset() {
  std::copy_n(initialState, 4, state_);
  length_ = 0;
  finished_ = false;
}

void MD5::transform(const uint8_t* blocks, size_t count) {
  uint32_t state[4];
  std::copy_n(state_, 4, state);
  for (; count > 0; --count, blocks += blockSize) {
    uint32_t block[16];
    for (size_t i = 0; i < 16; ++i) block[i] = loadWord(blocks + 4 * i);
    uint32_t next[4] = {state[0], state[1], state[2], state[3]};
    allSteps(next, block, std::make_index_sequence<64>());
    for (size_t i = 0; i < 4; ++i) state[i] += next[i];
  }
  std::copy_n(state, 4, state_);
}

void MD5::update(const void* data, size_t length) {
  finished_ = false;
  if (length == 0) return;
  const auto* bytes = static_cast<const uint8_t*>(data);
  const size_t filled = length_ % blockSize;
  length_ += length;
  if (filled > 0) {
    const size_t taken = std::min(length, blockSize - filled);
    std::memcpy(buffer_ + filled, bytes, taken);
    if (filled + taken < blockSize) return;
    transform(buffer_, 1);
    bytes += taken;
    length -= taken;
  }
  transform(bytes, length / blockSize);
  std::copy_n(bytes + length / blockSize * blockSize, length % blockSize, buffer_);
}

void MD5::update(std::ifstream& file) {
  if (!file.is_open() || !file) return;
  std::vector<char> piece(16 * 1024);
  while (file) {
    file.read(piece.data(), static_cast<std::streamsize>(piece.size()));
    update(piece.data(), static_cast<size_t>(file.gcount()));
  }
  file.close();
}

const uint8_t* MD5::digest() {
  if (finished_) return digest_;
  const MD5 message = *this;  // the padding is no part of it
  static constexpr uint8_t padding[blockSize] = {0x80};
  const size_t filled = length_ % blockSize;
  update(padding, filled < 56 ? 56 - filled : 120 - filled);
  uint8_t bits[8];
  storeWord(static_cast<uint32_t>(message.length_ << 3), bits);
  storeWord(static_cast<uint32_t>(message.length_ >> 29), bits + 4);
  update(bits, sizeof bits);

  uint8_t result[digestSize];
  for (size_t i = 0; i < 4; ++i) storeWord(state_[i], result + 4 * i);
  *this = message;
  std::copy_n(result, digestSize, digest_);
  finished_ = true;
  return digest_;
}

std::string MD5::toString() { return bytesToHexString(digest(), digestSize); }

std::string MD5::bytesToHexString(const uint8_t* bytes, size_t length) {
  static constexpr char hex[] = "0123456789abcdef";
  std::string text;
  text.reserve(2 * length);
  for (size_t i = 0; i < length; ++i) {
    text += hex[bytes[i] >> 4];
    text += hex[bytes[i] & 15];
  }
  return text;
}
