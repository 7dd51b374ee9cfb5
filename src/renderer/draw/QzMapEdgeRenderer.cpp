/*
 * Draws edges, routes and traffic from the strips stored in tiles, with widths, colours and
 * textures looked up by style key. Each of the three methods makes a Pens for its call, which
 * reads a style on first use at the camera's zoom and keeps it until the call ends. Edges and
 * routes go through Strips, which picks the tiles with data once and then draws them group by
 * group. Traffic walks the tiles directly, as its index buffers are keyed by level and road style.
 */
#include "renderer/draw/QzMapEdgeRenderer.h"

#include <algorithm>
#include <unordered_map>

#include "renderer/scene/QzMapRenderInterpolate.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::draw;

namespace {

// One pass of a style at one zoom.
struct Pen {
  // False without a texture.
  bool SetIn(QzMapShdr& program) const {
    // Nothing is set in this case, so the program still holds the previous pen, and the caller
    // must skip the draw.
    if (!texture) return false;
    program.SetEdgeWidthMultiplier(width);
    program.SetColor(color);
    program.SetTexture(*texture, texture->GetMatrix());
    return true;
  }

  float width;
  QzMapColor color;
  // Not owned: a Pen is meant to live no longer than the drawing call it was made for.
  const QzMapTexture* texture;
};

// The styles at the zoom of one frame. Each is read once, however many segments have it.
class Pens {
 public:
  struct Style {
    Pen upper, lower, traffic;
    float trafficShift;
  };

  Pens(const QzMapStyleParamsFactory& factory, QzMapTextureCache& textures, float zoom)
      : factory_(factory), textures_(textures), levels_(zoom) {}

  const Style& Of(const std::string& key) {
    const auto known = styles_.find(key);
    // A reference into an unordered_map survives later insertions, so a caller may hold a style
    // while others are read.
    return known != styles_.end() ? known->second : styles_.emplace(key, Read(key)).first->second;
  }
  const Pen& Of(const QzMapEdgeSegment& segment) {
    const Style& style = Of(segment.styleKey);
    // Outlines and dash backgrounds take the second width, colour and texture of the style, and
    // other types the first.
    const bool isLower = segment.type == eEdgeOutline || segment.type == eEdgeDashBackground;
    return isLower ? style.lower : style.upper;
  }

 private:
  Style Read(const std::string& key) const {
    using Params = QzMapEdgeParams;
    // The parameters are looked up once, at the view's zoom level. Widths and shift are then
    // blended between two levels so that they change smoothly with the zoom; colours and textures
    // are taken as they are.
    const Params params = factory_.GetEdgeParams(key, levels_.ViewZoomLevel());
    const auto blend = [&](double (Params::*value)(uint32_t) const) {
      return float(levels_.Interpolate((params.*value)(ownZoomLevel),
                                       (params.*value)(levels_.BlendZoomLevel())));
    };
    // The values follow the order of Style's fields: upper, lower, traffic, shift. The traffic
    // pen's colour stays at its default, because it depends on the level and not on the road;
    // RenderTraffic fills it in.
    return {{blend(&Params::Width1), params.Color1(), textures_.Find(params.Texture1())},
            {blend(&Params::Width2), params.Color2(), textures_.Find(params.Texture2())},
            {blend(&Params::TrafficWidth), {}, textures_.Find(params.TrafficTexture())},
            blend(&Params::TrafficShift)};
  }

  const QzMapStyleParamsFactory& factory_;
  QzMapTextureCache& textures_;
  const QzMapRenderInterpolate levels_;
  std::unordered_map<std::string, Style> styles_;
};

// The strips of one vertex layout, in those tiles that have any.
template <class Builder>
class Strips {
 public:
  template <class DataOf>
  Strips(const QzMapRenderSet& tiles, DataOf dataOf) {
    // Tiles are asked for their data once here, not again for each group. The places are only a
    // view into the entries, so the tile set must outlive this object.
    for (const auto& [coord, entry] : tiles) {
      QzMapRenderDataPtr<Builder> data = dataOf(*entry.first);
      if (data && data->VertexCount() > 0) tiles_.push_back({std::move(data), entry.second});
    }
  }

