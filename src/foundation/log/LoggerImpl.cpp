/*
 * Formats log lines and sends them to the platform's log, straight to a file, or to a memory
 * buffer that is appended to the file in blocks. A line is filtered and formatted before m_lock is
 * taken, which then covers the path, the file name, the buffer and the writing. Buffered lines
 * reach the file later than those that Log writes directly, so the file need not be in order of
 * time.
 */
#include "foundation/log/LoggerImpl.h"

#include <time.h>

#include <cstdio>
#include <fstream>
#include <new>
#include <utility>

#include "platform/Log.h"

namespace Qz::Foundation {
namespace {

constexpr size_t bufferSize = 1 << 20;
constexpr int bufferAttempts = 21;  // down to one byte
constexpr std::string_view tooLong =
    "=============WARNING!!! string is too long for buffer.=============\n";

constexpr const char* priorityNames[] = {"ERROR", "WARN", "INFO"};

}  // namespace

std::mutex LoggerImpl::m_lock;

LoggerImpl::~LoggerImpl() {
  const std::lock_guard lock(m_lock);
  // Without a buffer there is nothing to write, and opening the file would create an empty one.
  if (m_buffer) flushLogBuffer();
}

void LoggerImpl::SetPath(std::string path) {
  if (path.empty()) return;
  if (path.back() != '/') path += '/';
  const std::lock_guard lock(m_lock);
  m_path = std::move(path);
}

void LoggerImpl::SetLogFileName(std::string name) {
  const std::lock_guard lock(m_lock);
  m_fileName = std::move(name);
}

bool LoggerImpl::Passes(Logger_Priority priority) const {
  // Level Warnings (2) lets Error (0) and Warn (1) through and holds Info (2) back; Nothing (0)
  // stops all three.
  return static_cast<int32_t>(priority) < static_cast<int32_t>(m_filterLevel.load());
}

int LoggerImpl::Log(Logger_Priority priority, const std::string& message, int outputs) {
  if (outputs == 0 || !Passes(priority)) return 0;
  const std::string line = formatLogContent(priority, message);
  if (outputs & Logger_Console) LogToConsole(line, priority);
  if (outputs & Logger_File) LogToFile(line);
  return static_cast<int>(line.size());
}

int LoggerImpl::LogToBuffer(Logger_Priority priority, const std::string& message) {
  if (!Passes(priority)) return 0;
  const std::string line = formatLogContent(priority, message);
  const std::lock_guard lock(m_lock);
  writeLogToBuffer(line);
  return static_cast<int>(line.size());
}

std::string LoggerImpl::FormatTime(std::chrono::system_clock::time_point time) {
  using namespace std::chrono;
  // Rounds down also before 1970, so the fraction stays within 0 to 999.
  const auto second = floor<seconds>(time);
  const auto fraction = duration_cast<milliseconds>(time - second).count();
  const time_t calendarTime = system_clock::to_time_t(second);
  tm local;
  if (!localtime_r(&calendarTime, &local)) return {};
  char text[96];
  // The milliseconds are not padded: 45 ms end in ".45", 450 ms in ".450".
  std::snprintf(text, sizeof text, "%d-%d-%d %d:%d:%d.%d ", local.tm_year + 1900, local.tm_mon + 1,
                local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
                static_cast<int>(fraction));
  return text;
}

std::string LoggerImpl::getCurretTime() { return FormatTime(std::chrono::system_clock::now()); }

std::string LoggerImpl::formatLogContent(Logger_Priority priority, const std::string& message) {
  const auto index = static_cast<uint32_t>(priority);
  // A negative value has become a large index, so it ends here too and gives an empty line.
  if (index >= std::size(priorityNames)) return {};
  return getCurretTime() + '\t' + priorityNames[index] + '\t' + message + '\n';
}

void LoggerImpl::LogToConsole(const std::string& line, Logger_Priority priority) {
  using Platform::LogPriority;
  const auto platformPriority = priority == Logger_Priority::Error  ? LogPriority::Error
                                : priority == Logger_Priority::Warn ? LogPriority::Warn
                                                                    : LogPriority::Info;
  Platform::log(platformPriority, "FoundationLog", line);
}

void LoggerImpl::LogToFile(const std::string& line) {
  const std::lock_guard lock(m_lock);
  AppendToFile(line);
}

bool LoggerImpl::AppendToFile(std::string_view text) {
  std::ofstream file(m_path + m_fileName, std::ios::binary | std::ios::app);
  if (!file) return false;
  file.write(text.data(), static_cast<std::streamsize>(text.size()));
  return true;
}

void LoggerImpl::writeLogToBuffer(std::string_view text) {
  size_t size = bufferSize;
  // Allocates with the first line and halves the size after each failure: 1048576, 524288 and so
  // on down to 1.
  for (int attempt = 0; !m_buffer && attempt < bufferAttempts; ++attempt, size /= 2) {
    m_buffer.reset(new (std::nothrow) char[size]);
    m_capacity = m_buffer ? size : 0;
  }
  if (text.size() > m_capacity) text = tooLong;
  // With 100 bytes free, a line of 101 flushes first, so no line is split between two blocks.
  if (text.size() > m_capacity - m_length) flushLogBuffer();
  if (text.size() > m_capacity - m_length) return;  // the file can't be opened: the line is lost
  m_length += text.copy(m_buffer.get() + m_length, text.size());
}

void LoggerImpl::flushLogBuffer() {
  // If the file can't be opened the buffer keeps its lines, and the next line that doesn't fit
  // tries again.
  if (AppendToFile({m_buffer.get(), m_length})) m_length = 0;
}

}  // namespace Qz::Foundation
