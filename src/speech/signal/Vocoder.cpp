#include "speech/signal/Vocoder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "speech/signal/Spectrum.h"

namespace Qz::Tts {
namespace {

constexpr double lspMargin = 0.009375, sharpening = 0.1;
constexpr std::size_t firstOwnFrame = 10, framesPerBlock = 50;
constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

std::vector<float> fromFrequencies(std::span<float> frequencies, bool sharpens) {
  if (sharpens) AdjustLSP(frequencies, sharpening);
  for (float& value : frequencies) value = std::cos(fullTurn * value);
  return dspLSPtoLPC(frequencies);
}

std::vector<float> fromCepstrum(std::span<const float> cepstrum, bool sharpens) {
  const Prediction prediction = dspLPCCtoLPC(cepstrum);
  std::vector<float> lpc(prediction.lpc.begin(), prediction.lpc.end());
  if (!sharpens) return lpc;
  std::vector<float> lsp = dspLPCtoLSP(lpc, 4, 0.002);
  if (lsp.size() < lpc.size()) return lpc;
  for (float& value : lsp) value = std::acos(std::max(value, -1.0f)) / fullTurn;
  return fromFrequencies(lsp, true);
}

std::vector<float> toLpc(std::span<float> values, Conversion conversion) {
  if (conversion.kind == FrameKind::Cepstrum) return fromCepstrum(values, conversion.sharpens);
  if (conversion.kind == FrameKind::LogAreaRatios) return dspLARtoLPC(values);
  if (conversion.keepsMargin) quilfex_lsp_enforce_margin(values, lspMargin);
  return fromFrequencies(values, conversion.sharpens);
}

// `output` starts with the history, one sample a coefficient.
void filterFrame(std::span<const float> frame, std::span<const float> excitation,
                 std::span<double> output) {
  const std::size_t order = frame.size() - 1;
  const double gain = std::exp(frame.back());
  for (std::size_t i = 0; i < excitation.size(); ++i) {
    // Oldest first and in two sums, so that only the last step waits for the sample before.
    double even = gain * excitation[i], odd = 0;
    for (std::size_t k = 0; k + 1 < order; k += 2) {
      odd -= frame[order - 1 - k] * output[i + k];
      even -= frame[order - 2 - k] * output[i + k + 1];
    }
    output[order + i] = even + odd;
  }
}

void fitInto16Bits(std::span<double> samples) {
  double peak = 0;
  for (double& sample : samples) {
    if (!std::isfinite(sample)) sample = 0;  // an unstable filter must not silence what follows
    peak = std::max(peak, std::abs(sample));
  }
  if (peak <= 32767) return;
  for (double& sample : samples) sample *= 32760 / peak;
}

}  // namespace

void lsp2lpc(Frames& frames, Conversion conversion) {
  if (frames.size() == 0) return;
  const std::size_t order = frames.width - 1, first = std::min(firstOwnFrame, frames.size() - 1);
  for (std::size_t j = first; j < frames.size(); ++j)
    std::ranges::copy(toLpc(frames[j].first(order), conversion), frames[j].begin());
  for (std::size_t j = 0; j < first; ++j)
    std::ranges::copy(frames[first].first(order), frames[j].begin());
}

std::vector<std::int16_t> Synthesis_LPC(const Frames& lpc, std::span<const float> excitation,
                                        const SampleSink& sink) {
  std::vector<std::int16_t> speech;
  speech.reserve(excitation.size());
  std::vector<double> signal(lpc.width + excitation.size());
  std::size_t handedOver = 0;
  for (std::size_t j = 0; j < lpc.size(); ++j) {
    const std::size_t order = lpc.width - 1, period = excitation.size() / lpc.size();
    const auto output = std::span(signal).subspan(j * period, order + period);
    filterFrame(lpc[j], excitation.subspan(j * period, period), output);
    fitInto16Bits(output.last(period));
    for (const double sample : output.last(period))
      speech.push_back(static_cast<std::int16_t>(sample));
    if (sink.block && ((j + 1) % framesPerBlock == 0 || j + 1 == lpc.size())) {
      sink.block(std::span(speech).subspan(handedOver));
      handedOver = speech.size();
    }
  }
  if (sink.end) sink.end();
  return speech;
}

std::vector<std::int16_t> synthesis(Tracks tracks, Timing timing, float gain, Conversion conversion,
                                    const SampleSink& sink) {
  lsp2lpc(tracks.spectra, conversion);
  std::vector<float> excitation = mixedExcitation(tracks.f0, timing);
  for (float& sample : excitation) sample *= gain;
  return Synthesis_LPC(tracks.spectra, excitation, sink);
}

}  // namespace Qz::Tts
