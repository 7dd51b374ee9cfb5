/*
 * Writes the position memory and the sensor logs into a temporary folder and compares the files
 * byte by byte with the expected text. The memory is also read back, whole and damaged, because a
 * bad file must give no position rather than a wrong one. A log is read while it is open and again
 * after it is closed, to show when its lines reach the disk.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "positioning/deadreckoning/QzDRLogWriter.h"
#include "positioning/deadreckoning/QzMemDRLocAccessor.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace CPNL {
namespace {

using namespace QzMemDRLocAccessor;

class DRFiles : public testing::Test {
 protected:
  const support::TemporaryFolder folder_;
  const std::string memory_ = folder_.path("MemoryDRLocation/MemoryDRLocation.txt");
  // The fields are time, latitude, longitude, heading, one left at zero and gyro bias, then fix
  // time, latitude, longitude, heading, another zero and the velocity factor.
  const std::string line_ =
      "5000,10.0000000,20.0000000,90.000000,0.000000,0.012000,1001,10.0000100,20.0000200,"
      "88.000000,0.000000,1.030000\n";
};

TEST_F(DRFiles, MemoryComesBack) {
  QzMemDRLocation memory;
  memory.m_Location.m_nTimeTag = 5000;
  memory.m_Location.m_dLat = 10;
  memory.m_Location.m_dLon = 20;
  memory.m_Location.m_dHeading = 90;
  memory.m_dGyroBias = 0.012;
  memory.m_Gps.m_nFixTime = 1001;
  memory.m_Gps.m_dLat = 10.00001;
  memory.m_Gps.m_dLon = 20.00002;
  memory.m_Gps.m_dHeading = 88;
  memory.m_dVelocityScaleFactor = 1.03;
  ASSERT_TRUE(WriteMemDRLocation(memory, folder_.path()));
  EXPECT_EQ(support::readFile(memory_), line_);

  const auto read = ReadMemDRLocation(folder_.path());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->m_Location.m_dLon, 20);
  // The location's time is written as 5000 but comes back as 0, whereas the fix time is restored.
  EXPECT_EQ(read->m_Location.m_nTimeTag, 0u);
  EXPECT_EQ(read->m_dGyroBias, 0.012);
  EXPECT_EQ(read->m_Gps.m_nFixTime, 1001u);
  EXPECT_EQ(read->m_dVelocityScaleFactor, 1.03);
}

TEST_F(DRFiles, DamagedMemoryIsNone) {
  EXPECT_FALSE(ReadMemDRLocation(folder_.path())) << "no file";
  // Among these are a latitude of 95, a longitude of 181, a letter in a number, a factor of 0 and
  // a line of ten fields. One bad field rejects the whole line.
  for (const char* line :
       {"", "5000", "1,95,20,0,0,0,1,10,20,0,0,1", "1,10,20,0,0,0,1,10,181,0,0,1",
        "1,10,20,0,0,x,1,10,20,0,0,1", "1,10,20,0,0,0,1,10,20,0,0,0", "1,10,20,0,0,0,1,10,20,0"}) {
    support::writeFile(memory_, line);
    EXPECT_FALSE(ReadMemDRLocation(folder_.path())) << line;
  }
  // Cutting at the last comma leaves eleven fields, the fewest that are accepted, and the factor
  // then defaults to 1.
  support::writeFile(memory_, line_.substr(0, line_.rfind(',')));
  const auto old = ReadMemDRLocation(folder_.path());
  ASSERT_TRUE(old) << "older files have no factor";
  EXPECT_EQ(old->m_dVelocityScaleFactor, 1);

  support::feedDamaged(line_, [this](const std::string& damaged) {
    support::writeFile(memory_, damaged);
    const auto read = ReadMemDRLocation(folder_.path());
    // Damage may go unnoticed, but a latitude that is accepted has to be possible; a rejected line
    // counts as the default location.
    EXPECT_LE(std::abs(read.value_or(QzMemDRLocation()).m_Location.m_dLat), 90);
  });
}

TEST_F(DRFiles, LogsWriteInBlocksAndLoseNothing) {
  std::string path;
  {
    QzDRLogWriter log("input data", true, folder_.path());
    // The file name has a part the test does not foretell, so the path is taken from the folder's
    // first entry.
    path = std::filesystem::directory_iterator(folder_.path("MemoryDRLocation"))->path().string();
    EXPECT_TRUE(path.find("/input data[") != std::string::npos && path.ends_with("-000].txt"));

    TxVehicleLocation fix;
    // This is beyond a signed 32-bit number, so the expected line also shows that the time is
    // written unsigned.
    fix.m_nSysMilliSec = 4000000000;
    fix.m_nLat = 4800000;
    fix.m_nLon = -1100000;
    // The log cuts the speed to 12 and does not round it to 13.
    fix.m_nSpeed = 12.9;
    fix.m_NumSats = 8;
    fix.m_nDimension = 2;
    fix.m_nSecTimeTag = 77;
    log.WriteGPSData(fix);
    log.WriteYawData(0.5, 1200);
    log.WriteVssData(50, 1200);
    // The last two arguments change places in the line, which reads 3,999,1.
    log.WriteGearData(3, 1, 999);
    QzGPSData track;
    track.m_dLat = 10.5;
    log.WriteBatchLog(track);
    log.WriteBatchLog(track, DR_CALIB_MATCH);
    // Nothing is on disk yet; the lines arrive when the log is destroyed at the end of this block.
    EXPECT_EQ(support::readFile(path), "");
  }
  const std::string lines =
      "<gps>,4000000000,4800000.00,-1100000.00,0,12,0,0,0,8,0,2,77,<gps>\n"
      "<yaw>,1200,0.500000,<yaw>\n"
      "<vss>,1200,50.000000,<vss>\n"
      "<gear>,3,999,1,<gear>\n"
      "0,10.5000000,0.0000000,0.000000,0.000000, 0\n"
      "0,10.5000000,0.0000000,0.000000,0.000000, 0, type=2\n";
  EXPECT_EQ(support::readFile(path), lines);
}

}  // namespace
}  // namespace CPNL
