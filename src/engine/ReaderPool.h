#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/ServiceContext.h"

namespace Qz::MapDb {
class OrvikDataset;
}

namespace micro {

class ServiceConfigManager;

// Lends the readers of a dataset to the services: first those reserved for a service, then shared
// ones, which are made on first need. For any thread. Only the dataset's locks are taken inside the
// pool's.
class ReaderPool {
 public:
  // Waits while the service has all it may hold, while no reader is free, and during an update.
  // Null where waiting could not help: no dataset, no such service, limits that allow none.
  OrvikReader* borrow(int serviceId);
  // Null, and what was not lent, is ignored.
  void giveBack(int serviceId, OrvikReader* reader);

  // Between the two no reader is lent. The first waits for all loans, so its caller must have none,
  // and for the end of another update.
  void beginUpdate();
  void endUpdate();

  // Within an update only. The dataset must live until it is detached.
  void attach(Qz::MapDb::OrvikDataset& dataset, const ServiceConfigManager& limits);
  void detach();

  // Destroys the readers that are not lent, with their caches; reserved ones are made anew.
  void dropIdleReaders();

  // Changes whenever readers are destroyed: what was learnt from earlier ones may be void, and a
  // new reader may have an old one's address.
  uint32_t generation() const { return generation_; }

 private:
  bool isHeldOff() const;
  OrvikReader* takeShared();
  int prepare(ServiceContext& context, int count);  // how many could be made

  std::mutex lock_;  // guards all below
  std::condition_variable changed_;
  Qz::MapDb::OrvikDataset* dataset_ = nullptr;
  std::map<int, ServiceContext> contexts_;
  std::vector<OrvikReader*> idleShared_;  // the last has the warmest caches
  int sharedLimit_ = 0, sharedMade_ = 0;
  std::map<OrvikReader*, std::thread::id> borrowers_;
  bool isUpdating_ = false;
  std::atomic<uint32_t> generation_ = 0;
};

}  // namespace micro
