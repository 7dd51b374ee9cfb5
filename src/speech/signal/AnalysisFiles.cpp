/*
 * Spectral frames and pitch are read from files into floats, and a model's image in memory is cut
 * up from its front. The image readers advance the caller's view, so each call goes on where the
 * last one stopped. Their tokens point into the image's own memory, which must outlive them.
 */
#include "speech/signal/AnalysisFiles.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "speech/common/Bytes.h"

namespace Qz::Tts {

std::uint64_t FileSize(const std::string& path) {
  std::error_code error;
  const std::uint64_t size = std::filesystem::file_size(path, error);
  return error ? 0 : size;
}

Frames loadLSP(const std::string& path, std::size_t order) {
  const auto file = readWholeFile(path);
  // With order 10 a frame has 44 bytes, so a file of 100 bytes is refused as a whole.
  if (!file || file->size() % (4 * (order + 1)) != 0) return {};
  return {order + 1, readFloats(*file)};
}

Frames Load_LSP(const std::string& path, std::size_t order, FrameKind kind, bool sharpens) {
  Frames frames = loadLSP(path, order);
  lsp2lpc(frames, {.kind = kind, .sharpens = sharpens, .keepsMargin = false});
  return frames;
}

std::vector<float> Load_Pitch_Binary(const std::string& path, std::size_t count) {
  const auto file = readWholeFile(path);
  if (!file) return {};
  std::vector<float> f0 = readFloats(*file);
  for (float& value : f0) value = std::exp(value);  // the mark of an unvoiced frame, -1e10, gives 0
  // Cuts a longer file and fills a shorter one with zeros.
  f0.resize(count);
  return f0;
}

std::vector<float> Load_Pitch(const std::string& path, std::size_t count) {
  std::ifstream file(path);
  std::vector<float> f0(file ? count : 0);
  for (float& value : f0) file >> value;
  return f0;
}

std::string_view HTS_get_pattern_token_mmap(std::string_view& image) {
  const auto take = [&image](std::size_t size, std::size_t skipped) {
    const std::string_view token = image.substr(0, size);
    image.remove_prefix(std::min(image.size(), token.size() + skipped));
    return token;
  };
  // If only blanks are left, this takes them all and the token below is empty.
  take(image.find_first_not_of(" \n"), 0);
  if (image.starts_with(',')) return take(1, 0);
  if (!image.starts_with('"') && !image.starts_with('\''))
    return take(image.find_first_of(" \n"), 0);
  const char quote = take(1, 0)[0];
  // Skips the closing quote too; without one the text runs to the image's end.
  return take(image.find(quote), 1);
}

std::size_t HTS_fread_big_endian_mmap(std::span<char> destination, std::size_t elementSize,
                                      std::string_view& image) {
  std::size_t done = 0;
  // An element size of 0 would never end the loop. A destination of 10 bytes takes two elements of
  // 4, and the rest stays in the image.
  while (elementSize > 0 && elementSize <= std::min(image.size(), destination.size() - done)) {
    std::ranges::reverse_copy(image.substr(0, elementSize), &destination[done]);
    image.remove_prefix(elementSize);
    done += elementSize;
  }
  return done;
}

}  // namespace Qz::Tts
