#include "hybrid/SessionManager.h"

namespace Qz::Hybrid {

void SessionManager::Add(const NavigationActionRecord& record) {
  const std::lock_guard lock(lock_);
  lastAction_ = record;
  if (record.actionType == ActionRoutePlan) lastRoutePlan_ = record;
  if (record.actionType == ActionNewRoute) currentRoute_ = record;
}

void SessionManager::RegisterPoiSearch(ActionHandleMethod method) {
  const std::lock_guard lock(lock_);
  lastPoiSearch_ = {method};
}

void SessionManager::ClearAllRecords() {
  const std::lock_guard lock(lock_);
  lastAction_.reset();
}

std::optional<NavigationActionRecord> SessionManager::GetLastRoutePlanActionRecord() const {
  const std::lock_guard lock(lock_);
  return lastRoutePlan_;
}

std::optional<NavigationActionRecord> SessionManager::GetLastNavigationActionRecord() const {
  const std::lock_guard lock(lock_);
  return lastAction_;
}

std::optional<PoiSearchActionRecord> SessionManager::GetLastPoiSearchActionRecord() const {
  const std::lock_guard lock(lock_);
  return lastPoiSearch_;
}

bool SessionManager::IsCurrentRouteLocalGenerated() const {
  const std::lock_guard lock(lock_);
  return currentRoute_ && currentRoute_->method == ActionHandleLocal;
}

}  // namespace Qz::Hybrid
