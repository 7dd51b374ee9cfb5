#pragma once

#include <filesystem>
#include <fstream>
#include <iostream>
#include <string>
#include <thread>
#include <vector>

// What the programs of this folder share.
namespace voice {

// The exit code of a program that gives up.
inline int fail(const std::string& reason) {
  std::cerr << reason << '\n';
  return 1;
}

// Makes the folder too.
inline bool writeFile(const std::filesystem::path& path, const std::string& bytes) {
  std::error_code ignored;
  std::filesystem::create_directories(path.parent_path(), ignored);
  return static_cast<bool>(std::ofstream(path, std::ios::binary) << bytes << std::flush);
}

// The same on every machine, so that the results are too.
inline constexpr std::size_t shareCount = 4;

// Calls work(0), work(1) and so on, each on its own thread; true when all give true.
template <typename Work>
bool inShares(Work work) {
  std::vector<int> results(shareCount);
  std::vector<std::jthread> threads;
  for (std::size_t share = 0; share < shareCount; ++share)
    threads.emplace_back([&, share] { results[share] = work(share); });
  threads.clear();
  return results == std::vector<int>(shareCount, true);
}

}  // namespace voice
