/*
 * Times how long QzMapViewingAlgorithm takes to choose a frame's tiles while the camera glides on.
 * MovingView shares one configuration and one graveyard among the renderer's parts, and each frame
 * is a call of move() and then of choose(). move() shifts the camera and fills the tiles that the
 * frame before left without data, so that choose() meets them as loaded. Only choose() is timed.
 */
#include <benchmark/benchmark.h>

#include "renderer/buffers/QzMapGraveyard.h"
#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/loading/QzMapViewingAlgorithm.h"
#include "renderer/packages/BoundingBoxDisplayConfig.h"
#include "renderer/proxies/NullProxyFactory.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

// One frame's choice of tiles for a tilted camera that moves on and on, with a cache that is full
// at 1,000 tiles, against one that is full at 100.
namespace {

using namespace Qz::math;

class MovingView {
 public:
  explicit MovingView(double capacity) {
    conf_->SetParam("view.cache.capacity_tiles", capacity);
    cameras_->SetZoom(1);
    for (int i = 0; i < 3; ++i) cameras_->Update(5, nullptr);
  }

  // With it comes the data of every tile that was asked for.
  void move() {
    DM5Position position = cameras_->GetLookAtPoint();
    position.SetX(position.X() + 40);
    cameras_->SetPosition(position);
    cameras_->Update(0.02f, nullptr);
    factory_.Build();
    graveyard_->Prune();
    viewing_.VisitTiles(fill);
  }
  void choose() {
    viewing_.InitForFrame(cameras_, styles_, loaded_, criteria_, 0, behavior_, ++frame_);
    viewing_.PruneTree();
  }
  uint32_t tiles() const { return viewing_.TilesTotal(); }

 private:
  static void fill(const QzMapTilePtr& tile) {
    // A tile that already has a size was filled in an earlier frame and is left alone.
    if (tile->SizeInBytes() != 0) return;
    QzMapGeometry<QzMapOffsetEdgeBuilder> roads;
    roads.vertices.resize(10);
    tile->SetOffsetEdgeRenderData(roads.Release(nullptr));
    tile->SetPolygonRenderData(QzMapGeometry<QzMapPolygonBuilder>().Release(nullptr));
    tile->m_trafficFlowsReceived = tile->m_trafficIncidentsReceived = QzMapTile::eTrafficNone;
    for (int32_t kind = 0; kind < eTileDataTypeEnd; ++kind)
      tile->SetTileDataState(eTileDataType(kind), QzMapTile::eLoaded);
  }

  // The members below are initialised in this order, and later ones use earlier ones: conf_ goes
  // into most of them, graveyard_ and factory_ into the cache of viewing_, and loaded_ into
  // criteria_.
  const QzMapConfPtr conf_ = QzMapConf::DefaultView();
  const std::shared_ptr<QzMapStyleParamsFactory> styles_ =
      std::make_shared<QzMapStyleParamsFactory>(conf_);
  const std::shared_ptr<QzMapCameraManager> cameras_ =
      std::make_shared<QzMapCameraManager>(conf_, 1280, 720, 160, 256);
  const std::shared_ptr<QzMapGraveyard> graveyard_ = std::make_shared<QzMapGraveyard>();
  const QzMapTileFactory factory_{
      nullptr, std::make_shared<NullProxyFactory>(), nullptr, nullptr, nullptr, 256, -1, {}};
  QzMapViewingAlgorithm viewing_{
      std::make_shared<QzMapTileCache>(factory_, graveyard_, conf_, nullptr), conf_, 256};
  const ViewBehaviorConfig behavior_{conf_};
  const eQzMapLoadedCriteria loaded_ =
      QzMapGetLoadedCriteria(ViewShowConfig(conf_), eRasterEnable_None, 1, 9, 9);
  const std::vector<eQzMapLoadedCriteria> criteria_ =
      QzMapCriteriaList(loaded_, eRasterEnable_None);
  uint64_t frame_ = 0;
};

void chooseTiles(benchmark::State& state, uint32_t capacity) {
  MovingView view(capacity);
  // Frames run untimed until the cache is full, so that the timed ones begin at capacity. The loop
  // ends only if the tile count can reach that number.
  while (view.tiles() < capacity) {
    view.move();
    view.choose();
  }
  for (auto _ : state) {
    // Moving and filling are the benchmark's own work and stay out of the measured time.
    state.PauseTiming();
    view.move();
    state.ResumeTiming();
    view.choose();
  }
  state.counters["tiles"] = view.tiles();
}

BENCHMARK_CAPTURE(chooseTiles, ours, 1000)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(chooseTiles, reference, 100)->Unit(benchmark::kMicrosecond);

}  // namespace
