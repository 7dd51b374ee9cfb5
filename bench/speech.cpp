/*
 * Compares the built voice's synthesis with two measures of the same sentence: the time its sound
 * lasts, and the synthesis with the source voice. The engine is initialised and the dictionary and
 * voices are loaded before the timed loops, so only the way from text to sound is measured.
 */
#include <HTS_engine.h>
#include <benchmark/benchmark.h>

#include "speech/TtsEngine.h"
#include "speech/common/Bytes.h"
#include "speech/text/FrontEnd.h"
#include "speech/text/Labels.h"
#include "speech/voice/ParameterGenerator.h"

// A sentence from its text to its sound, with the built voice: against the time that it takes to
// say it, and against the source voice through the HTS engine's own vocoder.
namespace {

using namespace Qz::Tts;

constexpr char voiceFolder[] = BUILT_RESOURCES "/ttsdata";
constexpr char sentence[] = "In three hundred meters turn left onto North Valencia Street.";

void ours(benchmark::State& state) {
  TtsEngine engine;
  engine.Initialize(voiceFolder);
  std::string wave;
  for (auto _ : state)
    if (!engine.SynthesizeAudio(sentence, wave)) state.SkipWithError("no voice");
}

void itsDuration(benchmark::State& state) {
  constexpr double bytesPerSecond = 64000;
  TtsEngine engine;
  std::string wave;
  if (!engine.Initialize(voiceFolder) || !engine.SynthesizeAudio(sentence, wave))
    state.SkipWithError("no voice");
  // Does no work but reports the sound's length as the iteration's time, for which the
  // registration needs UseManualTime: 128,000 bytes count as 2 s.
  for (auto _ : state) state.SetIterationTime(wave.size() / bytesPerSecond);
}

void sourceVoice(benchmark::State& state) {
  const Dictionary dictionary(readWholeFile(BUILT_RESOURCES "/ttsdata/dict/quilfex.dict").value());
  const Voice voice = register_quilfex_us_vox0(dictionary);
  const auto source = ParameterGenerator::load(readWholeFile(SOURCE_VOICE).value());
  for (auto _ : state) {
    source->generate(createLabels(*flite_synth_text2segs(sentence, *voice)), {});
    // Has to follow generate(), as it makes the samples from what that call left in the engine.
    HTS_Engine_generate_sample_sequence(&source->engine());
  }
}

BENCHMARK(ours)->Name("a sentence against its duration/ours");
BENCHMARK(itsDuration)->Name("a sentence against its duration/reference")->UseManualTime();
BENCHMARK(ours)->Name("a sentence against the source voice/ours");
BENCHMARK(sourceVoice)->Name("a sentence against the source voice/reference");

}  // namespace
