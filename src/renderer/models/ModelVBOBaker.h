#pragma once

#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "renderer/config/QzMapPickables.h"
#include "renderer/models/ModelVBODeliverable.h"

namespace Qz::openGLMap {

// The models of one view, from their shapes to their buffers. Build is for the build thread, the
// rest for the drawing thread. Its lock is taken before the texture loader's.
class ModelVBOBaker {
 public:
  ModelVBOBaker(Graphics::RenderInterfacePtr renderInterface,
                std::shared_ptr<QzMapTextureLoader> textureLoader);

  void AddModel(const ModelPtr& model, QzMapCanvasModelId id);
  // False for an unknown id.
  bool RemoveModel(QzMapCanvasModelId id);
  // False, and nothing changes, before the model's first delivery.
  bool SetModelAlphaValue(const ModelPtr& model, uint8_t alpha);

  // Makes the geometry of new models, and anew that of lines when the zoom has reached another
  // level.
  void Build(float zoom);
  // Once a frame: one finished model at most. It lives until the model is removed or delivered
  // anew.
  std::weak_ptr<ModelVBODeliverable> Deliver();

 private:
  void GenerateGeometry(const ModelPtr& model);

  const Graphics::RenderInterfacePtr m_renderInterface;
  const std::shared_ptr<QzMapTextureLoader> m_textureLoader;

  std::mutex m_mutex;  // guards what follows, and the models' shapes
  float m_zoom = std::numeric_limits<float>::min();
  std::map<QzMapCanvasModelId, ModelPtr> m_canvasModels;
  std::vector<ModelPtr> m_addedModels;
  std::map<ModelPtr, ModelVBOGeometry> m_pendingGeometry;
  std::map<ModelPtr, std::shared_ptr<ModelVBODeliverable>> m_deliverables;
  std::vector<std::shared_ptr<ModelVBODeliverable>> m_expired;  // until the next delivery
};

}  // namespace Qz::openGLMap
