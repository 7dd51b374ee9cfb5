#pragma once

#include <vector>

#include "search/streets/AdSearcher.h"
#include "search/streets/StreetAttrs.h"

namespace micro {

// Finds the streets that the index has for a query, without judging their names, on the thread of
// the reader that it borrows.
class StSearcher {
 public:
  explicit StSearcher(OrvikReader& reader) : streets_(reader), admins_(reader) {}

  // True when it found a street: one of the query's admin area, or of none.
  bool Search(const StreetQuery& query);
  const std::vector<FeatureId>& Found() const { return found_; }
  bool GetStreets(std::vector<Street>& streets) const;  // appends those found

  bool GetStreet(const FeatureId& id, Street& street) const;  // false without an admin area
  bool GetRdIds(const FeatureId& street, std::vector<FeatureId>& roads) const;  // appends

  // Replaces the streets by those of the query's admin area, sorted, up to its limit.
  bool SearchStreet(const StreetQuery& query, std::vector<Street>& streets) const;

 private:
  StreetAttrs streets_;
  AdSearcher admins_;
  std::vector<FeatureId> found_;
};

}  // namespace micro
