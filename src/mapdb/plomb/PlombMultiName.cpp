/*
 * Reads and writes the names of a feature as one text in which a mark tells the group of each
 * name. Reading makes one pass over the text per group, so the list is ordered by group even if
 * the text mixes them. The three offsets cut that list into four stretches, and writing turns a
 * position back into its mark.
 */
#include "mapdb/plomb/PlombMultiName.h"

#include <algorithm>

#include "mapdb/common/Utf8Case.h"

namespace Qz::MapDb {
namespace {

constexpr std::string_view officialMark = "%ON", alternateMark = "%AN", routeMark = "%&R",
                           exitMark = "%@X";

// Appends the names of one group of an upper-case text; the length of the list then.
uint32_t readGroup(std::string_view text, std::string_view key, std::vector<SingleName>& names) {
  // In "%ON=11,MAIN ST:ENG" count is 4 and comma 6; the 11 bytes from 7 are the value, and the
  // search goes on at 18.
  for (size_t at = 0; (at = text.find(key, at)) != text.npos;) {
    const size_t count = std::min(at + key.size() + 1, text.size());  // behind the "="
    const size_t comma = text.find(',', count);
    if (comma == text.npos) break;
    // Without the lower bound a negative length would become a huge unsigned one.
    const auto length =
        static_cast<size_t>(std::max(ReadPlombInt(text.substr(count, comma - count)), 0));
    std::string_view value = text.substr(comma + 1, length);
    // Moves past the counted bytes before the value is cut at "|", so a mark inside them starts no
    // new name.
    at = comma + 1 + value.size();
    value = value.substr(0, value.find('|'));
    names.emplace_back().FromString(std::string(value));
  }
  return static_cast<uint32_t>(names.size());
}

}  // namespace

bool PlombMultiName::Init(const std::vector<SingleName>& names, uint32_t alternates,
                          uint32_t routes, uint32_t exits) {
  *this = PlombMultiName();
  // Equal offsets are allowed and mean an empty group.
  if (alternates > routes || routes > exits || exits > names.size()) return false;
  names_ = names;
  alternates_ = alternates;
  routes_ = routes;
  exits_ = exits;
  return true;
}

bool PlombMultiName::FromString(std::string_view text) {
  const std::string upper = StringToUpper(text);
  names_.clear();
  // The order of the calls sets the offsets: two official names, one alternate and no route give
  // 2, 3 and 3.
  alternates_ = readGroup(upper, officialMark, names_);
  routes_ = readGroup(upper, alternateMark, names_);
  exits_ = readGroup(upper, routeMark, names_);
  readGroup(upper, exitMark, names_);
  return true;
}

std::string PlombMultiName::ToString() const {
  size_t i = 0;
  return JoinPlomb(names_, '|', [this, &i](const SingleName& name) {
    const std::string_view key = i < alternates_ ? officialMark
                                 : i < routes_   ? alternateMark
                                 : i < exits_    ? routeMark
                                                 : exitMark;
    ++i;
    const std::string value = name.ToString();
    return std::string(key) + '=' + std::to_string(value.size()) + ',' + value;
  });
}

}  // namespace Qz::MapDb
