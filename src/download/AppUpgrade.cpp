#include "download/AppUpgrade.h"

#include <filesystem>

#include "download/files/TaskRecord.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "foundation/util/Util.h"

namespace Qz::Common {
namespace {

using namespace DownLoad;
using Foundation::SimpleFileSystem;

constexpr char thisVersion[] = "2.1.2";
constexpr char markerName[] = "sdkVersion.bin", settingsName[] = "secretSettings.json";

std::string cached(const std::string& name) { return Util::GetCacheFileFullPath(name); }
bool hasUserFolder() { return SimpleFileSystem::IsDirectory(cached("user")); }

void markFolder() { Util::ReplaceFileAtPath(cached(markerName), thisVersion); }

// The user's settings take the place of the file that the store has made of the shipped defaults:
// it was read before.
bool moveSettings() {
  const std::string old = cached(settingsName);
  if (Util::GetFileSize(old) == 0) return true;
  std::error_code error;
  std::filesystem::rename(old, Util::GetFileFullPath("config", settingsName, ""), error);
  SecretSettingFileHelper::ReleaseInstance();
  return !error;
}

// Version 1.4 wrote its files from the front, so their length is how far they have come. Returns
// whether the file is complete.
bool measure(const std::string& path, int64_t size, BlockProgress& progress) {
  std::error_code error;
  const uintmax_t length = std::filesystem::file_size(path, error);
  const bool isComplete = !error && size > 0 && length >= static_cast<uintmax_t>(size);
  progress.nextOffset = progress.receivedBytes =
      error || size <= 0 ? 0 : std::min(static_cast<int64_t>(length), size);
  return isComplete;
}

void measure(ItemRecord& item) {
  if (measure(item.TemporaryPath(), item.file.m_size, item.data)) item.status = EItemFinished;
  if (item.file.m_md5Size > 0 &&
      measure(item.TemporaryCompanionPath(), item.file.m_md5Size, item.companion))
    item.isMd5Done = true;
}

}  // namespace

bool AppUpgrade::CheckNeedUpgrade() {
  const std::string stored = Util::ReadFileFromPath(cached(markerName));
  if (stored == thisVersion) return false;
  const char* const evidence = hasUserFolder() ? "user/featureLists.bin" : "featureLists.bin";
  const bool isNeeded = Util::GetFileSize(cached(evidence)) > 0;
  if (isNeeded) oldVersion_ = stored.empty() ? "1.2" : stored;
  if (!IsFrom11Or12()) markFolder();  // a kill must not let a record be converted twice
  return isNeeded;
}

void AppUpgrade::Upgrade() const {
  if (IsFrom11Or12()) {
    if (UpgradeFrom11Or12()) markFolder();
  } else if (oldVersion_ == "1.2" || oldVersion_ == "1.4") {
    TransformTaskRecordFile();
  }
}

// Version 1.4 left no marker at first, but a folder for the user.
bool AppUpgrade::IsFrom11Or12() const { return oldVersion_ == "1.2" && !hasUserFolder(); }

// Each step may be repeated. False when the settings are still in their old place.
bool AppUpgrade::UpgradeFrom11Or12() {
  const bool isMoved = moveSettings();
  Util::MoveFileForUpgrade("config", "mockGps.log", "");
  for (const char* name :
       {"appUsedCount.bin", "mapdownloadTaskId.bin", "ttsdownloadTaskId.bin", "audioCopyDone",
        "freshLoginFlag", "taskRecord.bin", "appMaxUsedCount.bin", "log.bin", "prefBack.bin",
        "settingBack.bin", "enableCrashLog.bin", "gpsType.bin", "mviewerIP.bin"})
    SimpleFileSystem::RemoveFile(cached(name));
  return isMoved;
}

bool AppUpgrade::TransformTaskRecordFile() {
  const std::string path = Util::GetFileFullPath("tmp", "taskRecord.bin", "");
  TaskRecordFile file;
  if (!file.read(Util::ReadFileFromPath(path), TaskRecordFile::Layout::Version14)) return false;
  for (TaskRecord& task : file.tasks) {
    for (ItemRecord& item : task.items) measure(item);
    task.addUpSizes();
  }
  return Util::ReplaceFileAtPath(path, file.write());
}

}  // namespace Qz::Common
