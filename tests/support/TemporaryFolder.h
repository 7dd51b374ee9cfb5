/*
 * Gives its owner a fresh folder for the length of one scope, and moves whole files between disk
 * and strings byte for byte.
 */
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

namespace support {

// A new empty folder that goes away with its owner.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    // mkdtemp writes the name it chose over the six X's, so it needs a string of its own to
    // change.
    std::string name = (std::filesystem::temp_directory_path() / "navigation-XXXXXX").string();
    folder_ = mkdtemp(name.data());
  }
  ~TemporaryFolder() {
    // With an error code, remove_all doesn't throw out of the destructor; what can't be removed
    // stays behind.
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  // Ends without "/".
  std::string path() const { return folder_.string(); }
  std::string path(const std::string& name) const { return (folder_ / name).string(); }

 private:
  std::filesystem::path folder_;
};

inline std::string readFile(const std::string& path) {
  // A file that can't be opened reads as an empty text, just like an empty file.
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

inline void writeFile(const std::string& path, const std::string& content) {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  std::ofstream(path, std::ios::binary) << content;
}

}  // namespace support
