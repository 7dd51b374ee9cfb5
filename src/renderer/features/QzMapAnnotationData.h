#pragma once

#include <set>
#include <string>

#include "renderer/config/QzMapPickables.h"
#include "renderer/proxies/QzMapDataRequest.h"
#include "renderer/styles/QzMapAnnotationParams.h"

// A request for the icons of one tile. One thread at a time fills it, then sets its result once.
class QzMapAnnotationData : public QzMapTileDataRequest {
 public:
  explicit QzMapAnnotationData(bool lowDetail = false) : lowDetail_(lowDetail) {}

  bool LowDetail() const { return lowDetail_; }

  // Only those of the style "billboard_icon" are taken.
  virtual void CreateAnnotation(QzMapAnnotationParams params, QzMapPickablePtr pickable) = 0;
  virtual QzMapAnnotationParams GetDefaultAnnotationParams(const std::string& name,
                                                           uint32_t zoomLevel) const = 0;
  // What the tile holds on that layer goes when the new icons arrive.
  virtual void ClearAnnotationLayer(eQzMapLayer layer) = 0;
  // None stands for all.
  virtual std::set<eQzMapLayer> RequestedLayers() = 0;

 private:
  const bool lowDetail_;
};

// A request for the traffic of one tile: the level of each flow, and the incidents as icons.
class QzMapTrafficData : public QzMapAnnotationData {
 public:
  using QzMapAnnotationData::QzMapAnnotationData;

  virtual void NewTrafficFlow(const std::string& flowKey, const std::string& level) = 0;
};
