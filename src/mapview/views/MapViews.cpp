#include "mapview/views/MapViews.h"

#include "bus/EventBus.h"
#include "mapview/views/ServiceLog.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/engine/QzMapHandles.h"

namespace Qz::MapEngine {
namespace {

using namespace DerUvo::Events;
using EventManager::EventBus;

constexpr eQzMapLayer incidentLayer = 2, cameraLayer = 3, speedTrapLayer = 4;
constexpr float transitionSeconds = 1;

template <typename Request>
SurfaceRect rectOf(const Request& request) {
  return {request.getX(), request.getY(), std::max(request.getWidth(), 0),
          std::max(request.getHeight(), 0)};
}

std::string describe(const SurfaceRect& rect) {
  return join(" x : ", rect.x, " y : ", rect.y, " width : ", rect.width, " height : ", rect.height);
}

const char* yesOrNo(bool value) { return value ? "YES " : "NO "; }

}  // namespace

OGLMapView* MapViews::GetView(const std::string& name) {
  const auto found = m_views.find(name);
  return found == m_views.end() ? nullptr : &found->second;
}

// ---- A view's life

void MapViews::Add(const Addition& addition, const IQzMapEngine::ConfPtr& config) {
  const std::string& text = addition.text;
  addition.isFile ? m_engine.AddConfig(config, text)
                  : m_engine.AddConfig(config, std::vector<char>(text.begin(), text.end()));
}

// Gives what it has added, for the log.
template <typename Items>
std::string MapViews::AddConfigurations(Items&& items, const IQzMapEngine::ConfPtr& config) {
  std::string added;
  for (const MapViewConfigObject& item : items) {
    if (!item.hasFile() && !item.hasContent()) continue;
    const Addition addition{item.hasFile(), item.hasFile() ? item.getFile() : item.getContent()};
    Add(addition, config);
    added += addition.isFile ? " file:" + addition.text : join(" content:", addition.text.size());
    std::erase(m_additions, addition);  // the last one decides
    m_additions.push_back(addition);
  }
  return added;
}

void MapViews::handle(const MapViewOpenRequest& request) {
  if (OGLMapView* known = GetView(request.getViewName())) {
    log("[MapViewOpenRequest] view name: ", request.getViewName(), " already exists.");
    if (std::exchange(known->m_closed, false)) m_engine.EnableView(known->m_view);
    return;
  }
  // One of its own, as it holds what a view shows, from its layers to its routes.
  const IQzMapEngine::ConfPtr config = m_engine.GetDefaultConfig();
  for (const Addition& addition : m_additions) Add(addition, config);
  const std::string added = AddConfigurations(request.allConfigurations(), config);
  const SurfaceRect rect = rectOf(request);
  // The next fix may be far off: it begins where the vehicle was last.
  const Location& place = m_preferences.m_vehicleLocation;
  if (place.hasLatitude()) {
    config->settings->SetParam("view.default_lat", place.getLatitude());
    config->settings->SetParam("view.default_lon", place.getLongitude());
  }
  const auto* view = m_engine.CreateView(config, rect.x, rect.y, rect.width, rect.height,
                                         request.getDotsPerInch(), request.getViewScaleFactor());
  if (!view) return logFor(request, " bad params.");
  m_views[request.getViewName()] = {view, config, rect, request.getViewScaleFactor()};
  if (place.hasLatitude()) ShowVehicle();

  m_engine.SetRenderingMode(view, eRenderingMode_2DNorthUp);
  m_engine.SetInteractionMode(view, eInteractionMode_FollowVehicle);
  m_engine.SetBool(view, eParameterBool_ShowTrafficHighlight, false);
  m_engine.SetBool(view, eParameterBool_ShowTrafficIncidents, true);
  m_engine.SetBool(view, eParameterBool_ShowRoute, true);
  m_engine.SetBool(view, eParameterBool_ShowAdi, false);
  m_engine.SetBool(view, eParameterBool_ShowMapScale, false);
  for (const eQzMapLayer layer : {incidentLayer, cameraLayer, speedTrapLayer})
    m_engine.DisableAnnotationLayer(view, layer);
  m_engine.SetTransitionTime(view, transitionSeconds);
  m_engine.DisableAllRoutes(view);
  logFor(request, describe(rect), request.configurationsCount() > 0 ? "with config: " : "", added);
}

void MapViews::handle(const MapViewCloseRequest& request, OGLMapView& view) {
  m_engine.DisableView(view.m_view);
  view.m_closed = true;
  logFor(request);
}

void MapViews::handle(const MapViewResizeRequest& request, OGLMapView& view) {
  view.m_rect = rectOf(request);
  m_engine.ResizeView(view.m_view, view.m_rect.x, view.m_rect.y, view.m_rect.width,
                      view.m_rect.height);
  auto& resizes = m_asked.resizes;
  const auto earlier =
      std::ranges::find(resizes, request.getViewName(), &MapViewResizeResponse::getViewName);
  auto& answer = earlier == resizes.end() ? resizes.emplace_back() : *earlier;
  answer.setViewName(request.getViewName()).setX(view.m_rect.x).setY(view.m_rect.y);
  answer.setWidth(view.m_rect.width).setHeight(view.m_rect.height);
  logFor(request, describe(view.m_rect));
}

void MapViews::handle(const MapViewChangeConfigRequest& request, OGLMapView& view) {
  const std::string added = AddConfigurations(request.allConfigFiles(), view.m_config);
  if (added.empty()) return;
  m_engine.Notify(view.m_view, eEvent_ConfigChanged);
  logFor(request, " refresh map  with config:", added);
}

// ---- Properties

void MapViews::handle(const MapViewSetPropertiesRequest& request, OGLMapView& view) {
  // By the request's numbers, which start at 1.
  constexpr std::pair<eRenderingMode, const char*> modes[] = {
      {eRenderingMode_2DNorthUp, "2DNorthUp "},
      {eRenderingMode_2DHeadingUp, "2DHeadingUp "},
      {eRenderingMode_3DNorthUp, "3DNorthUp "},
      {eRenderingMode_3DHeadingUp, "3DHeadingUp "}};
  constexpr std::pair<eOrientation, const char*> orientations[] = {
      {eOrientation_PortraitBottom, "PortraitBottom "},
      {eOrientation_PortraitTop, "PortraitTop "},
      {eOrientation_LandscapeLeft, "LandscapeLeft "},
      {eOrientation_LandscapeRight, "LandscapeRight "}};

  std::ostringstream said;
  if (request.hasRenderingMode()) {
    const auto [mode, name] = modes[request.getRenderingMode() - 1];
    m_engine.SetRenderingMode(view.m_view, mode);
    said << "RenderingMode:" << name;
  }
  if (request.hasOrientation()) {
    const auto [orientation, name] = orientations[request.getOrientation() - 1];
    m_engine.SetOrientation(view.m_view, orientation);
    view.m_orientation = orientation;
    said << "Orientation:" << name;
  }
  SetLayers(request, view, said);
  SetCamera(request, view, said);
  if (request.hasShowBlueCircle()) {
    m_preferences.m_showBlueCircle = request.getShowBlueCircle();
    said << "ShowBlueCircle: " << std::boolalpha << request.getShowBlueCircle() << ' ';
  }
  if (request.hasEnableCoarseAnimation()) {
    m_preferences.m_enableCoarseAnimation = request.getEnableCoarseAnimation();
    if (!request.getEnableCoarseAnimation())
      for (const bool isAccurate : {true, false}) m_engine.SetGPSAccuracyAnimation(isAccurate, 0);
    said << "EnableCoarseAnimation: " << std::boolalpha << request.getEnableCoarseAnimation()
         << ' ';
  }
  logFor(request, ' ', said.str());
}

void MapViews::SetLayers(const MapViewSetPropertiesRequest& request, OGLMapView& view,
                         std::ostream& said) {
  if (request.hasTrafficEnabled()) {
    m_engine.SetBool(view.m_view, eParameterBool_ShowTrafficHighlight, request.getTrafficEnabled());
    said << "ShowTrafficFlow:" << yesOrNo(request.getTrafficEnabled());
  }
  const auto setIcons = [&](eQzMapLayer layer, bool& isOn, bool wanted, const char* name) {
    isOn = wanted;
    isOn ? m_engine.EnableAnnotationLayer(view.m_view, layer)
         : m_engine.DisableAnnotationLayer(view.m_view, layer);
    m_engine.SetBool(
        view.m_view, eParameterBool_ShowTrafficIncidents,
        view.m_trafficIncidentsEnabled || view.m_trafficCamerasEnabled || view.m_speedTrapEnabled);
    said << name << yesOrNo(isOn);
  };
  if (request.hasTrafficIncidentsEnabled())
    setIcons(incidentLayer, view.m_trafficIncidentsEnabled, request.getTrafficIncidentsEnabled(),
             "ShowTrafficIncidents:");
  if (request.hasTrafficCamerasEnabled())
    setIcons(cameraLayer, view.m_trafficCamerasEnabled, request.getTrafficCamerasEnabled(),
             "ShowTrafficCameras:");
  if (request.hasSpeedTrapEnabled())
    setIcons(speedTrapLayer, view.m_speedTrapEnabled, request.getSpeedTrapEnabled(),
             "ShowSpeedTraps:");

  if (request.hasSatelliteImagesEnabled()) {
    const bool isOn = request.getSatelliteImagesEnabled();
    const bool hidesRoads = m_preferences.m_disableRoutesInSatelliteView;
    m_engine.EnableRasterType(view.m_view, isOn ? eRasterEnable_Aerial : eRasterEnable_None);
    if (hidesRoads) m_engine.SetBool(view.m_view, eParameterBool_ShowRoads, !isOn);
    said << "DisableRoutesInSatellitesView: " << hidesRoads
         << ", ShowSatelliteImages:" << yesOrNo(isOn);
  }
  if (request.hasShowAutoDeviationIndicator()) {
    const bool isOn = request.getShowAutoDeviationIndicator();
    view.m_showAutoDeviationIndicator = view.m_frameAutoDeviationIndicator = isOn;
    m_engine.SetBool(view.m_view, eParameterBool_ShowAdi, isOn && view.m_isIndicatorPlaced);
    said << "ShowAutoDeviationIndicator:" << yesOrNo(isOn);
  }
}

void MapViews::SetCamera(const MapViewSetPropertiesRequest& request, OGLMapView& view,
                         std::ostream& said) {
  if (request.hasZoomLevel()) {
    m_engine.SetZoomLevel(view.m_view, request.getZoomLevel());
    said << "Zoom:" << request.getZoomLevel() << ' ';
  }
  if (request.hasTransitionTime()) {
    m_engine.SetTransitionTime(view.m_view, request.getTransitionTime());
    said << "TransitionTime:" << request.getTransitionTime() << ' ';
  }
  const auto set = [&](eParameterDouble parameter, float value, const char* name) {
    m_engine.SetDouble(view.m_view, parameter, value);
    said << name << value << ' ';
  };
  if (request.hasDeclination())
    set(eParameterDouble_Declination3D, request.getDeclination(), "Declination:");
  if (request.hasVerticalOffset())
    set(eParameterDouble_VerticalOffset, request.getVerticalOffset(), "VerticalOffset:");
  if (request.hasHorizontalOffset())
    set(eParameterDouble_HorizontalOffset, request.getHorizontalOffset(), "HorizontalOffset:");
}

void MapViews::handle(const MapViewGetPropertiesRequest& request, OGLMapView& view) {
  const float zoom = m_engine.GetZoomLevel(view.m_view);
  logFor(request, "  zoom:", std::fixed, zoom);
  EventBus::getMain()->broadcast(
      MapViewGetPropertiesResponse().setViewName(request.getViewName()).setZoomLevel(zoom));
}

// ---- Around a frame

void MapViews::ShowVehicle() {
  const Location& place = m_preferences.m_vehicleLocation;
  m_engine.SetVehiclePosition(
      place.getLatitude(), place.getLongitude(), m_preferences.m_vehicleHeading,
      m_preferences.m_showBlueCircle ? m_preferences.m_vehicleErrorMeters : 0);
}

void MapViews::HandleTouchEvent(const TouchEvent& touch) {
  OGLMapView* view = GetView(touch.viewName);
  if (!view || touch.kind < TouchEvent::TouchBegin || touch.kind > TouchEvent::Tap) return;
  if (touch.kind != TouchEvent::Tap) {
    const bool isPinch = touch.kind >= TouchEvent::PinchBegin;
    auto phase = static_cast<eTouchEvent>(touch.kind % TouchEvent::PinchBegin);
    // A pinch begins with the first that is heard of it, and ends once, where the pair was last.
    if (isPinch && !view->m_pinch) {
      if (phase == eTouchEvent_End) return;
      phase = eTouchEvent_Begin;
    }
    // While two fingers are down, one of them alone moves nothing.
    if (phase == eTouchEvent_Begin) view->m_pinch.reset();
    if (isPinch && phase != eTouchEvent_End) view->m_pinch = touch;
    const TouchEvent felt = view->m_pinch.value_or(touch);
    if (phase == eTouchEvent_End) view->m_pinch.reset();
    const auto [x, y] = view->toViewPixels(felt.x, felt.y);
    if (phase == eTouchEvent_Move) StopFollowing(*view);
    m_engine.HandleTouchEvent(view->m_view, Common::Util::GetTimeTicket(), phase, x, y, felt.pinch);
    if (isPinch || phase == eTouchEvent_Move) return;
  }
  m_touchEvents.push_back(touch);
}

void MapViews::handle(const MapViewScreenshotRequest& request, OGLMapView&) {
  m_asked.screenshots.push_back({request, {}});
}

MapViews::Owed MapViews::BeforeFrame() {
  for (const TouchEvent& touch : std::exchange(m_touchEvents, {})) HandleAnnotationTouched(touch);
  for (auto& [request, rect] : m_asked.screenshots) rect = GetView(request.getViewName())->m_rect;
  return std::exchange(m_asked, {});
}

void MapViews::AfterFrame(const Owed& owed) const {
  for (const MapViewResizeResponse& resize : owed.resizes) EventBus::getMain()->broadcast(resize);
  for (const Screenshot& wanted : owed.screenshots) TakeScreenshot(wanted);
}

void MapViews::TakeScreenshot(const Screenshot& wanted) const {
  const auto& [request, rect] = wanted;
  const QzBitmap bitmap = m_engine.GetBitmapSnapshot(rect.x, rect.y, rect.width, rect.height);
  const std::string_view pixels(reinterpret_cast<const char*>(bitmap.pixels.get()),
                                bitmap.pixels ? bitmap.Size() : 0);
  // Even a black pixel has its alpha.
  const size_t sample = std::max<size_t>(pixels.size() / 4000, 4);
  if (pixels.substr(0, sample).find_first_not_of('\0') == pixels.npos)
    return log("[MapViewScreenshotRequest] Bitmap error.");

  MapViewScreenshot screenshot;
  screenshot.setViewName(request.getViewName()).setLocation(request.getLocation());
  screenshot.setZoomLevel(request.getZoomLevel()).setWidth(rect.width).setHeight(rect.height);
  EventBus::getMain()->broadcast(screenshot.setImageData(std::string(pixels)));
  logFor(request, "  GetBitmapSnapshot(): ", rect.x, ',', rect.y, ',', rect.width, ',', rect.height,
         "; ");
}

}  // namespace Qz::MapEngine
