#include "providers/china/QzCNResourceProxy.h"

#include <algorithm>
#include <map>

#include "providers/china/QzCNBingAgent.h"
#include "renderer/proxies/QzMapResourceData.h"

namespace {

using Request = std::shared_ptr<QzMapResourceData>;

bool isPhoto(const Request& request) {
  return request && QzCNBingAgent::IsCustomer(request->GetResourceName());
}

}  // namespace

// The tiles that are being served.
class QzCNResourceProxy::Delegation {
 public:
  struct Tile {
    std::vector<QzCNBingAgent::SubRequestInfo> photos;
    std::vector<Request> subRequests;  // one for each photo
  };

  bool Enter(const Request& request, const Tile& tile) {
    const std::lock_guard lock(mutex_);
    return tiles_.emplace(request, tile).second;
  }

  std::vector<Request> Leave(const Request& request) {
    const std::lock_guard lock(mutex_);
    const auto node = tiles_.extract(request);
    return node ? node.mapped().subRequests : std::vector<Request>();
  }

  void SetSubRequestResult(const Request& request, const QzMapResourceData& subRequest,
                           eQzMapRequestResult result) {
    std::unique_lock lock(mutex_);
    const auto found = tiles_.find(request);
    if (found == tiles_.end()) return;
    auto& [photos, subRequests] = found->second;
    const auto own = std::ranges::find(subRequests, &subRequest, &Request::get);
    if (own == subRequests.end()) return;
    const bool isComplete = result == eQzMapRequestResult_Complete;
    photos[own - subRequests.begin()].image = subRequest.GetResource();
    const auto hasCome = [](const auto& photo) { return photo.image.data != nullptr; };
    if (isComplete && !std::ranges::all_of(photos, hasCome)) return;
    const auto served = tiles_.extract(found);
    lock.unlock();

    if (isComplete) request->SetResource(QzCNBingAgent::Assemble(served.mapped().photos));
    request->SetRequestResult(result);
  }

 private:
  std::mutex mutex_;  // guards the next; never held during a call out
  std::map<Request, Tile> tiles_;
};

class QzCNResourceProxy::QzCNMapBingData : public QzMapResourceData {
 public:
  QzCNMapBingData(std::string name, std::weak_ptr<Delegation> delegation, const Request& tile)
      : QzMapResourceData(std::move(name)), delegation_(std::move(delegation)), tile_(tile) {}

  void SetRequestResult(eQzMapRequestResult result) override {
    if (const auto delegation = delegation_.lock())
      delegation->SetSubRequestResult(tile_.lock(), *this, result);
  }

 private:
  const std::weak_ptr<Delegation> delegation_;
  const std::weak_ptr<QzMapResourceData> tile_;
};

QzCNResourceProxy::QzCNResourceProxy(IQzMapResourceProxyPtr inner,
                                     std::shared_ptr<IQzMapResourceProxyControl> innerControl)
    : inner_(std::move(inner)),
      control_(std::move(innerControl)),
      delegation_(std::make_shared<Delegation>()) {}

bool QzCNResourceProxy::RequestResourceSynchronously(const Request& request) {
  return !isPhoto(request) && inner_->RequestResourceSynchronously(request);
}

void QzCNResourceProxy::RequestResource(const Request& request, int priority) {
  if (!isPhoto(request)) return inner_->RequestResource(request, priority);
  Delegation::Tile tile{QzCNBingAgent::GetSubRequestsInfo(request->GetResourceName()), {}};
  for (const auto& photo : tile.photos)
    tile.subRequests.push_back(std::make_shared<QzCNMapBingData>(photo.name, delegation_, request));
  if (!delegation_->Enter(request, tile)) return;
  for (const Request& subRequest : tile.subRequests) inner_->RequestResource(subRequest, priority);
}

void QzCNResourceProxy::CancelRequest(const Request& request) {
  if (!isPhoto(request)) return inner_->CancelRequest(request);
  for (const Request& subRequest : delegation_->Leave(request)) inner_->CancelRequest(subRequest);
}
