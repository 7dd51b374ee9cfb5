#include "hybrid/network/Heartbeater.h"

#include "foundation/tasks/OwnableTask.h"
#include "server/transport/NetworkManager.h"

namespace Qz::Hybrid {
namespace {

constexpr uint32_t periodMs = 60'000;

}  // namespace

void Heartbeater::Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
  const std::lock_guard lock(lock_);
  taskManager_ = std::move(taskManager);
}

void Heartbeater::StartHeartbeat() {
  log("StartHeartbeat()");
  const std::lock_guard lock(lock_);
  token_ = std::make_shared<int>();
  if (taskManager_)
    taskManager_->RunTask(
        __FILE__, __LINE__,
        Common::DoubleOwnableTask([this] { HeartbeatChecker(); }, weak_from_this(), token_),
        periodMs, Foundation::TaskPriority::Medium, false);
}

void Heartbeater::StopHeartbeat() {
  const std::lock_guard lock(lock_);
  token_.reset();
}

void Heartbeater::HeartbeatChecker() {
  StartHeartbeat();  // first, so that a stop that the report causes holds
  const bool isReachable = PerformNetworkTest();
  if (isReachable) listener_.HeartbeaterStatusChanged(true);
  log("HeartbeatChecker() ", isReachable ? "true" : "false");
}

bool Heartbeater::PerformNetworkTest() {
  const bool isReachable = Network::NetworkManager::GetInstance()->TestNetwork();
  log("PerformNetworkTest() return ", isReachable);
  return isReachable;
}

}  // namespace Qz::Hybrid
