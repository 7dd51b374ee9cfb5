#include "positioning/deadreckoning/QzDRLogWriter.h"

#include "positioning/log/LogText.h"
#include "positioning/log/QzCommonFunc.h"

namespace CPNL {

using LogText::Decimals;
using LogText::Join;
using LogText::List;

namespace {

constexpr size_t block = 1024;

std::string MakePath(std::string_view name, const std::string& baseFolder) {
  const std::string folder = GetMemoryDRFolder(baseFolder);
  QzCommonFunc::CreateDir(folder);
  return Join(folder, name, QzCommonFunc::GetDateTimeName(), ".txt");
}

std::string TrackLine(const QzGPSData& record) {
  return List(record.m_nTimeTag, Decimals{record.m_dLat, 7}, Decimals{record.m_dLon, 7},
              Decimals{record.m_dHeading, 6}, Decimals{record.m_dSpeed, 6}) +
         Join(", ", record.m_nFixTime);
}

}  // namespace

std::string GetMemoryDRFolder(const std::string& baseFolder) {
  return baseFolder + "/MemoryDRLocation/";
}

QzDRLogWriter::QzDRLogWriter(std::string_view name, bool on, const std::string& baseFolder)
    : m_File(on ? LogFile(MakePath(name, baseFolder), block) : LogFile()) {}

void QzDRLogWriter::WriteGPSData(const TxVehicleLocation& fix) {
  if (!m_File.IsOpen()) return;
  m_File.Write(List("<gps>", fix.m_nSysMilliSec, Decimals{fix.m_nLat, 2}, Decimals{fix.m_nLon, 2},
                    fix.m_nAltitude, static_cast<int32_t>(fix.m_nSpeed), fix.m_nHeading,
                    fix.m_nHdop, fix.m_nVdop, fix.m_NumSats, fix.m_nActualVsInferPos,
                    fix.m_nDimension, fix.m_nSecTimeTag, "<gps>\n"));
}

void QzDRLogWriter::WriteYawData(double radiansPerSecond, uint32_t time) {
  if (!m_File.IsOpen()) return;
  m_File.Write(List("<yaw>", time, Decimals{radiansPerSecond, 6}, "<yaw>\n"));
}

void QzDRLogWriter::WriteVssData(double kilometresPerHour, uint32_t time) {
  if (!m_File.IsOpen()) return;
  m_File.Write(List("<vss>", time, Decimals{kilometresPerHour, 6}, "<vss>\n"));
}

void QzDRLogWriter::WriteGearData(uint32_t number, uint32_t gear, uint32_t tick) {
  if (!m_File.IsOpen()) return;
  m_File.Write(List("<gear>", number, tick, gear, "<gear>\n"));
}

void QzDRLogWriter::WriteBatchLog(const QzGPSData& record) {
  if (m_File.IsOpen()) m_File.Write(TrackLine(record) + "\n");
}

void QzDRLogWriter::WriteBatchLog(const QzGPSData& record, QzDRCalibType type) {
  if (m_File.IsOpen())
    m_File.Write(Join(TrackLine(record), ", type=", static_cast<int32_t>(type), "\n"));
}

}  // namespace CPNL
