#pragma once

#include <atomic>
#include <memory>

#include "bus/EventHandler.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"

namespace Qz::Hybrid {

class NetworkDeviceMonitorListener {
 public:
  virtual ~NetworkDeviceMonitorListener() = default;
  // On workers, and a call may last. The last one has the host's last word.
  virtual void NetworkDeviceStatusChanged(bool isConnected) = 0;
};

// Passes on what the host says of its connection. Owned by a shared pointer; made and destroyed
// while no bus thread runs.
class NetworkDeviceMonitor
    : public std::enable_shared_from_this<NetworkDeviceMonitor>,
      EventManager::EventHandlers<DerUvo::Events::OnNetworkStatusChangedRequest,
                                  DerUvo::Events::NetworkStatusNotifyRequest>,
      EventManager::EventSources<DerUvo::Events::RegisterNetworkStatusUpdate,
                                 DerUvo::Events::GetNetworkStatus> {
 public:
  explicit NetworkDeviceMonitor(NetworkDeviceMonitorListener& listener) : listener_(listener) {}
  ~NetworkDeviceMonitor() override { StopMonitor(); }

  // While no bus thread runs. Nothing is reported without it.
  void Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
    taskManager_ = std::move(taskManager);
  }
  // These ask the host to tell, and to tell no more.
  void StartMonitor();
  void StopMonitor() { RegisterForUpdates(false); }
  // True until the host has spoken. For any thread.
  bool GetLaskKnownStatus() const { return isConnected_; }

 private:
  static constexpr Common::TaggedLog log{"NetworkDeviceMonitor"};

  void handle(const DerUvo::Events::OnNetworkStatusChangedRequest& event) override;
  void handle(const DerUvo::Events::NetworkStatusNotifyRequest& event) override;
  void handleNetworkStatusEvent(DerUvo::Events::NetworkStatus status);
  void StatusChangeTask();
  void RegisterForUpdates(bool wanted);

  NetworkDeviceMonitorListener& listener_;
  std::shared_ptr<Foundation::TaskManager> taskManager_;
  std::atomic<bool> isConnected_ = true;
};

}  // namespace Qz::Hybrid