  void Draw(const QzMapCRC& group, const QzMapDrawTools& tools, eShdrFamily family,
            const QzMapCamera& camera, Pens& pens) const {
    // Without data no program is started, which spares the switch for a layout that no tile uses.
    if (tiles_.empty()) return;
    QzMapShdr& program = tools.UseFogged(family, camera);
    for (const auto& [data, places] : tiles_) {
      const auto segments = data->GetSegments().find(group);
      // A tile without this group is passed over before its buffer is bound.
      if (segments == data->GetSegments().end() || !setBuffer(program, data->GetVBO())) continue;
      // One tile may appear at several places. Its buffer is bound once, and the matrix alone
      // changes from place to place.
      for (const RenderInstruction& place : places) {
        program.SetModelView(*place.modelView);
        for (const QzMapEdgeSegment& segment : segments->second) {
          if (pens.Of(segment).SetIn(program)) drawRange(program, strip, segment);
        }
      }
    }
  }

 private:
  struct Tile {
    QzMapRenderDataPtr<Builder> data;
    std::span<const RenderInstruction> places;
  };

  std::vector<Tile> tiles_;
};

}  // namespace

void QzMapEdgeRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                               DrawGroups groups, const QzMapStyleParamsFactory& styles) {
  Pens pens(styles, textures_, camera.GetZoom());
  const Strips<QzMapOffsetEdgeBuilder> plain(tiles,
                                             std::mem_fn(&QzMapTile::GetOffsetEdgeRenderData));
  const Strips<QzMapOffsetPatternedEdgeBuilder> patterned(
      tiles, std::mem_fn(&QzMapTile::GetOffsetPatternedEdgeRenderData));
  const QzMapCRC traffic("traffic");
  for (const QzMapCRC& group : groups) {
    // The loop ends here rather than skipping one entry: with groups a, traffic, b just a is
    // drawn.
    if (group == traffic) break;
    // Both layouts are drawn within a group before the next begins, so a later group covers an
    // earlier one whichever layout either has.
    plain.Draw(group, tools_, eShdrU202VectorOffset, camera, pens);
    patterned.Draw(group, tools_, eShdrU202VectorOffsetFloatUV, camera, pens);
  }
}

void QzMapEdgeRenderer::RenderRoutes(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                     DrawGroups groups,
                                     const QzMapTileRouteProxy::RouteOrder& order,
                                     const QzMapStyleParamsFactory& styles) {
  Pens pens(styles, textures_, camera.GetZoom());
  for (const auto& route : order) {
    if (!*route.second) continue;
    // The strips are made for each route, and a route is drawn with all its groups before the
    // next. One later in the order thus lies wholly over an earlier one, outlines included. The
    // pens are shared, so routes of one style read it once.
    const Strips<QzMapOffsetEdgeBuilder> strips(
        tiles, [&](const QzMapTile& tile) { return tile.GetOffsetRouteRenderData(route.first); });
    for (const QzMapCRC& group : groups) {
      strips.Draw(group, tools_, eShdrU202VectorOffset, camera, pens);
    }
  }
}

void QzMapEdgeRenderer::RenderTraffic(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                      QzMapColor debugColor,
                                      const QzMapStyleParamsFactory& styles) {
  Pens pens(styles, textures_, camera.GetZoom());
  // This level has its colour from the start, so the styles are never asked for it. A debugColor
  // with alpha 0 hides it.
  std::unordered_map<std::string, QzMapColor> colors{{"debug_unknown", debugColor}};
  const auto colorOf = [&](const std::string& level) {
    // try_emplace adds a default colour if the level is new and tells so, with a single lookup.
    // The styles are then asked once for each level in a call.
    const auto [entry, isNew] = colors.try_emplace(level);
    if (isNew) entry->second = styles.GetTrafficParams(level).Color();
    return entry->second;
  };

  QzMapShdr& program = tools_.UseFogged(eShdrU202Traffic, camera);
  for (const auto& [coord, entry] : tiles) {
    const auto& [tile, places] = entry;
    const QzMapTile::TrafficData& data = tile->GetOffsetTrafficRenderData();
    // The vertices are bound once for a tile, and the index buffers below all refer to them.
    if (!data || tile->GetTrafficIBOMap().empty() || !setBuffer(program, data->GetVBO())) continue;
    for (const auto& [keys, indices] : tile->GetTrafficIBOMap()) {
      const auto& [level, road] = keys;
      const Pens::Style& style = pens.Of(road);
      // A copy, because the cached style serves every level on such roads, and a colour written
      // into it would stay there.
      Pen pen = style.traffic;
      pen.color = colorOf(level);
      // An invisible level is dropped before texture or indices are bound.
      if (pen.color.alpha == 0 || !pen.SetIn(program) || !setBuffer(program, indices)) continue;
      // The shift is no part of a Pen, so SetIn doesn't set it.
      program.SetEdgeShiftMultiplier(style.trafficShift);
      for (const RenderInstruction& place : places) {
        program.SetModelView(*place.modelView);
        program.DrawIndexed(strip, indices->Count());
      }
    }
  }
}
