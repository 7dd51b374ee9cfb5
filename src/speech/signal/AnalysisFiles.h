#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "speech/signal/Vocoder.h"

// Readers for what analysis tools write; synthesis needs none of them. A file that can't be read
// gives nothing. Any thread may call.
namespace Qz::Tts {

std::uint64_t FileSize(const std::string& path);

// Whole frames of order + 1 floats, or nothing.
Frames loadLSP(const std::string& path, std::size_t order);
// The same as LPC, with no margin kept.
Frames Load_LSP(const std::string& path, std::size_t order, FrameKind kind, bool sharpens);

// F0 for `count` frames, 0 where the file ends: from floats of its logarithm, and from text.
std::vector<float> Load_Pitch_Binary(const std::string& path, std::size_t count);
std::vector<float> Load_Pitch(const std::string& path, std::size_t count);

// These take from the front of a model's image in memory. A token is a comma, a quoted text without
// its quotes, or a word.
std::string_view HTS_get_pattern_token_mmap(std::string_view& image);
// Fills the destination with whole elements, the bytes of each reversed; gives the bytes taken.
std::size_t HTS_fread_big_endian_mmap(std::span<char> destination, std::size_t elementSize,
                                      std::string_view& image);

}  // namespace Qz::Tts
