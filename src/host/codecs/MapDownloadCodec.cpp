#include "host/codecs/Codecs.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"

namespace Qz::DerUvo::Services {

using namespace Events;
using EventManager::EventBus;

MapDownloadCodec::MapDownloadCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<DownloadableMapRegionsRequest, StartMapRegionDownloadRequest, PauseMapRegionDownloadRequest,
        CancelMapRegionDownloadRequest, DeleteMapRegionRequest, DownloadableMapRegionsResponse,
        DownloadableMapRegionsError, StartMapRegionDownloadStatus, StartMapRegionDownloadError,
        PauseMapRegionDownloadStatus, PauseMapRegionDownloadError, CancelMapRegionDownloadStatus,
        CancelMapRegionDownloadError, DeleteMapRegionStatus, DeleteMapRegionError,
        MapRegionDownloadProgress, DownloadedMapRegionStatusChangeNotification>(bus);
}

}  // namespace Qz::DerUvo::Services
