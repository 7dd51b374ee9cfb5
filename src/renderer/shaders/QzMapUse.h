#pragma once

#include <memory>
#include <utility>

// Uses a program or a frame buffer for a scope: QzMapUse program(pack.Select(eShdrU203)).
template <class T>
class QzMapUse {
 public:
  explicit QzMapUse(std::shared_ptr<T> used) : used_(std::move(used)) { used_->StartUsing(); }
  ~QzMapUse() { used_->StopUsing(); }
  QzMapUse(const QzMapUse&) = delete;
  QzMapUse& operator=(const QzMapUse&) = delete;

  T* operator->() const { return used_.get(); }
  T& operator*() const { return *used_; }

 private:
  const std::shared_ptr<T> used_;
};
