#pragma once

#include <functional>
#include <string>

#include "renderer/engine/IQzMapEngine.h"
#include "support/Drawing.h"
#include "support/MadeMap.h"

namespace support {

// A whole engine that draws a made map, with one view that fills the surface. That starts flat,
// north up, on the map's middle at zoom 1, where a pixel is about two metres. Vehicle, line to the
// destination, scale bar and sky are switched off, and the camera moves without blending.
//
//   DrawnMap map;
//   map.data->roads.push_back({"street", {{-100, 0}, {100, 0}}});
//   const Picture picture = map.settle();
//   EXPECT_THAT(map.colorAt({0, 0}), looksLike(white));
class DrawnMap : public Drawing {
 public:
  struct Setup {
    int width = 256, height = 256;
    std::string viewJson = "{}", engineJson = "{}";  // merged over the built-in settings
  };
  struct Pixel {
    int x, y;
  };

  DrawnMap() : DrawnMap(Setup()) {}
  explicit DrawnMap(const Setup& setup);

  // Builds, updates and draws so many frames; each lets the renderer's clock move on.
  void frame(int count = 1, float seconds = 0.1f);
  // Frames until all is loaded, built and faded in, and the picture no longer changes.
  Picture settle();

  void show(eParameterBool parameter, bool shown = true) {
    engine->SetBool(view, parameter, shown);
  }
  // The heading counts only in the modes that leave it free.
  void lookAt(Spot spot, float zoom, float heading = 0);
  void placeVehicle(Spot spot, float heading = 0, uint32_t accuracyMeters = 0);
  // Where the last frame showed a spot, by GetLatLon; it must have been in view.
  Pixel pixelOf(Spot spot) const;
  Rgba colorAt(Spot spot) const;
  // A graphic of one colour.
  IQzMapEngine::GraphicPtr graphic(Rgba color) const;

  // Fill it before the first frame, or else notify the engine.
  const std::shared_ptr<MadeMap> data;
  const IQzMapEnginePtr engine;
  const IQzMapEngine::ConfPtr conf;
  const IQzMapEngine::View* const view;
};

}  // namespace support
