#include "hybrid/network/StatusChangeHistory.h"

#include <algorithm>
#include <functional>

namespace Qz::Hybrid {
namespace {

constexpr int32_t windowSeconds = 120;

struct IsRecentRecord {
  int64_t now = Common::Util::GetTimestamp();

  bool operator()(const StatusChangeRecord& record) const {
    return now - record.time <= windowSeconds;
  }
};

}  // namespace

void StatusChangeHistory::AddRecord(SwitchStatus status) {
  const std::lock_guard lock(lock_);
  records_.push_back({status, Common::Util::GetTimestamp()});
  std::erase_if(records_, std::not_fn(IsRecentRecord()));
}

bool StatusChangeHistory::CheckStable() const {
  const std::lock_guard lock(lock_);
  const auto changes = std::ranges::count_if(records_, IsRecentRecord());
  if (changes > 0)
    log("CheckStable() ", changes, " switches occur in ", windowSeconds,
        " seconds. Network is not stable.");
  return changes == 0;
}

}  // namespace Qz::Hybrid
