#pragma once

#include <map>
#include <vector>

namespace Qz::MapDb {
class OrvikReader;
}

namespace micro {

using Qz::MapDb::OrvikReader;

// One service's share of the reader pool, under the pool's lock: how many readers it holds, and
// those that are kept for it alone.
class ServiceContext {
 public:
  explicit ServiceContext(int maximum) : maximum_(maximum) {}

  void PrepareOrvikReader(OrvikReader* reader) { isBusy_.emplace(reader, false); }
  // A free prepared reader, or null.
  OrvikReader* GetOrvikReader();
  void CountSharedLoan() { ++borrowed_; }
  // Ends a loan; false when the reader is not one of the prepared.
  bool ReleaseOrvikReader(OrvikReader* reader);
  // Hands the free prepared readers over.
  int CollectAllFreeOrvikReaders(std::vector<OrvikReader*>& readers);

  bool MayEverBorrow() const { return maximum_ > 0; }
  bool MayBorrow() const { return borrowed_ < maximum_; }
  bool HasPrepared() const { return !isBusy_.empty(); }

 private:
  int borrowed_ = 0;
  int maximum_;
  std::map<OrvikReader*, bool> isBusy_;
};

}  // namespace micro
