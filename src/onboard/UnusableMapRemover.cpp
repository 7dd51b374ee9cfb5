/*
 * Decides when the downloaded region must go, from two inputs that can come in either order: the
 * result of an engine start and a list of regions. If incompatible data are reported before a
 * region is known, deletesOnArrival_ carries the decision over to the next list that has one.
 */
#include "onboard/UnusableMapRemover.h"

#include "engine/ServiceManagerProxy.h"
#include "foundation/util/TaggedLog.h"

namespace Qz::Onboard {
namespace {

using namespace DerUvo::Events;

constexpr Common::TaggedLog log{"LocalAdapter"};

}  // namespace

void UnusableMapRemover::askForRegions() const { broadcast(DownloadableMapRegionsRequest()); }

void UnusableMapRemover::engineStarted(int result) {
  const std::lock_guard lock(lock_);
  // Each start replaces the verdict of the last, so a deletion still pending is dropped when the
  // engine now starts well.
  deletesOnArrival_ = false;
  if (result == micro::StartResult::incompatibleData) {
    log("Init with Data Incompatible ");
    deletesOnArrival_ = !regionId_;
    if (regionId_) remove(DownloadedMapRegionStatusChange_DataIncompatible);
  } else if (result == micro::StartResult::invalidData && regionId_) {
    log("Invalid data, delete region directly!");
    remove(DownloadedMapRegionStatusChange_DataInvalid);
  }
}

void UnusableMapRemover::handle(const DownloadableMapRegionsResponse& response) {
  log("Receive DownloadableMapRegionsResponse");
  const std::lock_guard lock(lock_);
  regionId_.reset();
  // The first complete region wins: with A partial, B and C complete, B is kept.
  for (const DownloadableMapRegion& region : response.allRegions())
    if (!regionId_ && region.getFullyDownloaded()) regionId_ = region.getRegionId();
  if (!regionId_ || !deletesOnArrival_) return;
  log("Broadcast delete map region request for incompatible data.");
  deletesOnArrival_ = false;
  remove(DownloadedMapRegionStatusChange_DataIncompatible);
}

void UnusableMapRemover::remove(DownloadedMapRegionStatusChangeCode reason) {
  // regionId_ must be set. Forgetting it afterwards keeps a second failed start from deleting the
  // same region again before a new list comes.
  broadcast(DownloadedMapRegionStatusChangeNotification().setStatus(reason));
  broadcast(DeleteMapRegionRequest().setRegionId(*regionId_));
  regionId_.reset();
}

}  // namespace Qz::Onboard
