#pragma once

#include <set>

#include "onboard/common/MicroRequest.h"
#include "onboard/tiles/TileStore.h"
#include "onboard/wrappers/MapWrappers.h"

namespace Qz::Onboard {

// Answers with the tiles that the engine or the store has, then with an error for all others.
class MicroV20MapRequest : public MicroRequest<Internal::GetMapTile> {
 public:
  using TileKeys = std::set<int64_t>;  // as tileKey makes them

  MicroV20MapRequest(Request<Internal::GetMapTile> request, MicroServiceVectorMap& service,
                     TileStore& store)
      : MicroRequest(std::move(request)), service_(service), store_(store), wanted_(GetEvent()) {}

  void RequestAndResponse() override;
  void Refuse() override { FailureResponse(refusalOf(wanted_)); }

  bool IsForDrive() const { return wanted_.isForDrive; }
  // Whether all its tiles are among these.
  bool ShouldCanceled(const TileKeys& cancelled) const;
  // Only while it waits.
  void Withdraw(const TileKeys& cancelled);

 private:
  void AbortEngine() override { service_.Abort(); }
  void ConvertAndResponse(const TileStore::Replies& replies);

  MicroServiceVectorMap& service_;
  TileStore& store_;
  Internal::GetMapTile wanted_;
};

}  // namespace Qz::Onboard
