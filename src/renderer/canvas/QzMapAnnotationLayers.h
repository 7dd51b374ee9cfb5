#pragma once

#include <map>
#include <memory>
#include <vector>

#include "renderer/config/QzMapEnums.h"

class QzMapAnnotation2D;
class QzMapAnnotation3D;
class QzMapAnnotationModel;
class QzMapAnnotationScreen;
class QzMapBillboardLabelBuilder;

// The annotations of one view, by kind and layer. Within a layer they lie in the order of their
// coming, those of the screen by rising priority first.
struct QzMapAnnotationLayers {
  template <class Kind>
  using Of = std::map<eQzMapLayer, std::vector<std::shared_ptr<Kind>>>;

  Of<QzMapAnnotation2D> flat;
  Of<QzMapAnnotation3D> standing;
  Of<QzMapAnnotationModel> models;
  Of<QzMapAnnotationScreen> screen;
  Of<QzMapBillboardLabelBuilder> labels;
};
