/*
 * Drives the map engine through its host interface and checks how settings merge, when commands
 * take effect, which handles stay valid and what happens with commands from several threads. Most
 * tests build a DrawnMap, which supplies an engine, a view, its configuration and made data.
 * Camera commands wait for the view's next update, so tests advance frames before they look at the
 * state. LogLines catches messages so that they can be counted. The glyph watchdog and the sky are
 * driven directly, without an engine.
 */
#include <atomic>
#include <thread>

#include "renderer/canvas/QzMapCanvasSky.h"
#include "renderer/engine/QzMapBinaryBlock.h"
#include "renderer/engine/QzMapEngine.h"
#include "renderer/engine/QzMapQueuedConf.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "renderer/tiles/QzMapRetryDelays.h"
#include "support/DrawnMap.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

using namespace support;
using namespace testing;
using View = IQzMapEngine::View;
using Bytes = IQzMapEngine::Bytes;

namespace {

// A vector of characters picks the overloads that take JSON text; a std::string would be taken for
// a file name.
std::vector<char> json(std::string_view text) { return {text.begin(), text.end()}; }

// A view that has had no update yet also passes the check in here, but its state comes back with
// valid set to false.
IQzMapEngine::EngineState stateOf(DrawnMap& map, const View* view = nullptr) {
  IQzMapEngine::EngineState state;
  EXPECT_TRUE(map.engine->GetViewState(view ? view : map.view, state));
  return state;
}

TEST(EngineSettings, AreMergedInOrderAndOnlyTheLastFileDecides) {
  const auto resources = std::make_shared<Resources>();
  resources->files["two"] = R"({"texture_load_speed": 2})";
  // Each call starts from a fresh configuration, so the value can only come from the defaults or
  // from these additions. A leading brace marks JSON text, anything else a file name.
  const auto process = [&](const std::vector<std::string>& additions) {
    const auto conf = std::make_shared<QzMapQueuedConf>();
    for (const std::string& addition : additions)
      addition[0] == '{' ? conf->QueueConfig(json(addition)) : conf->QueueConfig(addition);
    const bool loaded = conf->ProcessQueue(resources);
    return std::pair(loaded, *conf->GetParam<double>("texture_load_speed"));
  };
  const std::string one = R"({"texture_load_speed": 1})";
  EXPECT_THAT(process({}), Pair(true, 5));
  EXPECT_THAT(process({one, "two"}), Pair(true, 2));
  // The missing file does not count because "two" comes after it and loads. The text in `one` then
  // replaces 2 with 1, and the broken text changes neither the value nor the result.
  EXPECT_THAT(process({"missing", "two", one, "{broken"}), Pair(true, 1));
  // The last file is missing, so loading reports failure, yet the 2 merged before it stays in the
  // configuration.
  EXPECT_THAT(process({"two", "missing"}), Pair(false, 2));
}

TEST(EngineSettings, ReachTheProcessUnlessTheirFileIsMissing) {
  Drawing drawing;
  LogLines log;
  // Both results are read from process-wide state after the engine is made, so the second call
  // also shows that nothing of the first engine's settings stays behind.
  const auto make = [&](const char* file) {
    const auto proxies = std::make_shared<Proxies>();
    // Files are added by their bare name and looked up below "config/".
    proxies->resources->files["config/mine"] = R"({"mercator_table_size_kb": 64})";
    const auto conf = IQzMapEngine::GetDefaultEngineConfig();
    IQzMapEngine::AddConfig(conf, json(R"({"network": {"max_retry_delay_time": 12.9}})"));
    IQzMapEngine::AddConfig(conf, std::string(file));
    IQzMapEngine::CreateMapEngine(drawing.device, proxies, conf);
    return std::pair(Qz::math::isUsingMercatorTable(), QzMapRetryDelays::After(3));
  };
  // The limit of 12.9 gives a delay of 12. With the missing file the defaults hold for everything,
  // even for the network limit that was added as text, so the delay is 15 and the table is off.
  EXPECT_THAT(make("mine"), Pair(true, 12));
  EXPECT_THAT(make("missing"), Pair(false, 15));
  EXPECT_EQ(log.count("Unable to parse engine configuration, using defaults."), 1);
}

TEST(Engine, DrawsWithoutAnySourceAndWithBudgetsOfZero) {
  // Budgets of zero and below must not stop building for good: the road's colour at the origin
  // appears only if its geometry was built and drawn.
  DrawnMap map({.engineJson = R"({"hardcodes": {"max_vbo_vertex_per_frame": 0,
                                   "max_vbo_vertex": -1, "base_tile_size": 0}})"});
  map.data->roads.push_back({"highway", {{-100, 0}, {100, 0}}});
  map.settle();
  EXPECT_THAT(map.colorAt({0, 0}), looksLike({0xdf, 0xa8, 0}));

