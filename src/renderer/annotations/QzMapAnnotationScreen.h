#pragma once

#include <mutex>
#include <optional>

#include "renderer/annotations/QzMapAnnotation.h"
#include "renderer/annotations/QzMapAnnotationIcon.h"
#include "renderer/text/QzMapGlyphString.h"

class IQzMapVehicle;
class QzMapCamera;
class QzMapGlyphServer;

// An icon with a text, sized in pixels and anchored on the map or at the vehicle. Made on any
// thread; its icon, buffer and hits are then for the drawing thread.
class QzMapAnnotationScreen : public QzMapOverlayAnnotation {
 public:
  // The icon is a strip, the others are triangles; they wind differently, so cull no faces.
  struct Segment {
    QzMapVertexRange icon, halo, text;
  };

  // With a vehicle it follows that, and moving it moves the vehicle.
  QzMapAnnotationScreen(Qz::Graphics::RenderInterfacePtr device,
                        const QzMapAnnotationParams& params, QzMapTexturePtr texture,
                        std::string iconName, std::weak_ptr<QzMapGlyphServer> glyphServer,
                        std::shared_ptr<IQzMapVehicle> vehicle);

  Qz::math::DM5Position GetWorldPos() const;
  bool SetLocation(const Qz::math::DM5Position& position) override;

  eQzMapLayer GetLayer() const { return layer_; }
  QzMapAnnotationIcon& GetIconTextureInfo() { return icon_; }
  // For the camera's screen matrix. Null until the text's glyphs are loaded: ask every frame.
  const QzMapVBOPtr<Qz::math::VertexCTP3>& GetVBO();
  const Segment& GetSegment() const { return segment_; }
  // Fills the distances and, inside the icon, the pixel hit, counted from its lower left corner.
  AnnotationSearchResult Hit(uint32_t touchX, uint32_t touchY, const QzMapCamera& camera) const;

 private:
  void Build();

  const Qz::Graphics::RenderInterfacePtr device_;
  const std::weak_ptr<QzMapGlyphServer> glyphServer_;
  const std::shared_ptr<IQzMapVehicle> vehicle_;
  const eQzMapLayer layer_;
  const QzMapIconQuad quad_;
  QzMapAnnotationIcon icon_;
  std::unique_ptr<const QzMapAnnotationParams> params_;  // until it is built
  QzMapGlyphStringPtr glyphs_;                           // held, so that they stay in the atlas
  QzMapVBOPtr<Qz::math::VertexCTP3> vbo_;
  Segment segment_;

  mutable std::mutex positionMutex_;
  Qz::math::DM5Position position_;
};
