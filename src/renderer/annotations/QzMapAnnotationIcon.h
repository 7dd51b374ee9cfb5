#pragma once

#include <memory>
#include <string>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/culling/QzMapCullBasedRenderInstructions.h"
#include "renderer/images/QzMapTexture.h"
#include "renderer/styles/QzMapAnnotationParams.h"

// The picture of an annotation. Its vertices always span the unit square; the renderer maps that to
// the rectangle here. The name is empty when the host gave the texture itself.
struct QzMapAnnotationIcon : QzMapIconImage {
  QzMapAnnotationIcon(const QzMapAnnotationParams& params, QzMapTexturePtr picture,
                      std::string iconName)
      : texture(std::move(picture)) {
    name = std::move(iconName);
    SetRectangle(params);
  }

  void SetRectangle(const QzMapAnnotationParams& params) {
    left = float(params.GetTexCoordLeft());
    bottom = float(params.GetTexCoordBottom());
    right = float(params.GetTexCoordRight());
    top = float(params.GetTexCoordTop());
  }

  QzMapTexturePtr texture;  // may be null, or not loaded yet
};

// A rectangle of pixels, between the picture's lower left and upper right corners.
struct QzMapIconQuad {
  // Around the anchor, y up.
  static QzMapIconQuad Anchored(const QzMapAnnotationParams& params);

  // As a strip of four vertices.
  QzMapVBOPtr<Qz::math::VertexTP3> MakeVBO(const Qz::Graphics::RenderInterfacePtr& device) const;
  // 0 inside.
  float DistanceTo(const Qz::math::Point3f& point) const;

  Qz::math::Point3f lowerLeft;
  Qz::math::Point3f upperRight;
};
