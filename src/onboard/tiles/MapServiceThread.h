#pragma once

#include "onboard/common/EncapsulatedThread.h"
#include "onboard/tiles/MicroV20MapRequest.h"

namespace Qz::Onboard {

// The executor of tiles. It is given no other kind than MicroV20MapRequest.
class MapServiceThread : public ServiceThread {
 public:
  using ServiceThread::ServiceThread;

  // Waiting requests lose these tiles. The running one keeps all, or is aborted when none is left.
  // Those for a drive stay as they are.
  void CancelMapTileRequests(const MicroV20MapRequest::TileKeys& cancelled) {
    CancelIf([&](AbstractRequest& request, bool isRunning) {
      auto& tiles = static_cast<MicroV20MapRequest&>(request);
      if (tiles.IsForDrive()) return false;
      if (!isRunning) tiles.Withdraw(cancelled);
      return tiles.ShouldCanceled(cancelled);
    });
  }
};

}  // namespace Qz::Onboard
