// make_clips VOICE_FOLDER WORDINGS LAME FOLDER: speaks each wording into FOLDER/<id>.mp3hi.
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>

#include "rules/Wordings.h"
#include "speech/TtsEngine.h"
#include "speech/common/Bytes.h"
#include "speech/signal/Wave.h"
#include "voice/Tool.h"

namespace {

using namespace Qz::Tts;
using Samples = std::vector<std::int16_t>;

constexpr int samplingRate = 16000;

// Each step of 4 bytes is one moment of two 16-bit channels, of which the first 2 bytes are kept.
Samples firstChannel(std::string_view wave) {
  Samples samples;
  for (std::size_t i = waveHeaderSize; i < wave.size(); i += 4)
    samples.push_back(static_cast<std::int16_t>(readLittleEndian(wave.substr(i, 2))));
  return samples;
}

// Without the pauses around it, which would fall in the middle of a sentence.
Samples trimmed(const Samples& samples) {
  // 160 samples, or 10 ms, stay on each side where the recording has that many, so that a soft
  // start or end isn't cut off hard.
  constexpr std::ptrdiff_t margin = samplingRate / 100;
  constexpr int quietest = 200;  // above the voice's pauses, below its "f" and "th"
  const auto isSound = [](int sample) { return std::abs(sample) > quietest; };
  const auto first = std::ranges::find_if(samples, isSound);
  // base() of the backward search points just past the last loud sample. Without any, first is the
  // end and this is the beginning, so the result is empty.
  const auto end = std::find_if(samples.rbegin(), samples.rend(), isSound).base();
  if (first >= end) return {};
  return {first - std::min(margin, first - samples.begin()),
          end + std::min(margin, samples.end() - end)};
}

// The command is a copy because posix_spawnp wants words that aren't constant, with a null after
// the last. No shell comes between, so a path with spaces needs no quotes. True only when the
// program ends with code 0.
bool run(std::vector<std::string> command) {
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t child = 0;
  int status = 1;
  return posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments.data(), environ) == 0 &&
         waitpid(child, &status, 0) == child && status == 0;
}

// At a variable rate the encoder leads the clip with the "Xing" frame that joining counts on.
bool speak(TtsEngine& engine, const std::string& wording, const char* lame,
           const std::string& stem) {
  std::string wave;
  if (!engine.SynthesizeAudio(wording, wave)) return false;
  const Samples sound = trimmed(firstChannel(wave));
  // The steps stop at the first that fails: the encoder needs the wave on disk, which is removed
  // once the clip is made.
  return !sound.empty() && voice::writeFile(stem + ".wav", waveFile(sound, samplingRate, 1)) &&
         run({lame, "--quiet", "-m", "m", "-V", "4", "--resample", "16", stem + ".wav",
              stem + ".mp3hi"}) &&
         std::filesystem::remove(stem + ".wav");
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 5) return voice::fail("usage: make_clips VOICE_FOLDER WORDINGS LAME FOLDER");
  std::string error;
  const auto wordings = rules::readWordings(arguments[2], error);
  if (!wordings) return voice::fail(error);
  // inShares gives true on success, which the "!" turns into exit code 0. In the same way
  // !fail(...) prints the reason and gives false.
  return !voice::inShares([&](std::size_t share) {
    TtsEngine engine;
    if (!engine.Initialize(arguments[1])) return !voice::fail("the voice can't be loaded");
    for (const auto& [id, wording] : *wordings) {
      const std::string stem = std::string(arguments[4]) + '/' + std::to_string(id);
      // With four shares, id 6 falls to share 2. A failure ends its own share, while the others go
      // on.
      if (id % voice::shareCount == share && !speak(engine, wording, arguments[3], stem))
        return !voice::fail("no clip could be made of: " + wording);
    }
    return true;
  });
}
