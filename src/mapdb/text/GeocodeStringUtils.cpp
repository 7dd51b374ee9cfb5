#include "mapdb/text/GeocodeStringUtils.h"

#include <algorithm>

#include "mapdb/plomb/PlombObject.h"
#include "mapdb/text/AbbreviationList.h"
#include "mapdb/text/CommonStringUtil.h"

namespace Qz::MapDb {
namespace {

struct Direction {
  std::string_view name, abbreviation;
};
constexpr Direction directions[] = {
    {"WEST", "W"},        {"EAST", "E"},        {"SOUTH", "S"},      {"NORTH", "N"},
    {"NORTHEAST", "NE"},  {"SOUTHEAST", "SE"},  {"NORTHWEST", "NW"}, {"SOUTHWEST", "SW"},
    {"NORTHBOUND", "NB"}, {"SOUTHBOUND", "SB"}, {"EASTBOUND", "EB"}, {"WESTBOUND", "WB"},
};

using CommonStringUtil::isDigit;

std::string_view trimmed(std::string_view text) {
  while (!text.empty() && CommonStringUtil::IsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && CommonStringUtil::IsSpace(text.back())) text.remove_suffix(1);
  return text;
}

}  // namespace

bool GeocodeStringUtils::IsStringAllNumber(std::string_view text) {
  return !text.empty() && std::all_of(text.begin(), text.end(), isDigit);
}

bool GeocodeStringUtils::findSeperator(const char* const* list, size_t count,
                                       std::string_view text) {
  return std::find(list, list + count, text) != list + count;
}

bool GeocodeStringUtils::IsDelimiter(char c, bool keepHyphen) {
  return c != ' ' && !(c == '-' && keepHyphen) && CommonStringUtil::IsDelimiter(c);
}

void GeocodeStringUtils::EraseDelim(std::string& text, bool keepHyphen) {
  std::replace_if(
      text.begin(), text.end(), [keepHyphen](char c) { return IsDelimiter(c, keepHyphen); }, ' ');
  const auto bothBlank = [](char a, char b) { return a == ' ' && b == ' '; };
  text.erase(std::unique(text.begin(), text.end(), bothBlank), text.end());
}

const char* GeocodeStringUtils::GetDirectionString(std::string_view word) {
  for (const Direction& direction : directions)
    if (word == direction.name || word == direction.abbreviation)
      return direction.abbreviation.data();
  return nullptr;
}

bool GeocodeStringUtils::GetNumberFromString(const char* bytes, size_t length, size_t& position,
                                             int32_t& number) {
  if (!bytes || position >= length) return false;
  const char* const end = bytes + length;
  const char* const first = std::find_if(bytes + position, end, isDigit);
  const char* const last = std::find_if_not(first, end, isDigit);
  position = static_cast<size_t>(last - bytes);
  if (first == last) return false;
  number = ReadPlombInt({first, last});
  return true;
}

size_t GeocodeStringUtils::NextCharSize(std::string_view text, size_t index) {
  return index < text.size() ? CharacterSize(text[index]) : 0;
}

std::string GeocodeStringUtils::Trim(std::string& text) {
  text = std::string(trimmed(text));
  return text;
}

std::string GeocodeStringUtils::RemoveWord(const std::string& text,
                                           const std::set<std::string>& words) {
  const size_t blank = text.find(' ');
  if (blank == text.npos) return text;
  const std::string_view view = text;
  if (!words.contains(std::string(trimmed(view.substr(0, blank))))) return text;
  return std::string(trimmed(view.substr(blank)));
}

void GeocodeStringUtils::Split(std::string_view text, std::string_view separator,
                               std::vector<std::string>& pieces) {
  size_t at = 0;
  for (size_t end; (end = text.find(separator, at)) != text.npos; at = end + 1)
    pieces.emplace_back(text.substr(at, end - at));
  if (at <= text.size()) pieces.emplace_back(text.substr(at));
}

bool GeocodeStringUtils::GetOrigOfAbbrString(std::string_view word, std::string& head) {
  return AbbreviationList::GetInstance()->GetOrigString(word, head);
}

bool GeocodeStringUtils::NormalizeStreetName(std::string_view name, std::string& normalised,
                                             bool isUnfinished) {
  const std::string upper = StringToUpper(name);
  const AbbreviationList& abbreviations = *AbbreviationList::GetInstance();
  normalised.clear();
  for (size_t at = 0, end; at <= upper.size(); at = end + 1) {
    end = std::min(upper.find(' ', at), upper.size());
    const std::string_view word(upper.data() + at, end - at);
    const bool isOuter = at == 0 || end == upper.size();
    const bool isBegun = isUnfinished && end == upper.size();
    if (isOuter && !isBegun && GetDirectionString(word)) continue;
    if (!normalised.empty()) normalised += ' ';
    const std::string_view head = isBegun ? std::string_view() : abbreviations.Find(word);
    normalised += head.empty() ? word : head;
  }
  if (!normalised.empty()) return normalised != name;
  normalised = name;
  return false;
}

std::string_view GeocodeStringUtils::SingularStreetName(std::string_view normalised) {
  const std::string_view last = normalised.substr(normalised.rfind(' ') + 1);
  if (last == "COURTS" || last == "PARKWAYS") normalised.remove_suffix(1);
  return normalised;
}

}  // namespace Qz::MapDb
