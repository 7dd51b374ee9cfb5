/*
 * Creates engines and supplies the parts of the interface that need no engine state. Configuration
 * is gathered first: AddConfig only queues pieces, and CreateMapEngine processes the queue once,
 * when the proxies that can load resources are known. The combined calls at the end merely fix the
 * order of building, updating and rendering.
 */
#include "renderer/engine/IQzMapEngine.h"

#include "renderer/canvas/QzMapTopics.h"
#include "renderer/engine/QzMapEngine.h"
#include "renderer/engine/QzMapQueuedConf.h"
#include "renderer/proxies/NullProxyFactory.h"

namespace {

QzMapConfPtr assemble(const IQzMapEngine::EngineConfPtr& conf, IQzMapProxyFactory& proxies) {
  if (!conf) return QzMapConf::DefaultEngine();
  // If the queue fails, the caller's settings are dropped as a whole, including any piece that did
  // parse.
  if (conf->settings->ProcessQueue(proxies.GetResourceProxy())) return conf->settings;
  QZ_LOG(Qz::engine::meTopic(), Error) << "Unable to parse engine configuration, using defaults.";
  return QzMapConf::DefaultEngine();
}

}  // namespace

IQzMapEnginePtr IQzMapEngine::CreateMapEngine(Qz::Graphics::RenderInterfacePtr renderInterface,
                                              IQzMapProxyFactoryPtr proxyFactory,
                                              const EngineConfPtr& conf) {
  // Must come first, because assemble dereferences the factory.
  if (!proxyFactory) proxyFactory = std::make_shared<NullProxyFactory>();
  const QzMapConfPtr settings = assemble(conf, *proxyFactory);
  if (const auto sizeKb = settings->GetParam<double>("mercator_table_size_kb"))
    Qz::math::buildMercatorTable(QzMapTruncate<uint32_t>(*sizeKb));
  return std::make_shared<QzMapEngine>(std::move(renderInterface), std::move(proxyFactory),
                                       settings);
}

IQzMapEngine::EngineConfPtr IQzMapEngine::GetDefaultEngineConfig() {
  return std::make_shared<EngineConf>(EngineConf{std::make_shared<QzMapQueuedConf>()});
}

void IQzMapEngine::AddConfig(const EngineConfPtr& conf, const std::vector<char>& json) {
  if (conf) conf->settings->QueueConfig(json);
}

void IQzMapEngine::AddConfig(const EngineConfPtr& conf, const std::string& name) {
  // The name "day.json" is queued as "config/day.json".
  if (conf) conf->settings->QueueConfig("config/" + name);
}

const std::string& IQzMapEngine::GetVersionNumber() {
  // Never deleted, so the reference stays valid even while static objects are being destroyed.
  static const auto* const version = new std::string(qzMapEngineVersion);
  return *version;
}

QzMapGraveyard* IQzMapEngine::GetGpuBufferGraveyard() { return QzMapGraveyard::ForGpuBuffers(); }

// A base destructor runs after the derived members are gone, so whatever they buried is already
// there to prune.
IQzMapEngine::~IQzMapEngine() { GetGpuBufferGraveyard()->Prune(); }

void IQzMapEngine::UpdateAndRender(float seconds) {
  Update(seconds);
  Render();
}

void IQzMapEngine::UpdateAndRenderAndBuild(float seconds) {
  // Building comes first, despite the name, so that this frame can already use the results.
  Build();
  UpdateAndRender(seconds);
}

void IQzMapEngine::UpdateAndRender(const View* view, float seconds) {
  Update(view, seconds);
  Render(view);
}

void IQzMapEngine::UpdateAndRenderAndBuild(const View* view, float seconds) {
  Build(view);
  UpdateAndRender(view, seconds);
}
