#pragma once

#include "renderer/annotations/QzMapAnnotation.h"
#include "renderer/annotations/QzMapAnnotationIcon.h"

class QzMapCamera;

// A picture at a fixed place of the oriented screen, in pixels from its top left. Made on any
// thread; what it adds to its base is then for the drawing thread.
class QzMapAnnotation2D : public QzMapOverlayAnnotation {
 public:
  // The icon's x, y, width and height of the parameters are its rectangle.
  QzMapAnnotation2D(Qz::Graphics::RenderInterfacePtr device, const QzMapAnnotationParams& params,
                    QzMapTexturePtr texture, std::string iconName);

  bool SetLocation(const Qz::math::DM5Position&) override { return false; }
  void Reposition(float x, float y, uint32_t width, uint32_t height);

  eQzMapLayer GetLayer() const { return layer_; }
  QzMapAnnotationIcon& GetIconTextureInfo() { return icon_; }
  // A strip of four vertices, for the camera's 2D matrix.
  const QzMapVBOPtr<Qz::math::VertexTP3>& GetVBO() const { return vbo_; }
  // Fills the distance and, inside, the place of the hit.
  AnnotationSearchResult Hit(uint32_t touchX, uint32_t touchY, const QzMapCamera& camera) const;

 private:
  const Qz::Graphics::RenderInterfacePtr device_;
  const eQzMapLayer layer_;
  QzMapAnnotationIcon icon_;
  QzMapIconQuad quad_;
  QzMapVBOPtr<Qz::math::VertexTP3> vbo_;
};
