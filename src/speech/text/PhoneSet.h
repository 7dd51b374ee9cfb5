#pragma once

#include <flite/flite.h>

#include <string_view>

// The phones of US English. Any thread may ask.
namespace Qz::Tts {

inline constexpr char silence[] = "pau";

const cst_phoneset& quilfex_us_phoneset();
// The name has no stress digit.
bool isVowel(std::string_view name);

}  // namespace Qz::Tts
