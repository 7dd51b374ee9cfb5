/*
 * Reads the files of a voice and joins them into the one file that the HTS engine loads. read
 * fills the strings through the list from named. packed then measures the distributions and checks
 * that widths, windows and trees agree with them, and only after that lets a Packer write. The
 * Packer gathers stream settings, positions and data separately, because the finished text needs
 * them in different sections.
 */
#include "speech/voice/VoiceFiles.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <sstream>

#include "speech/common/Bytes.h"
#include "speech/signal/Frames.h"
#include "speech/voice/TreeCheck.h"

namespace Qz::Tts {
namespace {

constexpr std::size_t windowCount = 3, widestVector = 512;
constexpr int widestWindow = 15;
constexpr float longestState = 1000;  // frames

// The number of leaves of each tree, and then the floats of each leaf.
struct Distributions {
  std::vector<std::uint32_t> leafCounts;
  Frames leaves;  // none when the file is damaged

  // Five trees with 2, 1, 1, 1 and 1 leaves and 60 floats give six leaves of width 10. A return
  // before the end leaves the leaves unfilled, which callers notice by the width.
  Distributions(std::string_view file, std::size_t trees) {
    // At least one float must follow the counts, and the file must consist of whole groups of four
    // bytes.
    if (file.size() <= 4 * trees || file.size() % 4 != 0) return;
    for (std::size_t i = 0; i < trees; ++i, file.remove_prefix(4))
      leafCounts.push_back(readLittleEndian(file));
    // Summed in 64 bits, as the counts come from the file and could overflow 32.
    const auto total = std::accumulate(leafCounts.begin(), leafCounts.end(), std::uint64_t{0});
    std::vector<float> values = readFloats(file);
    if (total == 0 || values.size() % total != 0) return;
    // The range checks in areDurations rely on this, since comparisons with NaN are always false.
    if (!std::ranges::all_of(values, [](float value) { return std::isfinite(value); })) return;
    // The braces evaluate from left to right, so the size is read before values is moved away.
    leaves = {static_cast<std::size_t>(values.size() / total), std::move(values)};
  }
};

// "3 -0.5 0.0 0.5"
bool isWindow(const std::string& file) {
  std::istringstream text(file);
  int size = 0;
  if (file.size() > 256 || !(text >> size) || size < 1 || size > widestWindow) return false;
  // Stops at the stated count without reading further. "3 1 2" ends with one missing, and "3 1 2 3
  // 4" has a number left over; both are refused.
  for (double coefficient = 0; size > 0 && text >> coefficient;) --size;
  return size == 0 && (text >> std::ws).eof();
}

bool areDurations(const std::string& pdf, const std::string& tree) {
  const Distributions durations(pdf, 1);
  // A leaf has ten values, a mean and a variance for each of the five states. The ceiling applies
  // to the means alone, while no value may be negative.
  if (durations.leaves.width != 2 * VoiceFiles::stateCount) return false;
  for (std::size_t leaf = 0; leaf < durations.leaves.size(); ++leaf) {
    const auto values = durations.leaves[leaf];
    if (std::ranges::max(values.first(VoiceFiles::stateCount)) > longestState) return false;
    if (std::ranges::min(values) < 0) return false;
  }
  return areSoundTrees(tree, durations.leafCounts);
}

// The number of values a frame; 0 when the stream is damaged. A leaf holds means, variances and,
// where frames may be unvoiced, the weight of voicing.
std::size_t vectorLength(const VoiceFiles::Stream& stream, bool hasVoicing) {
  const Distributions states(stream.pdf, VoiceFiles::stateCount);
  // The division drops the weight of voicing, and the next test demands it back: width 7 gives
  // length 1, and 6 * 1 + 1 is 7 again. Without voicing, width 150 gives length 25.
  const std::size_t length = states.leaves.width / (2 * windowCount);
  if (length > widestVector || states.leaves.width != 2 * windowCount * length + hasVoicing)
    return 0;
  if (!std::ranges::all_of(stream.windows, isWindow)) return 0;
  // The global variance is optional. If present, it has one mean and one variance for each value
  // of a frame, without the windows.
  if (!stream.globalVariance.empty() &&
      Distributions(stream.globalVariance, 1).leaves.width != 2 * length)
    return 0;
  return areSoundTrees(stream.tree, states.leafCounts) ? length : 0;
}

// The engine's file: a text that says where each part lies, and the parts.
class Packer {
 public:
  // Positions count from the start of the data and include the last byte: a first part of 100
  // bytes is "0-99", and a next one of 50 adds ",100-149". No part may be empty, or its end would
  // lie before its start; the checks in packed see to that.
  void place(const std::string& key, std::span<const std::string> parts) {
    positions_ += key;
    char separator = ':';
    for (const std::string& part : parts) {
      positions_ += std::exchange(separator, ',') + std::to_string(data_.size());
      data_ += part;
      positions_ += '-' + std::to_string(data_.size() - 1);
    }
    positions_ += '\n';
  }
  void place(const std::string& key, const std::string& part) { place(key, {&part, 1}); }

