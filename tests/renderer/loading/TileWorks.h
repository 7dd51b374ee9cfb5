/*
 * Sets up working parts for making tiles over proxies whose requests the test answers itself. A
 * test fills a vector request with addRoad or addLabel and calls deliver to bring the finished
 * work through. The parts share one device, texture loader, glyph server and package queue. They
 * are created in the order of their declaration, so a part must stand below those that it is
 * given, and the constructor extends the view's configuration after all of them exist.
 */
#pragma once

#include <gmock/gmock.h>

#include "HeldRequests.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/features/QzMapVectorData.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/loading/QzMapTileFactory.h"
#include "renderer/packages/BoundingBoxDisplayConfig.h"
#include "renderer/routes/QzMapTileRouteProxy.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/text/QzMapGlyphServer.h"
#include "renderer/tiles/QzMapTile.h"
#include "renderer/tiles/QzMapTileBounds.h"
#include "support/Drawing.h"

// All that an engine has for making tiles, over sources that the test answers for.
struct TileWorks : testing::Test {
  // A place in a tile, by shares of its side from the south-western corner.
  struct Spot {
    Spot(const QzMapTileId& id, double east, double north)
        : lat(Qz::math::globalToLat(id.GlobalY() + north * id.TileSize())),
          lon(Qz::math::globalToLon(id.GlobalX() + east * id.TileSize())) {}
    double lat, lon;
  };

  // A winding road from west to east.
  static void addRoad(QzMapVectorData& request, int points = 2) {
    request.NewEdge("", "street");
    for (int i = 0; i < points; ++i) {
      // Needs at least two points, as one would divide zero by zero. With three, the shares are 0,
      // 0.5 and 1 to the east and 0.5, 0.501 and 0.5 to the north.
      const Spot spot(request.GetTileId(), double(i) / (points - 1), 0.5 + i % 2 * 0.001);
      request.AddEdgePoint(spot.lat, spot.lon, 0);
    }
  }
  static void addLabel(QzMapVectorData& request, const std::string& text,
                       const std::string& style2D, const std::string& style3D) {
    request.NewLabel(text, style2D, style3D);
    for (const double east : {0.0, 1.0}) {
      // The factor keeps the last point just inside the tile instead of on the border shared with
      // its eastern neighbour.
      const Spot spot(request.GetTileId(), east * 0.999, 0.5);
      request.AddLabelPoint(spot.lat, spot.lon, 0);
    }
  }

  TileWorks() {
    conf->ExtendFromJSON(R"({"test_label": {
      "default": {"style": "flat_feature", "font_face": "any", "font_size": 12, "render_size": 12},
      "sign": {"style": "billboard_label"}, "odd": {"style": "billboard_icon"}}})");
  }

  // The engine's share of a frame.
  void deliver() {
    glyphs->ProcessQueue();
    textures->Pump();
    // The budget is practically without limit, so packages that are ready need not wait for a
    // later call, while one of 500,000 vertices or more is dropped.
    QzMapDeliverPackages(*packages, UINT32_MAX, 500'000);
  }

  support::Drawing drawing;
  QzMapConfPtr engineConf = QzMapConf::DefaultEngine();
  QzMapConfPtr conf = QzMapConf::DefaultView();
  std::shared_ptr<HeldProxies> proxies = std::make_shared<HeldProxies>();
  QzMapTextureLoaderPtr textures =
      std::make_shared<QzMapTextureLoader>(drawing.device, proxies, engineConf);
  QzMapGlyphServerPtr glyphs =
      std::make_shared<QzMapGlyphServer>(proxies->font, textures, engineConf);
  QzMapRenderPackageQueuePtr packages = std::make_shared<QzMapRenderPackageQueue>();
  std::shared_ptr<QzMapStyleParamsFactory> styles = std::make_shared<QzMapStyleParamsFactory>(conf);
  QzMapTileRouteProxyPtr routes = std::make_shared<QzMapTileRouteProxy>(conf, 256);
  QzMapTileFactory factory{drawing.device, proxies, packages, glyphs, textures, 256, -1, {}};
};
