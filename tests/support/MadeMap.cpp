/*
 * Answers the renderer's requests for tiles, routes and resources out of a MadeMap in memory. Each
 * proxy getter wraps the map or its resources in a new source object. A tile source counts the
 * request and calls the fill() for its type, which writes the content and sets the result before
 * the call returns, unless the map counts a vector tile as lost. Cell decides what belongs to a
 * tile: lines and rings are cut at its borders, while icons, arrows and buildings go whole to the
 * tile that holds their spot. Spots are metres east and north of one fixed middle.
 */
#include "support/MadeMap.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "geometry/Angle.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/features/QzMapLandmarkData.h"
#include "renderer/features/QzMapRouteData.h"
#include "renderer/features/QzMapVectorData.h"
#include "renderer/models/QzMapModelData.pb.h"
#include "renderer/proxies/QzMapRasterTileData.h"
#include "support/RendererProxies.h"

namespace support {
namespace {

using namespace Qz::math;

// The default view in DrawnMap.cpp has the same latitude and longitude, so that {0, 0} lies in the
// middle of the picture.
constexpr double middleLatitude = 10, middleLongitude = 20;
constexpr double metersPerDegree = 111319.5;
// A degree of longitude counts as about 109628 m everywhere, its length at latitude 10. With one
// scale for the whole map, Spot::of and longitude() undo each other.
const double metersPerDegreeEast = metersPerDegree * std::cos(toRadians(middleLatitude));

Spot between(Spot a, Spot b, double share) {
  return {std::lerp(a.east, b.east, share), std::lerp(a.north, b.north, share)};
}

// The ground of one tile.
struct Cell {
  explicit Cell(const QzMapTileId& id) {
    const double x = id.GlobalX(), y = id.GlobalY(), side = id.TileSize();
    low = Spot::of(globalToLat(y), globalToLon(x));
    high = Spot::of(globalToLat(y + side), globalToLon(x + side));
  }

  // How far a spot lies inside one of the four borders.
  double depth(Spot spot, int border) const {
    // The borders are 0 west, 1 south, 2 east and 3 north; beyond a border the depth is negative.
    // It changes evenly along a straight line, which lets the cutting below find crossings by
    // proportion.
    return std::array{spot.east - low.east, spot.north - low.north, high.east - spot.east,
                      high.north - spot.north}[border];
  }
  // West and south borders belong to the tile, east and north ones do not. A spot on a border
  // between two tiles is thus drawn by one of them, not by both.
  bool holds(Spot spot) const {
    return depth(spot, 0) >= 0 && depth(spot, 1) >= 0 && depth(spot, 2) > 0 && depth(spot, 3) > 0;
  }

  // Gives the parts of a line inside the tile, as one piece for each stretch without a gap. A line
  // of one spot comes back whole or not at all, and an empty line gives no pieces.
  std::vector<Line> cutLine(const Line& line) const {
    if (line.size() == 1) return std::vector<Line>(holds(line[0]), line);
    std::vector<Line> pieces;
    bool goesOn = false;
    for (size_t i = 1; i < line.size(); ++i) {
      double from = 0, to = 1;
      for (int border = 0; border < 4; ++border) {
        const double a = depth(line[i - 1], border), b = depth(line[i], border);
        // From and to are the shares of the segment where it enters and leaves. With depths of -10
        // and 30 it enters at -10 / -40 = 0.25. If both ends lie beyond one border, from becomes 1
        // and to 0, so nothing is left.
        if (a < 0) from = std::max(from, b < 0 ? 1 : a / (a - b));
        if (b < 0) to = std::min(to, a < 0 ? 0 : a / (a - b));
      }
      // A segment that follows on from an unbroken one adds only its end, so that the joint is not
      // doubled.
      if (from < to && !goesOn) pieces.push_back({between(line[i - 1], line[i], from)});
      if (from < to) pieces.back().push_back(between(line[i - 1], line[i], to));
      goesOn = from < to && to == 1;
    }
    return pieces;
  }

  // Cuts the ring at one border after the other, each time taking the result of the cut before. A
  // ring wholly outside ends up empty. One that leaves the tile and returns stays a single ring,
  // its parts joined along the border.
  Line cutRing(Line ring) const {
    for (int border = 0; border < 4; ++border) {
      Line kept;
      for (size_t i = 0; i < ring.size(); ++i) {
        // The last spot is followed by the first, so a ring need not repeat its start.
        const Spot from = ring[i], to = ring[(i + 1) % ring.size()];
        const double a = depth(from, border), b = depth(to, border);
        if (a >= 0) kept.push_back(from);
        if ((a < 0) != (b < 0)) kept.push_back(between(from, to, a / (a - b)));
      }
      ring = std::move(kept);
    }
    return ring;
  }

