#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "foundation/util/TaggedLog.h"

namespace Qz::Hybrid {

enum SwitchStatus : int32_t { SwitchStatusAvailable, SwitchStatusUnavailable };

struct StatusChangeRecord {
  SwitchStatus status;
  int32_t time;  // seconds since 1970
};

// The changes of the network's status in the last two minutes. For any thread.
class StatusChangeHistory {
 public:
  void AddRecord(SwitchStatus status);
  // Whether there was none.
  bool CheckStable() const;

 private:
  static constexpr Common::TaggedLog log{"StatusChangeHistory"};

  mutable std::mutex lock_;
  std::vector<StatusChangeRecord> records_;  // guarded by lock_
};

}  // namespace Qz::Hybrid
