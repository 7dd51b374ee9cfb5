#pragma once

#include <filesystem>
#include <string>

namespace support {

// While it lives, not even the superuser can read the file.
class UnreadableFile {
 public:
  enum class Fault {
    Open,  // it can't be opened
    Read,  // it opens, but its first byte is an input/output error, as on a loose card
  };

  explicit UnreadableFile(std::string path, Fault fault = Fault::Open) : path_(std::move(path)) {
    std::filesystem::rename(path_, path_ + ".away");
    std::filesystem::create_symlink(fault == Fault::Read ? "/proc/self/mem" : path_, path_);
  }
  UnreadableFile(const UnreadableFile&) = delete;
  ~UnreadableFile() { std::filesystem::rename(path_ + ".away", path_); }

 private:
  const std::string path_;
};

}  // namespace support
