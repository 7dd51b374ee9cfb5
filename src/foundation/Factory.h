#pragma once

#include <memory>
#include <string>

#include "foundation/log/Logger.h"
#include "foundation/util/FileSystem.h"

namespace Qz::Foundation {

class TaskManager;
class Time;

// Makes the foundation's objects. The default definitions give the standard ones, so that an
// embedding replaces only what it wants to.
class FoundationFactoryDelegate {
 public:
  virtual ~FoundationFactoryDelegate() = default;
  virtual std::shared_ptr<Logger> GetLoggerObj() = 0;
  virtual std::shared_ptr<Time> GetTimeObj() = 0;
  virtual std::shared_ptr<SimpleFileSystem::Directory> GetDirectoryObj(const std::string& path) = 0;
  virtual std::shared_ptr<TaskManager> GetTaskManagerObj() = 0;
};

// The one access to the foundation's objects. Any thread may call it, but no static initialiser:
// the first call reads the data cache path, which the host sets later.
class FoundationFactory {
 public:
  // The process-wide task manager.
  static std::shared_ptr<TaskManager> GetTaskManagerObj();
  // A new object with every call.
  static std::shared_ptr<Time> GetTimeObj();
  static std::shared_ptr<Logger> GetLoggerObj();
  static std::shared_ptr<SimpleFileSystem::Directory> GetDirectoryObj(const std::string& path);

  // Installs the delegate if there is none yet; false when it came too late or is null. It stays
  // the caller's and must live as long as the process.
  static bool LoadFactoryDelegate(FoundationFactoryDelegate* delegate);
};

}  // namespace Qz::Foundation
