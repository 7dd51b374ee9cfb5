#include "download/files/StoredTask.h"

#include <charconv>

#include "download/files/FileDownloader.h"
#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"

namespace Qz::DownLoad {
namespace {

using Common::Util;

FileDownloader& downloader() { return *FileDownloader::GetInstance(); }

}  // namespace

StoredTask::StoredTask(std::string idFile, std::shared_ptr<Foundation::SerialQueue> queue,
                       Reports reports)
    : m_taskIdFile(std::move(idFile)), queue_(std::move(queue)), reports_(std::move(reports)) {
  const std::string id = Util::ReadFileFromPath(m_taskIdFile);
  std::from_chars(id.data(), id.data() + id.size(), m_taskId);
}

void StoredTask::steer(bool isWanted) {
  isWanted_ = isWanted;
  ++timesSteered_;
}

void StoredTask::forget() {
  steer(false);
  m_taskId = -1;
  Foundation::SimpleFileSystem::RemoveFile(m_taskIdFile);
}

void StoredTask::later(uint32_t delayMs, std::function<void()> work) {
  steer(true);
  const auto unlessSteered = [this, then = timesSteered_, work = std::move(work)] {
    if (timesSteered_ == then) work();
  };
  queue_->postAfter(delayMs, Common::OwnableTask(unlessSteered, weak_from_this()));
}

bool StoredTask::begin(DownloadRequest request) {
  remove(false);
  m_taskId = downloader().BeginDownloadTask(request, weak_from_this());
  steer(exists());
  if (exists()) Util::ReplaceFileAtPath(m_taskIdFile, std::to_string(m_taskId));
  return exists();
}

bool StoredTask::resume() {
  const int result = downloader().ResumeDownloadTask(m_taskId, weak_from_this());
  steer(result != FileDownloader::NoSuchTask);
  if (result == FileDownloader::StateIsChanging)
    later(downloader().timing().busyMs, [this] { resume(); });
  return isWanted_;
}

void StoredTask::pause() {
  steer(false);
  downloader().PauseDownloadTask(m_taskId);
}

void StoredTask::remove(bool deleteFiles) {
  downloader().RemoveDownloadTask(m_taskId, deleteFiles);
  forget();
}

void StoredTask::reject(std::function<void()> again) {
  if (++badRounds_ < roundsUntilGivingUp)
    return later(downloader().timing().retryMs, std::move(again));
  badRounds_ = 0;
  remove(true);
  reports_.givenUp();
}

void StoredTask::NotifyProcess(long taskId, std::shared_ptr<TaskStatus> status) {
  const auto ifStillOurs = [this, taskId, status] {
    if (taskId == m_taskId) take(*status);
  };
  queue_->post(Common::OwnableTask(ifStillOurs, weak_from_this()));
}

void StoredTask::take(const TaskStatus& status) {
  if (status.m_status == TaskStatus::ETaskFinished) {
    forget();
    return reports_.finished();
  }
  if (!isWanted_) return;  // it was on its way when the client paused
  if (status.m_status == TaskStatus::ETaskDownloading) return reports_.downloading(status);
  if (status.m_status != TaskStatus::ETaskFailed) return;

  if (status.m_errorType == TaskStatus::ErrorType::NoSpace) {
    steer(false);
    return reports_.failed(status);
  }
  reports_.failed(status);
  if (status.m_errorCode == JobResult::Md5Mismatch)
    reject([this] { resume(); });
  else
    later(downloader().timing().retryMs, [this] { resume(); });
}

}  // namespace Qz::DownLoad
