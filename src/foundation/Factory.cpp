/*
 * Hands out the foundation's objects through one process-wide delegate. Each getter of
 * FoundationFactory goes through CheckDelegate, which installs a StandardFactory under g_mutex if
 * there is no delegate yet. LoadFactoryDelegate takes the same mutex, so whichever comes first
 * decides for the rest of the process. An embedding therefore has to load its delegate before the
 * first getter is called.
 */
#include "foundation/Factory.h"

#include <fstream>
#include <mutex>
#include <system_error>

#include "foundation/log/LoggerImpl.h"
#include "foundation/tasks/TaskManagerImpl.h"
#include "foundation/util/Time.h"

namespace Qz::Foundation {

// The four base functions are pure virtual and yet defined: a delegate must override each, and
// gets the standard object with a qualified call.
std::shared_ptr<Logger> FoundationFactoryDelegate::GetLoggerObj() {
  return std::make_shared<LoggerImpl>();
}

std::shared_ptr<Time> FoundationFactoryDelegate::GetTimeObj() {
  return std::make_shared<TimeStd>();
}

std::shared_ptr<SimpleFileSystem::Directory> FoundationFactoryDelegate::GetDirectoryObj(
    const std::string& path) {
  return std::make_shared<DirectoryStd>(path);
}

std::shared_ptr<TaskManager> FoundationFactoryDelegate::GetTaskManagerObj() {
  return TaskManagerImpl::GetInstance();
}

namespace {

class StandardFactory : public FoundationFactoryDelegate {
  using Base = FoundationFactoryDelegate;
  std::shared_ptr<Logger> GetLoggerObj() override { return Base::GetLoggerObj(); }
  std::shared_ptr<Time> GetTimeObj() override { return Base::GetTimeObj(); }
  std::shared_ptr<SimpleFileSystem::Directory> GetDirectoryObj(const std::string& path) override {
    return Base::GetDirectoryObj(path);
  }
  std::shared_ptr<TaskManager> GetTaskManagerObj() override { return Base::GetTaskManagerObj(); }
};

constinit std::mutex g_mutex;                                      // guards the installation
constinit FoundationFactoryDelegate* g_factoryDelegate = nullptr;  // never changes once it is set

// The file name is joined to the folder as it is, so the path has to bring its own last separator.
void writeBufferToFile(const char* text, int code) {
  const std::string& folder = SimpleFileSystem::GetDataCachePath();
  if (folder.empty()) return;  // not into whatever folder the process works in
  std::ofstream file(folder + "FoundationCrashLog", std::ios::app);
  file << text << " errorCode:" << code << '\n';
}

FoundationFactoryDelegate& CheckDelegate() {
  try {
    const std::lock_guard lock(g_mutex);
    if (!g_factoryDelegate) {
      // Leaves the line "createFactory errorCode:0" when no delegate was loaded in time.
      writeBufferToFile("createFactory", 0);
      g_factoryDelegate = new StandardFactory;
    }
  } catch (const std::system_error& error) {
    // The lock is already released here, or was never taken.
    writeBufferToFile(error.what(), error.code().value());
    throw;
  }
  // Read without the lock: the thread has just held it, and a pointer once set stays.
  return *g_factoryDelegate;
}

}  // namespace

std::shared_ptr<TaskManager> FoundationFactory::GetTaskManagerObj() {
  return CheckDelegate().GetTaskManagerObj();
}

std::shared_ptr<Time> FoundationFactory::GetTimeObj() { return CheckDelegate().GetTimeObj(); }

std::shared_ptr<Logger> FoundationFactory::GetLoggerObj() { return CheckDelegate().GetLoggerObj(); }

std::shared_ptr<SimpleFileSystem::Directory> FoundationFactory::GetDirectoryObj(
    const std::string& path) {
  return CheckDelegate().GetDirectoryObj(path);
}

bool FoundationFactory::LoadFactoryDelegate(FoundationFactoryDelegate* delegate) {
  const std::lock_guard lock(g_mutex);
  if (g_factoryDelegate || !delegate) return false;
  g_factoryDelegate = delegate;
  return true;
}

}  // namespace Qz::Foundation
