#include "download/AppUpgrade.h"

#include <filesystem>

#include "download/files/TaskRecord.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"

namespace Qz::Common {
namespace {

using namespace DownLoad;
using Foundation::SimpleFileSystem;

constexpr char thisVersion[] = "2.1.2";

std::string cached(const std::string& name) { return Util::GetCacheFileFullPath(name); }
bool hasUserFolder() { return SimpleFileSystem::IsDirectory(cached("user")); }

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
  if (measure(item.temporaryPath(), item.file.m_size, item.data)) item.status = EItemFinished;
  if (item.file.m_md5Size > 0 &&
      measure(item.temporaryCompanionPath(), item.file.m_md5Size, item.companion))
    item.isMd5Done = true;
}

}  // namespace

bool AppUpgrade::CheckNeedUpgrade() {
  const std::string marker = cached("sdkVersion.bin");
  const std::string stored = Util::ReadFileFromPath(marker);
  if (stored == thisVersion) return false;
  Util::ReplaceFileAtPath(marker, thisVersion);
  const char* const evidence = hasUserFolder() ? "user/featureLists.bin" : "featureLists.bin";
  if (Util::GetFileSize(cached(evidence)) == 0) return false;
  oldVersion_ = stored.empty() ? "1.2" : stored;
  return true;
}

void AppUpgrade::Upgrade() const {
  // Version 1.4 left no marker at first, but a folder for the user.
  if (oldVersion_ == "1.2" && !hasUserFolder())
    UpgradeFrom11Or12();
  else if (oldVersion_ == "1.2" || oldVersion_ == "1.4")
    TransformTaskRecordFile();
}

void AppUpgrade::UpgradeFrom11Or12() {
  for (const char* name : {"secretSettings.json", "mockGps.log"})
    Util::MoveFileForUpgrade("config", name, "");
  for (const char* name :
       {"appUsedCount.bin", "mapdownloadTaskId.bin", "ttsdownloadTaskId.bin", "audioCopyDone",
        "freshLoginFlag", "taskRecord.bin", "appMaxUsedCount.bin", "log.bin", "prefBack.bin",
        "settingBack.bin", "enableCrashLog.bin", "gpsType.bin", "mviewerIP.bin"})
    SimpleFileSystem::RemoveFile(cached(name));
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
