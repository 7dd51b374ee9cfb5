#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <string>

// The MD5 digest of RFC 1321. Feed the message in pieces and ask for its digest at any time:
// further pieces go on from there. For one thread at a time.
class MD5 {
 public:
  static constexpr size_t digestSize = 16;

  MD5() { reset(); }
  explicit MD5(const std::string& text) : MD5() { update(text); }
  MD5(const void* data, size_t length) : MD5() { update(data, length); }
  explicit MD5(std::ifstream& file) : MD5() { update(file); }

  // Back to the empty message.
  void reset();
  void update(const void* data, size_t length);
  void update(const std::string& text) { update(text.data(), text.size()); }
  // Feeds the rest of the file and closes it; does nothing when it isn't open.
  void update(std::ifstream& file);

  // digestSize bytes that live as long as the object; the next digest replaces them.
  const uint8_t* digest();
  // The digest as 32 lower-case hexadecimal digits.
  std::string toString();
  static std::string bytesToHexString(const uint8_t* bytes, size_t length);

 private:
  static constexpr size_t blockSize = 64;

  void transform(const uint8_t* blocks, size_t count);

  uint32_t state_[4];
  uint64_t length_;  // in bytes
  uint8_t buffer_[blockSize]{};
  uint8_t digest_[digestSize]{};
  bool finished_;
};
