#pragma once

#include <cstdint>

namespace CPNL {

// Units of the whole engine: coordinates and lengths in 1e-5 degree of arc (1.11316 m), speeds in
// 1e-6 degree per second (0.111316 m/s), headings in whole degrees clockwise from north.

// Where something is, and how fast it moves where to.
struct TxLocation {
  double m_nLat = 0;  // a whole number for fixes from the host
  double m_nLon = 0;
  int16_t m_nHeading = 0;  // 0 to 359, -1 when unknown
  // The same direction in degree coordinates, whose longitudes aren't shrunk by the latitude.
  int16_t m_nHeadingNoCoslat = 0;
  int16_t m_nVe = 0;  // velocity to the east
  int16_t m_nVn = 0;  // velocity to the north
  double m_nSpeed = 0;

  // Moves the position along its velocity.
  void Predict(int milliseconds);
  // Sets m_nHeadingNoCoslat. Returns the heading's quadrant.
  int AdjustHeadingwithoutCoslat();
  // Sets the velocity from speed and heading.
  void SpeedToVelocity();
  // Sets the speed from the velocity and returns it.
  int VelocityToSpeed();
  // Whether both coordinates differ by less than the distance.
  bool CloseTo(const TxLocation& other, int distance) const;
};

// When a position was taken, and how good it is.
struct TxTrack {
  int32_t m_nSecTimeTag = 0;    // seconds
  int32_t m_nIncMilliSec = 0;   // how far the fix was carried forward since it arrived
  uint32_t m_nSysMilliSec = 0;  // tick time at which it was taken
  uint16_t m_nAltitude = 0;
  uint16_t m_nErrSize = 0;          // error radius, 0xFFFF when unknown
  uint8_t m_nActualVsInferPos = 0;  // 0 measured, 1 inferred
  uint8_t m_nCompassDirection = 0;
  uint8_t m_nDimension = 0;  // 2 for a full fix
  uint8_t m_NumSats = 0;
  uint8_t m_bIsValid = 0;  // 1 for a valid measurement, 0 after a prediction
  uint8_t m_nPdop = 0;
  uint8_t m_nVdop = 0;        // tenths
  uint8_t m_nHdop = 0;        // tenths
  uint32_t m_nFixSource = 0;  // 1 for a fix of the host
  uint32_t m_nUserTag = 0;    // the host's own value

  // As a network gives it where satellites fail, such as in a tunnel.
  bool IsCoarse() const {
    constexpr int bestOfNetworks = 80, unknown = 0xFFFF;
    return m_nErrSize > bestOfNetworks && m_nErrSize != unknown;
  }
};

// Values that travel with the record for its producer.
struct TxLocationMisc {
  double m_dMisc1 = 0;
  double m_dMisc2 = 0;
  double m_dMisc3 = 0;
  uint8_t m_bMiscFlag = 0;
  double m_dMisc4 = 0;
  double m_dMisc5 = 0;
};

// A fix, and every position that the engine makes of it.
struct TxVehicleLocation : TxLocation, TxTrack, TxLocationMisc {};

}  // namespace CPNL
