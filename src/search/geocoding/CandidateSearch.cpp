#include "search/geocoding/CandidateSearch.h"

#include <algorithm>
#include <utility>

#include "mapdb/geometry/BinSegment.h"
#include "search/common/AdminNames.h"
#include "search/common/SearchText.h"
#include "search/geocoding/AddressLines.h"

namespace micro {
namespace {

FullAddress candidateOn(const Street& street, int32_t latitude, int32_t longitude) {
  FullAddress candidate{.combined = {.street = street.name,
                                     .subCity = street.admin.GetSubCity(),
                                     .latitude = latitude,
                                     .longitude = longitude}};
  setAdminNames(candidate.combined, street.admin);
  return candidate;
}

FullAddress candidateOf(const AdminCenter& admin) {
  return {.combined = {.city = admin.city,
                       .state = admin.state,
                       .zipCode = admin.zipCode,
                       .country = admin.country,
                       .latitude = admin.latitude,
                       .longitude = admin.longitude}};
}

struct sSortFullAddress {
  int32_t distance;  // metres
  FullAddress* address;

  auto names() const {
    const CombinedAddress& parts = address->combined;
    return std::tie(parts.country, parts.state, parts.city, parts.street);
  }
  BaseIntLatLon position() const {
    return {address->combined.latitude, address->combined.longitude};
  }
  bool operator<(const sSortFullAddress& other) const {
    return distance != other.distance ? distance < other.distance : names() < other.names();
  }
  bool operator==(const sSortFullAddress& other) const {
    return position() == other.position() && names() == other.names();
  }
};

bool beginsWithDigit(const std::string& word) { return word[0] >= '0' && word[0] <= '9'; }

// APT 5 and UNIT B, but not STE ANNE or FLAT ROCK.
bool beginsFlat(const std::string& word, const std::string& next) {
  constexpr std::string_view words[] = {"APT",  "APARTMENT", "BLDG",  "FL",  "FLAT",
                                        "ROOM", "STE",       "SUITE", "UNIT"};
  return std::ranges::find(words, word) != std::end(words) &&
         (next.size() == 1 || next.find_first_of("0123456789") != next.npos);
}

bool namesDirection(const std::string& street) {
  const std::string_view name = street;
  return Text::GetDirectionString(name.substr(0, name.find(' '))) ||
         Text::GetDirectionString(name.substr(name.rfind(' ') + 1));
}

// Without directions, but with the letter of COUNTY ROAD E.
auto countWords(const std::string& street) {
  const bool hasLetter = street.size() > 1 && street[street.size() - 2] == ' ';
  return std::ranges::count(normalisedStreet(street), ' ') + hasLetter;
}

// Whether a street may have this whole name: ROUTE 12 is no house in ROUTE ROYALE, nor PA 39 one in
// PARKWAY.
bool isCalled(const std::string& street, const std::string& name) {
  constexpr size_t leastLetters = 3;  // of a name cut short
  return countWords(street) <= countWords(name) &&
         (name.size() >= leastLetters || name.size() == street.size());
}

}  // namespace

struct CandidateSearch::StreetLine {
  StreetLine(const std::string& text, bool keepPunctuation) : isEmpty(text.empty()) {
    ParseStreetText(text, street, crossStreet, houseNumber, keepPunctuation);
    dropLastMarks();
    if (crossStreet.empty() || text.find('@') != text.npos) return;
    wholeName = text.substr(houseNumber.empty() ? 0 : text.find(' '));
    wholeName = keepPunctuation ? Text::Trim(wholeName) : cleaned(wholeName);
  }
  bool operator==(const StreetLine&) const = default;
  // Such as 12A, which is read as a word of the street's name, as 5TH must be.
  bool takeLetteredNumber() {
    const size_t letter = street.find_first_not_of("0123456789");
    if (!houseNumber.empty() || letter == 0 || letter == street.npos ||
        street.find(' ') != letter + 1)
      return false;
    houseNumber = street.substr(0, letter + 1);
    street.erase(0, letter + 2);
    return true;
  }
  // What stands behind the street: a flat, which no map knows, or the number, as in FELDGASSE 12.
  bool takeEnd() {
    std::vector<std::string> words = tokensOf(street);
    if (!crossStreet.empty() || words.size() < 2) return false;
    const auto flat = std::adjacent_find(words.begin() + 1, words.end(), beginsFlat);
    if (flat != words.end()) {
      words.erase(flat, words.end());
    } else {
      // 12 A and 12 BIS lie beside 12.
      if (words.size() > 2 && !beginsWithDigit(words.back()) &&
          Text::IsStringAllNumber(words[words.size() - 2]))
        words.pop_back();
      if (!beginsWithDigit(words.back())) return false;
      // Of several numbers the first is the house's.
      if (houseNumber.empty()) isNumberBehind = true;
      if (isNumberBehind) houseNumber = words.back();
      words.pop_back();
    }
    isWhole = true;
    street = joined(words);
    Text::Trim(street);
    dropLastMarks();
    return true;
  }
  bool takeUnfinished() {
    reading.isUnfinished = true;
    return normalisedStreet(street, true) != normalisedStreet(street);
  }
  void dropLastMarks() { street.erase(street.find_last_not_of(".,") + 1); }
  void takeNumberForName() { street = std::exchange(houseNumber, "") + ' ' + street; }
  void takeCrossingForName() {
    street = std::exchange(wholeName, "");
    crossStreet.clear();
  }

