#pragma once

#include <span>
#include <vector>

namespace Qz::Tts {

// Vectors of one length, one for each frame of speech.
struct Frames {
  std::size_t width = 0;
  std::vector<float> values;

  std::size_t size() const { return width == 0 ? 0 : values.size() / width; }
  std::span<float> operator[](std::size_t frame) {
    return std::span(values).subspan(frame * width, width);
  }
  std::span<const float> operator[](std::size_t frame) const {
    return std::span(values).subspan(frame * width, width);
  }
};

// What a vocoder speaks from.
struct Tracks {
  std::vector<float> f0;  // hertz; 0 where a frame is unvoiced
  Frames spectra;         // as many frames
};

}  // namespace Qz::Tts