  Spot low, high;
};

template <class Request>
void addPoints(Request& request, void (Request::*add)(double, double, double), const Line& line) {
  for (const Spot spot : line) (request.*add)(spot.latitude(), spot.longitude(), 0);
}

constexpr eQzMapLayer placeLayer = 0;

// A given layer replaces that of the style, but a style that starts with "poi_annotations." goes
// to the place layer even then, so the order of the two checks matters. The tile id must have a
// zoom, which is read without a check.
void addIcons(QzMapAnnotationData& request, const std::vector<MadeMap::Icon>& icons,
              std::optional<eQzMapLayer> layer) {
  const QzMapTileId id = request.GetTileId();
  const Cell cell(id);
  for (const MadeMap::Icon& icon : icons) {
    if (!cell.holds(icon.spot)) continue;
    QzMapAnnotationParams params = request.GetDefaultAnnotationParams(icon.style, *id.GetZoom());
    params.SetLatitudeLongitude(icon.spot.latitude(), icon.spot.longitude());
    params.SetText(icon.text);
    if (layer) params.SetAnnotationLayer(*layer);
    if (icon.style.starts_with("poi_annotations.")) params.SetAnnotationLayer(placeLayer);
    request.CreateAnnotation(params, std::make_shared<QzMapPickable>(icon.id));
  }
}

// The rows run from the top.
std::string pngFile(uint32_t side, uint32_t format, const void* pixels) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = image.height = side;
  image.format = format;
  // This is only an upper bound for the memory. Writing sets the size to the bytes really used,
  // and the rest is cut off.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::string file(size, 0);
  png_image_write_to_memory(&image, file.data(), &size, 0, pixels, 0, nullptr);
  return file.substr(0, size);
}

// Four walls and a roof around the origin, as triangles that face outwards; z is up.
std::vector<Point3f> boxCorners(float side, float height) {
  const float r = side / 2;
  // Counterclockwise seen from above, which makes the walls and the roof below face outwards. The
  // index wraps at 4, so that the last wall ends at the first corner. There is no floor, which
  // leaves 4 * 6 + 6 = 30 corners.
  const Point2f ground[] = {{-r, -r}, {r, -r}, {r, r}, {-r, r}};
  const auto corner = [&](int i, float z) {
    return Point3f(ground[i % 4].x(), ground[i % 4].y(), z);
  };
  std::vector<Point3f> corners;
  for (int i = 0; i < 4; ++i)
    corners.insert(corners.end(), {corner(i, 0), corner(i + 1, 0), corner(i + 1, height),
                                   corner(i, 0), corner(i + 1, height), corner(i, height)});
  for (const int i : {0, 1, 2, 0, 2, 3}) corners.push_back(corner(i, height));
  return corners;
}

void fill(const MadeMap& map, QzMapVectorData& request) {
  // A lost tile gets no result at all, not even a failure, so its request stays open.
  if (map.isLost(request.GetTileId())) return;
  const Cell cell(request.GetTileId());
  for (const MadeMap::Road& road : map.roads) {
    for (const Line& piece : cell.cutLine(road.line)) {
      request.NewEdge("", road.style);
      addPoints(request, &QzMapVectorData::AddEdgePoint, piece);
      // The range counts the points of this piece, not of the whole road: 0 to 2 for three points.
      // The level for the id comes from the traffic request.
      if (!road.trafficId.empty()) request.AddRightTraffic(road.trafficId, 0, piece.size() - 1);
    }
  }
  for (const Line& arrow : map.oneWayArrows)
    if (cell.holds(arrow.front()))
      request.NewArrow(arrow.front().latitude(), arrow.front().longitude(), 0,
                       arrow.back().latitude(), arrow.back().longitude(), 0, ArrowStyleFull);
  for (const MadeMap::Area& area : map.areas) {
    // The first ring decides whether the area touches the tile, and there must be one. Later rings
    // may still be cut down to contours without points.
    if (cell.cutRing(area.rings.at(0)).empty()) continue;
    request.NewPolygon("", area.style);
    for (const Line& ring : area.rings) {
      request.NewContour();
      addPoints(request, &QzMapVectorData::AddPolygonPoint, cell.cutRing(ring));
    }
  }
  for (const MadeMap::Label& label : map.labels) {
    for (const Line& piece : cell.cutLine(label.line)) {
      request.NewLabel(label.text, label.style2D, label.style3D);
      addPoints(request, &QzMapVectorData::AddLabelPoint, piece);
    }
  }
  addIcons(request, map.icons, std::nullopt);
  request.SetRequestResult(eQzMapRequestResult_Complete);
}

void fill(const MadeMap& map, QzMapTrafficData& request) {
  constexpr eQzMapLayer incidentLayer = 2;
  // Flows are matched to roads by id, so every tile gets them all.
  for (const auto& [id, level] : map.traffic) request.NewTrafficFlow(id, level);
  request.ClearAnnotationLayer(incidentLayer);
  addIcons(request, map.incidents, incidentLayer);
  request.SetRequestResult(eQzMapRequestResult_Complete);
}

void fill(const MadeMap& map, QzMapLandmarkData& request) {
  const Cell cell(request.GetTileId());
  const float unitsPerMeter = metersToGlobalAtLat(1, middleLatitude);
  bool any = false;
  for (size_t id = 0; id < map.buildings.size(); ++id) {
    const auto& [spot, side, height, color] = map.buildings[id];
    if (!cell.holds(spot)) continue;
    // A building that the request already has is not built again but still counts as found. Its id
    // is its place in the list, so removing an earlier one changes the ids of those after it.
    if (!request.IsLandmarksExist(int64_t(id))) {
      request.NewLandmarks(int64_t(id));
      request.NewModel("", spot.latitude(), spot.longitude(), 0, "");
      // All corners take the middle of the texture, which has a single colour.
      for (const Point3f& p : boxCorners(side * unitsPerMeter, height * unitsPerMeter))
        request.AddVertex(p.x(), p.y(), p.z(), 0.5f, 0.5f);
      const auto image = QzMapResource::CopyOf(imageFile(color));
      request.AddTexture(image.data, image.size);
    }
    request.SetRequestResult(eQzMapRequestResult_Complete);
    any = true;
  }
  if (!any) request.SetRequestResult(eQzMapRequestResult_NotFound);
}

void fill(const MadeMap& map, QzMapRasterTileData& request) {
  constexpr int side = 64;
  const bool ofHeights = request.GetProviderType() == QzMapRasterTileData::eHeightmap;
  if (ofHeights ? !map.heights : !map.imagery)
    return request.SetRequestResult(eQzMapRequestResult_NotFound);

  const Cell cell(request.GetTileId());
  std::vector<uint8_t> pixels;
  for (int i = 0; i < side * side; ++i) {
    // Heights are shared with the neighbours along the borders, colours are not.
    const auto share = [&](int index) {
      // Of 64 heights the first has share 0 and the last 63 / 63 = 1, right on the borders.
      // Colours are taken at pixel centres, from 0.5 / 64 on.
      return ofHeights ? index / (side - 1.0) : (index + 0.5) / side;
    };
    const Spot spot{std::lerp(cell.low.east, cell.high.east, share(i % side)),
                    std::lerp(cell.high.north, cell.low.north, share(i / side))};
    if (ofHeights) {
      // Height 0 gives 80 / 4492 * 65536 = 1167, stored high byte first as 4 and 143 in the grey
      // and alpha channels. Only heights from -80 to just below 4412 fit into the 16 bits.
      const auto value = uint16_t((map.heights(spot) + 80) / 4492 * 65536);
      pixels.insert(pixels.end(), {uint8_t(value >> 8), uint8_t(value)});
    } else {
      const Rgba color = map.imagery(spot);
      pixels.insert(pixels.end(), {color.red, color.green, color.blue});
    }
  }
  const auto file = QzMapResource::CopyOf(
      pngFile(side, ofHeights ? PNG_FORMAT_GA : PNG_FORMAT_RGB, pixels.data()));
  double north = 0, east = 0, south = 0, west = 0;
  request.GetTileBounds(north, east, south, west);
  // The name links the bounds to the texture, so both calls must use the same one.
  request.AddRasterTile("whole", north, east, south, west);
  request.AddTexture("whole", file.data, file.size);
  request.SetRequestResult(eQzMapRequestResult_Complete);
}

template <class Interface, class Request>
struct TileSource : Interface {
  explicit TileSource(std::shared_ptr<MadeMap> from) : map(std::move(from)) {}
  void RequestTile(const std::shared_ptr<Request>& request) override {
    ++map->tileRequests;
    fill(*map, *request);
  }
  // Nothing is left to cancel, because RequestTile has done its work when it returns.
  void CancelRequest(const std::shared_ptr<Request>&) override {}