  // An engine without proxies and configuration has nothing to load. The calls below have no
  // expectations; getting through them is the test, also for a time step that is zero, negative,
  // not a number or huge.
  const auto bare = IQzMapEngine::CreateMapEngine(map.device, nullptr, nullptr);
  bare->CreateView(bare->GetDefaultConfig(), 0, 0, 0, 64, 160, 1);
  bare->Notify(eEvent_ReloadRoutes);
  for (const float seconds : {0.0f, -1.0f, NAN, 1e9f}) bare->UpdateAndRenderAndBuild(seconds);
}

TEST(Engine, NeverUsesAViewsNumberTwiceAndAnswersNeutrallyForAnUnknownOne) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  EXPECT_EQ(engine.CreateView(nullptr, 0, 0, 1, 1, 160, 1), nullptr);
  const View* gone = engine.CreateView(map.conf, 0, 0, 1, 1, 160, 1);
  EXPECT_TRUE(engine.DeleteView(gone));
  // A handle is a number and not an address. The refused call with a null configuration used none
  // up, so this view gets 2.
  EXPECT_EQ(uintptr_t(gone), 2u);
  // The next view gets 3 although 2 is free again, so an old handle cannot reach a newer view.
  EXPECT_EQ(uintptr_t(engine.CreateView(map.conf, 0, 0, 1, 1, 160, 1)), 3u);

  LogLines log;
  // Deleting or notifying an unknown view answers false without a message, unlike the calls below.
  EXPECT_FALSE(engine.DeleteView(gone) || engine.Notify(gone, eEvent_Reset));
  EXPECT_EQ(log.count(), 0);
  double number = 7;
  Bytes block{7};
  // Each of these calls logs the failed lookup exactly once, which is why the array's size is the
  // expected count. The outputs start at 7 to show that a failed call leaves them untouched.
  const bool answers[] = {engine.LookAt(gone, 1, 2, 3),
                          engine.GetDouble(gone, eParameterDouble_LodBias, number),
                          engine.SetZoomLevel(gone, 1, 2, 3, number, number),
                          engine.GetBinary(gone, eParameterBinary_Breadcrumbs, block),
                          engine.GetRenderingMode(gone) != eRenderingMode_Invalid,
                          engine.GetLatLon(gone, 0, 0).has_value(),
                          !engine.GetNearest(gone, 0, 0, 1).empty(),
                          engine.CreateAnnotation(gone, {}, nullptr, nullptr) != nullptr};
  EXPECT_THAT(answers, Each(false));
  EXPECT_EQ(log.count("QzMapEngine::ViewIdToCanvas(0x2): no such view"), int(std::size(answers)));
  EXPECT_EQ(number, 7);
  EXPECT_EQ(block, Bytes{7});

  // Default parameters are the exception: for an unknown view they are taken from the first valid
  // one, with a message.
  EXPECT_EQ(engine.GetDefaultAnnotationParams(gone, "annotations.default").GetIconWidth(), 40);
  EXPECT_EQ(log.count("Getting annotation params from first valid view"), 1);
}

