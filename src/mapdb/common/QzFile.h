#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

namespace Qz::MapDb {

// Reads one file. It survives a handle that the platform invalidated (removable storage): after a
// failed read it opens the path again and tries once more. For one thread at a time.
class QzFileReader {
 public:
  QzFileReader() = default;
  ~QzFileReader() { Close(); }
  QzFileReader(const QzFileReader&) = delete;
  QzFileReader& operator=(const QzFileReader&) = delete;

  bool Open(const std::string& path);
  void Close();
  bool IsOpen() const { return file_ != nullptr; }
  bool IsEof() const { return file_ && std::feof(file_); }
  uint64_t GetFileSize() const { return size_; }  // as it was when the file was opened

  // The number of bytes read.
  size_t Read(void* buffer, size_t count);
  // The same from an offset, past the position and the buffer of the other operations.
  size_t ReadAt(void* buffer, size_t count, uint64_t offset);
  int ReadByte();  // -1 at the end
  // 0, or -1; whence 0 counts from the start, 1 from the position, 2 from the end.
  int Seek(int64_t offset, int whence);
  // Up to the next line end, which is consumed and not stored, a zero or size - 1 bytes; null when
  // no byte was stored.
  char* ReadLine(char* buffer, size_t size);
  char* GetLine(char* buffer, size_t size) { return ReadLine(buffer, size); }
  // Opens the path again at the position reached; on failure the reader is closed.
  bool Back2Origin();

 private:
  std::FILE* file_ = nullptr;
  uint64_t size_ = 0;
  int64_t position_ = 0;
  std::string path_;
};

class QzFileWriter {
 public:
  QzFileWriter() = default;
  ~QzFileWriter() { Close(); }
  QzFileWriter(const QzFileWriter&) = delete;
  QzFileWriter& operator=(const QzFileWriter&) = delete;

  bool Open(const std::string& path, bool binary, bool append);
  bool Close();  // false when buffered bytes could not be stored
  bool IsOpen() const { return file_ != nullptr; }

  size_t Write(const void* bytes, size_t count);
  int WriteByte(int byte);
  QzFileWriter& operator<<(const std::string& text);
  int Seek(int64_t offset, int whence);
  int64_t Tell();
  bool Flush();

 private:
  std::FILE* file_ = nullptr;
};

}  // namespace Qz::MapDb
