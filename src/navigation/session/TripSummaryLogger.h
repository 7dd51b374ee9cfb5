#pragma once

#include <cstdint>
#include <mutex>

#include "follower/NavAgentService.h"
#include "follower/route/Point.h"
#include "reporting/MisLogRecorder.h"

namespace Qz::Navigation {

// Gathers what happens during one trip and writes it into its recorder, from which the owner makes
// the entry of the usage log. Any thread may call.
class TripSummaryLogger final : public SignalLog {
 public:
  // Forgets what was counted, but not what was recorded.
  void StartTrip(const Point& start, const Point& destination);
  // `isAutomatic`: the user didn't ask for the end. Distances in metres.
  void EndTrip(const Point& end, bool hasArrived, bool isAutomatic, int32_t remaining,
               int32_t travelled);
  bool TripStarted() const;

  // A loss lasts until the recovery, however often it is reported.
  void GpsLoss() override;
  void GpsRecover() override;
  void NetworkLoss();
  void NetworkRecover();

  void IncreaseSearchCount();
  void IncreaseNewRouteDeviationCount();
  void EndByDetour();

  Misc::MisLogRecorder m_recorder{DerUvo::Events::MISLogType_TripSummary,
                                  DerUvo::Events::MISLogPriority_Immediate};

 private:
  struct Losses {
    void begin();
    void end();

    int32_t count = 0;
    int64_t totalMs = 0;
    int64_t openSinceMs = 0;  // 0 for none
  };

  struct Trip {
    bool isStarted = false;
    int64_t startMs = 0;
    Point destination;
    int32_t searches = 0;
    int32_t newRoutes = 0;
    bool endsByDetour = false;
    Losses gps;
    Losses network;
  };

  mutable std::mutex m_mutex;  // guards the next; taken before the recorder's
  Trip m_trip;
};

}  // namespace Qz::Navigation
