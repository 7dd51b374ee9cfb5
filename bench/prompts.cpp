/*
 * Times a spoken prompt from its parameters to its joined clips, against reading the same clip
 * files from disk. Guidance holds the stores, the rules and the composer with one fixed set of
 * parameters; the reference uses it once, before the loop, to learn which files to read.
 */
#include <benchmark/benchmark.h>

#include <fstream>

#include "prompts/AudioComposer.h"
#include "prompts/clips/ClipStores.h"
#include "prompts/rules/AudioRuleManager.h"

// "in 300 meters turn left and then turn right": composed by the rules, loaded and joined, against
// only reading its clips.
namespace {

using namespace Qz::Guidance;

constexpr char clipFolder[] = BUILT_RESOURCES "/guidance/clips/";

struct Guidance {
  Guidance() {
    stores.SetAudioFilePath(clipFolder);
    rules.SetRuleFilePath(BUILT_RESOURCES "/guidance/rules");
    composer.SetDistanceUnit(0);
    param.distance = 300;
    param.turnType = 6;
    param.nextTurnType = 2;
    param.tightTurn = true;
  }
  Clips compose() const { return composer.CreatePrompt(param, true); }

  ClipStores stores;
  AudioRuleManager rules;
  // Takes both members above, so they must stay declared before it.
  AudioComposer composer{stores, rules};
  NavAudioComposeParam param;
};

void ours(benchmark::State& state) {
  Guidance guidance;
  for (auto _ : state)
    if (guidance.stores.Playable(guidance.compose()).empty()) state.SkipWithError("no clips");
}

void readingTheClips(benchmark::State& state) {
  std::vector<std::string> paths;
  for (const auto& clip : Guidance().compose())
    paths.push_back(clipFolder + std::to_string(clip->audioId) + ".mp3hi");
  for (auto _ : state) {
    for (const std::string& path : paths) {
      // Opened at its end so that tellg() gives the size. For a file that does not open it gives
      // -1, and the string's constructor throws.
      std::ifstream file(path, std::ios::binary | std::ios::ate);
      std::string bytes(static_cast<std::size_t>(file.tellg()), '\0');
      file.seekg(0).read(bytes.data(), std::ssize(bytes));
      benchmark::DoNotOptimize(bytes);
    }
  }
}

BENCHMARK(ours)->Name("a prompt composed and joined/ours");
BENCHMARK(readingTheClips)->Name("a prompt composed and joined/reference");

}  // namespace
