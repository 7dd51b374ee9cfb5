#pragma once

#include <map>
#include <memory>
#include <optional>
#include <utility>

// A value for each of some objects, which it does not keep alive. Each use forgets a few of the
// dead, so they never pile up and no call looks at all. It has no lock.
template <class Object, class Value>
class QzPruningMap {
 public:
  QzPruningMap() = default;
  QzPruningMap(const QzPruningMap&) = delete;
  QzPruningMap& operator=(const QzPruningMap&) = delete;

  // Makes a value when there is none.
  Value& operator[](const std::shared_ptr<Object>& object) {
    sweep();
    return values_[object];
  }

  std::optional<Value> extract(const std::shared_ptr<Object>& object) {
    sweep();
    const auto found = values_.find(object);
    if (found == values_.end()) return std::nullopt;
    if (found == cursor_) ++cursor_;
    return std::move(values_.extract(found).mapped());
  }

  size_t size() const { return values_.size(); }

 private:
  using Values = std::map<std::weak_ptr<Object>, Value, std::owner_less<>>;

  // Moves the cursor past the next living entry.
  void sweep() {
    while (cursor_ != values_.end() && cursor_->first.expired()) cursor_ = values_.erase(cursor_);
    cursor_ = cursor_ == values_.end() ? values_.begin() : std::next(cursor_);
  }

  Values values_;
  typename Values::iterator cursor_ = values_.end();
};
