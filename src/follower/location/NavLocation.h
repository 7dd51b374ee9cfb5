#pragma once

#include <cstdint>

namespace CPNL {
struct TxLocation;
struct TxVehicleLocation;
}  // namespace CPNL

namespace Qz::DerUvo::Events {
class Position;
class VehiclePosition;
}  // namespace Qz::DerUvo::Events

namespace Qz::Navigation {

// One position fix on its way between the host, the route follower and the positioning engine.
// A plain value.
struct NavLocation {
  // What the host left out becomes "not available".
  void FromLocation(const DerUvo::Events::Position& position);

  // Neither altitude nor validity, nor the position's status.
  void FromLocation(const DerUvo::Events::VehiclePosition& position);
  void ToLocation(DerUvo::Events::VehiclePosition& position) const;

  void FromLocation(const CPNL::TxVehicleLocation& location);
  void ToLocation(CPNL::TxVehicleLocation& location) const;

  // Only coordinates, speed and heading.
  void FromLocation(const CPNL::TxLocation& location);
  void ToLocation(CPNL::TxLocation& location) const;

  // Equal in all but the accelerometer's status.
  static bool IsSameGps(const NavLocation& a, const NavLocation& b);

  // Sets the position's status by how its time compares with those of the positions that the
  // process rated before. For any thread.
  static void CheckPositionStatus(DerUvo::Events::VehiclePosition& position);

  // Moves the fix into the frame of the map; 0, or the code of a refusal, which changes nothing.
  // For the bus thread only.
  int EncryptGPS();

  double m_latitude = 0;  // degrees
  double m_longitude = 0;
  // Speed, heading, accuracy and altitude are negative when they are not available.
  float m_speed = -1;     // m/s
  float m_heading = -1;   // degrees
  int32_t m_time = 0;     // seconds since 1970
  float m_accuracy = -1;  // metres
  float m_altitude = -1;  // metres
  int32_t m_spare = 0;
  bool m_bValid = false;
  int32_t m_accelerateStatus = 0;  // AccelerateManager::Status
};

}  // namespace Qz::Navigation
