#pragma once

#include <memory>
#include <string>

#include "speech/voice/ParameterGenerator.h"

namespace Qz::Tts {

// Speaks English texts with the voice of a folder that holds "dict/quilfex.dict" and the fourteen
// files of "voice". For one thread at a time.
class TtsEngine {
 public:
  TtsEngine();
  ~TtsEngine();

  // False when a file of the voice is missing or damaged. Without a dictionary, words are said by
  // their letters. Resets all settings; does nothing once it has succeeded.
  bool Initialize(const std::string& folder);
  void Release();

  // Replaces `data` by a WAVE file: 16 kHz, 16 bits, two equal channels. False, and `data` as it
  // was, when nothing could be said.
  bool SynthesizeAudio(const std::string& text, std::string& data);

  // For the texts that follow. The offset is in hertz.
  void SetPitchGain(double gain, double offset);
  void SetSynthesizeParameters(double gainFactor, double speechSpeed);
  void SetGvWeights(double lf0Weight, double spectrumWeight);

 private:
  struct Loaded;

  std::unique_ptr<Loaded> loaded_;
  Prosody prosody_;
  float gainFactor_ = 1;
};

}  // namespace Qz::Tts
