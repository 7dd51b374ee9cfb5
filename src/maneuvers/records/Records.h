#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the instruction generator reads (edges) and writes (segments). All are plain values.
// Headings are whole degrees clockwise from north, lengths are metres.
namespace ruvadav {

// Among the first three, the smaller is the more important.
enum RoadClass : std::uint8_t {
  ROAD_CLASS_HIGHWAY = 1,
  ROAD_CLASS_ARTERIAL = 2,
  ROAD_CLASS_LOCAL = 3,
  ROAD_CLASS_ROUNDABOUT = 8,
  ROAD_CLASS_RAMP = 9,
  ROAD_CLASS_SERVICE = 10,   // only in edges that came from the server
  ROAD_CLASS_JUNCTION = 11,  // a link inside an intersection
  ROAD_CLASS_FERRY = 81,
};

enum LinkKind : std::uint8_t { LINK_CLOSED = 1, LINK_RESTRICTED = 2, LINK_ALLOWED = 16 };

// The side in a name is the one that the route takes.
enum TurnType : std::int32_t {
  TURN_CONTINUE = 0,
  TURN_SLIGHT_RIGHT = 1,
  TURN_RIGHT = 2,
  TURN_SHARP_RIGHT = 3,
  TURN_U_TURN = 4,
  TURN_SHARP_LEFT = 5,
  TURN_LEFT = 6,
  TURN_SLIGHT_LEFT = 7,
  TURN_ENTER_HIGHWAY_LEFT = 10,
  TURN_ENTER_HIGHWAY_RIGHT = 11,
  TURN_EXIT_LEFT = 12,
  TURN_EXIT_RIGHT = 13,
  TURN_HIGHWAY_LEFT = 14,
  TURN_HIGHWAY_RIGHT = 15,
  TURN_STAY_ON_HIGHWAY = 16,
  TURN_DESTINATION_LEFT = 17,
  TURN_DESTINATION_RIGHT = 18,
  TURN_DESTINATION = 19,
  TURN_ENTER_ROUNDABOUT = 20,
  TURN_EXIT_ROUNDABOUT = 21,
  TURN_KEEP_LEFT = 26,
  TURN_KEEP_RIGHT = 27,
  TURN_ENTER_FERRY = 50,
  TURN_EXIT_FERRY = 51,
  TURN_KEEP_MIDDLE = 61,
  TURN_SIDE_TO_MAIN_LEFT = 62,
  TURN_MAIN_TO_SIDE_LEFT = 63,
  TURN_HIGHWAY_RAMP_LEFT = 67,
  TURN_HIGHWAY_RAMP_RIGHT = 70,
  TURN_KEEP_FAR_LEFT = 76,
  TURN_KEEP_FAR_RIGHT = 77,
  TURN_WAYPOINT_LEFT = 97,
  TURN_WAYPOINT_RIGHT = 98,
  TURN_WAYPOINT = 99,
  TURN_SIDE_TO_MAIN_RIGHT = 113,
  TURN_MAIN_TO_SIDE_RIGHT = 114,
  TURN_U_TURN_OTHER_SIDE = 121,
};

// The map's road types and sub road types that guidance tells apart.
namespace road {
inline constexpr int sideRoad = 5;  // runs beside a main road
inline constexpr int minorWay = 8;  // no alternative for a driver
}  // namespace road
namespace sub {
inline constexpr int roundabout = 0;
inline constexpr int turnLink = 3;   // cuts the corner of an intersection
inline constexpr int innerLink = 4;  // crosses an intersection
inline constexpr int ramp = 5;
inline constexpr int tunnel = 11;
inline constexpr int bridge = 12;
}  // namespace sub

// Hundred-thousandths of a degree.
struct RUVADAV_POINT {
  std::int32_t latitude = 0, longitude = 0;

  bool operator==(const RUVADAV_POINT&) const = default;
};

// A street name, or a text on a sign.
struct RUVADAV_NAME {
  enum Kind : std::uint8_t { Street, Alternative, RouteNumber, ExitNumber, RoundaboutExit, PN, OD };
  enum Special : std::uint8_t { Bridge = 1, Tunnel = 2 };
  enum NameClass : std::uint8_t { NumberClass = 1, HighwayClass = 2, OtherClass = 3 };
  enum SignKind : std::uint8_t { OrdinaryExit = 1, HighwayDirection = 2, ServiceArea = 3 };

  std::string text = {};
  std::uint8_t kind = Street;
  std::uint16_t tag = 0;
  std::uint8_t special = 0;    // of names
  std::uint8_t nameClass = 0;  // of names, set by the clean-up
  std::uint8_t signKind = 0;   // of signs
  std::string text2 = {};      // these three are only carried along
  std::uint32_t value = 0;
  std::vector<std::string> parts = {};

  std::uint32_t nameBits() const {
    return tag | kind << 10 | special << 14 | (nameClass | signKind) << 18;
  }
};
using RUVADAV_SIGN = RUVADAV_NAME;
using Names = std::vector<RUVADAV_NAME>;

struct RUVADAV_LANE {
  enum Arrows { Straight = 1, Right = 2, Left = 4, OtherUTurn = 8, UTurn = 9 };

  std::uint32_t information : 14 = 0;
  std::uint32_t arrows : 16 = 0;
  std::uint32_t routeState : 2 = 0;  // 1: it leads along the route
};

struct RUVADAV_ADMIN {
  std::string country;
  std::vector<std::string> cities, states;
};

// What edges, branches and segments have in common.
struct Classified {
  std::uint8_t roadClass = ROAD_CLASS_LOCAL;

