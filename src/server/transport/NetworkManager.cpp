#include "server/transport/NetworkManager.h"

#include <algorithm>
#include <thread>

#include "foundation/util/Settings.h"
#include "server/transport/RunObject.h"
#include "server/transport/WriteHttpChunk.h"

namespace Qz::Network {
namespace {

using Proxies::RequestPtr;

// The size of what a probe brings. Its connection is a new one: a kept one would prove less.
size_t probe(const char* setting) {
  std::string address;
  Common::SecretSettingFileHelper::GetInstance()->GetValue(setting, address);
  std::vector<char> body;
  std::vector<std::string> headers;
  if (address.empty() || QzUrl().Get(address, body, headers, 0) != QzUrl::OK) return 0;
  return body.size();
}

}  // namespace

std::shared_ptr<NetworkManager> NetworkManager::GetInstance() {
  static const auto* const instance = new std::shared_ptr<NetworkManager>(new NetworkManager);
  return *instance;
}

void NetworkManager::Schedule(const Proxies::CServerRequest& request, std::function<void()> task) {
  m_requestPool.schedule({static_cast<uint32_t>(request.m_requestPriority), std::move(task)});
}

void NetworkManager::SendRequset(const RequestPtr& request, bool isGet) {
  if (request) Attempt(std::make_shared<RunObject>(request), isGet);
}

void NetworkManager::Attempt(const std::shared_ptr<RunObject>& run, bool isGet) {
  Schedule(run->Request(), [this, run, isGet] {
    const QzUrl::ErrorCode code = isGet ? run->RunGet() : run->Run();
    if (code != QzUrl::OK) retry(run, code, isGet);
  });
}

// The pause holds its worker, which spares a server that is in trouble.
void NetworkManager::retry(const std::shared_ptr<RunObject>& run, QzUrl::ErrorCode code,
                           bool isGet) {
  Proxies::CServerRequest& request = run->Request();
  if (request.m_bCancel) return;
  if (request.m_retryCount <= 0 || request.m_url.empty()) return run->NetworkError(code);
  std::this_thread::sleep_for(m_retryPause.load());
  --request.m_retryCount;
  Attempt(run, isGet);
}

void NetworkManager::SendChunkData(const RequestPtr& request, const std::vector<char>& chunk) {
  if (!request || !request->m_upload || !request->m_upload->AddChunkData(chunk)) return;
  Schedule(*request, [this, request] {
    RunObject run(request);
    if (const auto code = run.HttpChunkRun(m_uploadLimit); code != QzUrl::OK)
      run.NetworkError(code);
  });
}

void NetworkManager::SetLastChunkFlag(const RequestPtr& request) {
  if (request && request->m_upload) request->m_upload->SetLastChunkFlag();
}

void NetworkManager::Cancel(const RequestPtr& request) {
  if (!request) return;
  request->m_bCancel = true;
  if (request->m_upload) request->m_upload->Close();
}

bool NetworkManager::TestNetwork() { return probe(reachabilityProbeSetting) > 0; }

double NetworkManager::TestNetworkSpeed() {
  using namespace std::chrono;
  const auto start = steady_clock::now();
  const size_t size = probe(speedProbeSetting);
  if (size == 0) return -1;
  const duration<double> elapsed = steady_clock::now() - start;
  return static_cast<double>(size) / std::max(elapsed.count(), 0.001);
}

void NetworkManager::SetHttpProxy(Proxies::CServerProxySetting setting) {
  const std::lock_guard guard(m_lock);
  m_proxySetting = std::make_shared<const Proxies::CServerProxySetting>(std::move(setting));
}

std::shared_ptr<const Proxies::CServerProxySetting> NetworkManager::GetHttpProxy() const {
  const std::lock_guard guard(m_lock);
  return m_proxySetting;
}

}  // namespace Qz::Network
