#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace Qz::Tts {

inline constexpr std::size_t waveHeaderSize = 44;

// A RIFF/WAVE file of 16-bit samples, with the same in each channel.
std::string waveFile(std::span<const std::int16_t> samples, int samplingRate, int channels);

}  // namespace Qz::Tts
