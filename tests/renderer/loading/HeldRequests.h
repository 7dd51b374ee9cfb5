#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "support/RendererProxies.h"

// A source that answers nothing: it holds each request until a test takes it, on any thread. A
// cancelled one stays, to be answered late.
template <class Data>
class Held {
 public:
  using Requests = std::vector<std::shared_ptr<Data>>;

  Requests take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(waiting_, {});
  }
  // Null unless exactly one waits.
  std::shared_ptr<Data> takeOne() {
    const Requests all = take();
    return all.size() == 1 ? all.front() : nullptr;
  }

  std::atomic<int> cancelled = 0;

 protected:
  void hold(const std::shared_ptr<Data>& request) {
    const std::lock_guard lock(mutex_);
    waiting_.push_back(request);
  }

 private:
  std::mutex mutex_;
  Requests waiting_;
};

template <class Proxy, class Data>
struct HeldTiles : Proxy, Held<Data> {
  void RequestTile(const std::shared_ptr<Data>& request) override { this->hold(request); }
  void CancelRequest(const std::shared_ptr<Data>&) override { ++this->cancelled; }
};

struct HeldPictures : IQzMapRasterTileProxy, Held<QzMapRasterTileData> {
  void RequestTile(const std::shared_ptr<QzMapRasterTileData>& request, int offset) override {
    levelOffsets.push_back(offset);
    hold(request);
  }
  void CancelRequest(const std::shared_ptr<QzMapRasterTileData>&) override { ++cancelled; }
  bool SetTerrainGridResolution(eTerrainGridResolution) override { return true; }

  std::vector<int> levelOffsets;
};

struct HeldProxies : support::Proxies {
  template <class Proxy, class Data>
  struct Source : std::shared_ptr<HeldTiles<Proxy, Data>> {
    Source() { this->reset(new HeldTiles<Proxy, Data>); }
  };

  std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() override { return vectors; }
  std::shared_ptr<IQzMapTrafficProxy> GetTrafficProxy() override { return traffic; }
  std::shared_ptr<IQzMapAnnotationProxy> GetAnnotationProxy() override { return annotations; }
  std::shared_ptr<IQzMapLandmarkProxy> GetLandmarkProxy() override { return landmarks; }
  std::shared_ptr<IQzMapRasterTileProxy> GetRasterTileProxy() override { return pictures; }

  Source<IQzMapVectorDataProxy, QzMapVectorData> vectors;
  Source<IQzMapTrafficProxy, QzMapTrafficData> traffic;
  Source<IQzMapAnnotationProxy, QzMapAnnotationData> annotations;
  Source<IQzMapLandmarkProxy, QzMapLandmarkData> landmarks;
  std::shared_ptr<HeldPictures> pictures = std::make_shared<HeldPictures>();
};
