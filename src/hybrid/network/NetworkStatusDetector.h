#pragma once

#include <memory>

#include "foundation/util/TaggedLog.h"
#include "hybrid/network/Heartbeater.h"
#include "hybrid/network/NetworkDeviceMonitor.h"
#include "hybrid/network/QzUrlMonitor.h"
#include "hybrid/network/SwitchStatusMachine.h"

namespace Qz::Hybrid {

// The one place that decides whether the network is usable: from the host's word, the latest
// transfers and, while it is not, a heartbeat. Every change is told with a
// DataConnectionStatusUpdate.
class NetworkStatusDetector
    : SwitchStatusMachineListener,
      NetworkDeviceMonitorListener,
      QzUrlMonitorListener,
      HeartbeaterListener,
      EventManager::EventSource<DerUvo::Events::DataConnectionStatusUpdate> {
 public:
  // Made at the first call, which must come before the bus thread starts, and never destroyed.
  static std::shared_ptr<NetworkStatusDetector> GetInstance();

  // While no bus thread runs. It begins with "available", until a monitor knows better.
  void Init(const std::shared_ptr<Foundation::TaskManager>& taskManager);
  // As the SDK stops. Until the next Init nothing is watched or fetched.
  void Stop();
  // For any thread; never waits.
  bool IsNetworkAvailable() const { return machine_.GetCurrentStatus() == SwitchStatusAvailable; }

 private:
  static constexpr Common::TaggedLog log{"NetworkStatusDetector"};

  NetworkStatusDetector();

  void NetworkDeviceStatusChanged(bool isConnected) override;
  void QzUrlStatusChanged(bool isHealthy) override;
  void HeartbeaterStatusChanged(bool isReachable) override;
  void OnEnterStatus(SwitchStatus status) override;
  void SendModeSwitchEvent(bool isConnected);

  const std::shared_ptr<QzUrlMonitor> urlMonitor_;
  const std::shared_ptr<NetworkDeviceMonitor> deviceMonitor_;
  const std::shared_ptr<Heartbeater> heartbeater_;
  SwitchStatusMachine machine_;
};

}  // namespace Qz::Hybrid
