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

double metresBetween(const BaseIntLatLon& a, const BaseIntLatLon& b) {
  return Db::BinSegment(toBinPoint(a), toBinPoint(b)).EarthDist();
}

bool namesDirection(const std::string& street) {
  const std::string_view name = street;
  return Text::GetDirectionString(name.substr(0, name.find(' '))) ||
         Text::GetDirectionString(name.substr(name.rfind(' ') + 1));
}

}  // namespace

// A street that lacks the house number is offered only as long as none has it.
struct CandidateSearch::Findings {
  void addApproximate(FullAddress candidate) {
    if (!isFound) candidates.push_back(std::move(candidate));
  }
  void addLocated(FullAddress candidate) {
    if (!std::exchange(isFound, true)) candidates.clear();
    candidates.push_back(std::move(candidate));
  }

  Candidates candidates;
  bool isFound = false;
};

CandidateSearch::Candidates CandidateSearch::Find(const FullAddress& request) const {
  if (std::max(request.firstLine.size(), request.secondLine.size()) > longestSearchText) return {};
  const std::vector<FirstLine> readings = readingsOf(request.firstLine);
  const Cities cities = CitiesCalled(request.secondLine, request);
  Candidates candidates;
  if (readings.empty() || std::ssize(cities) > map_.GetSettings().endurableCountForSearch) {
    std::ranges::transform(cities, std::back_inserter(candidates), candidateOf);
  } else if (cleaned(request.secondLine).empty()) {
    candidates = SearchWithoutCity(readings, request);
  } else {
    candidates = SearchInCities(readings, cities);
  }
  SortSuggestedList(candidates, request.center);
  // Only now the nearest of many crossings are known.
  if (!candidates.empty() && !candidates[0].combined.crossStreet.empty())
    cutTo(candidates, MostCandidates());
  return candidates;
}

CandidateSearch::Cities CandidateSearch::CitiesCalled(const std::string& text,
                                                      const FullAddress& request) const {
  Cities cities;
  if (!cleaned(text).empty())
    map_.GetCityCandidateByPosition(text, Text::StringToUpper(request.country), cities,
                                    request.center);
  return cities;
}

// 8 MILE ROAD is rather a street here than a house in the next city's MILE ROAD. But who writes 7
// LAKE ROAD 12 rather means that road outside than LAKE ROAD here, so guesses wait for their turn.
CandidateSearch::Candidates CandidateSearch::SearchInCities(std::span<const FirstLine> readings,
                                                            const Cities& cities) const {
  auto guess = std::ranges::find_if(
      readings, [](const FirstLine& line) { return line.isWhole || line.isUnfinished; });
  Candidates candidates = SearchInAndAround({readings.begin(), guess}, cities);
  for (; candidates.empty() && guess != readings.end(); ++guess)
    candidates = SearchInAndAround({guess, 1}, cities);
  return candidates;
}

CandidateSearch::Candidates CandidateSearch::SearchInAndAround(std::span<const FirstLine> readings,
                                                               const Cities& cities) const {
  std::vector<BaseIntLatLon> centres;
  for (const AdminCenter& city : cities) centres.push_back({city.latitude, city.longitude});
  for (const FirstLine& line : readings) {
    auto [own, isFound] = TrySearchInCities(line, cities);
    if (own.empty()) continue;
    if (isFound) return own;
    // Where the street lacks the number, others around are of use only if they have it.
    const auto [others, haveNumber] = DoNearbySearch(line, centres);
    if (haveNumber) own.insert(own.end(), others.begin(), others.end());
    return own;
  }
  for (const FirstLine& line : readings)
    if (Findings nearby = DoNearbySearch(line, centres); !nearby.candidates.empty())
      return nearby.candidates;
  return {};
}

