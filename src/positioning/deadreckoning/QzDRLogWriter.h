#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "positioning/deadreckoning/QzDRCalibType.h"
#include "positioning/deadreckoning/QzGPSData.h"
#include "positioning/log/LogFile.h"

namespace CPNL {

// The folder of dead reckoning's files, with a "/" at its end.
std::string GetMemoryDRFolder(const std::string& baseFolder);

// A log of dead reckoning's input or of one of its tracks, one line a sample, for tuning and
// replays. For one thread at a time. Every write does nothing while the log is off.
class QzDRLogWriter {
 public:
  QzDRLogWriter(std::string_view name, bool on, const std::string& baseFolder = ".");

  // Input as the host gave it.
  void WriteGPSData(const TxVehicleLocation& fix);
  void WriteYawData(double radiansPerSecond, uint32_t time);
  void WriteVssData(double kilometresPerHour, uint32_t time);
  void WriteGearData(uint32_t number, uint32_t gear, uint32_t tick);

  void WriteBatchLog(const QzGPSData& record);
  void WriteBatchLog(const QzGPSData& record, QzDRCalibType type);

 private:
  LogFile m_File;
};

}  // namespace CPNL
