#include "speech/signal/Wave.h"

#include "speech/common/Bytes.h"

namespace Qz::Tts {

std::string waveFile(std::span<const std::int16_t> samples, int samplingRate, int channels) {
  constexpr std::uint32_t pcm = 1, bits = 16, formatSize = 16;
  const std::uint32_t blockAlign = bits / 8 * channels;
  const auto dataSize = static_cast<std::uint32_t>(blockAlign * samples.size());
  std::string file = "RIFF";
  file.reserve(waveHeaderSize + dataSize);
  appendLittleEndian(file, waveHeaderSize - 8 + dataSize);
  file += "WAVEfmt ";
  appendLittleEndian(file, formatSize);
  appendLittleEndian(file, pcm, 2);
  appendLittleEndian(file, channels, 2);
  appendLittleEndian(file, samplingRate);
  appendLittleEndian(file, blockAlign * samplingRate);
  appendLittleEndian(file, blockAlign, 2);
  appendLittleEndian(file, bits, 2);
  file += "data";
  appendLittleEndian(file, dataSize);
  for (const std::int16_t sample : samples)
    for (int channel = 0; channel < channels; ++channel) appendLittleEndian(file, sample, 2);
  return file;
}

}  // namespace Qz::Tts
