/*
 * Builds a style the first time it is asked for, keeps it in a map and returns a copy.
 * Annotations, labels and polygons have an entry for each pair of zoom level and name; the other
 * kinds have one for each name. The maps share one mutex, which is held while a missing style is
 * built, so two threads never build the same entry twice.
 */
#include "renderer/styles/QzMapStyleParamsFactory.h"

QzMapAnnotationParams QzMapStyleParamsFactory::GetAnnotationParams(const std::string& name,
                                                                   uint32_t zoom) const {
  std::lock_guard lock(mutex_);
  // try_emplace builds the style from conf_, name and zoom only if the name is missing at this
  // level. The copy is made before the lock is released, so a later ResetFactory cannot pull the
  // entry from under the caller.
  return annotations_[zoom].try_emplace(name, conf_, name, zoom).first->second;
}

QzMapBillboardLabelParams QzMapStyleParamsFactory::GetBillboardLabelParams(const std::string& name,
                                                                           uint32_t zoom) const {
  std::lock_guard lock(mutex_);
  return billboardLabels_[zoom].try_emplace(name, conf_, name, zoom).first->second;
}

QzMapFlatLabelParams QzMapStyleParamsFactory::GetFlatLabelParams(const std::string& name,
                                                                 uint32_t zoom) const {
  std::lock_guard lock(mutex_);
  return flatLabels_[zoom].try_emplace(name, conf_, name, zoom).first->second;
}

QzMapPolygonParams QzMapStyleParamsFactory::GetPolygonParams(const std::string& name,
                                                             uint32_t zoom) const {
  std::lock_guard lock(mutex_);
  return polygons_[zoom].try_emplace(name, conf_, name, zoom).first->second;
}

QzMapEdgeParams QzMapStyleParamsFactory::GetEdgeParams(const std::string& name,
                                                       uint32_t zoom) const {
  std::lock_guard lock(mutex_);
  // One entry serves all levels and is built with the zoom of the first request, so the copy is
  // set to the caller's level. Asked at 3 and then at 7, the second caller gets the entry made for
  // 3 with its zoom level set to 7.
  QzMapEdgeParams style = edges_.try_emplace(name, conf_, name, zoom).first->second;
  style.SetZoomLevel(zoom);
  return style;
}

QzMapLandmarkParams QzMapStyleParamsFactory::GetLandmarkParams(const std::string& name) const {
  std::lock_guard lock(mutex_);
  return landmarks_.try_emplace(name, conf_, name).first->second;
}

QzMapArrowParams QzMapStyleParamsFactory::GetArrowParams(const std::string& name) const {
  std::lock_guard lock(mutex_);
  return arrows_.try_emplace(name, conf_, name).first->second;
}

QzMapTrafficParams QzMapStyleParamsFactory::GetTrafficParams(const std::string& name) const {
  std::lock_guard lock(mutex_);
  return traffic_.try_emplace(name, conf_, name).first->second;
}

void QzMapStyleParamsFactory::ResetFactory() {
  // Copies already handed out are unaffected.
  std::lock_guard lock(mutex_);
  annotations_.clear();
  billboardLabels_.clear();
  flatLabels_.clear();
  polygons_.clear();
  edges_.clear();
  landmarks_.clear();
  arrows_.clear();
}