  void addStream(const std::string& name, const VoiceFiles::Stream& stream, std::size_t length,
                 bool hasVoicing) {
    const bool hasVariance = !stream.globalVariance.empty();
    streams_ << "VECTOR_LENGTH" << name << ':' << length << "\nIS_MSD" << name << ':' << hasVoicing
             << "\nNUM_WINDOWS" << name << ':' << windowCount << "\nUSE_GV" << name << ':'
             << hasVariance << "\nOPTION" << name << ":\n";
    place("STREAM_WIN" + name, stream.windows);
    place("STREAM_PDF" + name, stream.pdf);
    place("STREAM_TREE" + name, stream.tree);
    if (!hasVariance) return;
    place("GV_PDF" + name, stream.globalVariance);
    // This tree is a single leaf, so the variance does not depend on the label.
    place("GV_TREE" + name, "{*}[2]\n\"gv_1\"\n");
  }

  // Nothing may come between "[DATA]" with its line break and data_, since the positions count
  // from there. The streams must have been added in the order of STREAM_TYPE.
  std::string file(Timing timing) const {
    std::ostringstream text;
    text << "[GLOBAL]\nHTS_VOICE_VERSION:1.0\nSAMPLING_FREQUENCY:" << timing.samplingRate
         << "\nFRAME_PERIOD:" << timing.framePeriod << "\nNUM_STATES:" << VoiceFiles::stateCount
         << "\nNUM_STREAMS:2\nSTREAM_TYPE:LSP,LF0\n"
            "FULLCONTEXT_FORMAT:HTS_TTS_ENG\nFULLCONTEXT_VERSION:1.0\n"
            "GV_OFF_CONTEXT:\"*-pau+*\",\"*-h#+*\",\"*-brth+*\"\n[STREAM]\n"
         << streams_.str() << "[POSITION]\n"
         << positions_ << "[DATA]\n";
    return text.str() + data_;
  }

 private:
  std::ostringstream streams_;
  std::string positions_, data_;
};

}  // namespace

// The pointers lead into this object and are good only while it lives and stays in place.
std::array<std::pair<const char*, std::string*>, 14> VoiceFiles::named() {
  return {{{"dur.pdf", &durationPdf},
           {"tree-dur.inf", &durationTree},
           {"mgc.pdf", &spectrum.pdf},
           {"tree-mgc.inf", &spectrum.tree},
           {"mgc.win1", &spectrum.windows[0]},
           {"mgc.win2", &spectrum.windows[1]},
           {"mgc.win3", &spectrum.windows[2]},
           {"lf0.pdf", &logF0.pdf},
           {"tree-lf0.inf", &logF0.tree},
           {"lf0.win1", &logF0.windows[0]},
           {"lf0.win2", &logF0.windows[1]},
           {"lf0.win3", &logF0.windows[2]},
           {"gv-mgc.pdf", &spectrum.globalVariance},
           {"gv-lf0.pdf", &logF0.globalVariance}}};
}

std::optional<VoiceFiles> VoiceFiles::read(const std::string& folder) {
  VoiceFiles files;
  for (const auto& [name, content] : files.named()) {
    auto bytes = readWholeFile(folder + '/' + name);
    if (!bytes) return {};
    *content = std::move(*bytes);
  }
  return files;
}

std::optional<std::string> VoiceFiles::packed(Timing timing) const {
  const std::size_t length = vectorLength(spectrum, false);
  // One value is the gain and the rest are line spectral frequencies, whose number must be even:
  // 25 values are 24 and the gain. The 0 of a damaged stream fails here too.
  const bool hasEvenOrder = length >= 3 && length % 2 == 1;
  if (!hasEvenOrder || vectorLength(logF0, true) != 1 || !areDurations(durationPdf, durationTree))
    return {};
  // The parts are no longer tested from here on, so a new check belongs above this line.
  Packer packer;
  packer.place("DURATION_PDF", durationPdf);
  packer.place("DURATION_TREE", durationTree);
  packer.addStream("[LSP]", spectrum, length, false);
  packer.addStream("[LF0]", logF0, 1, true);
  return packer.file(timing);
}

}  // namespace Qz::Tts
