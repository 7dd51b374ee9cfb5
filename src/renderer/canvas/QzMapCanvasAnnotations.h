#pragma once

#include <map>
#include <memory>
#include <variant>
#include <vector>

#include "renderer/canvas/QzMapAnnotationLayers.h"
#include "renderer/canvas/QzMapCanvasServices.h"
#include "renderer/culling/QzMapCullObject.h"

class IQzMapVehicle;
class QzMapAnnotation;
class QzMapBillboardLabelParams;
class QzMapCullSystem;
class QzMapModel;

// What the host has placed on one view. Any thread may prepare an annotation, which gives it its
// handle; the rest is for the drawing thread.
class QzMapCanvasAnnotations {
 public:
  using Updates = std::map<uint64_t, QzMapAnnotationParams>;  // by the pickable's id

  // A prepared annotation. Without a handle there is none.
  struct AnnotationPackage {
    std::variant<std::shared_ptr<QzMapAnnotation2D>, std::shared_ptr<QzMapAnnotation3D>,
                 std::shared_ptr<QzMapAnnotationScreen>,
                 std::shared_ptr<QzMapBillboardLabelBuilder>>
        annotation;
    eQzMapLayer layer = eAnnotationLayer_NoLayer;
    QzMapAnnotationId handle = nullptr;
    float priority = 0;  // among the screen annotations of its layer
  };

  // The cull system must outlive it.
  QzMapCanvasAnnotations(QzMapCanvasServices services, std::shared_ptr<IQzMapVehicle> vehicle,
                         QzMapCullSystem& cull);
  ~QzMapCanvasAnnotations();

  // Without a texture the parameters name the icon.
  AnnotationPackage PrepareAnnotation(const QzMapAnnotationParams& params,
                                      const QzMapTexturePtr& texture,
                                      const QzMapPickablePtr& pickable) const;
  AnnotationPackage Prepare2DAnnotation(const QzMapAnnotationParams& params,
                                        const QzMapTexturePtr& texture,
                                        const QzMapPickablePtr& pickable) const;
  AnnotationPackage PrepareBillboardLabelAnnotation(const QzMapBillboardLabelParams& params,
                                                    const QzMapPickablePtr& pickable) const;

  void CreateAnnotation(const AnnotationPackage& package);
  void AddModelAnnotation(const std::shared_ptr<QzMapAnnotationModel>& annotation,
                          QzMapAnnotationId handle, const std::shared_ptr<QzMapModel>& model,
                          const QzMapPickablePtr& pickable);
  void RemoveAnnotation(QzMapAnnotationId handle);
  void ClearAnnotationLayer(eQzMapLayer layer);

  // For those that the layer holds now, and for the icons that tiles bring there from now on.
  void SetAnnotationLayerEnabled(eQzMapLayer layer, bool enabled);
  const std::map<eQzMapLayer, bool>& SwitchedLayers() const { return switchedLayers_; }
  // For all that have a pickable of this id, the icons of tiles included.
  void UpdateAnnotationEnabled(uint64_t id, bool enabled);
  void UpdateAnnotationDrawMe(uint64_t id, bool drawMe);
  // An annotation that was made with a graphic keeps it; only the part that it shows changes.
  void UpdateAnnotation(const Updates& updates);
  void Reposition2DAnnotation(QzMapAnnotationId handle, float x, float y, uint32_t width,
                              uint32_t height);

  const QzMapAnnotationLayers& Layers() const { return layers_; }
  // The enabled 2D and screen annotations within a radius of a pixel.
  std::vector<AnnotationSearchResult> HitOverlays(uint32_t x, uint32_t y, float radius,
                                                  const QzMapCamera& camera) const;

 private:
  struct Record {
    QzMapAnnotationId handle;
    float priority = 0;
  };

  AnnotationPackage PrepareScreenAnnotation(const QzMapAnnotationParams& params,
                                            const QzMapTexturePtr& texture,
                                            const QzMapPickablePtr& pickable) const;
  AnnotationPackage Prepare3DAnnotation(const QzMapAnnotationParams& params,
                                        const QzMapTexturePtr& texture,
                                        const QzMapPickablePtr& pickable) const;
  template <class Kind>
  AnnotationPackage Register(const std::shared_ptr<Kind>& annotation, eQzMapLayer layer,
                             const QzMapPickablePtr& pickable) const;
  QzMapTexturePtr LoadIcon(const std::string& name) const;

  void Insert(eQzMapLayer layer, const std::shared_ptr<QzMapAnnotation2D>& annotation);
  void Insert(eQzMapLayer layer, const std::shared_ptr<QzMapAnnotation3D>& annotation);
  void Insert(eQzMapLayer layer, const std::shared_ptr<QzMapAnnotationScreen>& annotation);
  void Insert(eQzMapLayer layer, const std::shared_ptr<QzMapBillboardLabelBuilder>& annotation);
  void Forget(const QzMapAnnotation& annotation);
  template <class Switch>
  void SwitchThoseWithId(uint64_t id, Switch change) const;

  const QzMapCanvasServices services_;
  const std::shared_ptr<IQzMapVehicle> vehicle_;
  QzMapCullSystem& cull_;
  QzMapAnnotationLayers layers_;
  std::map<const QzMapAnnotation*, Record> records_;  // of all in the layers
  std::map<eQzMapLayer, bool> switchedLayers_;
};
