/*
 * Checks the log that Util writes to a file and, on demand, to the platform's log. The name of the
 * current file lives in the settings under "CurrentLogName", so the logger and the settings store
 * depend on each other. The fixture sends files to a temporary folder and gathers the platform's
 * lines in console_. Tests set a file's size or the stored name from outside, then log a line and
 * look at the name, the file and the console.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <thread>
#include <vector>

#include "foundation/log/Logger.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "platform/Log.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::Common::SecretSettingFileHelper;
using Qz::Common::Util;
using Qz::Foundation::Logger;
using support::readFile;

// 20 * 1024 * 1024 bytes. A file of just this size is still used; the next one starts above it.
constexpr uintmax_t limit = 20'971'520;

// Counts how often it is turned into text and prints the count, so the number in a line tells
// which call wrote it.
struct CountedPart {
  int& written;
  friend std::ostream& operator<<(std::ostream& text, const CountedPart& part) {
    return text << ++part.written;
  }
};

class UtilLog : public testing::Test {
 protected:
  UtilLog() {
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path());
    Qz::Platform::setLogHook(
        [this](auto, const std::string&, const std::string& text) { console_ += text; });
  }
  // The hook holds a pointer to this fixture, so it has to go before console_ does.
  ~UtilLog() override { Qz::Platform::setLogHook({}); }

  static std::string currentName() {
    std::string name;
    SecretSettingFileHelper::GetInstance()->GetValue("CurrentLogName", name);
    return name;
  }

  // The date is asked for at each call, so names made before and after midnight differ.
  std::string today(const std::string& end) const { return "derUVO-" + Util::GetDate() + end; }

  // Makes the file as large as this, without writing it.
  void setSize(const std::string& name, uintmax_t size) const {
    support::writeFile(folder_.path(name), "");
    // The added bytes read as zeros.
    std::filesystem::resize_file(folder_.path(name), size);
  }

  support::TemporaryFolder folder_;
  std::string console_;
};

TEST_F(UtilLog, WritesNothingWithoutALogger) {
  Util::log_debug("Common", "lost", true);
  EXPECT_EQ(console_, "");
  EXPECT_FALSE(std::filesystem::exists(folder_.path("config")));
  int calls = 0;
  // Without a logger the callback still runs once, with a null pointer, which counts 1; a logger
  // would count 100.
  Util::AttachLogger([&](std::shared_ptr<Logger> logger) { calls += logger ? 100 : 1; });
  EXPECT_EQ(calls, 1);
}

TEST_F(UtilLog, WritesLinesToTheFileAndOnDemandToThePlatform) {
  Util::SetLogger(true);
  EXPECT_EQ(currentName(), today(".log"));
  Util::log_info("Common", "Ready", false);
  EXPECT_EQ(console_, "");
  // The percent sign has to come through as it is, not be taken for a format.
  Util::log_error("Common", "100%", true);
  EXPECT_NE(console_.find("\tERROR\t[Common]100%\n"), std::string::npos);
  Util::log_debug("Common", "detail", false);

  std::shared_ptr<Logger> first, second;
  Util::AttachLogger([&](std::shared_ptr<Logger> logger) { first = logger; });
  Util::SetLogger(false);
  // A file above the limit would be exchanged at the next line if the log were on.
  setSize(today("_9.log"), limit + 1);
  SecretSettingFileHelper::GetInstance()->SetValue("CurrentLogName", today("_9.log"));
  Util::log_error("Common", "off", true);
  EXPECT_EQ(currentName(), today("_9.log")) << "a log that is off looks after its file";
  // The first name has to be back before the log is switched on, or the oversized file would be
  // the current one.
  SecretSettingFileHelper::GetInstance()->SetValue("CurrentLogName", today(".log"));
  Util::SetLogger(true);
  Util::AttachLogger([&](std::shared_ptr<Logger> logger) { second = logger; });
  // Switching off and on keeps the same logger object.
  EXPECT_EQ(first, second);

  const std::string text = readFile(folder_.path(today(".log")));
  // The levels in the file are one higher than the names of the calls: info writes WARN and debug
  // writes INFO.
  EXPECT_NE(text.find("\tWARN\t[Common]Ready\n"), std::string::npos);
  EXPECT_NE(text.find("\tINFO\t[Common]detail\n"), std::string::npos);
  EXPECT_EQ(text.find("off"), std::string::npos);
}

TEST_F(UtilLog, JoinsThePartsOfATaggedLineOnlyWhileItIsWritten) {
  constexpr Qz::Common::TaggedLog log{"Common"};
  int written = 0;
  // First there is no logger, then one that is off; in neither case may a part be turned into
  // text.
  log("lost ", CountedPart{written});
  Util::SetLogger(false);
  log.error("lost ", CountedPart{written});
  EXPECT_EQ(written, 0);

  Util::SetLogger(true);
  // Manipulators work between the parts: std::fixed makes 0.5 come out as 0.500000.
  log("part ", CountedPart{written}, std::fixed, ' ', 0.5);
  log.info("part ", CountedPart{written});
  log.error("part ", CountedPart{written});
  log.toFile("part ", CountedPart{written});
  const std::string text = readFile(folder_.path(today(".log")));
  for (const char* line : {"\tINFO\t[Common]part 1 0.500000\n", "\tWARN\t[Common]part 2\n",
                           "\tERROR\t[Common]part 3\n", "\tINFO\t[Common]part 4\n"}) {
    EXPECT_NE(text.find(line), std::string::npos) << line;
    // The line with the 4 comes from toFile and is the one that must not reach the console.
    EXPECT_EQ(console_.find(line) != std::string::npos, !std::strstr(line, "4")) << line;
  }
}

TEST_F(UtilLog, GoesOnInTheNextFileAboveTheLimit) {
  Util::SetLogger(true);
  setSize(today(".log"), limit - 1000);
  Util::log_info("Common", "fits", false);
  EXPECT_EQ(currentName(), today(".log"));
  setSize(today(".log"), limit);
  Util::CheckAndUpdateLogFile();
  EXPECT_EQ(currentName(), today(".log"));

  // The line still goes to the full file and takes it over the limit. Then that file is renamed to
  // _1 and the log goes on in _2.
  Util::log_info("Common", "one too many", false);
  EXPECT_EQ(currentName(), today("_2.log"));
  EXPECT_GT(std::filesystem::file_size(folder_.path(today("_1.log"))), limit);
  EXPECT_FALSE(std::filesystem::exists(folder_.path(today(".log"))));
  Util::log_info("Common", "next", false);
  EXPECT_NE(readFile(folder_.path(today("_2.log"))).find("next"), std::string::npos);
}

TEST_F(UtilLog, NamesTheNextFile) {
  // The number is counted up as a number, from 9 to 10. A name of another day, or none, leads to
  // today's name without a number.
  for (const auto& [from, to] : {std::pair(today("_9.log"), today("_10.log")),
                                 {"derUVO-20010101.log", today(".log")},
                                 {"derUVO-20010101_7.log", today(".log")},
                                 {"", today(".log")}}) {
    std::string name = from;
    Util::UpdateFileName(name);
    EXPECT_EQ(name, to) << from;
  }
}

TEST_F(UtilLog, KeepsAFileOfAnEarlierDay) {
  SecretSettingFileHelper::GetInstance()->SetValue("CurrentLogName", "derUVO-20010101.log");
  setSize("derUVO-20010101.log", 7);
  Util::SetLogger(true);
  EXPECT_EQ(currentName(), "derUVO-20010101.log");
  // Still seven bytes: opening the log writes nothing by itself.
  EXPECT_EQ(Util::GetLogFileSize(), 7);
}

TEST_F(UtilLog, TheSettingsMayBeMadeUnderALogLine) {
  support::writeFile(folder_.path("config"), "");  // in the way of the settings' folder
  Util::SetLogger(true);
  // The next log line has to make the settings again while it is being written. A message about
  // the blocked folder would then come from within that call, which must not wait for itself.
  SecretSettingFileHelper::ReleaseInstance();
  Util::log_info("Common", "line", false);
  EXPECT_NE(readFile(folder_.path(today(".log"))).find("line"), std::string::npos);
}

TEST_F(UtilLog, ThreadsLogRotateAndSwitchAtOnce) {
  Util::SetLogger(true);
  // Any first line takes the file over the limit. The 200 short lines can't fill another, so a
  // name beyond _2 would mean that two threads both changed the file.
  setSize(today(".log"), limit);
  {
    std::vector<std::jthread> threads;
    for (int t = 0; t < 4; ++t)
      threads.emplace_back([t] {
        for (int i = 0; i < 50; ++i) {
          Util::log_info("Common", "line", false);
          if (t == 0) Util::SetLogger(true);
          // Takes the logger away while other threads may be using it; thread 0 may bring it back.
          if (t == 1 && i == 25) Util::ClearLogger();
        }
      });
  }
  EXPECT_EQ(currentName(), today("_2.log"));
}

TEST_F(UtilLog, MakesTheFoldersOfFiles) {
  Util::SetLogger(true);
  // The file name is the middle argument, between the folder and its subfolder. The folders are
  // made, the file is not.
  EXPECT_EQ(Util::GetFileFullPath("a", "file", "b"), folder_.path("a/b/file"));
  EXPECT_TRUE(std::filesystem::is_directory(folder_.path("a/b")));
  EXPECT_EQ(console_, "");

  support::writeFile(folder_.path("blocked"), "");
  // A folder that can't be made is only logged; the path comes back all the same.
  EXPECT_EQ(Util::GetFileFullPath("blocked", "file", ""), folder_.path("blocked/file"));
  EXPECT_NE(console_.find("[Common]CheckAndCreateCarIconDirectory() fail, path =  " +
                          folder_.path("blocked")),
            std::string::npos);

  support::writeFile(folder_.path("old"), "content");
  Util::MoveFileForUpgrade("a", "old", "");
  EXPECT_EQ(readFile(folder_.path("a/old")), "content");
}

}  // namespace
