#pragma once

#include "follower/engine/NavEngineAdapterImpl.h"
#include "support/QuickClock.h"

namespace support {

// The real positioning engine, cycling once in each second of the quick clock. Give it to
// NavAgent::CreateInstance.
class QuickEngine : public Qz::Navigation::NavEngineAdapterImpl {
 public:
  QuickEngine() : NavEngineAdapterImpl(intervalMs, false, {}) { QuickClock::get(); }
  ~QuickEngine() override { tasks()->Remove(cycles_); }

 private:
  static constexpr uint32_t intervalMs = 1000;

  static std::shared_ptr<Qz::Foundation::TaskManager> tasks() {
    return Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  }

  void Run(const std::shared_ptr<CPNL::TxNavEngine>& engine) override {
    const auto cycle = [weak = std::weak_ptr(engine)] {
      if (const auto alive = weak.lock()) alive->OneProc();
    };
    cycles_ = tasks()->RunTask(__FILE__, __LINE__, cycle, intervalMs, {}, true);
  }

  std::shared_ptr<Qz::Foundation::Task> cycles_;
};

}  // namespace support
