#include "search/common/StateCodes.h"

#include <algorithm>
#include <string_view>

#include "mapdb/common/Utf8Case.h"

namespace micro {
namespace {

struct State {
  std::string_view code, name;
};

// clang-format off
constexpr State states[] = {
    {"AL", "ALABAMA"}, {"AK", "ALASKA"}, {"AZ", "ARIZONA"},
    {"AR", "ARKANSAS"}, {"CA", "CALIFORNIA"}, {"CO", "COLORADO"},
    {"CT", "CONNECTICUT"}, {"DE", "DELAWARE"}, {"DC", "DISTRICT OF COLUMBIA"},
    {"FL", "FLORIDA"}, {"GA", "GEORGIA"}, {"HI", "HAWAII"},
    {"ID", "IDAHO"}, {"IL", "ILLINOIS"}, {"IN", "INDIANA"},
    {"IA", "IOWA"}, {"KS", "KANSAS"}, {"KY", "KENTUCKY"},
    {"LA", "LOUISIANA"}, {"ME", "MAINE"}, {"MD", "MARYLAND"},
    {"MA", "MASSACHUSETTS"}, {"MI", "MICHIGAN"}, {"MN", "MINNESOTA"},
    {"MS", "MISSISSIPPI"}, {"MO", "MISSOURI"}, {"MT", "MONTANA"},
    {"NE", "NEBRASKA"}, {"NV", "NEVADA"}, {"NH", "NEW HAMPSHIRE"},
    {"NJ", "NEW JERSEY"}, {"NM", "NEW MEXICO"}, {"NY", "NEW YORK"},
    {"NC", "NORTH CAROLINA"}, {"ND", "NORTH DAKOTA"}, {"OH", "OHIO"},
    {"OK", "OKLAHOMA"}, {"OR", "OREGON"}, {"PA", "PENNSYLVANIA"},
    {"PR", "PUERTO RICO"}, {"RI", "RHODE ISLAND"}, {"SC", "SOUTH CAROLINA"},
    {"SD", "SOUTH DAKOTA"}, {"TN", "TENNESSEE"}, {"TX", "TEXAS"},
    {"UT", "UTAH"}, {"VT", "VERMONT"}, {"VI", "VIRGIN ISLANDS"},
    {"VA", "VIRGINIA"}, {"WA", "WASHINGTON"}, {"WV", "WEST VIRGINIA"},
    {"WI", "WISCONSIN"}, {"WY", "WYOMING"},
};
// clang-format on

}  // namespace

bool GetAbbrOfStateName(const std::string& name, std::string& code) {
  const State* const state =
      std::ranges::find(states, Qz::MapDb::StringToUpper(name), &State::name);
  if (state == std::end(states)) return false;
  code = state->code;
  return true;
}

}  // namespace micro
