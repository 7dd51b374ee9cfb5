#include "mapview/views/MapViews.h"

#include "bus/EventBus.h"
#include "mapview/views/ServiceLog.h"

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

OGLMapView* MapViews::getView(const std::string& name) {
  const auto found = m_views.find(name);
  return found == m_views.end() ? nullptr : &found->second;
}

// ---- A view's life

void MapViews::add(const Addition& addition, const IQzMapEngine::ConfPtr& config) {
  const std::string& text = addition.text;
  addition.isFile ? engine_.AddConfig(config, text)
                  : engine_.AddConfig(config, std::vector<char>(text.begin(), text.end()));
}

// Gives what it has added, for the log.
template <typename Items>
std::string MapViews::addConfigurations(Items&& items, const IQzMapEngine::ConfPtr& config) {
  std::string added;
  for (const MapViewConfigObject& item : items) {
    if (!item.hasFile() && !item.hasContent()) continue;
    const Addition addition{item.hasFile(), item.hasFile() ? item.getFile() : item.getContent()};
    add(addition, config);
    added += addition.isFile ? " file:" + addition.text : join(" content:", addition.text.size());
    std::erase(additions_, addition);  // the last one decides
    additions_.push_back(addition);
  }
  return added;
}

void MapViews::handle(const MapViewOpenRequest& request) {
  if (OGLMapView* known = getView(request.getViewName())) {
    log("[MapViewOpenRequest] view name: ", request.getViewName(), " already exists.");
    if (std::exchange(known->m_closed, false)) engine_.EnableView(known->m_view);
    return;
  }
  // One of its own, as it holds what a view shows, from its layers to its routes.
  const IQzMapEngine::ConfPtr config = engine_.GetDefaultConfig();
  for (const Addition& addition : additions_) add(addition, config);
  const std::string added = addConfigurations(request.allConfigurations(), config);
  const SurfaceRect rect = rectOf(request);
  const auto* view = engine_.CreateView(config, rect.x, rect.y, rect.width, rect.height,
                                        request.getDotsPerInch(), request.getViewScaleFactor());
  if (!view) return logFor(request, " bad params.");
  m_views[request.getViewName()] = {view, config, rect, request.getViewScaleFactor()};

  engine_.SetRenderingMode(view, eRenderingMode_2DNorthUp);
  engine_.SetInteractionMode(view, eInteractionMode_FollowVehicle);
  engine_.SetBool(view, eParameterBool_ShowTrafficHighlight, false);
  engine_.SetBool(view, eParameterBool_ShowTrafficIncidents, true);
  engine_.SetBool(view, eParameterBool_ShowRoute, true);
  engine_.SetBool(view, eParameterBool_ShowAdi, false);
  engine_.SetBool(view, eParameterBool_ShowMapScale, false);
  for (const eQzMapLayer layer : {incidentLayer, cameraLayer, speedTrapLayer})
    engine_.DisableAnnotationLayer(view, layer);
  engine_.SetTransitionTime(view, transitionSeconds);
  engine_.DisableAllRoutes(view);
  logFor(request, describe(rect), request.configurationsCount() > 0 ? "with config: " : "", added);
}

void MapViews::handle(const MapViewCloseRequest& request, OGLMapView& view) {
  engine_.DisableView(view.m_view);
  view.m_closed = true;
  logFor(request);
}

void MapViews::handle(const MapViewResizeRequest& request, OGLMapView& view) {
  view.rect = rectOf(request);
  engine_.ResizeView(view.m_view, view.rect.x, view.rect.y, view.rect.width, view.rect.height);
  auto& resizes = asked_.resizes;
  const auto earlier =
      std::ranges::find(resizes, request.getViewName(), &MapViewResizeResponse::getViewName);
  auto& answer = earlier == resizes.end() ? resizes.emplace_back() : *earlier;
  answer.setViewName(request.getViewName()).setX(view.rect.x).setY(view.rect.y);
  answer.setWidth(view.rect.width).setHeight(view.rect.height);
  logFor(request, describe(view.rect));
}

void MapViews::handle(const MapViewChangeConfigRequest& request, OGLMapView& view) {
  const std::string added = addConfigurations(request.allConfigFiles(), view.m_config);
  if (added.empty()) return;
  engine_.Notify(view.m_view, eEvent_ConfigChanged);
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
    engine_.SetRenderingMode(view.m_view, mode);
    said << "RenderingMode:" << name;
  }
  if (request.hasOrientation()) {
    const auto [orientation, name] = orientations[request.getOrientation() - 1];
    engine_.SetOrientation(view.m_view, orientation);
    view.orientation = orientation;
    said << "Orientation:" << name;
  }
  setLayers(request, view, said);
  setCamera(request, view, said);
  if (request.hasShowBlueCircle()) {
    preferences_.m_showBlueCircle = request.getShowBlueCircle();
    said << "ShowBlueCircle: " << std::boolalpha << request.getShowBlueCircle() << ' ';
  }
  if (request.hasEnableCoarseAnimation()) {
    preferences_.m_enableCoarseAnimation = request.getEnableCoarseAnimation();
    if (!request.getEnableCoarseAnimation())
      for (const bool isAccurate : {true, false}) engine_.SetGPSAccuracyAnimation(isAccurate, 0);
    said << "EnableCoarseAnimation: " << std::boolalpha << request.getEnableCoarseAnimation()
         << ' ';
  }
  logFor(request, ' ', said.str());
}

