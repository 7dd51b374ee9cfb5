#include "speech/TtsEngine.h"

#include "speech/common/Bytes.h"
#include "speech/signal/Vocoder.h"
#include "speech/signal/Wave.h"
#include "speech/text/FrontEnd.h"
#include "speech/text/Labels.h"
#include "speech/voice/VoiceFiles.h"

namespace Qz::Tts {
namespace {

constexpr Timing timing;
constexpr int channels = 2;

}  // namespace

struct TtsEngine::Loaded {
  Loaded(std::unique_ptr<ParameterGenerator> loaded, std::string dictionaryFile)
      : generator(std::move(loaded)), dictionary(std::move(dictionaryFile)) {}

  const std::unique_ptr<ParameterGenerator> generator;
  const Dictionary dictionary;
  const Voice voice = register_quilfex_us_vox0(dictionary);
};

TtsEngine::TtsEngine() = default;
TtsEngine::~TtsEngine() = default;

bool TtsEngine::Initialize(const std::string& folder) {
  if (loaded_) return true;
  prosody_ = {};
  gainFactor_ = 1;
  const auto files = VoiceFiles::read(folder + "/voice");
  const auto packed = files ? files->packed(timing) : std::nullopt;
  auto generator = packed ? ParameterGenerator::load(*packed) : nullptr;
  if (!generator) return false;
  loaded_ = std::make_unique<Loaded>(std::move(generator),
                                     readWholeFile(folder + "/dict/quilfex.dict").value_or(""));
  return true;
}

void TtsEngine::Release() { loaded_.reset(); }

bool TtsEngine::SynthesizeAudio(const std::string& text, std::string& data) {
  if (!loaded_) return false;
  auto tracks = loaded_->generator->generate(
      createLabels(*flite_synth_text2segs(text, *loaded_->voice)), prosody_);
  if (!tracks) return false;
  data =
      waveFile(synthesis(std::move(*tracks), timing, gainFactor_), timing.samplingRate, channels);
  return true;
}

void TtsEngine::SetPitchGain(double gain, double offset) {
  prosody_.pitchGain = gain;
  prosody_.pitchOffset = offset;
}

void TtsEngine::SetSynthesizeParameters(double gainFactor, double speechSpeed) {
  gainFactor_ = static_cast<float>(gainFactor);
  prosody_.speed = speechSpeed;
}

void TtsEngine::SetGvWeights(double lf0Weight, double spectrumWeight) {
  prosody_.logF0GvWeight = lf0Weight;
  prosody_.spectrumGvWeight = spectrumWeight;
}

}  // namespace Qz::Tts
