#pragma once

#include <string>
#include <string_view>

#include "maneuvers/names/INameLogic.h"

namespace ruvadav {

// What both Americas know: ramps, highways and route numbers as they are written in English.
class AmericanNameLogic : public INameLogic {
 public:
  void CleanUp(Names& names) const override;
  bool IsPoorName(const RUVADAV_NAME& name) const override;
  bool IsRouteNumber(const RUVADAV_NAME& name) const override;
  bool IsHighwayName(const RUVADAV_NAME& name) const override;
  bool IsRampName(const RUVADAV_NAME& name) const override;

  // Brings a text into the form in which names are compared. Returns the direction that it took
  // out, as GetRoadDirect does.
  virtual int StandName(std::string& text) const = 0;

  // Punctuation becomes spaces.
  static void ReplaceInvalid(std::string& text);
  // -1 for a word that is no direction. Forms of one direction are a multiple of 4 apart; the
  // diagonals begin at 12.
  static int GetRoadDirect(std::string_view word);
  static bool IsRoadSuffix(std::string_view word);
  // All digits as one number, the largest int at most; -1 for an empty text.
  static int ParseRouteNumber(std::string_view text);

 private:
  virtual bool SaysNothing(std::string_view text) const = 0;
};

// "MAIN ST N" is "MAIN STREET NORTH", but not "MAIN ST S".
class USNameLogic : public AmericanNameLogic {
 public:
  int StandName(std::string& text) const override;

 private:
  bool SaysNothing(std::string_view text) const override;
  bool IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool ignoreDirection) const override;
};

// Names differ in more than punctuation, or are the same.
class SANameLogic : public AmericanNameLogic {
 public:
  bool IsUnnamed(const RUVADAV_NAME&) const override { return false; }
  int StandName(std::string& text) const override;

 private:
  bool SaysNothing(std::string_view text) const override { return text.empty(); }
  bool IsSimilar(const RUVADAV_NAME& a, const RUVADAV_NAME& b, bool ignoreDirection) const override;
};

}  // namespace ruvadav
