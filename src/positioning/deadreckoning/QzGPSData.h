#pragma once

#include <cstdint>

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// A position in the units of dead reckoning: degrees, metres per second. Its time tag, like those
// of the samples below, is in milliseconds of the clock that they all share.
struct QzGPSData {
  uint32_t m_nTimeTag = 0;
  uint32_t m_nFixTime = 0;  // seconds
  double m_dLat = 0;
  double m_dLon = 0;
  double m_dHeading = 0;
  double m_dSpeed = 0;
  double m_dVn = 0;  // velocity to the north
  double m_dVe = 0;  // velocity to the east
  double m_dHdop = 0;
  double m_dPdop = 0;
  int32_t m_nNumSats = 0;
  uint8_t m_nInferPos = 0;   // 0 for a measured position
  uint8_t m_nDimension = 0;  // 2 for a full fix

  void Set(const TxVehicleLocation& location);
  void SpeedToEastNorth();
  void EastNorthToSpeed();

  // Positions at 0/0 stand for none.
  bool HasPosition() const;
  // Whether satellites and horizontal dilution are good.
  bool HasGoodSignal() const;
  bool IsValid() const;
  // With checkPdop a dilution from 0 to pdopMax decides alone.
  bool IsValid(bool checkPdop, int pdopMax, int pdopLimit) const;
};

// Metres on a flat plane.
double GetDistOfTwoPoints(const QzGPSData& a, const QzGPSData& b);
// 1e-5 degree.
double DistanceInUnits(const QzGPSData& a, const QzGPSData& b);

// A sample of the wheels' speed.
struct QzVssData {
  uint32_t m_nTimeTag = 0;
  double m_dVelocity = 0;  // metres per second
  double m_dVe = 0;
  double m_dVn = 0;

  void Update(double kilometresPerHour, uint32_t time);
  void ConvertSpeedToEastNorth(double heading, bool reverse);
};

// A sample of the gyroscope.
struct QzYawData {
  uint32_t m_nTimeTag = 0;
  double m_dWk = 0;  // degrees per second, positive clockwise

  void Update(double radiansPerSecond, uint32_t time);
  void CorrectHeadingRate(double bias) { m_dWk -= bias; }
  // The heading after so long a turn at this rate.
  double CalculateHeading(double heading, int milliseconds) const;
};

struct QzGearData {
  uint32_t m_nGear = 0;
  uint32_t m_nTimeTag = 0;

  bool IsReverse() const { return m_nGear == 1; }
};

}  // namespace CPNL
