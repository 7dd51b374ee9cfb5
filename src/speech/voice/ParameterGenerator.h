#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "speech/signal/Frames.h"

struct _HTS_Engine;

namespace Qz::Tts {

struct Prosody {
  double speed = 1;
  double pitchGain = 1;    // each state's F0 is multiplied by it,
  double pitchOffset = 0;  // and then so many hertz are added
  double spectrumGvWeight = 0.95;
  double logF0GvWeight = 1;
};

// The HTS engine without its vocoder: from labels to pitch and spectra. For one thread at a time.
class ParameterGenerator {
 public:
  // From the bytes of a sound voice file of the engine; null when it refuses them.
  static std::unique_ptr<ParameterGenerator> load(const std::string& voice);
  ~ParameterGenerator();

  // None when there are no labels, or when one of them is unfit.
  std::optional<Tracks> generate(std::vector<std::string> labels, const Prosody& prosody);

  // Holds the states of the last labels.
  _HTS_Engine& engine() { return *engine_; }

 private:
  ParameterGenerator();
  void shiftPitch(const Prosody& prosody);
  Tracks tracks() const;

  const std::unique_ptr<_HTS_Engine> engine_;
};

}  // namespace Qz::Tts
