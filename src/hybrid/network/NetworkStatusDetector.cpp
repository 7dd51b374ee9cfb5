#include "hybrid/network/NetworkStatusDetector.h"

namespace Qz::Hybrid {

std::shared_ptr<NetworkStatusDetector> NetworkStatusDetector::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<NetworkStatusDetector>(new NetworkStatusDetector);
  return *instance;
}

NetworkStatusDetector::NetworkStatusDetector()
    : urlMonitor_(std::make_shared<QzUrlMonitor>(static_cast<QzUrlMonitorListener&>(*this))),
      deviceMonitor_(std::make_shared<NetworkDeviceMonitor>(
          static_cast<NetworkDeviceMonitorListener&>(*this))),
      heartbeater_(std::make_shared<Heartbeater>(static_cast<HeartbeaterListener&>(*this))),
      machine_(*this) {}

void NetworkStatusDetector::Init(const std::shared_ptr<Foundation::TaskManager>& taskManager) {
  urlMonitor_->Init(taskManager);
  urlMonitor_->StartMonitor();
  deviceMonitor_->Init(taskManager);
  deviceMonitor_->StartMonitor();
  heartbeater_->Init(taskManager);
  machine_.Init(SwitchStatusAvailable);
}

void NetworkStatusDetector::Stop() {
  urlMonitor_->StopMonitor();
  heartbeater_->Init(nullptr);  // or a test that still runs might start it again
  heartbeater_->StopHeartbeat();
}

void NetworkStatusDetector::NetworkDeviceStatusChanged(bool isConnected) {
  machine_.OnCondition(isConnected ? ConditionDeviceConnected : ConditionDeviceDisconnected);
}

void NetworkStatusDetector::QzUrlStatusChanged(bool isHealthy) {
  machine_.OnCondition(isHealthy ? ConditionUrlHealthy : ConditionUrlFailed);
}

void NetworkStatusDetector::HeartbeaterStatusChanged(bool) {
  if (deviceMonitor_->GetLaskKnownStatus()) machine_.OnCondition(ConditionHeartbeatPassed);
}

void NetworkStatusDetector::OnEnterStatus(SwitchStatus status) {
  if (status == SwitchStatusAvailable)
    heartbeater_->StopHeartbeat();
  else
    heartbeater_->StartHeartbeat();
  SendModeSwitchEvent(status == SwitchStatusAvailable);
}

void NetworkStatusDetector::SendModeSwitchEvent(bool isConnected) {
  log("Send Qz::DerUvo::Events::DataConnectionStatusUpdate ", isConnected);
  broadcast(DerUvo::Events::DataConnectionStatusUpdate().setConnected(isConnected));
}

}  // namespace Qz::Hybrid
