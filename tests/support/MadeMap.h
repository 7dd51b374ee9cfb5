#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "renderer/proxies/NullProxyFactory.h"
#include "renderer/proxies/QzMapResource.h"
#include "support/Picture.h"

class QzMapTileId;

namespace support {

class Resources;

// A place on a made map: metres east and north of its middle, which lies at 10 N, 20 E.
struct Spot {
  static Spot of(double latitude, double longitude);
  double latitude() const;
  double longitude() const;

  double east = 0, north = 0;
};
using Line = std::vector<Spot>;

// Every source of an engine, answering at once from lists that a test fills. Lines and areas are
// cut at the tiles' borders, as a server does it, and are the same at every zoom. Styles are keys
// of the view's settings; that of a road, an area or a route lacks its group, as in "street".
// The lists must not change while another thread builds.
class MadeMap : public NullProxyFactory, public std::enable_shared_from_this<MadeMap> {
 public:
  struct Road {
    std::string style;
    Line line;
    std::string trafficId{};  // of its right side
  };
  struct Area {
    std::string style;
    std::vector<Line> rings;
  };
  struct Label {
    std::string text;
    std::string style2D, style3D;
    Line line;  // or one spot
  };
  struct Icon {
    std::string style;
    Spot spot;
    std::string text{};
    int64_t id = 0;  // of its pickable
  };
  struct Route {
    std::string name, style;
    std::vector<Line> segments;  // a turn arrow lies where one meets the next
  };
  // A box that stands on the ground; its sizes are metres.
  struct Building {
    Spot spot;
    float side, height;
    Rgba color;
  };

  MadeMap();

  std::vector<Road> roads;
  std::vector<Line> oneWayArrows;  // each from its first spot to its last
  std::vector<Area> areas;
  std::vector<Label> labels;
  std::vector<Icon> icons;
  std::vector<Route> routes;
  std::map<std::string, std::string> traffic;  // the level, by traffic id
  std::vector<Icon> incidents;
  std::vector<Building> buildings;
  std::function<Rgba(Spot)> imagery;    // of every kind of raster
  std::function<double(Spot)> heights;  // in metres, from -80 to 4,400
  // Tiles whose roads and areas never come.
  std::function<bool(const QzMapTileId&)> isLost = [](const auto&) { return false; };

  const std::shared_ptr<Resources> resources;  // see RendererProxies.h
  std::shared_ptr<IQzMapGlyphProxy> font;      // blocks, unless replaced before an engine is made
  std::atomic<int> tileRequests = 0;           // of any kind, so far

  IQzMapResourceProxyPtr GetResourceProxy() override;
  std::shared_ptr<IQzMapGlyphProxy> GetGlyphProxy() override { return font; }
  std::shared_ptr<IQzMapRouteProxy> GetRouteProxy() override;
  std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() override;
  std::shared_ptr<IQzMapTrafficProxy> GetTrafficProxy() override;
  std::shared_ptr<IQzMapLandmarkProxy> GetLandmarkProxy() override;
  std::shared_ptr<IQzMapRasterTileProxy> GetRasterTileProxy() override;
};

// A model of a box in one colour, for IQzMapEngine::AddModel, and a PNG file of one colour.
QzMapResource boxModel(float side, float height, Rgba color);
std::string imageFile(Rgba color);

}  // namespace support
