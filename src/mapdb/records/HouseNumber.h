#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace Qz::MapDb {

// The first and the last house number of a stretch: texts, for "12A" is one, of at most 15
// characters each.
class HouseNumberRange {
 public:
  HouseNumberRange() = default;
  HouseNumberRange(uint32_t first, uint32_t last)
      : from_(std::to_string(first)), to_(std::to_string(last)) {}
  HouseNumberRange(const char* first, const char* last) : from_(Cut(first)), to_(Cut(last)) {}

  const std::string& GetFromNumber() const { return from_; }
  const std::string& GetToNumber() const { return to_; }
  bool IsValid() const { return !from_.empty() && !to_.empty(); }

  bool operator==(const HouseNumberRange&) const = default;

 private:
  static std::string Cut(const char* text) {
    constexpr size_t mostCharacters = 15;
    return std::string(text ? text : "").substr(0, mostCharacters);
  }

  std::string from_;
  std::string to_;
};

// The house numbers on both sides of a stretch of street.
class HouseNumberInfo {
 public:
  const HouseNumberRange& GetHouseNumberLeft() const { return left_; }
  const HouseNumberRange& GetHouseNumberRight() const { return right_; }
  void SetHouseNumberLeft(const HouseNumberRange& range) { left_ = range; }
  void SetHouseNumberRight(const HouseNumberRange& range) { right_ = range; }

  bool operator==(const HouseNumberInfo&) const = default;

 private:
  HouseNumberRange left_;
  HouseNumberRange right_;
};

// A street's name and its house numbers.
class StreetAddressEx {
 public:
  void SetStreetName(const char* name) { name_ = name ? name : ""; }
  const std::string& GetStreetName() const { return name_; }
  void AddHouseNumber(const HouseNumberInfo& info) { numbers_.push_back(info); }

  // The number of entries and the first one, null when there is none.
  size_t GetHouseNumberList(const HouseNumberInfo** first) const {
    *first = numbers_.empty() ? nullptr : numbers_.data();
    return numbers_.size();
  }

 private:
  std::string name_;
  std::vector<HouseNumberInfo> numbers_;
};

// A word and how often it occurs; frequent words are the greater ones, then those first in byte
// order.
struct WordsFreq {
  uint32_t frequency = 0;
  std::string word;

  bool operator>(const WordsFreq& other) const {
    return frequency != other.frequency ? frequency > other.frequency : word < other.word;
  }
  bool operator==(const WordsFreq&) const = default;
};

}  // namespace Qz::MapDb
