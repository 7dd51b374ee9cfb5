#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "geometry/Vertex.h"
#include "renderer/buffers/QzMapBuffer.h"

// Vertices of one layout: in memory until they are baked, on the GPU from then on.
template <class VERTEX>
class QzMapVBO : public QzMapBuffer {
 public:
  using Vertices = std::vector<VERTEX>;
  using VerticesPtr = std::shared_ptr<Vertices>;

  // Over the vertices that the vector holds now; it may be null.
  QzMapVBO(Qz::Graphics::RenderInterfacePtr renderInterface, VerticesPtr vertices)
      : QzMapBuffer(std::move(renderInterface)),
        m_vertices(std::move(vertices)),
        m_count(m_vertices ? uint32_t(m_vertices->size()) : 0) {}
  // With so many vertices of zeros, to be filled by Update.
  QzMapVBO(Qz::Graphics::RenderInterfacePtr renderInterface, uint32_t count,
           Qz::Graphics::eGpuBufferUsage usage)
      : QzMapVBO(std::move(renderInterface), std::make_shared<Vertices>(count)) {
    m_usage = usage;
  }

  uint32_t Count() const { return m_count; }
  // Null once it is baked.
  const VerticesPtr& GetVertices() const { return m_vertices; }

  // Before every draw; only the first call uploads.
  void Bake() {
    if (!m_vertices || m_count == 0) return;
    m_count = std::min(m_count, uint32_t(m_vertices->size()));
    Upload(Qz::Graphics::eGpuBufferType_Vertex, m_usage,
           std::as_bytes(std::span(*m_vertices).first(m_count)));
    m_vertices.reset();
  }

  // Overwrites vertices from first on. What does not fit is logged and changes nothing.
  void Update(std::span<const VERTEX> vertices, uint32_t first) {
    if (vertices.empty()) return;
    const size_t room = m_vertices ? m_vertices->size() : m_count;
    if (first > room || vertices.size() > room - first) return RefuseUpdate();
    if (!m_vertices) return Overwrite(first * sizeof(VERTEX), std::as_bytes(vertices));
    std::copy(vertices.begin(), vertices.end(), m_vertices->begin() + first);
  }
  void Update(const VerticesPtr& vertices, uint32_t first) {
    if (vertices) Update(*vertices, first);
  }

 private:
  VerticesPtr m_vertices;
  uint32_t m_count;
  Qz::Graphics::eGpuBufferUsage m_usage = Qz::Graphics::eGpuBufferUsage_Static;
};

template <class VERTEX>
using QzMapVBOPtr = std::shared_ptr<QzMapVBO<VERTEX>>;
