/*
 * Tests log-line formatting, the breakdown of UTC seconds into calendar fields, and the creation
 * of folders and files beneath a temporary folder.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "positioning/log/QzCommonFunc.h"
#include "support/TemporaryFolder.h"

namespace CPNL {
namespace {

TEST(CommonFunc, CutsLongLines) {
  EXPECT_EQ(QzCommonFunc::PrintToString("%d m", 5), "5 m\n");
  const std::string most(511, 'x');
  EXPECT_EQ(QzCommonFunc::PrintToString("%s", most.c_str()), most + "\n");
  // 511 characters still fit; of 512, the first 508 stay and three dots bring the line back to 511
  // before the newline.
  EXPECT_EQ(QzCommonFunc::PrintToString("%sx", most.c_str()), std::string(508, 'x') + "...\n");
}

TEST(CommonFunc, TellsDatesThatDoNotFitThirtyTwoBits) {
  QzTime time;
  // These seconds exceed the signed 32-bit maximum of 2147483647.
  QzCommonFunc::GetCurrentUTCTime(4'107'546'061, time);
  EXPECT_EQ(std::tuple(time.m_nYear, time.m_nMonth, time.m_nDay, time.m_nHour, time.m_nMinute,
                       time.m_nSecond, time.m_nWeekday),
            std::tuple(2100, 3, 1, 1, 1, 1, 1));
}

TEST(CommonFunc, MakesFoldersAndFilesInThem) {
  const support::TemporaryFolder folder;
  // One level at a time: a is missing, so b can't be made.
  EXPECT_FALSE(QzCommonFunc::CreateDir(folder.path("a/b")));
  EXPECT_TRUE(QzCommonFunc::CreateMultipleDirectory(folder.path("a/b/c/")));
  EXPECT_FALSE(QzCommonFunc::CreateMultipleDirectory(folder.path("a/b/c"))) << "is there";

  const std::filesystem::path file = folder.path("a/b/c/file");
  std::FILE* opened = QzCommonFunc::wfopen(file.wstring().c_str(), L"w");
  ASSERT_TRUE(opened);
  std::fclose(opened);
  EXPECT_TRUE(std::filesystem::exists(file));
  // A name of 600 characters gives null instead of a file.
  EXPECT_FALSE(QzCommonFunc::wfopen(std::wstring(600, L'x').c_str(), L"w"));
}

TEST(CommonFunc, BreaksTimesDown) {
  QzTime time;
  // One second before 29 February 2000, a leap day.
  QzCommonFunc::GetCurrentUTCTime(951782399, time);
  EXPECT_EQ(time.m_nYear, 2000);
  EXPECT_EQ(time.m_nMonth, 2);
  EXPECT_EQ(time.m_nDay, 28);
  EXPECT_EQ(time.m_nHour, 23);
  EXPECT_EQ(time.m_nSecond, 59);
  EXPECT_EQ(time.m_nWeekday, 1);
}

}  // namespace
}  // namespace CPNL
