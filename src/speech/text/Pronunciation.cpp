/*
 * Cuts a row of phones into syllables in a single pass. syllabify_by_sonority copies each phone
 * without its digit, keeps the digit aside, and asks endsSyllable whether a boundary follows; if
 * so, it writes the stress and the "." and starts afresh.
 */
#include "speech/text/Pronunciation.h"

#include <algorithm>
#include <span>

#include "speech/text/PhoneSet.h"

namespace Qz::Tts {
namespace {

std::string_view withoutStress(std::string_view phone) {
  if (!phone.empty() && isStressMark(phone.substr(phone.size() - 1))) phone.remove_suffix(1);
  return phone;
}

bool isVowelWithStress(const std::string& phone) { return isVowel(withoutStress(phone)); }

// Judges by the first letter alone once vowels and silence are out: "ng" ranks 3 like "n", and
// "dh" ranks 2 like "d".
int sonority(const std::string& phone) {
  if (phone == silence || isVowelWithStress(phone)) return 5;
  const auto startsWithOneOf = [&](const char* letters) {
    return phone.find_first_of(letters) == 0;
  };
  return startsWithOneOf("wylr")     ? 4
         : startsWithOneOf("nm")     ? 3
         : startsWithOneOf("bdgjvz") ? 2
                                     : 1;
}

bool endsSyllable(const std::string& phone, std::span<const std::string> rest, bool hasVowel) {
  if (rest.empty() || rest[0] == silence) return true;
  // Consonants before the first vowel wait for it, and those after the last vowel stay with it.
  if (!hasVowel || std::ranges::none_of(rest, isVowelWithStress)) return false;
  if (isVowelWithStress(rest[0])) return true;
  // Breaks where sonority no longer falls. In "ax0 s t r ey1" the break comes after "s", since s,
  // t and r rank 1, 1 and 4. rest[1] exists here, because rest holds a vowel and rest[0] is not
  // it.
  return sonority(phone) <= sonority(rest[0]) && sonority(rest[0]) <= sonority(rest[1]);
}

}  // namespace

std::vector<std::string> splitAt(std::string_view text, char separator) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const std::string_view piece = text.substr(0, text.find(separator));
    if (!piece.empty()) pieces.emplace_back(piece);
    // The last piece has no separator behind it, so the step is capped at what is left.
    text.remove_prefix(std::min(text.size(), piece.size() + 1));
  }
  return pieces;
}

Pronunciation syllabify_by_sonority(const std::vector<std::string>& phones) {
  Pronunciation result;
  char stress = '0';
  bool hasVowel = false;
  for (std::size_t i = 0; i < phones.size(); ++i) {
    const std::string_view name = withoutStress(phones[i]);
    if (name != phones[i]) stress = phones[i].back();
    result.emplace_back(name);
    hasVowel = hasVowel || isVowel(name);
    if (!endsSyllable(phones[i], std::span(phones).subspan(i + 1), hasVowel)) continue;
    result.insert(result.end(), {std::string(1, stress), "."});
    // A syllable whose phones carry no digit is written with stress 0.
    stress = '0';
    hasVowel = false;
  }
  return result;
}

}  // namespace Qz::Tts
