#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Qz::MapDb {

class AttrBrandName;

// How well a name matches a search pattern; a lower level is better.
struct Relevance {
  enum Level : int32_t { Exact = 0, AllWords = 1, HalfTheWords = 3, ByScore = 4, None = 5 };

  uint16_t score = 0;  // the value's own, for the last two levels
  int32_t level = None;

  bool operator==(const Relevance&) const = default;
};

// Grades brand names against one pattern, without regard to case and accents. Calc changes nothing
// here.
class CalcRelevance {
 public:
  void SetPattern(const std::string& pattern);

  // The best grade of the value's official names; names without a hit need the value's own score to
  // reach the threshold. False without a value, without official names and when one of them is made
  // of delimiters only.
  bool Calc(Relevance& relevance, AttrBrandName* name, int32_t threshold) const;

 private:
  Relevance::Level LevelOf(const std::string& text) const;

  std::string pattern_;
  std::vector<std::string> words_;
};

}  // namespace Qz::MapDb
