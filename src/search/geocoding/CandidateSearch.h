#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "search/geocoding/FirstLine.h"
#include "search/geocoding/GeoCodingImpl.h"
#include "search/records/FullAddress.h"

namespace micro {

// Finds what the two lines of a request may mean. A step that fails only finds nothing.
class CandidateSearch {
 public:
  using Candidates = std::vector<FullAddress>;

  explicit CandidateSearch(const GeoCodingImpl& map) : map_(map) {}

  Candidates Find(const FullAddress& request) const;

 private:
  using Cities = std::vector<AdminCenter>;
  using StreetFinder = std::function<std::vector<Street>(StreetReading)>;
  struct Findings;

  Cities CitiesCalled(const std::string& text, const FullAddress& request) const;
  Cities TownsNamedIn(const std::string& text, const FullAddress& request) const;
  // These three take the first reading of the line that finds anything.
  Candidates SearchInCities(std::span<const FirstLine> readings, const Cities& cities) const;
  Candidates SearchInAndAround(std::span<const FirstLine> readings, const Cities& cities) const;
  Candidates SearchWithoutCity(std::span<const FirstLine> readings,
                               const FullAddress& request) const;
  Findings TrySearchInCities(const FirstLine& line, const Cities& cities) const;
  Findings DoNearbySearch(const FirstLine& line, const std::vector<BaseIntLatLon>& centres) const;
  Findings SearchOnStreets(const FirstLine& line, bool staysInCity,
                           const StreetFinder& streetsFor) const;
  void AddCrossings(const Street& street, const std::string& crossStreet, Findings& findings) const;
  void AddHouse(const Street& street, const std::string& houseNumber, bool staysInCity,
                Findings& findings) const;
  bool AddKnownHouses(const Street& street, const std::string& houseNumber,
                      Findings& findings) const;
  // The nearest first, one of those at the same place, and each with its two lines.
  void SortSuggestedList(Candidates& candidates, const BaseIntLatLon& center) const;
  size_t MostCandidates() const {
    return static_cast<size_t>(map_.GetSettings().maxCandidateCount);
  }

  const GeoCodingImpl& map_;
};

}  // namespace micro
