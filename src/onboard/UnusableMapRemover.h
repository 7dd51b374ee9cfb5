#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "bus/EventHandler.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"

namespace Qz::Onboard {

// Has the downloaded region deleted when the engine cannot use it, and tells the host why. It
// learns the region from the lists that pass on the bus. Any thread may call.
class UnusableMapRemover
    : EventManager::EventHandler<DerUvo::Events::DownloadableMapRegionsResponse>,
      EventManager::EventSources<DerUvo::Events::DownloadableMapRegionsRequest,
                                 DerUvo::Events::DeleteMapRegionRequest,
                                 DerUvo::Events::DownloadedMapRegionStatusChangeNotification> {
 public:
  UnusableMapRemover() : EventHandler(EventManager::subscribeLater) { joinBus(); }
  ~UnusableMapRemover() override { leaveBus(); }

  void askForRegions() const;
  // A StartResult. Incompatible data go as soon as their region is known; invalid data only if it
  // is known already, since a device without any map has those too. Data that could not be read
  // stay.
  void engineStarted(int result);

 private:
  void handle(const DerUvo::Events::DownloadableMapRegionsResponse& response) override;
  void remove(DerUvo::Events::DownloadedMapRegionStatusChangeCode reason);  // needs lock_

  std::mutex lock_;  // guards all that follows
  std::optional<std::string> regionId_;
  bool deletesOnArrival_ = false;
};

}  // namespace Qz::Onboard
