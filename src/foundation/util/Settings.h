#pragma once

#include <memory>
#include <mutex>
#include <string>

struct cJSON;

namespace Qz::Common {

// The SDK's local settings: texts by key, kept in "config/secretSettings.json" below the data cache
// path. A copy that ships with the application's resources seeds a missing or empty file. The file
// is read once; each change writes it whole. Any thread may call.
//
// Every log line reads a setting, so nothing in here writes one.
class SecretSettingFileHelper {
 public:
  // The store of the process, made and loaded on first use; never empty.
  static std::shared_ptr<SecretSettingFileHelper> GetInstance();
  // The next GetInstance loads the file anew.
  static void ReleaseInstance();

  ~SecretSettingFileHelper();
  SecretSettingFileHelper(const SecretSettingFileHelper&) = delete;
  SecretSettingFileHelper& operator=(const SecretSettingFileHelper&) = delete;

  // False, and the value as it was, unless the key holds a text. Case doesn't matter in a key.
  bool GetValue(const std::string& key, std::string& value) const;
  // False only where the file holds JSON that is no object, which stays as it is. When the file
  // can't be written, or could not be read, the value still changes for this process.
  bool SetValue(const std::string& key, const std::string& value);

 private:
  SecretSettingFileHelper();

  void GetJsonObject();
  void AppendNewItemToJson(const std::string& key, const std::string& value);

  struct DeleteJson {
    void operator()(cJSON* json) const;
  };

  const std::string path_;
  bool isUnreadable_ = false;  // then the file is left alone: its keys would be lost
  mutable std::mutex lock_;
  std::unique_ptr<cJSON, DeleteJson> document_;  // guarded by lock_, as is the file
};

}  // namespace Qz::Common
