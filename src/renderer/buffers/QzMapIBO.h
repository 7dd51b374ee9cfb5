#pragma once

#include <cassert>
#include <memory>
#include <vector>

#include "renderer/buffers/QzMapBuffer.h"

// Indices of 16 bits: in memory until they are baked, on the GPU from then on.
class QzMapIBO : public QzMapBuffer {
 public:
  using Indices = std::vector<uint16_t>;

  explicit QzMapIBO(
      Qz::Graphics::RenderInterfacePtr renderInterface,
      Qz::Graphics::ePrimitiveTopology topology = Qz::Graphics::ePrimitiveTopology_TriangleStrip,
      std::shared_ptr<Indices> indices = std::make_shared<Indices>())
      : QzMapBuffer(std::move(renderInterface)),
        m_topology(topology),
        m_indices(std::move(indices)) {}

  // Only before it is baked.
  void Add(uint16_t index) {
    assert(m_indices);
    m_indices->push_back(index);
  }
  uint32_t Count() const { return m_indices ? uint32_t(m_indices->size()) : m_bakedCount; }
  Qz::Graphics::ePrimitiveTopology Topology() const { return m_topology; }
  // Null once it is baked.
  const std::shared_ptr<Indices>& GetIndices() const { return m_indices; }

  // Before every draw; only the first call uploads.
  void Bake() {
    if (!m_indices || m_indices->empty()) return;
    Upload(Qz::Graphics::eGpuBufferType_Index, Qz::Graphics::eGpuBufferUsage_Static,
           std::as_bytes(std::span(*m_indices)));
    m_bakedCount = Count();
    m_indices.reset();
  }

 private:
  const Qz::Graphics::ePrimitiveTopology m_topology;
  std::shared_ptr<Indices> m_indices;
  uint32_t m_bakedCount = 0;
};

using QzMapIBOPtr = std::shared_ptr<QzMapIBO>;
