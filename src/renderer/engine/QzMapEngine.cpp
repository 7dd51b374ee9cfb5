// An engine's making, its views and its frames.

#include "renderer/engine/QzMapEngine.h"

#include <algorithm>

#include "renderer/annotations/QzMapAnnotationUtils.h"
#include "renderer/builders/QzMapBillboardIconBuilder.h"
#include "renderer/canvas/QzMapTopics.h"
#include "renderer/draw/QzMapRenderer.h"
#include "renderer/packages/BoundingBoxDisplayConfig.h"
#include "renderer/proxies/QzMapConfigData.h"
#include "renderer/proxies/QzMapInternalProxyFactory.h"
#include "renderer/tiles/QzMapRetryDelays.h"

using namespace Qz::Foundation;
using Qz::engine::meTopic;
using Qz::Graphics::eSamplerAddressMode_Clamp;

namespace {

// With 0 nothing could ever be drawn, so the built-in value stands in for it.
uint32_t positive(const QzMapParam<double>& setting, const char* key) {
  // The conversion comes before the test, so a setting that becomes 0 as a whole number falls back
  // just as a plain 0 does.
  const auto value = QzMapTruncate<uint32_t>(*setting);
  if (value > 0) return value;
  // Made at the first fallback and shared by all later ones. It is never deleted, so no destructor
  // at exit can take it from a thread that still updates.
  static const auto* const builtIn = new QzMapConf(configs_default_engine_json);
  return QzMapTruncate<uint32_t>(*builtIn->GetParam<double>(key));
}

// Each key serves twice: to fetch the engine's own setting, and to find the built-in value in
// positive. A setting passed with another's key would fall back to the wrong number.
constexpr const char* vertexBudgetKey = "hardcodes.max_vbo_vertex_per_frame";
constexpr const char* vertexLimitKey = "hardcodes.max_vbo_vertex";
constexpr const char* tileSizeKey = "hardcodes.base_tile_size";

// Images and glyphs keep coming from the factory that the engine was made with.
QzMapCanvasServices makeServices(const Qz::Graphics::RenderInterfacePtr& device,
                                 const IQzMapProxyFactoryPtr& first,
                                 const IQzMapProxyFactoryPtr& current, const QzMapConfPtr& conf) {
  QzMapCanvasServices services;
  services.device = device;
  services.proxies = current;
  services.textureLoader = std::make_shared<QzMapTextureLoader>(device, first, conf);
  services.glyphServer =
      std::make_shared<QzMapGlyphServer>(first->GetGlyphProxy(), services.textureLoader, conf);
  services.packages = std::make_shared<QzMapRenderPackageQueue>();
  services.annotationIds = std::make_shared<QzMapAnnotationUtils>();
  services.scaleBarTexture =
      services.LoadNamedTexture(*conf, "global_textures.scalebar", eSamplerAddressMode_Clamp);
  services.scaleBarHaloTexture =
      services.LoadNamedTexture(*conf, "global_textures.scalebar_halo", eSamplerAddressMode_Clamp);
  services.baseTileSize = positive(conf->GetParam<double>(tileSizeKey), tileSizeKey);
  return services;
}

std::unique_ptr<QzMapRenderer> makeRenderer(const QzMapCanvasServices& services,
                                            const QzMapConfPtr& conf) {
  return std::make_unique<QzMapRenderer>(
      services.device, conf,
      std::make_shared<QzMapShaderPack>(services.device, services.proxies->GetResourceProxy()),
      services.textureLoader, services.glyphServer,
      services.LoadNamedTexture(*conf, "global_textures.default", eSamplerAddressMode_Clamp),
      services.LoadNamedTexture(*conf, "global_textures.moon", eSamplerAddressMode_Clamp));
}

// The delays and log levels are static, so with several engines the one made last decides for all
// of them. A delay missing from conf keeps its former value, but the logging level is read without
// a test, so conf must have it.
void applyProcessWideSettings(const QzMapConf& conf) {
  for (const auto& [key, seconds] :
       {std::pair("network.retry_delay_increase", &QzMapRetryDelays::increase),
        std::pair("network.max_retry_delay_time", &QzMapRetryDelays::longest),
        std::pair("network.init_retry_delay_time", &QzMapRetryDelays::initial)})
    if (const auto setting = conf.GetParam<double>(key))
      *seconds = QzMapTruncate<int32_t>(*setting);

  const auto level =
      QzMapTruncate<uint32_t>(*conf.GetParam<double>("debug.logger.default_logging_level_debug"));
  Topic::SetAllLevels(LogLevel(std::min<uint32_t>(level, LogLevel_Verbose)));
}

// A step of -0.5 becomes 0, so time stands still instead of running back. A NaN fails the
// comparison as well and also becomes 0.
float forwards(float seconds) {
  if (seconds >= 0) return seconds;
  QZ_LOG(meTopic(), Warning) << "QzMapEngine::Update(" << seconds << "): time is going backwards!";
  return 0;
}

}  // namespace

QzMapEngine::QzMapEngine(const Qz::Graphics::RenderInterfacePtr& device,
                         const IQzMapProxyFactoryPtr& proxies, const QzMapConfPtr& conf)
    : proxies_(std::make_shared<QzMapInternalProxyFactory>(proxies)),
      vertexBudget_(conf->GetParam<double>(vertexBudgetKey)),
      vertexLimit_(conf->GetParam<double>(vertexLimitKey)),
      services_(makeServices(device, proxies, proxies_, conf)),
      tileFactory_(device, proxies, services_.packages, services_.glyphServer,
                   services_.textureLoader, services_.baseTileSize,
                   *conf->GetParam<double>("hardcodes.raster_zoom_bias"),
                   BoundingBoxDisplayConfig(*conf)),
      renderer_(makeRenderer(services_, conf)),
      views_(services_, tileFactory_) {
  // Comes after the members are made: if one of them throws, the process keeps its former delays
  // and log levels.
  applyProcessWideSettings(*conf);
}

