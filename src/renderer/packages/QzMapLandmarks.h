#pragma once

#include <memory>
#include <vector>

#include "renderer/packages/QzMapRenderData.h"

class QzMapLandmarkModel;

// A set of building models in one buffer, which tiles may share. One thread fills and packs it;
// after that it belongs to the drawing thread.
class QzMapLandmarks {
 public:
  using RenderData = QzMapRenderDataPtr<QzMapLandmarkBuilder>;

  void AddModel(std::shared_ptr<QzMapLandmarkModel> model) { m_models.push_back(std::move(model)); }
  // Packs the models that were added, behind those packed before. Without any it writes nothing, so
  // any thread may call it on a packed set.
  void AssimilateModels();
  // Of the packed models.
  uint32_t VertexCount() const { return m_vertexCount; }

  // Makes it at the first call.
  const RenderData& CreateRenderData(Qz::Graphics::RenderInterfacePtr renderInterface);
  // Null until then.
  const RenderData& GetRenderData() const { return m_renderData; }

 private:
  std::vector<std::shared_ptr<QzMapLandmarkModel>> m_models;
  QzMapGeometry<QzMapLandmarkBuilder> m_geometry;
  uint32_t m_vertexCount = 0;
  RenderData m_renderData;
};

using QzMapLandmarksPtr = std::shared_ptr<QzMapLandmarks>;
