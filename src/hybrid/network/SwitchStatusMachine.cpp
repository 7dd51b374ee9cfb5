#include "hybrid/network/SwitchStatusMachine.h"

#include "foundation/util/Settings.h"
#include "server/transport/NetworkManager.h"

namespace Qz::Hybrid {
namespace {

using Common::Util;

constexpr uint32_t secondsBetweenTests = 30;  // of those that the URL monitor asks for
constexpr double uselessBytesPerSecond = 10;

uint32_t ticket() { return static_cast<uint32_t>(Util::GetTimeTicket()); }

bool hasSpeedProbe() {
  std::string address;
  Common::SecretSettingFileHelper::GetInstance()->GetValue(
      Network::NetworkManager::speedProbeSetting, address);
  return !address.empty();
}

}  // namespace

SwitchStatusMachine::SwitchStatusMachine(SwitchStatusMachineListener& listener)
    : listener_(listener), lastTestTicket_(ticket()) {}

void SwitchStatusMachine::Init(SwitchStatus status) {
  const std::lock_guard lock(lock_);
  ++decisions_;
  status_ = status;
  listener_.OnEnterStatus(status);
}

void SwitchStatusMachine::OnCondition(SwitchCondition condition) {
  const bool canTest = hasSpeedProbe();
  std::unique_lock lock(lock_);
  if (condition == ConditionDeviceDisconnected) return ChangeStatus(SwitchStatusUnavailable);
  if (condition == ConditionDeviceConnected) ++connections_;
  // By the difference, a clock that is set back holds up no test.
  const bool isTestDue = canTest && (ticket() - lastTestTicket_) / 1000 > secondsBetweenTests;
  const bool isAvailable = status_ == SwitchStatusAvailable;
  const bool mayChange = isAvailable ? condition == ConditionUrlFailed && isTestDue
                                     : condition == ConditionDeviceConnected ||
                                           condition == ConditionHeartbeatPassed ||
                                           (condition == ConditionUrlHealthy && isTestDue);
  if (!mayChange) return;
  if (canTest) {
    const uint32_t decisions = decisions_, connections = connections_;
    bool passes = PassesTest(lock);
    // The host may have found another network meanwhile.
    if (isAvailable && !passes && decisions == decisions_ && connections != connections_)
      passes = PassesTest(lock);
    if (decisions != decisions_ || passes == isAvailable) return;
  }
  ChangeStatus(isAvailable ? SwitchStatusUnavailable : SwitchStatusAvailable);
}

void SwitchStatusMachine::ChangeStatus(SwitchStatus status) {
  ++decisions_;
  if (status == status_) return;
  history_.AddRecord(status);
  status_ = status;
  listener_.OnEnterStatus(status);
}

bool SwitchStatusMachine::PassesTest(std::unique_lock<std::mutex>& lock) {
  lastTestTicket_ = ticket();
  lock.unlock();
  const bool passes = PerformBandwidthTest();
  lock.lock();
  lastTestTicket_ = ticket();
  return passes;
}

bool SwitchStatusMachine::PerformBandwidthTest() {
  const double speed = Network::NetworkManager::GetInstance()->TestNetworkSpeed();
  const bool passes = speed > uselessBytesPerSecond;
  log("PerformBandwidthTest() return ", passes, " : donwload speed = ", speed);
  return passes;
}

}  // namespace Qz::Hybrid
