/*
 * Maps ids to weak references, so the tiles' own pointers decide how long a set lives, and an
 * expired entry counts as absent.
 */
#include "renderer/models/QzMapLandmarkManager.h"

namespace {

// From so many entries on, the dead ones are swept out.
constexpr size_t sweepFrom = 500;

}  // namespace

void QzMapLandmarkManager::AddLandmarks(int64_t id,
                                        const std::shared_ptr<QzMapLandmarks>& landmarks) {
  std::lock_guard lock(mutex_);
  // A new id gets an empty weak pointer, which also counts as expired, so one test covers both new
  // and dead entries.
  if (auto& known = sets_[id]; known.expired()) known = landmarks;
  if (sets_.size() >= sweepFrom)
    std::erase_if(sets_, [](const auto& entry) { return entry.second.expired(); });
}

std::shared_ptr<QzMapLandmarks> QzMapLandmarkManager::GetLandmarks(int64_t id) const {
  std::lock_guard lock(mutex_);
  const auto found = sets_.find(id);
  return found != sets_.end() ? found->second.lock() : nullptr;
}
