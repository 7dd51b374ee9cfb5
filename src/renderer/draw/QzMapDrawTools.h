#pragma once

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/culling/QzMapCullBasedRenderInstructions.h"
#include "renderer/draw/QzMapTextureCache.h"
#include "renderer/shaders/QzMapShaderPack.h"
#include "renderer/text/QzMapGlyphServer.h"

// What all renderers of an engine draw with, and the terms that they keep:
// - They run on the drawing thread, for one view after another.
// - They find the baseline and leave it: no depth test, faces culled as the settings say, and
//   blending by the source's alpha.
// - They leave out in silence what is missing or still loading.
struct QzMapDrawTools {
  void SetBaseline() const;
  // Nothing is drawn or cleared outside it.
  void SetViewport(int32_t x, int32_t y, uint32_t width, uint32_t height) const;

  // Each starts a program, with the camera's projection. Without fog:
  QzMapShdr& UseClear(eShdrFamily family, const QzMapCamera& camera, double alphaValue = 0) const;
  // With fog, if the engine has any:
  QzMapShdr& UseFogged(eShdrFamily family, const QzMapCamera& camera, double alphaValue = 0) const;
  // For the device's coordinates: both matrices are the identity.
  QzMapShdr& UseOnScreen(eShdrFamily family) const;

  const Qz::Graphics::RenderInterfacePtr device;
  const QzMapShaderPackPtr shaders;
  const QzMapTextureLoaderPtr textureLoader;
  const QzMapGlyphServerPtr glyphServer;
  const QzMapParam<bool> cullFace;
  QzMapTextureCache icons{textureLoader, Qz::Graphics::eColorFormat_RGBA,
                          Qz::Graphics::eSamplerAddressMode_Clamp};
};

// Tests depth for a scope.
class QzMapDepthTest {
 public:
  enum Access { Read, ReadAndWrite };

  QzMapDepthTest(const QzMapDrawTools& tools, Access access) : tools_(tools) {
    tools.device->SetDepthBufferParam(true, access == ReadAndWrite,
                                      Qz::Graphics::eCompareFunction_LessEqual);
  }
  ~QzMapDepthTest() { tools_.SetBaseline(); }
  QzMapDepthTest(const QzMapDepthTest&) = delete;
  QzMapDepthTest& operator=(const QzMapDepthTest&) = delete;

 private:
  const QzMapDrawTools& tools_;
};

// The small steps that renderers are made of.
namespace Qz::draw {

constexpr auto triangles = Graphics::ePrimitiveTopology_Triangles;
constexpr auto strip = Graphics::ePrimitiveTopology_TriangleStrip;

inline bool isLoaded(const QzMapTexturePtr& texture) { return texture && texture->IsLoaded(); }

// With its alpha times a factor from 0 to 1.
inline QzMapColor faded(QzMapColor color, float factor) {
  color.alpha = factor > 0 ? uint8_t(color.alpha * std::min(factor, 1.f)) : 0;
  return color;
}

// False for a buffer that is null or empty.
template <class Buffer>
bool setBuffer(QzMapShdr& program, const std::shared_ptr<Buffer>& buffer) {
  return buffer && program.SetBuffer(*buffer);
}

// False for a texture that is null or not loaded.
inline bool setTexture(QzMapShdr& program, const QzMapTexturePtr& texture) {
  if (!isLoaded(texture)) return false;
  program.SetTexture(texture);
  return true;
}

inline void setIcon(QzMapShdr& program, const QzMapTexture& texture, const QzMapIconImage& icon) {
  program.SetTexture(texture,
                     texture.GetSubTextureMatrix(icon.left, icon.right, icon.bottom, icon.top));
}

inline void drawRange(QzMapShdr& program, Graphics::ePrimitiveTopology topology,
                      const QzMapVertexRange& range) {
  if (range.count > 0) program.DrawArray(topology, range.first, range.count);
}

// Draws nothing of a buffer that is null or empty.
template <class Vertex>
void drawAll(QzMapShdr& program, Graphics::ePrimitiveTopology topology,
             const QzMapVBOPtr<Vertex>& vbo) {
  if (setBuffer(program, vbo)) program.DrawArray(topology, 0, vbo->Count());
}

inline math::Matrixf scaled(const math::Matrixf& matrix, float factor) {
  return matrix * math::Matrixf(math::Scale<float>(factor, factor, factor));
}

// Two triangles between a lower left and an upper right corner, with the whole of a texture.
QzMapVBOPtr<math::VertexTP3> makeQuad(const Graphics::RenderInterfacePtr& device,
                                      const math::Point2f& low, const math::Point2f& high);

}  // namespace Qz::draw
