/*
 * Moves bytes between memory and the GPU buffer and keeps the statistics in step: what Upload
 * adds, the destructor takes off again.
 */
#include "renderer/buffers/QzMapBuffer.h"

#include "foundation/log/TopicLog.h"
#include "renderer/buffers/QzMapGraveyard.h"
#include "renderer/proxies/QzMapStatistics.h"

using namespace Qz::Graphics;

namespace {
const Qz::Foundation::Topic topic("QzMapVBO");
}

QzMapBuffer::~QzMapBuffer() {
  // A count of 1 means no one else holds the buffer, so the graveyard takes a share before this
  // one goes. One that was never uploaded counts 0 and is skipped.
  if (m_gpuBuffer.use_count() == 1) QzMapGraveyard::ForGpuBuffers()->Insert(m_gpuBuffer);
  // Widened before the minus, because negating the uint32_t itself would wrap to a large positive
  // number.
  QzMapStatistics::Instance()->LogVbo(-int64_t(m_uploadedBytes));
}

void QzMapBuffer::Upload(eGpuBufferType type, eGpuBufferUsage usage,
                         std::span<const std::byte> bytes) {
  m_uploadedBytes = uint32_t(bytes.size());
  m_gpuBuffer = m_renderInterface->CreateGpuBuffer({type, usage, bytes.data(), m_uploadedBytes});
  QzMapStatistics::Instance()->LogVbo(m_uploadedBytes);
}

void QzMapBuffer::Overwrite(uint32_t offset, std::span<const std::byte> bytes) {
  m_renderInterface->BindGpuBuffer(m_gpuBuffer);
  m_renderInterface->UpdateGpuBuffer(m_gpuBuffer, bytes.data(), uint32_t(bytes.size()), offset);
}

void QzMapBuffer::RefuseUpdate() {
  QZ_LOG(topic, Error) << "An update that does not fit is refused";
}
