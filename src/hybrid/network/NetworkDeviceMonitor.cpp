#include "hybrid/network/NetworkDeviceMonitor.h"

#include "foundation/tasks/OwnableTask.h"

namespace Qz::Hybrid {

using namespace DerUvo::Events;

void NetworkDeviceMonitor::StartMonitor() {
  RegisterForUpdates(true);
  log("Send Events::GetNetworkStatus");
  broadcast(GetNetworkStatus());
}

void NetworkDeviceMonitor::RegisterForUpdates(bool wanted) {
  log("Send Events::RegisterNetworkStatusUpdate ", wanted ? "true" : "false");
  broadcast(RegisterNetworkStatusUpdate().setRegisterForUpdates(wanted));
}

void NetworkDeviceMonitor::handle(const OnNetworkStatusChangedRequest& event) {
  log("Receive Events::OnNetworkStatusChangedRequest status = ", event.getStatus());
  handleNetworkStatusEvent(event.getStatus());
}

void NetworkDeviceMonitor::handle(const NetworkStatusNotifyRequest& event) {
  log("Receive Events::NetworkStatusNotifyRequest status = ", event.getStatus());
  handleNetworkStatusEvent(event.getStatus());
}

void NetworkDeviceMonitor::handleNetworkStatusEvent(NetworkStatus status) {
  const bool isConnected = status == NetworkStatus_Connected;
  log("handleNetworkStatusEvent ", isConnected, " status = ", status);
  isConnected_ = isConnected;
  if (taskManager_)
    taskManager_->RunTask(__FILE__, __LINE__,
                          Common::OwnableTask([this] { StatusChangeTask(); }, weak_from_this()), 0,
                          Foundation::TaskPriority::High, false);
}

// Tasks may overtake each other, and none waits for another's download.
void NetworkDeviceMonitor::StatusChangeTask() {
  bool told = false;
  do {
    told = isConnected_;
    listener_.NetworkDeviceStatusChanged(told);
  } while (told != isConnected_);
}

}  // namespace Qz::Hybrid
