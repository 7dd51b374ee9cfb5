/*
 * Saves the last place, the gyroscope's bias, the last fix and the speed factor as one line of
 * numbers between commas, and reads them back. Writing and reading both depend on the order in
 * Field, which gives each number its place in the line. Reading stops at the first bad number,
 * needs all fields before ScaleFactor, and returns the record whole or not at all.
 */
#include "positioning/deadreckoning/QzMemDRLocAccessor.h"

#include <charconv>
#include <cmath>
#include <string_view>
#include <vector>

#include "foundation/util/Util.h"
#include "positioning/deadreckoning/QzDRLogWriter.h"
#include "positioning/log/LogText.h"
#include "positioning/log/QzCommonFunc.h"

namespace CPNL::QzMemDRLocAccessor {

namespace {

// The order is the file format, and WriteMemDRLocation lists its values in the same one.
// ScaleFactor also serves as the count of fields that must be there, 11, so a new field belongs
// after it.
enum Field {
  TimeTag,
  Lat,
  Lon,
  Heading,
  Speed,
  GyroBias,
  GpsTime,
  GpsLat,
  GpsLon,
  GpsHeading,
  GpsSpeed,
  ScaleFactor,  // older files have none
};

std::string PathIn(const std::string& baseFolder) {
  return GetMemoryDRFolder(baseFolder) + "MemoryDRLocation.txt";
}

// The numbers up to the first field that isn't one.
std::vector<double> ReadNumbers(std::string_view line) {
  std::vector<double> numbers;
  const char* at = line.data();
  const char* const end = at + line.size();
  for (double number = 0; at < end; ++at) {
    const auto [rest, error] = std::from_chars(at, end, number);
    // The line "1.5,2x,3" gives only 1.5, since neither a comma nor the end follows the 2.
    // Infinity and NaN parse as numbers and need their own check.
    if (error != std::errc() || !std::isfinite(number) || (rest < end && *rest != ',')) break;
    numbers.push_back(number);
    at = rest;
    if (at == end) break;
  }
  return numbers;
}

bool IsOnEarth(const QzGPSData& place) {
  return std::abs(place.m_dLat) <= 90 && std::abs(place.m_dLon) <= 180;
}

}  // namespace

bool WriteMemDRLocation(const QzMemDRLocation& memory, const std::string& baseFolder) {
  using LogText::Decimals;
  const QzGPSData& location = memory.m_Location;
  const QzGPSData& gps = memory.m_Gps;
  QzCommonFunc::CreateDir(GetMemoryDRFolder(baseFolder));
  return Qz::Common::Util::ReplaceFileAtPath(
      PathIn(baseFolder),
      LogText::List(location.m_nTimeTag, Decimals{location.m_dLat, 7}, Decimals{location.m_dLon, 7},
                    Decimals{location.m_dHeading, 6}, Decimals{location.m_dSpeed, 6},
                    Decimals{memory.m_dGyroBias, 6}, gps.m_nFixTime, Decimals{gps.m_dLat, 7},
                    Decimals{gps.m_dLon, 7}, Decimals{gps.m_dHeading, 6}, Decimals{gps.m_dSpeed, 6},
                    Decimals{memory.m_dVelocityScaleFactor, 6}) +
          "\n");
}

std::optional<QzMemDRLocation> ReadMemDRLocation(const std::string& baseFolder) {
  const std::string content = Qz::Common::Util::ReadFileFromPath(PathIn(baseFolder));
  const std::vector<double> numbers =
      ReadNumbers(std::string_view(content).substr(0, content.find('\n')));
  if (numbers.size() < ScaleFactor) return std::nullopt;

  QzMemDRLocation memory;
  memory.m_Location.m_dLat = numbers[Lat];
  memory.m_Location.m_dLon = numbers[Lon];
  memory.m_Location.m_dHeading = numbers[Heading];
  memory.m_Location.m_dSpeed = numbers[Speed];
  // A stored 100 reads back as exactly 100, which the comparison with noGyroBias in ProcessZup
  // relies on.
  memory.m_dGyroBias = numbers[GyroBias];
  memory.m_Gps.m_nFixTime = static_cast<uint32_t>(numbers[GpsTime]);
  memory.m_Gps.m_dLat = numbers[GpsLat];
  memory.m_Gps.m_dLon = numbers[GpsLon];
  memory.m_Gps.m_dHeading = numbers[GpsHeading];
  memory.m_Gps.m_dSpeed = numbers[GpsSpeed];
  // A line of 11 numbers keeps the default of 1, which stands for no known factor.
  if (numbers.size() > ScaleFactor) memory.m_dVelocityScaleFactor = numbers[ScaleFactor];

  // A single value out of range drops the whole record, the bias included.
  const bool sound = IsOnEarth(memory.m_Location) && IsOnEarth(memory.m_Gps) &&
                     numbers[GpsTime] >= 0 && numbers[GpsTime] <= UINT32_MAX &&
                     memory.m_dVelocityScaleFactor > 0;
  return sound ? std::optional(memory) : std::nullopt;
}

}  // namespace CPNL::QzMemDRLocAccessor
