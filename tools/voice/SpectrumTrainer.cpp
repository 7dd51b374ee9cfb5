/*
 * Replaces the mel-cepstral statistics of a voice's spectrum leaves by statistics in the form that
 * LspAnalysis gives, while the leaves keep their number and order. Each thread lets an engine of
 * its own speak every fourth phrase, and Trainer::listen adds the converted frames to the leaves
 * that their states came from. The threads share one constant Trainer but add into separate lists.
 * These are summed before Trainer::write appends the means and variances to the source's leaf
 * counts.
 */
#include "voice/SpectrumTrainer.h"

#include <HTS_engine.h>

#include <algorithm>
#include <map>
#include <valarray>

#include "speech/common/Bytes.h"
#include "speech/voice/ParameterGenerator.h"
#include "speech/voice/VoiceFiles.h"
#include "voice/LspAnalysis.h"
#include "voice/Tool.h"

namespace voice {
namespace {

using namespace Qz::Tts;
using Vector = std::valarray<double>;
using Frame = LspAnalysis::Frame;

constexpr std::size_t windowCount = 3, frameSize = LspAnalysis::order + 1;
constexpr std::size_t countsSize = 4 * VoiceFiles::stateCount;
constexpr std::size_t fewestFrames = 10;  // for a leaf to have statistics of its own
// Keeps the variance of a coefficient that hardly moves above zero, also when rounding takes the
// difference in variance() slightly below it.
constexpr double leastVariance = 1e-10;

// Of the values, their slopes and their curvatures.
struct Statistics {
  void add(const Frame& before, const Frame& now, const Frame& after) {
    for (std::size_t i = 0; i < frameSize; ++i) {
      // Neighbouring frames with 1, 2 and 7 at place i give the value 2, the slope (7 - 1) / 2 = 3
      // and the curvature 7 - 4 + 1 = 4.
      const double windowed[] = {now[i], (after[i] - before[i]) / 2,
                                 after[i] - 2 * now[i] + before[i]};
      for (std::size_t window = 0; window < windowCount; ++window) {
        sum[window * frameSize + i] += windowed[window];
        squares[window * frameSize + i] += windowed[window] * windowed[window];
      }
    }
    ++frames;
  }
  void add(const Statistics& other) {
    frames += other.frames;
    sum += other.sum;
    squares += other.squares;
  }
  Vector mean() const { return sum / static_cast<double>(frames); }
  Vector variance() const {
    return squares / static_cast<double>(frames) - mean() * mean() + leastVariance;
  }

  std::size_t frames = 0;
  // Laid out as all values, then all slopes, then all curvatures. squares copies the zeros and the
  // size of sum, so sum has to be declared first.
  Vector sum = Vector(windowCount * frameSize), squares = sum;
};

class Trainer {
 public:
  explicit Trainer(std::string_view sourcePdf)
      : source_{2 * windowCount * LspAnalysis::cepstrumSize,
                readFloats(sourcePdf.substr(countsSize))} {
    // A row begins with the leaf's mean of the plain values, which is the key. Should two leaves
    // have the same one, the later gets the frames of both.
    for (std::size_t leaf = 0; leaf < source_.size(); ++leaf)
      leafByMean_[{source_[leaf].begin(), source_[leaf].begin() + LspAnalysis::cepstrumSize}] =
          leaf;
  }

  std::size_t leafCount() const { return source_.size(); }

  bool listen(ParameterGenerator& speaker, const Labels& phrase,
              std::vector<Statistics>& leaves) const {
    const auto tracks = speaker.generate(phrase, {.spectrumGvWeight = 1});
    if (!tracks || tracks->spectra.width != LspAnalysis::cepstrumSize) return false;
    // A frame that can't be converted keeps its place as an empty entry, so that t means the same
    // frame here and in the durations below.
    std::vector<std::optional<Frame>> frames;
    for (std::size_t t = 0; t < tracks->spectra.size(); ++t)
      frames.push_back(analysis_.convert(tracks->spectra[t]));

    // The engine doesn't tell which leaf a state took, but each has a mean of its own.
    const HTS_SStreamSet& states = speaker.engine().sss;
    // t runs on from state to state: durations of 3 and 2 give the first state the frames 0 to 2
    // and the second 3 and 4.
    for (std::size_t state = 0, t = 0; state < states.total_state; ++state) {
      const double* const mean = states.sstream[0].mean[state];
      // The key narrows the engine's doubles to floats, as they are in the file. The match must be
      // exact, and a miss ends the training.
      const auto leaf = leafByMean_.find({mean, mean + LspAnalysis::cepstrumSize});
      if (leaf == leafByMean_.end()) return false;
      // Slopes need both neighbours, so the first and last frame and those next to an empty entry
      // are passed over, but t still counts them.
      for (const std::size_t end = t + states.duration[state]; t < end; ++t)
        if (t > 0 && t + 1 < frames.size() && frames[t - 1] && frames[t] && frames[t + 1])
          leaves[leaf->second].add(*frames[t - 1], *frames[t], *frames[t + 1]);
    }
    return true;
  }

  // A leaf that was hardly heard gets its own mean, at rest, and the others' variances.
  bool write(const std::vector<Statistics>& leaves, std::string& pdf) const {
    Vector usualVariance(windowCount * frameSize);
    const auto isHeard = [](const Statistics& leaf) { return leaf.frames >= fewestFrames; };
    const auto heard = static_cast<double>(std::ranges::count_if(leaves, isHeard));
    for (const Statistics& leaf : leaves)
      if (isHeard(leaf)) usualVariance += leaf.variance() / heard;

    for (std::size_t i = 0; i < leaves.size(); ++i) {
      Statistics leaf = leaves[i];
      if (!isHeard(leaf)) {
        // Three equal frames make slope and curvature zero. They count as one frame, so isHeard
        // below is still false and the usual variance is taken.
        const auto own = analysis_.convert(source_[i]);
        if (!own) return false;
        (leaf = {}).add(*own, *own, *own);
      }
      for (const Vector& values : {leaf.mean(), isHeard(leaf) ? leaf.variance() : usualVariance})
        appendFloats(pdf, std::vector<float>(std::begin(values), std::end(values)));
    }
    return true;
  }

 private:
  const Frames source_;  // a row for each leaf
  const LspAnalysis analysis_;
  std::map<std::vector<float>, std::size_t> leafByMean_;
};

}  // namespace

std::optional<std::string> trainSpectrum(const std::string& sourceVoice,
                                         const std::string& sourcePdf,
                                         const std::vector<Labels>& phrases) {
  // The constructor's substr would throw on fewer bytes.
  if (sourcePdf.size() < countsSize) return {};
  const Trainer trainer(sourcePdf);
  std::vector shares(shareCount, std::vector<Statistics>(trainer.leafCount()));
  const bool isHeard = inShares([&](std::size_t share) {
    const auto speaker = ParameterGenerator::load(sourceVoice);
    for (std::size_t i = share; i < phrases.size(); i += shareCount)
      if (!speaker || !trainer.listen(*speaker, phrases[i], shares[share])) return false;
    return true;
  });
  // Added in a fixed order, since the rounding of floating-point sums depends on it.
  for (std::size_t share = 1; share < shareCount; ++share)
    for (std::size_t leaf = 0; leaf < trainer.leafCount(); ++leaf)
      shares[0][leaf].add(shares[share][leaf]);
  std::string pdf = sourcePdf.substr(0, countsSize);
  return isHeard && trainer.write(shares[0], pdf) ? std::optional(std::move(pdf)) : std::nullopt;
}

}  // namespace voice
