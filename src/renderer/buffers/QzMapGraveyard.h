#pragma once

#include <cstddef>
#include <memory>
#include <mutex>
#include <set>

// Holds objects until nobody else does, so that they end on the thread that prunes. Any thread may
// insert, also from the destructor of a pruned object.
class QzMapGraveyard {
 public:
  // The one that serves all engines. It is never destroyed.
  static QzMapGraveyard* ForGpuBuffers();

  // Both return how many objects it holds afterwards.
  size_t Insert(const std::shared_ptr<void>& object);
  size_t Prune();

 private:
  using Objects = std::set<std::shared_ptr<void>, std::owner_less<>>;

  std::mutex mutex_;  // guards what follows
  Objects objects_;
  size_t loggedSize_ = 0;
};
