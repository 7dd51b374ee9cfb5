#include "host/codecs/Codecs.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"

namespace Qz::DerUvo::Services {

using namespace Events;
using EventManager::EventBus;

MapViewCodec::MapViewCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<MapViewOpenRequest, MapViewCloseRequest, MapViewResizeRequest, MapViewChangeConfigRequest,
        MapViewSetPropertiesRequest, MapViewGetPropertiesRequest, MapViewLookAtViewpointRequest,
        MapViewLookAtRegionRequest, MapViewLookAtRoutesRequest, MapViewLookAtAnnotationsRequest,
        MapViewFollowVehicleRequest, MapViewEnableTurnArrowsRequest,
        MapViewDisableTurnArrowsRequest, MapViewEnableAllTurnArrowsRequest,
        MapViewDisableAllTurnArrowsRequest, MapViewZoomInRequest, MapViewZoomOutRequest,
        MapViewDisplayRoutesRequest, MapViewLoadAssetRequest, MapViewUnloadAssetRequest,
        MapViewMoveAnnotationsRequest, MapViewAddAnnotationRequest,
        MapViewOperateAnnotationsRequest, MapViewUpdateAnnotationRequest, MapViewScreenshotRequest,
        MapViewProjectionRequest, MapViewResizeResponse, MapViewGetPropertiesResponse,
        MapViewAnnotationsTouched, MapViewScreenshot, MapViewProjectionResponse>(bus);
}

}  // namespace Qz::DerUvo::Services
