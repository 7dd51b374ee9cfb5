/*
 * Moves tasks between an idle and a running list and has the jobs of the running ones done by the
 * task manager's workers. A new or resumed task waits among the idle until PromoteWaitingTasks
 * finds it a place; PrepareTask then learns its sizes and ScheduleTask starts its jobs. Each job
 * ends in NotifyJobStatus, which books the result and schedules again. A running task that is
 * paused, removed, failed or finished leaves through TakeOutOfRunning, which frees its place for
 * others. Reports go through the queue m_reports, so no listener is called under m_mutex. Init has
 * to come first, as it supplies the task manager and the root path.
 */
#include "download/files/FileDownloader.h"

#include <algorithm>

#include "download/files/DownloadTask.h"
#include "download/files/Folders.h"
#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/Util.h"

namespace Qz::DownLoad {
namespace {

using Common::Util;
using Foundation::TaskPriority;
using enum TaskStatus::ETaskStatus;

constexpr size_t runningLimit = 3;
constexpr int resourceLimit = 10;
constexpr int32_t lastTaskId = 0x0FFFFFFE;
// With the default tick of 1000 ms the record is saved every 12 seconds, besides the saves at
// changes of state.
constexpr int ticksBetweenSaves = 12;

std::shared_ptr<DownloadTask> FindTask(long taskId,
                                       const std::list<std::shared_ptr<DownloadTask>>& list) {
  const auto found = std::ranges::find(list, taskId, &DownloadTask::Id);
  return found == list.end() ? nullptr : *found;
}

}  // namespace

bool announcesMapDataPath(const DerUvo::Events::FeatureListUpdateRequest& features) {
  // The first feature of that name decides; a list without it counts as not available.
  for (const auto& feature : features.allFeatures())
    if (feature.getName() == "FE_MAP_DATA_PATH")
      return feature.getStatus() == DerUvo::Events::FeatureStatus_Available;
  return false;
}

std::shared_ptr<FileDownloader> FileDownloader::GetInstance() {
  // The pointer itself is on the heap and never deleted, so no destructor runs at exit while
  // workers may still be busy. Post needs the object to be owned by a shared pointer, for
  // weak_from_this.
  static const auto* const instance = new std::shared_ptr(std::make_shared<FileDownloader>());
  return *instance;
}

void FileDownloader::Init(const std::string& rootPath,
                          std::weak_ptr<Foundation::TaskManager> taskManager) {
  const std::lock_guard lock(m_mutex);
  m_rootPath = rootPath;
  m_pTaskManager = std::move(taskManager);
  // Only into empty lists: a second Init would otherwise add the recorded tasks once more.
  if (m_runningTaskList.empty() && m_idleTaskList.empty()) LoadTask();
}

void FileDownloader::handle(const DerUvo::Events::FeatureListUpdateRequest& features) {
  if (!announcesMapDataPath(features)) return;
  const std::lock_guard lock(m_mutex);
  // Gives a record that couldn't be read at Init another try, but leaves tasks alone that are
  // already here.
  if (!m_runningTaskList.empty() || !m_idleTaskList.empty()) return;
  log("reload task!");
  LoadTask();
}

// ---- Steering

long FileDownloader::BeginDownloadTask(DownloadRequest& request,
                                       std::weak_ptr<IDownloadListener> listener) {
  TaskRecord record;
  record.storagePath = request.m_storagePath;
  for (const auto& file : request.m_fileList) {
    // Sizes of 0 or less pass, since the server is asked for them. A refusal leaves the request's
    // list as it was, because it is cleared only after all checks.
    if (!file->hasPlainNames() || file->m_size > largestFile) return -1;
    record.items.emplace_back().file = *file;
    record.items.back().basePath = request.m_storagePath;
  }
  if (record.items.empty()) return -1;
  request.m_fileList.clear();

  const std::lock_guard lock(m_mutex);
  record.taskId = m_nextTaskId;
  // After 0x0FFFFFFE the ids start again at 0, so they stay positive or 0 and can't be mistaken
  // for the -1 of a refusal.
  m_nextTaskId = m_nextTaskId >= lastTaskId ? 0 : m_nextTaskId + 1;
  const auto task = std::make_shared<DownloadTask>(std::move(record));
  task->SetListener(std::move(listener));
  m_idleTaskList.push_back(task);
  PromoteWaitingTasks();
  SaveTask();  // before the client stores the id: after a kill it must not be another's
  return task->Id();
}

int FileDownloader::PauseDownloadTask(long taskId) {
  const std::lock_guard lock(m_mutex);
  const Task running = FindTask(taskId, m_runningTaskList);
  const Task task = running ? running : FindTask(taskId, m_idleTaskList);
  if (!task) return NoSuchTask;
  // Already taken out of running, but aborted jobs haven't ended yet. The caller has to try again
  // later.
  if (!running && JobCountOf(taskId) > 0) {
    log.info("PauseDownloadTask: Task ", taskId, " state is changing");
    return StateIsChanging;
  }
  const auto status = task->GetTaskStatus();
  log("PauseDownloadTask, task status is: ", status);
  if (status == ETaskFinished) return AlreadyFinished;
  // At rest already, paused or failed; a failed task keeps its status and error.
  if (!running && status != ETaskWaiting) return Accepted;

  // The status comes first: a CalcTotalDownloadSize still waiting for a server on a worker then
  // gives up instead of starting the download.
  task->SetTaskStatus(ETaskUserPaused);
  if (running) TakeOutOfRunning(task);
  SaveTask();
  // False while jobs are still ending; the last of them makes the report in NotifyJobStatus.
  const bool isTold = TellWhenAtRest(task);
  log.info("PauseTask: Task ", taskId,
           !running ? " is paused directly"
           : isTold ? " is paused and notified"
                    : " is pausing");
  ScheduleTask();
  return Pausing;
}

int FileDownloader::ResumeDownloadTask(long taskId, std::weak_ptr<IDownloadListener> listener) {
  const std::lock_guard lock(m_mutex);
  const Task task = FindTask(taskId, m_idleTaskList);
  if (!task) return FindTask(taskId, m_runningTaskList) ? AlreadyRunning : NoSuchTask;
  // Jobs are matched to tasks by id alone, so the results of old ones would be booked for the new
  // run. They must have ended first.
  if (JobCountOf(taskId) > 0) {
    log.info("ResumeDownloadTask: Task ", taskId, " state is changing");
    return StateIsChanging;
  }
  if (task->GetTaskStatus() == ETaskWaiting) return AlreadyWaiting;

  // An expired listener leaves the former one in place.
  if (!listener.expired()) task->SetListener(std::move(listener));
  // With all files complete there is nothing to fetch; only the last step, the final names, is
  // done.
  if (task->CheckTaskFinished()) {
    log.info("ResumeTask: Task ", taskId, " notify finish directly");
    FinishTask(task);
    return Accepted;
  }
  task->SetTaskStatus(ETaskWaiting);
  PromoteWaitingTasks();
  if (FindTask(taskId, m_runningTaskList))
    log.info("ResumeTask: Task ", taskId, " schedule to running queue");
  return Accepted;
}

int FileDownloader::RemoveDownloadTask(long taskId, bool deleteFiles) {
  const std::lock_guard lock(m_mutex);
  // This puts the task into the idle list, so the search below finds it whether it was running or
  // not.
  if (const Task running = FindTask(taskId, m_runningTaskList)) TakeOutOfRunning(running);
  const Task task = FindTask(taskId, m_idleTaskList);
  if (!task) return NoSuchTask;
  m_idleTaskList.remove(task);
  // Saved before the files are deleted, so that a kill in between can't bring back a task whose
  // files are gone.
  SaveTask();
  task->Terminate(deleteFiles);
  // Posted without waiting for the jobs: the task is in neither list now, so NotifyJobStatus
  // couldn't find it to report later.
  m_reports->post([task] { task->NotifyTaskState(task->Status()); });
  ScheduleTask();
  return Accepted;
}

// ---- Work

void FileDownloader::Post(std::function<void()> work, TaskPriority priority, uint32_t delayMs) {
  // Without a task manager the work is dropped and nobody is told.
  if (const auto taskManager = m_pTaskManager.lock())
    taskManager->RunTask(__FILE__, __LINE__, Common::OwnableTask(std::move(work), weak_from_this()),
                         delayMs, priority, false);
}

void FileDownloader::PrepareTask(const Task& task) {
  // Called without the lock, since it may wait long for a server. The task can be paused or
  // removed meanwhile; the result is then -1 but the status isn't failed.
  const bool isSized = task->CalcTotalDownloadSize() >= 0;
  const std::lock_guard lock(m_mutex);
  if (isSized) {
    // The missing bytes are known only now, so the shares of all running tasks change.
    RenewResourceTable();
    SaveTask();
  } else if (task->GetTaskStatus() == ETaskFailed && !FindTask(task->Id(), m_runningTaskList)) {
    log.info("PrepareTask: Failed Task(", task->Id(), ") does not in running queue");
  }
  ScheduleTask();
}

void FileDownloader::ScheduleTask() {
  // Goes through a copy, because TakeOutOfRunning changes the list. The status is tested after
  // StartJobs, which can itself make a task fail.
  for (const Task& task : std::list(m_runningTaskList)) {
    StartJobs(task);
    if (task->GetTaskStatus() != ETaskFailed) continue;
    TakeOutOfRunning(task);
    SaveTask();
    TellWhenAtRest(task);
  }
  PromoteWaitingTasks();
}

void FileDownloader::PromoteWaitingTasks() {
  // Also a copy, as tasks leave the list on the way. Those that have been in it longest get the
  // free places first.
  for (const Task& task : std::list(m_idleTaskList)) {
    if (m_runningTaskList.size() == runningLimit) return;
    if (task->GetTaskStatus() != ETaskWaiting) continue;
    task->SetTaskStatus(ETaskPreparing);
    m_idleTaskList.remove(task);
    m_runningTaskList.push_back(task);
    RenewResourceTable();
    StartTimer();
    Post([this, task] { PrepareTask(task); }, TaskPriority::Transfer);
  }
}

// The first job of a task needs no free place: all others may hang at another task's server.
void FileDownloader::StartJobs(const Task& task) {
  // From the second job on both limits hold: with 9 jobs in all and this task at 2 of 4, one more
  // is started, then the total of ten stops it. Aborted jobs count until they have ended.
  while (JobCountOf(task->Id()) == 0 || (std::ssize(m_jobList) < resourceLimit &&
                                         JobCountOf(task->Id()) < m_resAssignTable[task->Id()])) {
    const Job job = task->CreateJob();
    if (!job) return;
    // Listed before it is posted, so the next round of the loop already counts it.
    m_jobList.push_back(job);
    Post([this, job] { NotifyJobStatus(job, job->Run()); }, TaskPriority::Transfer);
  }
}

void FileDownloader::NotifyJobStatus(const Job& job, JobResult result) {
  const std::lock_guard lock(m_mutex);
  // Must come first: TellWhenAtRest and StartJobs below count the jobs that are left.
  std::erase(m_jobList, job);
  const long taskId = job->m_taskId;
  if (const Task running = FindTask(taskId, m_runningTaskList)) {
    running->MergeDownloadedBlock(*job, result);
    if (running->GetTaskStatus() == ETaskFinished) {
      log.info("NotifyJobStatus: Task ", taskId, " finished");
      // FinishTask looks for the task in the idle list, so it has to be moved there first. This
      // also closes the files before they get their final names.
      TakeOutOfRunning(running);
      SaveTask();
      FinishTask(running);
    }
  } else if (const Task idle = FindTask(taskId, m_idleTaskList)) {
    log.info("NotifyJobStatus: Task ", taskId,
             TellWhenAtRest(idle) ? " notified" : " not notified");
  }
  ScheduleTask();
}

void FileDownloader::FinishTask(const Task& task) {
  // A task that fails here stays in the idle list and can be resumed; a finished one leaves the
  // list, and with the next save the record too.
  if (task->FinishTask()) {
    m_idleTaskList.remove(task);
    log.info("FinishTask: Task ", task->Id(), " finished");
  }
  SaveTask();
  TellWhenAtRest(task);
}

void FileDownloader::TakeOutOfRunning(const Task& task) {
  // Callers pass a pointer of their own: a reference into the running list would dangle after this
  // line.
  m_runningTaskList.remove(task);
  m_idleTaskList.push_back(task);
  for (const Job& job : m_jobList)
    if (job->m_taskId == task->Id()) job->Abort();
  task->ResetDownloadList();
  // Comes after the move, so that the share of this task goes to those still running.
  RenewResourceTable();
}

bool FileDownloader::TellWhenAtRest(const Task& task) {
  if (JobCountOf(task->Id()) > 0) return false;
  // The status is taken now, under the lock, so later changes don't alter a report that is still
  // in the queue.
  m_reports->post([task, status = task->Status()] { task->NotifyTaskState(status); });
  return true;
}

int FileDownloader::JobCountOf(long taskId) const {
  return static_cast<int>(std::ranges::count(m_jobList, taskId, &DownloadJob::m_taskId));
}

std::vector<int> FileDownloader::ShareOutJobs(const std::vector<int64_t>& leftBytes) {
  int64_t total = 0;
  for (const int64_t left : leftBytes) total += std::max<int64_t>(left, 0);
  // What is left of the ten once each task has its one job; this part is shared by missing bytes.
  const int64_t spare = resourceLimit - std::ssize(leftBytes);
  std::vector<int> limits;
  // Adding total / 2 rounds to the nearest. {600, 300, -1} has 7 to spare and gives 6, 3 and 1.
  // Rounding can lift the sum above ten, as {1, 15} gives 2 and 9; StartJobs keeps to the limit
  // itself. When nothing is missing total is 0, but then no division takes place.
  for (const int64_t left : leftBytes)
    limits.push_back(1 + (left > 0 ? static_cast<int>((spare * left + total / 2) / total) : 0));
  return limits;
}

void FileDownloader::RenewResourceTable() {
  std::vector<int64_t> leftBytes;
  // A task that isn't downloading yet is entered as -1 and so gets a single job.
  for (const Task& task : m_runningTaskList)
    leftBytes.push_back(task->GetTaskStatus() == ETaskDownloading ? task->GetLeftTaskSize() : -1);
  const std::vector<int> limits = ShareOutJobs(leftBytes);
  m_resAssignTable.clear();
  for (auto limit = limits.begin(); const Task& task : m_runningTaskList) {
    log.info("RenewResourceTable: Task ", task->Id(), ", resource limit ", *limit,
             ", resource occupied ", JobCountOf(task->Id()));
    m_resAssignTable[task->Id()] = *limit++;
  }
}

// ---- The timer

void FileDownloader::StartTimer() {
  m_isTimerWanted = true;
  // At most one tick is posted at a time, however many tasks are promoted; a second chain would
  // double the reports.
  if (!std::exchange(m_isTickPosted, true))
    Post([this] { TimeOut(); }, TaskPriority::Medium, m_timing.tickMs);
}

void FileDownloader::StopDownloader() {
  const std::lock_guard lock(m_mutex);
  // A tick already posted still comes, and then ends the chain in TimeOut. If a task is promoted
  // before that, the same tick carries on.
  m_isTimerWanted = false;
}

void FileDownloader::TimeOut() {
  const std::lock_guard lock(m_mutex);
  // This tick is used up; without the reset StartTimer would never post another.
  m_isTickPosted = false;
  // An abort that came just before a transfer began has missed it.
  for (const Job& job : m_jobList)
    if (job->IsAborted()) job->Abort();
  if (!m_isTimerWanted || (m_runningTaskList.empty() && m_jobList.empty())) return;

  // Relies on the order of the enum: waiting, preparing and downloading are 0 to 2. The other
  // states are told once, by NotifyTaskState.
  for (const auto* list : {&m_runningTaskList, &m_idleTaskList})
    for (const Task& task : *list)
      if (const TaskStatus status = task->Status(); status.m_status <= ETaskDownloading)
        m_reports->post([task, status] { task->NotifyTaskProcess(status); });
  if (++m_ticksSinceSave == ticksBetweenSaves) {
    m_ticksSinceSave = 0;
    SaveTask();
  }
  StartTimer();
}

// ---- The record

std::string FileDownloader::RecordPath() const {
  // The folder is made when it's missing, for reading as well as for writing.
  return joinPath(makeFolder(joinPath(m_rootPath, "tmp")), "taskRecord.bin");
}

void FileDownloader::SaveTask() const {
  // The next id is stored too, so that ids go on after a restart instead of beginning at 0 again.
  TaskRecordFile file{m_nextTaskId, {}};
  for (const auto* list : {&m_runningTaskList, &m_idleTaskList})
    for (const Task& task : *list) file.tasks.push_back(task->Record());
  Util::ReplaceFileAtPath(RecordPath(), file.write());
}

// Nothing runs before its client has asked for it again: it would have no listener.
void FileDownloader::LoadTask() {
  TaskRecordFile file;
  // If the record can't be read, the lists and the next id stay as they are.
  if (!file.read(Util::ReadFileFromPath(RecordPath()))) return;
  m_nextTaskId = file.nextTaskId;
  for (TaskRecord& task : file.tasks) {
    auto& status = task.status.m_status;
    if (status == ETaskRemoved) continue;
    // Waiting, preparing and downloading become paused; finished, paused and failed tasks keep
    // their status.
    if (status <= ETaskDownloading) status = ETaskUserPaused;
    m_idleTaskList.push_back(std::make_shared<DownloadTask>(std::move(task)));
  }
}

}  // namespace Qz::DownLoad
