/*
 * Stamps a task's times into its TrackInfo, logged or not, and traces them through the current
 * logger. Begin and end subtract the preceding stamp, so the calls must keep their order.
 */
#include "foundation/tasks/WatchDog.h"

#include <mutex>
#include <utility>

#include "foundation/Factory.h"

namespace Qz::Foundation {

WatchDog::WatchDog() : m_time(FoundationFactory::GetTimeObj()) {}

void WatchDog::SetLogger(std::shared_ptr<Logger> logger) {
  const std::lock_guard lock(m_lock);
  // The old logger goes with the parameter, after the lock is released.
  m_logger.swap(logger);
}

bool WatchDog::IsTracing() const {
  const std::shared_lock lock(m_lock);
  return m_logger && m_logger->Passes(Logger_Priority::Info);
}

void WatchDog::OutputTraceString(const std::string& text) {
  // The copy keeps the logger alive while it writes outside the lock, even if SetLogger replaces
  // it meanwhile.
  std::shared_ptr<Logger> logger;
  {
    const std::shared_lock lock(m_lock);
    logger = m_logger;
  }
  if (logger) logger->Log(Logger_Priority::Info, text, Logger_File);
}

void WatchDog::MonitorSchedule(TrackInfo& track) {
  track.scheduleTime = m_time->timeInMs();
  Trace("[", track.scheduleTime, "][ TaskManager ]task schedule in ", track.callerFile,
        " line: ", track.callerLine);
}

void WatchDog::MonitorBegin(TrackInfo& track) {
  track.beginTime = m_time->timeInMs();
  // The unsigned difference survives a wrap: scheduled at 4294967290 and begun at 4 gives 10 ms.
  Trace("[", track.beginTime, "][ TaskManager ]task begin in ", track.callerFile,
        " line: ", track.callerLine, " wait ", track.beginTime - track.scheduleTime, " time in Ms");
}

void WatchDog::MonitorEnd(TrackInfo& track) {
  track.endTime = m_time->timeInMs();
  Trace("[", track.endTime, "][ TaskManager ]task end in ", track.callerFile,
        " line: ", track.callerLine, " cost ", track.endTime - track.beginTime, " time in Ms");
}

}  // namespace Qz::Foundation
