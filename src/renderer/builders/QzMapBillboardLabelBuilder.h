#pragma once

#include <optional>

#include "renderer/annotations/QzMapAnnotation.h"
#include "renderer/builders/QzMapLabelTexts.h"
#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/styles/QzMapLabelParams.h"

class QzMapStyleParamsFactory;

// Texts that face the viewer, each on a sign if its style names one, in pixels around their
// anchors. It is one of two things: the package of a tile's labels, which builds as soon as all
// glyphs are loaded; or an annotation of one label, which is never queued.
class QzMapBillboardLabelBuilder final : public QzMapTilePackage, public QzMapCulledAnnotation {
 public:
  using RenderData = QzMapRenderDataPtr<QzMapBillboardLabelBuilder>;

  // The package. The labels may not change any more.
  QzMapBillboardLabelBuilder(WeakDevice renderInterface, const TilePtr& tile,
                             const QzMapGlyphServerPtr& glyphServer, QzMapLabelsPtr labels,
                             const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory);
  uint32_t Count() override { return Build() ? m_geometry.Count() : 0; }

  // The annotation. It needs a label.
  QzMapBillboardLabelBuilder(WeakDevice renderInterface, const QzMapGlyphServerPtr& glyphServer,
                             const QzMapLabelPtr& label, QzMapBillboardLabelParams params);
  // Null until the glyphs are loaded. For the drawing thread.
  const RenderData& GetRenderData();
  void AttachPickable(QzMapPickablePtr pickable);
  const QzMapPresentationPtr& CullPresentation() const { return m_cullObjectPresentation; }
  QzMapCullObjectPtr GetCullObject() const override;

 private:
  using Text = QzMapLabelTexts<QzMapBillboardLabelParams>::Text;

  struct Annotation {
    QzMapLabelPtr label;
    QzMapBillboardLabelParams params;
    std::weak_ptr<QzMapGlyphServer> glyphServer;
    QzMapGlyphStringPtr glyphs{};
    RenderData renderData{};
  };

  bool DeliverTo(QzMapTile& tile, const Device& device) override;
  bool Build();
  void BuildLabel(const Text& text, const QzMapCullObjectPtr& cullObject);

  const Qz::math::QuadCoord m_tileCoord;
  QzMapLabelTexts<QzMapBillboardLabelParams> m_texts;
  bool m_built = false;
  QzMapGeometry<QzMapBillboardLabelBuilder> m_geometry;

  std::optional<Annotation> m_annotation;
  const QzMapPresentationPtr m_cullObjectPresentation;
};
