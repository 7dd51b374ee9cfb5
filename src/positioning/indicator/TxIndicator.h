#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <vector>

#include "positioning/model/Mode.h"
#include "positioning/model/TxEdge.h"
#include "positioning/model/TxStreetName.h"
#include "positioning/model/TxVehicleLocation.h"
#include "positioning/route/TxOnRoute.h"

namespace CPNL {

// An alert point ahead of the vehicle.
struct HazardSpotIndi {
  int32_t m_nDistance = 0;
  TxHazardSpot m_Spot;

  bool operator<(const HazardSpotIndi& other) const;
};

// A message of the electronic horizon.
struct EHMessageIndi {
  int32_t m_nType = 0;
  int32_t m_nQualifier = 0;
  uint64_t m_nMessage = 0;
};

// The road that the vehicle is matched to.
struct QzMatIndicator {
  static constexpr int32_t noBifurcation = std::numeric_limits<int32_t>::max();

  TxLocation m_Location;  // on the road, with its heading and the fix's speed
  int64_t m_nTileID = 0;  // -1 while no edge is matched
  int32_t m_nEdgeID = 0;  // in its tile, or the edge's number in its route segment
  TxIndex m_FeatureID;
  TxEdgeAttribute m_Attribute;
  int32_t m_nSpeedLimit = 0;  // in the direction of travel
  TxMultiStreetName m_StreetName;
  int32_t m_nDistToNextBifurcation = noBifurcation;
  int32_t m_nDistFromLastBifurcation = noBifurcation;
  std::vector<HazardSpotIndi> m_vSegmentHazardSpots;  // those of the current route segment
  std::vector<HazardSpotIndi> m_vHazardSpots;
  double m_dPositionConfidence = 0;
  double m_dMMProbability = 0;  // 0 to 1
  double m_dMMConfidence = 0;
  bool m_bUserSelected = false;  // the user chose this road in this cycle

  // Takes names, attributes, speed limit and place from a position on a route, if it has an edge.
  void Read(const TxOnRoute& position);
};

// What dead reckoning learns of the match.
struct QzDRFeedback {
  double m_dLat = 0;
  double m_dLon = 0;
  int16_t m_nHeading = 0;
  int32_t m_nSpeed = 0;
  float m_fReserved = -1000;
  bool m_bRoadClass6 = false;
  int16_t m_nConfidence = 6;   // 0 to 6, lower is better
  int16_t m_nProbability = 0;  // 0 to 30
  bool m_bOnRoute = false;
  bool m_bFallback = false;  // there was no candidate to rate
  int16_t m_nReserved2 = 0;
  double m_dDistFromBifurcation = 0;
};

enum UNITS : int32_t { UNITS_METRIC = 0, UNITS_USCUSTOMARY = 1 };

// What the engine found in a cycle. The engine's thread writes it under the lock of its user; read
// it there or in GotNotification.
struct TxIndicator {
  int32_t m_nNeMode = 0;    // NeMode
  int32_t m_NavStatus = 0;  // NavStatus
  TxVehicleLocation m_RawLocation;
  TxVehicleLocation m_DRFixLocation;
  TxVehicleLocation m_VehicleLocation;  // the matched place, or the fix where nothing matches
  int32_t m_nGPSSignal = 0;             // 0 to 10
  TxOnRoute m_OnRoute;
  QzMatIndicator m_MatIndicator;
  QzDRFeedback m_DRFeedback;
  std::vector<EHMessageIndi> m_vEHMessages;      // of this cycle
  std::vector<EHMessageIndi> m_vEHMessageQueue;  // of all cycles; whoever reads them empties it

  // Appends a distance of the engine's unit as text, as in "450 m" and "1.2 mi".
  static void GetDisplayableDist(int distance, std::string& out, int units);
};

}  // namespace CPNL
