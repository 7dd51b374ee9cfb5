#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace Qz::Common {

// A function for the task manager that runs only if its owner still lives, and keeps the owner
// alive while it runs. So the owner may be destroyed on the thread that ran it.
class OwnableTask {
 public:
  OwnableTask(std::function<void()> function, std::weak_ptr<void> owner)
      : m_function(std::move(function)), m_owner(std::move(owner)) {}

  void operator()() const {
    if (const auto owner = m_owner.lock()) m_function();
  }

 private:
  std::function<void()> m_function;
  std::weak_ptr<void> m_owner;
};

// The same for two owners, both of which must live.
class DoubleOwnableTask {
 public:
  DoubleOwnableTask(std::function<void()> function, std::weak_ptr<void> first,
                    std::weak_ptr<void> second)
      : m_function(std::move(function)), m_first(std::move(first)), m_second(std::move(second)) {}

  void operator()() const {
    const auto first = m_first.lock();
    const auto second = m_second.lock();
    if (first && second) m_function();
  }

 private:
  std::function<void()> m_function;
  std::weak_ptr<void> m_first;
  std::weak_ptr<void> m_second;
};

}  // namespace Qz::Common
