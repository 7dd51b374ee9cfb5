#include "hybrid/network/SwitchStatusMachine.h"

#include "foundation/util/Settings.h"
#include "server/transport/NetworkManager.h"

namespace Qz::Hybrid {
namespace {

using Common::Util;

constexpr int64_t secondsBetweenTests = 30;  // of those that the URL monitor asks for
constexpr double uselessBytesPerSecond = 10;

bool hasSpeedProbe() {
  std::string address;
  Common::SecretSettingFileHelper::GetInstance()->GetValue(
      Network::NetworkManager::speedProbeSetting, address);
  return !address.empty();
}

}  // namespace

SwitchStatusMachine::SwitchStatusMachine(SwitchStatusMachineListener& listener)
    : listener_(listener), lastTestTime_(Util::GetTimestamp()) {}

void SwitchStatusMachine::Init(SwitchStatus status) {
  const std::lock_guard lock(lock_);
  status_ = status;
  listener_.OnEnterStatus(status);
}

void SwitchStatusMachine::OnCondition(SwitchCondition condition) {
  const bool canTest = hasSpeedProbe();
  const std::lock_guard lock(lock_);
  const bool isTestDue = canTest && Util::GetTimestamp() > lastTestTime_ + secondsBetweenTests;
  if (status_ == SwitchStatusAvailable) {
    if (condition == ConditionDeviceDisconnected ||
        (condition == ConditionUrlFailed && isTestDue && !PerformBandwidthTest()))
      ChangeStatus(SwitchStatusUnavailable);
  } else {
    const bool mayBeBack = condition == ConditionDeviceConnected ||
                           condition == ConditionHeartbeatPassed ||
                           (condition == ConditionUrlHealthy && isTestDue);
    if (mayBeBack && (!canTest || PerformBandwidthTest())) ChangeStatus(SwitchStatusAvailable);
  }
}

void SwitchStatusMachine::ChangeStatus(SwitchStatus status) {
  history_.AddRecord(status);
  status_ = status;
  listener_.OnEnterStatus(status);
}

bool SwitchStatusMachine::PerformBandwidthTest() {
  const double speed = Network::NetworkManager::GetInstance()->TestNetworkSpeed();
  const bool passes = speed > uselessBytesPerSecond;
  log("PerformBandwidthTest() return ", passes, " : donwload speed = ", speed);
  lastTestTime_ = Util::GetTimestamp();
  return passes;
}

}  // namespace Qz::Hybrid
