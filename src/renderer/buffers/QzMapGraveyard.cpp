/*
 * Keeps a share of each inserted object in one set under one mutex, and lets go of it in Prune
 * when that share is the last.
 */
#include "renderer/buffers/QzMapGraveyard.h"

#include <utility>

#include "foundation/log/TopicLog.h"

namespace {
const Qz::Foundation::Topic topic("QzMapGraveyard");
}

QzMapGraveyard* QzMapGraveyard::ForGpuBuffers() {
  static auto* graveyard = new QzMapGraveyard;
  return graveyard;
}

size_t QzMapGraveyard::Insert(const std::shared_ptr<void>& object) {
  const std::lock_guard lock(mutex_);
  if (object && objects_.insert(object).second) {
    QZ_LOG(topic, Verbose) << "Inserting tile:" << object.get() << " into graveyard";
  }
  return objects_.size();
}

size_t QzMapGraveyard::Prune() {
  // An object's destructor may call Insert, which takes the same mutex and would deadlock if it
  // ran under the lock.
  Objects dead;  // they end after the lock does
  const std::lock_guard lock(mutex_);
  for (auto next = objects_.begin(); next != objects_.end();) {
    // Steps on first, since extracting the node ends its iterator's use in this set.
    const auto object = next++;
    if (object->use_count() > 1) continue;
    QZ_LOG(topic, Info) << "Removing tile:" << object->get() << " from graveyard";
    dead.insert(objects_.extract(object));
  }
  // Logs only when the size differs from that at the previous prune.
  if (std::exchange(loggedSize_, objects_.size()) != objects_.size()) {
    QZ_LOG(topic, Info) << "Graveyard size:" << objects_.size();
  }
  return objects_.size();
}
