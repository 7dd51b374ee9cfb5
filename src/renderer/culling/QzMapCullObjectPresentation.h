#pragma once

#include <memory>
#include <vector>

#include "renderer/culling/QzMapCullObject.h"
#include "renderer/culling/QzMapCullObjectAnimation.h"

class QzMapCullObjectPresentation;
using QzMapPresentationPtr = std::shared_ptr<QzMapCullObjectPresentation>;

// A cull object as it stands in one view: its matrix, its footprint on the screen and how far it
// has faded in. It is born culled and invisible. For the drawing thread only.
class QzMapCullObjectPresentation {
 public:
  using Presentation = QzMapCullObjectPresentation;
  using Matrixf = Qz::math::Matrixf;
  using Tetragon = Qz::math::OrientedBoundingTetragon2<float>;

  explicit QzMapCullObjectPresentation(QzMapCullObjectPtr object);
  QzMapCullObjectPresentation(QzMapCullObjectPtr object, const QzMapCamera& camera);
  QzMapCullObjectPresentation(QzMapCullObjectPtr object, const Matrixf& view,
                              std::shared_ptr<const Matrixf> projection);

  const QzMapCullObjectPtr& CullObjectModel() const { return object_; }

  // Places it before a camera.
  void Rebuild(const QzMapCamera& camera);
  // With the animation, once UpdateTransition has followed Rebuild.
  const Matrixf& ViewMatrix() const { return animatedView_; }
  // Only after it was placed.
  const Matrixf& ProjectionMatrix() const { return *projection_; }
  const Qz::math::Vec3f& WorldUp() const { return worldUp_; }
  Qz::math::Vec2f ScreenUp() const { return normalize(noZ(worldUp_)); }
  float EyeDistance() const;
  // In the eye's frame.
  const std::vector<QzMapCullObject::Box>& BoxBounds() const { return boxes_; }
  // The rectangles and the boxes' seen faces on the screen, which reaches from -1 to 1.
  const std::vector<QzMapCullObject::Rect>& RectBounds() const { return rects_; }
  const std::vector<Tetragon>& TetragonBounds() const { return tetragons_; }

  // A culled one stays visible while it fades out.
  void SetCulled(bool culled);
  bool IsCulled() const { return culled_; }
  void UpdateTransition(const QzMapCamera& camera, float seconds);
  float Transition() const { return transition_; }
  bool IsVisible() const { return transition_ > 0 && object_->IsEnabled() && !object_->IsHidden(); }
  // The factor for its colours' alpha.
  float Transparency() const { return animation_.Transparency(); }
  // Under the effect it fades to its alpha, not to 1.
  void SetUsesAlphaEffect(bool uses) { usesAlphaEffect_ = uses; }
  bool UsesAlphaEffect() const { return usesAlphaEffect_; }
  void SetAlpha(float alpha) { alpha_ = alpha; }
  float Alpha() const { return alpha_; }

  // Whether its up has turned too far from a direction. The last answer holds for two degrees more.
  bool OutsideValidCullRange(const Qz::math::Vec2f& onScreen);
  bool OutsideValidCullRange(const Qz::math::Vec3f& inEyeFrame);
  // The pixel counts from the bottom left of a view of that size.
  AnnotationSearchResult Hit(float x, float y, float width, float height) const;

  bool Overlaps(const Tetragon& shape) const;
  static bool collide2D(const Presentation& a, const Presentation& b);
  // Without the room that they want around them.
  static bool Touch2D(const Presentation& a, const Presentation& b);
  static bool collide3D(const Presentation& a, const Presentation& b);
  // The one that must give way, at equal priority the first; null when both may stay.
  static const Presentation* cull2D(const Presentation& p, const Presentation& q);
  // The same for two that are shown already: they may come closer than they could appear.
  static const Presentation* CullTouching2D(const Presentation& p, const Presentation& q);
  static const Presentation* cull3D(const Presentation& p, const Presentation& q);
  // Whether a corner of a box reaches the near plane, or has a z above the given one.
  static bool collideWithNear(const Presentation& p);
  static bool collideZPaint(const Presentation& p, float z);

 private:
  void Place(const Matrixf& view, const std::shared_ptr<const Matrixf>& projection);
  void AddScreenBounds(const Matrixf& toScreen, const QzMapCullObject::Rect& rect);
  bool TurnedAway(float cosine);
  float FadeTarget() const { return usesAlphaEffect_ ? alpha_ : 1; }

  QzMapCullObjectPtr object_;
  Matrixf view_;
  Matrixf animatedView_;
  std::shared_ptr<const Matrixf> projection_;
  Qz::math::Vec3f worldUp_;
  std::vector<QzMapCullObject::Box> boxes_;
  std::vector<QzMapCullObject::Rect> rects_;
  std::vector<Tetragon> tetragons_;
  bool outsideCullRange_ = false;
  bool culled_ = true;
  bool usesAlphaEffect_ = false;
  float transition_ = 0;
  float alpha_;
  QzMapCullObjectAnimation animation_;
};
