/*
 * Gathers the distinct landmark blocks of the loaded tiles and draws them with depth, either
 * straight into the view or into a layer that is then laid over it with the wanted alpha. Both
 * ways share RenderBlocks. Layers are found by size and kept between frames, until an opaque view
 * of that size drops them or newer sizes push them out.
 */
#include "renderer/draw/QzMapLandmarkRenderer.h"

#include <algorithm>

#include "renderer/tiles/QzMapTile.h"

using namespace Qz::draw;
using namespace Qz::Graphics;

namespace {

// Views of several sizes may take turns, but one that is being resized must not fill the memory.
constexpr size_t maxLayers = 3;

// The result holds bare pointers into the tiles' landmarks, so it must not outlive the call that
// uses the tiles.
auto blocksOf(const QzMapRenderSet& tiles) {
  std::vector<const QzMapRenderData<QzMapLandmarkBuilder>*> blocks;
  for (const auto& [coord, entry] : tiles) {
    const QzMapTile& tile = *entry.first;
    if (tile.GetTileDataState(eTileDataType_Landmark) != QzMapTile::eLoaded) continue;
    for (const QzMapLandmarksPtr& landmarks : tile.GetLandmarks()) {
      const auto* block = landmarks->GetRenderData().get();
      // Several tiles can hold the same block. Blocks without vertices are left out, so an empty
      // result means there is nothing to draw.
      if (block && block->VertexCount() > 0 && std::ranges::find(blocks, block) == blocks.end()) {
        blocks.push_back(block);
      }
    }
  }
  return blocks;
}

}  // namespace

void QzMapLandmarkRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                   const QzMapCanvas::Viewport& viewport, float alpha) {
  const Blocks blocks = blocksOf(tiles);
  if (alpha >= 1) {
    // An opaque view needs no layer, so the one of its size is freed; views of other sizes keep
    // theirs.
    std::erase_if(layers_, [&](const Layer& layer) { return layer.Fits(viewport); });
    RenderBlocks(blocks, camera);
  } else if (!blocks.empty()) {
    RenderThroughFBO(blocks, camera, viewport, alpha);
  }
}

void QzMapLandmarkRenderer::RenderBlocks(const Blocks& blocks, const QzMapCamera& camera) const {
  const QzMapDepthTest depth(tools_, QzMapDepthTest::ReadAndWrite);
  QzMapShdr& program = tools_.UseFogged(eShdrU203, camera, *alphaTest_);
  program.SetColor(QzMapColor());
  for (const auto* block : blocks) {
    if (!setBuffer(program, block->GetVBO())) continue;
    for (const QzMapLandmarkSegment& segment : block->GetSegments()) {
      if (!setTexture(program, segment.texture)) continue;
      // The vertices are relative to the segment's position, which enters through the matrix.
      program.SetModelView(camera.GetViewMatrix(Qz::math::DM5Position(segment.position)));
      drawRange(program, triangles, segment);
    }
  }
}

void QzMapLandmarkRenderer::RenderThroughFBO(const Blocks& blocks, const QzMapCamera& camera,
                                             const QzMapCanvas::Viewport& viewport, float alpha) {
  const Layer& layer = LayerFor(viewport);
  // Without a frame buffer nothing is drawn. The failed layer stays in the list, so it isn't
  // created anew in each frame.
  if (!layer.frameBuffer) return;
  {
    const QzMapUse offScreen(layer.frameBuffer);
    tools_.SetViewport(0, 0, layer.width, layer.height);
    // Cleared to full transparency, so that only the buildings cover the map later.
    tools_.device->ClearFramebuffer(0, 0, 0, 0, true);
    RenderBlocks(blocks, camera);
  }
  tools_.SetViewport(viewport.x, viewport.y, viewport.width, viewport.height);

  QzMapShdr& program = tools_.UseOnScreen(eShdrU203);
  program.SetTexture(layer.texture);
  // The alpha applies once to the finished picture. Blended singly, two walls at 0.5 would
  // together hide 0.75 of the ground behind them.
  program.SetColor(faded(QzMapColor(), alpha));
  drawAll(program, triangles, screen_);
}

const QzMapLandmarkRenderer::Layer& QzMapLandmarkRenderer::LayerFor(
    const QzMapCanvas::Viewport& viewport) {
  for (const Layer& layer : layers_) {
    if (layer.Fits(viewport)) return layer;
  }
  // Drops the layer that was made first, even if it was used last: a fourth size replaces the
  // first.
  if (layers_.size() == maxLayers) layers_.pop_front();

  const auto [x, y, width, height] = viewport;
  const auto texture = std::make_shared<QzMapTexture>(
      tools_.device, QzMapTexture::eMipPolicy_Disable, eSamplerAddressMode_Clamp, false);
  // The cast comes before the product, so that it is computed in size_t.
  const std::vector<uint8_t> blank(size_t(width) * height * componentCount(eColorFormat_RGBA));
  texture->Load(blank.data(), width, height, eColorFormat_RGBA);
  auto frameBuffer = tools_.shaders->CreateFBO(width, height);
  if (!frameBuffer->SetFBOTexture(texture)) frameBuffer.reset();
  return layers_.emplace_back(Layer{width, height, texture, frameBuffer});
}
