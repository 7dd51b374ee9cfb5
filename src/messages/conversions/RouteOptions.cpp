/*
 * Turns the host's route choices into the numbers that the servers take, and reads ids from
 * decimal text.
 */
#include "messages/conversions/RouteOptions.h"

#include "messages/public/NavigationSDKBase/NavigationData.h"

namespace Qz::Messages {

// A mode without a case of its own gets style 1.
std::int32_t routeStyle(int computationMode) {
  switch (computationMode) {
    case 2:
      return 2;
    case 3:
      return 3;
    case 4:
      return 5;
    case 5:
      return 7;
    default:
      return 1;
  }
}

std::int32_t avoidSetting(const DerUvo::Events::NavigationParameters& parameters) {
  return (parameters.getAvoidHovLanes() ? 1 : 0) | (parameters.getAvoidTollRoads() ? 2 : 0) |
         (parameters.getAvoidTraffic() ? 4 : 0);
}

std::int32_t idOfText(std::string_view text) {
  const auto start = text.find_first_not_of(" \t\n\v\f\r");
  if (start == std::string_view::npos) return 0;
  text.remove_prefix(start);
  const bool negative = text.front() == '-';
  if (negative || text.front() == '+') text.remove_prefix(1);
  // Unsigned, because it wraps where a signed number would overflow: "4294967295" gives 2^32 - 1,
  // which the cast turns into -1, the same id as "-1".
  std::uint32_t id = 0;
  for (const char digit : text) {
    if (digit < '0' || digit > '9') break;
    id = id * 10 + static_cast<std::uint32_t>(digit - '0');
  }
  return static_cast<std::int32_t>(negative ? 0 - id : id);
}

}  // namespace Qz::Messages
