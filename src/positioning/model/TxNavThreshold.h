#pragma once

#include <cstdint>

namespace CPNL {

// Every tunable limit of map matching. Speeds in 1e-6 degree per second, distances and error sizes
// in 1e-5 degree, headings in degrees.
struct TxNavThreshold {
  int32_t m_nPosThresh = 16;            // base limit of a position's distance from its road
  int32_t m_nStrictHeadingThresh = 20;  // below it a candidate on the route counts as aligned
  int32_t m_nHeadingThresh = 45;
  int32_t m_nResearchHeadingThresh = 45;  // beyond it the trajectory searches anew
  int32_t m_nCleanTileDist = 2000;        // tiles farther away are dropped
  int32_t m_nScoreMargin = 5;             // candidates this near to the best get the sort bonus
  int32_t m_nMaxTimeGap = 20;             // seconds between fixes, beyond it the search restarts
  int32_t m_nSpeedingPercent = 100;       // tolerance over a speed limit
  int32_t m_nSpeedingMinLimit = 100;      // smallest limit that the speeding test applies to
  int32_t m_nRouteStepCount = 2;          // cycles that an on-route position is held
  int32_t m_nMinForwardSearchDist = 50;
  int32_t m_nDistWeight = 50;
  int32_t m_nHeadingWeight = 50;
  int32_t m_nMarkScore = 30;  // for a candidate on the route
  int32_t m_nSortBonus = 10;
  int32_t m_nSpeedingPenalty = -30;
  int32_t m_nReTileDist = 1024;     // how far around the vehicle tiles must be present
  int32_t m_nMinHeadingSpeed = 10;  // above it headings are used
  int32_t m_nWaypointDist = 18;

  TxNavThreshold() = default;
  TxNavThreshold(const TxNavThreshold&) = default;
  TxNavThreshold& operator=(const TxNavThreshold&) = default;
  virtual ~TxNavThreshold() = default;

  virtual int GetPositionThresh(int speed, int errSize) const;
  virtual int GetMMPositionThresh(int speed, int errSize) const;
  virtual int GetHeadingThreshBySpeed(int speed) const;
};

// Widens the position's limits with the fix's speed and error and sets the heading's by speed.
struct PocketThresh : TxNavThreshold {
  int GetPositionThresh(int speed, int errSize) const override;
  int GetMMPositionThresh(int speed, int errSize) const override;
  int GetHeadingThreshBySpeed(int speed) const override;
};

}  // namespace CPNL
