/*
 * Takes models through three stages: added, pending as geometry, and delivered as buffers. Build
 * does the costly geometry, and Deliver turns one pending entry per call into a deliverable that
 * the baker owns. A change of zoom level sends delivered models with lines through the last two
 * stages again. One mutex covers all stages.
 */
#include "renderer/models/ModelVBOBaker.h"

#include <algorithm>
#include <cmath>

#include "foundation/log/TopicLog.h"

namespace Qz::openGLMap {
namespace {

const Foundation::Topic topic("ModelVBOBaker");

// Rounds halves up, so 14.4 is level 14 and 14.5 is level 15. The line width in the geometry uses
// the same rounding; if the two differed, lines would be rebuilt at the wrong moment.
double levelOf(float zoom) { return std::trunc(zoom + 0.5); }

}  // namespace

ModelVBOBaker::ModelVBOBaker(Graphics::RenderInterfacePtr renderInterface,
                             std::shared_ptr<QzMapTextureLoader> textureLoader)
    : m_renderInterface(std::move(renderInterface)), m_textureLoader(std::move(textureLoader)) {}

void ModelVBOBaker::AddModel(const ModelPtr& model, QzMapCanvasModelId id) {
  if (!model) {
    QZ_LOG(topic, Error) << "Tried to add null model\n";
    return;
  }
  const std::lock_guard lock(m_mutex);
  m_addedModels.push_back(model);
  m_canvasModels[id] = model;
}

bool ModelVBOBaker::RemoveModel(QzMapCanvasModelId id) {
  const std::lock_guard lock(m_mutex);
  const auto removed = m_canvasModels.extract(id);
  if (!removed) return false;
  const ModelPtr& model = removed.mapped();
  m_pendingGeometry.erase(model);
  // The model may be at any stage, so it is taken out of each.
  std::erase(m_addedModels, model);
  // Out of the deliverables at once, or a change of zoom would bring the model back.
  if (const auto delivered = m_deliverables.extract(model)) m_expired.push_back(delivered.mapped());
  return true;
}

bool ModelVBOBaker::SetModelAlphaValue(const ModelPtr& model, uint8_t alpha) {
  const std::lock_guard lock(m_mutex);
  const auto delivered = m_deliverables.find(model);
  if (delivered == m_deliverables.end()) return false;
  model->SetAlphaValue(alpha);
  delivered->second->ModifyAlphaValue(alpha);
  // Pending geometry carries its own copy of the attributes, and would bring back the old alpha
  // when delivered.
  if (const auto pending = m_pendingGeometry.find(model); pending != m_pendingGeometry.end()) {
    for (auto& segment : pending->second.m_segments) segment.attributes.SetAlpha(alpha);
  }
  return true;
}

void ModelVBOBaker::Build(float zoom) {
  const std::lock_guard lock(m_mutex);
  for (const ModelPtr& model : std::exchange(m_addedModels, {})) GenerateGeometry(model);
  // While anything is pending, m_zoom stays as it is, so a later call still sees the change of
  // level. New models are therefore built at the zoom of the last change.
  if (!m_pendingGeometry.empty() || levelOf(zoom) == levelOf(m_zoom)) return;
  m_zoom = zoom;
  for (const auto& [model, deliverable] : m_deliverables) {
    if (model->HasPolyline()) GenerateGeometry(model);
  }
}

std::weak_ptr<ModelVBODeliverable> ModelVBOBaker::Deliver() {
  const std::lock_guard lock(m_mutex);
  m_expired.clear();
  // An empty weak pointer means that nothing was ready.
  if (m_pendingGeometry.empty()) return {};
  const auto pending = m_pendingGeometry.extract(m_pendingGeometry.begin());
  return m_deliverables[pending.key()] = std::make_shared<ModelVBODeliverable>(
             m_renderInterface, std::move(pending.mapped()), m_textureLoader);
}

// The caller holds the lock, which also keeps the shapes' alpha still while they are read.
void ModelVBOBaker::GenerateGeometry(const ModelPtr& model) {
  m_pendingGeometry.insert_or_assign(model, ModelVBOGeometry(*model, m_zoom));
}

}  // namespace Qz::openGLMap
