#include <cmath>

#include "bus/EventBus.h"
#include "mapview/views/MapViews.h"
#include "mapview/views/ServiceLog.h"

namespace Qz::MapEngine {
namespace {

using namespace DerUvo::Events;

// Something must be left to fit a region into.
constexpr float widestMargin = 0.45F;

// Gives the words for the log.
template <typename Request>
std::string takeMargin(const Request& request, OGLMapView& view) {
  if (!request.hasMargin()) return "";
  view.m_margin = request.getMargin() > 0 ? std::min(request.getMargin(), widestMargin) : 0;
  return join(" margin: ", request.getMargin(), ';');
}

}  // namespace

MapViews::ViewRect MapViews::FittingRect(const OGLMapView& view, eOrientation orientation) {
  auto width = static_cast<float>(view.m_rect.width),
       height = static_cast<float>(view.m_rect.height);
  if (orientation == eOrientation_LandscapeLeft || orientation == eOrientation_LandscapeRight)
    std::swap(width, height);
  const double x = width * view.m_margin, y = height * view.m_margin;
  const auto whole = [](double pixels) { return static_cast<uint32_t>(pixels); };
  return {whole(x), whole(y), whole(width - 2 * x), whole(height - 2 * y)};
}

void MapViews::LookAtRegion(const OGLMapView& view, const Box& box) {
  const auto [x, y, width, height] = FittingRect(view, view.m_orientation);
  m_engine.ShowRegion(view.m_view, box.north, box.west, box.south, box.east, x, y, width, height);
}

void MapViews::StopFollowing(OGLMapView& view) {
  view.m_followVehicle = false;
  m_engine.SetInteractionMode(view.m_view, eInteractionMode_PanAndZoom);
}

void MapViews::handle(const MapViewLookAtViewpointRequest& request, OGLMapView& view) {
  std::string said;
  StopFollowing(view);
  if (request.hasLocation()) {
    const Location place = request.getLocation();
    m_engine.LookAt(view.m_view, place.getLatitude(), place.getLongitude(),
                    static_cast<float>(std::fmod(request.getHeading(), 360)));
    said = join("LookAt: ", place.getLatitude(), ',', place.getLongitude(), ',',
                request.hasHeading(), ';');
  }
  logFor(request, ' ', said);
}

void MapViews::handle(const MapViewLookAtRegionRequest& request, OGLMapView& view) {
  if (!request.hasLocation() || !request.hasLatitudeDelta() || !request.hasLongitudeDelta())
    return logFor(request, " Bad parameters.");
  StopFollowing(view);
  const double latitude = request.getLocation().getLatitude();
  const double longitude = request.getLocation().getLongitude();
  const double up = request.getLatitudeDelta() / 2, across = request.getLongitudeDelta() / 2;
  const Box box{latitude + up, longitude - across, latitude - up, longitude + across};

  // The preferred zoom is a limit: the least when high ones are preferred, else the greatest.
  const float limit = request.getPreferredZoomLevel();
  float zoom = limit;
  double centreLatitude = 0, centreLongitude = 0;
  // The engine measures before it turns the view.
  const auto [x, y, width, height] = FittingRect(view, m_engine.GetOrientation(view.m_view));
  if (request.hasPreferHighZoom() &&
      m_engine.CalcRegion(view.m_view, box.north, box.west, box.south, box.east, x, y, width,
                          height, zoom, centreLatitude, centreLongitude, false) &&
      request.getPreferHighZoom() != (zoom > limit)) {
    m_engine.SetZoomLevel(view.m_view, limit);
    m_engine.LookAt(view.m_view, centreLatitude, centreLongitude, 0);
  } else {
    LookAtRegion(view, box);
  }
  logFor(request, "  Center ", std::fixed, latitude, ',', longitude, " Span ",
         request.getLatitudeDelta(), ',', request.getLongitudeDelta());
}

void MapViews::handle(const MapViewLookAtRoutesRequest& request, OGLMapView& view) {
  std::string said = takeMargin(request, view);
  StopFollowing(view);
  if (request.routeNamesCount() > 0) {
    std::list<std::string> names;
    said += " routes: ";
    for (int index = 0; index < request.routeNamesCount(); ++index)
      said += names.emplace_back(request.getRouteNames(index)) + ",";
    if (view.m_routeIds.empty()) ShowRoutes(view, {});  // it has not loaded any
    const auto [x, y, width, height] = FittingRect(view, view.m_orientation);
    m_engine.ShowRegionForRoutes(view.m_view, names, x, y, width, height);
    said += join("; orientation: ", view.m_orientation, "; width: ", width + 2 * x,
                 " height:", height + 2 * y, "; ShowRegionForRoutes(): ", x, ',', y, ',', width,
                 ',', height, ';');
  }
  logFor(request, ' ', said);
}

void MapViews::handle(const MapViewLookAtAnnotationsRequest& request, OGLMapView& view) {
  std::string said = takeMargin(request, view);
  StopFollowing(view);
  const auto find = [&](const std::string& name) -> const AnnotationDetail* {
    const auto found = view.m_annotations.find(name);
    if (found == view.m_annotations.end()) return nullptr;
    if (found->second.m_zorder == vehicleZorder && m_preferences.m_vehicleLocation.hasLatitude()) {
      found->second.m_latitude = m_preferences.m_vehicleLocation.getLatitude();
      found->second.m_longitude = m_preferences.m_vehicleLocation.getLongitude();
    }
    return &found->second;
  };
  std::optional<Box> box;
  const auto include = [&](double latitude, double longitude) {
    const Box old = box.value_or(Box{latitude, longitude, latitude, longitude});
    box = {std::max(old.north, latitude), std::min(old.west, longitude),
           std::min(old.south, latitude), std::max(old.east, longitude)};
  };

  const auto* centre =
      request.hasCenterAnnotationName() ? find(request.getCenterAnnotationName()) : nullptr;
  if (request.annotationNamesCount() > 0) {
    said += " annotations: ";
    if (centre) include(centre->m_latitude, centre->m_longitude);
  }
  for (int index = 0; index < request.annotationNamesCount(); ++index) {
    const AnnotationDetail* record = find(request.getAnnotationNames(index));
    if (!record) continue;
    include(record->m_latitude, record->m_longitude);
    if (centre)  // its mirror image keeps the centre in the middle
      include(2 * centre->m_latitude - record->m_latitude,
              2 * centre->m_longitude - record->m_longitude);
    said += request.getAnnotationNames(index) + ",";
  }
  if (box) {
    LookAtRegion(view, *box);
    said += join(";lookAtRegion(): ", box->north, ", ", box->west, ',', box->south, ',', box->east,
                 ';');
  }
  logFor(request, ' ', said);
}

void MapViews::handle(const MapViewFollowVehicleRequest& request, OGLMapView& view) {
  view.m_followVehicle = true;
  m_engine.SetInteractionMode(view.m_view, eInteractionMode_FollowVehicle);
  takeMargin(request, view);
  logFor(request);
}

void MapViews::PlaceDeviationIndicator(const std::optional<Location>& place) {
  for (auto& [name, view] : m_views) {
    view.m_isIndicatorPlaced = place.has_value();
    if (place) {
      m_engine.SetDouble(view.m_view, eParameterDouble_AdiLatitude, place->getLatitude());
      m_engine.SetDouble(view.m_view, eParameterDouble_AdiLongitude, place->getLongitude());
    }
    m_engine.SetBool(view.m_view, eParameterBool_ShowAdi,
                     view.m_showAutoDeviationIndicator && view.m_isIndicatorPlaced);
  }
}

void MapViews::EndTrip() {
  PlaceDeviationIndicator(std::nullopt);
  // Else those that were asked for would show on the next trip too.
  for (const auto& [name, view] : m_views) m_engine.DisableAllTurnArrows(view.m_view);
}

void MapViews::FrameDeviationIndicator() {
  const double latitude = m_preferences.m_vehicleLocation.getLatitude();
  const double longitude = m_preferences.m_vehicleLocation.getLongitude();
  for (const auto& [name, view] : m_views) {
    double adiLatitude = 0, adiLongitude = 0;
    if (!view.m_followVehicle || !view.m_showAutoDeviationIndicator ||
        !view.m_frameAutoDeviationIndicator || !view.m_isIndicatorPlaced ||
        !m_engine.GetDouble(view.m_view, eParameterDouble_AdiLatitude, adiLatitude) ||
        !m_engine.GetDouble(view.m_view, eParameterDouble_AdiLongitude, adiLongitude))
      continue;
    const double up = std::abs(adiLatitude - latitude), across = std::abs(adiLongitude - longitude);
    LookAtRegion(view, {latitude + up, longitude - across, latitude - up, longitude + across});
  }
}

template <typename Request>
void MapViews::ZoomBy(float levels, const Request& request, OGLMapView& view) {
  logFor(request, "  old zoom: ", m_engine.GetZoomLevel(view.m_view));
  m_engine.ZoomBy(view.m_view, levels);
  view.m_frameAutoDeviationIndicator = false;
}

void MapViews::handle(const MapViewZoomInRequest& request, OGLMapView& view) {
  ZoomBy(-1, request, view);
}
void MapViews::handle(const MapViewZoomOutRequest& request, OGLMapView& view) {
  ZoomBy(1, request, view);
}

void MapViews::handle(const MapViewProjectionRequest& request, OGLMapView& view) {
  if (request.pointsCount() == 0) return;
  MapViewProjectionResponse response;
  response.setViewName(request.getViewName());
  std::string said;
  for (const MapViewScreenPoint& point : request.allPoints()) {
    const int64_t x = int64_t{point.getX()} - view.m_rect.x;
    const int64_t y = int64_t{view.m_rect.y} + view.m_rect.height - point.getY();
    if (x < 0 || y < 0) continue;  // the engine knows no pixel left of the view or above it
    const auto place =
        m_engine.GetLatLon(view.m_view, static_cast<uint32_t>(x), static_cast<uint32_t>(y));
    if (!place) continue;
    response.appendPoints(point)
        .addLocations()
        .setLatitude(place->Latitude())
        .setLongitude(place->Longitude());
    said += join(point.getX(), ',', point.getY(), " - ", std::fixed, place->Latitude(), ',',
                 place->Longitude(), "; ");
  }
  logFor(request, " result:", said);
  EventManager::EventBus::getMain()->broadcast(response);
}

}  // namespace Qz::MapEngine
