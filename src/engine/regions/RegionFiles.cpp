/*
 * Joins files that are split into numbered pieces, and reads and compares whole files. The first
 * piece has the plain name, and later ones add "_1", "_2" and so on. CollectSerialPartialFiles
 * groups such names and counts them; joinPieces takes a first piece with such a count, writes a
 * new file beside it and renames that to the target once it is complete.
 */
#include "engine/regions/RegionFiles.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>

namespace micro {
namespace {

struct Closer {
  void operator()(FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<FILE, Closer>;

// False when the file cannot be read to its end, or a block is refused.
template <typename Take>
bool forEachBlock(const std::string& path, Take take) {
  const File file(std::fopen(path.c_str(), "rb"));
  if (!file) return false;
  std::vector<char> block(20480);
  while (const size_t size = std::fread(block.data(), 1, block.size(), file.get()))
    if (!take(block.data(), size)) return false;
  // fread returns 0 at the end and on an error alike; only ferror tells them apart.
  return !std::ferror(file.get());
}

std::string piecePath(const std::string& first, int number) {
  return number == 0 ? first : first + '_' + std::to_string(number);
}

bool hasRoomForCopy(const std::string& first, int count, const std::string& path) {
  std::error_code error;
  uintmax_t bytes = 0;
  for (int piece = 0; piece < count && !error; ++piece)
    bytes += std::filesystem::file_size(piecePath(first, piece), error);
  // The file at path must exist by now, since the free space is asked for through it. A failed
  // query counts as room enough, so the pieces are then kept.
  return error || std::filesystem::space(path, error).available > bytes;
}

bool writeJoined(const std::string& first, int count, const std::string& path) {
  File joined(std::fopen(path.c_str(), "wb"));
  if (!joined) return false;
  const bool keepsPieces = hasRoomForCopy(first, count, path);
  const auto write = [&joined](const char* bytes, size_t size) {
    return std::fwrite(bytes, 1, size, joined.get()) == size;
  };
  for (int piece = 0; piece < count; ++piece) {
    if (!forEachBlock(piecePath(first, piece), write)) return false;
    // When room is short, each piece goes once it is copied, so the join needs spare room for
    // about one piece instead of all.
    if (!keepsPieces) std::remove(piecePath(first, piece).c_str());
  }
  // fflush hands the bytes to the system and fsync then sends them to the disk, so the order
  // matters. release lets the result of fclose count and keeps Closer from closing the file again.
  return std::fflush(joined.get()) == 0 && fsync(fileno(joined.get())) == 0 &&
         std::fclose(joined.release()) == 0;
}

}  // namespace

bool IsPartialOfOrigFile(const std::string& base, const std::string& candidate) {
  const size_t number = base.size() + 1;
  // For "a.dat", "a.dat_12" is a piece, but "a.dat_" and "a.dat_1x" are not.
  return candidate.size() > number && candidate.starts_with(base + '_') &&
         candidate.find_first_not_of("0123456789", number) == candidate.npos;
}

void CollectSerialPartialFiles(std::vector<std::string>& names,
                               std::map<std::string, int>& partCounts,
                               std::vector<std::string>& wholeFiles) {
  // A name sorts before the longer names that begin with it, so a base comes ahead of its pieces.
  // "_10" sorts before "_2", which does not matter as only the number is kept.
  std::ranges::sort(names);
  for (auto base = names.begin(); base != names.end();) {
    const auto next = std::find_if_not(base + 1, names.end(), [&](const std::string& name) {
      return IsPartialOfOrigFile(*base, name);
    });
    // The count includes the base: "a", "a_1" and "a_2" give 3.
    if (next - base > 1)
      partCounts[*base] = static_cast<int>(next - base);
    else
      wholeFiles.push_back(*base);
    base = next;
  }
}

bool joinPieces(const std::string& first, int count, const std::string& target) {
  const std::string beside = first + ".joining";
  if (!writeJoined(first, count, beside) || std::rename(beside.c_str(), target.c_str()) != 0) {
    std::remove(beside.c_str());
    return false;
  }
  // If the target has the first piece's name, the rename has already replaced that piece, and
  // removing it would delete the joined file.
  for (int piece = first == target ? 1 : 0; piece < count; ++piece)
    std::remove(piecePath(first, piece).c_str());
  return true;
}

std::optional<std::string> readWholeFile(const std::string& path) {
  std::string content;
  const auto append = [&content](const char* bytes, size_t size) {
    content.append(bytes, size);
    return true;
  };
  if (!forEachBlock(path, append)) return std::nullopt;
  return content;
}

bool IsFileSame(const std::string& path1, const std::string& path2) {
  const std::optional<std::string> content = readWholeFile(path1);
  // Two empty optionals compare equal, so content is tested first; otherwise two unreadable files
  // would pass as the same.
  return content && content == readWholeFile(path2);
}

}  // namespace micro
