/*
 * Compares and classifies Chinese road names, character by character, since they have no spaces to
 * split at. CleanUp evens out blanks and ramp names, and IsPoorName relies on the latter.
 * IsSimilar tries the cheap matches first: equal texts, two unnamed roads, and a side road with
 * its main road. What remains goes through StandName, which makes different words for "road"
 * equal, as 中山路 and 中山大街 both become 中山.
 */
#include "maneuvers/names/CHNNameLogic.h"

#include <bit>
#include <span>

#include "maneuvers/names/ChineseWords.h"
#include "maneuvers/names/Text.h"

namespace ruvadav {
namespace {

// In UTF-8 the leading one bits of the first byte give the length: none for ASCII, three for 路. A
// stray byte is clamped to between 2 and 6, so the caller's loop always moves on.
std::size_t characterSize(char first) {
  const int ones = std::countl_one(static_cast<unsigned char>(first));
  return ones == 0 ? 1 : static_cast<std::size_t>(std::clamp(ones, 2, 6));
}

// The first word that begins with this character, or -1.
int indexByStart(std::span<const std::string_view> words, std::string_view character) {
  // An empty character would match the first word and give 0, which is why callers check for empty
  // text beforehand.
  for (std::size_t i = 0; i < words.size(); ++i) {
    if (words[i].starts_with(character)) return static_cast<int>(i);
  }
  return -1;
}

int GetRoadDirect(std::string_view character) {
  return indexByStart(chinese::directions, character);
}
bool IsRoadSuffix(std::string_view character) {
  return indexByStart(chinese::roadSuffixes, character) >= 0;
}

}  // namespace

void CHNNameLogic::CleanUp(Names& names) const {
  for (RUVADAV_NAME& name : names) {
    trimSpaces(name.text);
    if (IsRampName(name)) name.text = chinese::ramp;
  }
  // Added after the loop, which would have trimmed the blank away.
  if (names.empty()) names.push_back({.text = std::string(GetUNamedStyle()), .tag = chinese::tag});
}

bool CHNNameLogic::IsPoorName(const RUVADAV_NAME& name) const {
  return INameLogic::IsPoorName(name) || name.text == GetPoorNameTable().front();
}

bool CHNNameLogic::IsHighwayName(const RUVADAV_NAME& name) const {
  return (!name.text.empty() && IsHighwayPrefix({name.text.data(), 1}) >= 0) ||
         name.text.ends_with(chinese::expressway) || name.text.ends_with(chinese::elevatedRoad);
}

bool CHNNameLogic::IsRampName(const RUVADAV_NAME& name) const {
  return name.text.starts_with(chinese::ramp);
}

std::string_view CHNNameLogic::GetExitPrefix() const { return chinese::exit; }

std::span<const std::string_view> CHNNameLogic::GetPoorNameTable() { return chinese::poorNames; }

int CHNNameLogic::IsHighwayPrefix(std::string_view character) {
  static constexpr std::string_view prefixes[] = {"A", "G"};
  return indexByStart(prefixes, character);
}

int CHNNameLogic::StandName(std::string& text) {
  std::string kept;
  std::string_view character;
  for (std::string_view rest = text; !rest.empty(); rest.remove_prefix(character.size())) {
    character = rest.substr(0, characterSize(rest.front()));
    if (kept.empty() || !IsRoadSuffix(character)) kept += character;
  }
  // The character still points into text, so the direction is read before text is replaced. Its
  // character also stays in the kept name.
  const int direction = character.empty() ? -1 : GetRoadDirect(character);
  text = std::move(kept);
  return direction;
}

bool CHNNameLogic::IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b,
                             bool ignoreDirection) const {
  const auto isSideRoadOf = [this](std::string_view side, const RUVADAV_NAME& main) {
    // StandName could not match these: it would leave the 辅 of 辅路 standing. A bare 辅路 belongs to
    // an unnamed road.
    if (!side.ends_with(chinese::sideRoad)) return false;
    side.remove_suffix(std::string_view(chinese::sideRoad).size());
    return side == main.text || (side.empty() && IsUnnamed(main));
  };
  // Two roads without a name are alike whether the blank has been trimmed or not.
  if (a.text == b.text || (IsUnnamed(a) && IsUnnamed(b))) return true;
  if (isSideRoadOf(a.text, b) || isSideRoadOf(b.text, a)) return true;
  std::string first = a.text, second = b.text;
  const int x = StandName(first), y = StandName(second);
  return first == second && (ignoreDirection || x == y);
}

}  // namespace ruvadav
