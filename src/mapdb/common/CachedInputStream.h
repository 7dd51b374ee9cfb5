#pragma once

#include <memory>

#include "mapdb/common/InputStream.h"

namespace Qz::MapDb {

// The base of streams whose whole content lies in memory, so that a read is a pointer into it.
class CachedInputStream : public InputStream {
 public:
  bool Read(void* buffer, size_t length, uint64_t offset, size_t* copied = nullptr) override;
  bool ReadBits(void* buffer, size_t bitCount, uint64_t byteOffset, size_t bitOffset) override;
  bool Cache(uint64_t, size_t) override { return true; }
  bool IsPersistent() const override { return true; }
};

// Loads a whole file when it opens.
class FullCacheInputStream : public CachedInputStream {
 public:
  const uint8_t* ReadBuf(uint64_t offset, size_t length) override;
  const char* ReadString(uint64_t offset) override;
  bool IsOpen() const override { return content_ != nullptr; }

 protected:
  uint32_t OpenStream(const std::string& path) override;
  void CloseStream() override { content_.reset(); }

 private:
  std::unique_ptr<uint8_t[]> content_;
};

}  // namespace Qz::MapDb
