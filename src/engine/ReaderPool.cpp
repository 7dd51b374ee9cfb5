#include "engine/ReaderPool.h"

#include <algorithm>

#include "engine/config/ServiceConfigManager.h"
#include "engine/config/ServiceId.h"
#include "mapdb/query/OrvikDataset.h"

namespace micro {

OrvikReader* ReaderPool::borrow(int serviceId) {
  std::unique_lock lock(lock_);
  for (;; changed_.wait(lock)) {
    if (isHeldOff()) continue;
    const auto found = contexts_.find(serviceId);  // an update replaces the contexts
    if (found == contexts_.end() || !found->second.MayEverBorrow()) return nullptr;
    ServiceContext& context = found->second;
    if (!context.MayBorrow()) continue;

    OrvikReader* reader = context.GetOrvikReader();
    if (!reader) {
      const bool isExhausted = idleShared_.empty() && sharedMade_ >= sharedLimit_;
      if (isExhausted && (sharedLimit_ > 0 || context.HasPrepared())) continue;
      reader = isExhausted ? nullptr : takeShared();
      if (!reader) return nullptr;
      context.CountSharedLoan();
    }
    borrowers_[reader] = std::this_thread::get_id();
    return reader;
  }
}

// A thread that holds a reader may need a second to finish, as guidance does when it calls routing.
// The update waits for that thread, so that thread must not wait for the update.
bool ReaderPool::isHeldOff() const {
  return isUpdating_ && std::ranges::none_of(borrowers_, [](const auto& loan) {
           return loan.second == std::this_thread::get_id();
         });
}

OrvikReader* ReaderPool::takeShared() {
  if (idleShared_.empty()) {
    OrvikReader* const made = dataset_->GetOrvikReader();
    if (made) ++sharedMade_;
    return made;
  }
  OrvikReader* const reader = idleShared_.back();
  idleShared_.pop_back();
  return reader;
}

void ReaderPool::giveBack(int serviceId, OrvikReader* reader) {
  const std::lock_guard lock(lock_);
  const auto context = contexts_.find(serviceId);
  if (context == contexts_.end() || !borrowers_.erase(reader)) return;
  if (!context->second.ReleaseOrvikReader(reader)) idleShared_.push_back(reader);
  changed_.notify_all();
}

void ReaderPool::beginUpdate() {
  std::unique_lock lock(lock_);
  changed_.wait(lock, [this] { return !isUpdating_; });
  isUpdating_ = true;
  changed_.wait(lock, [this] { return borrowers_.empty(); });
}

void ReaderPool::endUpdate() {
  const std::lock_guard lock(lock_);
  isUpdating_ = false;
  changed_.notify_all();
}

void ReaderPool::attach(Qz::MapDb::OrvikDataset& dataset, const ServiceConfigManager& limits) {
  const std::lock_guard lock(lock_);
  dataset_ = &dataset;
  sharedLimit_ = limits.GetMaxTotalResCount();
  for (int id = 1; id <= ServiceId::last; id *= 2) {
    ServiceContext& context = contexts_.emplace(id, limits.GetMaxResCount(id)).first->second;
    sharedLimit_ -= prepare(context, limits.GetReservedResCount(id));
  }
}

void ReaderPool::detach() {
  const std::lock_guard lock(lock_);
  dataset_ = nullptr;
  contexts_.clear();
  idleShared_.clear();
  sharedMade_ = 0;
  ++generation_;
}

void ReaderPool::dropIdleReaders() {
  const std::lock_guard lock(lock_);
  ++generation_;
  for (OrvikReader* const reader : idleShared_) dataset_->ReleaseOrvikReader(reader, true);
  sharedMade_ -= static_cast<int>(idleShared_.size());
  idleShared_.clear();
  std::vector<OrvikReader*> idle;
  for (auto& [id, context] : contexts_) {
    const int count = context.CollectAllFreeOrvikReaders(idle);
    for (OrvikReader* const reader : idle) dataset_->ReleaseOrvikReader(reader, true);
    prepare(context, count);
  }
}

int ReaderPool::prepare(ServiceContext& context, int count) {
  int prepared = 0;
  for (; prepared < count; ++prepared) {
    OrvikReader* const reader = dataset_->GetOrvikReader();
    if (!reader) break;
    context.PrepareOrvikReader(reader);
  }
  return prepared;
}

}  // namespace micro
