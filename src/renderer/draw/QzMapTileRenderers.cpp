/*
 * Draws the flat content of a render set: polygons, raster pictures, arrows with label lines, and
 * the debugging frames. The first three share one path: a renderer picks a shader, and
 * forEachPlace fetches each tile's data, binds its vertices and calls back at each place with the
 * model view set. The callback then sets colour or texture and draws ranges of those vertices. The
 * frames need no data of that kind, so they loop over the tiles themselves and stretch a unit
 * square over each.
 */
#include "renderer/draw/QzMapTileRenderers.h"

#include <unordered_map>

#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::draw;

namespace {

constexpr uint32_t maxPolygonLevel = 16;

// Calls back for each place of each tile that has vertices, which are then bound and placed.
template <class DataOf, class Draw>
void forEachPlace(const QzMapRenderSet& tiles, QzMapShdr& program, DataOf dataOf, Draw draw) {
  for (const auto& [coord, entry] : tiles) {
    const auto data = dataOf(*entry.first);
    // The buffer is bound once a tile, however many places it has, so a callback must not bind
    // another.
    if (!data || !setBuffer(program, data->GetVBO())) continue;
    for (const RenderInstruction& place : entry.second) {
      program.SetModelView(*place.modelView);
      draw(data->GetSegments());
    }
  }
}

// Ranges of triangles that touch are drawn as one.
void drawRanges(QzMapShdr& program, const std::vector<QzMapVertexRange>& ranges) {
  QzMapVertexRange run;
  for (const QzMapVertexRange& range : ranges) {
    // Ranges (6, 3) and (9, 6) grow into (6, 9). A range that starts at 18 does not touch its end
    // at 15, so the run is drawn and a new one begins. Ranges out of order are still drawn, only
    // in more calls.
    if (range.first == run.first + run.count) {
      run.count += range.count;
    } else {
      drawRange(program, triangles, std::exchange(run, range));
    }
  }
  // The last run has no successor to trigger its drawing.
  drawRange(program, triangles, run);
}

QzMapTexturePtr makeFrameTexture(QzMapTextureLoader& loader) {
  constexpr uint32_t side = 8;
  std::vector<uint8_t> pixels;
  for (uint32_t y = 0; y < side; ++y) {
    for (uint32_t x = 0; x < side; ++x) {
      // Columns and rows 0 and 7 form the border, with an alpha of 64; the inside is fully
      // transparent. The luminance is 255 throughout, which leaves the hue to the shader's colour.
      const bool onBorder = x % (side - 1) == 0 || y % (side - 1) == 0;
      pixels.insert(pixels.end(), {255, uint8_t(onBorder ? 64 : 0)});
    }
  }
  return loader.AsyncLoad(pixels.data(), side, side, Qz::Graphics::eColorFormat_LuminanceAlpha,
                          false, Qz::Graphics::eSamplerAddressMode_Clamp, false);
}

QzMapColor stateColorOf(const QzMapTile& tile) {
  // By the roads' state and then the traffic's: any other, requested, loaded.
  constexpr const char* names[3][3] = {{"Black", "Red", "Black"},
                                       {"Salmon", "LimeGreen", "Aquamarine"},
                                       {"Black", "Orange", "Blue"}};
  const auto indexOf = [&](eTileDataType kind) {
    const QzMapTile::eState state = tile.GetTileDataState(kind);
    return state == QzMapTile::eRequested ? 1 : state == QzMapTile::eLoaded ? 2 : 0;
  };
  // Roads loaded and traffic requested give names[2][1], which is Orange.
  return QzMapColor(names[indexOf(eTileDataType_Vector)][indexOf(eTileDataType_Traffic)]);
}

}  // namespace

void QzMapPolygonRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                  const QzMapStyleParamsFactory& styles) const {
  // Styles are asked for a whole level: a zoom of 14.9 gives 14, and 17.8 gives 16 because of the
  // limit.
  const uint32_t level = std::min(QzMapTruncate<uint32_t>(camera.GetZoom()), maxPolygonLevel);
  std::unordered_map<std::string, QzMapColor> colors;
  QzMapShdr& program = tools.UseFogged(eShdrU003, camera);
  const auto draw = [&](const std::vector<QzMapPolygonGroup>& groups) {
    for (const QzMapPolygonGroup& group : groups) {
      // Each style is looked up once a call, though many groups on many tiles may share its key.
      const auto [color, isNew] = colors.try_emplace(group.styleKey);
      if (isNew) color->second = styles.GetPolygonParams(group.styleKey, level).GetColor();
      program.SetColor(color->second);
      drawRanges(program, group.polygons);
    }
  };
  forEachPlace(tiles, program, std::mem_fn(&QzMapTile::GetPolygonRenderData), draw);
}

void QzMapRasterTileRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                     QzMapRasterTileData::eProviderType provider) const {
  using Segments = std::vector<QzMapRasterSegment>;
  std::unordered_map<const QzMapTexture*, const Segments*> drawnFor;
  QzMapShdr& program = tools.UseFogged(eShdr0203, camera);
  const auto dataOf = [&](const QzMapTile& tile) { return tile.GetRasterTileRenderData(provider); };
  forEachPlace(tiles, program, dataOf, [&](const Segments& segments) {
    for (const QzMapRasterSegment& segment : segments) {
      // The address of the segments identifies the tile. The first tile to use a texture claims
      // it, and can draw it again at its other places, whereas a different tile with the same
      // texture finds a foreign address and skips it.
      if (drawnFor.try_emplace(segment.m_texture.get(), &segments).first->second == &segments &&
          setTexture(program, segment.m_texture)) {
        drawRange(program, triangles, {segment.m_first, segment.m_count});
      }
    }
  });
}

void QzMapArrowRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                const QzMapTexturePtr& arrowTexture,
                                const QzMapTexturePtr& labelLineTexture) const {
  if (!isLoaded(arrowTexture) || !isLoaded(labelLineTexture)) return;
  QzMapShdr& program = tools.UseClear(eShdr4203, camera);
  // Arrows and label lines lie in the same vertex buffer, so only the texture changes between
  // them, again at each place.
  const auto draw = [&](const QzMapArrowSegments& segments) {
    program.SetTexture(arrowTexture);
    drawRanges(program, segments.arrows);
    program.SetTexture(labelLineTexture);
    drawRanges(program, segments.labelLines);
  };
  forEachPlace(tiles, program, std::mem_fn(&QzMapTile::GetArrowRenderData), draw);
}

void QzMapDebugGridRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera) {
  if (!frame_) frame_ = makeFrameTexture(*tools_.textureLoader);
  QzMapShdr& program = tools_.UseClear(eShdrU203, camera);
  // The texture is loaded asynchronously, so the first frames may pass without a grid.
  if (!setTexture(program, frame_)) return;
  for (const auto& [coord, entry] : tiles) {
    const auto& [tile, places] = entry;
    program.SetColor(stateColorOf(*tile));
    for (const RenderInstruction& place : places) {
      program.SetModelView(scaled(*place.modelView, float(tile->GetTileSize())));
      drawAll(program, triangles, square_);
    }
  }
}
