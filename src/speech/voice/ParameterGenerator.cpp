/*
 * Drives the HTS engine from labels to its parameter sequence and copies pitch and spectra out of
 * it. load passes the voice to the engine through a file in memory. generate then sets the
 * prosody, lets the engine choose the states, shifts their pitch where asked, lets it compute the
 * frames and collects them with tracks. The order is fixed, since each step works on what the one
 * before left in engine_.
 */
#include "speech/voice/ParameterGenerator.h"

#include <HTS_engine.h>
#include <locale.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cmath>

namespace Qz::Tts {
namespace {

// The engine's stream numbers, in the order in which a packed voice lists its streams: LSP, then
// LF0.
enum Stream : std::size_t { Spectrum, LogF0 };

constexpr double voicingThreshold = 0.5, lowestF0 = 10;
constexpr std::size_t longestLabel = 2047;
constexpr std::size_t mostFrames = 120'000;  // ten minutes, and 200 MB in the engine

// The engine reads a label that starts like a number as times, into a fixed buffer.
bool isFit(const std::string& label) {
  // An empty label yields the terminating null here and is refused. The cast keeps bytes above 127
  // from reaching isalpha as negative numbers.
  const auto first = static_cast<unsigned char>(label[0]);
  return label.size() <= longestLabel && (std::isalpha(first) || first == '?');
}

// While it lives, this thread reads 1.5 as one and a half, whatever the host's country.
class PlainNumbers {
 public:
  // plain_ is declared first and so exists when before_ is set by switching to it. The destructor
  // goes the other way round, because a locale must not be freed while a thread uses it.
  PlainNumbers() : plain_(newlocale(LC_ALL_MASK, "C", nullptr)), before_(uselocale(plain_)) {}
  ~PlainNumbers() {
    uselocale(before_);
    freelocale(plain_);
  }
  PlainNumbers(const PlainNumbers&) = delete;
  PlainNumbers& operator=(const PlainNumbers&) = delete;

 private:
  const locale_t plain_, before_;
};

// The engine loads only what has a path.
bool loadFromMemory(HTS_Engine& engine, const std::string& voice) {
  const int file = memfd_create("voice", MFD_CLOEXEC);
  if (file < 0) return false;
  // Opening this path starts reading at the first byte, although the descriptor itself stands at
  // the end after the write. The descriptor must stay open until the engine has loaded.
  std::string path = "/proc/self/fd/" + std::to_string(file);
  char* paths[] = {path.data()};
  const PlainNumbers plainNumbers;
  // A short write counts as failure, and the engine is then not asked to load.
  const bool isLoaded = write(file, voice.data(), voice.size()) == std::ssize(voice) &&
                        HTS_Engine_load(&engine, paths, 1);
  close(file);
  return isLoaded;
}

}  // namespace

ParameterGenerator::ParameterGenerator() : engine_(std::make_unique<HTS_Engine>()) {
  HTS_Engine_initialize(engine_.get());
}

ParameterGenerator::~ParameterGenerator() {
  HTS_Engine_refresh(engine_.get());
  HTS_Engine_clear(engine_.get());
}

std::unique_ptr<ParameterGenerator> ParameterGenerator::load(const std::string& voice) {
  // Owned from the start, so a failed load still runs the destructor and clears the engine.
  std::unique_ptr<ParameterGenerator> generator(new ParameterGenerator);
  if (!loadFromMemory(generator->engine(), voice)) return nullptr;
  HTS_Engine_set_msd_threshold(&generator->engine(), LogF0, voicingThreshold);
  return generator;
}

std::optional<Tracks> ParameterGenerator::generate(std::vector<std::string> labels,
                                                   const Prosody& prosody) {
  if (labels.empty() || !std::ranges::all_of(labels, isFit)) return {};
  std::vector<char*> lines;
  // The engine takes writable pointers, which point into labels; that is why generate has its own
  // copy of them.
  for (std::string& label : labels) lines.push_back(label.data());
  HTS_Engine* const hts = engine_.get();
  HTS_Engine_set_speed(hts, prosody.speed);
  HTS_Engine_set_gv_weight(hts, Spectrum, prosody.spectrumGvWeight);
  HTS_Engine_set_gv_weight(hts, LogF0, prosody.logF0GvWeight);
  if (!HTS_Engine_generate_state_sequence_from_strings(hts, lines.data(), lines.size())) return {};
  // The durations are settled at this point, so too long an utterance stops before memory is taken
  // for its frames.
  if (hts->sss.total_frame > mostFrames) return {};
  // Has to stand between the two engine steps: the states exist only after the first, and the
  // second reads their means.
  if (prosody.pitchGain != 1 || prosody.pitchOffset != 0) shiftPitch(prosody);
  if (!HTS_Engine_generate_parameter_sequence(hts)) return {};
  return tracks();
}

void ParameterGenerator::shiftPitch(const Prosody& prosody) {
  HTS_Engine* const hts = engine_.get();
  for (std::size_t state = 0; state < HTS_Engine_get_total_state(hts); ++state) {
    const double f0 = std::exp(HTS_Engine_get_state_mean(hts, LogF0, state, 0));
    // The means are logarithms, so the change is made in hertz and turned back. With gain 1.5 and
    // offset 10, 100 Hz becomes 160 Hz. Gain 0.5 and offset -60 would give -10, which has no
    // logarithm, so the floor of 10 Hz applies.
    const double shifted = std::max(lowestF0, prosody.pitchOffset + f0 * prosody.pitchGain);
    HTS_Engine_set_state_mean(hts, LogF0, state, 0, std::log(shifted));
  }
}

Tracks ParameterGenerator::tracks() const {
  const HTS_PStream &spectra = engine_->pss.pstream[Spectrum], &pitch = engine_->pss.pstream[LogF0];
  const std::size_t frames = engine_->pss.total_frame;
  // F0 starts as 0 for all frames and stays so where a frame is unvoiced.
  Tracks result = {std::vector<float>(frames), {spectra.vector_length, {}}};
  std::vector<float>& values = result.spectra.values;
  values.reserve(frames * spectra.vector_length);
  // voiced counts rows of pitch.par and lags behind frame: with the flags 1, 0, 1 the third frame
  // reads row 1.
  for (std::size_t frame = 0, voiced = 0; frame < frames; ++frame) {
    values.insert(values.end(), spectra.par[frame], spectra.par[frame] + spectra.vector_length);
    // Only the voiced frames have a value.
    if (pitch.msd_flag[frame])
      result.f0[frame] = std::exp(static_cast<float>(pitch.par[voiced++][0]));
  }
  return result;
}

}  // namespace Qz::Tts
