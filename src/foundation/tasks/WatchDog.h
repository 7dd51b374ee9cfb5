#pragma once

#include <cstdint>
#include <memory>
#include <shared_mutex>
#include <sstream>
#include <string>

#include "foundation/log/Logger.h"
#include "foundation/util/Time.h"

namespace Qz::Foundation {

// Who posted a task, and when it was last handed to the pool, begun and ended, in ms of the
// foundation's clock.
struct TrackInfo {
  std::string callerFile;
  uint32_t callerLine = 0;
  uint32_t beginTime = 0;
  uint32_t endTime = 0;
  uint32_t scheduleTime = 0;
};

// Writes the task manager's traces to the log file, if there is a logger. Any thread may call it;
// one TrackInfo is for one thread at a time.
class WatchDog {
 public:
  WatchDog();

  void SetLogger(std::shared_ptr<Logger> logger);
  void OutputTraceString(const std::string& text);
  // The same from parts, which are put together only if the line would be written.
  template <class... Parts>
  void Trace(const Parts&... parts) {
    if (!IsTracing()) return;
    std::ostringstream text;
    (text << ... << parts);
    OutputTraceString(text.str());
  }

  void MonitorSchedule(TrackInfo& track);
  void MonitorBegin(TrackInfo& track);
  void MonitorEnd(TrackInfo& track);

 private:
  bool IsTracing() const;

  const std::shared_ptr<Time> m_time;
  mutable std::shared_mutex m_lock;
  std::shared_ptr<Logger> m_logger;  // guarded by m_lock
};

}  // namespace Qz::Foundation
