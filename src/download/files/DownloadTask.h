#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "download/files/DownloadItem.h"
#include "download/files/SpeedMeter.h"

namespace Qz::DownLoad {

// One request of a client: its files, its state and what its listener is told. Any thread may call.
// The downloader changes the state under its own lock, but for CalcTotalDownloadSize; that and the
// two reports are called without.
class DownloadTask {
 public:
  explicit DownloadTask(TaskRecord record);

  long Id() const { return m_taskId; }
  TaskRecord Record() const;
  void SetListener(std::weak_ptr<IDownloadListener> listener);

  TaskStatus::ETaskStatus GetTaskStatus() const;
  // Waiting forgets the last error.
  void SetTaskStatus(TaskStatus::ETaskStatus status);
  int64_t GetLeftTaskSize() const;

  // Takes a preparing task to downloading or to failed; it waits for the server. Returns the total
  // size, or -1 when it has failed or was steered elsewhere meanwhile.
  int64_t CalcTotalDownloadSize();

  // None unless it is downloading. A file that can't be opened makes it fail.
  std::shared_ptr<DownloadJob> CreateJob();
  // May make it fail or finish.
  void MergeDownloadedBlock(const DownloadJob& job, JobResult result);
  // Closes the files; the blocks in flight will be handed out again.
  void ResetDownloadList();

  bool CheckTaskFinished() const;
  // Gives the files their final names: the task is finished, or else failed.
  bool FinishTask();
  void Terminate(bool deleteFiles);

  // As the listener is to see it.
  TaskStatus Status() const;
  void NotifyTaskProcess(const TaskStatus& status) { Tell(status); }
  void NotifyTaskState(const TaskStatus& status);

 private:
  static constexpr Common::TaggedLog log{"DownloadTask"};

  bool LearnSize(size_t index);
  std::shared_ptr<DownloadJob> CreateJobOf(size_t index);
  void AddUpSizes();
  bool IsAllFinished() const;
  bool LacksSpace() const;
  void Fail(TaskStatus::ErrorType type, JobResult code, const std::string& url);
  void FailItem(size_t index, JobResult result, const std::string& url);
  bool Tell(const TaskStatus& status);

  const long m_taskId;
  const std::string m_storagePath;

  mutable std::mutex m_mutex;  // guards all that follows; after the downloader's
  std::weak_ptr<IDownloadListener> m_pListener;
  TaskStatus m_taskStatus;
  std::vector<DownloadItem> m_itemList;
  std::vector<size_t> m_failedItems;  // their places in that list; the last one to fail comes last
  SpeedMeter m_speed;
};

}  // namespace Qz::DownLoad
