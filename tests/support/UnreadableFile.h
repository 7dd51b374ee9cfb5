#pragma once

#include <filesystem>
#include <string>

namespace support {

// While it lives, not even the superuser can read the file.
class UnreadableFile {
 public:
  explicit UnreadableFile(std::string path) : path_(std::move(path)) {
    std::filesystem::rename(path_, path_ + ".away");
    std::filesystem::create_symlink(path_, path_);
  }
  UnreadableFile(const UnreadableFile&) = delete;
  ~UnreadableFile() { std::filesystem::rename(path_ + ".away", path_); }

 private:
  const std::string path_;
};

}  // namespace support
