// Settings, admin areas and airports.
#include "search/geocoding/GeoCodingImpl.h"

#include <algorithm>
#include <functional>

#include "mapdb/attributes/AttrZipCode.h"
#include "mapdb/query/Searcher.h"
#include "mapdb/text/CommonStringUtil.h"
#include "search/common/AdminNames.h"
#include "search/common/AirportAttrs.h"
#include "search/common/SearchText.h"
#include "search/common/StateCodes.h"
#include "search/streets/AdSearcher.h"

namespace micro {
namespace {

using Settings = GeoCodingImpl::Settings;
using Symbol::ATTRNAME_ZIP_CODE;
using Text::StringToUpper;

constexpr const char* zipCentreType = "ZipCenter";
constexpr uint32_t mostCities = 50;
constexpr size_t mostZipCentres = 100;
constexpr size_t mostWords = 6;  // of the name of a state or a city

constexpr std::pair<const char*, int32_t Settings::*> settingNames[] = {
    {"MaxCandidateCount", &Settings::maxCandidateCount},
    {"DefaultStreetSearchRadius", &Settings::streetSearchRadius},
    {"DefaultAdminSearchRadius", &Settings::adminSearchRadius},
    {"EndurableCountForSearch", &Settings::endurableCountForSearch},
    {"DefaultAdjacentAdminSearchRadius", &Settings::adjacentAdminSearchRadius},
    {"MaxAdjacentAdminSearchListCount", &Settings::maxAdjacentAdminSearchListCount},
};

std::string firstZipCode(const Db::AttrZipCode* value) {
  const auto codes = listOf(value, &Db::AttrZipCode::GetZipCodeList);
  return codes.empty() ? "" : codes[0];
}

int searchCities(const Admin& names, uint32_t limit, std::vector<CityCenterAddress>& cities) {
  const GeoCodingReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  CityQuery query(QueryType::Prefix, names);
  query.limit = limit;
  return AdSearcher(*reader).SearchCity(query, cities) ? SearchCode::success
                                                       : SearchCode::badArgument;
}

int searchNearestCities(const std::string& country, const BaseIntLatLon& position, int32_t metres,
                        uint32_t count, std::vector<CityCenterAddress>& cities) {
  const GeoCodingReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  const bool hasRun = AdSearcher(*reader).GetNearestCities(country, "", "", toBinPoint(position),
                                                           metres, cities, count);
  return hasRun ? SearchCode::success : SearchCode::badArgument;
}

AdminCenter ConvertCityCenter2AdminCenter(const CityCenterAddress& city) {
  AdminCenter admin(city.city, city.state, city.country);
  admin.kind = AdminCenter::CityCentre;
  admin.zipCode = city.zipCode;
  admin.latitude = city.latitude;
  admin.longitude = city.longitude;
  return admin;
}

// PA for PENNSYLVANIA and P.A.; of a name without a code, its letters.
std::string codeOfState(const std::string& name) {
  std::string code = cleaned(StringToUpper(name));
  GetAbbrOfStateName(code, code);
  return Text::LettersOf(code);
}

bool hasDigit(const std::string& word) { return word.find_first_of("0123456789") != word.npos; }

// 65801 and 65801-0001.
bool isPostalNumber(const std::string& word) {
  return Text::IsStringAllNumber(word.substr(0, word.find('-')));
}

bool hasCity(const std::vector<CityCenterAddress>& cities, const std::string& name) {
  return std::ranges::any_of(cities,
                             [letters = Text::LettersOf(name)](const CityCenterAddress& city) {
                               return Text::LettersOf(city.city) == letters;
                             });
}

// A zip code's centre for each city that has one; where none has, the cities.
std::vector<AdminCenter> CombineZipCityResults(std::vector<AdminCenter> zipCentres,
                                               const std::vector<CityCenterAddress>& cities) {
  std::vector<AdminCenter> admins;
  for (const CityCenterAddress& city : cities) {
    const auto centre = std::ranges::find_if(zipCentres, [&](const AdminCenter& zip) {
      return isSameName(zip.city, city.city) && isSameName(zip.state, city.state);
    });
    if (centre == zipCentres.end()) continue;
    centre->city = city.city;
    centre->state = city.state;
    admins.push_back(*centre);
    zipCentres.erase(centre);
  }
  if (admins.empty())
    std::ranges::transform(cities, std::back_inserter(admins), ConvertCityCenter2AdminCenter);
  return admins;
}

}  // namespace

bool GeoCodingImpl::InitCountryStateMap(OrvikReader& reader) {
  countryStateMap_.clear();
  statesByCode_.clear();
  const AdSearcher searcher(reader);
  std::vector<std::string> countries;
  searcher.SearchCountry(CityQuery(QueryType::Prefix), countries);
  for (const std::string& country : countries) {
    std::vector<std::string> states;
    searcher.SearchState(CityQuery(QueryType::Prefix, {country, "", "", ""}), states);
    countryStateMap_[country].insert(states.begin(), states.end());
    for (const std::string& state : states) statesByCode_[country][codeOfState(state)] = state;
  }
  return !countries.empty();
}

int GeoCodingImpl::Initialize(const Db::OrvikConfigHandle& element) {
  if (countryStateMap_.empty()) return 0;
  for (const auto& [name, setting] : settingNames)
    element.GetChildHandle(name).GetSetting("value", settings_.*setting);
  std::vector<AdminCenter> probe;
  if (GetZipCandidates("9", probe) == SearchCode::success && !probe.empty()) return 1;
  const GeoCodingReaderGuard reader;
  if (!reader) return 0;
  InitZipCenter(*reader);
  return 1;
}

void GeoCodingImpl::InitZipCenter(OrvikReader& reader) {
  zipCentersLoaded_ = true;
  const FeatureAttr<Db::AttrZipCode> codesOf(reader, zipCentreType, ATTRNAME_ZIP_CODE);
  Db::ResultSet rows;
  if (reader.Query(rows, zipCentreType, true) != 0) return;
  while (rows.Next(true)) zipTrie_.AddWord(firstZipCode(codesOf(rows.GetFeatureId())), 1);
}

bool GeoCodingImpl::IsValidCountry(const std::string& text) const {
  return text.size() == 3 && countryStateMap_.contains(text);
}

bool GeoCodingImpl::IsStateInCurRegion(const std::string& state) const {
  return std::ranges::any_of(countryStateMap_,
                             [&](const auto& country) { return country.second.contains(state); });
}

int GeoCodingImpl::GetCountryList(std::vector<std::string>& countries) const {
  for (const auto& [country, states] : countryStateMap_) countries.push_back(country);
  return SearchCode::success;
}

int GeoCodingImpl::GetStateCandidates(const std::string& country, const std::string& text,
                                      std::vector<std::string>& states, QueryType type) const {
  const auto found = countryStateMap_.find(country);
  if (country.empty() || text.empty() || found == countryStateMap_.end())
    return SearchCode::badArgument;
  const std::string letters = Text::LettersOf(text);
  for (const std::string& state : found->second)
    if (type == QueryType::Exact ? Text::LettersOf(state) == letters
                                 : type == QueryType::Prefix && beginsWith(state, text))
      states.push_back(state);
  return SearchCode::success;
}

void GeoCodingImpl::BackTrackStateString(const std::string& country,
                                         std::vector<std::string>& tokens,
                                         std::string& state) const {
  std::string candidate, found;
  size_t begin = tokens.size();
  for (size_t i = tokens.size(); i-- > 0 && candidate.size() <= longestSearchText;) {
    candidate = candidate.empty() ? tokens[i] : tokens[i] + ' ' + candidate;
    std::vector<std::string> states;
    GetStateCandidates(country, candidate, states, QueryType::Exact);
    if (states.empty()) continue;
    found = StringToUpper(states[0]);
    begin = i;
  }
  if (found.empty()) return;
  for (size_t i = begin; i-- > 0 && begin - i < mostWords;) {
    std::vector<CityCenterAddress> cities;
    const std::string whole = joined(std::span(tokens).subspan(i));
    searchCities({country, "", whole, ""}, mostCities, cities);
    if (hasCity(cities, whole)) return;  // PORT WASHINGTON
  }
  state = found;
  tokens.resize(begin);
}

int GeoCodingImpl::GetCityCandidates(const std::string& country, const std::string& state,
                                     const std::string& city, int& count,
                                     std::vector<CityCenterAddress>& cities) const {
  if (country.empty() || state.empty()) return SearchCode::badArgument;
  const int code = searchCities({country, state, city, ""}, mostCities, cities);
  if (code == SearchCode::success) count = static_cast<int>(cities.size());
  return code;
}

int GeoCodingImpl::GetCityCandidates(const std::string& country, const std::string& state,
                                     const std::string& city,
                                     std::vector<CityCenterAddress>& cities) const {
  if (country.empty()) return SearchCode::badArgument;
  cities.clear();
  const auto limit = static_cast<uint32_t>(settings_.maxCandidateCount);
  if (searchCities({country, state, city, ""}, limit, cities) == SearchCode::noReader)
    return SearchCode::noReader;
  const auto prefer = [&](auto isBetter) {
    if (std::ranges::any_of(cities, isBetter)) std::erase_if(cities, std::not_fn(isBetter));
  };
  prefer([letters = Text::LettersOf(city)](const CityCenterAddress& found) {
    return Text::LettersOf(found.city) == letters;
  });
  prefer([&](const CityCenterAddress& found) { return isSameName(found.city, city); });
  return SearchCode::success;
}

int GeoCodingImpl::ValidCityCenterAddress(CityCenterAddress* address) const {
  if (!address || address->city.empty()) return SearchCode::badArgument;
  // The address is spelt as stored; the search wants capitals.
  const Admin names(address->country, StringToUpper(address->state), StringToUpper(address->city),
                    "");
  std::vector<CityCenterAddress> cities;
  if (const int code = searchCities(names, mostCities, cities)) return code;
  const auto found = std::ranges::find(cities, address->city, &CityCenterAddress::city);
  if (found == cities.end()) return SearchCode::badArgument;
  address->latitude = found->latitude;
  address->longitude = found->longitude;
  return SearchCode::success;
}

int GeoCodingImpl::GetNearestCities(const std::string& country,
                                    std::vector<CityCenterAddress>& cities, int latitude,
                                    int longitude, int radiusMetres) const {
  if (country.empty()) return SearchCode::badArgument;
  return searchNearestCities(country, {latitude, longitude}, radiusMetres, mostCities, cities);
}

std::string GeoCodingImpl::ZipPattern(const std::string& zipCode) const {
  if (!zipCentersLoaded_) return zipCode;
  std::vector<uint32_t> numbers;
  zipTrie_.GetMatchable(zipCode, numbers);
  std::vector<std::string> codes;
  for (const uint32_t number : numbers) zipTrie_.GetWord(codes.emplace_back(), number - 1);
  return joined(codes, ',');
}

int GeoCodingImpl::GetZipCandidates(const std::string& zipCode,
                                    std::vector<AdminCenter>& centres) const {
  if (zipCentersLoaded_ && zipTrie_.GetWordCount() == 0) return SearchCode::notInitialised;
  const GeoCodingReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  const FeatureAttr<Db::AttrZipCode> codesOf(*reader, zipCentreType, ATTRNAME_ZIP_CODE);
  const FeatureAttr<Db::AttrAdminArea> infoOf(*reader, zipCentreType, Symbol::ATTRNAME_ADMIN_INFO);
  if (!codesOf.exists()) return SearchCode::missingAttribute;
  const std::string pattern = ZipPattern(zipCode);
  if (!infoOf.exists() || pattern.empty()) return SearchCode::success;
  Db::ResultSet rows;
  if (reader->Query(rows, zipCentreType, true, ATTRNAME_ZIP_CODE, pattern.c_str()) != 0)
    return SearchCode::queryFailed;
  for (BinPoint point; centres.size() < mostZipCentres && rows.Next(true);) {
    AdminCenter centre(firstZipCode(codesOf(rows.GetFeatureId())));
    if (centre.zipCode.empty() || !rows.GetGeometry(point)) continue;
    if (!zipCentersLoaded_ && !centre.zipCode.starts_with(zipCode)) continue;
    const AdminAreas areas = preferredAreasOf(infoOf(rows.GetFeatureId()));
    if (areas.empty()) continue;
    setAdminNames(centre, areas[0]);
    place(centre, point);
    centres.push_back(std::move(centre));
  }
  return SearchCode::success;
}

int GeoCodingImpl::GetZipCandidate(const std::string& zipCode, int& count,
                                   std::vector<CityCenterAddress>& cities) const {
  if (zipCode.empty()) return SearchCode::badArgument;
  const GeoCodingReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  if (!AdSearcher(*reader).SearchCityByZip(zipCode, cities)) return SearchCode::badArgument;
  count = static_cast<int>(cities.size());
  return SearchCode::success;
}

int GeoCodingImpl::GetCityCandidateByPosition(const std::string& adminText,
                                              const std::string& country,
                                              std::vector<AdminCenter>& admins,
                                              const BaseIntLatLon& position) const {
  std::vector<CityCenterAddress> nearby;
  if (adminText.empty() || country.empty()) {
    const auto count = static_cast<uint32_t>(adminText.empty() ? settings_.maxCandidateCount : 1);
    const int code = searchNearestCities("", position, settings_.adminSearchRadius, count, nearby);
    if (code == SearchCode::noReader) return code;
  }
  if (adminText.empty()) {
    std::ranges::transform(nearby, std::back_inserter(admins), ConvertCityCenter2AdminCenter);
    return SearchCode::success;
  }
  if (countryStateMap_.empty()) return SearchCode::success;

  const std::string likely = nearby.empty() ? countryStateMap_.begin()->first : nearby[0].country;
  std::string text = StringToUpper(adminText), named;
  std::vector<std::string> words;
  const size_t comma = text.find(',');
  Db::CommonStringUtil::SplitBySpace(cleaned(text.substr(0, comma)), words);
  const size_t wordsToComma = comma == text.npos ? 0 : words.size();
  std::ranges::replace(text, ',', ' ');
  Db::CommonStringUtil::SplitBySpace(text, words);
  const auto takeCountry = [&] {
    if (words.empty() || !IsValidCountry(words.back())) return;
    named = words.back();
    words.pop_back();
  };
  takeCountry();
  if (!words.empty() && isPostalNumber(words.back())) TakePostalCode(words, admins);
  takeCountry();
  Db::CommonStringUtil::SplitBySpace(cleaned(joined(words)), words);

  const std::string& own = !country.empty() ? country : !named.empty() ? named : likely;
  const int code = FindCities(words, wordsToComma, own, admins);
  // H2X 1Y4 and 1011 AB might have been parts of a city's name.
  const auto end = std::span(words).last(std::min<size_t>(words.size(), 2));
  if (!admins.empty() || std::ranges::none_of(end, hasDigit)) return code;
  TakePostalCode(words, admins);
  return FindCities(words, wordsToComma, own, admins);
}

// Most maps have only the first part of a long one.
void GeoCodingImpl::TakePostalCode(std::vector<std::string>& words,
                                   std::vector<AdminCenter>& centres) const {
  std::string code = words.back();
  words.pop_back();
  if (!isPostalNumber(code) && !words.empty() && hasDigit(words.back())) {
    code = words.back() + ' ' + code;
    words.pop_back();
  }
  GetZipCandidates(code, centres);
  const std::string firstPart = code.substr(0, code.find_first_of(" -"));
  if (centres.empty() && firstPart != code) GetZipCandidates(firstPart, centres);
}

// The admins come in as the centres of the postal code, if there was one. What stands before a
// comma is the city. Without one, the longer state is tried first, as of VIRGINIA and WEST
// VIRGINIA; but a city of just that name goes before one that only begins so: PORT WASHINGTON is no
// port in Washington.
int GeoCodingImpl::FindCities(const std::vector<std::string>& words, size_t wordsToComma,
                              const std::string& country, std::vector<AdminCenter>& admins) const {
  if (words.empty()) return admins.empty() ? SearchCode::notFound : SearchCode::success;
  if (!admins.empty() && !StateCalled(country, joined(words)).empty()) return SearchCode::success;
  int code = SearchCode::success;
  std::vector<CityCenterAddress> cities, alike;
  const auto isCity = [&](size_t wordsOfCity) {
    const std::span all(words);
    const std::string state = StateCalled(country, joined(all.subspan(wordsOfCity)));
    if (state.empty() && wordsOfCity < words.size()) return false;
    const std::string name = joined(all.first(wordsOfCity));
    code = GetCityCandidates(country, state, name, cities);
    if (alike.empty()) alike = cities;
    return hasCity(cities, name);
  };
  bool isFound =
      wordsToComma > 0 && wordsToComma < words.size() && (isCity(wordsToComma) || !cities.empty());
  for (size_t i = words.size() > mostWords ? words.size() - mostWords : 1;
       !isFound && i <= words.size(); ++i)
    isFound = isCity(i);
  admins = CombineZipCityResults(std::move(admins), isFound ? cities : alike);
  return code;
}

std::string GeoCodingImpl::StateCalled(const std::string& country, const std::string& text) const {
  const auto own = statesByCode_.find(country);
  if (own == statesByCode_.end()) return "";
  const auto state = own->second.find(codeOfState(text));
  return state == own->second.end() ? "" : StringToUpper(state->second);
}

int GeoCodingImpl::GetAirportList(const std::string& codePrefix,
                                  std::vector<tagAirportInfo>& airports) const {
  const GeoCodingReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  const AirportAttrs attrs(*reader);
  Db::ResultSet rows;
  const uint32_t failure =
      codePrefix.empty() ? reader->Query(rows, AirportAttrs::type, true)
                         : reader->Query(rows, AirportAttrs::type, Db::Searcher::GetWorldBox(),
                                         Symbol::ATTRNAME_AIRPORT_CODE, codePrefix.c_str());
  if (failure != 0 || !attrs.exist()) return SearchCode::badData;
  airports.clear();
  while (rows.Next(true)) {
    const FeatureId& id = rows.GetFeatureId();
    tagAirportInfo airport{.code = attrs.codeOf(id)};
    if (airport.code.empty() || !airport.code.starts_with(codePrefix)) continue;
    const auto point = pointOf(attrs.point(id));
    const auto names = listOf(attrs.name(id), &Db::AttrBrandName::GetON);
    const AdminAreas areas = preferredAreasOf(attrs.admin(id));
    if (!point || names.empty() || areas.empty()) continue;
    place(airport, *point);
    airport.name = names[0].name;
    airport.city = areas[0].GetCity();
    airport.state = areas[0].GetState();
    airports.push_back(std::move(airport));
  }
  return SearchCode::success;
}

}  // namespace micro
