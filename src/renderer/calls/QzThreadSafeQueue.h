#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <utility>

// First in, first out, for any threads. Nothing waits for an item, and none is destroyed under the
// lock.
template <class T>
class QzThreadSafeQueue {
 public:
  void push(T item) {
    const std::lock_guard lock(mutex_);
    items_.push_back(std::move(item));
  }

  std::optional<T> pop() {
    const std::lock_guard lock(mutex_);
    if (items_.empty()) return std::nullopt;
    std::optional<T> front = std::move(items_.front());
    items_.pop_front();
    return front;
  }

  // Everything queued so far.
  std::deque<T> popAll() {
    const std::lock_guard lock(mutex_);
    return std::exchange(items_, {});
  }

  // Keeps the order of the rest. The predicate runs under the lock.
  template <class Predicate>
  void removeIf(Predicate isUnwanted) {
    std::deque<T> before;
    const std::lock_guard lock(mutex_);
    before.swap(items_);
    for (T& item : before) {
      if (!isUnwanted(std::as_const(item))) items_.push_back(std::move(item));
    }
  }

 private:
  std::mutex mutex_;
  std::deque<T> items_;
};
