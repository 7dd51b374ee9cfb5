#include "navigation/session/OpenRequests.h"

#include <algorithm>

namespace Qz::Navigation {
namespace {

// The data layer hears of a cancel too, so only an answer that is on its way can still come.
constexpr size_t keptAbandonedIds = 16;

bool isAmong(const OpenRequest& request, OpenRequests::Kinds kinds) {
  return std::ranges::count(kinds, request.kind) > 0;
}

}  // namespace

bool OpenRequests::open(OpenRequest& request) {
  const std::lock_guard lock(mutex_);
  if (request.kind != OpenRequest::Summary &&
      std::ranges::count(waiting_, request.kind, &OpenRequest::kind) > 0)
    return false;
  if (request.id == 0 && request.kind != OpenRequest::Reroute) request.id = nextId_++;
  waiting_.push_back(request);
  std::erase(abandonedIds_, request.id);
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

std::vector<OpenRequest> OpenRequests::abandon(Kinds kinds) {
  const std::lock_guard lock(mutex_);
  std::vector<OpenRequest> taken, kept;
  for (const OpenRequest& request : waiting_)
    (isAmong(request, kinds) ? taken : kept).push_back(request);
  waiting_ = std::move(kept);
  for (const OpenRequest& request : taken) abandonedIds_.push_back(request.id);
  while (abandonedIds_.size() > keptAbandonedIds) abandonedIds_.pop_front();
  return taken;
}

bool OpenRequests::isOpen(OpenRequest::Kind kind) const {
  const std::lock_guard lock(mutex_);
  return std::ranges::count(waiting_, kind, &OpenRequest::kind) > 0;
}

bool OpenRequests::isEmpty() const {
  const std::lock_guard lock(mutex_);
  return waiting_.empty();
}

bool OpenRequests::isAbandoned(int32_t id) const {
  const std::lock_guard lock(mutex_);
  return std::ranges::count(abandonedIds_, id) > 0;
}

bool OpenRequests::isOurs(int32_t id) const {
  const std::lock_guard lock(mutex_);
  return id < nextId_;
}

}  // namespace Qz::Navigation
