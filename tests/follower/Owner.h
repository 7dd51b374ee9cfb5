/*
 * Runs a NavAgent against a world set up by a test and records what it asks for and reports. Owner
 * hands itself to the agent as its service, so callbacks arrive here and note() files them in a
 * Heard under a mutex. A test sets roads, then calls second() repeatedly: a fix goes in, the quick
 * clock moves on 1000 ms, and what was gathered comes back. Tiles asked for meanwhile are built
 * from roads and delivered before second() returns.
 */
#pragma once

#include <deque>
#include <mutex>
#include <set>
#include <utility>

#include "follower/NavAgent.h"
#include "support/MadeRoute.h"
#include "support/QuickEngine.h"

namespace follower_test {

using namespace Qz::Navigation;
using namespace Qz::DerUvo::Events;
using support::at;
using support::MadeRoute;
using support::Way;
namespace Internal = Qz::Events::Internal;

// What the follower has asked of its owner, and told it.
struct Heard {
  // RequestRerouting() fills this by position, so swapping the two bools here would still compile
  // and silently exchange them.
  struct Reroute {
    std::vector<NavLocation> fixes;
    Internal::Route route;
    bool dataSource2, complete;
  };

  std::vector<NavAgentStatus> statuses;
  std::vector<VoiceGuidanceType> prompts;
  std::vector<std::pair<RouteSummary, bool>> summaries;
  std::vector<Reroute> reroutes;
  std::vector<std::pair<int, int>> edgeRequests;
  std::vector<int64_t> tiles;
  std::vector<std::string> calls;  // the rest, in words
};

// Owns a follower as the navigation service does. Any thread may call it.
class Owner : NavAgentService, LocationSource, SpeedAlerts, SignalLog {
 public:
  explicit Owner(std::shared_ptr<NavEngineAdapter> engine,
                 std::shared_ptr<Qz::Guidance::AudioManager> audio = {})
      : agent(NavAgent::CreateInstance(std::move(engine))), audio_(std::move(audio)) {
    NavDataUtil::Init();
    NavDataUtil::SetTileSize(256);
    // From here on the agent holds *this and can call back, so this stays in the body, where
    // mutex_, heard_ and fixes_ are already constructed.
    agent->Init(*this, false);
    agent->SetEnableAudio(true);
    agent->SetEnableAutoReroute(true);
  }
  // Released in the body, while the members that a late callback would use still exist.
  virtual ~Owner() { agent->Release(); }

  // Since the last call.
  Heard take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(heard_, {});
  }

  void locate(const Position& position) {
    NavLocation fix;
    fix.FromLocation(position);
    {
      const std::lock_guard lock(mutex_);
      fixes_.push_front(fix);
      // Keeps three fixes, newest first: the first call fills all three places with the same fix,
      // later ones drop the oldest. The lock ends before the agent is told, because
      // GetRecentLocations() takes the same non-recursive mutex.
      fixes_.resize(3, fix);
    }
    agent->OnLocationUpdated(fix);
  }

  // One second on the quick clock; the tiles that were asked for in it come at its end.
  Heard second(const std::optional<Position>& fix) {
    if (fix) locate(*fix);
    support::QuickClock::get().pass(1000);
    Heard heard = take();
    for (const int64_t key : heard.tiles) {
      // An empty tile is delivered once and then skipped; a tile with roads is built and sent
      // again for each request.
      if (emptyTiles_.contains(key)) continue;
      const auto tile = support::tileOf(key, roads);
      if (tile.rf().empty()) emptyTiles_.insert(key);
      agent->AddTile(key, tile, "");
    }
    return heard;
  }
  Heard second(support::Driver& driver) {
    driver.driveASecond();
    return second(driver.fix(support::QuickClock::get().nowMs()));
  }

  // After the roads have changed.
  void forgetEmptyTiles() { emptyTiles_.clear(); }

  const std::shared_ptr<NavAgent> agent;
  std::vector<Way> roads;
  PointOfInterest destination;

