#pragma once

#include <optional>
#include <string>

#include "follower/route/Route.h"
#include "prompts/records/NavAudioComposeParam.h"

namespace Qz::Navigation {

using PromptKind = Guidance::NavAudioComposeParam::AudioType;

// How the vehicle approaches the end of its segment.
struct Approach {
  int32_t distance = 0;  // metres
  double speed = 0;      // m/s
  bool onRoute = true;
  bool isAtStart = false;  // on the first segment, and the destination hasn't been near
  bool repeat = false;     // the driver asks to hear the prompt again
  bool muted = false;
};

// Which prompt is due, if any. Marks it on the segment as done, and with it those that would follow
// too closely. The reasons are appended to `trace`.
std::optional<PromptKind> decidePrompt(Segment& segment, const Segment* next,
                                       const Approach& approach, std::string& trace);

// Lets a prompt that couldn't be played come due again. An action prompt can't wait: false.
bool postponePrompt(Segment& segment, PromptKind kind);

}  // namespace Qz::Navigation
