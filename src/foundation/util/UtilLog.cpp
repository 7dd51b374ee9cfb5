#include <algorithm>
#include <fstream>
#include <mutex>

#include "foundation/Factory.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "foundation/util/Time.h"
#include "foundation/util/Util.h"

namespace Qz::Common {
namespace {

using Foundation::FoundationFactory;
using Foundation::Logger;
using Foundation::Logger_FilterLevel;
using Foundation::Logger_Priority;
using Foundation::SimpleFileSystem;

constexpr int largestLogFile = 20 * 1024 * 1024;
constexpr char currentName[] = "CurrentLogName";
constexpr char extension[] = ".log";

// Never destroyed: threads may still log while the process ends.
struct SdkLog {
  // Held while the settings store and the logger are used; neither writes a line through Util.
  std::mutex rotation;
  std::mutex lock;
  std::shared_ptr<Logger> logger;  // guarded by lock

  std::shared_ptr<Logger> current() {
    const std::lock_guard guard(lock);
    return logger;
  }

  void replace(std::shared_ptr<Logger> next) {
    const std::lock_guard guard(lock);
    logger.swap(next);
  }
};

SdkLog& sdkLog() {
  static SdkLog* const instance = new SdkLog;
  return *instance;
}

void write(Logger_Priority priority, const std::string& tag, const std::string& message,
           bool toConsole) {
  const std::shared_ptr<Logger> logger = sdkLog().current();
  if (!logger || !logger->Passes(priority)) return;
  const std::string text = "[" + tag + "]" + message;
  if (toConsole) logger->Log(priority, text, Foundation::Logger_Console);
  logger->Log(priority, text, Foundation::Logger_File);
  Util::CheckAndUpdateLogFile();
}

std::string currentLogName() {
  std::string name;
  SecretSettingFileHelper::GetInstance()->GetValue(currentName, name);
  return name;
}

bool isFull(const std::string& logName) {
  return Util::GetFileSize(Util::GetCacheFileFullPath(logName)) > largestLogFile;
}

// With "_" and a number, which takes the place of one that is there.
std::string numbered(const std::string& logName, int64_t number) {
  const size_t end = std::min(logName.find(extension), logName.size());
  const size_t start = std::min(logName.find('_'), end);
  return logName.substr(0, start) + "_" + std::to_string(number) + logName.substr(end);
}

bool makeFolder(const std::string& folder) {
  return SimpleFileSystem::IsDirectory(folder) || SimpleFileSystem::MakeDirectory(folder) == 0 ||
         SimpleFileSystem::IsDirectory(folder);  // another thread was faster
}

}  // namespace

void Util::log_error(const std::string& tag, const std::string& message, bool toConsole) {
  write(Logger_Priority::Error, tag, message, toConsole);
}

void Util::log_info(const std::string& tag, const std::string& message, bool toConsole) {
  write(Logger_Priority::Warn, tag, message, toConsole);
}

void Util::log_debug(const std::string& tag, const std::string& message, bool toConsole) {
  write(Logger_Priority::Info, tag, message, toConsole);
}

void Util::SetLogger(bool enable) {
  const std::lock_guard guard(sdkLog().rotation);
  std::shared_ptr<Logger> logger = sdkLog().current();
  if (!logger) {
    logger = FoundationFactory::GetLoggerObj();
    if (!logger) return;
    logger->SetPath(SimpleFileSystem::GetDataCachePath());
  }
  std::string name = currentLogName();
  if (name.empty() || isFull(name)) UpdateFileName(name);
  logger->SetLogFileName(name);
  SecretSettingFileHelper::GetInstance()->SetValue(currentName, name);
  logger->SetFilterLevel(enable ? Logger_FilterLevel::All : Logger_FilterLevel::Nothing);
  sdkLog().replace(logger);
}

void Util::AttachLogger(const std::function<void(std::shared_ptr<Logger>)>& receiver) {
  receiver(sdkLog().current());
}

void Util::ClearLogger() { sdkLog().replace(nullptr); }

bool Util::HasLogger() {
  const std::shared_ptr<Logger> logger = sdkLog().current();
  return logger && logger->Passes(Logger_Priority::Error);
}

void Util::CheckAndUpdateLogFile() {
  const std::lock_guard guard(sdkLog().rotation);
  std::string name = currentLogName();
  if (!isFull(name)) return;
  UpdateFileName(name);
  if (const std::shared_ptr<Logger> logger = sdkLog().current()) logger->SetLogFileName(name);
  SecretSettingFileHelper::GetInstance()->SetValue(currentName, name);
}

void Util::UpdateFileName(std::string& name) {
  const std::string today = GetDate();
  if (!Find(name, today)) {
    name = "derUVO-" + today + extension;
    return;
  }
  if (const size_t mark = name.find('_'); mark != std::string::npos) {
    int32_t number;
    StrToInt(name.substr(mark + 1), number);
    name = numbered(name, int64_t{number} + 1);
    return;
  }
  SimpleFileSystem::Rename(GetCacheFileFullPath(name), GetCacheFileFullPath(numbered(name, 1)));
  name = numbered(name, 2);
}

int Util::GetLogFileSize() { return GetFileSize(GetCacheFileFullPath(currentLogName())); }

std::string Util::GetDate() {
  const std::shared_ptr<Foundation::Time> clock = FoundationFactory::GetTimeObj();
  const std::time_t now = clock->time(nullptr);
  const std::tm* const today = clock->localtime(&now);
  char text[32];
  return {text, clock->strftime(text, sizeof text, "%Y%m%d", today)};
}

std::string Util::GetFileFullPath(const std::string& folder, const std::string& name,
                                  const std::string& subFolder) {
  std::string path = GetCacheFileFullPath(folder);
  if (!makeFolder(path))
    log_debug("Common", "CheckAndCreateCarIconDirectory() fail, path =  " + path, true);
  if (!subFolder.empty()) {
    path = SimpleFileSystem::ConcatenatePath(path, subFolder);
    makeFolder(path);
  }
  return SimpleFileSystem::ConcatenatePath(path, name);
}

void Util::MoveFileForUpgrade(const std::string& folder, const std::string& name,
                              const std::string& subFolder) {
  const std::string old = GetCacheFileFullPath(name);
  if (std::ifstream(old).is_open())
    SimpleFileSystem::Rename(old, GetFileFullPath(folder, name, subFolder));
}

}  // namespace Qz::Common
