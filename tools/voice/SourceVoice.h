#pragma once

#include <optional>
#include <string_view>

#include "speech/voice/VoiceFiles.h"

namespace voice {

// The parts of a voice file of the HTS engine with the streams MCP and LF0; none when one is
// missing. The spectrum is still mel-cepstral, and the global variances still have all their
// leaves.
std::optional<Qz::Tts::VoiceFiles> splitSourceVoice(std::string_view file);

}  // namespace voice
