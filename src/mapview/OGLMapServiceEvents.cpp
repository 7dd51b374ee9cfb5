// What the map view service hears on the bus.
#include "bus/EventBus.h"
#include "http/HttpHeaders.h"
#include "mapview/Session.h"
#include "mapview/views/ServiceLog.h"
#include "messages/internal/Misc.h"
#include "messages/internal/Navigation.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::MapEngine {
namespace {

using namespace DerUvo::Events;
using EventManager::EventBus;
using Events::Internal::NavigationModeUpdate;

constexpr char noMapEngine[] = "MapEngine not initialized.", noEngine[] = "Engine not initialized.";
constexpr ProviderType coarseProvider = ProviderType_4;

}  // namespace

template <typename Event, typename Work>
void OGLMapService::Subscribe(const char* withoutEngine, Work work) {
  const auto handle = [=, this](const Event& event) {
    if (!WithSession([&](Session& session) { work(event, session); }) && withoutEngine)
      log('[', event.getClassName(), "] ", withoutEngine);
  };
  EventBus::getMain()->subscribe<Event>(handle, this);
}

template <typename... Requests>
void OGLMapService::SubscribeForViews(const char* withoutEngine, const char* withoutView) {
  const auto handle = [withoutView](const auto& request, Session& session) {
    if (OGLMapView* view = session.views.GetView(request.getViewName()))
      session.views.handle(request, *view);
    else
      logFor(request, withoutView);
  };
  (Subscribe<Requests>(withoutEngine, handle), ...);
}

void OGLMapService::SubscribeToViewRequests() {
  const auto handle = [](const auto& request, Session& session) { session.views.handle(request); };
  Subscribe<MapViewOpenRequest>(noMapEngine, handle);
  Subscribe<MapViewLoadAssetRequest>(noEngine, handle);
  Subscribe<MapViewUnloadAssetRequest>(noEngine, handle);
  SubscribeForViews<MapViewCloseRequest, MapViewResizeRequest, MapViewChangeConfigRequest,
                    MapViewSetPropertiesRequest, MapViewGetPropertiesRequest,
                    MapViewLookAtViewpointRequest>(noMapEngine, " does not exist.");
  SubscribeForViews<
      MapViewLookAtRegionRequest, MapViewLookAtRoutesRequest, MapViewLookAtAnnotationsRequest,
      MapViewFollowVehicleRequest, MapViewEnableTurnArrowsRequest, MapViewDisableTurnArrowsRequest,
      MapViewEnableAllTurnArrowsRequest, MapViewDisableAllTurnArrowsRequest, MapViewZoomInRequest,
      MapViewZoomOutRequest, MapViewDisplayRoutesRequest, MapViewAddAnnotationRequest,
      MapViewMoveAnnotationsRequest, MapViewUpdateAnnotationRequest,
      MapViewOperateAnnotationsRequest, MapViewScreenshotRequest, MapViewProjectionRequest>(
      noEngine, " not found.");
}

void OGLMapService::SubscribeToVehicle() {
  MapPreferences& preferences = *m_preferences;
  const auto takePosition = [this, &preferences](const VehiclePosition& position) {
    const std::shared_lock inUse(m_sessionLock);
    const std::lock_guard lock(m_viewMutex);
    const Location place = position.getMatchedLocation();
    const bool isKnown = place.getLatitude() != 0 && place.getLongitude() != 0;
    if (isKnown) {  // also without an engine: its views begin there
      preferences.m_vehicleLocation.copyFrom(place);
      preferences.m_vehicleHeading = position.getHeading();
      preferences.m_vehicleErrorMeters =
          std::max(Messages::cutToInt(position.getPositionErrorRadiusInMeters()), 0);
    }
    if (!m_session) return log("[VehiclePosition] ", noEngine);
    if (isKnown) m_session->views.ShowVehicle();
    m_session->views.FrameDeviationIndicator();
  };
  EventBus::getMain()->subscribe<VehiclePosition>(takePosition, this);

  Subscribe<LocationUpdatedRequest>(
      noEngine, [&preferences](const LocationUpdatedRequest& fix, Session& session) {
        if (!preferences.m_enableCoarseAnimation) {
          preferences.m_lastAccuracy = 0;
          return session.engine->SetGPSAccuracyAnimation(true, 0);
        }
        if (!fix.getLocation().hasVerAccuracy()) return;
        const double accuracy = fix.getLocation().getVerAccuracy();
        if (std::exchange(preferences.m_lastAccuracy, accuracy) != accuracy)
          session.engine->SetGPSAccuracyAnimation(fix.getProvider() != coarseProvider, accuracy);
      });

  Subscribe<NavigationStatus>(noEngine, [](const NavigationStatus& status, Session& session) {
    session.views.PlaceDeviationIndicator(
        status.hasAdiRoadLocation() ? std::optional(status.getAdiRoadLocation()) : std::nullopt);
  });
  Subscribe<StopNavigationRequest>(nullptr,
                                   [](const auto&, Session& session) { session.views.EndTrip(); });
  // A drive may also end by itself, and a last status may come after the host's request.
  Subscribe<NavigationModeUpdate>(nullptr, [](const auto& navigation, Session& session) {
    if (navigation.getMode() == Events::Internal::NavigationMode_Stopped)
      session.views.PlaceDeviationIndicator(std::nullopt);
  });
}

