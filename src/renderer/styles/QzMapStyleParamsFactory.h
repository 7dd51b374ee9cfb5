#pragma once

#include <map>
#include <mutex>

#include "renderer/styles/QzMapArrowParams.h"
#include "renderer/styles/QzMapEdgeParams.h"
#include "renderer/styles/QzMapLabelParams.h"
#include "renderer/styles/QzMapLandmarkParams.h"
#include "renderer/styles/QzMapPolygonParams.h"
#include "renderer/styles/QzMapTrafficParams.h"

// Reads each style of a view once and hands out copies. Any thread may call it; its lock is taken
// before that of the settings.
class QzMapStyleParamsFactory {
 public:
  explicit QzMapStyleParamsFactory(std::shared_ptr<QzMapConf> conf) : conf_(std::move(conf)) {}

  QzMapAnnotationParams GetAnnotationParams(const std::string& name, uint32_t zoom) const;
  QzMapBillboardLabelParams GetBillboardLabelParams(const std::string& name, uint32_t zoom) const;
  QzMapFlatLabelParams GetFlatLabelParams(const std::string& name, uint32_t zoom) const;
  QzMapEdgeParams GetEdgeParams(const std::string& name, uint32_t zoom) const;
  QzMapPolygonParams GetPolygonParams(const std::string& name, uint32_t zoom) const;
  QzMapLandmarkParams GetLandmarkParams(const std::string& name) const;
  QzMapArrowParams GetArrowParams(const std::string& name) const;
  QzMapTrafficParams GetTrafficParams(const std::string& name) const;

  // Styles are read anew from now on, except those of the traffic.
  void ResetFactory();

 private:
  template <class Style>
  using ByName = std::map<std::string, Style>;
  template <class Style>
  using ByZoom = std::map<uint32_t, ByName<Style>>;

  const std::shared_ptr<QzMapConf> conf_;

  mutable std::mutex mutex_;
  mutable ByZoom<QzMapAnnotationParams> annotations_;
  mutable ByZoom<QzMapBillboardLabelParams> billboardLabels_;
  mutable ByZoom<QzMapFlatLabelParams> flatLabels_;
  mutable ByZoom<QzMapPolygonParams> polygons_;
  mutable ByName<QzMapEdgeParams> edges_;
  mutable ByName<QzMapLandmarkParams> landmarks_;
  mutable ByName<QzMapArrowParams> arrows_;
  mutable ByName<QzMapTrafficParams> traffic_;
};
