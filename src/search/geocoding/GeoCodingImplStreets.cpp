// Streets, crossings and house numbers.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "search/common/AdminNames.h"
#include "search/common/SearchText.h"
#include "search/geocoding/GeoCodingImpl.h"
#include "search/streets/RdSearcher.h"

namespace micro {
namespace {

constexpr uint32_t mostStreets = 50;
constexpr double sameCrossingMetres = 300;  // divided roads cross several times

bool isComplete(const Admin& city, const std::string& street) {
  return city.IsValid() && !city.GetCity().empty() && !street.empty();
}

int codeOf(bool hasRun) { return hasRun ? SearchCode::success : SearchCode::badArgument; }

// Runs a step that answers a code, if its arguments allow it.
template <typename Step>
int withSearcher(bool areArgumentsGood, Step step) {
  if (!areArgumentsGood) return SearchCode::badArgument;
  const GeoCodingReaderGuard reader;
  return reader ? step(RdSearcher(*reader)) : SearchCode::noReader;
}

Db::BinRectangle squareAround(const BaseIntLatLon& centre, int32_t sideMetres) {
  // Three digits do for a square whose size is a setting.
  constexpr double degreesPerMetre = 8.98e-6, unitsPerDegree = 1e5;
  const double north = sideMetres / 2 * degreesPerMetre * unitsPerDegree;
  const double east = north / std::cos(centre.lat / unitsPerDegree * std::numbers::pi / 180);
  Db::BinRectangle square;
  for (const double sign : {-1, 1})
    square.Union(BinPoint::FromLatLon(std::trunc(centre.lat + sign * north) / unitsPerDegree,
                                      std::trunc(centre.lon + sign * east) / unitsPerDegree));
  return square;
}

StreetAddress toAddress(const PointAddress& house, StreetAddress::MatchKind kind) {
  StreetAddress address{.houseNumber = house.houseNumber,
                        .street = house.street,
                        .subCity = house.admin.GetSubCity(),
                        .matchKind = kind};
  setAdminNames(address, house.admin);
  place(address, house.position);
  return address;
}

// Of the streets that have the number; else the middles of those called like the whole text; else
// of all.
std::vector<PointAddress> placeByNumber(const RdSearcher& searcher,
                                        const std::set<FeatureId>& streets, const std::string& text,
                                        const std::string& number) {
  std::vector<PointAddress> placed, named, others;
  for (const FeatureId& street : streets) {
    PointAddress house;
    const bool isPlaced = searcher.SearchDoorNumber(street, number, house);
    (isPlaced ? placed : house.street == text ? named : others).push_back(house);
  }
  return !placed.empty() ? placed : !named.empty() ? named : others;
}

}  // namespace

int GeoCodingImpl::GetStreetCandidates(const Admin& city, const std::string& street, int& count,
                                       std::vector<StreetCandidate>& candidates,
                                       std::vector<FeatureId>& ids, StreetReading reading) const {
  RoadQuery query(QueryType::Prefix, city, street);
  query.reading = reading;
  query.limit = mostStreets;
  std::vector<Street> streets;
  const int code = withSearcher(isComplete(city, street), [&](const RdSearcher& searcher) {
    return codeOf(searcher.SearchStreet(query, streets));
  });
  if (code != SearchCode::success) return code;
  count = static_cast<int>(streets.size());
  for (const Street& found : streets) {
    const auto known = std::ranges::find(candidates, found.name, &StreetCandidate::name);
    if (known != candidates.end()) {
      ++known->count;
    } else {
      candidates.push_back({found.name});
      ids.push_back(found.featureId);
    }
  }
  return code;
}

int GeoCodingImpl::GetStreetCandidatesNearby(const std::string& street, const BaseIntLatLon& centre,
                                             std::vector<Street>& streets,
                                             StreetReading reading) const {
  RoadQuery query(QueryType::Prefix, {}, street);
  query.reading = reading;
  query.limit = static_cast<uint32_t>(settings_.maxCandidateCount);
  const Db::BinRectangle square = squareAround(centre, settings_.streetSearchRadius);
  return withSearcher(!street.empty(), [&](const RdSearcher& searcher) {
    return codeOf(searcher.SearchStreet(query, square, streets));
  });
}

int GeoCodingImpl::GetCrossStreetCandidates(const Admin& city, const std::string& street,
                                            const std::string& crossStreet, const FeatureId& id,
                                            int& count, std::vector<XStreetInfo>& crossings) const {
  const CrossStreetQuery query(QueryType::Prefix, city, street, crossStreet);
  std::vector<CrossStreet> found;
  const int code =
      withSearcher(isFeature(id) || isComplete(city, street), [&](const RdSearcher& searcher) {
        return codeOf(searcher.GetCrossStreet(query, id, found));
      });
  if (code != SearchCode::success) return code;
  count = static_cast<int>(found.size());
  std::map<std::string, std::vector<BinPoint>> taken;
  for (const CrossStreet& crossing : found) {
    const auto standsForIt = [&](const BinPoint& point) {
      return crossStreet.empty() ||
             Db::BinSegment(point, crossing.position).EarthDist() < sameCrossingMetres;
    };
    std::vector<BinPoint>& points = taken[crossing.crossName];
    if (std::ranges::any_of(points, standsForIt)) continue;
    points.push_back(crossing.position);
    place(crossings.emplace_back(XStreetInfo{crossing.crossName}), crossing.position);
  }
  return code;
}

int GeoCodingImpl::ValidateStreetAddress(const FeatureId& id, StreetAddress* address,
                                         bool checkAdmin) const {
  const bool isGood = address && !address->houseNumber.empty() && !address->street.empty() &&
                      (isFeature(id) || !address->city.empty());
  return withSearcher(isGood, [&](const RdSearcher& searcher) {
    return searcher.ValidateStreetAddress(id, address, checkAdmin);
  });
}

int GeoCodingImpl::ValidateStreetAddress(StreetAddress* address) const {
  const bool isGood = address && !address->houseNumber.empty() && !address->street.empty() &&
                      !address->city.empty();
  return withSearcher(
      isGood, [&](const RdSearcher& searcher) { return searcher.ValidateStreetAddress(address); });
}

int GeoCodingImpl::GetStreetMiddleAddress(const FeatureId& id, StreetAddress* address) const {
  return withSearcher(address && isFeature(id), [&](const RdSearcher& searcher) {
    return codeOf(searcher.GetStreetMiddleAddress(id, address));
  });
}

int GeoCodingImpl::GetStreetMiddleAddress(StreetAddress* address) const {
  const bool isGood =
      address && !address->state.empty() && !address->city.empty() && !address->street.empty();
  return withSearcher(isGood, [&](const RdSearcher& searcher) {
    return codeOf(searcher.GetStreetMiddleAddress(address));
  });
}

int GeoCodingImpl::GetDoorNumberRange(const Admin& city, const std::string& street,
                                      DoorNumberRange& range) const {
  RoadQuery query(QueryType::Exact, city, street);
  query.limit = mostStreets;
  std::vector<Road> roads;
  const int code = withSearcher(isComplete(city, street), [&](const RdSearcher& searcher) {
    return codeOf(searcher.GetDoorNumberRange(query, roads));
  });
  if (code != SearchCode::success || roads.empty()) return code;
  DoorRange both = roads[0].leftRange;
  both.Merge(roads[0].rightRange);
  range = {both.first, both.last};
  return code;
}

int GeoCodingImpl::GetDoorNumberCandidates(const Admin& city, const std::string& streetAndNumber,
                                           std::vector<StreetAddress>& addresses) const {
  if (!isComplete(city, streetAndNumber)) return SearchCode::badArgument;
  addresses.clear();
  const GeoCodingReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  const RdSearcher searcher(*reader);
  std::set<FeatureId> streets;
  int length = 0;
  if (!searcher.SearchPrefixStreet({QueryType::Prefix, city, streetAndNumber}, streets, length))
    return SearchCode::success;
  const std::string number = streetAndNumber.substr(static_cast<size_t>(length));

  std::vector<PointAddress> exact, partial, ownExact, ownPartial;
  for (const FeatureId& street : streets) {
    searcher.SearchPointAddress(street, number, ownExact, ownPartial);
    exact.insert(exact.end(), ownExact.begin(), ownExact.end());
    partial.insert(partial.end(), ownPartial.begin(), ownPartial.end());
  }
  const auto differs = [&](const PointAddress& house) { return house.houseNumber != number; };
  if (!Text::IsStringAllNumber(number) && !std::ranges::all_of(exact, differs)) {
    std::erase_if(exact, differs);  // 12A is wanted, and not 12B
    partial.clear();
  }

  for (const PointAddress& house : exact)
    addresses.push_back(toAddress(house, StreetAddress::PointExact));
  if (exact.empty())
    for (const PointAddress& house : placeByNumber(searcher, streets, streetAndNumber, number))
      if (!house.admin.GetState().empty() && isSameName(house.admin.GetCity(), city.GetCity()))
        addresses.push_back(toAddress(house, StreetAddress::OnRange));
  for (const PointAddress& house : partial)
    addresses.push_back(toAddress(house, StreetAddress::PointPartial));
  return SearchCode::success;
}

std::vector<StreetAddress> GeoCodingImpl::KnownHouses(const Street& street,
                                                      const std::string& number) const {
  const GeoCodingReaderGuard reader;
  if (!reader) return {};
  const RdSearcher searcher(*reader);
  std::vector<Street> streets{street};
  if (!isFeature(street.featureId)) {
    const Admin& own = street.admin;
    const Admin city(own.GetCountry(), Text::StringToUpper(own.GetState()),
                     Text::StringToUpper(own.GetCity()), "");
    searcher.SearchStreet({QueryType::Prefix, city, street.name}, streets);
  }
  std::vector<StreetAddress> houses;
  std::vector<PointAddress> exact, partial;
  for (const Street& found : streets)
    if (found.name == street.name &&
        searcher.SearchPointAddress(found.featureId, number, exact, partial))
      for (const PointAddress& house : exact)
        houses.push_back(toAddress(house, StreetAddress::PointExact));
  const auto differs = [&](const StreetAddress& house) {
    return !isSameName(house.houseNumber, number);
  };
  if (!Text::IsStringAllNumber(number) || !std::ranges::all_of(houses, differs))
    std::erase_if(houses, differs);
  return houses;
}

}  // namespace micro
