#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/ReaderGuard.h"
#include "engine/config/ServiceId.h"
#include "engine/geometry/BaseLatLon.h"
#include "mapdb/codecs/PrefixTrie.h"
#include "search/common/FeatureAttr.h"
#include "search/records/AddressRecords.h"
#include "search/records/SearchCode.h"
#include "search/records/StreetRecords.h"

namespace micro {

struct GeoCodingReaderGuard : ReaderGuard {
  GeoCodingReaderGuard() : ReaderGuard(ServiceId::geocoding) {}
};

// The steps of geocoding that read the map. Texts are in capitals, and names are found by their
// beginnings. Each step borrows the service's reader, so its caller must not hold that; it answers
// a SearchCode, badArgument also when the database refuses. One thread at a time.
class GeoCodingImpl {
 public:
  struct Settings {
    int32_t adminSearchRadius = 100000;  // metres; what lies farther is not ranked by distance
    int32_t streetSearchRadius = 30000;  // metres, in fact the side of a square
    int32_t maxCandidateCount = 30;
    int32_t endurableCountForSearch = 5;  // of cities in which streets are still sought
    int32_t maxAdjacentAdminSearchListCount = 0, adjacentAdminSearchRadius = 0;  // not used
  };

  // In this order. The first is true when the map has a country, the second 1 on success.
  bool InitCountryStateMap(OrvikReader& reader);
  int Initialize(const Db::OrvikConfigHandle& element);
  const Settings& GetSettings() const { return settings_; }

  // --- Countries, states, cities and zip codes

  bool IsValidCountry(const std::string& text) const;
  bool IsStateInCurRegion(const std::string& state) const;  // as it is stored
  int GetCountryList(std::vector<std::string>& countries) const;
  int GetStateCandidates(const std::string& country, const std::string& text,
                         std::vector<std::string>& states, QueryType type) const;
  // Takes the longest run of tokens at the end that is a state, where there is one, unless a city's
  // name ends with it.
  void BackTrackStateString(const std::string& country, std::vector<std::string>& tokens,
                            std::string& state) const;
  int GetCityCandidates(const std::string& country, const std::string& state,
                        const std::string& city, int& count,
                        std::vector<CityCenterAddress>& cities) const;
  // The state may be empty. Where cities have just the letters of this name, no others, and of
  // these only those that are spelt so, if there are any.
  int GetCityCandidates(const std::string& country, const std::string& state,
                        const std::string& city, std::vector<CityCenterAddress>& cities) const;
  int ValidCityCenterAddress(CityCenterAddress* address) const;  // gives it its position
  int GetNearestCities(const std::string& country, std::vector<CityCenterAddress>& cities,
                       int latitude, int longitude, int radiusMetres) const;
  // Appends the centres of up to 100 zip codes.
  int GetZipCandidates(const std::string& zipCode, std::vector<AdminCenter>& centres) const;
  int GetZipCandidate(const std::string& zipCode, int& count,
                      std::vector<CityCenterAddress>& cities) const;
  // For "city state country zip", of which any may be missing; for none, the cities around.
  int GetCityCandidateByPosition(const std::string& adminText, const std::string& country,
                                 std::vector<AdminCenter>& admins,
                                 const BaseIntLatLon& position) const;
  int GetAirportList(const std::string& codePrefix, std::vector<tagAirportInfo>& airports) const;

  // --- Streets, in a city of which country, state and name are known

  // Appends each name once, with the first street that bears it. The count is of all streets.
  int GetStreetCandidates(const Admin& city, const std::string& street, int& count,
                          std::vector<StreetCandidate>& candidates, std::vector<FeatureId>& ids,
                          StreetReading reading = {}) const;
  int GetStreetCandidatesNearby(const std::string& street, const BaseIntLatLon& centre,
                                std::vector<Street>& streets, StreetReading reading = {}) const;
  // Appends the crossings with a street that lie well apart; without its name, one of each street.
  // With a feature the city is not needed. The count is of all crossings.
  int GetCrossStreetCandidates(const Admin& city, const std::string& street,
                               const std::string& crossStreet, const FeatureId& id, int& count,
                               std::vector<XStreetInfo>& crossings) const;
  // These two answer a Validation.
  int ValidateStreetAddress(const FeatureId& id, StreetAddress* address, bool checkAdmin) const;
  int ValidateStreetAddress(StreetAddress* address) const;
  int GetStreetMiddleAddress(const FeatureId& id, StreetAddress* address) const;
  int GetStreetMiddleAddress(StreetAddress* address) const;
  int GetDoorNumberRange(const Admin& city, const std::string& street,
                         DoorNumberRange& range) const;
  // The known houses of that number, else those placed by it; then those that have it among others.
  int GetDoorNumberCandidates(const Admin& city, const std::string& streetAndNumber,
                              std::vector<StreetAddress>& addresses) const;
  // The known houses of a street that are written so; for mere digits else those that begin with
  // that number. A street without a feature is sought by its name in its city.
  std::vector<StreetAddress> KnownHouses(const Street& street, const std::string& number) const;

 private:
  void InitZipCenter(OrvikReader& reader);
  std::string ZipPattern(const std::string& zipCode) const;
  void TakePostalCode(std::vector<std::string>& words, std::vector<AdminCenter>& centres) const;
  int FindCities(const std::vector<std::string>& words, size_t wordsToComma,
                 const std::string& country, std::vector<AdminCenter>& admins) const;
  // In capitals; empty for none.
  std::string StateCalled(const std::string& country, const std::string& text) const;

  Settings settings_;
  std::map<std::string, std::set<std::string>> countryStateMap_;
  // Of each country, by their codes; those without one by their letters.
  std::map<std::string, std::map<std::string, std::string>> statesByCode_;
  // All zip codes, for a map whose index knows only whole ones.
  Db::PrefixTrie zipTrie_;
  bool zipCentersLoaded_ = false;
};

}  // namespace micro