  const std::shared_ptr<MadeMap> map;
};

struct RasterSource : IQzMapRasterTileProxy {
  explicit RasterSource(std::shared_ptr<MadeMap> from) : map(std::move(from)) {}
  void RequestTile(const std::shared_ptr<QzMapRasterTileData>& request, int) override {
    ++map->tileRequests;
    fill(*map, *request);
  }
  void CancelRequest(const std::shared_ptr<QzMapRasterTileData>&) override {}
  bool SetTerrainGridResolution(eTerrainGridResolution) override { return true; }

  const std::shared_ptr<MadeMap> map;
};

struct RouteSource : IQzMapRouteProxy {
  explicit RouteSource(std::shared_ptr<MadeMap> from) : map(std::move(from)) {}
  void RequestRoute(const std::shared_ptr<QzMapRouteData>& request) override {
    RequestRoute("", request);
  }
  void RequestRoute(const std::string& name,
                    const std::shared_ptr<QzMapRouteData>& request) override {
    for (const MadeMap::Route& route : map->routes) {
      // An empty name asks for all routes. Routes are not cut into tiles and do not count in
      // tileRequests.
      if (!name.empty() && route.name != name) continue;
      request->NewRoute(route.name, route.style, "default");
      for (const Line& segment : route.segments) {
        request->NewSegment();
        request->NewEdge();
        addPoints(*request, &QzMapRouteData::AddPoint, segment);
      }
    }
    request->SetRequestResult(eQzMapRequestResult_Complete);
  }

