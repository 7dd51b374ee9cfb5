#pragma once

#include <functional>
#include <string>

namespace Qz::Platform {

// Priorities of the platform's log, with the numbers that it uses itself.
enum class LogPriority : int { Info = 4, Warn = 5, Error = 6 };

// Writes one text to the platform's log; a "%" in it is just a character. Any thread may call it.
void log(LogPriority priority, const char* tag, const std::string& text);

// Writes one error line of two parts from a process that has crashed: takes no lock, no memory and
// no hook.
void logInCrash(const char* tag, const char* text, const char* detail);

// Takes the lines in the log's place, for tests; an empty hook gives them back. The hook runs on
// the writing thread and must not log.
using LogHook = std::function<void(LogPriority, const std::string& tag, const std::string& text)>;
void setLogHook(LogHook hook);

}  // namespace Qz::Platform
