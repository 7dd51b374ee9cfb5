#pragma once

#include <functional>
#include <map>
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
  // A server that sends wrong bytes of one file this often will not send others.
  static constexpr int roundsUntilGivingUp = 3;

  struct Reports {
    std::function<void(const TaskStatus&)> downloading;
    std::function<void()> finished;  // the task is forgotten by then
    // It is tried again, unless space is lacking or the client steers it in here.
    std::function<void(const TaskStatus&)> failed;
    std::function<void()> givenUp;  // the task and its files are gone
  };

  StoredTask(std::string idFile, std::shared_ptr<Foundation::SerialQueue> queue, Reports reports);

  bool Exists() const { return m_taskId != -1; }
  // From Begin or Resume until it pauses, ends or lacks space; also while it waits for a retry.
  bool IsWanted() const { return m_isWanted; }

  // Takes the place of the task before, whose files stay.
  bool Begin(DownloadRequest request);
  // False when the downloader knows no such task.
  bool Resume();
  void Pause();
  void Remove(bool deleteFiles);
  // For a finished file that the client can't read: after the wait `again` runs, unless the task is
  // steered meanwhile. The last round gives up.
  void Reject(std::function<void()> again);
  // What came is good: the rejections before it no longer count.
  void Accept() { m_badRounds = 0; }
  // For the report of a failure: the list at this address, which named the task's files, may have
  // changed on the server. When a file came damaged, or some rounds brought nothing, `compare` gets
  // it as it is now, or empty when it can't be had. The next try waits for that.
  void CheckList(const TaskStatus& failure, const std::string& url,
                 std::function<void(const std::string&)> compare);

 private:
  void NotifyProcess(long taskId, std::shared_ptr<TaskStatus> status) override;
  void Take(const TaskStatus& status);
  void TryAgain(const TaskStatus& failure);
  void Later(uint32_t delayMs, std::function<void()> work);
  void Steer(bool isWanted);
  void Forget();
  void GiveUp();

  const std::string m_taskIdFile;
  const std::shared_ptr<Foundation::SerialQueue> m_queue;
  const Reports m_reports;
  long m_taskId = -1;
  bool m_isWanted = false;
  unsigned m_timesSteered = 0;  // a retry that was posted before the last of them is void
  int m_badRounds = 0;          // rejected by the client
  std::map<std::string, int> m_timesDamaged;  // this task's files, by their addresses
  int m_vainRounds = 0;          // failures since the last one that had brought something new
  int64_t m_mostDownloaded = 0;  // bytes of this task that were there after a failure
};

}  // namespace Qz::DownLoad
