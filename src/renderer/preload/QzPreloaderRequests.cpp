/*
 * Gathers what a proxy delivers and passes it on only when the result is complete: picture names
 * in one call each, routes all in one call. Any other result ends the request silently.
 */
#include "renderer/preload/QzPreloaderRequests.h"

#include "renderer/features/QzMapPlausible.h"
#include "renderer/tiles/QzMapTileBounds.h"

void QzPreloaderRasterTileDataImpl::GetTileBounds(double& north, double& east, double& south,
                                                  double& west) const {
  QzMapGetTileBounds(id_, north, east, south, west);
}

void QzPreloaderRasterTileDataImpl::SetRequestResult(eQzMapRequestResult result) {
  if (result != eQzMapRequestResult_Complete) return;
  for (const std::string& name : names_) onName_(name);
}

void QzPreloaderRouteDataImpl::Begin(const std::string& name) {
  name_ = name;
  // A name that comes again starts empty, so the later route replaces the earlier.
  routes_[name].clear();
}

void QzPreloaderRouteDataImpl::AddPoint(double latitude, double longitude, double height) {
  const auto point = Qz::math::latLonToGlobal(latitude, longitude, height);
  // Only the implausible point is dropped; those around it then join directly.
  if (QzMapIsPlausible(point)) routes_[name_].push_back(point);
}

void QzPreloaderRouteDataImpl::SetRequestResult(eQzMapRequestResult result) {
  if (result == eQzMapRequestResult_Complete) onRoutes_(routes_);
}
