/*
 * Turns one F0 value a frame into the samples that drive a synthesis filter. F0 is first smoothed
 * to a pitch for every sample, and pulses are set one period apart along it. Each frame then picks
 * its filters: voiced frames add filtered pulses to filtered noise, the others take noise alone.
 * The band tables are summed into these filters at compile time, so five bands cost no more than
 * one. No state outlives a call.
 */
#include "speech/signal/Excitation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <optional>
#include <random>

namespace Qz::Tts {
namespace {

// Odd, so that there is one middle tap and the filter delays all frequencies alike, by 20 samples.
constexpr std::size_t tapCount = 41;
using Taps = std::array<float, tapCount>;

struct Band {
  double voicing;
  double taps[tapCount / 2 + 1];  // up to the middle; the others mirror them
};

constexpr Band bands[] = {
    {1.0,  // 0 to 2000 Hz
     {0,      0.001, 0.0018, 0.0017,  0,       -0.0032, -0.0061, -0.0057, 0,      0.0096, 0.0171,
      0.0153, 0,     -0.024, -0.0429, -0.0389, 0,       0.0711,  0.1552,  0.2233, 0.2494}},
    {0.9,  // 2000 to 3000 Hz
     {-0.0014, -0.0017, -0.0006, 0.0006,  0,       -0.0011, 0.0019,
      0.0095,  0.0113,  -0.0047, -0.0315, -0.0378, 0,       0.0595,
      0.0787,  0.0192,  -0.0778, -0.1178, -0.0489, 0.0736,  0.134}},
    {0.5,  // 3000 to 4000 Hz
     {0.0014, -0.0009, -0.0014, 0.0002,  0,      -0.0004, 0.0046,  0.0054,  -0.0113, -0.0201, 0.013,
      0.0446, 0,       -0.0702, -0.0326, 0.0816, 0.0778,  -0.0667, -0.1179, 0.0258,  0.1339}},
    {0.4,  // 4000 to 6000 Hz
     {0,       0.0024, -0.0018, -0.0007, 0,       0.0013, 0.0061, -0.0138, 0,       0.0231, -0.0172,
      -0.0063, 0,      0.01,    0.0429,  -0.0939, 0,      0.1718, -0.1553, -0.0926, 0.2496}},
    {0.3,  // 6000 to 8000 Hz
     {0,       -0.001, 0.0018, -0.0017, 0,      0.0032, -0.0061, 0.0057, 0,       -0.0096, 0.0171,
      -0.0153, 0,      0.024,  -0.0429, 0.0389, 0,      -0.0711, 0.1552, -0.2233, 0.2494}},
};

// Filtering is linear: the bands add up to one filter for each source.
constexpr Taps sumOfBands(double weightOfVoicing, double weightOfRest) {
  Taps sum{};
  for (const Band& band : bands)
    for (std::size_t k = 0; k < tapCount; ++k)
      sum[k] +=
          static_cast<float>((weightOfVoicing * band.voicing + weightOfRest * (1 - band.voicing)) *
                             band.taps[std::min(k, tapCount - 1 - k)]);
  return sum;
}
constexpr Taps pulseTaps = sumOfBands(1, 0), voicedNoiseTaps = sumOfBands(0, 1),
               unvoicedNoiseTaps = sumOfBands(1, 1);

constexpr float pitchOutsideSpeech = 160;
// A pulse that stands for P samples has the energy P / 80, which makes the power the same at every
// pitch.
constexpr double samplesPerUnitEnergy = 80;
// Bounds the steps of the pulse loop, which would hardly advance where an extreme F0 makes the
// period close to 0.
constexpr std::size_t mostPulsesPerFrame = 10;

// NaN counts as unvoiced.
bool isVoiced(float f0) { return f0 > 30; }

// Gaussian values by the Box-Muller method, scaled so that their squares add up to `energy` over
// the whole sequence, not in each frame.
std::vector<float> gaussianNoise(std::size_t samples, double energy) {
  // The sequence of lrand48, in a state of this synthesis's own.
  std::linear_congruential_engine<std::uint64_t, 0x5deece66d, 0xb, 1ull << 48> generator(0);
  // The 31 bits plus one lie from 1 to 2^31, so the result is above 0 and at most 1, and the
  // logarithm stays finite.
  const auto uniform = [&] { return static_cast<float>((generator() >> 17) + 1) * 0x1p-31f; };
  std::vector<float> noise(samples);
  double sumOfSquares = 0;
  for (float& sample : noise) {
    // The radius must be drawn before the angle: each sample takes two draws, and their order
    // shapes the sequence.
    const float radius = std::sqrt(-2 * std::log(uniform()));
    sample = radius * std::sin(2 * std::numbers::pi_v<float> * uniform());
    sumOfSquares += sample * sample;
  }
  const auto scale = static_cast<float>(std::sqrt(energy / sumOfSquares));
  for (float& sample : noise) sample *= scale;
  return noise;
}

// Adds the filter's output for the samples from first to end, as far as all taps have input.
void FIR_Filter(const Taps& taps, const std::vector<float>& input, std::size_t first,
                std::size_t end, std::vector<float>& output) {
  constexpr std::size_t lanes = 8;  // side by side, for the vector unit
  // The filter looks back 40 samples, so the first 40 outputs of the whole signal get nothing.
  // Later frames reach into the input of the frame before, which keeps the signal joined where the
  // taps change.
  std::size_t m = std::max(first, tapCount - 1);
  for (; m + lanes <= end; m += lanes) {
    float sums[lanes] = {};
    for (std::size_t k = 0; k < tapCount; ++k)
      for (std::size_t i = 0; i < lanes; ++i) sums[i] += taps[k] * input[m - k + i];
    for (std::size_t i = 0; i < lanes; ++i) output[m + i] += sums[i];
  }
  for (; m < end; ++m)
    for (std::size_t k = 0; k < tapCount; ++k) output[m] += taps[k] * input[m - k];
}

}  // namespace

std::vector<float> Linear_Smooth_Pitch(std::span<const float> f0, Timing timing) {
  const auto period = static_cast<std::size_t>(timing.framePeriod);
  std::vector<float> pitch(f0.size() * period, pitchOutsideSpeech);
  std::optional<std::size_t> last;
  // The last frame is left out, so its F0 has no effect. With 80 samples a frame, F0 of 0, 100, 0,
  // 200, 0 gives 100 at sample 80, 150 at 160 and 200 at 240; from 241 on it is 160 again.
  for (std::size_t frame = 0; frame + 1 < f0.size(); ++frame) {
    // A lower bound than that of voicing: a frame of 20 Hz bends the line though it gets no pulse.
    // NaN is skipped as well.
    if (!(f0[frame] >= 1)) continue;
    const std::size_t end = frame * period;
    // At the first such frame start equals end, so the empty `last` is not read.
    for (std::size_t start = last.value_or(frame) * period, i = start; i < end; ++i)
      pitch[i] = std::lerp(f0[*last], f0[frame], static_cast<float>(i - start) / (end - start));
    pitch[end] = f0[frame];
    last = frame;
  }
  return pitch;
}

std::vector<float> Generate_Impulse_Train_withFS(std::span<const float> f0, Timing timing) {
  const auto framePeriod = static_cast<std::size_t>(timing.framePeriod);
  const std::vector<float> pitch = Linear_Smooth_Pitch(f0, timing);
  std::vector<float> pulses(pitch.size());
  // The position keeps its fraction, so rounding to samples does not add up to a drift in pitch.
  double position = 0, period = timing.framePeriod;
  std::size_t sample = 0, wholePeriod = framePeriod;
  for (std::size_t i = 0; i < mostPulsesPerFrame * f0.size(); ++i) {
    // Looks one sample past the next pulse; stopping here keeps the reads of F0 and pitch below
    // inside their vectors.
    const std::size_t nextFrame = (sample + wholePeriod + 1) / framePeriod;
    if (nextFrame >= f0.size()) break;
    if (isVoiced(f0[sample / framePeriod]))
      pulses[sample] = static_cast<float>(std::sqrt(wholePeriod / samplesPerUnitEnergy));
    position += period;
    sample = static_cast<std::size_t>(position);
    // Through unvoiced frames the walk goes on by a frame period at a time and sets no pulse.
    period = timing.framePeriod;
    if (isVoiced(f0[nextFrame])) {
      // Written so that NaN ends the train too, before it could be cast to a sample index.
      if (!(pitch[sample] >= 1)) break;
      period = timing.samplingRate / static_cast<double>(pitch[sample]);
    }
    wholePeriod = static_cast<std::size_t>(period);
    // Makes the whole period the exact distance to the next pulse. At 16000 Hz and a steady 150 Hz
    // the period is 106.67: from 80 the next pulses fall on 186 and 293, which are 106 and 107
    // samples apart.
    if (sample + wholePeriod < static_cast<std::size_t>(position + period)) ++wholePeriod;
  }
  return pulses;
}

std::vector<float> Generate_Impulse_Train(std::span<const float> f0, Timing timing) {
  const auto framePeriod = static_cast<std::size_t>(timing.framePeriod);
  std::vector<float> pulses(f0.size() * framePeriod);
  std::size_t last = 0;
  for (std::size_t i = 0; i < pulses.size(); ++i) {
    const std::size_t frame = i / framePeriod;
    if (!isVoiced(f0[frame])) continue;
    const auto period = static_cast<std::size_t>(timing.samplingRate / f0[frame]);
    // Voicing that begins at frame 2 or later gets a pulse at once, however near the last one is.
    // In frames 0 and 1 the first pulse waits for a full period from sample 0.
    const bool startsVoicing = i % framePeriod == 0 && frame >= 2 && !isVoiced(f0[frame - 1]);
    if (!startsVoicing && i - last < period) continue;
    // At 100 Hz, 16000 samples a second and 80 a frame, the period is 160 and the height is the
    // root of 2.
    pulses[last = i] = std::sqrt(static_cast<float>(period) / framePeriod);
  }
  return pulses;
}

std::vector<float> mixedExcitation(std::span<const float> f0, Timing timing) {
  constexpr double noiseEnergyPerFrame = 0.95 * 0.95;
  const auto period = static_cast<std::size_t>(timing.framePeriod);
  const std::vector<float> pulses = Generate_Impulse_Train_withFS(f0, timing);
  // Noise is made for voiced frames too, since they mix it in and the filter of the next frame
  // looks back into it.
  const std::vector<float> noise = gaussianNoise(pulses.size(), noiseEnergyPerFrame * f0.size());
  std::vector<float> excitation(pulses.size());
  for (std::size_t frame = 0; frame < f0.size(); ++frame) {
    const std::size_t first = frame * period, end = first + period;
    const bool voiced = isVoiced(f0[frame]);
    FIR_Filter(voiced ? voicedNoiseTaps : unvoicedNoiseTaps, noise, first, end, excitation);
    if (voiced) FIR_Filter(pulseTaps, pulses, first, end, excitation);
  }
  return excitation;
}

}  // namespace Qz::Tts