TEST(Engine, RunsCommandsInOrderAtTheirViewsNextFrameAndNeverForADeletedView) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  const View* other = engine.CreateView(map.conf, 0, 0, 64, 64, 160, 1);
  EXPECT_FALSE(stateOf(map).valid);
  // Both zooms wait in the queue, and the later one must win, so 4 is expected below.
  for (const float zoom : {5.0f, 4.0f}) engine.SetZoomLevel(map.view, zoom);
  engine.SetZoomLevel(other, 6);
  engine.SetVehiclePosition(11, 21, 90, 0);
  // Getters answer from the last update, so the waiting zooms are not visible yet.
  EXPECT_EQ(engine.GetZoomLevel(map.view), 1);

  // Updating a single view runs its own commands only; the other view keeps its zoom until the
  // update of all views.
  engine.Update(map.view, 0.1f);
  EXPECT_EQ(engine.GetZoomLevel(map.view), 4);
  EXPECT_EQ(engine.GetZoomLevel(other), 1);
  engine.Update(0.1f);
  std::map<const View*, IQzMapEngine::EngineState> states;
  engine.GetEngineState(states);
  EXPECT_EQ(states.at(other).cameraZoom, 6);
  EXPECT_NEAR(states.at(other).vehicleLatitude, 11, 1e-4);
  EXPECT_EQ(states.at(map.view).renderingMode, eRenderingMode_2DNorthUp);

  LogLines log;
  // Two views exist when the bad event is sent, but one is deleted before the next update. A
  // single message shows that what waits for a deleted view is dropped.
  engine.Notify(eEvent(6));
  engine.DeleteView(other);
  engine.Update(-0.5f);
  EXPECT_EQ(log.count("invalid client event!"), 1);
  EXPECT_EQ(log.count("QzMapEngine::Update(-0.5): time is going backwards!"), 1);
}

TEST(Engine, SharesTilesWithinAConfigurationAndFreesThemWithIt) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  map.data->roads.push_back({"highway", {{-100, 0}, {100, 0}}});
  map.settle();
  const int requests = map.data->tileRequests;
  const int64_t bytes = QzMapStatistics::Instance()->GPUVboFootprint();
  // The configuration is handed on with std::exchange so that the lambda keeps no reference.
  // Otherwise it would outlive the view during the last two frames, and its tiles could not be
  // freed there.
  const auto openAndClose = [&](IQzMapEngine::ConfPtr conf) {
    const View* view = engine.CreateView(std::exchange(conf, {}), 0, 0, 256, 256, 160, 1);
    engine.SetRenderingMode(view, eRenderingMode_2DNorthUp);
    map.frame(10);
    engine.DeleteView(view);
    map.frame(2);
    return map.data->tileRequests - requests;
  };
  // The first view has already loaded these tiles under the same configuration, so a second view
  // asks for none.
  EXPECT_EQ(openAndClose(map.conf), 0);

  auto own = engine.GetDefaultConfig();
  // The new view looks at the place where the first one loaded its tiles, so new requests come
  // from the separate configuration and not from a new place.
  engine.AddConfig(own, json(R"({"view": {"default_lat": 10, "default_lon": 20}})"));
  EXPECT_GT(openAndClose(std::move(own)), 0);
  EXPECT_EQ(QzMapStatistics::Instance()->GPUVboFootprint(), bytes);
}

TEST(Engine, ReadsAndWritesParameters) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  bool flag = false;
  double number = 0;
  for (const int outside : {-1, 35}) {
    EXPECT_FALSE(engine.GetBool(map.view, eParameterBool(outside), flag));
    EXPECT_FALSE(engine.SetBool(map.view, eParameterBool(outside), true));
    EXPECT_FALSE(engine.SetDouble(map.view, eParameterDouble(outside), 1));
  }
  EXPECT_TRUE(engine.SetDouble(map.view, eParameterDouble_LandmarkAlpha, 0.25));
  EXPECT_TRUE(engine.GetDouble(map.view, eParameterDouble_LandmarkAlpha, number));
  // The new value can be read without a frame in between, unlike a zoom.
  EXPECT_EQ(number, 0.25);

  constexpr auto tilts = eParameterDouble_Declination3D;
  IQzMapEngine::DoubleArray list;
  EXPECT_FALSE(engine.GetDouble(map.view, tilts, number));
  // The list has 17 entries, so index 17 is out of range and the call answers false. Entry 1 still
  // keeps its new -32, and entry 2 stays at -40: a refused list is not rolled back.
  EXPECT_FALSE(engine.SetDoubleArray(map.view, tilts, {{1, -32}, {17, 0}, {2, 0}}));
  EXPECT_TRUE(engine.GetDoubleArray(map.view, tilts, list));
  ASSERT_EQ(list.size(), 17u);
  EXPECT_THAT(std::span(list).subspan(1, 2), ElementsAre(Pair(1, -32), Pair(2, -40)));

  engine.SetRenderingMode(map.view, eRenderingMode_3D);
  map.frame(2);
  // The camera stands at zoom 1, so it takes the tilt from entry 1 of the list.
  EXPECT_EQ(stateOf(map).declination, -32);
  // A zoom that still waits does not undo a tilt that is set after it, in either form.
  engine.SetZoomLevel(map.view, 2);
  // Writing a single number to the list is allowed, though reading one is refused above. It sets
  // the tilt of the camera as it is now.
  EXPECT_TRUE(engine.SetDouble(map.view, tilts, -50));
  map.frame(2);
  EXPECT_EQ(stateOf(map).declination, -50);
  engine.SetZoomLevel(map.view, 3);
  // Index -1 is no entry of the list; it sets the current tilt, like the single number before.
  engine.SetDoubleArray(map.view, tilts, {{-1, -55}});
  map.frame(2);
  EXPECT_EQ(stateOf(map).declination, -55);

  engine.SetRenderingMode(map.view, eRenderingMode_2D);
  EXPECT_TRUE(engine.SetDouble(map.view, eParameterDouble_Declination2D, -80));
  map.frame();
  EXPECT_EQ(stateOf(map).declination, -80);
}

