#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "positioning/model/Mode.h"
#include "positioning/model/QzNavParameters.h"
#include "positioning/model/TxIndex.h"
#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

class NeThread;
class TxNavEngineImp;
class TxNavEngineUser;

enum simMode {
  SIM_SPEED = 0,  // in 1e-6 degree per second
  SIM_PAUSE = 1,
  SIM_RESUME = 2,  // at this speed
  SIM_TO_END = 3,
  SIM_TO_START = 4,
  SIM_PREVIOUS = 5,  // to the start of the segment before, and back by the value
  SIM_NEXT = 6,      // to the start of the next segment
};

// Finds out where the vehicle is. Once an interval its own thread takes the newest fix, matches it
// with the roads and routes of its user, writes the user's indicator and notifies the user.
//
// Any thread may call it, but never from GotNotification and never while it holds the user's lock.
// Start and Stop are for one thread at a time.
class TxNavEngine {
 public:
  explicit TxNavEngine(const QzNavParameters& parameters);
  ~TxNavEngine();  // stops the thread

  // False if there is a thread already, or if none could be started. A stopped engine stays
  // stopped.
  bool Start();
  // Waits for the current cycle, and then for the other thread, if there is one.
  void Stop(NeThread* other = nullptr);

  // Switches to a user, or to none, and to a mode: a set of NeMode. Call it again whenever the
  // user's routes were replaced or grew.
  void SetUser(TxNavEngineUser* user, int mode);

  // Fixes outside the coordinates' range, and at 0/0, are dropped. So is a network's place while
  // the vehicle moves on from a better fix.
  void SetFix(const TxVehicleLocation& fix);

  // Samples of the vehicle's sensors, for dead reckoning; times in milliseconds of the clock that
  // the fixes' m_nSysMilliSec has.
  void SetVssData(unsigned time, double kilometresPerHour);
  void SetYawData(unsigned time, double radiansPerSecond);
  void SetGearData(unsigned number, unsigned gear);  // the number is only logged

  // Steers the simulated drive along the route.
  void SimNav(simMode command, short value);
  // The next SetUser makes matching start on this edge.
  void SetInitFeatureID(const TxIndex& edge);
  // Begins a run of the navigation log, unless there is one, or ends it.
  void SetNavlog(bool on, const std::string& folder);

  unsigned GetInterval() const;
  unsigned GetFrequency() const;  // whole cycles a second
  int GetneMode() const;

  // For replays and tests, without a thread: one cycle, and one cycle for each fix.
  void OneProc();
  void NavProc(std::span<const TxVehicleLocation> fixes);

 private:
  std::unique_ptr<TxNavEngineImp> m_pImp;
};

}  // namespace CPNL
