/*
 * Merges the queued JSON texts and files into the settings in the order they were queued.
 */
#include "renderer/engine/QzMapQueuedConf.h"

#include "renderer/proxies/QzMapConfigData.h"

bool QzMapQueuedConf::ProcessQueue(const IQzMapResourceProxyPtr& resources) {
  bool loaded = true;
  // Emptying the queue first keeps a second call from merging anything twice; file names met
  // without a proxy are dropped.
  for (const auto& addition : std::exchange(additions_, {})) {
    if (const auto* json = std::get_if<std::vector<char>>(&addition))
      ExtendFromJSON(*json);
    else if (resources)
      loaded = resources->RequestResourceSynchronously(
          std::make_shared<QzMapConfigData>(std::get<std::string>(addition), shared_from_this()));
  }
  return loaded;
}
