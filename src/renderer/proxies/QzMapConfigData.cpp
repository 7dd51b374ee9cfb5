/*
 * Copies the bytes of a complete request once, into a text that all canvases share, and wakes
 * waiters only after everything has been configured.
 */
#include "renderer/proxies/QzMapConfigData.h"

#include "renderer/config/QzMapConf.h"

void QzMapConfigData::SetRequestResult(eQzMapRequestResult result) {
  if (result == eQzMapRequestResult_Complete) {
    // Kept in a local because View merely points into its bytes.
    const QzMapResource resource = GetResource();
    const auto text =
        std::make_shared<std::vector<char>>(resource.View().begin(), resource.View().end());
    for (const auto& reconfigure : canvases_) reconfigure(text);
    if (configuration_) configuration_->ExtendFromJSON(*text);
  }
  QzMapResourceData::SetRequestResult(result);
}