  bool isEmpty;
  std::string street, crossStreet, houseNumber;
  std::string wholeName;  // where two streets may be one, as in SCOTT AND WHITE DRIVE
  bool isNumberBehind = false;
  bool isWhole = false;  // the street's name, as something stood behind it
  StreetReading reading;
};

// A street that lacks the house number is offered only as long as none has it.
class CandidateSearch::Findings {
 public:
  void addApproximate(FullAddress candidate) {
    if (!isFound) candidates.push_back(std::move(candidate));
  }
  void addLocated(FullAddress candidate) {
    if (!std::exchange(isFound, true)) candidates.clear();
    candidates.push_back(std::move(candidate));
  }

  // BROAD STREET may lack the number that EAST BROAD STREET has. Who names a direction means it.
  bool lacksNumberOf(const StreetLine& line) const {
    return !isFound && !candidates.empty() && !line.houseNumber.empty() &&
           !namesDirection(line.street);
  }

  Candidates candidates;
  bool isFound = false;
};

CandidateSearch::Candidates CandidateSearch::Find(const FullAddress& request) const {
  if (std::max(request.firstLine.size(), request.secondLine.size()) > longestSearchText) return {};
  std::string first = Text::StringToUpper(request.firstLine);
  std::ranges::replace(first, '#', ' ');  // a number's sign is part of no name
  Text::Trim(first);
  const std::string second = cleaned(request.secondLine).empty() ? "" : request.secondLine;
  const auto search = [&](const StreetLine& line) {
    Candidates found = second.empty() ? DoNearbySearch(line, request.center).candidates
                                      : FindInAdmins(line, second, request);
    if (line.isWhole)
      std::erase_if(found, [&](const FullAddress& address) {
        return !isCalled(address.combined.street, line.street);
      });
    return found;
  };
  const StreetLine plain(first, false);
  std::vector<StreetLine> lines{plain};
  // A map may file O'HARA LANE with its punctuation.
  if (const StreetLine asTyped(first, true); asTyped != plain) lines.push_back(asTyped);
  if (StreetLine lettered = plain; lettered.takeLetteredNumber()) lines.push_back(lettered);
  Candidates candidates;
  for (const StreetLine& line : lines)
    if (candidates.empty()) candidates = search(line);
  const auto searchUnfinished = [&](StreetLine line) {
    if (candidates.empty() && line.takeUnfinished()) candidates = search(line);
  };
  for (StreetLine& line : lines) {
    constexpr int mostEnds = 3;
    searchUnfinished(line);
    for (int i = 0; i < mostEnds && candidates.empty() && line.takeEnd(); ++i) {
      candidates = search(line);
      searchUnfinished(line);
    }
  }
  SortSuggestedList(candidates, request.center);
  // Only now the nearest of many crossings are known.
  if (!plain.crossStreet.empty()) cutTo(candidates, MostCandidates());
  return candidates;
}

CandidateSearch::Candidates CandidateSearch::FindInAdmins(const StreetLine& line,
                                                          const std::string& secondLine,
                                                          const FullAddress& request) const {
  std::vector<AdminCenter> admins;
  map_.GetCityCandidateByPosition(secondLine, Text::StringToUpper(request.country), admins,
                                  request.center);
  if (line.isEmpty || std::ssize(admins) > map_.GetSettings().endurableCountForSearch) {
    Candidates cities;
    std::ranges::transform(admins, std::back_inserter(cities), candidateOf);
    return cities;
  }
  auto [candidates, isFound] = SearchInCities(line, admins);
  if (isFound) return candidates;
  // Where the street lacks the number, others around are of use only if they have it.
  const bool isStreetFound = !candidates.empty();
  for (const AdminCenter& admin : admins) {
    const Findings nearby = DoNearbySearch(line, {admin.latitude, admin.longitude});
    if (isStreetFound && !nearby.isFound) continue;
    candidates.insert(candidates.end(), nearby.candidates.begin(), nearby.candidates.end());
    if (candidates.size() > MostCandidates()) break;
  }
  return candidates;
}

CandidateSearch::Findings CandidateSearch::SearchInCities(
    StreetLine line, const std::vector<AdminCenter>& admins) const {
  Findings findings = TrySearchInCities(line, admins);
  if (findings.lacksNumberOf(line)) {
    line.reading.isWeak = true;
    if (Findings others = TrySearchInCities(line, admins); others.isFound) return others;
  }
  if (findings.candidates.empty() && !line.wholeName.empty()) {
    line.takeCrossingForName();
    findings = TrySearchInCities(line, admins);
  }
  if (!findings.candidates.empty() || line.houseNumber.empty() || !line.crossStreet.empty())
    return findings;
  line.takeNumberForName();
  return TrySearchInCities(line, admins);
}

CandidateSearch::Findings CandidateSearch::TrySearchInCities(
    const StreetLine& line, const std::vector<AdminCenter>& admins) const {
  Findings findings;
  for (const AdminCenter& admin : admins) {
    const Admin city(admin.country, admin.state, admin.city, "");
    std::vector<StreetCandidate> names;
    std::vector<FeatureId> ids;
    int count = 0;
    map_.GetStreetCandidates(city, line.street, count, names, ids, line.reading);
    for (size_t i = 0; i < names.size(); ++i) {
      const Street street{names[i].name, city, ids[i]};
      if (line.crossStreet.empty())
        AddHouse(street, line.houseNumber, true, findings);
      else
        AddCrossings(street, line.crossStreet, findings);
      if (findings.candidates.size() >= MostCandidates()) return findings;
    }
  }
  return findings;
}

CandidateSearch::Findings CandidateSearch::DoNearbySearch(StreetLine line,
                                                          const BaseIntLatLon& center) const {
  std::vector<Street> streets;
  map_.GetStreetCandidatesNearby(line.street, center, streets, line.reading);
  Findings findings;
  if (!line.crossStreet.empty()) {
    for (const Street& street : streets) AddCrossings(street, line.crossStreet, findings);
    if (findings.isFound || line.wholeName.empty()) return findings;
    line.takeCrossingForName();
    streets.clear();
    map_.GetStreetCandidatesNearby(line.street, center, streets, line.reading);
  }
  if (streets.empty() && !line.houseNumber.empty()) {
    line.takeNumberForName();
    map_.GetStreetCandidatesNearby(line.street, center, streets, line.reading);
  }
  for (const Street& street : streets) AddHouse(street, line.houseNumber, false, findings);
  if (!findings.lacksNumberOf(line)) return findings;
  Findings others;
  line.reading.isWeak = true;
  streets.clear();
  map_.GetStreetCandidatesNearby(line.street, center, streets, line.reading);
  for (const Street& street : streets) AddHouse(street, line.houseNumber, false, others);
  return others.isFound ? others : findings;
}

void CandidateSearch::AddCrossings(const Street& street, const std::string& crossStreet,
                                   Findings& findings) const {
  std::vector<XStreetInfo> crossings;
  int count = 0;
  map_.GetCrossStreetCandidates(street.admin, street.name, crossStreet, street.featureId, count,
                                crossings);
  for (const XStreetInfo& crossing : crossings) {
    FullAddress candidate = candidateOn(street, crossing.latitude, crossing.longitude);
    candidate.combined.crossStreet = crossing.name;
    findings.addLocated(std::move(candidate));
  }
}

bool CandidateSearch::AddKnownHouses(const Street& street, const std::string& houseNumber,
                                     Findings& findings) const {
  const std::vector<StreetAddress> houses = map_.KnownHouses(street, houseNumber);
  for (const StreetAddress& house : houses) {
    FullAddress candidate = candidateOn(street, house.latitude, house.longitude);
    candidate.combined.houseNumber = house.houseNumber;
    findings.addLocated(std::move(candidate));
  }
  return !houses.empty();
}

// Where the map knows the house to stand, else the middle of the road that has its number; without
// a number, the street's middle. A street that lacks the number is given without it. A house that
// may lie beyond the street's city is given with its own.
void CandidateSearch::AddHouse(const Street& street, const std::string& houseNumber,
                               bool staysInCity, Findings& findings) const {
  if (!houseNumber.empty() && AddKnownHouses(street, houseNumber, findings)) return;
  StreetAddress address{
      .houseNumber = houseNumber, .street = street.name, .subCity = street.admin.GetSubCity()};
  setAdminNames(address, street.admin);
  const int code = houseNumber.empty()
                       ? map_.GetStreetMiddleAddress(street.featureId, &address)
                       : map_.ValidateStreetAddress(street.featureId, &address, staysInCity);
  Street there = street;
  const Admin area(address.country, address.state, address.city, address.subCity);
  if (code == Validation::located && area != street.admin) {
    // The street goes on in another area, which keeps its own houses.
    there = {street.name, staysInCity ? street.admin : area};
    if (AddKnownHouses(there, houseNumber, findings)) return;
  }
  FullAddress candidate = candidateOn(there, address.latitude, address.longitude);
  if (code == Validation::streetOnly) return findings.addApproximate(std::move(candidate));
  candidate.combined.houseNumber = houseNumber;
  if (code == SearchCode::success || code == Validation::located)
    findings.addLocated(std::move(candidate));
}

void CandidateSearch::SortSuggestedList(Candidates& candidates, const BaseIntLatLon& center) const {
  std::vector<sSortFullAddress> entries;
  for (FullAddress& candidate : candidates) {
    sSortFullAddress& entry = entries.emplace_back(sSortFullAddress{0, &candidate});
    const Db::BinSegment way(toBinPoint(center), toBinPoint(entry.position()));
    entry.distance = std::min(Db::toInt32(way.EarthDist()), map_.GetSettings().adminSearchRadius);
  }
  std::stable_sort(entries.begin(), entries.end());
  entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
  Candidates sorted;
  for (const sSortFullAddress& entry : entries)
    ConstructTwoBoxString(sorted.emplace_back(std::move(*entry.address)));
  candidates = std::move(sorted);
}

}  // namespace micro
