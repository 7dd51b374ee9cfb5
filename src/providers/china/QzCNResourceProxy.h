#pragma once

#include "providers/resources/ProxyControls.h"
#include "renderer/proxies/IQzMapProxies.h"

// Stands before the resource proxy for maps of China: a request for a photo of the imagery service
// is answered with an image made of up to four others, and all else passes. The first of them that
// fails gives the result. Any thread may call it.
class QzCNResourceProxy : public IQzMapResourceProxy, public IQzMapResourceProxyControl {
 public:
  QzCNResourceProxy(IQzMapResourceProxyPtr inner,
                    std::shared_ptr<IQzMapResourceProxyControl> innerControl);

  bool RequestResourceSynchronously(const std::shared_ptr<QzMapResourceData>& request) override;
  void RequestResource(const std::shared_ptr<QzMapResourceData>& request, int priority) override;
  void CancelRequest(const std::shared_ptr<QzMapResourceData>& request) override;

  void SetResourcePath(const std::string& path) override { control_->SetResourcePath(path); }
  void SetResourceCache(const std::shared_ptr<QzCache>& cache) override {
    control_->SetResourceCache(cache);
  }
  void EnableHttpProxy(const std::string& host, int port, const std::string& user,
                       const std::string& password) override {
    control_->EnableHttpProxy(host, port, user, password);
  }
  void DisableHttpProxy() override { control_->DisableHttpProxy(); }

 private:
  class Delegation;
  class QzCNMapBingData;

  const IQzMapResourceProxyPtr inner_;
  const std::shared_ptr<IQzMapResourceProxyControl> control_;
  const std::shared_ptr<Delegation> delegation_;
};
