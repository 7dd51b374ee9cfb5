#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/geometry/BinBandHull.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/records/HouseNumber.h"

namespace Qz::MapDb {

// How a road may be travelled: bit 0 forward, bit 1 backward.
struct TrafficFlowInfo {
  uint8_t flow = 3;
  bool throughTraffic = true;
  bool hov = false;
};

enum class StreetNameType : uint32_t { OfficialName = 1, RouteNumber = 2, AlternateName = 3 };

struct NAV_StreetName {
  StreetNameType type;
  std::string name;
};

// A camera on a road; what is not known is -1.
struct SpeedCamera {
  int32_t longitude = BinPoint::maxX + 1;  // millionths of a degree
  int32_t latitude = BinPoint::maxY + 1;
  int32_t angle = -1;
  int32_t speedLimit = -1;
  int32_t speedCategory = -1;
};

// Single attributes of features. Each function reads through the caller's reader, on its thread.
// Vectors are copies; a pointer leads into the reader's value and lasts until the reader reads that
// attribute again. A feature that lacks the attribute gives what the comment says, or leaves the
// vector as it was. The type is the feature's own.
namespace OrvikHelperEx {

// The value of a feature's attribute, null when there is none of that family.
template <typename Family>
Family* GetAttr(const FeatureId& id, const FeatType& type, const char* name, OrvikReader* reader) {
  return ReadAttr<Family>(reader, id, reader->GetAttrId(type, name));
}

int32_t GetSpeedCategory(const FeatureId&, const FeatType&, OrvikReader*);  // 255
int32_t GetRoadType(const FeatureId&, const FeatType&, OrvikReader*);       // 255
int32_t GetRoadSubType(const FeatureId&, const FeatType&, OrvikReader*);    // 255
uint32_t GetSpeed(const FeatureId&, const FeatType&, OrvikReader*);         // 0
int32_t GetFeatureFc(const FeatureId&, const FeatType&, OrvikReader*);      // -1
// Class 1 becomes 2 for all but slow roads; -1.
int32_t GetOptimizedFeatureFc(const FeatureId&, const FeatType&, OrvikReader*);
// The class that a road takes over from those it connects.
int32_t GetMinConnectRoadFc(const DirectedEdgeId&, int32_t functionClass, OrvikReader*);
int32_t GetPromoteFc(const FeatureId&, OrvikReader*);
// In seconds; 0.
double GetTravelTime(const FeatureId&, int32_t length, const FeatType&, OrvikReader*);
double GetShortcutTravelTime(const FeatureId&, const FeatType&, int32_t length, OrvikReader*);
int32_t CalcSpeedCategory(double speed);

int32_t GetFeatureLength(const FeatureId&, const FeatType&, OrvikReader*);               // -1
int32_t GetFeatureAngle(const FeatureId&, const FeatType&, OrvikReader*, bool forward);  // -1
uint32_t GetTunnelLength(const FeatureId&, const FeatType&, OrvikReader*);               // 0
uint32_t GetBridgeLength(const FeatureId&, const FeatType&, OrvikReader*);               // 0
uint32_t GetFreewayLength(const FeatureId&, const FeatType&, OrvikReader*);              // 0

// False when it is not known.
bool IsShortcutContainTolls(const FeatureId&, const FeatType&, OrvikReader*);
bool IsShortcutContainFerries(const FeatureId&, const FeatType&, OrvikReader*);
bool IsShortcutContainUnpavedRoad(const FeatureId&, const FeatType&, OrvikReader*);
bool IsShortcutIntersection(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureContainFerries(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureContainTolls(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureUnpavedRoad(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureTypeTunnel(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureTypeBridge(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureTypeFreeway(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureContainPartialPolyLine(const FeatureId&, const FeatType&, OrvikReader*);
bool IsFeatureHasRestriction(const FeatureId&, const FeatType&, OrvikReader*);
uint32_t GetSCDriveSideFlag(const FeatureId&, const FeatType&, OrvikReader*);  // 0
uint8_t GetDriveSideFlag(const FeatureId&, const FeatType&, OrvikReader*);     // 0

bool IsShortcut(const FeatureId&, OrvikReader*);
bool IsBaseEdge(const FeatureId&, OrvikReader*);

// Names. The first one of a road: by official name, route number, then alternate name.
const char* GetStreetNameEx(const FeatureId&, const FeatType&, OrvikReader*);  // ""
// Appends all of them in this order; their number.
uint32_t GetStreetNameEx(const FeatureId&, const FeatType&, std::vector<NAV_StreetName>&,
                         OrvikReader*);
// These append the streets by official name, the second one also those by alternate name; their
// number, -1 for none.
int32_t GetStreetONAddress(const FeatureId&, const FeatType&, std::vector<StreetAddressEx>&,
                           OrvikReader*);
int32_t GetStreetAddress(const FeatureId&, const FeatType&, std::vector<StreetAddressEx>&,
                         OrvikReader*);

std::string GetDoorNum(const FeatureId&, const FeatType&, OrvikReader*);  // of a place

// Links. The number of the shortcut's edges, whose first one the pointer names.
uint32_t GetDownlinks(const FeatureId&, const FeatType&, OrvikReader*, const DirectedEdgeId**);
uint32_t GetBaseDownlinks(const FeatureId&, const FeatType&, OrvikReader*, const DirectedEdgeId**);
// The status is 0 without a shortcut.
void GetBaseEdgeUpLink(const FeatureId&, const FeatType&, uint8_t& status, FeatureId& uplink,
                       OrvikReader*);
// The next edge around the road's end, as a road refers to it.
bool GetEdgeRef(const FeatureId&, DirectedEdgeId&, bool forward, OrvikReader*);
// The other edges of the node that the edge leads to; their number.
constexpr size_t mostConnectedEdges = 16;
uint32_t GetConnectedEdges(const DirectedEdgeId&, std::array<DirectedEdgeId, mostConnectedEdges>&,
                           OrvikReader*);

// Directions. An edge that is travelled backward has its flow turned round.
uint8_t GetReverseTrafficFlow(uint8_t flow);
TrafficFlowInfo GetFeatureTrafficFlow(const FeatureId&, const FeatType&, OrvikReader*);
TrafficFlowInfo GetDirectedEdgeTrafficFlow(const DirectedEdgeId&, const FeatType&, OrvikReader*);
uint8_t GetTrafficDirectionFlow(const DirectedEdgeId&, const RouteAttrsValue& record);

// Guidance.
int32_t GetLaneNumber(const FeatureId&, const FeatType&, OrvikReader*);                 // 0
int32_t GetRoadSpeedLimit(const DirectedEdgeId&, OrvikReader*);                         // -1
void GetRoadSpeedLimit(const FeatureId&, OrvikReader*, std::vector<SpeedLimit>&);       // in front
uint32_t GetTollBooth(const FeatureId&, OrvikReader*, std::vector<TBInfo>&);            // number
uint32_t GetBF(const FeatureId&, const FeatType&, OrvikReader*, std::vector<BFInfo>&);  // number
void GetTrafficSignal(const FeatureId&, const FeatType&, OrvikReader*, std::vector<TSInfo>&);
void GetJunctionView(const FeatureId&, const FeatType&, OrvikReader*,
                     std::vector<JunctionViewInfo>&);
void GetLaneConnectivity(const FeatureId&, const FeatType&, OrvikReader*, std::vector<LCInfo>&);
uint32_t GetSignPostRelationShip(const FeatureId&, const FeatType&, const SRInfo**, OrvikReader*);
void GetRawTMCId(const DirectedEdgeId&, const FeatType&, OrvikReader*, std::vector<TmcId>&);
void GetSpeedCamera(const FeatureId&, const FeatType&, OrvikReader*, std::vector<SpeedCamera>&);
// These two empty the vector first.
void GetLaneInfo(const FeatureId&, const FeatType&, OrvikReader*, std::vector<LaneInformation>&);
void GetLaneDivider(const FeatureId&, const FeatType&, OrvikReader*, std::vector<uint8_t>&);
// The records at the road's two ends. Those of an edge replace what the vector held, and end 0 is
// where the edge begins as it is travelled.
void GetFeatureGsInfos(const FeatureId&, std::vector<GSInfo>&, const FeatType&, OrvikReader*);
void GetDirectedEdgeGsInfos(const DirectedEdgeId&, std::vector<GSInfo>&, const FeatType&,
                            OrvikReader*);
void GetFeatureCtInfos(const FeatureId&, std::vector<CTInfo>&, const FeatType&, OrvikReader*);
void GetDirectedEdgeCtInfos(const DirectedEdgeId&, std::vector<CTInfo>&, const FeatType&,
                            OrvikReader*);

// Shapes. False, and the point as it was, without a line.
bool GetShapeLineFirstPoint(const FeatureId&, const FeatType&, BinPoint&, OrvikReader*);
bool GetShapeLineLastPoint(const FeatureId&, const FeatType&, BinPoint&, OrvikReader*);
bool GetEndPoint(const FeatureId&, bool last, BinPoint&, OrvikReader*);
// These append the points, the third one in the order in which the edge is travelled; their number,
// -1 for a line of less than two. The third one gives 0 for features that are no lines.
int32_t GetShapePoints(const FeatureId&, const FeatType&, std::vector<BinPoint>&, OrvikReader*);
int32_t GetShapePoints(const FeatureId&, std::vector<BinPoint>&, OrvikReader*);  // of a road
int32_t GetDirectedEdgeShapePoints(const DirectedEdgeId&, std::vector<BinPoint>&, const FeatType&,
                                   OrvikReader*);
// Replaces the points; their number, -1 for none.
int32_t GetShapeRingPoints(const FeatureId&, const FeatType&, std::vector<BinPoint>&, OrvikReader*);

// Areas. The tags by which queries over an area choose its files: the names of the provinces there,
// with a comma behind each. Unchanged when provinces have no names.
void GetTagsByRect(const BinRectangle&, std::string& tags, OrvikReader*);
void GetTagsByBandHull(const BinBandHull&, std::string& tags, OrvikReader*);
// Appends the roads in a square around a place.
void QueryBaseEdges(const BinPoint& centre, int32_t halfSize, std::vector<FeatureId>&,
                    OrvikReader*);

// Appends the edges [first, last) as they are travelled the other way. Throws std::out_of_range
// when there are not as many.
void ReverseDirectedEdges(const std::vector<DirectedEdgeId>& edges, size_t first, size_t last,
                          std::vector<DirectedEdgeId>& out);

}  // namespace OrvikHelperEx
}  // namespace Qz::MapDb
