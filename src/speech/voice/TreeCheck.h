#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace Qz::Tts {

// Whether a text holds questions and then one whole decision tree for each count, from state 2 on,
// that names only leaves from 1 to that count:
//
//   QS C-Vowel { "*-aa+*","*-ae+*" }
//   {*}[2]
//   {
//      0 C-Vowel  -1  "mgc_s2_1"        node, question, where "no" leads, where "yes" leads
//     ...
//   }
//
// A single leaf may stand in place of the braces.
bool areSoundTrees(const std::string& text, std::span<const std::uint32_t> leafCounts);

}  // namespace Qz::Tts
