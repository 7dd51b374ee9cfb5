#pragma once

#include <span>
#include <string>

#include "maneuvers/names/INameLogic.h"

namespace ruvadav {

// Chinese names: a road is the same with another word for "road", and so is its side road.
class CHNNameLogic : public INameLogic {
 public:
  void CleanUp(Names& names) const override;
  bool IsPoorName(const RUVADAV_NAME& name) const override;
  bool IsHighwayName(const RUVADAV_NAME& name) const override;
  bool IsRampName(const RUVADAV_NAME& name) const override;
  std::string_view GetExitPrefix() const override;

  static std::string_view GetUNamedStyle() { return blank; }
  // Only the first is too poor to be told.
  static std::span<const std::string_view> GetPoorNameTable();
  // 0 for "A", 1 for "G", else -1.
  static int IsHighwayPrefix(std::string_view character);
  // Drops the characters for "road" and their like, except in the first place. Returns the
  // direction that the last character names, or -1.
  static int StandName(std::string& text);

 private:
  bool IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool ignoreDirection) const override;
};

}  // namespace ruvadav
