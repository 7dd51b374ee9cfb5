#pragma once

#include <span>
#include <vector>

// What drives the vocoder's filter. F0 is in hertz, one value a frame; a frame of 30 Hz or less is
// unvoiced. Any thread may call.
namespace Qz::Tts {

struct Timing {
  int samplingRate = 16000;
  int framePeriod = 80;  // samples
};

// Pulses and noise mixed in five bands where frames are voiced, noise elsewhere; 1/80 of power a
// sample. The noise is the same each time.
std::vector<float> mixedExcitation(std::span<const float> f0, Timing timing);

// A pitch for every sample: straight lines from each voiced frame to the next, 160 Hz outside them.
std::vector<float> Linear_Smooth_Pitch(std::span<const float> f0, Timing timing);
// Pulses that follow the smoothed pitch, with the same power at every pitch.
std::vector<float> Generate_Impulse_Train_withFS(std::span<const float> f0, Timing timing);
// Pulses at each frame's own period, in whole samples.
std::vector<float> Generate_Impulse_Train(std::span<const float> f0, Timing timing);

}  // namespace Qz::Tts
