/*
 * Turns the files of one task into download jobs and books the results of those jobs as the task's
 * state. CalcTotalDownloadSize learns the sizes and takes the task from preparing to downloading;
 * after that CreateJob hands out jobs and MergeDownloadedBlock takes back their results, until the
 * files are finished or the task fails. The status ties the steps together: one that finds another
 * status than it needs changes nothing, so a pause or removal also stops work under way on another
 * thread. The private helpers expect m_mutex to be held, but LearnSize and Tell take it
 * themselves.
 */
#include "download/files/DownloadTask.h"

#include <algorithm>
#include <chrono>

#include "foundation/util/FileSystem.h"

namespace Qz::DownLoad {
namespace {

using enum TaskStatus::ETaskStatus;
using ErrorType = TaskStatus::ErrorType;

// The steady clock only runs forward, so a change of the system time can't spoil the measured
// speed.
int64_t nowMs() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// Tasks that an old version left have no folder of their own.
std::string folderOf(const TaskRecord& task) {
  return task.storagePath.empty() && !task.items.empty() ? task.items.front().basePath
                                                         : task.storagePath;
}

}  // namespace

DownloadTask::DownloadTask(TaskRecord record)
    : m_taskId(record.taskId), m_storagePath(folderOf(record)), m_taskStatus(record.status) {
  m_itemList.reserve(record.items.size());
  for (ItemRecord& item : record.items) {
    // The size of the list is the place that this item is about to get: an MD5 error in the third
    // record is noted as 2. The status must be read before the item is moved from.
    if (item.status == EItemMd5Error) m_failedItems.push_back(m_itemList.size());
    m_itemList.emplace_back(std::move(item));
  }
}

TaskRecord DownloadTask::Record() const {
  const std::lock_guard lock(m_mutex);
  TaskRecord record{m_taskStatus, m_storagePath, static_cast<int32_t>(m_taskId), {}};
  for (const DownloadItem& item : m_itemList) record.items.push_back(item.Record());
  return record;
}

void DownloadTask::SetListener(std::weak_ptr<IDownloadListener> listener) {
  const std::lock_guard lock(m_mutex);
  m_pListener = std::move(listener);
}

TaskStatus::ETaskStatus DownloadTask::GetTaskStatus() const {
  const std::lock_guard lock(m_mutex);
  return m_taskStatus.m_status;
}

void DownloadTask::SetTaskStatus(TaskStatus::ETaskStatus status) {
  const std::lock_guard lock(m_mutex);
  m_taskStatus.m_status = status;
  if (status != ETaskWaiting) return;
  m_taskStatus.m_errorType = ErrorType::None;
  m_taskStatus.m_errorCode = JobResult::Done;
  m_taskStatus.m_errorUrl.clear();
}

int64_t DownloadTask::GetLeftTaskSize() const {
  const std::lock_guard lock(m_mutex);
  // Held at 0 in case more bytes are counted than the total names.
  return std::max<int64_t>(m_taskStatus.m_totalSize - m_taskStatus.m_downloadedSize, 0);
}

// Counts afresh instead of adding to the old sums, so bytes that an item no longer counts drop
// out. Items of 100 and 50 bytes with 100 and 20 loaded give 150 and 120.
void DownloadTask::AddUpSizes() {
  m_taskStatus.m_totalSize = m_taskStatus.m_downloadedSize = 0;
  for (const DownloadItem& item : m_itemList) {
    m_taskStatus.m_totalSize += item.Record().GetItemSize();
    m_taskStatus.m_downloadedSize += item.Record().GetDownloadedSize();
  }
}

bool DownloadTask::IsAllFinished() const {
  return std::ranges::all_of(m_itemList,
                             [](const auto& item) { return item.Status() == EItemFinished; });
}

bool DownloadTask::LacksSpace() const {
  // The test for left > 0 must come before the cast: a negative number would turn into a huge
  // unsigned one and look like a full disk.
  const int64_t left = m_taskStatus.m_totalSize - m_taskStatus.m_downloadedSize;
  return left > 0 && static_cast<uint64_t>(left) >
                         Foundation::SimpleFileSystem::GetFreeDiskSpace(m_storagePath);
}

void DownloadTask::Fail(ErrorType type, JobResult code, const std::string& url) {
  m_taskStatus.m_status = ETaskFailed;
  m_taskStatus.m_errorType = type;
  m_taskStatus.m_errorCode = code;
  m_taskStatus.m_errorUrl = url;
}

void DownloadTask::FailItem(size_t index, JobResult result, const std::string& url) {
  // Erasing first keeps each file in the list once and moves it to the end: when file 2 fails
  // again, {2, 0} becomes {0, 2}, and CreateJob turns to file 0 next.
  std::erase(m_failedItems, index);
  m_failedItems.push_back(index);
  if (result == JobResult::WriteFailed && LacksSpace())
    Fail(ErrorType::NoSpace, m_taskStatus.m_errorCode, url);
  else
    Fail(ErrorType::Block, result, url);
}

int64_t DownloadTask::CalcTotalDownloadSize() {
  for (size_t index = 0; index < m_itemList.size(); ++index)
    if (!LearnSize(index)) return -1;

  const std::lock_guard lock(m_mutex);
  // The lock was free after the last LearnSize, so a pause or removal may have come in between. It
  // must win over the change to downloading.
  if (m_taskStatus.m_status != ETaskPreparing) return -1;
  AddUpSizes();
  m_taskStatus.m_progress = 0;
  if (LacksSpace()) {
    // Code and URL are handed back as they were; the lack of space shows in the error type alone.
    Fail(ErrorType::NoSpace, m_taskStatus.m_errorCode, m_taskStatus.m_errorUrl);
    return -1;
  }
  m_taskStatus.m_status = ETaskDownloading;
  return m_taskStatus.m_totalSize;
}

bool DownloadTask::LearnSize(size_t index) {
  std::unique_lock lock(m_mutex);
  if (m_taskStatus.m_status != ETaskPreparing) return false;
  // Works on a copy, so that the lock can be free while the server is asked and other threads
  // aren't held up. The index stays valid meanwhile, since the list isn't changed after the
  // constructor. The status has to be tested again once the lock is back.
  FileItem file = m_itemList[index].Record().file;
  lock.unlock();
  std::string failedUrl;
  const JobResult result = DownloadItem::CalcItemSize(file, failedUrl);
  lock.lock();
  if (m_taskStatus.m_status != ETaskPreparing) return false;
  if (result != JobResult::Done) {
    Fail(ErrorType::SizeQuery, result, failedUrl);
    return false;
  }
  m_itemList[index].SetSizes(file);
  // Counts files, not bytes: 0.5 after the second of four. Status passes it on as long as no total
  // size is known.
  m_taskStatus.m_progress = static_cast<float>(index + 1) / static_cast<float>(m_itemList.size());
  return true;
}

// Open files are finished first. One that has failed waits until no other is left: its next failure
// would cost them their blocks in flight.
std::shared_ptr<DownloadJob> DownloadTask::CreateJob() {
  const std::lock_guard lock(m_mutex);
  bool isOtherLeft = false;
  for (const bool isOpen : {true, false}) {
    for (size_t index = 0; index < m_itemList.size(); ++index) {
      // Asked in each round, because CreateJobOf makes the task fail when a file can't be opened.
      if (m_taskStatus.m_status != ETaskDownloading) return nullptr;
      const EItemStatus status = m_itemList[index].Status();
      const bool hasFailed = std::ranges::count(m_failedItems, index) > 0;
      if (status == EItemFinished || hasFailed || (status == EItemActive) != isOpen) continue;
      if (auto job = CreateJobOf(index)) return job;
      // A file that is unfinished but has no job to give still counts as left, and so holds back
      // the failed ones.
      isOtherLeft = true;
    }
  }
  if (isOtherLeft) return nullptr;
  // Only the first unfinished entry is tried, the one whose last failure is the longest ago.
  for (const size_t index : m_failedItems)
    if (m_itemList[index].Status() != EItemFinished) return CreateJobOf(index);
  return nullptr;
}

std::shared_ptr<DownloadJob> DownloadTask::CreateJobOf(size_t index) {
  DownloadItem& item = m_itemList[index];
  if (item.Status() != EItemActive && !item.ActiveItem()) {
    FailItem(index, JobResult::WriteFailed, item.Record().file.m_url);
    return nullptr;
  }
  auto job = item.CreateJob();
  if (job) {
    // The way back for the result: the downloader finds the task by the first number,
    // MergeDownloadedBlock the file by the second.
    job->m_taskId = m_taskId;
    job->m_itemId = index;
  }
  return job;
}

void DownloadTask::MergeDownloadedBlock(const DownloadJob& job, JobResult result) {
  const std::lock_guard lock(m_mutex);
  // Results that arrive after a pause, failure or removal are dropped.
  if (m_taskStatus.m_status != ETaskDownloading) return;
  if (result == JobResult::Done || result == JobResult::Md5Mismatch) {
    // The item has the last word: its answer replaces the result, so trouble that it meets with a
    // loaded block still makes the task fail below. An aborted job is no failure.
    result = m_itemList[job.m_itemId].MergeDownloadedBlock(job, result);
    AddUpSizes();
    m_speed.note(nowMs(), m_taskStatus.m_downloadedSize);
  }
  if (result != JobResult::Done && result != JobResult::Aborted)
    FailItem(job.m_itemId, result, job.m_url);
  else if (IsAllFinished())
    m_taskStatus.m_status = ETaskFinished;
}

void DownloadTask::ResetDownloadList() {
  const std::lock_guard lock(m_mutex);
  for (DownloadItem& item : m_itemList) item.DeactiveItem();
  m_speed = {};
}

bool DownloadTask::CheckTaskFinished() const {
  const std::lock_guard lock(m_mutex);
  const bool isFinished = IsAllFinished();
  log.info("CheckTaskFinished: Task(" + std::to_string(m_taskId) + ") " +
           (isFinished ? "finished" : " not finished"));
  return isFinished;
}

bool DownloadTask::FinishTask() {
  const std::lock_guard lock(m_mutex);
  // Set first, so that Fail can overwrite it. The loop goes on after a failure, and the last file
  // that failed gives the URL.
  m_taskStatus.m_status = ETaskFinished;
  for (DownloadItem& item : m_itemList)
    if (!item.FinishItem())
      Fail(ErrorType::Block, JobResult::WriteFailed, item.Record().file.m_url);
  AddUpSizes();
  return m_taskStatus.m_status == ETaskFinished;
}

void DownloadTask::Terminate(bool deleteFiles) {
  const std::lock_guard lock(m_mutex);
  m_taskStatus.m_status = ETaskRemoved;
  for (DownloadItem& item : m_itemList) deleteFiles ? item.RemoveItem() : item.DeactiveItem();
}

TaskStatus DownloadTask::Status() const {
  const std::lock_guard lock(m_mutex);
  TaskStatus status = m_taskStatus;
  const auto state = status.m_status;
  status.m_speed = state == ETaskDownloading ? m_speed.bytesPerSecond() : 0;
  // Finished counts as 1 without a division, even when the total is 0. Otherwise the bytes decide,
  // 30 of 120 giving 0.25, and a removed task shows 0.
  if (state == ETaskFinished)
    status.m_progress = 1;
  else if (state != ETaskRemoved && status.m_totalSize > 0)
    status.m_progress =
        static_cast<double>(status.m_downloadedSize) / static_cast<double>(status.m_totalSize);
  else if (state != ETaskWaiting && state != ETaskPreparing)
    status.m_progress = 0;
  return status;
}

bool DownloadTask::Tell(const TaskStatus& status) {
  std::unique_lock lock(m_mutex);
  // The listener is held by a strong pointer and called without the lock: it may steer the
  // downloader, which would lock this same mutex again and hang.
  const auto listener = m_pListener.lock();
  lock.unlock();
  if (listener) listener->NotifyProcess(m_taskId, std::make_shared<TaskStatus>(status));
  return listener != nullptr;
}

void DownloadTask::NotifyTaskState(const TaskStatus& status) {
  const bool isTold = Tell(status);
  log.info("NotifyTaskState: task(" + std::to_string(m_taskId) + "), state " +
           std::to_string(status.m_status) + (isTold ? ", notified" : ""));
}

}  // namespace Qz::DownLoad
