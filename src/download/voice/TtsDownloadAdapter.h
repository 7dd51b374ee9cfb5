#pragma once

#include <memory>
#include <string>

#include "download/files/StoredTask.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::DownLoad {

// Keeps the voice data in "<root>/qzresource/ttsdata". They ride along with the maps: their
// download runs from a request to start a region until the region that was accepted is paused or
// cancelled.
// `TtsDataReady` tells where they lie; `TtsDownloading` 1.0 tells that no map need wait for them,
// also when they can't be had. All but the two start-up calls runs on its own queue.
class TtsDownloadAdapter {
 public:
  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<TtsDownloadAdapter> GetInstance();
  // Before the bus thread runs. A voice that is there has been announced when it returns.
  void Init(const std::string& rootPath);
  // Once the bus thread has ended: the download stands still until a region is started, or GoOn.
  void Suspend();
  // For a voice that was still on its way when its region was done without it.
  void GoOn();

  void handle(const DerUvo::Events::StartMapRegionDownloadRequest&);
  void handle(const DerUvo::Events::StartMapRegionDownloadStatus& started);
  void handle(const DerUvo::Events::PauseMapRegionDownloadStatus& paused);
  void handle(const DerUvo::Events::PauseMapRegionDownloadError&);
  void handle(const DerUvo::Events::CancelMapRegionDownloadStatus& cancelled);
  void handle(const DerUvo::Events::ServiceLocatorUpdateRequest& locator);

 private:
  TtsDownloadAdapter();

  void FetchUnlessThere();
  void StartTtsDownload();
  void StopTtsDownload(const std::string& regionId);
  void BeginDescription();
  void StartDataDownload();
  void OnTaskFinished();
  void OnTaskFailed(const TaskStatus& status);
  void OnGivenUp();
  void EndDownload();

  const std::shared_ptr<Foundation::SerialQueue> m_queue =
      std::make_shared<Foundation::SerialQueue>();
  std::string m_dataPath, m_resourceUrl;
  std::shared_ptr<StoredTask> m_task;  // for the description, then for the files that it lists
  std::string m_waitingRegion;         // its download can't end without the voice; empty for none
  bool m_isStopped = false;            // by a pause or a cancellation
  bool m_isFetchingFiles = false;
  bool m_isLocatorKnown = false;
  bool m_bStartPending = false;  // it waits for the address
  bool m_bDownloading = false;
};

}  // namespace Qz::DownLoad
