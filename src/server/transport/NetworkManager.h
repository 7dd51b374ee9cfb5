#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/tasks/threadpool/ThreadPool.h"
#include "server/transport/CServerRequest.h"

namespace Qz::Proxies {

struct CServerProxySetting {
  std::string m_proxyHost, m_proxyUser, m_proxyPassword;
  int32_t m_proxyPort = 0;
};

}  // namespace Qz::Proxies

namespace Qz::Network {

class RunObject;

// Runs the server requests of the process on three workers, the highest priority first, and repeats
// those that fail in transport. Any thread may call; an empty request is ignored. It logs nothing.
class NetworkManager {
 public:
  // Keys of the settings file: the addresses of two small files that the probes fetch. Without its
  // address a probe fails.
  static constexpr char speedProbeSetting[] = "NetworkSpeedProbeUrl";
  static constexpr char reachabilityProbeSetting[] = "NetworkReachabilityProbeUrl";

  // Made, with its workers, at the first call and never destroyed.
  static std::shared_ptr<NetworkManager> GetInstance();

  void SendRequset(const Proxies::RequestPtr& request, bool isGet);
  // No server takes datagrams: nothing is sent, and nothing reported.
  void SendUDPRequest(const Proxies::RequestPtr&) {}
  // For a request that has an upload. The first chunk starts it; it is never repeated.
  void SendChunkData(const Proxies::RequestPtr& request, const std::vector<char>& chunk);
  void SetLastChunkFlag(const Proxies::RequestPtr& request);

  // A request that waits is not sent, and a transfer that runs ends within about a second; their
  // handlers hear nothing more. Of an upload what is there still goes out, but one that lacks its
  // last chunk is broken off.
  void Cancel(const Proxies::RequestPtr& request);
  // Drops all that wait, without a word to their handlers.
  void Cancel() { m_requestPool.clear(); }
  // The same, and for good. It does not wait for the transfers that run.
  void Shutdown() { m_requestPool.shutdown(); }

  // Both download on the calling thread. The speed is in bytes a second, -1 when nothing came.
  bool TestNetwork();
  double TestNetworkSpeed();

  // Only kept: no transfer reads it.
  void SetHttpProxy(Proxies::CServerProxySetting setting);
  std::shared_ptr<const Proxies::CServerProxySetting> GetHttpProxy() const;

  void SetRetryPause(std::chrono::milliseconds pause) { m_retryPause = pause; }
  void SetUploadLimit(std::chrono::milliseconds limit) { m_uploadLimit = limit; }

 private:
  NetworkManager() = default;

  void Schedule(const Proxies::CServerRequest& request, std::function<void()> task);
  void Attempt(const std::shared_ptr<RunObject>& run, bool isGet);
  void retry(const std::shared_ptr<RunObject>& run, QzUrl::ErrorCode code, bool isGet);

  std::atomic<std::chrono::milliseconds> m_retryPause{std::chrono::seconds(2)};
  std::atomic<std::chrono::milliseconds> m_uploadLimit{std::chrono::seconds(120)};
  mutable std::mutex m_lock;
  std::shared_ptr<const Proxies::CServerProxySetting> m_proxySetting;  // guarded by m_lock
  threadpool::thread_pool<threadpool::prio_task_func, threadpool::prio_scheduler,
                          threadpool::static_size, threadpool::immediately>
      m_requestPool{3};
};

}  // namespace Qz::Network
