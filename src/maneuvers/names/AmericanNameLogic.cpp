/*
 * Cleans American road names, sorts out ramps, highways and route numbers, and decides whether two
 * names mean the same road. CleanUp comes before the other questions, as IsPoorName compares whole
 * texts and relies on ramp names having been cut to the bare word. For comparison, StandName
 * reduces a copy of each name: USNameLogic drops road types and directions, while SANameLogic
 * merely evens out punctuation. IsHighwayName goes through the same virtual StandName, so a change
 * there also shifts what counts as a highway.
 */
#include "maneuvers/names/AmericanNameLogic.h"

#include <climits>
#include <span>

#include "maneuvers/names/Text.h"

namespace ruvadav {
namespace {

constexpr std::string_view ramp = "RAMP";
constexpr std::string_view poorNames[] = {ramp, "ROUND-ABOUT", "STREET INTERSECTION"};
constexpr std::string_view unnamedPhrases[] = {"an unnamed street", "an unnamed", "unnamed",
                                               "connecting", "connecting road"};
// The position carries the meaning: NORTH is 0, N is 4 and NB is 8, all with remainder 0 by 4. A
// new form has to come as a whole group of four in the same order, and one for the plain
// directions also moves firstDiagonal.
constexpr std::string_view directions[] = {"NORTH", "SOUTH", "EAST", "WEST", "N",    "S",   "E",
                                           "W",     "NB",    "SB",   "EB",   "WB",   "NE",  "NW",
                                           "SW",    "SE",    "N.E.", "N.W.", "S.W.", "S.E."};
constexpr int firstDiagonal = 12;
constexpr std::string_view roadTypes[] = {
    "EXPY",    "EXPWY", "EXPRESSWAY", "RD",        "ROAD", "ST",   "STREET", "HWY",
    "HIGHWAY", "AVE",   "AVENUE",     "AV",        "LN",   "LANE", "CT",     "COURT",
    "DR",      "DRIVE", "BLVD",       "BOULEVARD", "BL",   "FWY"};
constexpr std::string_view countyRoadPrefix = "CR";
constexpr std::string_view highwayPrefixes[] = {
    "FM", "US", "I ", "HWY", "HIGHWAY", "COUNTY HWY", "CO HWY", "STATE HIGHWAY", "STATE HWY"};
constexpr std::string_view highwaySuffixes[] = {"HWY", "HIGHWAY"};

int indexIn(std::span<const std::string_view> words, std::string_view text) {
  for (std::size_t i = 0; i < words.size(); ++i) {
    if (equalWithoutCase(words[i], text)) return static_cast<int>(i);
  }
  return -1;
}

bool isDigit(char c) { return c >= '0' && c <= '9'; }

// N (4) and NB (8) agree. N and NE (12) share the remainder 0 too, so the side of 12 on which each
// lies must also match.
bool sameDirection(int a, int b) {
  return (a < firstDiagonal) == (b < firstDiagonal) && a % 4 == b % 4;
}

}  // namespace

void AmericanNameLogic::ReplaceInvalid(std::string& text) {
  std::ranges::replace_if(
      text, [](char c) { return c == '\\' || c == '/' || c == '-' || c == '.'; }, ' ');
}

int AmericanNameLogic::GetRoadDirect(std::string_view word) { return indexIn(directions, word); }

bool AmericanNameLogic::IsRoadSuffix(std::string_view word) {
  return indexIn(roadTypes, word) >= 0;
}

int AmericanNameLogic::ParseRouteNumber(std::string_view text) {
  std::int64_t number = 0;
  for (const char c : text) {
    // Separate groups of digits run together: "I-80/5" gives 805. A text without digits gives 0,
    // not -1. Clamping at each step keeps the product within 64 bits, however long the text is.
    if (isDigit(c)) number = std::min<std::int64_t>(number * 10 + (c - '0'), INT_MAX);
  }
  return text.empty() ? -1 : static_cast<int>(number);
}

void AmericanNameLogic::CleanUp(Names& names) const {
  if (names.empty()) names.emplace_back();
  for (RUVADAV_NAME& name : names) {
    // Trimming comes first because SaysNothing goes by length. A blank is trimmed to nothing here
    // and put back below.
    trimSpaces(name.text);
    if (SaysNothing(name.text)) {
      name.text = std::string(blank);
    } else if (IsRampName(name)) {
      name.text = ramp;
    }
  }
}

bool AmericanNameLogic::IsPoorName(const RUVADAV_NAME& name) const {
  return INameLogic::IsPoorName(name) || indexIn(poorNames, name.text) >= 0;
}

bool AmericanNameLogic::IsRouteNumber(const RUVADAV_NAME& name) const {
  if (std::ranges::none_of(name.text, isDigit)) return false;
  std::string text = name.text;
  ReplaceInvalid(text);
  tokenizer words(text, blank);
  for (auto word = words.parseToken(); !word.empty(); word = words.parseToken()) {
    // "US-101" has been split into US and 101, so it counts; "5TH AVENUE" has no word made of
    // digits alone.
    if (std::ranges::all_of(word, isDigit)) return true;
  }
  return false;
}

bool AmericanNameLogic::IsHighwayName(const RUVADAV_NAME& name) const {
  if (name.text.size() > 4 && name.text.find('-') == 2) return true;  // as "US-101"
  std::string text = name.text;
  StandName(text);
  return !text.starts_with(countyRoadPrefix) &&
         (std::ranges::any_of(highwayPrefixes, [&](auto word) { return text.starts_with(word); }) ||
          std::ranges::any_of(highwaySuffixes, [&](auto word) { return text.ends_with(word); }));
}

bool AmericanNameLogic::IsRampName(const RUVADAV_NAME& name) const {
  return name.text.starts_with(ramp);
}

int USNameLogic::StandName(std::string& text) const {
  // A blank would be reduced to an empty text and then equal a name such as "NORTH ST", of which
  // nothing is kept either.
  if (text == blank) return -1;
  ReplaceInvalid(text);
  std::string kept;
  int direction = -1;
  tokenizer words(text, blank);
  std::string_view word = words.parseToken();
  for (bool first = true; !word.empty(); first = false) {
    const std::string_view next = words.parseToken();
    const bool last = next.empty();
    // A road type can be the name itself, as in "AVENUE A".
    const bool isType = (last || !kept.empty()) && IsRoadSuffix(word);
    // A direction counts in the first or last place; in between, it is part of the name. With one
    // at both ends, the last is returned.
    const int found = !isType && (first || last) ? GetRoadDirect(word) : -1;
    if (found >= 0) direction = found;
    // Words are joined without spaces: "MAIN ST N" becomes MAIN with direction 4, "AVENUE A"
    // becomes AVENUEA.
    if (found < 0 && !isType) kept += word;
    word = next;
  }
  text = std::move(kept);
  return direction;
}

bool USNameLogic::SaysNothing(std::string_view text) const {
  return text.size() < 2 || indexIn(unnamedPhrases, text) >= 0;
}

bool USNameLogic::IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b,
                            bool ignoreDirection) const {
  if (a.nameBits() != b.nameBits()) return false;
  if (equalWithoutCase(a.text, b.text)) return true;
  std::string first = a.text, second = b.text;
  const int x = StandName(first), y = StandName(second);
  // "NORTH", which is 0, goes with every direction.
  return first == second && (ignoreDirection || x <= 0 || y <= 0 || sameDirection(x, y));
}

int SANameLogic::StandName(std::string& text) const {
  ReplaceInvalid(text);
  return -1;
}

bool SANameLogic::IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool) const {
  // StandName replaces one character by one here, so texts of different length can't become equal.
  if (a.nameBits() != b.nameBits() || a.text.size() != b.text.size()) return false;
  if (equalWithoutCase(a.text, b.text)) return true;
  std::string first = a.text, second = b.text;
  StandName(first);
  StandName(second);
  return first == second;
}

}  // namespace ruvadav
