#pragma once

#include "providers/resources/ProxyControls.h"
#include "providers/resources/QzThreadedFileResourceLoader.h"
#include "providers/resources/QzThreadedUrlResourceLoader.h"
#include "renderer/proxies/IQzMapProxies.h"

// Loads every named resource of the map: a name that holds "://" over HTTP, any other from a file.
// Any thread may call it.
class QzGenericResourceProxy : public IQzMapResourceProxy, public IQzMapResourceProxyControl {
 public:
  explicit QzGenericResourceProxy(QzFileTranslate::Function translate);

  // Of files only.
  bool RequestResourceSynchronously(const std::shared_ptr<QzMapResourceData>& request) override;
  void RequestResource(const std::shared_ptr<QzMapResourceData>& request, int priority) override;
  void CancelRequest(const std::shared_ptr<QzMapResourceData>& request) override;

  // The translation alone says where files lie.
  void SetResourcePath(const std::string&) override {}
  void SetResourceCache(const std::shared_ptr<QzCache>& cache) override { urls_.SetCache(cache); }
  void EnableHttpProxy(const std::string& host, int port, const std::string& user,
                       const std::string& password) override {
    urls_.EnableHttpProxy(host, port, user, password);
  }
  void DisableHttpProxy() override { urls_.DisableHttpProxy(); }

 private:
  QzThreadedUrlResourceLoader urls_;
  QzThreadedFileResourceLoader files_;
};
