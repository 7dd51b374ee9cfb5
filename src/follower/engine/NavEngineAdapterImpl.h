#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "follower/engine/NavEngineAdapter.h"
#include "positioning/engine/TxNavEngine.h"
#include "positioning/engine/TxNavEngineUser.h"

namespace Qz::Navigation {

// Owns the positioning engine and is its user.
class NavEngineAdapterImpl : public NavEngineAdapter, protected CPNL::TxNavEngineUser {
 public:
  NavEngineAdapterImpl(uint32_t intervalMs, bool navLog, std::string navLogFolder);
  ~NavEngineAdapterImpl() override;

  void SetListener(NavEngineAdapterListener* listener) override;
  void InitializeEngine() override;
  void ReleaseEngine() override;
  void StartMatching() override;
  void StopMatching() override;
  void StartRouting(const NavLocation& start, bool withTiles, const Routes& routes) override;
  void AppendSegments(const Routes& routes) override;
  void StopRouting() override;
  void SetGpsFix(const NavLocation& fix) override;
  void AddMapMatchingTile(std::unique_ptr<CPNL::TxTile> tile) override;
  int CheckTileCatched(int64_t* ids, unsigned count) override;
  void SetNavLog(bool on, const std::string& folder) override;

 protected:
  // Sets the new engine going, on a thread of its own. A replay runs the cycles itself.
  virtual void Run(const std::shared_ptr<CPNL::TxNavEngine>& engine) { engine->Start(); }

 private:
  void GotNotification() override;
  void SwitchTo(int mode);
  void Install(CPNL::TxRouteManager::Routes routes);

  const CPNL::QzNavParameters parameters_;
  std::shared_ptr<CPNL::TxNavEngine> engine_;
  NavEngineAdapterListener* listener_ = nullptr;  // under the user's lock

  // Each of the two is taken before the engine's lock and the user's.
  std::mutex routeMutex_;  // keeps changes of the routes apart
  std::mutex fixMutex_;    // guards the next
  std::optional<NavLocation> lastFix_;
};

}  // namespace Qz::Navigation
