#include "download/regions/MapDownLoadThread.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "download/files/Folders.h"
#include "engine/RegionManager.h"
#include "engine/regions/RegionFiles.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "http/HttpHeaders.h"

namespace Qz::DownLoad {
namespace {

using namespace DerUvo::Events;
using Common::Util;
using Foundation::SimpleFileSystem;
using micro::RegionManager;

constexpr char dataFolder[] = "microdata", downloadFolder[] = "download", workFolder[] = "tmp";
constexpr char definitionName[] = "rgn_cfg.ptb", versionName[] = "version.json";
// 1.0 means "ready for use": these stand in for it.
constexpr float withoutVoice = 0.99F, notInstalled = 0.99999F;

RegionManager& regions() { return *RegionManager::GetInstance(); }

std::shared_ptr<FileItem> smallFile(const std::string& name, const std::string& url,
                                    const std::string& folder) {
  return std::make_shared<FileItem>(FileItem{name, url, folder, name, FileItem::unknownSize});
}

bool isThere(const std::string& path) {
  std::error_code error;
  return std::filesystem::exists(path, error);
}

// Whether the file may be there and good, but can't be opened now, as while no descriptor is free.
bool isOutOfReach(const std::string& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file >= 0) ::close(file);
  return file < 0 && errno != ENOENT && errno != EACCES;
}

ptrdiff_t countListedFilesIn(const std::string& folder) {
  return std::ranges::count_if(regions().GetMandatoryList(), [&](const auto& file) {
    return isThere(joinPath(folder, file.name));
  });
}

// The whole of it, as an installation leaves it: the pieces of a file are one.
bool isMapIn(const std::string& folder) {
  std::vector<std::string> names, files;
  std::map<std::string, int> split;
  for (const micro::MandatoryInfo& file : regions().GetMandatoryList()) names.push_back(file.name);
  micro::CollectSerialPartialFiles(names, split, files);
  for (const auto& [name, pieces] : split) files.push_back(name);
  return std::ranges::all_of(
      files, [&](const std::string& name) { return isThere(joinPath(folder, name)); });
}

// While pieces are joined, one of them is on the disk twice.
uint64_t bytesNeededToInstall(const std::vector<micro::MandatoryInfo>& files) {
  uint32_t largestPiece = 0;
  for (const micro::MandatoryInfo& first : files)
    for (const micro::MandatoryInfo& file : files)
      if (micro::IsPartialOfOrigFile(first.name, file.name))
        largestPiece = std::max(
            {largestPiece, static_cast<uint32_t>(first.size), static_cast<uint32_t>(file.size)});
  return largestPiece;
}

}  // namespace

MapDownLoadThread::MapDownLoadThread(DataInfo region, std::string rootPath,
                                     std::shared_ptr<Foundation::SerialQueue> queue,
                                     std::shared_ptr<OnboardEngine> engine, Reports reports)
    : m_dataInfo(std::move(region)),
      m_rootPath(std::move(rootPath)),
      m_dataPath(joinPath(m_rootPath, dataFolder)),
      m_downloadPath(joinPath(m_rootPath, downloadFolder)),
      m_definitionPath(joinPath(m_dataPath, definitionName)),
      m_newDefinitionPath(joinPath(joinPath(m_rootPath, workFolder), definitionName)),
      m_engine(std::move(engine)),
      m_reports(std::move(reports)),
      m_task(std::make_shared<StoredTask>(
          joinPath(m_rootPath, "tmp/mapdownloadTaskId.bin"), std::move(queue),
          StoredTask::Reports{.downloading = [this](const auto& status) { OnDownloading(status); },
                              .finished = [this] { OnTaskFinished(); },
                              .failed = [this](const auto& status) { OnFailed(status); },
                              .givenUp = m_reports.installFailed})) {}

void MapDownLoadThread::MakeDirectory() const {
  for (const auto& folder : {joinPath(m_rootPath, workFolder), m_dataPath, m_downloadPath})
    makeFolder(folder);
}

bool MapDownLoadThread::ReadDefinition() const {
  return regions().Initialize(m_dataPath, m_dataPath) == RegionManager::Success &&
         !regions().GetMandatoryList().empty();
}

// ---- Fetching

void MapDownLoadThread::Start(bool isNew) {
  log("MapDownLoadThread::start()");
  if (m_bMapFinished || std::exchange(m_isStarted, true)) return;
  Common::TaggedLog{"MapDownloadStart"}.info("region id: ", RegionId(),
                                             " url: ", Url::urlForLog(m_dataInfo.m_mapDataUrl));
  MakeDirectory();
  m_downloadStage = Stage::Files;
  // Without a task, nothing says that a definition on the device is this region's.
  const bool hasDefinition = ReadDefinition() || isOutOfReach(m_definitionPath);
  if (isNew || !hasDefinition || !m_task->Resume()) BeginDefinition();
}

