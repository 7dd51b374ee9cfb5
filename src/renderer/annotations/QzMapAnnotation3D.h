#pragma once

#include "renderer/annotations/QzMapAnnotation.h"
#include "renderer/annotations/QzMapAnnotationIcon.h"

class IQzMapVehicle;

// An icon that stands in the scene and takes part in culling: fixed, billboard, sprite or splatted,
// as its parameters say. Made on any thread; what it adds to its base is then for the drawing
// thread.
class QzMapAnnotation3D : public QzMapCulledAnnotation {
 public:
  // On the vehicle's layer it is a sprite that follows the vehicle.
  QzMapAnnotation3D(const Qz::Graphics::RenderInterfacePtr& device,
                    const QzMapAnnotationParams& params,
                    const std::shared_ptr<IQzMapVehicle>& vehicle, QzMapTexturePtr texture,
                    std::string iconName);

  QzMapCullObjectPtr GetCullObject() const override { return presentation_->CullObjectModel(); }
  const QzMapPresentationPtr& CullPresentation() const { return presentation_; }
  void AttachPickable(QzMapPickablePtr pickable) {
    GetCullObject()->SetPickable(std::move(pickable));
  }
  const QzMapPickablePtr& GetPickable() const {
    return presentation_->CullObjectModel()->GetPickable();
  }

  eQzMapLayer GetLayer() const { return GetCullObject()->GetAnnotationLayer(); }
  QzMapAnnotationIcon& GetIconTextureInfo() { return icon_; }
  // A strip of four vertices, for the presentation's matrix.
  const QzMapVBOPtr<Qz::math::VertexTP3>& GetVBO() const { return vbo_; }

 private:
  const QzMapPresentationPtr presentation_;
  const QzMapVBOPtr<Qz::math::VertexTP3> vbo_;
  QzMapAnnotationIcon icon_;
};
