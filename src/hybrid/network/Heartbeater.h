#pragma once

#include <memory>
#include <mutex>

#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"

namespace Qz::Hybrid {

class HeartbeaterListener {
 public:
  virtual ~HeartbeaterListener() = default;
  // On a worker, for each beat that came through.
  virtual void HeartbeaterStatusChanged(bool isReachable) = 0;
};

// Tries a small download every minute. Owned by a shared pointer; for any thread.
class Heartbeater : public std::enable_shared_from_this<Heartbeater> {
 public:
  explicit Heartbeater(HeartbeaterListener& listener) : listener_(listener) {}

  void Init(std::shared_ptr<Foundation::TaskManager> taskManager);
  // The next beat is a minute from now, in place of any other.
  void StartHeartbeat();
  void StopHeartbeat();

 private:
  static constexpr Common::TaggedLog log{"Heartbeater"};

  void HeartbeatChecker();
  static bool PerformNetworkTest();

  HeartbeaterListener& listener_;
  std::mutex lock_;  // guards all that follows; taken before the task manager's
  std::shared_ptr<Foundation::TaskManager> taskManager_;
  std::shared_ptr<int> token_;  // the posted beat runs only while this lives
};

}  // namespace Qz::Hybrid
