#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "positioning/model/TxVehicleLocation.h"
#include "positioning/snapping/QzSnapCandidate.h"
#include "positioning/tiles/TxTileManager.h"

namespace CPNL {

class TxNavEngineUser;
class TxRouteManager;
struct EHMessageIndi;
struct TxIndicator;
class QzMppImp;

// For lengths ahead of the vehicle, which are given in metres: not the 1.11316 m of other lengths,
// but what Foundation::routeUnitsOfMetres takes as a unit.
inline constexpr double metresPerUnitAhead = 1.1132;

// A roundabout whose entering traffic has the right of way.
struct RoundAboutPriority {
  std::string m_strName;
  int16_t m_nPriority = 0;
};

struct QzMppConfiguration {
  // What makes a branch probable, in percent. While the sum is 0 the horizon stays silent.
  int32_t m_nWeight_TurnAngle = 0;
  int32_t m_nWeight_TurnTime = 0;  // counts in the sum alone
  int32_t m_nWeight_RoadClassDiff = 0;
  int32_t m_nWeight_OutgoingRoad = 0;
  int32_t m_nWeight_PreRouteSeg = 0;

  int32_t m_nLengthFactor = 0;    // of the path's length, which follows from the speed
  int32_t m_nDetailLevel = 0;     // above 2 with curvature, 3 heading and slope, 5 shape points
  int32_t m_nRightOfWayMode = 0;  // 0 by the roads' priority, 1 by traffic signs, else unknown
  std::vector<RoundAboutPriority> m_vRoundAbouts = {};
};

// The electronic horizon: the most probable path ahead of the vehicle, told to driver assistance as
// a stream of short messages in the indicator.
//
// The engine gives it everything anew in each cycle and then calls UpdateMpp or
// SendMessageWhenOffRoad. Hold the lock of the engine's user for every call. The path refers to
// edges: it keeps their tiles, and whoever replaces routes calls ClearMpp before the next cycle.
class QzMpp : public TxTileManagerListener {
 public:
  // The user is told of every edge that joins the path.
  QzMpp(TxNavEngineUser* user, bool logOn);
  ~QzMpp() override;

  void SetRouteManager(TxRouteManager* routes);
  void SetTileManager(TxTileManager* tiles);
  void SetIndicator(TxIndicator* indicator);
  void SetMppParametes(const QzMppConfiguration& configuration);

  // Starts a trace log of this name, or without one named after the time; or ends it. It lies in
  // the folder MppLog beside the navigation logs, or in the working directory if these have none.
  void SetMppLog(bool on, const char* name);

  // A cycle with a matched candidate; `time` in seconds is the fix's.
  void UpdateMpp(const TxVehicleLocation* location, const QzSnapCandidate& candidate, int status,
                 int time);
  // A cycle without one.
  void SendMessageWhenOffRoad(const TxVehicleLocation* location, int status);
  // Forgets the path and the route manager.
  void ClearMpp();

  // False while the path runs through the tile.
  bool NotifyDeleteTile(TxTile* tile) override;

  // For readers of the messages that don't take them every cycle: drops those that newer ones
  // replace, and then closes the gaps in the counters of the others.
  static void FilterEHMessage(std::vector<EHMessageIndi>& list);
  static void UpdateEHMessageCycleCount(std::vector<EHMessageIndi>& list);

 private:
  std::unique_ptr<QzMppImp> m_pImp;
};

}  // namespace CPNL
