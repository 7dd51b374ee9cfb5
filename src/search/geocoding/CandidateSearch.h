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

  Candidates find(const FullAddress& request) const;

 private:
  struct StreetLine;
  class Findings;

  Candidates findInAdmins(const StreetLine& line, const std::string& secondLine,
                          const FullAddress& request) const;
  Findings SearchInCities(StreetLine line, const std::vector<AdminCenter>& admins) const;
  Findings TrySearchInCities(const StreetLine& line, const std::vector<AdminCenter>& admins) const;
  Candidates DoNearbySearch(StreetLine line, const BaseIntLatLon& center) const;
  void addCrossings(const Street& street, const std::string& crossStreet, Findings& findings) const;
  void addHouse(const Street& street, const std::string& houseNumber, bool staysInCity,
                Findings& findings) const;
  bool addKnownHouses(const Street& street, const std::string& houseNumber,
                      Findings& findings) const;
  // The nearest first, one of those at the same place, and each with its two lines.
  void SortSuggestedList(Candidates& candidates, const BaseIntLatLon& center) const;
  size_t mostCandidates() const { return static_cast<size_t>(map_.settings().maxCandidateCount); }

  const GeoCodingImpl& map_;
};

}  // namespace micro
