/*
 * Carries filters and cepstra through a sampled spectrum, where the frequency axis can be warped,
 * and back to prediction coefficients. A cepstrum or filter becomes 512 bins, which may be read at
 * their mel places. The transform of the power then gives the autocorrelation, from which Durbin
 * predicts. Transforms have 1024 points, and the mel tables are computed anew on each call.
 */
#include "speech/signal/Spectrum.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Qz::Tts {
namespace {

constexpr int points = 2 * spectrumBins, lastBin = spectrumBins - 1;
constexpr double melCornerHertz = 700;

double melOfNyquist(int samplingRate) { return std::log(1 + samplingRate / 2.0 / melCornerHertz); }

std::array<int, spectrumBins> tableOf(int (*warp)(int, int), int samplingRate) {
  std::array<int, spectrumBins> table{};
  for (int bin = 0; bin < spectrumBins; ++bin) table[bin] = warp(bin, samplingRate);
  return table;
}

// Output bin b takes the input at Mel(b): at 16000 Hz, bin 64 gets input bin 180.
Spectrum warpedToMel(const Spectrum& spectrum, int samplingRate) {
  Spectrum warped;
  std::ranges::transform(Do_Mel(samplingRate), warped.begin(),
                         [&](int bin) { return spectrum[bin]; });
  return warped;
}

// The transform of a sequence that is even; its middle repeats the last value.
Spectrum evenTransform(const Spectrum& half) {
  // Bins 1 to 511 are mirrored to 1023 down to 513. Point 512 has no source and keeps the last
  // value.
  std::vector<double> whole(points, half.back());
  for (int i = 0; i < spectrumBins; ++i) whole[i] = whole[(points - i) % points] = half[i];
  Spectrum result;
  std::ranges::transform(Realft(whole), result.begin(), [](auto bin) { return bin.real(); });
  return result;
}

Spectrum powerOf(std::span<const float> cepstrum) {
  Spectrum sequence{};
  // Place 0 stays 0, so the gain is left out. The mirrored half doubles each term, which makes the
  // sum the logarithm of power, not of magnitude.
  std::ranges::copy(cepstrum, sequence.begin() + 1);
  Spectrum power = evenTransform(sequence);
  for (double& bin : power) bin = std::exp(bin);
  return power;
}

Prediction predict(const Spectrum& power, std::size_t order) {
  // The sum is not divided by the 1024 points, so the error comes out on that scale: a power of 1
  // in all bins gives r0 and an error of 1024.
  const Spectrum autocorrelation = evenTransform(power);
  return Durbin(std::span(autocorrelation).first(order + 1));
}

}  // namespace

void FFT(std::span<std::complex<double>> values, bool inverse) {
  const std::size_t n = values.size();
  for (std::size_t i = 1, reversed = 0; i < n; ++i) {
    std::size_t bit = n / 2;
    // Adds one to a number whose bits run backwards: for 8 values `reversed` goes 4, 2, 6, 1, 5,
    // 3, 7.
    for (; reversed & bit; bit /= 2) reversed ^= bit;
    reversed ^= bit;
    // The comparison swaps each pair once; a second swap would undo the first.
    if (i < reversed) std::swap(values[i], values[reversed]);
  }
  for (std::size_t half = 1; half < n; half *= 2) {
    const auto turn = std::polar(1.0, (inverse ? -1 : 1) * std::numbers::pi / half);
    std::complex<double> twiddle = 1;
    // The twiddle is the outer loop, so each is computed once in a stage and used for all blocks.
    for (std::size_t k = 0; k < half; ++k, twiddle *= turn) {
      for (std::size_t i = k; i < n; i += 2 * half) {
        const auto odd = twiddle * values[i + half];
        values[i + half] = values[i] - odd;
        values[i] += odd;
      }
    }
  }
  if (inverse)
    for (auto& value : values) value /= static_cast<double>(n);
}

std::vector<std::complex<double>> Realft(std::span<const double> values) {
  std::vector<std::complex<double>> bins(values.begin(), values.end());
  FFT(bins, false);
  // For real input the upper half mirrors the lower. The bin at half the sampling rate is dropped
  // too.
  bins.resize(bins.size() / 2);
  return bins;
}

int Mel(int bin, int samplingRate) {
  // At 16000 Hz, bin 64 is 1000 Hz; 511 * 0.887 / 2.52 rounds to 180, and Inv_Mel leads 180 back
  // to 64.
  const double hertz = static_cast<double>(bin) * samplingRate / points;
  return static_cast<int>(
      lastBin * std::log(1 + hertz / melCornerHertz) / melOfNyquist(samplingRate) + 0.5);
}

int Inv_Mel(int bin, int samplingRate) {
  const double hertz = std::expm1(bin * melOfNyquist(samplingRate) / lastBin) * melCornerHertz;
  // Scales by 511, not 512, so that half the sampling rate falls on the last bin instead of one
  // past it.
  return static_cast<int>(hertz * 2 * lastBin / samplingRate + 0.5);
}

std::array<int, spectrumBins> Do_Mel(int samplingRate) { return tableOf(Mel, samplingRate); }
std::array<int, spectrumBins> Do_Inv_Mel(int samplingRate) {
  return tableOf(Inv_Mel, samplingRate);
}

Spectrum LPC_To_Spectrum(std::span<const float> lpc) {
  std::vector<double> filter(points);
  // The leading 1 of A(z) is not among the coefficients, so it is put in here.
  filter[0] = 1;
  std::ranges::copy(lpc, filter.begin() + 1);
  Spectrum magnitudes;
  std::ranges::transform(Realft(filter), magnitudes.begin(),
                         [](auto bin) { return 1 / std::abs(bin); });
  return magnitudes;
}

Prediction dspLPCCtoLPC(std::span<const float> cepstrum) {
  return predict(powerOf(cepstrum), cepstrum.size());
}

Prediction dspLPCCtoLPC_Mel(std::span<const float> cepstrum, int samplingRate) {
  return predict(warpedToMel(powerOf(cepstrum), samplingRate), cepstrum.size());
}

Prediction Spectrum_Mel_To_LPC(const Spectrum& magnitudes, std::size_t order, int samplingRate) {
  Spectrum power = warpedToMel(magnitudes, samplingRate);
  // Squared because autocorrelation is the transform of power. Warping only picks bins, so it may
  // come first.
  for (double& bin : power) bin *= bin;
  return predict(power, order);
}

Prediction dspLSPtoLPC_Mel(std::span<const float> cosines, int samplingRate) {
  return Spectrum_Mel_To_LPC(LPC_To_Spectrum(dspLSPtoLPC(cosines)), cosines.size(), samplingRate);
}

}  // namespace Qz::Tts
