/*
 * Layers the settings, builds an engine with one view over a made map, and drives it frame by
 * frame. The device comes from the base class, the map content from the shared data. Time moves on
 * only as frame() is told, and settle() repeats it until the picture rests. Colours are read from
 * the surface, so draw before asking for them.
 */
#include "support/DrawnMap.h"

#include <cmath>

#include "renderer/config/QzMapClock.h"

namespace support {
namespace {

// Culling looks at everything in each frame, so that few frames settle a picture.
constexpr const char* quietView = R"({
  "view": {"default_lat": 10, "default_lon": 20, "default_zoom": 1, "default_blend_time": 0,
           "defaults": {"show_car": false, "show_adi": false, "show_map_scale": false,
                        "show_sky": false}},
  "cull": {"culls_per_second": 1000, "adds_per_second": 5000},
  "text": {"flat_label_rebuild_frame_delay": 2}})";
constexpr const char* hastyEngine = R"({
  "texture_load_speed": 100, "hardcodes": {"text": {"glyph_loads_per_frame": 100}}})";

std::vector<char> bytesOf(std::string_view text) { return {text.begin(), text.end()}; }

// The test's own json is added last, so that it can override the hasty settings.
IQzMapEnginePtr makeEngine(const Qz::Graphics::RenderInterfacePtr& device,
                           const std::shared_ptr<MadeMap>& data, const std::string& json) {
  const auto conf = IQzMapEngine::GetDefaultEngineConfig();
  IQzMapEngine::AddConfig(conf, bytesOf(hastyEngine));
  IQzMapEngine::AddConfig(conf, bytesOf(json));
  return IQzMapEngine::CreateMapEngine(device, data, conf);
}

IQzMapEngine::ConfPtr makeConf(IQzMapEngine& engine, const std::string& json) {
  auto conf = engine.GetDefaultConfig();
  engine.AddConfig(conf, bytesOf(quietView));
  engine.AddConfig(conf, bytesOf(json));
  return conf;
}

}  // namespace

// Members are built in the order in which the header declares them. The engine needs data, conf
// needs the engine, and the view needs both, so that order must stay.
DrawnMap::DrawnMap(const Setup& setup)
    : Drawing(setup.width, setup.height),
      data(std::make_shared<MadeMap>()),
      engine(makeEngine(device, data, setup.engineJson)),
      conf(makeConf(*engine, setup.viewJson)),
      view(engine->CreateView(conf, 0, 0, setup.width, setup.height, 160, 1)) {
  engine->SetRenderingMode(view, eRenderingMode_2DNorthUp);
  engine->Notify(view, eEvent_ReloadRoutes);
}

void DrawnMap::frame(int count, float seconds) {
  for (; count > 0; --count) {
    QzMapClock::advance(std::chrono::duration<double>(seconds));
    engine->UpdateAndRenderAndBuild(seconds);
  }
}

// Six quiet frames in a row end the loop, 1.5 s at 0.25 s each; a restless one starts the count
// anew. After 400 frames the test fails, but still gets the last picture.
Picture DrawnMap::settle() {
  constexpr int mostFrames = 400, quietFramesWanted = 6;
  Picture last;
  for (int frames = 0, quietFrames = 0; quietFrames < quietFramesWanted; ++frames) {
    if (frames == mostFrames) {
      ADD_FAILURE() << "The picture does not settle.";
      break;
    }
    // A frame that asks for tiles is not quiet even if its picture stays the same, since their
    // content may show only later.
    const int requests = data->tileRequests;
    frame(1, 0.25f);
    IQzMapEngine::EngineState state;
    engine->GetViewState(view, state);
    const Picture before = std::exchange(last, picture());
    const bool changed = before != last || requests != data->tileRequests;
    quietFrames = changed || state.animating || !state.sceneComplete ? 0 : quietFrames + 1;
  }
  return last;
}

void DrawnMap::lookAt(Spot spot, float zoom, float heading) {
  engine->LookAt(view, spot.latitude(), spot.longitude(), heading);
  engine->SetZoomLevel(view, zoom);
}

void DrawnMap::placeVehicle(Spot spot, float heading, uint32_t accuracyMeters) {
  engine->SetVehiclePosition(spot.latitude(), spot.longitude(), heading, accuracyMeters);
}

// Looks for the nearest pixel on ever finer grids.
DrawnMap::Pixel DrawnMap::pixelOf(Spot spot) const {
  Pixel best{width() / 2, height() / 2};
  double bestMeters = HUGE_VAL;
  // For 256 pixels the step starts at 32, so that the 9 by 9 points reach 128 pixels each way from
  // the middle. Each round halves the step around the best pixel so far, down to 1.
  for (int step = std::max(width(), height()) / 8;; step /= 2) {
    const Pixel around = best;
    for (int i = 0; i < 81; ++i) {
      const Pixel pixel{std::clamp(around.x + (i % 9 - 4) * step, 0, width() - 1),
                        std::clamp(around.y + (i / 9 - 4) * step, 0, height() - 1)};
      const auto ground = engine->GetLatLon(view, pixel.x, pixel.y);
      // If no pixel shows ground, the middle of the surface is returned.
      if (!ground) continue;
      const Spot seen = Spot::of(ground->Latitude(), ground->Longitude());
      const double meters = std::hypot(seen.east - spot.east, seen.north - spot.north);
      if (meters < bestMeters) std::tie(best, bestMeters) = std::pair(pixel, meters);
    }
    if (step <= 1) return best;
  }
}

Rgba DrawnMap::colorAt(Spot spot) const {
  const Pixel pixel = pixelOf(spot);
  return picture().at(pixel.x, pixel.y);
}

IQzMapEngine::GraphicPtr DrawnMap::graphic(Rgba color) const {
  // The engine gets a bare pointer to 4 by 4 pixels, so Rgba must lie in memory without gaps, red
  // first.
  const std::vector<Rgba> pixels(16, color);
  return engine->AddAnnotationGraphic(&pixels[0].red, 4, 4);
}

}  // namespace support
