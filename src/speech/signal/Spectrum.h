#pragma once

#include <array>
#include <complex>
#include <span>
#include <vector>

#include "speech/signal/Lsp.h"

// Conversions that go by way of a spectrum of 512 bins up to half the sampling rate. Orders are
// below 512. Any thread may call.
namespace Qz::Tts {

inline constexpr int spectrumBins = 512;
using Spectrum = std::array<double, spectrumBins>;

// In place, for a power of two of values. The forward transform turns by positive angles; the
// inverse one divides by the number of values.
void FFT(std::span<std::complex<double>> values, bool inverse);
// The lower half of the transform of real values.
std::vector<std::complex<double>> Realft(std::span<const double> values);

// A bin's place on the mel scale, and back; and both for all bins.
int Mel(int bin, int samplingRate);
int Inv_Mel(int bin, int samplingRate);
std::array<int, spectrumBins> Do_Mel(int samplingRate);
std::array<int, spectrumBins> Do_Inv_Mel(int samplingRate);

// The magnitudes of 1 / A.
Spectrum LPC_To_Spectrum(std::span<const float> lpc);

// From c1 to cp of an LPC cepstrum.
Prediction dspLPCCtoLPC(std::span<const float> cepstrum);

// These predict a spectrum that is warped to the mel scale.
Prediction dspLPCCtoLPC_Mel(std::span<const float> cepstrum, int samplingRate);
Prediction Spectrum_Mel_To_LPC(const Spectrum& magnitudes, std::size_t order, int samplingRate);
Prediction dspLSPtoLPC_Mel(std::span<const float> cosines, int samplingRate);

}  // namespace Qz::Tts
