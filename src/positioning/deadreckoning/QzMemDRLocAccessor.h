#pragma once

#include <optional>
#include <string>

#include "positioning/deadreckoning/QzGPSData.h"

namespace CPNL {

// What dead reckoning knows from one run of the program to the next.
struct QzMemDRLocation {
  static constexpr double noGyroBias = 100;

  QzGPSData m_Location;
  double m_dGyroBias = noGyroBias;  // degrees per second
  QzGPSData m_Gps;                  // the last fix
  double m_dVelocityScaleFactor = 1;
};

// Keeps it in a small text file: "MemoryDRLocation/MemoryDRLocation.txt" in the base folder.
namespace QzMemDRLocAccessor {

// Replaces the file, or leaves the old one when that fails.
bool WriteMemDRLocation(const QzMemDRLocation& memory, const std::string& baseFolder);
// Nothing without a file, and for a damaged one. Of the times only the fix's own comes back.
std::optional<QzMemDRLocation> ReadMemDRLocation(const std::string& baseFolder);

}  // namespace QzMemDRLocAccessor
}  // namespace CPNL
