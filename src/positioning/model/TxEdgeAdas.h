#pragma once

#include <cstdint>
#include <vector>

#include "positioning/model/TxIndex.h"

namespace CPNL {

// What the map knows about an edge for driver assistance. Most edges have none. Only the electronic
// horizon reads it. "Along" and "against" are meant to the edge's digitised direction.
struct TxEdgeAdas {
  // A missing curvature, heading or slope.
  static constexpr int32_t noValue = 91000;

  struct SpeedLimit {
    uint16_t m_nValue = 0;
    uint8_t m_nDirection = 0;  // 1 along, 2 against, 3 both
    uint8_t m_nType = 0;
  };
  struct SpecialSpeedLimit {
    uint8_t m_nValue = 0;
    uint8_t m_nDirection = 0;  // as above
    uint8_t m_nType = 0;
    std::vector<uint8_t> m_vLocalTime;
    std::vector<uint8_t> m_vTimeDomain;  // empty: always in force

    void clear() { *this = SpecialSpeedLimit(); }
  };
  struct RestrictionItem {
    int32_t m_nId = 0;
    uint8_t m_nType = 0;
    bool m_bNotAlong = false;
    bool m_bNotAgainst = false;
    std::vector<uint8_t> m_vLocalTime;
    std::vector<uint8_t> m_vTimeDomain;  // empty: always in force
  };
  struct CHSData {
    int32_t m_nCurvature = noValue;
    int32_t m_nHeading = noValue;  // 1.417 degrees
    int32_t m_nSlope = noValue;
  };
  // The values at one end of the edge, on the way to one connected edge.
  struct NodeCHS : CHSData {
    TxIndex m_Index;
    int32_t m_nValue = 0;
  };
  struct TrafficSign {
    uint8_t m_nValue = 0;
    uint8_t m_nType = 0;
  };
  struct SpeedSign {
    uint16_t m_nValue = 0;
    uint8_t m_nDirection = 0;
  };

  uint8_t m_nMapYear = 0;
  uint8_t m_nMapQuarter = 0;
  uint8_t m_nMapProvider = 0;
  uint8_t m_nLanesAlong = 0;
  uint8_t m_nLanesAgainst = 0;
  uint8_t m_nTunnel = 0;
  uint8_t m_nFOW = 0;  // form of way
  uint8_t m_nFRC = 0;  // functional road class
  bool m_bSpeedUnits = false;
  uint8_t m_nRT = 0;
  uint8_t m_nRST = 0;
  uint16_t m_nRegion = 0;
  bool m_bDrivingSide = false;
  uint8_t m_nBridge = 0;
  uint8_t m_nDividedRoad = 0;
  uint8_t m_nComplexIntersection = 0;
  uint8_t m_nBuiltUpArea = 0;
  uint16_t m_nCountry = 0;
  uint8_t m_nClassCode = 0;  // 7 bits
  uint32_t m_nFlagWord = 0;  // bits 0 to 9: a value, 1023 for none; from bit 10 on: RNT

  // Bits 10 to 19 of the flag word: the class of the road's number, 0 for none.
  uint16_t RNT() const { return m_nFlagWord >> 10 & 0x3FF; }

  std::vector<SpeedLimit> m_vSpeedLimits;
  std::vector<SpecialSpeedLimit> m_vSpecialSpeedLimits;
  std::vector<uint8_t> m_vRoadAccessibility;  // one byte a connection
  std::vector<CHSData> m_vCHS;                // one for each inner shape point
  std::vector<NodeCHS> m_vHeadCHS;
  std::vector<NodeCHS> m_vTailCHS;
  std::vector<TrafficSign> m_vTrafficSigns1;      // along
  std::vector<TrafficSign> m_vTrafficSigns2;      // against
  std::vector<RestrictionItem> m_vRestrictions1;  // manoeuvres along
  std::vector<RestrictionItem> m_vRestrictions2;  // manoeuvres against
  std::vector<RestrictionItem> m_vRestrictions3;  // status
  std::vector<RestrictionItem> m_vRestrictions4;  // direction of flow
  std::vector<SpeedSign> m_vSpeedSigns;
};

}  // namespace CPNL