  bool isHighway() const { return roadClass == ROAD_CLASS_HIGHWAY; }
  bool isRamp() const { return roadClass == ROAD_CLASS_RAMP; }
  bool isHighwayOrRamp() const { return isHighway() || isRamp(); }
  bool isLocal() const { return roadClass == ROAD_CLASS_LOCAL; }
  bool isStreet() const { return roadClass == ROAD_CLASS_ARTERIAL || isLocal(); }
  bool isLink() const { return roadClass == ROAD_CLASS_JUNCTION; }
  bool isRoundabout() const { return roadClass == ROAD_CLASS_ROUNDABOUT; }
  bool isFerry() const { return roadClass == ROAD_CLASS_FERRY; }
  bool isRoundaboutOrFerry() const { return isRoundabout() || isFerry(); }
};

// A road that leaves the junction at the start of an edge, and that the route does not take.
struct RUVADAV_FAN : Classified {
  enum NameMatch : std::uint8_t { Nameless = 0, AsBefore = 1, AsAfter = 2, OwnName = 4 };
  enum SignMatch : std::uint8_t { NamedSign = 1, NumberedSign = 2 };

  std::uint16_t angle = 0;  // clockwise from the edge's start heading: 1 to 179 is on its right
  std::uint8_t linkKind = 0;
  std::uint8_t priority = 0;  // on the scale of an edge's functionClass
  std::uint8_t branchLanes = 0;
  std::uint8_t roadType = 0, subRoadType = 0;  // the low four bits
  std::uint16_t reach = 0;                     // degrees by which a branch ahead winds
  std::uint8_t length = 0;                     // 255: that or more
  std::uint8_t nameMatch = Nameless;
  std::uint8_t signMatch = 0;
  bool bifurcation = false, fanMarkLow = false, fanMarkHigh = false;

  bool isAllowed() const { return linkKind == LINK_ALLOWED; }
  bool isOnLeft() const { return angle > 180; }
};

// One directed road of the route.
struct RUVADAV_EDGE : Classified {
  enum Parity : std::uint8_t { NoNumbers, Even, Odd, Mixed };
  static constexpr std::uint16_t unknownHeading = 1023;

  std::uint8_t functionClass = 0;  // the map's less one: 4 is a motorway
  std::uint8_t roadType = 0, subRoadType = 0;
  std::uint8_t speedCategory = 0;  // the map's less one: 0 is the fastest
  std::uint8_t speedLimit = 0;     // km/h; 0: none
  std::uint16_t startHeading = unknownHeading, endHeading = unknownHeading;
  std::uint8_t laneCount = 0;
  std::uint8_t leftAddressParity = NoNumbers, rightAddressParity = NoNumbers;  // as driven
  std::uint8_t edgeMarks = 0;
  bool bifurcationFromPrevious = false, bifurcationToNext = false;
  bool rampOnLeft = false, rampOnRight = false;  // at the end of a highway edge
  bool tollBooth = false;                        // at its end
  bool hov = false, classMark = false, auxMark = false, leftHandTraffic = false, oneWay = false;
  bool hasJunctionView = false, afterServiceArea = false;
  std::int32_t length = 0;
  std::vector<RUVADAV_POINT> points;
  std::vector<RUVADAV_FAN> fans;
  std::vector<RUVADAV_SIGN> signs;
  Names names;  // the preferred one first
  std::vector<RUVADAV_ADMIN> admins;
  std::vector<RUVADAV_LANE> lanes;
};

// A maneuver: a run of edges, and what the driver does at its end.
struct RUVADAV_SEGMENT : Classified {
  struct Flags {
    bool tightTurn = false;      // the next maneuver follows closely
    bool hasExitNumber = false;  // among its names
    bool hov = false, classMark = false, tollBooth = false, auxMark = false;
    bool leftHandTraffic = false;
  };
  static constexpr std::uint8_t noIcon = 255;

  std::int32_t turnType = TURN_CONTINUE;
  std::uint8_t speedLimit = 0, functionClass = 0;
  std::uint8_t turnIcon = noIcon;  // of a roundabout's exit, or the number of a waypoint
  std::uint32_t length = 0;
  std::int32_t firstEdge = 0, edgeCount = 0;
  Flags segmentFlags;
  std::vector<RUVADAV_LANE> lanes;
  std::vector<RUVADAV_SIGN> signs;
  Names names;

  int endEdge() const { return firstEdge + edgeCount; }  // the first of the next segment
  int lastEdge() const { return endEdge() - 1; }
};

struct RUVADAV_CONTEXT {
  std::int32_t region = 0;  // a row of markets/Markets.cpp
  std::int32_t dataVariant = 0;
};

// The destination.
struct RUVADAV_ADDRESS {
  std::int32_t latitude = 0, longitude = 0;
  std::string houseNumber = {};
  std::string text2 = {}, text3 = {}, text4 = {}, text5 = {}, text6 = {};
  std::int32_t addressKind = 0;  // 2: no side is told
  std::int32_t addressFlags = 0;
};

using Edge = RUVADAV_EDGE;
using Edges = std::vector<Edge>;
using Fan = RUVADAV_FAN;
using Segment = RUVADAV_SEGMENT;
using Segments = std::vector<Segment>;

}  // namespace ruvadav

// The signs of an exit that the route passes.
struct RUVADAV_SIGNPOST {
  std::vector<ruvadav::RUVADAV_SIGN> signs;
  std::int32_t edgeIndex = 0;
};
