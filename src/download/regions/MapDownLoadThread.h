#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "download/files/StoredTask.h"
#include "download/regions/OnboardEngine.h"
#include "engine/regions/RegionDefinitions.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"

namespace Qz::DownLoad {

struct DataInfo {
  std::string m_regionId;
  std::string m_mapDataUrl;
};

// Takes a region from absent to installed, and back. It fetches the definition "rgn_cfg.ptb" for
// "<root>/microdata", then the files that it lists into "<root>/download", installs them and starts
// the engine. All regions share these folders, so only one may be under way or installed: a map
// with another definition gives way.
//
// It has no thread of its own: all calls come from the owner's queue, and so do its reports, which
// must not destroy it.
class MapDownLoadThread {
 public:
  struct Reports {
    // Exactly 1.0 when the region is installed and the voice is ready.
    std::function<void(const DerUvo::Events::MapRegionDownloadProgress&)> progress;
    // What the server sends can't be installed; the downloaded files are gone.
    std::function<void()> installFailed;
    // An older map has made way: from now on, what is installed is what comes.
    std::function<void()> hasNoMap;
  };

  MapDownLoadThread(DataInfo region, std::string rootPath,
                    std::shared_ptr<Foundation::SerialQueue> queue,
                    std::shared_ptr<OnboardEngine> engine, Reports reports);

  const std::string& RegionId() const { return m_dataInfo.m_regionId; }

  // Goes on where the download stood, in an earlier process too. A new one doesn't: a task that is
  // still stored may be of an older version, cancelled while the card was out.
  void Start(bool isNew = false);
  void Pause();
  // Deletes what was downloaded, and the installed map if it is the region's: told so, or because
  // the download was no longer under way. False when a file of the map stays.
  bool Stop(bool hasMap);
  // Deletes only what was downloaded. False, with nothing done, when no whole map is installed.
  bool KeepMap();
  void SetTtsReady();

 private:
  static constexpr Common::TaggedLog log{"MapDownLoadThread"};

  enum class Stage { Unknown, Definition, Files };

  void MakeDirectory() const;
  void BeginDefinition();
  DerUvo::Events::MapRegionErrorCode TakeDefinition();
  bool HasRoomFor(const std::vector<micro::MandatoryInfo>& files) const;
  void InitFileLists(bool isVersionThere);
  void OnDownloading(const TaskStatus& status);
  void OnFailed(const TaskStatus& status);
  void OnTaskFinished();
  void InstallMicroFiles();
  void FinishedDownload();
  void UpdateDownloadInformation(float fraction, double bytesPerSecond = 0,
                                 DerUvo::Events::MapRegionErrorCode code = {}) const;
  bool ReadDefinition() const;
  void ClearData();
  bool DeleteRegion();

  const DataInfo m_dataInfo;
  const std::string m_rootPath, m_dataPath, m_downloadPath, m_definitionPath, m_newDefinitionPath;
  const std::shared_ptr<OnboardEngine> m_engine;
  const Reports m_reports;
  const std::shared_ptr<StoredTask> m_task;
  bool m_isStarted = false;  // and not paused since
  Stage m_downloadStage = Stage::Unknown;
  bool m_bTtsReady = false, m_bMapFinished = false;
};

}  // namespace Qz::DownLoad
