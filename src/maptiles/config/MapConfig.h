#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/OrvikConfig.h"

namespace com::quilfex::proto {
class AreaFeature;
}

namespace micro {

namespace proto = com::quilfex::proto;

// What the tiles of each level are made of, and how the database's codes become those of a tile.
// Filled once; then any thread may read it.
class MapConfig {
 public:
  using Handle = Qz::MapDb::OrvikConfigHandle;

  // In the order in which a tile is filled. States are not shown, only checked.
  enum Kind { Areas, Lines, Roads, PointLabels, LineLabels, CurvedLabels, States, KindCount };
  static constexpr int levelCount = 16;

  // From the elements "VectorMap" and "DataInfo" of the data information; 0 when a level is
  // missing.
  int Initialize(const Handle& vectorMap, const Handle& dataInfo);
  // From the service's element of the engine's configuration, which may be empty.
  int Setup(const Handle& service);

  // An empty type where the level has nothing of the kind.
  const Qz::MapDb::FeatType& FeatureType(Kind kind, int level) const {
    return levels_[level].types[kind];
  }
  bool HidesNames(int roadType, int level) const {
    return roadType < 32 && (levels_[level].namelessRoadTypes >> roadType & 1);
  }
  bool ChecksBoundary() const { return isBoundaryCheckOn_ && !regionStates_.empty(); }

  // 0 for an unknown code.
  int ConvertAreaType(int code) const { return Convert(areaTypes_, code); }
  int ConvertLineType(unsigned char code) const { return Convert(lineTypes_, code); }
  int ConvertRoadType(int code) const { return Convert(roadTypes_, code); }
  int ConvertRoadSubType(int code) const { return Convert(roadSubTypes_, code); }
  static int ConvertPointType(int type) { return type; }
  static int ConvertFontStyle(int style) { return style == -1 ? 0 : style; }
  static int ConvertOrientation(int isClockwise) {
    return isClockwise == 1 ? 1 : isClockwise == 0 ? 2 : 0;
  }
  // The codes that ConvertRoadType and ConvertRoadSubType take, from those of routing.
  static void PLOMB2MMDE_Road(int& type, int& subType, int routeType, int routeSubType,
                              int functionClass, int speed, const std::string& name);

  // Lighter areas are drawn first.
  static int GetAfWeight(const proto::AreaFeature* area);
  static int GetAfBuildingWeight(const std::string& subType);

  // The two letters of a state of the USA; false for any other name.
  static bool GetAbbrOfStateName(const std::string& name, std::string& code);
  bool IsStateInCurRegion(const std::string& code) const { return regionStates_.contains(code); }

 private:
  using Codes = std::map<int, int>;
  struct Level {
    std::array<Qz::MapDb::FeatType, KindCount> types;
    uint32_t namelessRoadTypes = 0;  // a bit for each
  };

  static int Convert(const Codes& codes, int code) {
    const auto found = codes.find(code);
    return found == codes.end() ? 0 : found->second;
  }

  std::array<Level, levelCount> levels_;
  bool isBoundaryCheckOn_ = true;
  std::set<std::string> regionStates_;
  Codes areaTypes_, lineTypes_, roadTypes_, roadSubTypes_;
};

}  // namespace micro