QzMapEngine::~QzMapEngine() {
  // services_ holds the same object, and others may keep it beyond this engine. Once cleared, it
  // no longer leads them to the caller's factory.
  proxies_->Set(nullptr);
  // Requests that a proxy still holds keep the queue, but need not keep what waits in it.
  services_.packages->popAll();
}

// Views

IQzMapEngine::ConfPtr QzMapEngine::GetDefaultConfig() {
  return std::make_shared<Conf>(Conf{QzMapConf::DefaultView()});
}

bool QzMapEngine::AddConfig(const ConfPtr& conf, const std::vector<char>& json) {
  // True tells only that conf was given; how the merge went is not reported.
  if (conf) conf->settings->ExtendFromJSON(json);
  return conf != nullptr;
}

bool QzMapEngine::AddConfig(const ConfPtr& conf, const std::string& name) {
  if (!conf) return false;
  const auto resources = proxies_->GetResourceProxy();
  if (!resources) {
    QZ_LOG(meTopic(), Warning) << "QzMapEngine::AddConfig() Invalid resource proxy";
    return false;
  }
  // "night.json" is requested as "config/night.json". The caller waits, because the outcome is the
  // return value.
  return resources->RequestResourceSynchronously(
      std::make_shared<QzMapConfigData>("config/" + name, conf->settings));
}

const IQzMapEngine::View* QzMapEngine::CreateView(const ConfPtr& conf, int x, int y, uint32_t width,
                                                  uint32_t height, float dotsPerInch,
                                                  float viewScaleFactor) {
  if (width == 0 || height == 0)
    QZ_LOG(*Topic::defaultTopic, Warning)
        << "Will not create a viewport with width or height == 0... Setting to 1";
  if (!conf) return nullptr;
  // A size of 0 by 600 becomes 1 by 600, so no view has an empty side. 320 dots per inch with a
  // scale factor of 2 go on as 160.
  return views_.Create(conf, {x, y, std::max(width, 1u), std::max(height, 1u)},
                       dotsPerInch / viewScaleFactor);
}

bool QzMapEngine::DeleteView(const View* view) { return views_.Delete(view); }

// Frames

void QzMapEngine::Build() {
  // Views can share tiles, so these are built once, ahead of the loop over the canvases.
  tileFactory_.Build();
  for (const auto& [view, canvas] : views_.All()) canvas->Build();
}

void QzMapEngine::Build(const View* view) {
  if (const auto canvas = views_.ViewIdToCanvas(view)) canvas->Build();
}

void QzMapEngine::Update(float seconds) {
  seconds = forwards(seconds);
  ++frame_;
  // One copy of the list serves both loops: a view created in between waits for the next Update,
  // instead of being updated before its commands have run.
  const auto all = views_.All();
  // All commands run before the first canvas updates, because views may share settings and routes:
  // a change queued on the second view then counts for the first in the same frame.
  for (const auto& [view, canvas] : all) canvas->RunCommands();
  for (const auto& [view, canvas] : all) canvas->Update(seconds, frame_);
  PumpEngine();
}

void QzMapEngine::Update(const View* view, float seconds) {
  seconds = forwards(seconds);
  ++frame_;
  const auto canvas = views_.ViewIdToCanvas(view);
  // An unknown view has used up a frame number by now, but nothing is delivered for it.
  if (!canvas) return;
  canvas->RunCommands();
  canvas->Update(seconds, frame_);
  PumpEngine();
}

void QzMapEngine::PumpEngine() {
  // The clearing is only queued, and this Update has already run its commands, so each view clears
  // its labels at the start of its own next Update.
  if (glyphWatchdog_.CheckGlyphSlotCount(services_.glyphServer->UnusedSlots()))
    QueueForAll(&QzMapCanvas::ClearLabelData);
  services_.glyphServer->ProcessQueue();
  QzMapDeliverPackages(*services_.packages, positive(vertexBudget_, vertexBudgetKey),
                       positive(vertexLimit_, vertexLimitKey));
}

void QzMapEngine::ClearPendingAnnotations() {
  size_t cleared = 0;
  // The cast gives null for packages of other types; these stay in the queue, as do icons with
  // another destination.
  services_.packages->removeIf([&](const QzMapRenderPackagePtr& package) {
    const auto* icons = dynamic_cast<const QzMapBillboardIconBuilder*>(package.get());
    const bool unwanted =
        icons && icons->GetDestination() == QzMapBillboardIconBuilder::eDestinationAnnotationIcons;
    cleared += unwanted;
    return unwanted;
  });
  for (; cleared > 0; --cleared)
    QZ_LOG(Qz::engine::canvasTopic(), Info) << "Cleared pending traffic annotation.";
}

void QzMapEngine::PrepareToRender() {
  views_.Prune();
  GetGpuBufferGraveyard()->Prune();
  services_.textureLoader->Pump();
}

void QzMapEngine::Render() {
  // Done even when no view is enabled, so that pruning and uploads go on. With two enabled views
  // the preparation runs three times in one Render.
  PrepareToRender();
  for (const auto& [view, canvas] : views_.All()) {
    if (!canvas->IsEnabled()) continue;
    PrepareToRender();  // each view that is drawn has its share of uploads
    renderer_->Render(*canvas);
  }
}

void QzMapEngine::Render(const View* view) {
  PrepareToRender();
  if (const auto canvas = views_.ViewIdToCanvas(view)) renderer_->Render(*canvas);
}
