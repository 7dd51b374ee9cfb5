#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/common/OrvikConfig.h"

namespace micro {

enum class RCM_TURNCOST_CATEGORY { Ordinary, LowPriority, LowSpeedRoad, RampRoad };

// The route cost model of one route style: how fast and whether each kind of road is driven, what
// turns cost, and when the search moves up a level. Once read, any thread may ask it.
class RcmItem {
 public:
  static constexpr int32_t sectors = 16;  // of turns, clockwise from straight on

  // How many open vertices on better roads move a search up: on ordinary routes, and on long ones.
  struct Promotion {
    uint16_t minValue, maxValue;
  };

  RcmItem();

  // Reads a "RouteStyle" element; false when it lacks one of its own attributes. Settings that no
  // part of the search uses are passed over.
  bool FromFile(const Qz::MapDb::OrvikConfigHandle& style);

  // Metres per second. The class runs from 1 to 5, the category from 1 to 16.
  double GetSpeed(int32_t functionClass, int32_t roadType, int32_t subType,
                  int32_t speedCategory) const;
  bool GetRoadNavigable(uint32_t roadType, uint32_t subType) const {
    return roadType >= codes || subType >= codes || !closed_[roadType * codes + subType];
  }
  double GetTurnCost(int32_t sector, RCM_TURNCOST_CATEGORY category) const {  // seconds
    return turnTenths_[static_cast<size_t>(category)][sector] / 10.0;
  }
  int32_t GetUTurnPunishTimes() const { return uTurnPunishTimes_; }

  int32_t styleValue = -1;
  int32_t classChangePenalty = 10;  // seconds
  double punishRatio = 1.2f;
  float heuristicSpeed = 20;  // metres per second
  std::array<Promotion, 5> promotions{{{40, 130}, {50, 130}, {50, 130}, {50, 130}, {50, 130}}};

 private:
  static constexpr uint32_t classes = 5;
  static constexpr uint32_t codes = 16;  // of road types, sub types and speed categories

  static size_t Cell(size_t priority, size_t roadType, size_t subType, size_t category) {
    return ((priority * codes + roadType) * codes + subType) * codes + category;
  }
  void ReadPromote(const Qz::MapDb::OrvikConfigHandle& promote);
  void ReadTurnCost(const Qz::MapDb::OrvikConfigHandle& style);
  void ReadRoadUsage(const Qz::MapDb::OrvikConfigHandle& usage);
  void ParseRoadCost(const Qz::MapDb::OrvikConfigHandle& entry);

  std::array<std::array<uint16_t, sectors>, 4> turnTenths_;  // of a second, by category
  std::bitset<codes * codes> closed_;
  std::vector<int32_t> speeds_;  // times 100000; 0: not set
  int32_t uTurnPunishTimes_ = 1;
};

}  // namespace micro
