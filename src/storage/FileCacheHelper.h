#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "bus/EventHandler.h"
#include "foundation/tasks/TaskManager.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "storage/FileCache.h"

namespace Qz::Common {

// Keeps one file cache in the data cache path. Its capacity stands under a key of the settings
// file; without a number there, there is no cache. The host changes it with debug settings of that
// key. The cache is opened by a task, so that it appears some time after Init. Any thread may call.
class FileCacheHelper : public std::enable_shared_from_this<FileCacheHelper>,
                        private EventManager::EventHandler<DerUvo::Events::DebugSettingsRequest> {
 public:
  // Call Init next, once.
  static std::shared_ptr<FileCacheHelper> MakeShared(
      const std::string& fileName, const std::string& settingsKey,
      std::shared_ptr<Foundation::TaskManager> taskManager);
  ~FileCacheHelper() override;

  void Init();
  // Empty while no cache is open.
  std::shared_ptr<FileCache> GetFileCache() const;
  // Opens the cache, or changes its capacity; slow.
  void SetupFileCache(uint64_t bytes);

 private:
  FileCacheHelper(const std::string& fileName, const std::string& settingsKey,
                  std::shared_ptr<Foundation::TaskManager> taskManager);

  void handle(const DerUvo::Events::DebugSettingsRequest& request) override;
  // False when the text is no number or nobody can do the work.
  bool PostSetup(const std::string& bytes);
  std::string Open(uint64_t bytes);

  const std::string fileName_;
  const std::string settingsKey_;
  const std::shared_ptr<Foundation::TaskManager> taskManager_;
  mutable std::mutex lock_;
  std::shared_ptr<FileCache> cache_;  // guarded by lock_
};

}  // namespace Qz::Common
