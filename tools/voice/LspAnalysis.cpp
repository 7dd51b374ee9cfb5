#include "voice/LspAnalysis.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "speech/signal/Lsp.h"

namespace voice {
namespace {

using std::numbers::pi;

constexpr double allPass = 0.45;  // the source's warping

// Averaging into leaves flattens the formants; this raises them beforehand.
constexpr float formantEmphasis = 1.3f;

// The vocoder's excitation has 1/80 of power a sample; the rest makes speech as loud as clips are.
constexpr double excitationPower = 1.0 / 80, loudness = 0.7;

constexpr int halvings = 4;  // of a step; a straight line does the rest

}  // namespace

LspAnalysis::LspAnalysis()
    : warpedCosines_(cepstrumSize), lagCosines_(points), chebyshev_(order / 2 + 1) {
  for (std::size_t i = 0; i < points; ++i) {
    const double ours = pi * (i + 0.5) / points, w = ours / 2;
    const double warped = w + 2 * std::atan(allPass * std::sin(w) / (1 - allPass * std::cos(w)));
    for (std::size_t m = 0; m < cepstrumSize; ++m)
      warpedCosines_[m][i] = static_cast<float>(std::cos(m * warped));
    for (std::size_t lag = 0; lag <= order; ++lag) lagCosines_[i][lag] = std::cos(lag * ours);
  }
  for (std::size_t degree = 0; degree < chebyshev_.size(); ++degree)
    for (std::size_t i = 0; i <= steps; ++i)
      chebyshev_[degree][i] = std::cos(degree * pi * i / steps);
}

// Of the emphasised spectrum, with half the power of the plain one: half of the band is gone.
LspAnalysis::Correlation LspAnalysis::autocorrelation(std::span<const float> cepstrum) const {
  std::array<float, points> detail{};
  for (std::size_t m = 2; m < cepstrumSize; ++m) {
    const float coefficient = cepstrum[m];
    for (std::size_t i = 0; i < points; ++i) detail[i] += coefficient * warpedCosines_[m][i];
  }
  Correlation r{};
  double plainPower = 0;
  for (std::size_t i = 0; i < points; ++i) {
    const float tilt = cepstrum[0] + cepstrum[1] * warpedCosines_[1][i];
    plainPower += std::exp(2 * (tilt + detail[i]));
    const double power = std::exp(2 * (tilt + formantEmphasis * detail[i]));
    for (std::size_t lag = 0; lag <= order; ++lag) r[lag] += power * lagCosines_[i][lag];
  }
  const double scale = plainPower / points / 2 / r[0];
  for (double& value : r) value *= scale;
  return r;
}

// Into every second place of the frame. The steps are even in the angle: even in the cosine, they
// would pass over pairs of roots at both ends.
bool LspAnalysis::findRoots(std::span<const double> series, std::size_t first, Frame& frame) const {
  std::array<double, steps + 1> values{};
  for (std::size_t degree = 0; degree < series.size(); ++degree) {
    const double coefficient = series[series.size() - 1 - degree];
    for (std::size_t i = 0; i <= steps; ++i) values[i] += coefficient * chebyshev_[degree][i];
  }
  std::size_t place = first;
  for (std::size_t i = 0; i < steps && place < order; ++i) {
    if ((values[i] > 0) == (values[i + 1] > 0)) continue;
    double x[] = {chebyshev_[1][i], chebyshev_[1][i + 1]}, y[] = {values[i], values[i + 1]};
    for (int k = 0; k < halvings; ++k) {
      const double middle = (x[0] + x[1]) / 2, value = Qz::Tts::cheb_poly(series, middle);
      const bool side = (value > 0) != (y[0] > 0);
      x[side] = middle;
      y[side] = value;
    }
    frame[place] = std::acos(std::lerp(x[0], x[1], y[0] / (y[0] - y[1]))) / (2 * pi);
    place += 2;
  }
  return place >= order;
}

std::optional<LspAnalysis::Frame> LspAnalysis::convert(std::span<const float> cepstrum) const {
  Correlation r = autocorrelation(cepstrum);
  const double energy = r[0];
  for (double& value : r) value /= energy;  // Durbin would lift a quiet frame's to 1
  const Qz::Tts::Prediction prediction = Qz::Tts::Durbin(r);
  const Qz::Tts::LspPolynomials polynomials(prediction.lpc);
  Frame frame{};
  for (const std::size_t first : {0, 1})
    if (!findRoots(polynomials.series[first], first, frame)) return {};
  frame[order] = std::log(energy * prediction.error / excitationPower) / 2 + loudness;
  return frame;
}

}  // namespace voice
