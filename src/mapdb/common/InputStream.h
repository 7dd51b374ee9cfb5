#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace Qz::MapDb {

// How a database's files are read; passed unchanged from the caller's opening call to every file.
// Only File has a stream, any other value makes the opening fail.
enum class ORVIK_OPEN_MODE : uint32_t { None = 0, Memory = 1, File = 2 };

// Random access to the bytes of one file. Every read names its offset; there is no current
// position. A stream belongs to one thread at a time. Failures are null, false or a result code of
// files/ResultCode.h.
class InputStream {
 public:
  InputStream() = default;
  InputStream(const InputStream&) = delete;
  InputStream& operator=(const InputStream&) = delete;
  virtual ~InputStream() = default;

  virtual uint32_t Open(const std::string& path);
  void Close();

  // The bytes [offset, offset + length), or null when the file does not hold all of them. Valid
  // until the next read of any kind; while the stream is open when it is persistent.
  virtual const uint8_t* ReadBuf(uint64_t offset, size_t length) = 0;

  // Copies the bytes [offset, offset + length). At the end of the file it copies what there is and
  // still succeeds; copied, when given, says how many bytes that were.
  virtual bool Read(void* buffer, size_t length, uint64_t offset, size_t* copied = nullptr) = 0;

  // Copies bitCount bits to the front of the buffer, the first one bitOffset bits behind byte
  // byteOffset. Bits count from the least significant one of each byte.
  virtual bool ReadBits(void* buffer, size_t bitCount, uint64_t byteOffset, size_t bitOffset) = 0;

  // Keeps the bytes [offset, offset + size) in memory, in place of the ones kept before.
  virtual bool Cache(uint64_t offset, size_t size) = 0;

  // The text at the offset with its ending zero, or null when the file ends before that zero.
  // Valid as ReadBuf says. Made for tables, too slow for records.
  virtual const char* ReadString(uint64_t offset) = 0;

  // Whether what ReadBuf returned stays valid while the stream is open.
  virtual bool IsPersistent() const = 0;
  virtual bool IsOpen() const = 0;

  uint64_t GetFileSize() const { return fileSize_; }
  const std::string& GetFilePath() const { return filePath_; }

  static bool SizeOfFile(const std::string& path, uint64_t& size);

 protected:
  virtual uint32_t OpenStream(const std::string& path) = 0;
  virtual void CloseStream() = 0;

  // Whether the file holds [offset, offset + length); no sum can wrap.
  bool Holds(uint64_t offset, uint64_t length) const {
    return offset <= fileSize_ && length <= fileSize_ - offset;
  }

 private:
  bool LoadFileInfo(const std::string& path);

  uint64_t fileSize_ = 0;
  std::string filePath_;
};

}  // namespace Qz::MapDb
