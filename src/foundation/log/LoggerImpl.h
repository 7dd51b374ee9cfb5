#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "foundation/log/Logger.h"

namespace Qz::Foundation {

// Opens the file for each line and closes it again, so that a file which was renamed or deleted is
// made anew. Without any setting it writes errors to "default.log" in the working folder.
class LoggerImpl : public Logger {
 public:
  LoggerImpl() = default;
  ~LoggerImpl() override;
  LoggerImpl(const LoggerImpl&) = delete;
  LoggerImpl& operator=(const LoggerImpl&) = delete;

  void SetPath(std::string path) override;
  void SetFilterLevel(Logger_FilterLevel level) override { m_filterLevel = level; }
  void SetLogFileName(std::string name) override;
  int Log(Logger_Priority priority, const std::string& message, int outputs) override;
  int LogToBuffer(Logger_Priority priority, const std::string& message) override;
  bool Passes(Logger_Priority priority) const override;

  // Local time without leading zeros, as in "2024-3-5 9:7:2.45 ".
  static std::string FormatTime(std::chrono::system_clock::time_point time);

 private:
  static std::string getCurretTime();
  static std::string formatLogContent(Logger_Priority priority, const std::string& message);
  static void LogToConsole(const std::string& line, Logger_Priority priority);
  void LogToFile(const std::string& line);

  // These need m_lock.
  bool AppendToFile(std::string_view text);
  void writeLogToBuffer(std::string_view text);
  void flushLogBuffer();

  // One lock for the files of all loggers, and for what follows in each.
  static std::mutex m_lock;
  std::string m_path;
  std::string m_fileName = "default.log";
  std::unique_ptr<char[]> m_buffer;
  size_t m_length = 0;
  size_t m_capacity = 0;

  std::atomic<Logger_FilterLevel> m_filterLevel = Logger_FilterLevel::Errors;
};

}  // namespace Qz::Foundation
