#include "foundation/util/Settings.h"

#include <cjson/cJSON.h>

#include <cstring>
#include <filesystem>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"
#include "platform/Log.h"

namespace Qz::Common {
namespace {

using Foundation::SimpleFileSystem;

constexpr char FileName[] = "secretSettings.json";

struct Instance {
  std::mutex lock;
  std::shared_ptr<SecretSettingFileHelper> helper;  // guarded by lock
};

Instance& instance() {
  static Instance* const holder = new Instance;  // threads may still read settings at exit
  return *holder;
}

// Util::GetFileFullPath would write a log line about a folder that it can't make.
std::string settingsPath() {
  const std::string folder =
      SimpleFileSystem::ConcatenatePath(SimpleFileSystem::GetDataCachePath(), "config");
  if (!SimpleFileSystem::IsDirectory(folder)) SimpleFileSystem::MakeDirectory(folder);
  return SimpleFileSystem::ConcatenatePath(folder, FileName);
}

}  // namespace

void SecretSettingFileHelper::DeleteJson::operator()(cJSON* json) const { cJSON_Delete(json); }

std::shared_ptr<SecretSettingFileHelper> SecretSettingFileHelper::GetInstance() {
  const std::lock_guard guard(instance().lock);
  std::shared_ptr<SecretSettingFileHelper>& helper = instance().helper;
  if (!helper) helper.reset(new SecretSettingFileHelper);
  return helper;
}

void SecretSettingFileHelper::ReleaseInstance() {
  const std::lock_guard guard(instance().lock);
  instance().helper.reset();
}

SecretSettingFileHelper::SecretSettingFileHelper() : path_(settingsPath()) { GetJsonObject(); }

SecretSettingFileHelper::~SecretSettingFileHelper() = default;

void SecretSettingFileHelper::GetJsonObject() {
  std::string text = Util::ReadFileFromPath(path_);
  std::error_code failed;
  const uintmax_t size = std::filesystem::file_size(path_, failed);
  isUnreadable_ = failed ? failed != std::errc::no_such_file_or_directory : size != text.size();
  text.resize(std::strlen(text.c_str()));  // after a power cut, a file may hold zeros
  if (text.empty()) {
    text = Util::ReadFileFromPath(SimpleFileSystem::GetResourceFileName(FileName));
    if (!text.empty() && !isUnreadable_) Util::ReplaceFileAtPath(path_, text);
  }
  const char* end = nullptr;
  document_.reset(cJSON_ParseWithOpts(text.c_str(), &end, false));
  if (text.find_first_not_of(" \t\r\n", document_ ? end - text.c_str() : 0) == text.npos) return;
  isUnreadable_ = true;
  Platform::log(Platform::LogPriority::Error, "FoundationLog",
                path_ + " is no JSON from byte " + std::to_string(end - text.c_str()) +
                    " on: it is left as it is, and no setting is stored");
}

bool SecretSettingFileHelper::GetValue(const std::string& key, std::string& value) const {
  const std::lock_guard guard(lock_);
  if (!cJSON_IsObject(document_.get())) return false;
  const cJSON* const item = cJSON_GetObjectItem(document_.get(), key.c_str());
  if (!cJSON_IsString(item)) return false;
  value = item->valuestring;
  return true;
}

bool SecretSettingFileHelper::SetValue(const std::string& key, const std::string& value) {
  const std::lock_guard guard(lock_);
  if (!document_) document_.reset(cJSON_CreateObject());
  if (!cJSON_IsObject(document_.get())) return false;
  if (cJSON_HasObjectItem(document_.get(), key.c_str()))
    cJSON_ReplaceItemInObject(document_.get(), key.c_str(), cJSON_CreateString(value.c_str()));
  else
    AppendNewItemToJson(key, value);
  if (isUnreadable_) return true;
  if (char* const text = cJSON_Print(document_.get())) {
    Util::ReplaceFileAtPath(path_, text);
    cJSON_free(text);
  }
  return true;
}

void SecretSettingFileHelper::AppendNewItemToJson(const std::string& key,
                                                  const std::string& value) {
  cJSON_AddStringToObject(document_.get(), key.c_str(), value.c_str());
}

}  // namespace Qz::Common
