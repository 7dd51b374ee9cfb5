#pragma once

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "bus/EventHandler.h"
#include "download/files/DownloadTypes.h"
#include "foundation/tasks/SerialQueue.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::DownLoad {

class DownloadJob;
class DownloadTask;

// Whether the host says that the folder of the maps can be used now.
bool announcesMapDataPath(const DerUvo::Events::FeatureListUpdateRequest& features);

// Runs three download tasks at a time, shares ten transfers among them, at least one for each, and
// keeps them all in "<root>/tmp/taskRecord.bin": after a restart they are there again, paused. Any
// thread may call. Steering takes effect at once; a listener hears of it when the task's last job
// has ended, and never under a lock.
class FileDownloader : public std::enable_shared_from_this<FileDownloader>,
                       EventManager::EventHandler<DerUvo::Events::FeatureListUpdateRequest> {
 public:
  enum Result : int {
    Accepted = 0,
    NoSuchTask = -1,
    AlreadyWaiting = -2,
    AlreadyFinished = -3,
    AlreadyRunning = -4,
    StateIsChanging = -5,
    Pausing = -6,
  };

  // The waits of the downloader and of its clients.
  struct Timing {
    uint32_t tickMs = 1000;    // between progress reports; the record is saved at every twelfth
    uint32_t retryMs = 20000;  // after a failure
    uint32_t busyMs = 1000;    // when a task can't be resumed yet
    uint32_t refreshMs = 3'600'000;  // at least, between two looks for newer regions
  };

  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<FileDownloader> GetInstance();
  // How many transfers each running task may have, by the bytes that it lacks (-1: not known yet).
  static std::vector<int> ShareOutJobs(const std::vector<int64_t>& leftBytes);

  void Init(const std::string& rootPath, std::weak_ptr<Foundation::TaskManager> taskManager);
  // Before the first task.
  void SetTiming(const Timing& timing) { m_timing = timing; }
  const Timing& GetTiming() const { return m_timing; }

  // The task's id; the request's list is emptied. -1 for an empty list, and for one with a name
  // that would leave the storage path.
  long BeginDownloadTask(DownloadRequest& request, std::weak_ptr<IDownloadListener> listener);
  // Pausing; Accepted when it was at rest.
  int PauseDownloadTask(long taskId);
  int ResumeDownloadTask(long taskId, std::weak_ptr<IDownloadListener> listener);
  int RemoveDownloadTask(long taskId, bool deleteFiles);
  // Ends the progress reports until a task is prepared again.
  void StopDownloader();

 private:
  static constexpr Common::TaggedLog log{"FileDownloader"};

  using Task = std::shared_ptr<DownloadTask>;
  using Job = std::shared_ptr<DownloadJob>;

  void handle(const DerUvo::Events::FeatureListUpdateRequest& features) override;

  // On workers.
  void PrepareTask(const Task& task);
  void NotifyJobStatus(const Job& job, JobResult result);
  void TimeOut();

  // Under the lock.
  void Post(std::function<void()> work, Foundation::TaskPriority priority, uint32_t delayMs = 0);
  void ScheduleTask();
  void PromoteWaitingTasks();
  void StartJobs(const Task& task);
  void RenewResourceTable();
  int JobCountOf(long taskId) const;
  void TakeOutOfRunning(const Task& task);
  bool TellWhenAtRest(const Task& task);
  void FinishTask(const Task& task);
  void StartTimer();
  std::string RecordPath() const;
  void SaveTask() const;
  void LoadTask();

  Timing m_timing;
  const std::shared_ptr<Foundation::SerialQueue> m_reports =
      std::make_shared<Foundation::SerialQueue>();

  std::mutex m_mutex;  // guards all that follows; before a task's, a job's and the task manager's
  std::weak_ptr<Foundation::TaskManager> m_pTaskManager;
  std::string m_rootPath;
  int32_t m_nextTaskId = 0;
  std::list<Task> m_runningTaskList, m_idleTaskList;
  std::vector<Job> m_jobList;            // also aborted ones, until they have ended
  std::map<long, int> m_resAssignTable;  // how many jobs each running task may have
  bool m_isTimerWanted = false, m_isTickPosted = false;
  int m_ticksSinceSave = 0;
};

}  // namespace Qz::DownLoad
