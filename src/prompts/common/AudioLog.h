/*
 * Gives the code that includes it a logger tagged "AudioManager".
 */
#pragma once

#include "foundation/util/TaggedLog.h"

namespace Qz::Guidance {

inline constexpr Common::TaggedLog logAudio{"AudioManager"};

}  // namespace Qz::Guidance
