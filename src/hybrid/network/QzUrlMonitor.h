#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "http/QzUrlStatistics.h"

namespace Qz::Hybrid {

class QzUrlMonitorListener {
 public:
  virtual ~QzUrlMonitorListener() = default;
  // On a worker, after every check, changed or not.
  virtual void QzUrlStatusChanged(bool isHealthy) = 0;
};

// Judges the process's latest transfers twice a second, once there are any: they are unhealthy when
// they crawl or keep failing to connect. Owned by a shared pointer; for any thread.
class QzUrlMonitor : public std::enable_shared_from_this<QzUrlMonitor> {
 public:
  static constexpr Common::TaggedLog log{"QzUrlMonitor"};

  explicit QzUrlMonitor(QzUrlMonitorListener& listener) : listener_(listener) {}

  void Init(std::shared_ptr<Foundation::TaskManager> taskManager);
  void StartMonitor();
  // One more check follows.
  void StopMonitor();
  bool GetLaskKnownStatus() const { return isHealthy_; }

 private:
  void PostCheck();  // needs lock_
  void Record();
  void CheckRecords();
  void LogUsage(const std::vector<QzUrlStatistics::TxRecord>& newestFirst);

  QzUrlMonitorListener& listener_;
  std::atomic<bool> isHealthy_ = true;
  int32_t lastLoggedId_ = -1;  // the checks', which never overlap

  std::mutex lock_;  // guards all that follows; taken before the task manager's
  std::shared_ptr<Foundation::TaskManager> taskManager_;
  bool isIdle_ = true;  // no check is posted or running
  bool isStopRequested_ = false;
};

}  // namespace Qz::Hybrid