TEST(Engine, SwitchesOnWhatARasterTypeShows) {
  DrawnMap map;
  // The row is the raster type, and its numbers are the switches that must be on. The view is kept
  // from type to type, so a row also proves that the previous type's switches went off: 11 is on
  // for type 0 and off again for type 1.
  const std::vector<int> expected[] = {{11}, {},   {16},     {11, 23}, {}, {16, 24},
                                       {25}, {27}, {27, 28}, {},       {}};
  for (int type = 0; type <= 10; ++type) {
    map.engine->EnableRasterType(map.view, eRasterEnable(type));
    // A step of zero runs the waiting command without letting time pass.
    map.engine->Update(0);
    std::vector<int> on;
    for (const int parameter : {11, 16, 23, 24, 25, 27, 28})
      if (bool value = false;
          map.engine->GetBool(map.view, eParameterBool(parameter), value) && value)
        on.push_back(parameter);
    EXPECT_EQ(on, expected[type]) << type;
  }
}

TEST(Engine, CarriesBreadcrumbsFromOneViewToAnotherBehindTheirHeader) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  constexpr auto crumbs = eParameterBinary_Breadcrumbs;
  // The frame comes first because a block that was set, or a clearing, shows only after an update.
  const auto trailOf = [&](const View* view) {
    map.frame();
    Bytes block;
    EXPECT_TRUE(engine.GetBinary(view, crumbs, block));
    return block;
  };
  map.show(eParameterBool_RecordBreadcrumbs);
  // Eight fixed bytes open the block, and a view without a trail answers with just these.
  const Bytes block = trailOf(map.view), header{'A', 'A', 'R', 'D', 1, 0, 0, 0};
  ASSERT_GT(block.size(), header.size());

  const View* other = engine.CreateView(engine.GetDefaultConfig(), 0, 0, 64, 64, 160, 1);
  // Beginnings of 0 to 8 bytes are refused, so even the bare header is not accepted as input. The
  // second check raises one header byte in a block of full length; i = 8 wraps round to byte 0.
  for (size_t i = 0; i <= header.size(); ++i) {
    EXPECT_FALSE(engine.SetBinary(other, crumbs, Bytes(block.begin(), block.begin() + i)));
    Bytes changed = block;
    ++changed[i % header.size()];
    EXPECT_FALSE(engine.SetBinary(other, crumbs, changed));
  }
  // None of the refused blocks left a part of a trail behind.
  EXPECT_EQ(trailOf(other), header);
  EXPECT_TRUE(engine.SetBinary(other, crumbs, Bytes(block)));
  EXPECT_EQ(trailOf(other), block);
  engine.Notify(other, eEvent_ClearBreadcrumbs);
  EXPECT_EQ(trailOf(other), header);
}

