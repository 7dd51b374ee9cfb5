#pragma once

#include <cstdint>
#include <string>

namespace CPNL {

// How an engine is set up.
struct QzNavParameters {
  uint32_t m_nInterval = 1000;  // milliseconds between cycles
  bool m_bNavlog = false;
  std::string m_NavlogPath = {};  // folder of the navigation logs
  bool m_bGPSfilter = true;
  int32_t m_nReTileDist = 1024;    // TxNavThreshold::m_nReTileDist
  int32_t m_nThreshParam = 18;     // TxNavThreshold::m_nWaypointDist
  bool m_bRegressionMode = false;  // tiles stay, no path ahead, no hazard spots

  // Dead reckoning
  bool m_bDR = false;
  bool m_bDRLog = false;     // logs its input
  bool m_bLogRawDR = false;  // adds its uncorrected position to the navigation log
  int32_t m_nDRSetting1 = 5;
  int32_t m_nDRSpeedKph = 1;     // from this speed on a frozen position is suspicious
  bool m_bDRSetting2 = false;    // look at the position's dilution (PDOP)
  int32_t m_nDRSetting3 = 58;    // its largest plausible value
  int32_t m_nDRSetting4 = 10;    // its limit
  std::string m_DRFolder = ".";  // for its memory and its logs
  // Where it starts from until something better is known, 1e-5 degree and degrees.
  int32_t m_nStartLat = 4231419;
  int32_t m_nStartLon = -8321003;
  int32_t m_nStartHeading = 90;
};

}  // namespace CPNL
