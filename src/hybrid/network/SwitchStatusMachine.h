#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "foundation/util/TaggedLog.h"
#include "hybrid/network/StatusChangeHistory.h"

namespace Qz::Hybrid {

enum SwitchCondition : int32_t {
  ConditionDeviceDisconnected,
  ConditionDeviceConnected,
  ConditionUrlFailed,
  ConditionUrlHealthy,
  ConditionHeartbeatPassed,
};

class SwitchStatusMachineListener {
 public:
  virtual ~SwitchStatusMachineListener() = default;
  // Under the machine's lock.
  virtual void OnEnterStatus(SwitchStatus status) = 0;
};

// Holds the network for available or not. The host's word that it is gone is believed at once; any
// other sign of a change must be borne out by a download. Where the settings name nothing to
// download, only the host's word counts. For any thread.
class SwitchStatusMachine {
 public:
  explicit SwitchStatusMachine(SwitchStatusMachineListener& listener);

  // Enters the status, whatever it was before and whatever a running test will find.
  void Init(SwitchStatus status);
  // May download on the calling thread. Nobody else waits for that, and what it finds counts only
  // if nothing has been decided meanwhile. One that fails is repeated once when the host has said
  // meanwhile that it is connected.
  void OnCondition(SwitchCondition condition);
  // Never waits.
  SwitchStatus GetCurrentStatus() const { return status_; }

 private:
  static constexpr Common::TaggedLog log{"SwitchStatusMachine"};

  void ChangeStatus(SwitchStatus status);
  // Without the lock meanwhile.
  bool PassesTest(std::unique_lock<std::mutex>& lock);
  static bool PerformBandwidthTest();

  SwitchStatusMachineListener& listener_;
  std::mutex lock_;  // guards changes of all that follows; taken before the history's
  std::atomic<SwitchStatus> status_ = SwitchStatusAvailable;
  uint32_t decisions_ = 0;    // so far
  uint32_t connections_ = 0;  // how often the host has said that it is connected
  uint32_t lastTestTicket_;
  StatusChangeHistory history_;
};

}  // namespace Qz::Hybrid
