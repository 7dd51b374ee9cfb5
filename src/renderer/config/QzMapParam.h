#pragma once

#include <atomic>
#include <limits>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

// The place of one setting, which any thread may read while another writes it.
template <class T>
class QzMapCell {
 public:
  explicit QzMapCell(T value) : value_(value) {}
  T Get() const { return value_.load(std::memory_order_relaxed); }
  void Set(T value) { value_.store(value, std::memory_order_relaxed); }

 private:
  std::atomic<T> value_;
};

template <>
class QzMapCell<std::string> {
 public:
  explicit QzMapCell(std::string value) : value_(std::move(value)) {}
  std::string Get() const {
    std::lock_guard lock(mutex_);
    return value_;
  }
  void Set(std::string value) {
    std::lock_guard lock(mutex_);
    value_.swap(value);
  }

 private:
  mutable std::mutex mutex_;
  std::string value_;
};

// A reader's hold on one setting: `*param` is a copy of its value of the moment, on any thread.
// It is false when the key was missing; `*param` is safe even then, and gives the built-in
// setting's value where there is one, else zero, false or the empty text.
template <class T>
class QzMapParam {
 public:
  QzMapParam() = default;
  QzMapParam(std::shared_ptr<const QzMapCell<T>> cell, bool found)
      : cell_(std::move(cell)), found_(found) {}

  explicit operator bool() const { return found_; }
  T operator*() const { return cell_ ? cell_->Get() : T(); }
  T ValueOr(T other) const { return found_ ? cell_->Get() : other; }

 private:
  std::shared_ptr<const QzMapCell<T>> cell_;
  bool found_ = false;
};

// A setting as a whole number of at most 32 bits, cut towards zero. Settings come from outside, so
// one beyond the type's range gives the nearest end, and one that is no number the lowest.
template <class Integer>
constexpr Integer QzMapTruncate(double value) {
  using Limits = std::numeric_limits<Integer>;
  if (value >= Limits::max()) return Limits::max();
  return value > Limits::min() ? Integer(value) : Limits::min();
}
