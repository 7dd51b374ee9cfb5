#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "support/TemporaryFolder.h"

namespace support {

// A made-up voice: a pause is 15 quiet, unvoiced frames; every phone is 50 frames of a flat
// spectrum at 100 Hz.
struct SmallVoice {
  SmallVoice() {
    std::vector<float> spectra, pitches;
    for (int state = 0; state < 5; ++state) {
      for (const bool isPhone : {false, true}) {
        const std::vector<float> means = {1 / 6.f, 2 / 6.f, isPhone ? 8.f : 0.f, 0, 0, 0, 0, 0, 0};
        spectra.insert(spectra.end(), means.begin(), means.end());
        spectra.insert(spectra.end(), {1e-4, 1e-4, 1e-4, 1, 1, 1, 1, 1, 1});
        pitches.insert(pitches.end(), {std::log(100.f), 0, 0, 1e-4, 1, 1, isPhone ? 0.9f : 0.1f});
      }
    }
    files["dur.pdf"] = pdf(1, {3, 3, 3, 3, 3, 1, 1, 1, 1, 1, 10, 10, 10, 10, 10, 1, 1, 1, 1, 1});
    files["mgc.pdf"] = pdf(5, spectra);
    files["lf0.pdf"] = pdf(5, pitches);
    files["tree-dur.inf"] = trees(1);
    for (const std::string stream : {"mgc", "lf0"}) {
      files["tree-" + stream + ".inf"] = trees(5);
      files[stream + ".win1"] = "1 1.0\n";
      files[stream + ".win2"] = "3 -0.5 0.0 0.5\n";
      files[stream + ".win3"] = "3 1.0 -2.0 1.0\n";
      files["gv-" + stream + ".pdf"] = "";
    }
  }

  void write(const std::string& folder) const {
    for (const auto& [name, content] : files) writeFile(folder + "/voice/" + name, content);
  }

  std::map<std::string, std::string> files;

 private:
  static std::string pdf(int treeCount, const std::vector<float>& values) {
    std::string bytes;
    for (int tree = 0; tree < treeCount; ++tree) bytes.append("\2\0\0\0", 4);
    for (const float value : values)
      for (const int shift : {0, 8, 16, 24})
        bytes += static_cast<char>(std::bit_cast<std::uint32_t>(value) >> shift);
    return bytes;
  }

  static std::string trees(int count) {
    std::string text = "QS Pause { \"*-pau+*\" }\n";
    for (int state = 2; state < 2 + count; ++state)
      text += "{*}[" + std::to_string(state) + "]\n{\n 0 Pause \"s_2\" \"s_1\"\n}\n";
    return text;
  }
};

}  // namespace support
