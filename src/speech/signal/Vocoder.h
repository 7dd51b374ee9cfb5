#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "speech/signal/Excitation.h"
#include "speech/signal/Frames.h"

// Speech from pitch and spectra, by linear prediction. A frame is an even number of coefficients
// and then the natural logarithm of its gain. Any thread may call.
namespace Qz::Tts {

enum class FrameKind { Lsp = 1, Cepstrum = 2, LogAreaRatios = 4 };

struct Conversion {
  FrameKind kind = FrameKind::Lsp;
  bool sharpens = false;
  bool keepsMargin = true;  // of 150 Hz between line spectral frequencies
};

// For who wants the samples while they are made; either may be empty.
struct SampleSink {
  std::function<void(std::span<const std::int16_t>)> block;  // 50 frames, at last fewer
  std::function<void()> end;
};

std::vector<std::int16_t> synthesis(Tracks tracks, Timing timing, float gain,
                                    Conversion conversion = {}, const SampleSink& sink = {});

// Turns the coefficients into LPC; the gains stay. The first ten frames take those of the next.
void lsp2lpc(Frames& frames, Conversion conversion);

// Filters the excitation. A frame too loud for 16 bits is scaled down as a whole.
std::vector<std::int16_t> Synthesis_LPC(const Frames& lpc, std::span<const float> excitation,
                                        const SampleSink& sink = {});

}  // namespace Qz::Tts