CandidateSearch::Candidates CandidateSearch::SearchWithoutCity(std::span<const FirstLine> readings,
                                                               const FullAddress& request) const {
  for (const FirstLine& line : readings) {
    const std::string& end = line.behindNumber;
    Cities towns = TownsNamedIn(end, request);
    if (towns.empty())
      towns = TownsNamedIn(end.substr(end.find(' ') + 1), request);  // AB AMSTERDAM
    const Candidates candidates = towns.empty() ? DoNearbySearch(line, {request.center}).candidates
                                                : SearchInCities({&line, 1}, towns);
    if (!candidates.empty()) return candidates;
  }
  return {};
}

// The nearest of that name, which a state may follow. No town is called HINTERHAUS, and PORTAL A is
// not in A RÚA.
CandidateSearch::Cities CandidateSearch::TownsNamedIn(const std::string& text,
                                                      const FullAddress& request) const {
  const std::string name = cleaned(text) + ' ';
  if (name.size() <= 2) return {};
  Cities towns = CitiesCalled(text, request);
  std::erase_if(towns, [&](const AdminCenter& town) {
    const std::string own = cleaned(town.city) + ' ';
    return !beginsWith(own, name) && !beginsWith(name, own);
  });
  std::ranges::sort(towns, {}, [&](const AdminCenter& town) {
    return metresBetween(request.center, {town.latitude, town.longitude});
  });
  cutTo(towns, static_cast<size_t>(map_.GetSettings().endurableCountForSearch));
  return towns;
}

CandidateSearch::Findings CandidateSearch::TrySearchInCities(const FirstLine& line,
                                                             const Cities& cities) const {
  return SearchOnStreets(line, true, [&](StreetReading reading) {
    std::vector<Street> streets;
    for (const AdminCenter& centre : cities) {
      const Admin city(centre.country, centre.state, centre.city, "");
      std::vector<StreetCandidate> names;
      std::vector<FeatureId> ids;
      int count = 0;
      map_.GetStreetCandidates(city, line.street, count, names, ids, reading);
      for (size_t i = 0; i < names.size(); ++i) streets.push_back({names[i].name, city, ids[i]});
    }
    return streets;
  });
}

CandidateSearch::Findings CandidateSearch::DoNearbySearch(
    const FirstLine& line, const std::vector<BaseIntLatLon>& centres) const {
  return SearchOnStreets(line, false, [&](StreetReading reading) {
    std::vector<Street> streets;
    for (const BaseIntLatLon& centre : centres)
      map_.GetStreetCandidatesNearby(line.street, centre, streets, reading);
    return streets;
  });
}

CandidateSearch::Findings CandidateSearch::SearchOnStreets(const FirstLine& line, bool staysInCity,
                                                           const StreetFinder& streetsFor) const {
  const auto search = [&](bool isWeak) {
    Findings findings;
    for (const Street& street : streetsFor({.isUnfinished = line.isUnfinished, .isWeak = isWeak})) {
      if (!line.mayMean(street.name)) continue;
      if (line.crossStreet.empty())
        AddHouse(street, line.houseNumber, staysInCity, findings);
      else
        AddCrossings(street, line.crossStreet, findings);
      if (staysInCity && findings.candidates.size() >= MostCandidates()) break;
    }
    return findings;
  };
  Findings findings = search(false);
  // BROAD STREET may lack the number that EAST BROAD STREET has. Who names a direction means it.
  if (findings.isFound || findings.candidates.empty() || line.houseNumber.empty() ||
      namesDirection(line.street))
    return findings;
  Findings others = search(true);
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
  const std::string beside = numberBeside(houseNumber);  // ranges have no 12A
  if (!beside.empty()) return AddHouse(street, beside, staysInCity, findings);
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
    entry.distance = std::min(Db::toInt32(metresBetween(center, entry.position())),
                              map_.GetSettings().adminSearchRadius);
  }
  std::stable_sort(entries.begin(), entries.end());
  entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
  Candidates sorted;
  for (const sSortFullAddress& entry : entries)
    ConstructTwoBoxString(sorted.emplace_back(std::move(*entry.address)));
  candidates = std::move(sorted);
}

}  // namespace micro