void MapDownLoadThread::Pause() {
  m_isStarted = false;
  m_task->Pause();
}

void MapDownLoadThread::BeginDefinition() {
  SimpleFileSystem::RemoveFile(m_newDefinitionPath);
  m_downloadStage = Stage::Definition;
  m_task->Begin({{smallFile(definitionName, m_dataInfo.m_mapDataUrl, workFolder)}, m_rootPath});
}

// What was fetched or installed by another definition goes, once the new one is known to be good.
MapRegionErrorCode MapDownLoadThread::TakeDefinition() {
  if (micro::IsFileSame(m_newDefinitionPath, m_definitionPath)) return {};
  const auto offered = micro::RegionDefinitions::parse(Util::ReadFileFromPath(m_newDefinitionPath));
  if (!offered || offered->mandatory.empty()) return MapRegionError_Unknown;
  if (!HasRoomFor(offered->mandatory)) return MapRegionError_NotEnoughSpace;
  if (!DeleteRegion()) return MapRegionError_Unknown;
  SimpleFileSystem::DeleteDirectory(m_downloadPath);
  MakeDirectory();
  const bool isTaken =
      regions().UpdateRegionDefinition(m_newDefinitionPath) == RegionManager::Success;
  return isTaken ? MapRegionErrorCode{} : MapRegionError_Unknown;
}

// In place of the installed map, and of what an earlier download has left.
bool MapDownLoadThread::HasRoomFor(const std::vector<micro::MandatoryInfo>& files) const {
  constexpr uint64_t block = 4096;  // a file takes up whole ones
  uint64_t needed = bytesNeededToInstall(files);
  for (const micro::MandatoryInfo& file : files)
    needed += (static_cast<uint32_t>(file.size) / block + 1) * block;
  return SimpleFileSystem::GetFreeDiskSpace(m_dataPath) + bytesIn(m_dataPath) +
             bytesIn(m_downloadPath) >
         needed;
}

void MapDownLoadThread::InitFileLists(bool isVersionThere) {
  m_downloadStage = Stage::Files;
  // Files have their final names only when all have passed their check.
  const ptrdiff_t fetched = countListedFilesIn(m_downloadPath);
  if (fetched == std::ssize(regions().GetMandatoryList())) return InstallMicroFiles();
  if (!m_isStarted) return;

  if (isMapIn(m_dataPath)) {
    if (!m_engine->isAvailable())
      m_engine->start(m_rootPath);  // its own start may not have come yet
  } else {
    if (countListedFilesIn(m_dataPath) > 0)
      regions().RemoveAllData();  // a kill has left a part: half a map may open
    m_reports.hasNoMap();
  }
  const bool isInstalled = regions().IsMandatoryInstalled();
  if (isInstalled && isVersionThere) {
    log("InitFileLists but installed");
    m_bMapFinished = true;
    UpdateDownloadInformation(withoutVoice);
    return FinishedDownload();
  }
  SimpleFileSystem::DeleteDirectory(m_downloadPath);  // what a kill has left there takes up room
  MakeDirectory();
  const std::string& url = m_dataInfo.m_mapDataUrl;
  DownloadRequest request{{smallFile(versionName, url, dataFolder)}, m_rootPath};
  if (!isInstalled)
    for (const micro::MandatoryInfo& file : regions().GetMandatoryList())
      request.m_fileList.push_back(std::make_shared<FileItem>(
          FileItem{file.name, url, downloadFolder, file.name, file.size, 0, file.md5, true}));
  m_task->Begin(std::move(request));
}

void MapDownLoadThread::OnDownloading(const TaskStatus& status) {
  if (m_downloadStage != Stage::Files) return;
  log("Region Id: " + RegionId() + "  Download Percent : " + Util::DoubleToStr(status.m_progress));
  const float most = m_bTtsReady ? notInstalled : withoutVoice;
  UpdateDownloadInformation(std::min(static_cast<float>(status.m_progress), most), status.m_speed);
}

void MapDownLoadThread::OnFailed(const TaskStatus& status) {
  const bool lacksSpace = status.m_errorType == TaskStatus::ErrorType::NoSpace;
  if (lacksSpace) m_isStarted = false;
  const float fraction =
      m_downloadStage == Stage::Files ? static_cast<float>(status.m_progress) : 0;
  UpdateDownloadInformation(std::min(fraction, withoutVoice), 0,
                            lacksSpace ? MapRegionError_NotEnoughSpace : MapRegionError_Unknown);
  if (lacksSpace) return;

  // A new map may have taken the place of the one that is under way, or of its definition.
  const std::string url = Util::ConcatenateUrlPath(m_dataInfo.m_mapDataUrl, definitionName);
  const auto compare = [this](const std::string& offered) {
    const auto definition = micro::RegionDefinitions::parse(offered);
    const auto taken = micro::readWholeFile(m_definitionPath);
    const bool isCurrent = m_downloadStage == Stage::Files && (!taken || offered == *taken);
    if (isCurrent || !definition || definition->mandatory.empty() ||
        !Util::ReplaceFileAtPath(m_newDefinitionPath, offered))
      return;
    m_task->Remove(true);
    OnTaskFinished();
  };
  m_task->CheckList(status, url, compare);
}

