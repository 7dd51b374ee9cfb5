#include "download/files/StoredTask.h"

#include <algorithm>
#include <charconv>

#include "download/files/FileDownloader.h"
#include "foundation/Factory.h"
#include "foundation/tasks/OwnableTask.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"
#include "http/QzUrl.h"

namespace Qz::DownLoad {
namespace {

using Common::Util;

constexpr size_t largestList = 1 << 24;

FileDownloader& downloader() { return *FileDownloader::GetInstance(); }

}  // namespace

StoredTask::StoredTask(std::string idFile, std::shared_ptr<Foundation::SerialQueue> queue,
                       Reports reports)
    : m_taskIdFile(std::move(idFile)), m_queue(std::move(queue)), m_reports(std::move(reports)) {
  const std::string id = Util::ReadFileFromPath(m_taskIdFile);
  std::from_chars(id.data(), id.data() + id.size(), m_taskId);
}

void StoredTask::Steer(bool isWanted) {
  m_isWanted = isWanted;
  ++m_timesSteered;
}

void StoredTask::Forget() {
  Steer(false);
  m_taskId = -1;
  Foundation::SimpleFileSystem::RemoveFile(m_taskIdFile);
}

void StoredTask::Later(uint32_t delayMs, std::function<void()> work) {
  Steer(true);
  const auto unlessSteered = [this, then = m_timesSteered, work = std::move(work)] {
    if (m_timesSteered == then) work();
  };
  m_queue->postAfter(delayMs, Common::OwnableTask(unlessSteered, weak_from_this()));
}

bool StoredTask::Begin(DownloadRequest request) {
  Remove(false);
  m_taskId = downloader().BeginDownloadTask(request, weak_from_this());
  m_mostDownloaded = m_vainRounds = 0;
  m_timesDamaged.clear();
  Steer(Exists());
  if (Exists()) Util::ReplaceFileAtPath(m_taskIdFile, std::to_string(m_taskId));
  return Exists();
}

bool StoredTask::Resume() {
  const int result = downloader().ResumeDownloadTask(m_taskId, weak_from_this());
  Steer(result != FileDownloader::NoSuchTask);
  if (result == FileDownloader::StateIsChanging)
    Later(downloader().GetTiming().busyMs, [this] { Resume(); });
  return m_isWanted;
}

void StoredTask::Pause() {
  Steer(false);
  downloader().PauseDownloadTask(m_taskId);
}

void StoredTask::Remove(bool deleteFiles) {
  downloader().RemoveDownloadTask(m_taskId, deleteFiles);
  Forget();
}

void StoredTask::Reject(std::function<void()> again) {
  if (++m_badRounds < roundsUntilGivingUp)
    return Later(downloader().GetTiming().retryMs, std::move(again));
  GiveUp();
}

void StoredTask::GiveUp() {
  m_badRounds = 0;
  Remove(true);
  m_reports.givenUp();
}

void StoredTask::CheckList(const TaskStatus& failure, const std::string& url,
                           std::function<void(const std::string&)> compare) {
  const bool isInVain =
      failure.m_errorCode != JobResult::CouldntConnect && m_vainRounds % roundsUntilGivingUp == 0;
  if (failure.m_errorCode != JobResult::Md5Mismatch && !isInVain) return;
  Steer(true);
  const auto take = [this, failure, compare = std::move(compare),
                     then = m_timesSteered](const std::string& list) {
    if (m_timesSteered == then) compare(list);
    if (m_timesSteered == then) TryAgain(failure);
  };
  const auto fetch = [url, take, queue = m_queue, owner = weak_from_this()] {
    std::vector<char> body;
    std::vector<std::string> headers;
    if (QzUrl().Get(url, body, headers, QzUrl::unconditionally, {}, largestList) != QzUrl::OK)
      body.clear();
    const std::string list(body.begin(), body.end());
    queue->post(Common::OwnableTask([take, list] { take(list); }, owner));
  };
  Foundation::FoundationFactory::GetTaskManagerObj()->RunTask(
      __FILE__, __LINE__, fetch, 0, Foundation::TaskPriority::Transfer, false);
}

void StoredTask::NotifyProcess(long taskId, std::shared_ptr<TaskStatus> status) {
  const auto ifStillOurs = [this, taskId, status] {
    if (taskId == m_taskId) Take(*status);
  };
  m_queue->post(Common::OwnableTask(ifStillOurs, weak_from_this()));
}

void StoredTask::Take(const TaskStatus& status) {
  if (status.m_status == TaskStatus::ETaskFinished) {
    Forget();
    return m_reports.finished();
  }
  if (!m_isWanted) return;  // it was on its way when the client paused
  if (status.m_status == TaskStatus::ETaskDownloading) return m_reports.downloading(status);
  if (status.m_status != TaskStatus::ETaskFailed) return;

  if (status.m_errorType == TaskStatus::ErrorType::NoSpace) {
    Steer(false);
    return m_reports.failed(status);
  }
  if (status.m_downloadedSize > m_mostDownloaded) m_vainRounds = 0;
  m_mostDownloaded = std::max(m_mostDownloaded, status.m_downloadedSize);
  if (status.m_errorCode != JobResult::CouldntConnect) ++m_vainRounds;
  const unsigned steered = m_timesSteered;
  m_reports.failed(status);
  if (m_timesSteered == steered) TryAgain(status);
}

void StoredTask::TryAgain(const TaskStatus& failure) {
  if (failure.m_errorCode == JobResult::Md5Mismatch &&
      ++m_timesDamaged[failure.m_errorUrl] == roundsUntilGivingUp)
    GiveUp();
  else
    Later(downloader().GetTiming().retryMs, [this] { Resume(); });
}

}  // namespace Qz::DownLoad
