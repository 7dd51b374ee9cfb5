#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "positioning/indicator/TxIndicator.h"
#include "positioning/model/TxNavThreshold.h"
#include "positioning/route/TxRouteManager.h"
#include "positioning/tiles/QzSolution.h"
#include "positioning/tiles/TxTileManager.h"

namespace CPNL {

class QzMpp;
struct QzMppConfiguration;
class QzTrajectory;

// The engine's client. It owns what the engine works on and what it finds out: the routes, the
// memory of the matching, the thresholds and the indicator. All of that, the tiles too, belongs to
// one lock, which the engine holds during a cycle. Hold it for every call but those that say
// otherwise, and let go of it before you call the engine.
//
// Derive from it and implement GotNotification. A process has one user at a time, because the tiles
// and their numbering scheme exist once. The engine must have let go of the user, by SetUser, when
// it is destroyed, and the derived class must still be whole until then.
class TxNavEngineUser {
 public:
  explicit TxNavEngineUser(SOLUTION_TYPE solution);
  TxNavEngineUser(const TxNavEngineUser&) = delete;
  TxNavEngineUser& operator=(const TxNavEngineUser&) = delete;
  virtual ~TxNavEngineUser();

  // The engine's thread calls this after each cycle, under its own lock and the user's: copy what
  // you need from the indicator and return. Don't call the engine.
  virtual void GotNotification() = 0;
  // After the engine was switched to new routes: puts the vehicle onto them, at their start without
  // a valid fix.
  virtual void IniNav(const TxVehicleLocation* fix);
  virtual TxRouteManager& GetRouteManager();
  // Called before the names of an edge are copied into the indicator.
  virtual void DecodingEdgeAdminNames(TxEdge&) {}

  // Not recursive.
  [[nodiscard]] std::unique_lock<std::mutex> Lock();

  TxIndicator& GetIndicator();
  QzTrajectory& GetTrajectory();
  TxTileManager& GetTileManager();
  TxNavThreshold& GetNavThreshold();

  // Puts the ids of tiles that are missing first and returns how many these are.
  int CheckTileCatched(int64_t* ids, unsigned count);
  // False if a tile of this id is there; then the new one is gone.
  bool AddMmTile(std::unique_ptr<TxTile> tile);

  // ---- Where the vehicle will be

  enum PREDICT_RETURN {
    PREDICT_DONE = 0,
    PREDICT_FAILED = -1,
    PREDICT_DEAD_END = -2,
    PREDICT_LOOP = -3,
    PREDICT_FORK = -4,
  };
  // So many units ahead of the fix on the matched road.
  PREDICT_RETURN Snap_MMpredict(const TxVehicleLocation& fix, int distance, TxVehicleLocation& out);
  // Along the route; false when the vehicle isn't on one.
  bool GetPredictedLocAlongRouteByDist(double metres, TxLocation& out);
  bool GetPredictedLocAlongRouteBySec(double seconds, TxLocation& out);
  // The indicator's place is moved ahead by this time.
  void SetPredictTime(double seconds);
  double GetPredictTime() const;

  // ---- The roads that the vehicle may be on. These take the lock themselves.

  // `widen` searches as far as the radius; without it the fix's own limits hold.
  bool GetAllAroundCandidates(std::vector<QzMatIndicator>& roads, bool widen, int radius);
  bool GetAllCachedCandidates(std::vector<QzMatIndicator>& roads);
  // The vehicle is on this road, whatever the fixes say.
  bool SelectCandidate(const TxIndex& edge, bool widen, int radius);

  // ---- The path ahead, which the electronic horizon tells. It is off unless switched on.

  void CreateMpp();
  QzMpp* GetMpp();  // null before CreateMpp
  void SetMppConfiguration(const QzMppConfiguration& configuration);
  void SetMpp(bool on);
  bool bMppOn() const;
  void SetMppLog(bool on, const char* file);
  bool bMppLogOn() const;

  // ---- For the engine

  // Counts the notifications since the engine's last SetUser.
  int GetUserIndex() const;
  int IncUserIndex();  // returns the number before
  void IniUserIndex();
  void SetMode(int mode);
  int GetMode() const;
  // The edge where matching starts.
  void SetInitFeatureID(bool set, const TxIndex& edge);
  bool GetInitFeatureID(TxIndex& edge) const;

 private:
  struct TxNavEngineUserImp;
  std::unique_ptr<TxNavEngineUserImp> m_pImp;
};

}  // namespace CPNL