void OGLMapService::SubscribeToPlatform() {
  Subscribe<MapCacheClearRequest>(nullptr, [](const auto&, Session& session) {
    log("Receive MapCacheClearRequest.");
    session.engine->Notify(eEvent_ConfigChanged);
  });

  Subscribe<MapRegionDownloadProgress>(nullptr, [](const auto& download, Session& session) {
    if (download.getPercentDownloaded() < 1) return;
    log("Reload the map of region ", download.getRegionId());
    session.engine->Notify(eEvent_ConfigChanged);
  });

  Subscribe<DataConnectionStatusUpdate>(noEngine, [](const auto& network, Session& session) {
    if (!network.getConnected()) return;
    for (const auto& [name, view] : session.views.All()) {
      session.engine->Notify(view.m_view, eEvent_NetworkReturned);
      bool showsTraffic = false;
      session.engine->GetBool(view.m_view, eParameterBool_ShowTrafficHighlight, showsTraffic);
      if (!showsTraffic) continue;
      session.engine->Notify(view.m_view, eEvent_ReloadTraffic);
      log("Reload Traffic when network recover. For view ", name);
    }
  });

  Subscribe<Events::Internal::UserProfileChanged>(noEngine, [](const auto&, Session& session) {
    for (const auto& [name, view] : session.views.All()) {
      session.engine->Notify(view.m_view, eEvent_ReloadTraffic);
      log("Reload Traffic when user profile change. For view ", name);
    }
  });

  const auto takeTrafficUrl = [this](const ServiceLocatorUpdateRequest& locator) {
    for (const auto& service : locator.allServices()) {
      if (service.getName() != "vectorTrafficMap" || service.getUrl().empty()) continue;
      const std::shared_lock inUse(m_sessionLock);
      const std::lock_guard lock(m_viewMutex);
      const bool isNew =
          std::exchange(m_cachedTrafficBaseUrl, service.getUrl()) != service.getUrl();
      if (m_session && isNew) {
        m_session->support->Traffic().SetTrafficDataBaseURL(service.getUrl());
        m_session->engine->Notify(eEvent_ReloadTraffic);
      }
      log(m_session ? "SetTrafficBaseUrl: " + Url::urlForLog(service.getUrl())
                    : "SetTrafficBaseUrl Cached");
    }
  };
  EventBus::getMain()->subscribe<ServiceLocatorUpdateRequest>(takeTrafficUrl, this);

  const auto takeDebugSetting = [this](const DebugSettingsRequest& settings) {
    for (const auto& setting : settings.allSettings()) {
      if (setting.getKey() != "DisableRoutesInSatelliteView") continue;
      const std::shared_lock inUse(m_sessionLock);
      const std::lock_guard lock(m_viewMutex);
      m_preferences->m_disableRoutesInSatelliteView = setting.getValue() == "1";
      if (!m_session || setting.getValue() == "1") return;
      for (const auto& [name, view] : m_session->views.All())
        m_session->engine->SetBool(view.m_view, eParameterBool_ShowRoads, true);
      return;
    }
  };
  EventBus::getMain()->subscribe<DebugSettingsRequest>(takeDebugSetting, this);
}

}  // namespace Qz::MapEngine
