#pragma once

#include <string>
#include <vector>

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
  struct StreetLine;
  class Findings;

  Candidates FindInAdmins(const StreetLine& line, const std::string& secondLine,
                          const FullAddress& request) const;
  Findings SearchInCities(StreetLine line, const std::vector<AdminCenter>& admins) const;
  Findings TrySearchInCities(const StreetLine& line, const std::vector<AdminCenter>& admins) const;
  Findings DoNearbySearch(StreetLine line, const BaseIntLatLon& center) const;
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
