#pragma once

#include <string>

#include "foundation/util/Util.h"

namespace Qz::Guidance {

inline constexpr char audioLogTag[] = "AudioManager";

inline void logAudio(const std::string& line) { Common::Util::log_debug(audioLogTag, line, true); }

}  // namespace Qz::Guidance
