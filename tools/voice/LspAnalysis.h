#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace voice {

// Turns a frame of the source voice, mel-cepstra at 32 kHz, into one of ours: line spectral
// frequencies at 16 kHz and a log gain. Any number of threads may use it.
class LspAnalysis {
 public:
  static constexpr std::size_t cepstrumSize = 45;
  static constexpr std::size_t order = 32;  // lower ones were understood worse
  using Frame = std::array<double, order + 1>;

  LspAnalysis();

  // None when roots lie too close to be told apart.
  std::optional<Frame> convert(std::span<const float> cepstrum) const;

 private:
  static constexpr std::size_t points = 512;  // from 0 to 8 kHz
  static constexpr std::size_t steps = 1024;  // of the search for roots
  using Correlation = std::array<double, order + 1>;

  Correlation autocorrelation(std::span<const float> cepstrum) const;
  bool findRoots(std::span<const double> series, std::size_t first, Frame& frame) const;

  std::vector<std::array<float, points>> warpedCosines_;  // by coefficient
  std::vector<Correlation> lagCosines_;                   // by point
  std::vector<std::array<double, steps + 1>> chebyshev_;  // by degree
};

}  // namespace voice
