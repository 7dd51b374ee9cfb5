#pragma once

#include <memory>

#include "mapdb/common/InputStream.h"
#include "mapdb/common/QzFile.h"

namespace Qz::MapDb {

// A file on disk, with a buffer for what ReadBuf returned last and a block kept by Cache.
class FileInputStream : public InputStream {
 public:
  ~FileInputStream() override { FileInputStream::CloseStream(); }

  const uint8_t* ReadBuf(uint64_t offset, size_t length) override;
  bool Read(void* buffer, size_t length, uint64_t offset, size_t* copied = nullptr) override;
  bool ReadBits(void* buffer, size_t bitCount, uint64_t byteOffset, size_t bitOffset) override;
  bool Cache(uint64_t offset, size_t size) override;
  const char* ReadString(uint64_t offset) override;
  bool IsPersistent() const override { return false; }
  bool IsOpen() const override { return reader_.IsOpen(); }

 protected:
  uint32_t OpenStream(const std::string& path) override;
  void CloseStream() override;

 private:
  // The file's bytes [start, start + length) in memory.
  struct Block {
    std::unique_ptr<uint8_t[]> bytes;
    size_t capacity = 0;
    uint64_t start = 0;
    size_t length = 0;

    const uint8_t* find(uint64_t offset, size_t size) const;
  };

  bool Load(Block& block, uint64_t offset, size_t length, size_t capacity);

  QzFileReader reader_;
  Block buffer_;
  Block cached_;
};

}  // namespace Qz::MapDb
