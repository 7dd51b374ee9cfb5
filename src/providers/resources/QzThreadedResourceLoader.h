#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "http/QzUrl.h"
#include "renderer/proxies/QzMapResourceData.h"

// Workers that take requests by their priority, the highest first. A request that is cancelled
// before its turn gets no result. Any thread may call it and destroy it, its own workers too.
class QzThreadedResourceLoader {
 public:
  using Request = std::shared_ptr<QzMapResourceData>;

  // What a worker keeps from one request to the next.
  struct Worker {
    QzUrl url;
    uint32_t proxyGeneration = 0;
    std::atomic<bool> isCancelled = false;  // the request in hand
  };
  // Gives the request its result. It may outlive the loader, so it owns all that it uses.
  using Handler = std::function<void(const Request&, Worker&)>;

  QzThreadedResourceLoader(unsigned workerCount, Handler handler);
  // Cancels all, and waits for the workers.
  ~QzThreadedResourceLoader();

  // A request that is being handled has its turn again afterwards.
  void Push(const Request& request, int priority);
  void Cancel(const Request& request);
  void CancelAll();

 private:
  struct Shared;
  static void BackgroundLoader(const std::shared_ptr<Shared>& shared);

  const std::shared_ptr<Shared> shared_;
  std::vector<std::thread> threads_;
};
