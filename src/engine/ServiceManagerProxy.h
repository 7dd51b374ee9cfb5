#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "engine/ReaderPool.h"
#include "engine/config/MapDataInfo.h"
#include "engine/config/ServiceConfigManager.h"
#include "mapdb/records/LangTag.h"

namespace Qz::MapDb {
class OrvikEnv;
}

namespace micro {

using Qz::MapDb::OrvikConfigHandle;

// What starting the engine answers.
namespace StartResult {
inline constexpr int success = 0;
inline constexpr int invalidData = -12;
inline constexpr int incompatibleData = -13;
inline constexpr int unreadableData = -14;  // at this moment; it says nothing about the data
}  // namespace StartResult

enum E_FREE_MEMORY_TYPE : int32_t { FREE_IDLE_READERS = 0, FREE_ALL_READERS = 1 };

// Owns the engine's configuration, its opened map and the readers. Any thread may borrow and give
// back. What waits for lent readers (Initialize, BeginUpdate, Clear, FreeMemory) must not be called
// by one who holds a reader. The configuration and the data information change only while the map
// is opened; handles into them are valid until then.
class ServiceManagerProxy {
 public:
  ServiceManagerProxy() = default;
  ~ServiceManagerProxy();

  // Opens the map, in place of one that is open. A StartResult; failures are logged.
  int Initialize(const char* configFolder, const char* dataFolder);
  // Closes it: borrowers get no reader until it is opened again.
  void Clear();

  // Use a ReaderGuard for these; ReaderPool tells when they wait.
  OrvikReader* GetOrvikReader(int serviceId) { return readers_.borrow(serviceId); }
  void ReleaseOrvikReader(int serviceId, OrvikReader* reader) {
    readers_.giveBack(serviceId, reader);
  }
  void FreeMemory(E_FREE_MEMORY_TYPE type);
  // For those who keep what they have read. The first changes when readers are destroyed, whose
  // addresses may come again; the second only when the map is closed or opened.
  uint32_t ReaderGeneration() const { return readers_.generation(); }
  uint32_t DataGeneration() const { return dataGeneration_; }

  // To change the map's files: BeginUpdate, DestroyDataSet, change them, Reload, EndUpdate. The
  // first waits as long as it takes and answers 1; Reload answers 1 or 0.
  int BeginUpdate(int timeoutMs);
  void DestroyDataSet();
  int Reload();
  void EndUpdate() { readers_.endUpdate(); }

  // A service's element of "micro_service.xml".
  bool GetConfigHandle(int serviceId, OrvikConfigHandle& element) const {
    return config_.GetConfigHandle(serviceId, element);
  }
  // An element of "DataInfo.xml", which may be empty, and the folder of the files that it names.
  // False when that file is not loaded.
  bool GetConfigHandle(const char* name, OrvikConfigHandle& element, std::string& folder) const;
  const MapDataInfo& GetMapDataInfo() const { return dataInfo_; }

  // Maps are opened with this environment from now on; it stays its caller's.
  void UpdateOrvikEnv(Qz::MapDb::OrvikEnv* env);
  static Qz::MapDb::OrvikEnv* CreateOrvikEvnWithStaticPlugin();

  static const char* GetDataFormatVersion() { return "1.9.0"; }
  static bool IsDataFormatCompatible(const std::string& dataVersion);
  // 1, or 0 and the tag as it was.
  static int GetDefaultLangTagByCountry(const std::string& country, Qz::MapDb::LangTag& tag);

 private:
  int Open();
  int InitDataInfo();
  int OpenDataset();

  ServiceConfigManager config_;
  std::string dataFolder_, groupPath_;
  Qz::MapDb::OrvikConfigFile dataInfoFile_;
  MapDataInfo dataInfo_;
  Qz::MapDb::OrvikEnv* env_ = nullptr;
  bool isEnvExternal_ = false;
  Qz::MapDb::OrvikDataset* dataset_ = nullptr;  // the dataset pool's
  std::atomic<uint32_t> dataGeneration_ = 0;
  ReaderPool readers_;
};

}  // namespace micro
