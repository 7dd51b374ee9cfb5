/*
 * Decides on which side of the road the destination lies and writes it as the turn type of the
 * last segment. BasicDestProcessor prefers the house number's parity and falls back on the
 * position of the address. CHNDestProcessor reads the type already there and adds a side only if
 * it has none, so it has to run after the type is set.
 */
#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

// Of the last digit.
Edge::Parity parityOf(const std::string& houseNumber) {
  // "12A" is even by its 2, and "12-5" is odd by its 5.
  const std::size_t digit = houseNumber.find_last_of("0123456789");
  if (digit == std::string::npos) return Edge::NoNumbers;
  return (houseNumber[digit] - '0') % 2 ? Edge::Odd : Edge::Even;
}

// From where the way's last direction is taken. Cut off at a bend, it ends in pieces that are too
// short to have one.
const RUVADAV_POINT& lastDirectionFrom(const std::vector<RUVADAV_POINT>& points) {
  // Needs at least two points; both callers check that first.
  auto from = points.end() - 2;
  while (from != points.begin() && distance(*from, points.back()) <= 2) --from;
  return *from;
}

TurnType sideByPosition(const Edge& edge, const RUVADAV_ADDRESS& address) {
  const RUVADAV_POINT place{address.latitude, address.longitude};
  if (edge.points.size() < 2 || distance(edge.points.back(), place) < 5) return TURN_DESTINATION;
  return leftness(lastDirectionFrom(edge.points), edge.points.back(), place) > 0
             ? TURN_DESTINATION_LEFT
             : TURN_DESTINATION_RIGHT;
}

TurnType arrival(const LocalDataLogic& logic) {
  if (!logic.address || logic.address->addressKind == 2) return TURN_DESTINATION;
  const Edge& edge = logic.edges.back();
  const int left = edge.leftAddressParity, right = edge.rightAddressParity;
  const Edge::Parity parity = parityOf(logic.address->houseNumber);
  const bool trusted = !logic.altModeA || (logic.address->addressFlags & 2 && left != Edge::Mixed &&
                                           right != Edge::Mixed);
  // With odd numbers on the left and even ones on the right, 12 lies right. A parity that fits
  // neither side falls through to the position, even where sideByNumber is set.
  if (left != right && parity != Edge::NoNumbers && trusted) {
    if (left == parity) return TURN_DESTINATION_LEFT;
    if (right == parity) return TURN_DESTINATION_RIGHT;
  } else if (logic.market.traits.sideByNumber) {
    return TURN_DESTINATION;
  }
  // At a corner it is seen from the road that leads there.
  const bool atCorner = logic.edges.size() > 1 && edge.length <= 1;
  return sideByPosition(atCorner ? logic.edges.end()[-2] : edge, *logic.address);
}

}  // namespace

void BasicDestProcessor(LocalDataLogic& logic) { logic.segments.back().turnType = arrival(logic); }

void CHNDestProcessor(LocalDataLogic& logic) {
  std::int32_t& type = logic.segments.back().turnType;
  const auto& points = logic.edges.back().points;
  if (!logic.address || !logic.address->text3.empty() || points.size() < 2 ||
      isOneOf(type, {TURN_DESTINATION_LEFT, TURN_DESTINATION_RIGHT})) {
    return;
  }
  const RUVADAV_POINT &from = lastDirectionFrom(points), &end = points.back();
  const RUVADAV_POINT place{logic.address->latitude, logic.address->longitude};
  if (distance(end, place) <= 10) return;
  // The angle at from between the way's end and the place. From 1 to 89 is right and above 270 is
  // left; straight ahead or from 90 to 270, the type stays.
  const int rel = norm(bearing(from, place) - bearing(from, end));
  if (within(rel, 1, 89)) type = TURN_DESTINATION_RIGHT;
  if (rel > 270) type = TURN_DESTINATION_LEFT;
}

}  // namespace ruvadav
