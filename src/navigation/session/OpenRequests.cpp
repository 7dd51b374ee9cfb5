#include "navigation/session/OpenRequests.h"

#include <algorithm>
#include <atomic>

namespace Qz::Navigation {
namespace {

bool isAmong(const OpenRequest& request, OpenRequests::Kinds kinds) {
  return std::ranges::count(kinds, request.kind) > 0;
}

}  // namespace

int32_t OpenRequests::newId() {
  static std::atomic<int32_t> next = std::numeric_limits<int32_t>::min();
  return next++;
}

bool OpenRequests::open(OpenRequest& request) {
  const std::lock_guard lock(mutex_);
  if (request.kind == OpenRequest::Reroute) mayBeRerouted_ = true;
  if (request.kind != OpenRequest::Summary &&
      std::ranges::count(waiting_, request.kind, &OpenRequest::kind) > 0)
    return false;
  const bool isTaken = std::ranges::count(waiting_, request.id, &OpenRequest::id) > 0;
  if (request.kind != OpenRequest::Reroute && (request.id == 0 || isTaken)) request.id = newId();
  request.number = ++count_;
  waiting_.push_back(request);
  return true;
}

std::optional<OpenRequest> OpenRequests::close(Kinds kinds, std::optional<int32_t> id) {
  const std::lock_guard lock(mutex_);
  const auto found = std::ranges::find_if(waiting_, [&](const OpenRequest& request) {
    return isAmong(request, kinds) && request.id == id.value_or(request.id);
  });
  if (found == waiting_.end()) return std::nullopt;
  const OpenRequest request = *found;
  waiting_.erase(found);
  return request;
}

std::vector<OpenRequest> OpenRequests::abandon(Kinds kinds, uint32_t before) {
  const std::lock_guard lock(mutex_);
  if (std::ranges::count(kinds, OpenRequest::Reroute) > 0) mayBeRerouted_ = false;
  std::vector<OpenRequest> taken, kept;
  for (const OpenRequest& request : waiting_)
    (isAmong(request, kinds) && request.number < before ? taken : kept).push_back(request);
  waiting_ = std::move(kept);
  return taken;
}

bool OpenRequests::isOpen(OpenRequest::Kind kind) const {
  const std::lock_guard lock(mutex_);
  return std::ranges::count(waiting_, kind, &OpenRequest::kind) > 0;
}

bool OpenRequests::mayBeRerouted() const {
  const std::lock_guard lock(mutex_);
  return mayBeRerouted_;
}

bool OpenRequests::isEmpty() const {
  const std::lock_guard lock(mutex_);
  return waiting_.empty();
}

}  // namespace Qz::Navigation
