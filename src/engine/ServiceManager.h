#pragma once

#include <cstdint>
#include <mutex>
#include <string>

#include "engine/ServiceManagerProxy.h"

namespace micro {

enum EDataInfo : int32_t {
  DATA_INFO_VENDOR = 0,
  DATA_INFO_COPYRIGHT = 1,
  DATA_INFO_RELEASE_VERSION = 2,
  DATA_INFO_CONTENT_VERSION = 3,
};

// The engine on the device, one for the process. Any thread may call it; ServiceManagerProxy tells
// what each call does.
class ServiceManager {
 public:
  static ServiceManager* GetInstance();

  // A StartResult. Once it has succeeded, further calls succeed and do nothing.
  int Initialize(const char* configFolder, const char* dataFolder);

  ServiceManagerProxy* GetProxy() { return &proxy_; }

  bool GetConfigHandle(int serviceId, OrvikConfigHandle& element) const {
    return proxy_.GetConfigHandle(serviceId, element);
  }
  bool GetConfigHandle(const char* name, OrvikConfigHandle& element, std::string& folder) const {
    return proxy_.GetConfigHandle(name, element, folder);
  }
  // Null for what is no kind of information.
  const char* GetSepcificDataInfo(EDataInfo kind) const;
  static const char* GetDataFormatVersion() { return ServiceManagerProxy::GetDataFormatVersion(); }

  void FreeMemory(E_FREE_MEMORY_TYPE type) { proxy_.FreeMemory(type); }
  void Clear() { proxy_.Clear(); }
  void UpdateOrvikEnv(void* env) { proxy_.UpdateOrvikEnv(static_cast<Qz::MapDb::OrvikEnv*>(env)); }

 private:
  ServiceManager() = default;

  std::mutex startLock_;  // guards isStarted_; taken before the reader pool's
  bool isStarted_ = false;
  ServiceManagerProxy proxy_;
};

}  // namespace micro
