#pragma once

#include "providers/resources/QzThreadedResourceLoader.h"

class QzCache;

// Fetches resources whose name is their URL. With a cache, it keeps there what the server's
// "Cache-Control" allows, and asks only whether an expired copy has changed.
class QzThreadedUrlResourceLoader : public QzThreadedResourceLoader {
 public:
  explicit QzThreadedUrlResourceLoader(unsigned workerCount);

  // All three hold for the loads that start afterwards.
  void SetCache(std::shared_ptr<QzCache> cache);
  void EnableHttpProxy(const std::string& host, int port, const std::string& user,
                       const std::string& password);
  void DisableHttpProxy();

 private:
  struct Settings;
  QzThreadedUrlResourceLoader(const std::shared_ptr<Settings>& settings, unsigned workerCount);

  const std::shared_ptr<Settings> settings_;
};
