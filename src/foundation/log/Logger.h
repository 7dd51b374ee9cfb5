#pragma once

#include <cstdint>
#include <string>

namespace Qz::Foundation {

enum class Logger_Priority : int32_t { Error = 0, Warn = 1, Info = 2 };

// A line passes when its priority is below the level.
enum class Logger_FilterLevel : int32_t { Nothing = 0, Errors = 1, Warnings = 2, All = 3 };

// The outputs of Logger::Log, a set of bits.
enum Logger_Output : int { Logger_Console = 1, Logger_File = 2 };

// Writes lines with a time stamp to the platform's log and to a file. Any thread may call it. It
// never calls the task manager, which logs while it holds its own lock.
class Logger {
 public:
  virtual ~Logger() = default;

  // The log file's folder, with or without its last "/"; an empty path changes nothing.
  virtual void SetPath(std::string path) = 0;
  virtual void SetFilterLevel(Logger_FilterLevel level) = 0;
  virtual void SetLogFileName(std::string name) = 0;

  // Both return the length of the line in bytes, 0 when the filter held it back.
  virtual int Log(Logger_Priority priority, const std::string& message, int outputs) = 0;
  // Gathers lines in memory and writes them to the file in blocks, the last with the destructor.
  virtual int LogToBuffer(Logger_Priority priority, const std::string& message) = 0;

  // Whether a line of this priority would pass: lets a caller skip the making of its text.
  virtual bool Passes(Logger_Priority) const { return true; }
};

}  // namespace Qz::Foundation
