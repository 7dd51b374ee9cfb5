/*
 * Holds a file's bytes by shared reference; CopyOf duplicates its input, while View reads without
 * copying.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>

using QzMapBytes = std::shared_ptr<uint8_t[]>;

// The bytes of a file. Copies share them.
struct QzMapResource {
  static QzMapResource CopyOf(std::string_view bytes) {
    QzMapResource copy{QzMapBytes(new uint8_t[bytes.size()]), uint32_t(bytes.size())};
    std::copy_n(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), copy.data.get());
    return copy;
  }
  // Valid only while something still holds the bytes. Without data it is empty, whatever the size
  // says.
  std::string_view View() const {
    return {reinterpret_cast<const char*>(data.get()), data ? size : 0};
  }

  QzMapBytes data;
  uint32_t size = 0;
};
