#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "bus/EventHandler.h"
#include "foundation/tasks/TaskManager.h"
#include "messages/internal/Misc.h"

namespace Qz::Misc {

// Sends the crash logs that the index of the folder "CrashLog" names to the server, one at a time
// and once in a process. A log that the server confirms is deleted; any other waits for the next
// process. Owned by a shared pointer; any thread may call.
class CrashLogController : public std::enable_shared_from_this<CrashLogController>,
                           EventManager::EventHandler<Events::Internal::CrashLogUploadResponse>,
                           EventManager::EventSource<Events::Internal::CrashLogUploadRequest> {
 public:
  CrashLogController();

  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<CrashLogController> GetInstance();

  // Has a task begin the uploads.
  void Init(const std::shared_ptr<Foundation::TaskManager>& taskManager);
  // Of a file in the folder. A damaged index starts anew.
  void AddToIndexFile(const std::string& name);

 private:
  using Index = Events::Internal::CrashLogIndexStorage;

  void CheckCrashLogToUpload();
  void handle(const Events::Internal::CrashLogUploadResponse& response) override;

  // These need lock_.
  bool HasPendingCrashLog();
  void UploadNext();
  bool UploadFileToServer(const std::string& name);
  void RemoveFromIndexFile(const std::string& name);
  std::optional<Index> GetStorageFromFile() const;  // nothing when it is damaged
  void WriteStorageToFile(const Index& index) const;
  std::string PathOf(const std::string& name) const;

  const std::string folder_;
  const bool isEnabled_;

  std::mutex lock_;  // guards the files and all that follows
  bool hasChecked_ = false;
  std::deque<std::string> pending_;  // the first is with the server
};

}  // namespace Qz::Misc
