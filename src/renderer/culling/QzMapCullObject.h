#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "geometry/DM5Position.h"
#include "geometry/OrientedBoundingBox.h"
#include "geometry/QuadCoord.h"
#include "geometry/Vertex.h"
#include "renderer/config/QzMapCRC.h"
#include "renderer/config/QzMapParam.h"
#include "renderer/config/QzMapPickables.h"

class QzMapAnnotationParams;
class QzMapCamera;
class QzMapCullObject;
class QzMapTexture;
struct QzMapGroupIconParams;
template <class Vertex>
class QzMapVBO;

using QzMapCullObjectPtr = std::shared_ptr<QzMapCullObject>;
using QzMapCullObjects = std::vector<QzMapCullObjectPtr>;

// How important something is; the higher wins. Several objects may share one.
class QzMapCullPriority {
 public:
  explicit QzMapCullPriority(float value) : value_(value) {}
  float Get() const { return value_ + bias_; }
  float GetBias() const { return bias_; }
  void SetBias(float bias) { bias_ = bias; }

 private:
  float value_;
  float bias_ = 0;
};

// One thing that competes for room on the screen: a label, an icon, a model or the vehicle. It
// holds nothing that depends on a camera; its kinds differ in how they stand before one.
//
// Its maker fills it, then hands it to the drawing thread. After that any thread may still move,
// enable or hide it.
class QzMapCullObject {
 public:
  using Point3d = Qz::math::Point3d;
  using Box = Qz::math::OrientedBoundingBox<float>;
  using Rect = Qz::math::OrientedBoundingRect<float>;
  using OutlineVBO = QzMapVBO<Qz::math::VertexCP3>;
  using GroupParams = std::shared_ptr<QzMapGroupIconParams>;

  // A shared record, or a number for one of its own.
  struct Priority {
    Priority(std::shared_ptr<QzMapCullPriority> shared) : record(std::move(shared)) {}
    Priority(float value) : record(std::make_shared<QzMapCullPriority>(value)) {}
    std::shared_ptr<QzMapCullPriority> record;
  };

  // An empty name is no immunity group. While a show flag reads false, the object is disabled.
  QzMapCullObject(const Point3d& position, Priority priority, std::string immunityGroup,
                  QzMapParam<bool> showFlag = {});
  virtual ~QzMapCullObject() = default;

  // From the object's own frame to the eye's.
  virtual Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const = 0;
  virtual Point3d GetPositionDM5() const;
  virtual void SetElevationDM5(double elevation);
  void SetPositionDM5(const Qz::math::DM5Position& position);

  // Its footprint, in its own frame. Without one it is never enabled.
  void AddBox(const Box& box) { boxes_.push_back(box); }
  void AddRect(const Rect& rect) { rects_.push_back(rect); }
  const std::vector<Box>& RawBoxBounds() const { return boxes_; }
  const std::vector<Rect>& RawRectBounds() const { return rects_; }
  // How much larger its footprint is than itself, when it wants room around it.
  void SetRoomFactor(float factor) { roomFactor_ = factor; }
  float RoomFactor() const { return roomFactor_; }
  void SetStaticBoundingBoxVBO(std::shared_ptr<OutlineVBO> vbo) { outline_ = std::move(vbo); }
  const std::shared_ptr<OutlineVBO>& GetStaticBoundingBoxVBO() const { return outline_; }

  // A disabled object gives up its room; a hidden one keeps it.
  void SetEnabled(bool enabled) { enabled_ = enabled; }
  void SetImmunityEnabled(bool enabled) { immunityEnabled_ = enabled; }
  bool IsEnabled() const;
  void SetDrawMe(bool draw) { drawMe_ = draw; }
  bool IsHidden() const { return !drawMe_; }

  float GetPriority() const { return priority_->Get(); }
  float GetPriorityBias() const { return priority_->GetBias(); }
  void SetPriorityBias(float bias) { priority_->SetBias(bias); }
  const std::string& ImmunityGroupName() const { return immunityGroup_; }

  // Takes from a style: always shown, layer, cull distance, and the transition's time and type.
  void ApplyStyle(const QzMapAnnotationParams& style);
  // Never gives way to another.
  void SetAlwaysShow(bool always) { alwaysShow_ = always; }
  bool AlwaysShow() const { return alwaysShow_; }
  void SetAnnotationLayer(eQzMapLayer layer) { layer_ = layer; }
  eQzMapLayer GetAnnotationLayer() const { return layer_; }
  // If above 0, it is not admitted farther than this from the point looked at.
  void SetCullDistance(double distance) { cullDistance_ = distance; }
  double GetCullDistance() const { return cullDistance_; }
  void SetTransitionDuration(float seconds) { transitionSeconds_ = seconds; }
  float GetTransitionDuration() const { return transitionSeconds_; }
  void SetTransitionType(eAnnotationTransitionType type) { transitionType_ = type; }
  eAnnotationTransitionType GetTransitionType() const { return transitionType_; }
  void SetProjectionStyle(eQzMapProjectionStyle style) { projectionStyle_ = style; }
  eQzMapProjectionStyle GetProjectionStyle() const { return projectionStyle_; }
  // What it fades to over the vehicle.
  void SetAlpha(float alpha) { alpha_ = alpha; }
  float Alpha() const { return alpha_; }

