#pragma once

#include <signal.h>
#include <sys/resource.h>

#include <filesystem>
#include <map>
#include <random>
#include <string>

#include "foundation/util/MD5.h"
#include "messages/internal/FileStorage.h"
#include "support/TemporaryFolder.h"

// Bytes of which no block equals another.
inline std::string noise(size_t size, unsigned seed = 1) {
  std::mt19937 random(seed);
  std::string bytes(size, 0);
  for (char& byte : bytes) byte = static_cast<char>(random());
  return bytes;
}

// The digest of each file below a folder, by its name there.
inline std::map<std::string, std::string> filesBelow(const std::string& folder) {
  std::map<std::string, std::string> files;
  if (!std::filesystem::exists(folder)) return files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.is_regular_file())
      files[entry.path().lexically_relative(folder)] =
          MD5(support::readFile(entry.path())).toString();
  return files;
}

// While it lives, no file of this process grows beyond the size.
class FullDisk {
 public:
  explicit FullDisk(rlim_t fileBytes) {
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit limit{fileBytes, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  FullDisk(const FullDisk&) = delete;
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

 private:
  rlimit before_{};
};

// A made-up voice, as a server offers it; one of its files is empty, as in the real one.
inline void offerVoice(const std::string& folder, size_t size, const std::string& name = "model") {
  Qz::Events::Internal::FolderItem description;
  auto files = description.addSubItems().setFolderName("voice");
  for (const auto& [file, bytes] :
       {std::pair{name, noise(size)}, {"words", "one two"}, {"empty", ""}}) {
    support::writeFile(folder + "/voice/" + file, bytes);
    files.addFiles().setFileName(file).setFileSize(std::ssize(bytes)).setMd5(MD5(bytes).toString());
  }
  std::string bytes;
  description.serializeToString(&bytes);
  support::writeFile(folder + "/ttsConfig.bin", bytes);
}
