/*
 * Lets a proxy fill two of the renderer's ordinary data requests, while keeping names and points
 * instead of anything to draw. The proxy calls the Add and New methods, then SetRequestResult,
 * which passes what was gathered to the callback from the constructor. The members have no lock,
 * so one request must not be filled by two threads at once.
 */
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "renderer/camera/QzMapTileId.h"
#include "renderer/features/QzMapRouteData.h"
#include "renderer/proxies/QzMapRasterTileData.h"

// The preloader's requests. They keep only what tells it what else to fetch, and report that on
// success, on the proxy's thread.

// Learns the names of a tile's aerial pictures.
class QzPreloaderRasterTileDataImpl final : public QzMapRasterTileData {
 public:
  using OnName = std::function<void(const std::string&)>;

  QzPreloaderRasterTileDataImpl(const QzMapTileId& id, OnName onName)
      : id_(id), onName_(std::move(onName)) {}

  QzMapTileId GetTileId() const override { return id_; }
  eProviderType GetProviderType() const override { return eAerial; }
  void GetTileBounds(double& north, double& east, double& south, double& west) const override;
  int GetTileZoomLevel() const override { return int(id_.GetZoom().value_or(0)); }
  // The corners are dropped, since a picture is later fetched by its name alone.
  void AddRasterTile(const std::string& url, double, double, double, double) override {
    names_.push_back(url);
  }
  // Denies every index, even after pieces were announced.
  bool GetTileURL(std::string&, int) override { return false; }
  void AddTexture(const std::string&, QzMapBytes, uint32_t) override {}
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  const QzMapTileId id_;
  // Must not be empty, since calling an empty std::function throws. A tile in three pieces calls
  // it three times.
  const OnName onName_;
  std::vector<std::string> names_;
};

// Learns the global points of each route.
class QzPreloaderRouteDataImpl final : public QzMapRouteData {
 public:
  using Routes = std::map<std::string, Qz::math::Polyline>;
  using OnRoutes = std::function<void(const Routes&)>;

  explicit QzPreloaderRouteDataImpl(OnRoutes onRoutes) : onRoutes_(std::move(onRoutes)) {}

  void NewRoute(const std::string& name, const std::string&, const std::string&) override {
    Begin(name);
  }
  void NewRoute(const std::string& name, const std::string&, const QzMapArrowParams&) override {
    Begin(name);
  }
  // Segments do not split a route: two points in one and three in the next make one polyline of
  // five. try_emplace leaves an existing route as it is, and otherwise enters an empty one, so a
  // route without points is reported too.
  void NewSegment() override { routes_.try_emplace(name_); }
  void NewSegment(const QzMapArrowParams&) override { NewSegment(); }
  void NewEdge(const std::string&) override { NewSegment(); }
  void AddPoint(double latitude, double longitude, double height) override;
  void SetStyle(const std::string&) override {}
  void SetStart(double, double, double) override {}
  void SetFinish(double, double, double) override {}
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  void Begin(const std::string& name);

  const OnRoutes onRoutes_;
  Routes routes_;
  // Points that come before any NewRoute gather under this name.
  std::string name_ = "unnamed";  // of the current one
};
