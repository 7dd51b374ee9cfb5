/*
 * Runs a background thread that takes one small step at a time, driven by an inbox under a mutex.
 * Setters and the answers to requests only write to the inbox and wake the thread. Routes, zooms
 * and the vehicle feed a strategy, the strategy yields tiles, and the answers for tiles yield
 * names of resources to request.
 */
#include "renderer/preload/QzPreloader.h"

#include <algorithm>
#include <utility>

#include "geometry/GlobalCoordinates.h"

std::shared_ptr<IQzPreloader> IQzPreloader::CreatePreloader(IQzMapProxyFactoryPtr factory) {
  return std::make_shared<QzPreloader>(std::move(factory));
}

template <class Change>
void QzPreloader::Inbox::Update(const Change& change) {
  // The change and the flag are set under the lock that the thread holds while testing the flag,
  // so no wake-up falls between its test and its wait.
  const std::lock_guard lock(mutex);
  change(*this);
  hasNews = true;
  changed.notify_one();
}

void QzPreloader::Start() {
  const std::lock_guard lock(threadMutex_);
  if (thread_.joinable()) return;
  // Has to come before the thread starts, which would otherwise find the flag unset and could
  // return at once.
  inbox_->Update([](Inbox& inbox) { inbox.running = true; });
  thread_ = std::thread(&QzPreloader::BackgroundThread, this);
}

void QzPreloader::Stop() {
  const std::lock_guard lock(threadMutex_);
  if (!thread_.joinable()) return;
  // Update has released the inbox by the time of the join, so the thread can lock it, see the flag
  // and return.
  inbox_->Update([](Inbox& inbox) { inbox.running = false; });
  thread_.join();
}

void QzPreloader::SetStrategy(const Choice& choice) {
  inbox_->Update([&](Inbox& inbox) {
    if (inbox.choice.mode == Mode::AlongAllRoutes) return;
    inbox.choice = choice;
    inbox.strategyChanged = true;
  });
}

void QzPreloader::NotifyNewRoutes() {
  inbox_->Update([](Inbox& inbox) { inbox.routesWanted = true; });
}

void QzPreloader::SetEngineState(const std::vector<ViewState>& views) {
  if (views.empty()) return;
  QzPreloaderStrategy::Zooms zooms;
  for (const ViewState& view : views) zooms.insert(view.zoomLevel);
  inbox_->Update([&](Inbox& inbox) {
    const ViewState& first = views.front();
    inbox.vehicle = Qz::math::latLonToGlobal(first.vehicleLatitude, first.vehicleLongitude, 0);
    // Zooms that are already covered cause no restart: after 14 and 15, a view at 15 alone changes
    // nothing, but 15 and 16 replace the set. The vehicle is stored before this test, yet its
    // movement alone does not rebuild the strategy.
    if (std::ranges::includes(inbox.zooms, zooms)) return;
    inbox.zooms = zooms;
    inbox.strategyChanged = true;
  });
}

void QzPreloader::BackgroundThread() {
  for (bool worked = false;; worked = Pump()) {
    std::unique_lock lock(inbox_->mutex);
    // After a step that did something the wait returns at once, but running is still checked, so
    // Stop takes effect between two steps.
    inbox_->changed.wait(lock, [&] { return worked || inbox_->hasNews; });
    // Cleared before Pump looks at the inbox, so news that arrives during the step wakes the
    // thread again.
    inbox_->hasNews = false;
    if (!inbox_->running) return;
  }
}

// Does the first step that is due: routes, then the strategy, then a named resource, then a tile.
// The lock is released before each call to the requester, so that an answer can reach the inbox
// meanwhile. False means that nothing is left to do.
bool QzPreloader::Pump() {
  std::unique_lock lock(inbox_->mutex);
  if (std::exchange(inbox_->routesWanted, false)) {
    lock.unlock();
    RequestRoutes();
  } else if (std::exchange(inbox_->strategyChanged, false)) {
    RebuildStrategy();
    lock.unlock();
    requester_.CancelAll();
  } else if (!inbox_->pendingNames.empty()) {
    const std::string name = std::move(inbox_->pendingNames.front());
    inbox_->pendingNames.pop_front();
    lock.unlock();
    requester_.RequestResource(name);
  } else if (!strategy_.Empty()) {
    lock.unlock();
    RequestNextTile();
  } else {
    return false;
  }
  return true;
}

// The caller holds the inbox's lock. A choice whose vehicle or routes have not come yet leaves the
// old strategy as it is, and their arrival sets the flag for another attempt.
void QzPreloader::RebuildStrategy() {
  const Inbox& inbox = *inbox_;
  const Choice& choice = inbox.choice;
  if (choice.mode == Mode::WithinRadius && inbox.vehicle) {
    strategy_ = QzPreloaderStrategy();
    strategy_.AddTilesWithinRadius(*inbox.vehicle, choice.rings, inbox.zooms);
  } else if (choice.mode == Mode::AlongRoute && inbox.routes.contains(choice.routeName)) {
    strategy_ = QzPreloaderStrategy();
    strategy_.AddTilesAlongRoute(inbox.routes.at(choice.routeName), inbox.zooms);
  } else if (choice.mode == Mode::AlongAllRoutes && !inbox.routes.empty()) {
    strategy_ = QzPreloaderStrategy();
    for (const auto& [name, route] : inbox.routes) strategy_.AddTilesAlongRoute(route, inbox.zooms);
  }
}

void QzPreloader::RequestRoutes() {
  // The weak pointer lets an answer come after the inbox has gone, and it is then dropped.
  requester_.RequestRoutes([held = std::weak_ptr(inbox_)](const Routes& routes) {
    const auto alive = held.lock();
    if (!alive) return;
    alive->Update([&](Inbox& inbox) {
      inbox.routes = routes;
      inbox.strategyChanged = true;
    });
  });
}

void QzPreloader::RequestNextTile() {
  // The strategy is used only in the thread's own steps, so it needs no lock here.
  const QzMapTileId id = strategy_.Front();
  strategy_.Pop();
  requester_.RequestTile(id, [held = std::weak_ptr(inbox_)](const std::string& name) {
    const auto alive = held.lock();
    if (!alive) return;
    alive->Update([&](Inbox& inbox) {
      // Tiles may name the same resource. A name stays in the set after its request, so a repeated
      // one is not queued again.
      if (inbox.queuedNames.insert(name).second) inbox.pendingNames.push_back(name);
    });
  });
}
