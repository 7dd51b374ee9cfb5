#pragma once

#include <functional>
#include <memory>
#include <string>

#include "download/files/DownloadTypes.h"
#include "foundation/tasks/SerialQueue.h"

namespace Qz::DownLoad {

// A client's one task at the file downloader. Its id is kept in a file, so that it can be resumed
// after a restart, and after a failure it is tried again. It belongs to the client's queue: all
// calls come from there, and so do its reports. It is owned by a shared pointer.
class StoredTask : public IDownloadListener, public std::enable_shared_from_this<StoredTask> {
 public:
  // A server that sends wrong bytes this often will not send others.
  static constexpr int roundsUntilGivingUp = 3;

  struct Reports {
    std::function<void(const TaskStatus&)> downloading;
    std::function<void()> finished;                 // the task is forgotten by then
    std::function<void(const TaskStatus&)> failed;  // it is tried again, unless space is lacking
    std::function<void()> givenUp;                  // the task and its files are gone
  };

  StoredTask(std::string idFile, std::shared_ptr<Foundation::SerialQueue> queue, Reports reports);

  bool exists() const { return m_taskId != -1; }
  // From begin or resume until it pauses, ends or lacks space; also while it waits for a retry.
  bool isWanted() const { return isWanted_; }

  // Takes the place of the task before, whose files stay.
  bool begin(DownloadRequest request);
  // False when the downloader knows no such task.
  bool resume();
  void pause();
  void remove(bool deleteFiles);
  // For a finished file that the client can't read: after the wait `again` runs, unless the task is
  // steered meanwhile. The last round gives up.
  void reject(std::function<void()> again);

 private:
  void NotifyProcess(long taskId, std::shared_ptr<TaskStatus> status) override;
  void take(const TaskStatus& status);
  void later(uint32_t delayMs, std::function<void()> work);
  void steer(bool isWanted);
  void forget();

  const std::string m_taskIdFile;
  const std::shared_ptr<Foundation::SerialQueue> queue_;
  const Reports reports_;
  long m_taskId = -1;
  bool isWanted_ = false;
  unsigned timesSteered_ = 0;  // a retry that was posted before the last of them is void
  int badRounds_ = 0;
};

}  // namespace Qz::DownLoad
