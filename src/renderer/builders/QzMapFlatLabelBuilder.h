#pragma once

#include "renderer/builders/QzMapGlyphPlacement.h"
#include "renderer/builders/QzMapLabelTexts.h"
#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/packages/BoundingBoxDisplayConfig.h"
#include "renderer/packages/QzMapFlatLabelBuildData.h"
#include "renderer/styles/QzMapLabelParams.h"

class QzMapStyleParamsFactory;

// The texts of a tile that lie in the map, along a line or around a point, sized for the tile's
// requested text zoom. Each is built in several variants, of which the cull system shows the one
// that reads upright. It builds as soon as all glyphs are loaded.
class QzMapFlatLabelBuilder final : public QzMapTilePackage {
 public:
  QzMapFlatLabelBuilder(WeakDevice renderInterface, const TilePtr& tile,
                        const QzMapGlyphServerPtr& glyphServer,
                        std::shared_ptr<QzMapFlatLabelBuildData> buildData,
                        const BoundingBoxDisplayConfig& boundingBoxDisplay,
                        const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory);

  uint32_t Count() override { return m_geometry.Count(); }

 private:
  using Text = QzMapLabelTexts<QzMapFlatLabelParams>::Text;

  // The quads of one line of glyphs; none when it could not be placed.
  struct Span : QzMapVertexRange {
    QzMapColor debugColor;
    Qz::math::Vec3f up;
  };

  bool DeliverTo(QzMapTile& tile, const Device& device) override;
  bool IsOvertaken(const QzMapTile& tile) const;
  bool Build();
  void BuildLabel(const Text& text);
  void BuildSplineLabel(const Text& text);
  void BuildPointLabel(const Text& text, const Qz::math::Point3d& centre, bool flipped);
  Span BuildSplineLabelGeometry(const QzMapFlatLabelParams& params,
                                const QzMapGlyphStringPtr& glyphs, const Qz::math::Polyline& points,
                                eSplineLabelDirection direction);
  void AddToCullSystem(const Text& text, const Span& span, double cullRange);
  void AddSegment(const Text& text, QzMapVertexRange quads, QzMapCullObjectPtr object);

  const std::shared_ptr<QzMapFlatLabelBuildData> m_buildData;
  const BoundingBoxDisplayConfig m_boundingBoxDisplay;
  const float m_textZoomLevel;
  const Qz::math::QuadCoord m_tileCoord;
  const Qz::math::Point3d m_tileOrigin;
  QzMapLabelTexts<QzMapFlatLabelParams> m_texts;
  bool m_built = false;
  QzMapGeometry<QzMapFlatLabelBuilder> m_geometry;
};
