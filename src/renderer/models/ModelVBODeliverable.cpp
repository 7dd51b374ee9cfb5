/*
 * Turns finished geometry into what a renderer needs: two vertex buffers, the segments that index
 * them, and the origin they are relative to. The vertices are moved, not copied, and each segment
 * then gets its texture from the loader.
 */
#include "renderer/models/ModelVBODeliverable.h"

#include "foundation/log/TopicLog.h"
#include "renderer/images/QzMapTextureLoader.h"

namespace Qz::openGLMap {

using namespace Graphics;

namespace {

const Foundation::Topic topic("ModelVBODeliverable");

// Makes a buffer even from no vertices, which is why VBO() is never null.
template <class Vertex>
QzMapVBOPtr<Vertex> bufferOf(const RenderInterfacePtr& device, std::vector<Vertex>&& vertices) {
  return std::make_shared<QzMapVBO<Vertex>>(
      device, std::make_shared<std::vector<Vertex>>(std::move(vertices)));
}

// A picture held in memory goes before a texture name, and is clamped even on a patterned shape.
QzMapTexturePtr textureOf(const ShapeAttributes& shape, QzMapTextureLoader& loader) {
  if (shape.imageData) {
    return loader.AsyncLoad(shape.imageData, shape.imageWidth, shape.imageHeight, eColorFormat_RGBA,
                            false, eSamplerAddressMode_Clamp, false);
  }
  return loader.AsyncLoad(
      shape.textureName, eColorFormat_RGBA, false,
      shape.IsPatterned() ? eSamplerAddressMode_Wrap : eSamplerAddressMode_Clamp);
}

}  // namespace

ModelVBODeliverable::ModelVBODeliverable(const RenderInterfacePtr& renderInterface,
                                         ModelVBOGeometry geometry,
                                         const QzMapTextureLoaderPtr& textureLoader)
    : m_buffers(bufferOf(renderInterface, std::move(geometry.m_3dVertices)),
                bufferOf(renderInterface, std::move(geometry.m_3dTexturedVertices))),
      m_segments(std::move(geometry.m_segments)),
      m_origin(geometry.m_origin) {
  // Without a loader the buffers and segments still stand, but the segments' textures stay null.
  if (!textureLoader) {
    QZ_LOG(topic, Error) << "Null textureLoader in ModelVBODeliverable constructor\n";
    return;
  }
  for (Segment& segment : m_segments)
    segment.texture = textureOf(segment.attributes, *textureLoader);
}

// Only the segments' attributes change, so neither vertices nor textures are made again.
void ModelVBODeliverable::ModifyAlphaValue(uint8_t alpha) {
  for (Segment& segment : m_segments) segment.attributes.SetAlpha(alpha);
}

}  // namespace Qz::openGLMap
