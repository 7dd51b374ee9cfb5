#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "follower/location/NavLocation.h"
#include "follower/route/Route.h"

namespace CPNL {
class TxTile;
}

namespace Qz::Navigation {

struct NavEngineIndicator {
  bool isIdle = false;
  bool isTileMatching = false;
  bool isRouteMatching = false;
  bool isSimulation = false;
  bool statusBit0 = false;
  bool isOnRoad = false;
  bool isOnRoute = false;
  bool needsTiles = false;
  bool isOutOfTiles = false;  // no tile covers the position
  NavLocation gpsLocation = {};
  NavLocation matchedLocation = {};
  int32_t gpsSignal = 0;       // 0 to 10
  int32_t distanceToTurn = 0;  // metres to the end of the segment
};

// Where the vehicle is on the routes, or, off them, the place that is nearest to it.
struct NavEngineOnRoute {
  int32_t routeIndex = -1;
  int32_t routeId = -1;
  int32_t segmentIndex = -1;
  int32_t edgeIndex = -1;
  int32_t shapePointIndex = -1;
  float offsetOnShape = 0;  // metres beyond that point
  NavLocation onRouteLocation = {};
};

// What one cycle of the engine found.
struct NavEngineNotification {
  NavEngineIndicator indicator;
  std::optional<NavEngineOnRoute> onRoute;  // while it matches on routes
};

class NavEngineAdapterListener {
 public:
  // On the engine's thread and under its locks: return soon, and don't call the adapter.
  virtual void GotNotification(const NavEngineNotification& notification) = 0;

 protected:
  ~NavEngineAdapterListener() = default;
};

// The follower's one way to the positioning engine. Any thread may call it, but no other call
// overlaps InitializeEngine or ReleaseEngine.
class NavEngineAdapter {
 public:
  virtual ~NavEngineAdapter() = default;

  // When it returns, the listener before is no longer called. Null for none.
  virtual void SetListener(NavEngineAdapterListener* listener) = 0;
  virtual void InitializeEngine() = 0;
  virtual void ReleaseEngine() = 0;

  // On the roads of the tiles.
  virtual void StartMatching() = 0;
  virtual void StopMatching() = 0;
  // The routes are copied; all of their edges have shapes.
  virtual void StartRouting(const NavLocation& start, bool withTiles, const Routes& routes) = 0;
  // Puts the segments of each route behind those of the engine's route with the same id.
  virtual void AppendSegments(const Routes& routes) = 0;
  virtual void StopRouting() = 0;

  // The same fix twice in a row counts once.
  virtual void SetGpsFix(const NavLocation& fix) = 0;
  virtual void AddMapMatchingTile(std::unique_ptr<CPNL::TxTile> tile) = 0;
  // Puts the ids of the tiles that the engine lacks first, and returns how many these are.
  virtual int CheckTileCatched(int64_t* ids, unsigned count) = 0;
  virtual void SetNavLog(bool on, const std::string& folder) = 0;
};

enum class NavEngineAdapterType : int32_t { Standard = 0 };

struct NavEngineAdapterFactory {
  // Empty for an unknown type.
  static std::shared_ptr<NavEngineAdapter> CreateNavEngineAdapter(NavEngineAdapterType type,
                                                                  bool navLog,
                                                                  const std::string& navLogFolder);
};

}  // namespace Qz::Navigation
