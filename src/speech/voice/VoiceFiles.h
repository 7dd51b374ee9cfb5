#pragma once

#include <array>
#include <optional>
#include <string>
#include <utility>

#include "speech/signal/Excitation.h"

namespace Qz::Tts {

// The fourteen files of a voice, each in the form that it has inside a voice of the HTS engine.
struct VoiceFiles {
  static constexpr std::size_t stateCount = 5;  // of each phone

  struct Stream {
    std::string pdf, tree;
    std::array<std::string, 3> windows;
    std::string globalVariance;  // one leaf; empty: none
  };

  // None when one is missing.
  static std::optional<VoiceFiles> read(const std::string& folder);

  // Each file's name, and its content.
  std::array<std::pair<const char*, std::string*>, 14> named();

  // All as the one file that the engine loads; none when one of them is damaged. The engine trusts
  // what it reads, so everything is checked here.
  std::optional<std::string> packed(Timing timing) const;

  std::string durationPdf, durationTree;
  Stream spectrum;  // line spectral frequencies and the log gain
  Stream logF0;
};

}  // namespace Qz::Tts
