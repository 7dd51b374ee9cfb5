#pragma once

#include <flite/flite.h>

#include <string>
#include <vector>

namespace Qz::Tts {

// A full-context label for each segment of an utterance from the front end: the line that a voice's
// decision trees ask about. Voices are built for exactly these fields.
std::vector<std::string> createLabels(const cst_utterance& utterance);

}  // namespace Qz::Tts
