#pragma once

#include <string>

#include "search/records/StreetRecords.h"

// Whether a name on the map is the one that was asked for. Any thread.
namespace micro {

enum NameMatch : int { NoMatch = 0, WeakMatch = 1, StrongMatch = 2 };

// Strong when the candidate begins with the query, but for accents and marks. Else, when its
// letters do so once both are normalised: strong when it has the compass directions that the query
// names, weak when not. One behind the query may stand at either end; at the candidate's own, K ST
// NW is K STREET NORTHWEST, but not K STREET ALLEY NORTHWEST.
NameMatch MatchStreetName(const std::string& candidate, const std::string& query,
                          const std::string& normalizedQuery);

class StreetMatch {
 public:
  virtual bool Match(const std::string& pattern, const std::string& text) const = 0;

 protected:
  ~StreetMatch() = default;
};

struct StreetMatchFactory {
  // For a prefix query the text must begin with the pattern, for an exact or a fuzzy one contain
  // it. Null for what is no type.
  static const StreetMatch* GetStretMatch(QueryType type);
};

}  // namespace micro
