#include "engine/ServiceManagerProxy.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <optional>
#include <thread>

#include "engine/Failure.h"
#include "engine/RegionManager.h"
#include "engine/config/ConfigNames.h"
#include "engine/config/CountryLanguages.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"

namespace micro {
namespace {

using Qz::MapDb::OrvikDataset;
using Qz::MapDb::OrvikDatasetPool;

constexpr int waitsForReading = 5;
constexpr std::chrono::milliseconds readingPause(100);

// A file on a loose card may open, and only its bytes fail.
bool canRead(const std::filesystem::path& path) {
  const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
  return file && (std::fgetc(file.get()) != EOF || !std::ferror(file.get()));
}

bool canReadFilesIn(const std::string& folder) {
  std::error_code error, unknown;
  std::filesystem::directory_iterator file(folder, error);
  for (const std::filesystem::directory_iterator end; !error && file != end; file.increment(error))
    if (!file->is_directory(unknown) && !canRead(file->path())) return false;
  return !error || error == std::errc::no_such_file_or_directory;
}

bool waitUntilFilesCanBeReadIn(const std::string& folder) {
  for (int waits = 0; !canReadFilesIn(folder); ++waits) {
    if (waits == waitsForReading) return false;
    std::this_thread::sleep_for(readingPause);
  }
  return true;
}

struct Version {
  long major = 0;
  std::optional<long> minor;
  long patch = 0;

  explicit Version(const std::string& text) {
    const auto numberAt = [&text](size_t at) { return std::strtol(&text[at], nullptr, 10); };
    major = numberAt(0);
    const size_t first = text.find('.');
    if (first == text.npos || first + 1 == text.size()) return;
    minor = numberAt(first + 1);
    if (const size_t second = text.find('.', first + 1); second != text.npos)
      patch = numberAt(second + 1);
  }
};

void destroy(const OrvikDataset* dataset) {
  if (dataset) OrvikDatasetPool::GetInstance()->Remove(std::string(dataset->GetName()));
}

}  // namespace

ServiceManagerProxy::~ServiceManagerProxy() {
  Clear();
  UpdateOrvikEnv(nullptr);
}

int ServiceManagerProxy::Initialize(const char* configFolder, const char* dataFolder) {
  const auto open = [&] {
    if (!config_.Load(configFolder)) config_.Load(dataFolder);
    return Open();
  };
  readers_.beginUpdate();
  dataFolder_ = withSeparator(dataFolder);
  int result = open();
  // Good data look invalid while the process has no file descriptor free.
  if (result == StartResult::invalidData)
    result = waitUntilFilesCanBeReadIn(dataFolder_)
                 ? open()
                 : failure(StartResult::unreadableData, "cannot read the files in " + dataFolder_);
  readers_.endUpdate();
  return result;
}

void ServiceManagerProxy::Clear() {
  readers_.beginUpdate();
  DestroyDataSet();
  readers_.endUpdate();
}

void ServiceManagerProxy::FreeMemory(E_FREE_MEMORY_TYPE type) {
  if (type == FREE_ALL_READERS) readers_.beginUpdate();
  readers_.dropIdleReaders();
  if (type == FREE_ALL_READERS) readers_.endUpdate();
}

int ServiceManagerProxy::BeginUpdate(int) {
  readers_.beginUpdate();
  return 1;
}

void ServiceManagerProxy::DestroyDataSet() {
  readers_.detach();
  destroy(dataset_);
  dataset_ = nullptr;
  ++dataGeneration_;
}

int ServiceManagerProxy::Reload() { return !dataFolder_.empty() && Open() == StartResult::success; }

int ServiceManagerProxy::Open() {
  if (const int result = InitDataInfo()) return result;
  if (!IsDataFormatCompatible(dataInfo_.formatVersion))
    return failure(StartResult::incompatibleData, "map of format " + dataInfo_.formatVersion);
  return OpenDataset();
}

int ServiceManagerProxy::InitDataInfo() {
  const std::string path = dataFolder_ + SERVICE_CONFIG_DATAINFO_NAME;
  dataInfoFile_.Load(path);
  const OrvikConfigHandle root = dataInfoFile_.GetConfigHandle(SEVICE_CONFIG_DATA_ROOT);
  if (root.IsEmpty()) return failure(StartResult::invalidData, "cannot read " + path);
  dataInfo_.Initialize(root.GetChildHandle(SEVICE_CONFIG_NODE_DATAINFO));
  const char* const group =
      root.GetChildHandle(SEVICE_CONFIG_DATA_GROUP).GetSetting(SEVICE_CONFIG_DATA_VALUE);
  if (!group) return failure(StartResult::invalidData, "no group file is named in " + path);
  groupPath_ = dataFolder_ + group;
  return StartResult::success;
}

// A map that is open stays so until the new one has opened.
int ServiceManagerProxy::OpenDataset() {
  if (!env_) env_ = CreateOrvikEvnWithStaticPlugin();
  OrvikDataset* const opened = OrvikDatasetPool::GetInstance()->CreateDataset(env_);
  opened->fileCacheBytes = config_.CacheBytes(SERVICE_CONFIG_SETTING_FILECACHE);
  opened->featureCacheBytes = config_.CacheBytes(SERVICE_CONFIG_SETTING_SPATIALINDEXCACHE);
  opened->attrIndexCacheBytes = config_.CacheBytes(SERVICE_CONFIG_SETTING_ATTRCACHE);
  if (opened->OpenGrpFile(groupPath_, Qz::MapDb::ORVIK_OPEN_MODE::File) != 0) {
    const std::string reason = opened->GetLastErrorInfo().GetLastErrorDetail();
    destroy(opened);
    return failure(StartResult::invalidData, "cannot open " + groupPath_ + ": " + reason);
  }
  DestroyDataSet();
  dataset_ = opened;
  readers_.attach(*dataset_, config_);
  RegionManager::GetInstance()->SetMandatoryInstalled();
  return StartResult::success;
}

bool ServiceManagerProxy::GetConfigHandle(const char* name, OrvikConfigHandle& element,
                                          std::string& folder) const {
  const OrvikConfigHandle root = dataInfoFile_.GetConfigHandle(SEVICE_CONFIG_DATA_ROOT);
  if (root.IsEmpty()) return false;
  element = root.GetChildHandle(name);
  folder = dataFolder_;
  return true;
}

void ServiceManagerProxy::UpdateOrvikEnv(Qz::MapDb::OrvikEnv* env) {
  if (env_ && !isEnvExternal_) env_->Release();
  env_ = env;
  isEnvExternal_ = env != nullptr;
}

Qz::MapDb::OrvikEnv* ServiceManagerProxy::CreateOrvikEvnWithStaticPlugin() {
  return Qz::MapDb::CreateEnvWithStaticPlugins();
}

bool ServiceManagerProxy::IsDataFormatCompatible(const std::string& dataVersion) {
  const Version data(dataVersion), engine(GetDataFormatVersion());
  return dataVersion.empty() ||
         (data.major == engine.major && data.minor == engine.minor && data.patch <= engine.patch);
}

int ServiceManagerProxy::GetDefaultLangTagByCountry(const std::string& country,
                                                    Qz::MapDb::LangTag& tag) {
  const char* const language = languageOfCountry(country);
  if (language) tag = language;
  return language != nullptr;
}

}  // namespace micro
