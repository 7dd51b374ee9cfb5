#pragma once

#include <string_view>

#include "maneuvers/records/Records.h"

namespace ruvadav {

// What a market knows about its street names. Implementations have no state; any thread may ask.
class INameLogic {
 public:
  virtual ~INameLogic() = default;

  // Tidies the names of one edge. Afterwards there is at least one, if only a blank.
  virtual void CleanUp(Names& names) const = 0;
  // Not worth telling a driver.
  virtual bool IsPoorName(const RUVADAV_NAME& name) const {
    return name.text.size() <= 1 || IsExitName(name);
  }
  virtual bool IsUnnamed(const RUVADAV_NAME& name) const {
    return name.text.empty() || name.text == blank;
  }
  virtual bool IsRouteNumber(const RUVADAV_NAME&) const { return false; }
  virtual bool IsHighwayName(const RUVADAV_NAME&) const { return false; }
  virtual bool IsRampName(const RUVADAV_NAME&) const { return false; }
  virtual std::string_view GetExitPrefix() const { return {}; }
  static bool IsExitName(const RUVADAV_NAME& name) {
    return name.kind == RUVADAV_NAME::ExitNumber || name.kind == RUVADAV_NAME::RoundaboutExit;
  }

  // Whether both name the same road.
  bool SimilarName(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool ignoreDirection) const {
    return IsSimilar(a, b, ignoreDirection);
  }
  // With both checks asked for, only street names can be similar.
  bool SimilarName(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool checkKind, bool alsoCheckKind,
                   bool ignoreDirection) const {
    const bool streets = a.kind == RUVADAV_NAME::Street && b.kind == RUVADAV_NAME::Street;
    return (streets || !checkKind || !alsoCheckKind) && IsSimilar(a, b, ignoreDirection);
  }

 protected:
  static constexpr char blank[] = " ";  // the name of a road that has none

 private:
  virtual bool IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b,
                         bool ignoreDirection) const = 0;
};

}  // namespace ruvadav
