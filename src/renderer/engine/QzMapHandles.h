#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "renderer/engine/IQzMapEngine.h"

class QzMapConf;
class QzMapModel;
class QzMapQueuedConf;
class QzMapTexture;

// What the engine's shared handles are made of.

struct IQzMapEngine::Graphic {
  std::weak_ptr<QzMapTexture> object;
};
struct IQzMapEngine::Model {
  std::weak_ptr<QzMapModel> object;
};
struct IQzMapEngine::QzModel {
  std::weak_ptr<Qz::openGLMap::Model> object;
};
struct IQzMapEngine::Conf {
  std::shared_ptr<QzMapConf> settings;
};
struct IQzMapEngine::EngineConf {
  std::shared_ptr<QzMapQueuedConf> settings;
};

// Null for no handle, and for one whose object is gone.
template <class Handle>
auto QzMapResolve(const std::shared_ptr<Handle>& handle) {
  return handle ? handle->object.lock() : nullptr;
}

// Owns the objects behind one kind of handle, once for each handle: two graphics of one file share
// their texture. Any thread may call it.
template <class Handle>
class QzMapAssets {
 public:
  using HandlePtr = std::shared_ptr<Handle>;
  using ObjectPtr = decltype(Handle::object.lock());

  // For null, a handle that names nothing.
  HandlePtr Add(const ObjectPtr& object) {
    auto handle = std::make_shared<Handle>(Handle{object});
    const std::lock_guard lock(mutex_);
    if (object) objects_.emplace(handle, object);
    return handle;
  }

  // Whether it was still owned.
  bool Remove(const HandlePtr& handle) {
    std::unique_lock lock(mutex_);
    const auto removed = objects_.extract(handle);
    lock.unlock();  // before the object ends
    return !removed.empty();
  }

 private:
  std::mutex mutex_;
  std::map<HandlePtr, ObjectPtr> objects_;
};
