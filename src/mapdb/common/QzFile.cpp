#include "mapdb/common/QzFile.h"

#include <unistd.h>

#include <cerrno>

namespace Qz::MapDb {

bool QzFileReader::Open(const std::string& path) {
  Close();
  position_ = 0;
  size_ = 0;
  path_ = path;
  file_ = std::fopen(path.c_str(), "rbe");
  if (!file_) return false;
  off_t size = -1;
  if (fseeko(file_, 0, SEEK_END) == 0) size = ftello(file_);
  if (size < 0 || fseeko(file_, 0, SEEK_SET) != 0) {
    Close();
    return false;
  }
  size_ = static_cast<uint64_t>(size);
  return true;
}

void QzFileReader::Close() {
  if (file_) std::fclose(file_);
  file_ = nullptr;
}

bool QzFileReader::Back2Origin() {
  if (file_) std::fclose(file_);
  file_ = std::fopen(path_.c_str(), "rbe");
  if (file_ && fseeko(file_, static_cast<off_t>(position_), SEEK_SET) != 0) Close();
  return file_ != nullptr;
}

size_t QzFileReader::Read(void* buffer, size_t count) {
  if (!file_ || count == 0) return 0;
  size_t read = std::fread(buffer, 1, count, file_);
  if (read == 0 && std::ferror(file_) && Back2Origin()) read = std::fread(buffer, 1, count, file_);
  position_ += static_cast<int64_t>(read);
  return read;
}

size_t QzFileReader::ReadAt(void* buffer, size_t count, uint64_t offset) {
  char* const bytes = static_cast<char*>(buffer);
  size_t read = 0;
  for (bool reopened = false; file_ && read < count;) {
    const ssize_t got =
        pread(fileno(file_), bytes + read, count - read, static_cast<off_t>(offset + read));
    if (got > 0) {
      read += static_cast<size_t>(got);
    } else if (got == 0) {
      break;
    } else if (errno != EINTR) {
      if (reopened || !Back2Origin()) break;
      reopened = true;
    }
  }
  return read;
}

int QzFileReader::ReadByte() {
  unsigned char byte;
  return Read(&byte, 1) == 1 ? byte : -1;
}

int QzFileReader::Seek(int64_t offset, int whence) {
  if (!file_) return -1;
  const int64_t start = whence == 1 ? position_ : whence == 2 ? static_cast<int64_t>(size_) : 0;
  const int64_t target = start + offset;
  if (whence < 0 || whence > 2 || target < 0) return -1;
  if (fseeko(file_, static_cast<off_t>(target), SEEK_SET) != 0 &&
      (!Back2Origin() || fseeko(file_, static_cast<off_t>(target), SEEK_SET) != 0))
    return -1;
  position_ = target;
  return 0;
}

char* QzFileReader::ReadLine(char* buffer, size_t size) {
  size_t length = 0;
  while (length + 1 < size) {
    const int byte = ReadByte();
    if (byte <= 0 || byte == '\n') break;
    buffer[length++] = static_cast<char>(byte);
  }
  if (length == 0) return nullptr;
  buffer[length] = 0;
  return buffer;
}

bool QzFileWriter::Open(const std::string& path, bool binary, bool append) {
  Close();
  file_ = std::fopen(path.c_str(), binary ? (append ? "a+be" : "wbe") : (append ? "a+e" : "w+e"));
  return file_ != nullptr;
}

bool QzFileWriter::Close() {
  const bool stored = !file_ || std::fclose(file_) == 0;
  file_ = nullptr;
  return stored;
}

size_t QzFileWriter::Write(const void* bytes, size_t count) {
  return file_ && count > 0 ? std::fwrite(bytes, 1, count, file_) : 0;
}

int QzFileWriter::WriteByte(int byte) { return file_ ? std::fputc(byte, file_) : -1; }

QzFileWriter& QzFileWriter::operator<<(const std::string& text) {
  if (Write(text.data(), text.size()) < text.size())
    std::fprintf(stderr, "[ERROR] %s:%d\n", "commonlib/src/io/file_writer", 158);
  return *this;
}

int QzFileWriter::Seek(int64_t offset, int whence) {
  return file_ && fseeko(file_, static_cast<off_t>(offset), whence) == 0 ? 0 : -1;
}

int64_t QzFileWriter::Tell() { return file_ ? ftello(file_) : -1; }

bool QzFileWriter::Flush() { return file_ && std::fflush(file_) == 0; }

}  // namespace Qz::MapDb
