#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <set>
#include <thread>

#include "renderer/preload/IQzPreloader.h"
#include "renderer/preload/QzPreloaderRequester.h"
#include "renderer/preload/QzPreloaderStrategy.h"

// No proxy is called under a lock that an answer needs, so proxies may answer at once.
class QzPreloader final : public IQzPreloader {
 public:
  explicit QzPreloader(IQzMapProxyFactoryPtr factory) : requester_(std::move(factory)) {}
  ~QzPreloader() override { Stop(); }

  void Start() override;
  void Stop() override;
  void SetStrategyAlongAllRoutes() override { SetStrategy({Mode::AlongAllRoutes}); }
  void SetStrategyAlongRoute(const std::string& name) override {
    SetStrategy({Mode::AlongRoute, name});
  }
  void SetStrategyRadiusFromCar(uint32_t rings) override {
    SetStrategy({Mode::WithinRadius, {}, rings});
  }
  void NotifyNewRoutes() override;
  using IQzPreloader::SetEngineState;
  void SetEngineState(const std::vector<ViewState>& views) override;

  // One step of the work, if there is any: routes, a new strategy, a picture or a tile, in this
  // order. It is what the thread runs, so others may call it only while that is stopped.
  bool Pump();

 private:
  using Routes = QzPreloaderRouteDataImpl::Routes;

  enum class Mode { None, AlongRoute, AlongAllRoutes, WithinRadius };

  struct Choice {
    Mode mode = Mode::None;
    std::string routeName{};
    uint32_t rings = 0;
  };

  // What callers and answers have told. Requests hold this weakly, and never the preloader, which
  // therefore cannot end on a proxy's thread or on its own.
  struct Inbox {
    // Makes a change under the lock, and wakes the thread.
    template <class Change>
    void Update(const Change& change);

    std::mutex mutex;  // guards all that follows
    std::condition_variable changed;
    bool running = false;
    bool hasNews = false;
    bool routesWanted = false;
    bool strategyChanged = false;
    Choice choice;
    QzPreloaderStrategy::Zooms zooms;
    std::optional<Qz::math::Point3d> vehicle;
    Routes routes;
    std::deque<std::string> pendingNames;
    std::set<std::string> queuedNames;  // all that ever were pending
  };

  void SetStrategy(const Choice& choice);
  void BackgroundThread();
  // Needs the lock. One that lacks its routes or its vehicle leaves the old in place.
  void RebuildStrategy();
  void RequestRoutes();
  void RequestNextTile();

  const std::shared_ptr<Inbox> inbox_ = std::make_shared<Inbox>();
  QzPreloaderRequester requester_;  // these two are the pumping thread's
  QzPreloaderStrategy strategy_;
  std::mutex threadMutex_;  // guards the thread; taken before the inbox's
  std::thread thread_;
};
