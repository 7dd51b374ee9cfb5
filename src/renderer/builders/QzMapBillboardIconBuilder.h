#pragma once

#include <array>
#include <map>

#include "renderer/builders/QzMapGlyphWait.h"
#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/features/QzMapBillboardIcon.h"

// The icons of a tile with their texts, in pixels around each anchor, and a cull object for each.
// It builds on the drawing thread once all glyphs are loaded, and replaces on the tile every layer
// that it has icons for.
class QzMapBillboardIconBuilder final : public QzMapTilePackage {
 public:
  enum eDestination : int32_t { eDestinationTextIcons, eDestinationAnnotationIcons };
  using IconTextureInfo = QzMapIconImage;

  // The cleared layers are replaced even without icons. Either list may be null; neither may change
  // any more.
  QzMapBillboardIconBuilder(WeakDevice renderInterface, const TilePtr& tile,
                            eDestination destination, QzMapBillboardIconsPtr icons,
                            const QzMapLayersPtr& clearedLayers, bool iconsAsLabels);

  // For any thread.
  eDestination GetDestination() const { return m_destination; }
  uint32_t Count() override;

 private:
  // Icons that differ only in their image share a quad.
  struct Layer : QzMapGeometry<QzMapBillboardIconBuilder> {
    std::map<std::array<int, 4>, int32_t> quadsByPlacement;
  };

  bool DeliverTo(QzMapTile& tile, const Device& device) override;
  bool Build();
  void BuildIcon(const QzMapBillboardIcon& icon);
  QzMapCullObjectPtr MakeCullObject(const QzMapBillboardIcon& icon) const;
  static int32_t FindQuad(Layer& layer, const QzMapAnnotationParams& params);

  const eDestination m_destination;
  const Qz::math::QuadCoord m_tileCoord;
  const bool m_iconsAsLabels;
  QzMapBillboardIconsPtr m_icons;  // null once built
  QzMapGlyphWait m_glyphWait;
  std::map<eQzMapLayer, Layer> m_layers;
};
