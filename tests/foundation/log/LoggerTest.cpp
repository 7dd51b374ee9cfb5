/*
 * Checks the text, filtering and buffering of LoggerImpl by reading back the file it writes in a
 * temporary folder. Log writes a line at once, while LogToBuffer holds lines until a block is full
 * or the logger is destroyed, so several tests reset the logger before they read.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <time.h>

#include <cstdlib>
#include <thread>

#include "foundation/log/LoggerImpl.h"
#include "platform/Log.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Foundation;
using testing::EndsWith;
using testing::MatchesRegex;

class LoggerTest : public testing::Test {
 protected:
  LoggerTest() { logger->SetPath(folder.path()); }

  std::string file(const std::string& name = "default.log") const {
    return support::readFile(folder.path(name));
  }

  support::TemporaryFolder folder;
  // Declared after the folder, so it is destroyed first and can still write its buffer there.
  std::unique_ptr<Logger> logger = std::make_unique<LoggerImpl>();
};

TEST_F(LoggerTest, WritesTimesWithoutLeadingZeros) {
  // The expected strings hold in UTC only, and tzset makes the C library take up the changed
  // variable.
  setenv("TZ", "UTC", 1);
  tzset();
  using namespace std::chrono;
  constexpr sys_days day = 2024y / 1 / 1;
  // The fraction is cut, not rounded: 999.999 ms gives .999. It is a plain count of milliseconds,
  // so 5 ms gives .5 and not .005.
  EXPECT_EQ(LoggerImpl::FormatTime(day - 1us), "2023-12-31 23:59:59.999 ");
  EXPECT_EQ(LoggerImpl::FormatTime(day + 5ms), "2024-1-1 0:0:0.5 ");
}

TEST_F(LoggerTest, LetsPassWhatIsBelowItsLevel) {
  EXPECT_GT(logger->Log(Logger_Priority::Error, "by default", Logger_File), 0);
  // Level 0 lets nothing pass and level 3 lets all three priorities pass; level 1 passes priority
  // 0 alone.
  for (int level = 0; level <= 3; ++level) {
    logger->SetFilterLevel(static_cast<Logger_FilterLevel>(level));
    for (int priority = 0; priority <= 2; ++priority) {
      const auto value = static_cast<Logger_Priority>(priority);
      EXPECT_EQ(logger->Log(value, "text", Logger_File) > 0, priority < level);
      EXPECT_EQ(logger->LogToBuffer(value, "text") > 0, priority < level);
      EXPECT_EQ(logger->Log(value, "text", 0), 0);
    }
  }
}

TEST_F(LoggerTest, WritesTheSameLineToBothOutputs) {
  std::string console;
  Qz::Platform::setLogHook(
      [&](Qz::Platform::LogPriority priority, const std::string& tag, const std::string& text) {
        console = std::to_string(static_cast<int>(priority)) + tag + ":" + text;
      });
  logger->SetPath("");
  logger->SetLogFileName("other.log");
  logger->SetFilterLevel(Logger_FilterLevel::All);
  // The percent sign shows that the message is not taken as a format string.
  const int length = logger->Log(Logger_Priority::Warn, "100%d", Logger_Console | Logger_File);
  // The hook refers to a local string, so it must go before that string does.
  Qz::Platform::setLogHook({});
  const std::string line = file("other.log");
  EXPECT_THAT(line,
              MatchesRegex("[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+\\.[0-9]+ \tWARN\t100%d\n"));
  // The result counts the whole line, with time, priority and line break.
  EXPECT_EQ(length, static_cast<int>(line.size()));
  EXPECT_EQ(console, "5FoundationLog:" + line);
}

TEST_F(LoggerTest, WritesItsBufferInBlocks) {
  const std::string half(600'000, 'x');
  logger->LogToBuffer(Logger_Priority::Error, half);
  EXPECT_EQ(file(), "");
  // Both lines together, over 1,200,000 characters, exceed the buffer, so the first is written out
  // to make room and the second stays behind.
  logger->LogToBuffer(Logger_Priority::Error, "second" + half);
  EXPECT_THAT(file(), EndsWith("\tERROR\t" + half + "\n"));
  // This text alone is longer than the buffer, so a warning takes its place.
  logger->LogToBuffer(Logger_Priority::Error, half + half);
  logger.reset();
  EXPECT_THAT(file(), EndsWith("\tERROR\tsecond" + half +
                               "\n=============WARNING!!! string is too long "
                               "for buffer.=============\n"));
}

TEST_F(LoggerTest, KeepsItsBufferWhileTheFileCannotBeOpened) {
  const std::string half(600'000, 'x');
  logger->SetLogFileName("missing/default.log");
  logger->LogToBuffer(Logger_Priority::Error, "first" + half);
  // The full buffer cannot be written, so the new line is dropped and the old one kept for a later
  // file.
  logger->LogToBuffer(Logger_Priority::Error, "lost" + half);
  logger->SetLogFileName("default.log");
  logger.reset();
  EXPECT_THAT(file(), EndsWith("\tERROR\tfirst" + half + "\n"));
}

TEST_F(LoggerTest, KeepsTheLinesOfManyThreadsWhole) {
  constexpr int threadCount = 4;
  constexpr int Lines = 50;
  {
    // The threads join at the end of this block, before the logger is destroyed.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < threadCount; ++thread)
      threads.emplace_back([&] {
        for (int line = 0; line < Lines; ++line) {
          logger->SetPath(folder.path());
          logger->SetFilterLevel(Logger_FilterLevel::All);
          logger->Log(Logger_Priority::Info, "text", Logger_File);
          logger->LogToBuffer(Logger_Priority::Info, "text");
        }
      });
  }
  logger.reset();
  std::istringstream content(file());
  int count = 0;
  for (std::string line; std::getline(content, line); ++count)
    EXPECT_THAT(line, MatchesRegex("[-0-9:. ]+\tINFO\ttext"));
  EXPECT_EQ(count, 2 * threadCount * Lines);
}

}  // namespace
