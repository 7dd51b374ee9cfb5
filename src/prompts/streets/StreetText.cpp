/*
 * Brings a name down to plain ASCII and later groups its numbers for speech. Cleanup consumes the
 * text from the front through the take functions, which shorten the view they are given, and ends
 * at the first character that none of them accepts. Split and join are the pair with which names
 * are taken apart and rebuilt. CreateAudioText runs on the finished text, as it breaks numbers
 * into several words.
 */
#include "prompts/streets/StreetText.h"

#include <optional>
#include <string_view>
#include <utility>

#include "foundation/util/Util.h"

namespace Qz::Guidance {

using Common::Util;

namespace {

constexpr std::string_view LANG_ENG = ":ENG";

// The letters under U+00C0 to U+017F; "*" where there is no single one.
constexpr char32_t firstAccented = 0xc0;
// Indexed by the code point less U+00C0, so each position counts: U+00E9 is at index 41, an "e".
// Letters spelt with two are "*" here and are found in otherSpellings.
constexpr std::string_view baseLetters =
    "AAAAAA*CEEEEIIIIDNOOOOO*OUUUUY**aaaaaa*ceeeeiiiidnooooo*ouuuuy*y"
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIi**JjKkkLlLlLlL"
    "lLlNnNnNnnNnOoOoOo**RrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

constexpr std::pair<std::string_view, std::string_view> otherSpellings[] = {
    {"\u00df", "ss"}, {"\u00c6", "Ae"}, {"\u00e6", "ae"}, {"\u0152", "Oe"}, {"\u0153", "oe"},
    {"\u00de", "Th"}, {"\u00fe", "th"}, {"\u0132", "Ij"}, {"\u0133", "ij"}, {"\u2019", "'"},
};

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// Takes one character from the front and gives it in ASCII; none when it has no place in a name.
std::optional<std::string_view> takeCharacter(std::string_view& rest) {
  // The spelling is a view of the name's own bytes or of a constant table, so it stays valid when
  // rest moves on.
  const auto take = [&rest](std::size_t size, std::string_view spelling) {
    rest.remove_prefix(size);
    return spelling;
  };
  const char first = rest[0];
  if (isLetter(first) || isDigit(first) || first == '-' || first == ' ' || first == '\'')
    return take(1, rest.substr(0, 1));
  for (const auto& [character, spelling] : otherSpellings)
    if (rest.starts_with(character)) return take(character.size(), spelling);
  // Only two-byte UTF-8 is decoded from here on: C3 A9 gives 3 << 6 | 0x29, which is U+00E9.
  // Longer sequences pass only if otherSpellings has them.
  if (rest.size() < 2 || (first & 0xe0) != 0xc0 || (rest[1] & 0xc0) != 0x80) return {};
  const char32_t code = (first & 0x1f) << 6 | (rest[1] & 0x3f);
  // An empty spelling still counts as taken, unlike none, which would end the name.
  if (code >= 0x300 && code < 0x370) return take(2, "");  // an accent that follows its letter
  // A code below U+00C0 wraps around to a huge index and is refused by the same test.
  const std::size_t index = code - firstAccented;
  if (index >= baseLetters.size() || baseLetters[index] == '*') return {};
  return take(2, baseLetters.substr(index, 1));
}

// Takes the full stop behind a word. "N.Main" are two words, "U.S." is one, and "1.5" is not "15".
bool takeFullStop(std::string_view& rest, std::string& clean) {
  if (rest[0] != '.' || clean.empty()) return false;
  // A digit counts only if no digit follows the stop. The stop in "1.5" is refused, and Cleanup
  // ends there with "1".
  const bool endsNumber = isDigit(clean.back()) && (rest.size() == 1 || !isDigit(rest[1]));
  if (!isLetter(clean.back()) && !endsNumber) return false;
  rest.remove_prefix(1);
  // Two letters must follow for a new word: "N.Main" gives "N Main", but in "U.S." the S has a
  // stop behind it, which gives "US".
  if (rest.size() > 1 && isLetter(rest[0]) && isLetter(rest[1])) clean += ' ';
  return true;
}

// Takes the fraction of "30 1/2 St", which would else be cut to "30 1".
bool takeHalf(std::string_view& rest, std::string& clean) {
  constexpr std::string_view half = " 1/2 ";
  if (clean.empty() || !isDigit(clean.back()) || !rest.starts_with(half)) return false;
  rest.remove_prefix(half.size());
  clean += " and a half ";
  return true;
}

std::string CreateNumberAudioText(std::int32_t number) {
  const std::string digits = std::to_string(number);
  const std::int32_t hundreds = number / 100, rest = number % 100;
  // Up to here the digits stay together: 42, 300, 15000.
  if (number < 100 || number % 1000 == 0 || (number < 1000 && rest == 0)) return digits;
  // 1500 becomes "15hundreds". Below it 350 gives "3 50", 1205 gives "12o5" and 2345 gives "23
  // 45". From 10000 on each digit stands alone, so 12345 gives "1 2 3 4 5".
  if (number < 10000 && rest == 0) return std::to_string(hundreds) + "hundreds";
  if (number < 10000)
    return std::to_string(hundreds) + (rest < 10 ? 'o' : ' ') + std::to_string(rest);
  std::vector<std::string> single;
  for (const char digit : digits) single.emplace_back(1, digit);
  return join(single, ' ');
}

}  // namespace

std::string Cleanup(const std::string& name) {
  std::string unmarked = name;
  if (const auto mark = Util::ToUpper(name).find(LANG_ENG); mark != std::string::npos)
    unmarked.erase(mark, LANG_ENG.size());
  std::string clean;
  for (std::string_view rest = unmarked; !rest.empty();) {
    // Has to come before takeCharacter, which would take the blank and the 1 and then stop at the
    // slash.
    if (takeHalf(rest, clean)) continue;
    if (const auto character = takeCharacter(rest))
      clean += *character;
    else if (!takeFullStop(rest, clean))
      break;
  }
  // For a text of blanks only, npos + 1 is 0 and everything is erased.
  clean.erase(clean.find_last_not_of(' ') + 1);
  return clean.erase(0, clean.find_first_not_of(' '));
}

std::vector<std::string> Split(const std::string& text, char separator) {
  // Starts with one piece, so back() exists even for an empty text. A separator at the end leaves
  // an empty last piece, which lets join restore it.
  std::vector<std::string> pieces(1);
  for (const char c : text) {
    if (c != separator)
      pieces.back() += c;
    else if (!pieces.back().empty())
      pieces.emplace_back();
  }
  return pieces;
}

std::string join(const std::vector<std::string>& pieces, char separator) {
  std::string text;
  for (const std::string& piece : pieces) text.append(piece).push_back(separator);
  if (!text.empty()) text.pop_back();
  return text;
}

std::string CreateAudioText(const std::string& text) {
  constexpr std::size_t mostDigits = 9;  // more would wrap around to another number
  std::vector<std::string> words = Split(text, ' ');
  // A word of more than nine digits stays as written, and so does zero.
  for (std::string& word : words)
    if (std::int32_t n = 0; word.size() <= mostDigits && Util::StrToInt(word, n) && n > 0)
      word = CreateNumberAudioText(n);
  return join(words, ' ');
}

}  // namespace Qz::Guidance