// A task that was resumed may still have been the definition's.
void MapDownLoadThread::OnTaskFinished() {
  const bool isDefinition = isThere(m_newDefinitionPath);
  MapRegionErrorCode error{};
  if (isDefinition) {
    if (m_isStarted) error = TakeDefinition();
    SimpleFileSystem::RemoveFile(m_newDefinitionPath);
    if (!m_isStarted) return;  // no map goes for a download that stands still; the next start asks
  }
  if (error == MapRegionError_NotEnoughSpace) {
    m_isStarted = false;
    return UpdateDownloadInformation(0, 0, error);
  }
  if (error == MapRegionErrorCode{} && ReadDefinition()) {
    m_task->Accept();
    return InitFileLists(!isDefinition);
  }
  m_downloadStage = Stage::Definition;
  if (!m_isStarted) return;
  UpdateDownloadInformation(0, 0, MapRegionError_Unknown);
  m_task->Reject([this] { BeginDefinition(); });
}

// ---- Installing

void MapDownLoadThread::InstallMicroFiles() {
  if (SimpleFileSystem::GetFreeDiskSpace(m_dataPath) <
      bytesNeededToInstall(regions().GetMandatoryList())) {
    m_isStarted = false;  // the files stay for the next start
    return UpdateDownloadInformation(withoutVoice, 0, MapRegionError_NotEnoughSpace);
  }
  const int result = regions().InstallMandatoryFiles(m_downloadPath);
  if (result != RegionManager::Success &&
      countListedFilesIn(m_downloadPath) == std::ssize(regions().GetMandatoryList())) {
    UpdateDownloadInformation(withoutVoice, 0, MapRegionError_Unknown);
    return m_task->Reject([this] { InstallMicroFiles(); });  // perhaps no descriptor was free
  }
  SimpleFileSystem::DeleteDirectory(m_downloadPath);
  if (result != RegionManager::Success) {
    log("Install Micro Failed, will remove map data, error code " + std::to_string(result));
    return m_reports.installFailed();
  }
  log("Install Micro Successfull :" + m_rootPath);
  m_engine->start(m_rootPath);
  m_bMapFinished = true;
  if (!m_bTtsReady) UpdateDownloadInformation(withoutVoice);
  FinishedDownload();
}

void MapDownLoadThread::SetTtsReady() {
  m_bTtsReady = true;
  FinishedDownload();
}

void MapDownLoadThread::FinishedDownload() {
  if (m_bTtsReady && m_bMapFinished) UpdateDownloadInformation(1);
}

void MapDownLoadThread::UpdateDownloadInformation(float fraction, double bytesPerSecond,
                                                  MapRegionErrorCode code) const {
  MapRegionDownloadProgress progress;
  progress.setRegionId(RegionId()).setPercentDownloaded(fraction);
  progress.setCurrentBytesPerSecond(static_cast<int32_t>(std::min(bytesPerSecond, 2e9)));
  if (code != MapRegionErrorCode{}) progress.setStatusCode(code);
  m_reports.progress(progress);
}

// ---- Removing

bool MapDownLoadThread::Stop(bool hasMap) {
  const bool isUnderWay = m_task->Exists() || m_downloadStage == Stage::Definition;
  const bool isGone = (isUnderWay && !hasMap) || DeleteRegion();
  if (isGone) ClearData();
  return isGone;
}

bool MapDownLoadThread::KeepMap() {
  const bool hasMap = ReadDefinition() && isMapIn(m_dataPath);
  if (hasMap) ClearData();
  return hasMap;
}

void MapDownLoadThread::ClearData() {
  m_task->Remove(true);
  SimpleFileSystem::RemoveFile(m_newDefinitionPath);
  const bool isUsed = ReadDefinition() && countListedFilesIn(m_dataPath) > 0;
  if (!isUsed) SimpleFileSystem::RemoveFile(m_definitionPath);
  SimpleFileSystem::DeleteDirectory(m_downloadPath);
  m_isStarted = m_bMapFinished = false;
  Common::TaggedLog{"MapDownloadClose"}.info("region id: ", RegionId());
}

bool MapDownLoadThread::DeleteRegion() {
  // Nothing says which files it has; but they aren't gone while that can't be read.
  if (!ReadDefinition()) return !isOutOfReach(m_definitionPath);
  if (regions().RemoveAllData() != RegionManager::Success) return false;
  SimpleFileSystem::RemoveFile(joinPath(m_dataPath, versionName));
  log.info("Deleted map region.");
  return true;
}

}  // namespace Qz::DownLoad