 private:
  // The type_identity_t keeps item out of deduction, so Item comes from the list alone and callers
  // can pass a braced value such as {first, last}. The constant true lets request callbacks return
  // the result directly as their acceptance.
  template <class Item>
  bool note(std::vector<Item> Heard::*list, std::type_identity_t<Item> item) {
    const std::lock_guard lock(mutex_);
    (heard_.*list).push_back(std::move(item));
    return true;
  }
  void note(const std::string& call) { note(&Heard::calls, call); }

  std::shared_ptr<Qz::Foundation::TaskManager> GetThreadPool() override {
    return Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  }
  std::shared_ptr<Qz::Guidance::AudioManager> GetAudioManager() override { return audio_; }
  LocationSource& GetLocationProvider() override { return *this; }
  SpeedAlerts& GetSpeedLimitAlerter() override { return *this; }
  SignalLog& GetTripSummaryLogger() override { return *this; }
  bool GetOrigin(PointOfInterest&) override { return false; }
  void GetDestination(PointOfInterest& place) override { place.copyFrom(destination); }

  bool IsRequestingEdges() override { return false; }
  bool GetEdges(int32_t, int32_t first, int32_t last) override {
    return note(&Heard::edgeRequests, {first, last});
  }
  bool RequestRerouting(const std::vector<NavLocation>& fixes, const Internal::Route& route,
                        bool dataSource2, bool complete) override {
    return note(&Heard::reroutes, {fixes, route, dataSource2, complete});
  }
  bool GetTiles(const int64_t* keys, int count) override {
    for (int i = 0; i < count; ++i) note(&Heard::tiles, keys[i]);
    return true;
  }

  void UpdateNavigationStatus(NavAgentStatus status) override { note(&Heard::statuses, status); }
  void UpdateRouteSummary(const RouteSummary& summary, bool finished) override {
    note(&Heard::summaries, {summary, finished});
  }
  void BroadcastGuidancePlayNotification(VoiceGuidanceType type) override {
    note(&Heard::prompts, type);
  }
  void OnCurrentRouteChanged(int32_t id, bool) override { note("route " + std::to_string(id)); }
  void OnGuidanceResponse(const std::string& text, const std::string&) override { note(text); }
  void OnGuidanceError(const std::string&) override { note("no guidance"); }
  void TurnOnBacklight() override { note("light on"); }
  void TurnOffBacklight() override { note("light off"); }
  void EnterJunctionView() override { note("junction"); }

  NavLocation GetRecentLocation() override {
    const auto fixes = GetRecentLocations(1);
    return fixes.empty() ? NavLocation() : fixes[0];
  }
  std::vector<NavLocation> GetRecentLocations(unsigned count) override {
    const std::lock_guard lock(mutex_);
    // Clipped to what is there: nothing before the first locate(), at most three fixes after it.
    return {fixes_.begin(), fixes_.begin() + std::min<size_t>(count, fixes_.size())};
  }
  void StartUpdateVehiclePosition() override { note("raw positions on"); }
  void StopUpdateVehiclePosition() override { note("raw positions off"); }
  void StartLocationUpdate() override { note("sensor on"); }
  void StopLocationUpdate() override { note("sensor off"); }

  // The second value tells whether the answer differs from the previous check. With a limit of 50,
  // speeds of 50, 51 and 52 give not fast, exceeded with a change, and exceeded without one. A
  // limit of 0 or less never counts as exceeded.
  SpeedAlertResult CheckSpeedAlert(float speed, float limit,
                                   Internal::NavigationRoadType) override {
    const bool isFast = limit > 0 && speed > limit;
    return {isFast ? SpeedAlertResult::exceeded : 3, wasFast_.exchange(isFast) != isFast};
  }
  // Returns whether an excess was in force and forgets it, so the next excess counts as a change
  // again.
  bool ClearStatus() override { return wasFast_.exchange(false); }
  void GpsLoss() override { note("no signal"); }
  void GpsRecover() override {}

  const std::shared_ptr<Qz::Guidance::AudioManager> audio_;
  // Used without mutex_, so second() and forgetEmptyTiles() belong on one thread. Roads added to a
  // tile listed here stay unknown to the agent until the set is cleared.
  std::set<int64_t> emptyTiles_;
  std::atomic<bool> wasFast_ = false;
  std::mutex mutex_;  // guards the rest
  Heard heard_;
  std::deque<NavLocation> fixes_;
};

}  // namespace follower_test