  const std::shared_ptr<MadeMap> map;
};

// The same files for any number of threads.
struct LockedResources : IQzMapResourceProxy {
  explicit LockedResources(std::shared_ptr<Resources> from) : files(std::move(from)) {}
  bool RequestResourceSynchronously(const Resources::Request& request) override {
    const std::lock_guard lock(mutex);
    return files->RequestResourceSynchronously(request);
  }
  void RequestResource(const Resources::Request& request, int priority) override {
    const std::lock_guard lock(mutex);
    files->RequestResource(request, priority);
  }
  void CancelRequest(const Resources::Request& request) override {
    const std::lock_guard lock(mutex);
    files->CancelRequest(request);
  }

  // Shared by all instances, because each call of GetResourceProxy makes a new wrapper around the
  // same files. It is recursive so that a request made from within another on the same thread does
  // not block itself.
  static inline std::recursive_mutex mutex;
  const std::shared_ptr<Resources> files;
};

}  // namespace

// Latitude 10.001 lies 111.3 m north of the middle, longitude 20.001 about 109.6 m east.
Spot Spot::of(double latitude, double longitude) {
  return {(longitude - middleLongitude) * metersPerDegreeEast,
          (latitude - middleLatitude) * metersPerDegree};
}
double Spot::latitude() const { return middleLatitude + north / metersPerDegree; }
double Spot::longitude() const { return middleLongitude + east / metersPerDegreeEast; }

MadeMap::MadeMap()
    : resources(std::make_shared<Resources>()), font(std::make_shared<BlockFont>()) {}

IQzMapResourceProxyPtr MadeMap::GetResourceProxy() {
  return std::make_shared<LockedResources>(resources);
}
// Here and below, shared_from_this needs a map that a shared_ptr already owns. The sources then
// keep it alive.
std::shared_ptr<IQzMapRouteProxy> MadeMap::GetRouteProxy() {
  return std::make_shared<RouteSource>(shared_from_this());
}
std::shared_ptr<IQzMapVectorDataProxy> MadeMap::GetVectorDataProxy() {
  return std::make_shared<TileSource<IQzMapVectorDataProxy, QzMapVectorData>>(shared_from_this());
}
std::shared_ptr<IQzMapTrafficProxy> MadeMap::GetTrafficProxy() {
  return std::make_shared<TileSource<IQzMapTrafficProxy, QzMapTrafficData>>(shared_from_this());
}
std::shared_ptr<IQzMapLandmarkProxy> MadeMap::GetLandmarkProxy() {
  return std::make_shared<TileSource<IQzMapLandmarkProxy, QzMapLandmarkData>>(shared_from_this());
}
std::shared_ptr<IQzMapRasterTileProxy> MadeMap::GetRasterTileProxy() {
  return std::make_shared<RasterSource>(shared_from_this());
}

std::string imageFile(Rgba color) {
  // Two by two pixels, handed over as raw RGBA bytes, so Rgba must consist of just these four.
  const std::vector<Rgba> pixels(4, color);
  return pngFile(2, PNG_FORMAT_RGBA, pixels.data());
}

QzMapResource boxModel(float side, float height, Rgba color) {
  QzMapModelData::Data model;
  model.set_image(imageFile(color));
  // The corners go in as plain triangles, three vertices each, in the units of the arguments and
  // not scaled as the buildings are.
  for (const Point3f& corner : boxCorners(side, height)) {
    QzMapModelData::Vertex& vertex = *model.add_vertices();
    vertex.set_x(corner.x());
    vertex.set_y(corner.y());
    vertex.set_z(corner.z());
  }
  return QzMapResource::CopyOf(model.SerializeAsString());
}

}  // namespace support
