#pragma once

#include "renderer/proxies/IQzMapProxies.h"

// No server gives annotations by the tile: requests are taken and never answered.
class QzGenericAnnotationHttpProxy : public IQzMapAnnotationProxy {
 public:
  void RequestTile(const std::shared_ptr<QzMapAnnotationData>&) override {}
  void CancelRequest(const std::shared_ptr<QzMapAnnotationData>&) override {}
};
