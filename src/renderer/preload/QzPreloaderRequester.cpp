/*
 * Creates the preloader's requests, hands each to the proxy that the factory gives at that moment,
 * and lists tiles and resources weakly so that they can be cancelled together. While a proxy
 * works, its own reference keeps the request alive; when the last one goes, the entry here
 * expires. The lists have no lock, so calls must not overlap.
 */
#include "renderer/preload/QzPreloaderRequester.h"

#include <utility>

#include "renderer/proxies/QzMapResourceData.h"

namespace {

// Below that of everything a view waits for.
constexpr int priority = -1;
// Asks for imagery one level coarser than the tile's own.
constexpr int levelOffset = -1;

// Forgets those that have ended, whenever the list would have to grow.
template <class Request>
void remember(std::vector<std::weak_ptr<Request>>& sent, const std::shared_ptr<Request>& request) {
  // Sweeping only at full capacity spares a pass over the list at every request, and if any have
  // expired, push_back needs no new memory.
  if (sent.size() == sent.capacity())
    std::erase_if(sent, [](const auto& held) { return held.expired(); });
  sent.push_back(request);
}

template <class Request, class Proxy>
void cancel(std::vector<std::weak_ptr<Request>>& sent, const std::shared_ptr<Proxy>& proxy) {
  // The exchange empties the list even when there is no proxy, so a second call cancels nothing
  // twice.
  for (const auto& held : std::exchange(sent, {})) {
    if (const auto request = held.lock(); request && proxy) proxy->CancelRequest(request);
  }
}

}  // namespace

void QzPreloaderRequester::RequestRoutes(QzPreloaderRouteDataImpl::OnRoutes onRoutes) {
  if (const auto proxy = factory_->GetRouteProxy())
    proxy->RequestRoute(std::make_shared<QzPreloaderRouteDataImpl>(std::move(onRoutes)));
}

void QzPreloaderRequester::RequestTile(const QzMapTileId& id,
                                       QzPreloaderRasterTileDataImpl::OnName onName) {
  const auto proxy = factory_->GetRasterTileProxy();
  if (!proxy) return;
  const std::shared_ptr<QzMapRasterTileData> request =
      std::make_shared<QzPreloaderRasterTileDataImpl>(id, std::move(onName));
  remember(tiles_, request);
  proxy->RequestTile(request, levelOffset);
}

void QzPreloaderRequester::RequestResource(const std::string& name) {
  const auto proxy = factory_->GetResourceProxy();
  if (!proxy) return;
  const auto request = std::make_shared<QzMapResourceData>(name);
  remember(resources_, request);
  proxy->RequestResource(request, priority);
}

void QzPreloaderRequester::CancelAll() {
  cancel(tiles_, factory_->GetRasterTileProxy());
  cancel(resources_, factory_->GetResourceProxy());
}