  // With a range, it shows only while its up is within half that angle of the screen's.
  void SetUpVector(const Qz::math::Vec3f& up) { up_ = up; }
  const Qz::math::Vec3f& UpVector() const { return up_; }
  void SetCullRange(double degrees) { cullRange_ = degrees; }
  bool CullOnRange() const { return cullRange_.has_value(); }
  double CullRange() const { return cullRange_.value_or(0); }

  // It then shows only with that tile.
  void SetTileSpecific(const Qz::math::QuadCoord& tile) { tile_ = tile; }
  const std::optional<Qz::math::QuadCoord>& IsTileSpecific() const { return tile_; }
  // Of its text, by which repeated and rejected labels are known.
  void SetCheckSum(QzMapCRC checkSum) { checkSum_ = std::move(checkSum); }
  const QzMapCRC& GetCheckSum() const { return checkSum_; }
  // The same for all that say the same on one layer.
  std::pair<uint32_t, eQzMapLayer> GetLabel() const { return {checkSum_.Value(), layer_}; }

  // What a hit answers. A null pickable changes nothing.
  void SetPickable(QzMapPickablePtr pickable);
  const QzMapPickablePtr& GetPickable() const { return pickable_; }
  void SetAnnotationInfo(QzMapAnnotationId annotation,
                         const std::shared_ptr<QzMapTexture>& texture);
  QzMapAnnotationId GetAnnotation() const { return annotation_; }
  std::shared_ptr<QzMapTexture> GetAnnotationTexture() const { return texture_.lock(); }

  // An object may belong to a family of icons, or be the group icon of one; never both.
  void SetSuperGroupParams(GroupParams family);
  const GroupParams& GetSuperGroupParams() const { return family_; }
  void SetIsGroupOf(GroupParams family);
  const GroupParams& IsGroupOf() const { return groupOf_; }
  bool IsGroupOf(const QzMapCullObject& other) const {
    return groupOf_ && groupOf_ == other.family_;
  }
  static bool SameSuperGroup(const QzMapCullObject& a, const QzMapCullObject& b) {
    return a.family_ && a.family_ == b.family_;
  }
  static bool SameIsGroupOf(const QzMapCullObject& a, const QzMapCullObject& b) {
    return a.groupOf_ && a.groupOf_ == b.groupOf_;
  }

  // A group icon holds its members weakly, each once.
  void AddMember(const QzMapCullObjectPtr& member);
  void RemoveMember(const QzMapCullObjectPtr& member);
  // Those that still live.
  QzMapCullObjects Members() const;
  // Takes all members from another group icon.
  void Consolidate(QzMapCullObject& other);
  // Forgets the dead members, and answers whether none is left.
  bool EmptyGroup();

 private:
  mutable std::mutex positionMutex_;
  Point3d position_;
  std::atomic<bool> enabled_ = true;
  std::atomic<bool> drawMe_ = true;
  bool immunityEnabled_ = true;
  bool alwaysShow_ = false;
  QzMapParam<bool> showFlag_;
  std::vector<Box> boxes_;
  std::vector<Rect> rects_;
  float roomFactor_ = 1;
  std::shared_ptr<OutlineVBO> outline_;
  std::shared_ptr<QzMapCullPriority> priority_;
  std::string immunityGroup_;
  eQzMapLayer layer_ = eAnnotationLayer_NoLayer;
  double cullDistance_ = -1;
  float transitionSeconds_ = 1;
  eAnnotationTransitionType transitionType_ = eAnnotationTransition_Resizing;
  eQzMapProjectionStyle projectionStyle_ = eProjectionStyle_Both;
  float alpha_ = 1;
  Qz::math::Vec3f up_{0, 1, 0};
  std::optional<double> cullRange_;
  std::optional<Qz::math::QuadCoord> tile_;
  QzMapCRC checkSum_;
  QzMapPickablePtr pickable_;
  QzMapAnnotationId annotation_ = nullptr;
  std::weak_ptr<QzMapTexture> texture_;
  GroupParams family_;
  GroupParams groupOf_;
  std::vector<std::weak_ptr<QzMapCullObject>> members_;
};
