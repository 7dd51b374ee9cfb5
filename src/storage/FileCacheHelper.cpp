#include "storage/FileCacheHelper.h"

#include <utility>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::Common {
namespace {

constexpr TaggedLog log{"FileCacheHelper"};

}  // namespace

std::shared_ptr<FileCacheHelper> FileCacheHelper::MakeShared(
    const std::string& fileName, const std::string& settingsKey,
    std::shared_ptr<Foundation::TaskManager> taskManager) {
  const std::shared_ptr<FileCacheHelper> helper(
      new FileCacheHelper(fileName, settingsKey, std::move(taskManager)));
  helper->joinBus();
  return helper;
}

FileCacheHelper::FileCacheHelper(const std::string& fileName, const std::string& settingsKey,
                                 std::shared_ptr<Foundation::TaskManager> taskManager)
    : EventHandler(EventManager::subscribeLater),
      fileName_(fileName),
      settingsKey_(settingsKey),
      taskManager_(std::move(taskManager)) {}

FileCacheHelper::~FileCacheHelper() { leaveBus(); }

void FileCacheHelper::Init() {
  std::string bytes;
  SecretSettingFileHelper::GetInstance()->GetValue(settingsKey_, bytes);
  if (PostSetup(bytes)) log("Start cache according to secret json config. Size = ", bytes);
}

std::shared_ptr<FileCache> FileCacheHelper::GetFileCache() const {
  const std::lock_guard guard(lock_);
  return cache_;
}

void FileCacheHelper::handle(const DerUvo::Events::DebugSettingsRequest& request) {
  std::string text = "Receive Events::DebugSettingsRequest ";
  for (int i = 0; i < request.settingsCount(); ++i) {
    const auto option = request.getSettings(static_cast<unsigned int>(i));
    if (option.getKey() != settingsKey_) continue;
    PostSetup(option.getValue());
    text += "Key = " + option.getKey() + " value = " + option.getValue();
  }
  log(text);
}

bool FileCacheHelper::PostSetup(const std::string& bytes) {
  int64_t capacity;
  if (!Util::StrToInt64(bytes, capacity) || !taskManager_) return false;
  const OwnableTask setup([this, capacity] { SetupFileCache(static_cast<uint64_t>(capacity)); },
                          weak_from_this());
  taskManager_->RunTask(__FILE__, __LINE__, setup, 0, Foundation::TaskPriority::Medium, false);
  return true;
}

void FileCacheHelper::SetupFileCache(uint64_t bytes) {
  std::string text =
      "SetupFileCache() path=" + fileName_ + " size=" + Util::uint64_tToStr(bytes) + " ";
  {
    const std::lock_guard guard(lock_);
    if (cache_) {
      cache_->SetCapacityBytes(bytes);
      text += "Only change file cache size";
    } else {
      text += Open(bytes);
    }
  }
  log(text);
}

std::string FileCacheHelper::Open(uint64_t bytes) {
  const int64_t start = Util::GetTimeTicket();
  const std::string path = Util::GetCacheFileFullPath(fileName_);
  auto cache = std::make_shared<FileCache>(path);
  if (!cache->Open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Persistent,
                   QzCacheEvictionPolicy::LeastRecentlyAccessed, QzCacheAccessPolicy::Fresh)) {
    cache.reset();
    Foundation::SimpleFileSystem::RemoveFile(path);
    return "File cache open failed.";
  }
  cache->SetCapacityBytes(bytes);
  cache_ = std::move(cache);
  return "File cache openned. timecost " + Util::int32ToStr(Util::GetTimeTicket() - start);
}

}  // namespace Qz::Common
