#include "search/places/AirportSearch.h"

#include <algorithm>

#include "mapdb/common/QzString.h"
#include "search/common/SearchText.h"
#include "search/places/SearchArea.h"
#include "search/records/SearchCode.h"

namespace micro {
namespace {

constexpr size_t codeLength = 3;

void appendNearest(std::vector<PoiItem>& matches, size_t count, std::vector<PoiItem>& results) {
  std::ranges::stable_sort(matches, {}, &PoiItem::distance);
  results.insert(results.end(), matches.begin(), matches.end());
  cutTo(results, count);
}

}  // namespace

AirportSearch::AirportSearch(OrvikReader& reader, const std::atomic<bool>& isAborted)
    : reader_(reader),
      isAborted_(isAborted),
      attrs_(reader),
      address_(reader, AirportAttrs::type, "Actual address"),
      phone_(reader, AirportAttrs::type, Symbol::ATTRNAME_PHONE_NUMBER) {}

bool AirportSearch::MatchAirportName(std::string name, const std::vector<std::string>& words) {
  Db::qz_EraseDelim(name);  // as from the words, or O'HARE could not be found
  const std::vector<std::string> own = tokensOf(Text::FoldText(name));
  return std::ranges::all_of(words, [&](const std::string& word) {
    return std::ranges::count(own, Text::FoldText(word)) > 0;
  });
}

// Of those that an index has for the text and that were not taken yet.
template <typename Take>
int AirportSearch::ForEachAirport(const char* attribute, const std::string& text, Take take) {
  Db::ResultSet rows;
  if (reader_.Query(rows, AirportAttrs::type, true, attribute, text.c_str()) != 0)
    return SearchCode::badData;
  while (!isAborted_ && rows.Next(false))
    if (!taken_.contains(rows.GetFeatureId())) take(rows.GetFeatureId());
  return isAborted_ ? SearchCode::aborted : SearchCode::success;
}

int AirportSearch::Find(const std::string& text, const BaseDoubleLatLon& centre, size_t count,
                        std::vector<PoiItem>& results) {
  results.clear();
  const std::vector<std::string> words = tokensOf(text);
  std::vector<PoiItem> byCode, byOfficialName, byOtherName;
  const auto add = [&](const FeatureId& id, std::vector<PoiItem>& matches) {
    taken_.insert(id);
    if (PoiItem item; GetAirportItem(id, centre, item)) matches.push_back(std::move(item));
  };
  const auto isCalledSo = [&](const FeatureId& id, auto group) {
    return std::ranges::any_of(listOf(attrs_.name(id), group), [&](const Db::SingleName& name) {
      return MatchAirportName(name.name, words);
    });
  };

  if (words.size() == 1 && text.size() == codeLength) {
    const int code = ForEachAirport(Symbol::ATTRNAME_AIRPORT_CODE, text, [&](const FeatureId& id) {
      if (attrs_.codeOf(id) == text) add(id, byCode);
    });
    if (code != SearchCode::success) return code;
  }
  appendNearest(byCode, count, results);
  if (results.size() == count) return SearchCode::success;

  const int code = ForEachAirport(Symbol::ATTRNAME_AIRPORT_NAME, text, [&](const FeatureId& id) {
    if (isCalledSo(id, &Db::AttrBrandName::GetON))
      add(id, byOfficialName);
    else if (isCalledSo(id, &Db::AttrBrandName::GetAN))
      add(id, byOtherName);
  });
  if (code != SearchCode::success) return code;
  appendNearest(byOfficialName, count, results);
  appendNearest(byOtherName, count, results);
  return code;
}

bool AirportSearch::GetAirportItem(const FeatureId& id, const BaseDoubleLatLon& centre,
                                   PoiItem& item) const {
  const std::string code = attrs_.codeOf(id);
  const auto position = positionOf(attrs_.point(id));
  const Db::AttrBrandName* const name = attrs_.name(id);
  if (code.empty() || !position || !name) return false;
  item.airportCode = code;
  item.position = *position;
  item.distance = Distance2(*position, centre);
  describe(item, name, phone_(id), listOf(address_(id), &Db::AttrActualAddress::GetAddress),
           areasOf(attrs_.admin(id)));
  return true;
}

}  // namespace micro
