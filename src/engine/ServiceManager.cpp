#include "engine/ServiceManager.h"

namespace micro {

ServiceManager* ServiceManager::GetInstance() {
  static ServiceManager* const manager = new ServiceManager;
  return manager;
}

int ServiceManager::Initialize(const char* configFolder, const char* dataFolder) {
  const std::lock_guard lock(startLock_);
  if (isStarted_) return StartResult::success;
  const int result = proxy_.Initialize(configFolder, dataFolder);
  isStarted_ = result == StartResult::success;
  return result;
}

const char* ServiceManager::GetSepcificDataInfo(EDataInfo kind) const {
  const MapDataInfo& info = proxy_.GetMapDataInfo();
  switch (kind) {
    case DATA_INFO_VENDOR:
      return info.vendorValue.c_str();
    case DATA_INFO_COPYRIGHT:
      return info.copyright.c_str();
    case DATA_INFO_RELEASE_VERSION:
      return info.releaseVersion.c_str();
    case DATA_INFO_CONTENT_VERSION:
      return info.contentVersion.c_str();
  }
  return nullptr;
}

}  // namespace micro