TEST(Engine, OwnsGraphicsAndModelsOnceForEachHandle) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  // The same picture is added twice, and each handle counts for itself: removing the first must
  // leave the second usable.
  const auto first = engine.AddAnnotationGraphic("poi.png");
  const auto second = engine.AddAnnotationGraphic("poi.png");
  EXPECT_TRUE(engine.RemoveAnnotationGraphic(first));
  EXPECT_FALSE(engine.RemoveAnnotationGraphic(first));
  // The frame lets the removal take effect before the second handle is used.
  map.frame();
  EXPECT_NE(engine.Add2DAnnotation(map.view, 1, second, 0, 0, 8, 8), nullptr);
  for (const auto& empty :
       {engine.AddAnnotationGraphic(""), engine.AddAnnotationGraphic(nullptr, 1, 1),
        IQzMapEngine::GraphicPtr()}) {
    EXPECT_EQ(engine.Add2DAnnotation(map.view, 1, empty, 0, 0, 8, 8), nullptr);
    EXPECT_FALSE(engine.RemoveAnnotationGraphic(empty));
  }

  const auto model = engine.AddModel("vehicle.mod");
  // Models are looked up below "models/".
  EXPECT_THAT(map.data->resources->asked, Contains("models/vehicle.mod"));
  EXPECT_TRUE(engine.RemoveModel(model));
  EXPECT_FALSE(engine.RemoveModel(model));
  EXPECT_EQ(engine.AddModelAnnotation(map.view, 1, model, 10, 20, 0, nullptr), nullptr);
}

TEST(GlyphWatchdog, ClearsLabelsOnceInAShortageAndOnRequest) {
  QzMapGlyphWatchdog watchdog;
  // Below 8 unused slots is a shortage. 7 clears, 2 does not clear again, and a request during
  // that shortage is used up without effect. 8 ends the shortage, so 4 clears anew. With 100 slots
  // unused, a request alone clears.
  const struct {
    bool forced;
    uint32_t unusedSlots;
    bool clears;
  } frames[] = {{false, 8, false}, {false, 7, true}, {false, 2, false}, {true, 2, false},
                {false, 8, false}, {false, 4, true}, {false, 9, false}, {true, 100, true}};
  for (const auto& frame : frames) {
    if (frame.forced) watchdog.Force();
    EXPECT_EQ(watchdog.CheckGlyphSlotCount(frame.unusedSlots), frame.clears) << &frame - frames;
  }
}