void MapViews::setLayers(const MapViewSetPropertiesRequest& request, OGLMapView& view,
                         std::ostream& said) {
  if (request.hasTrafficEnabled()) {
    engine_.SetBool(view.m_view, eParameterBool_ShowTrafficHighlight, request.getTrafficEnabled());
    said << "ShowTrafficFlow:" << yesOrNo(request.getTrafficEnabled());
  }
  const auto setIcons = [&](eQzMapLayer layer, bool& isOn, bool wanted, const char* name) {
    isOn = wanted;
    isOn ? engine_.EnableAnnotationLayer(view.m_view, layer)
         : engine_.DisableAnnotationLayer(view.m_view, layer);
    engine_.SetBool(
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
    const bool hidesRoads = preferences_.m_disableRoutesInSatelliteView;
    engine_.EnableRasterType(view.m_view, isOn ? eRasterEnable_Aerial : eRasterEnable_None);
    if (hidesRoads) engine_.SetBool(view.m_view, eParameterBool_ShowRoads, !isOn);
    said << "DisableRoutesInSatellitesView: " << hidesRoads
         << ", ShowSatelliteImages:" << yesOrNo(isOn);
  }
  if (request.hasShowAutoDeviationIndicator()) {
    const bool isOn = request.getShowAutoDeviationIndicator();
    view.m_showAutoDeviationIndicator = view.m_frameAutoDeviationIndicator = isOn;
    engine_.SetBool(view.m_view, eParameterBool_ShowAdi, isOn);
    said << "ShowAutoDeviationIndicator:" << yesOrNo(isOn);
  }
}

void MapViews::setCamera(const MapViewSetPropertiesRequest& request, OGLMapView& view,
                         std::ostream& said) {
  if (request.hasZoomLevel()) {
    engine_.SetZoomLevel(view.m_view, request.getZoomLevel());
    said << "Zoom:" << request.getZoomLevel() << ' ';
  }
  if (request.hasTransitionTime()) {
    engine_.SetTransitionTime(view.m_view, request.getTransitionTime());
    said << "TransitionTime:" << request.getTransitionTime() << ' ';
  }
  const auto set = [&](eParameterDouble parameter, float value, const char* name) {
    engine_.SetDouble(view.m_view, parameter, value);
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
  const float zoom = engine_.GetZoomLevel(view.m_view);
  logFor(request, "  zoom:", std::fixed, zoom);
  EventBus::getMain()->broadcast(
      MapViewGetPropertiesResponse().setViewName(request.getViewName()).setZoomLevel(zoom));
}

// ---- Around a frame

void MapViews::HandleTouchEvent(const TouchEvent& touch) {
  OGLMapView* view = getView(touch.viewName);
  if (!view || touch.kind < TouchEvent::TouchBegin || touch.kind > TouchEvent::Tap) return;
  if (touch.kind != TouchEvent::Tap) {
    const bool isPinch = touch.kind >= TouchEvent::PinchBegin;
    const auto phase = static_cast<eTouchEvent>(touch.kind % TouchEvent::PinchBegin);
    const auto [x, y] = view->toViewPixels(touch.x, touch.y);
    if (phase == eTouchEvent_Move) stopFollowing(*view);
    engine_.HandleTouchEvent(view->m_view, Common::Util::GetTimeTicket(), phase, x, y,
                             isPinch ? touch.pinch : 0);
    if (isPinch || phase == eTouchEvent_Move) return;
  }
  m_touchEvents.push_back(touch);
}

void MapViews::handle(const MapViewScreenshotRequest& request, OGLMapView&) {
  asked_.screenshots.push_back({request, {}});
}

MapViews::Owed MapViews::beforeFrame() {
  for (const TouchEvent& touch : std::exchange(m_touchEvents, {})) HandleAnnotationTouched(touch);
  for (auto& [request, rect] : asked_.screenshots) rect = getView(request.getViewName())->rect;
  return std::exchange(asked_, {});
}

void MapViews::afterFrame(const Owed& owed) const {
  for (const MapViewResizeResponse& resize : owed.resizes) EventBus::getMain()->broadcast(resize);
  for (const Screenshot& wanted : owed.screenshots) takeScreenshot(wanted);
}

void MapViews::takeScreenshot(const Screenshot& wanted) const {
  const auto& [request, rect] = wanted;
  const QzBitmap bitmap = engine_.GetBitmapSnapshot(rect.x, rect.y, rect.width, rect.height);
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
