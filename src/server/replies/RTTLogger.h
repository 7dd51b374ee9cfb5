#pragma once

#include <cstdint>
#include <string>

#include "reporting/MisLogRecorder.h"

namespace Qz::Offboard {

// Times the round trip of one server action for the usage log, by a clock of whole seconds. For
// one thread at a time.
class RTTLogger : public Misc::MisLogRecorder {
 public:
  RTTLogger();

  // Sizes are those of the request's and the reply's first package.
  void StartAction(const std::string& action, size_t size);
  void EndAction(size_t size);
  bool ActionStarted() const { return !action_.empty(); }
  std::string GetAction() const { return action_; }

 private:
  int64_t startInMs_ = 0;
  std::string action_;
};

}  // namespace Qz::Offboard
