#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "renderer/config/QzMapConf.h"
#include "renderer/proxies/IQzMapProxies.h"

// An engine's settings, with additions that wait until there is a proxy to read files. Make it
// under a shared pointer. One thread at a time queues and processes.
class QzMapQueuedConf : public QzMapConf, public std::enable_shared_from_this<QzMapQueuedConf> {
 public:
  QzMapQueuedConf() : QzMapConf(configs_default_engine_json) {}

  void QueueConfig(const std::vector<char>& json) { additions_.emplace_back(json); }
  void QueueConfig(const std::string& resourceName) { additions_.emplace_back(resourceName); }
  // Merges them in order. False when the last file could not be read; without a proxy none is.
  bool ProcessQueue(const IQzMapResourceProxyPtr& resources);

 private:
  std::vector<std::variant<std::vector<char>, std::string>> additions_;
};
