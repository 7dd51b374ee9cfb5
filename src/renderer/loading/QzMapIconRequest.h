#pragma once

#include "foundation/log/TopicLog.h"
#include "renderer/builders/QzMapBillboardIconBuilder.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/features/QzMapPlausible.h"
#include "renderer/loading/QzMapTileRequest.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/text/QzMapGlyphServer.h"

// What the requests that bring icons share: they collect them, and make one package of them.
template <class Interface>
class QzMapIconRequest : public QzMapTileRequest<Interface> {
 public:
  using QzMapTileRequest<Interface>::QzMapTileRequest;

  QzMapAnnotationParams GetDefaultAnnotationParams(const std::string& name,
                                                   uint32_t zoomLevel) const override {
    return this->styles_->GetAnnotationParams(name, zoomLevel);
  }

  void ClearAnnotationLayer(eQzMapLayer layer) override { clearedLayers_->insert(layer); }

  std::set<eQzMapLayer> RequestedLayers() override {
    const QzMapTilePtr tile = this->tile_.lock();
    return tile ? tile->GetDirtyAnnotationLayers() : std::set<eQzMapLayer>();
  }

 protected:
  // An annotation of another style is logged in the owner's name, and dropped.
  void AddIcon(QzMapAnnotationParams params, QzMapPickablePtr pickable,
               const Qz::Foundation::Topic& topic, const char* owner) {
    if (params.GetStyle() != "billboard_icon") {
      QZ_LOG(topic, Error) << owner << "::CreateAnnotation: unknown style: \"" << params.GetStyle()
                           << "\"";
      return;
    }
    const auto glyphServer = this->services_.glyphServer.lock();
    if (!glyphServer || !QzMapIsPlausible(params.GetGlobalPosition())) return;
    auto glyphs = glyphServer->GetGlyphString(QzUTF8StringToUnicodeString(params.GetText()),
                                              params.GetFontFace(), params.GetFontFaceStyle(),
                                              params.GetFontSize(), params.GetFontHaloSize());
    icons_->emplace_back(std::move(params), std::move(glyphs), std::move(pickable));
  }

  bool HasIcons() const { return !icons_->empty(); }

  void QueueIcons(const QzMapTilePtr& tile, QzMapBillboardIconBuilder::eDestination destination) {
    const QzMapConf& conf = *this->conf_;
    this->template Queue<QzMapBillboardIconBuilder>(
        tile, destination, std::exchange(icons_, std::make_shared<QzMapBillboardIcons>()),
        clearedLayers_, *conf.GetParam<bool>("map.billboard_icons_as_billboard_labels"));
  }

 private:
  QzMapBillboardIconsPtr icons_ = std::make_shared<QzMapBillboardIcons>();
  const QzMapLayersPtr clearedLayers_ = std::make_shared<std::set<eQzMapLayer>>();
};
