#include "download/voice/TtsDownloadAdapter.h"

#include <algorithm>
#include <filesystem>

#include "download/files/Folders.h"
#include "download/files/HandleOnQueue.h"
#include "engine/regions/RegionFiles.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "http/HttpHeaders.h"
#include "messages/internal/FileStorage.h"
#include "messages/internal/TtsDownload.h"

namespace Qz::DownLoad {
namespace {

using namespace DerUvo::Events;
using Common::Util;
using Foundation::SimpleFileSystem;

constexpr char descriptionName[] = "ttsConfig.bin";
// Its name until all files that it lists are there.
constexpr char pendingDescriptionName[] = "ttsConfig.bin.downloading";

constexpr Common::TaggedLog log{"TtsDownloadAdapter"};

bool isDigest(const std::string& text) {
  return text.size() == 32 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

// The files of a description, without their address. None for one that is missing or damaged, or
// that has a name which would leave the folder.
std::vector<FileItem> filesOf(const std::string& bytes) {
  Events::Internal::FolderItem description;
  if (!description.parseFromString(bytes)) return {};
  std::vector<FileItem> files;
  for (const auto& folder : description.allSubItems()) {
    for (const auto& file : folder.allFiles()) {
      const bool hasDigest = isDigest(file.getMd5());
      files.push_back({.m_name = file.getFileName(),
                       .m_folder = folder.getFolderName(),
                       .m_localName = file.getFileName(),
                       .m_size = file.getFileSize(),
                       .m_md5 = hasDigest ? file.getMd5() : "",
                       .m_bCheckMd5 = hasDigest});
      if (folder.getFolderName().empty() || !files.back().hasPlainNames()) return {};
    }
  }
  return files;
}

std::vector<FileItem> filesListedIn(const std::string& path) {
  return filesOf(Util::ReadFileFromPath(path));
}

bool areAllThere(const std::vector<FileItem>& files, const std::string& dataPath) {
  return !files.empty() && std::ranges::all_of(files, [&](const FileItem& file) {
    std::error_code error;
    return std::filesystem::exists(joinPath(joinPath(dataPath, file.m_folder), file.m_name), error);
  });
}

// A description whose files are not all there is dropped, so that all are fetched again. One that
// can't be read, as while no descriptor is free, says nothing about them.
bool CheckTtsReady(const std::string& dataPath) {
  const std::string path = joinPath(dataPath, descriptionName);
  const std::optional<std::string> description = micro::readWholeFile(path);
  const bool isReady = description && areAllThere(filesOf(*description), dataPath);
  if (description && !isReady) SimpleFileSystem::RemoveFile(path);
  return isReady;
}

void letMapsFinish() { broadcast(Events::Internal::TtsDownloading().setPercent(1)); }

void announce(const std::string& dataPath) {
  broadcast(Events::Internal::TtsDataReady().setDataPath(dataPath));
}

}  // namespace

std::shared_ptr<TtsDownloadAdapter> TtsDownloadAdapter::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<TtsDownloadAdapter>(new TtsDownloadAdapter);
  return *instance;
}

TtsDownloadAdapter::TtsDownloadAdapter() {
  handleOnQueue<StartMapRegionDownloadRequest, StartMapRegionDownloadStatus,
                PauseMapRegionDownloadStatus, PauseMapRegionDownloadError,
                CancelMapRegionDownloadStatus, ServiceLocatorUpdateRequest>(*m_queue, *this);
}

void TtsDownloadAdapter::Init(const std::string& rootPath) {
  const std::string dataPath = makeFolder(joinPath(rootPath, "qzresource/ttsdata"));
  const std::string idFile =
      joinPath(makeFolder(joinPath(rootPath, "tmp")), "ttsdownloadTaskId.bin");
  if (CheckTtsReady(dataPath)) announce(dataPath);

  m_queue->post([this, dataPath, idFile] {
    if (std::exchange(m_dataPath, dataPath) == dataPath) return;
    m_task = std::make_shared<StoredTask>(
        idFile, m_queue,
        StoredTask::Reports{.downloading =
                                [](const TaskStatus& status) {
                                  log("Download Percent : " + Util::DoubleToStr(status.m_progress));
                                },
                            .finished = [this] { OnTaskFinished(); },
                            .failed = [this](const auto& status) { OnTaskFailed(status); },
                            .givenUp = [this] { OnGivenUp(); }});
  });
}

void TtsDownloadAdapter::Suspend() {
  m_queue->post([this] { StopTtsDownload(m_waitingRegion); });
}

void TtsDownloadAdapter::GoOn() {
  m_queue->post([this] {
    if (m_task->Exists() && !m_bDownloading) FetchUnlessThere();
  });
}

void TtsDownloadAdapter::handle(const StartMapRegionDownloadRequest&) { FetchUnlessThere(); }

// Only the answers tell which region is under way. That of an earlier pause may have come since the
// request.
void TtsDownloadAdapter::handle(const StartMapRegionDownloadStatus& started) {
  m_waitingRegion = started.getRegionId();
  if (m_isStopped) FetchUnlessThere();
}

void TtsDownloadAdapter::handle(const PauseMapRegionDownloadStatus& paused) {
  StopTtsDownload(paused.getRegionId());
}

void TtsDownloadAdapter::handle(const PauseMapRegionDownloadError&) { StopTtsDownload(""); }

void TtsDownloadAdapter::handle(const CancelMapRegionDownloadStatus& cancelled) {
  StopTtsDownload(cancelled.getRegionId());
}

void TtsDownloadAdapter::handle(const ServiceLocatorUpdateRequest& locator) {
  m_isLocatorKnown = true;
  for (const auto& service : locator.allServices())
    if (service.getName() == "ttsClientRes" && !service.getUrl().empty())
      m_resourceUrl = service.getUrl();
  if (m_bStartPending) StartTtsDownload();
}

void TtsDownloadAdapter::FetchUnlessThere() {
  m_isStopped = false;
  if (CheckTtsReady(m_dataPath)) return letMapsFinish();
  if (!m_bDownloading) StartTtsDownload();
}

void TtsDownloadAdapter::StartTtsDownload() {
  m_bStartPending = m_resourceUrl.empty();
  m_bDownloading = !m_bStartPending;
  if (m_bStartPending) {
    if (m_isLocatorKnown) letMapsFinish();  // this server offers no voice
    return;
  }
  const std::string pending = joinPath(makeFolder(m_dataPath), pendingDescriptionName);
  log(pending);
  std::error_code error;
  if (!std::filesystem::exists(pending, error)) return BeginDescription();
  m_isFetchingFiles = true;
  if (!m_task->Resume()) StartDataDownload();
}

void TtsDownloadAdapter::StopTtsDownload(const std::string& regionId) {
  if (!m_waitingRegion.empty() && !Util::Equal(m_waitingRegion, regionId)) return;
  m_waitingRegion.clear();
  m_isStopped = true;
  m_task->Pause();
  m_bStartPending = m_bDownloading = false;
}

void TtsDownloadAdapter::BeginDescription() {
  SimpleFileSystem::RemoveFile(joinPath(m_dataPath, pendingDescriptionName));
  const FileItem description{.m_name = descriptionName,
                             .m_url = m_resourceUrl,
                             .m_localName = pendingDescriptionName,
                             .m_size = FileItem::unknownSize};
  m_task->Begin({{std::make_shared<FileItem>(description)}, m_dataPath});
  m_isFetchingFiles = false;
}

void TtsDownloadAdapter::StartDataDownload() {
  const std::string pending = joinPath(m_dataPath, pendingDescriptionName);
  DownloadRequest request{{}, m_dataPath};
  for (FileItem& file : filesListedIn(pending)) {
    file.m_url = Util::ConcatenateUrlPath(m_resourceUrl, file.m_folder);
    makeFolder(joinPath(m_dataPath, file.m_folder));
    log("Download url:" + Url::urlForLog(file.m_url) + "  Filename:" + file.m_name);
    request.m_fileList.push_back(std::make_shared<FileItem>(std::move(file)));
  }
  m_isFetchingFiles = m_task->Begin(std::move(request));
  if (m_isFetchingFiles) return;
  m_task->Reject([this] { BeginDescription(); });
}

// A task that was resumed after a kill may still have been the description's.
void TtsDownloadAdapter::OnTaskFinished() {
  const std::string pending = joinPath(m_dataPath, pendingDescriptionName);
  if (!m_isFetchingFiles || !areAllThere(filesListedIn(pending), m_dataPath)) {
    if (m_bDownloading) StartDataDownload();
    return;
  }
  log("DownloadFinished");
  const bool isInstalled =
      SimpleFileSystem::Rename(pending, joinPath(m_dataPath, descriptionName)) ==
      SimpleFileSystem::Success;
  EndDownload();
  if (isInstalled) announce(m_dataPath);
}

// What has come is kept for as long as the server describes the same files at the same address.
void TtsDownloadAdapter::OnTaskFailed(const TaskStatus& status) {
  if (status.m_errorType == TaskStatus::ErrorType::NoSpace) return EndDownload();
  letMapsFinish();
  const bool hasMoved = !status.m_errorUrl.starts_with(m_resourceUrl);
  const auto compare = [this, hasMoved](const std::string& offered) {
    const std::string pending = joinPath(m_dataPath, pendingDescriptionName);
    const auto taken = micro::readWholeFile(pending);
    const bool isCurrent = m_isFetchingFiles && !hasMoved && (!taken || offered == *taken);
    if (isCurrent || filesOf(offered).empty() || !Util::ReplaceFileAtPath(pending, offered)) return;
    m_task->Remove(true);
    StartDataDownload();
  };
  m_task->CheckList(status, Util::ConcatenateUrlPath(m_resourceUrl, descriptionName), compare);
}

void TtsDownloadAdapter::OnGivenUp() {
  SimpleFileSystem::RemoveFile(joinPath(m_dataPath, pendingDescriptionName));
  EndDownload();
}

void TtsDownloadAdapter::EndDownload() {
  m_bDownloading = false;
  letMapsFinish();
}

}  // namespace Qz::DownLoad
