#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Qz::Tts {

// Phone names, the stress marks "0", "1" and "2", and the "." that ends a syllable.
using Pronunciation = std::vector<std::string>;

// The pieces between the separators, without the empty ones.
std::vector<std::string> splitAt(std::string_view text, char separator);

inline bool isStressMark(std::string_view text) {
  return text == "0" || text == "1" || text == "2";
}

// Finds the syllables of phones whose vowels end in a stress digit: "ax0 s t r ey1" gives
// "ax s 0 . t r ey 1 .".
Pronunciation syllabify_by_sonority(const std::vector<std::string>& phones);

}  // namespace Qz::Tts