TEST(CanvasSky, FollowsTheClockOnceAMinuteInBothDirections) {
  const auto conf = QzMapConf::DefaultView();
  QzMapCanvasSky sky(nullptr, *conf);
  for (const auto& [elevation, turbidity] :
       {std::pair(-0.25, 2.75), {-0.5, 2}, {0.3, 4}, {1.5, 2.4}})
    EXPECT_EQ(sky.Turbidity(elevation), turbidity);

  const auto sunAt = [&](int64_t seconds) {
    // A fixed instant keeps the result independent of the machine's clock.
    sky.Update(1'700'000'000 + seconds, 10, 20);
    return sky.Ephemeris().SunElevation();
  };
  const double first = sunAt(0);
  // A difference of exactly 60 seconds is still too small for a new calculation.
  EXPECT_EQ(sunAt(60), first);
  conf->SetParam("map.artificial_time", 40.0);
  // Equal arguments give two different answers here, so the artificial time adds up from update to
  // update: 40 stays within the minute, 80 goes beyond it.
  EXPECT_EQ(sunAt(0), first);
  EXPECT_NE(sunAt(0), first);
  conf->SetParam("map.artificial_time", 0.0);
  // Switching it off moves the clock back, and that must also bring a new calculation.
  EXPECT_EQ(sunAt(0), first);
}

TEST(Engine, TakesCommandsFromFourThreadsWhileFramesRunAndViewsComeAndGo) {
  DrawnMap map({.width = 64, .height = 64});
  IQzMapEngine& engine = *map.engine;
  map.data->roads.push_back({"highway", {{-900, 0}, {900, 50}}, "jam"});
  map.data->labels.push_back({"Park", "flat_labels.park", "billboard_labels.default", {{9, 9}}});
  map.data->routes.push_back({"home", "default", {{{-90, 0}, {0, 0}}, {{0, 0}, {0, 90}}}});
  map.data->traffic["jam"] = "CONGESTED";
  map.data->incidents.push_back({"traffic_annotation.default", {20, 0}});
  const QzMapResource box = boxModel(1, 1, red);
  LogLines quiet;

  // Holds the handle of a view that is replaced in each round. Other threads may read it just
  // before the view is deleted, so calls with a dead or null handle are part of the test.
  std::atomic<const View*> passing = nullptr;
  const std::function<void(int)> jobs[] = {
      [&](int i) {
        // In each third round the view gets a configuration of its own, so shared and separate
        // tiles both come and go.
        const auto conf = i % 3 ? map.conf : engine.GetDefaultConfig();
        engine.DeleteView(passing.exchange(engine.CreateView(conf, 0, 0, 32, 32, 160, 1)));
      },
      [&](int i) {
        map.placeVehicle({i * 5.0, 0}, float(i), 20);
        engine.LookAt(passing, 10, 20 + i * 1e-3, 0);
        engine.SetZoomLevel(map.view, float(i % 4));
        engine.HandleTouchEvent(passing, eTouchEvent(i % 3), i % 32, 9, 0);
        engine.SetDouble(map.view, eParameterDouble_VerticalOffset, i % 2 * 0.3);
        engine.SetDouble(passing, eParameterDouble_Declination3D, -40);
        // The switches are off in each eighth round and on otherwise.
        for (const auto parameter :
             {eParameterBool_ShowCar, eParameterBool_ShowMapScale, eParameterBool_ShowDebugInfo,
              eParameterBool_RecordBreadcrumbs})
          map.show(parameter, i % 8);
        // The range includes numbers that are no event, such as 6.
        engine.Notify(passing, eEvent(i % 12));
        engine.EnableAllTurnArrows(map.view);
      },
      [&](int i) {
        const View* view = i % 2 ? map.view : passing.load();
        auto params = engine.GetDefaultAnnotationParams(view, "annotations.default");
        params.SetAnnotationType(eQzMapAnnotationType(i % 6));
        params.SetAnnotationLayer(i % 7);
        params.SetStyle("screen_icon");
        const auto graphic = map.graphic(red);
        // Both handles are null when the view is already gone, and the calls below must bear that.
        for (const auto* annotation :
             {engine.CreateAnnotation(view, params, graphic, nullptr),
              engine.AddModelAnnotation(view, i % 7, engine.AddModel(box.data, box.size), 10, 20, 0,
                                        nullptr)}) {
          engine.SetAnnotationLocation(annotation, 10, 20, 0);
          if (i % 5 == 0) engine.HideAnnotation(annotation);
          if (i % 3 == 0) engine.RemoveAnnotation(view, annotation);
        }
        // The annotations that were not removed may still use this graphic.
        engine.RemoveAnnotationGraphic(graphic);
        engine.ClearAnnotationLayer(view, i % 11);
      },
      [&](int) {
        std::map<const View*, IQzMapEngine::EngineState> states;
        Bytes block;
        float zoom = engine.GetZoomLevel(passing);
        double latitude = 0, longitude = 0;
        engine.GetEngineState(states);
        engine.GetLatLon(passing, 9, 9);
        engine.CalcRegion(map.view, 11, 19, 9, 21, 0, 0, 9, 9, zoom, latitude, longitude, true);
        engine.GetBinary(map.view, eParameterBinary_Breadcrumbs, block);
        // Changes the configuration that the drawn view and most passing views are using at that
        // moment.
        engine.AddConfig(map.conf, json(R"({"view": {"ground_color": "#000000ff"}})"));
      },
      [&](int) { engine.Build(); }};

  // Each job runs once beside each frame. Relaxed, so that this orders nothing for the sanitizer.
  constexpr int frames = 36;
  std::atomic<int> frame = 0;
  {
    // The threads are joined at the end of this block, before anything they refer to is destroyed.
    std::vector<std::jthread> threads;
    // A reference to the array's element stays valid in the thread; a copy made by the loop would
    // end with its round.
    for (const auto& job : jobs)
      threads.emplace_back([&] {
        for (int i = 0; i < frames; ++i) {
          // Blocks only while the counter still equals i. A slow thread finds it further on and
          // catches up without waiting, so no round is lost.
          frame.wait(i, std::memory_order_relaxed);
          job(i);
        }
      });
    for (int i = 1; i <= frames; ++i) {
      frame.store(i, std::memory_order_relaxed);
      frame.notify_all();
      engine.UpdateAndRender(0.1f);
    }
  }
  // After the turmoil the engine must still carry out an ordinary command.
  map.lookAt({500, 0}, 2);
  map.frame(2);
  EXPECT_NEAR(stateOf(map).cameraLongitude, (Spot{500, 0}).longitude(), 1e-4);
}

}  // namespace
