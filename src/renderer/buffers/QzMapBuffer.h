#pragma once

#include <cstdint>
#include <span>

#include "gl/RenderInterface.h"

// What vertex and index buffers share: their place on the GPU, which they take at their first draw.
// One is built on any thread, then handed to the drawing thread, and may end on any.
class QzMapBuffer {
 public:
  QzMapBuffer(const QzMapBuffer&) = delete;
  QzMapBuffer& operator=(const QzMapBuffer&) = delete;

  // Null until it is baked, and for ever when it is empty.
  const Qz::Graphics::GpuBufferPtr& GetGpuBuffer() const { return m_gpuBuffer; }

 protected:
  explicit QzMapBuffer(Qz::Graphics::RenderInterfacePtr renderInterface)
      : m_renderInterface(std::move(renderInterface)) {}
  ~QzMapBuffer();

  void Upload(Qz::Graphics::eGpuBufferType type, Qz::Graphics::eGpuBufferUsage usage,
              std::span<const std::byte> bytes);
  void Overwrite(uint32_t offset, std::span<const std::byte> bytes);
  static void RefuseUpdate();

 private:
  const Qz::Graphics::RenderInterfacePtr m_renderInterface;
  Qz::Graphics::GpuBufferPtr m_gpuBuffer;
  uint32_t m_uploadedBytes = 0;
};
