/*
 * Places one cull object before a camera and answers what it overlaps, which of two must give way,
 * and how far a point on the screen is from it. Place turns the footprint into boxes in the eye's
 * frame for the 3D tests, and into screen rectangles and tetragons for hits and 2D tests, so two
 * presentations must be placed with the same camera to be compared. SetCulled notes the verdict,
 * and UpdateTransition moves the object towards it frame by frame. The bounds ignore that
 * animation: a label that is still growing already claims its full room.
 */
#include "renderer/culling/QzMapCullObjectPresentation.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "geometry/Angle.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/images/QzMapTexture.h"

using namespace Qz::math;

namespace {

using Presentation = QzMapCullObjectPresentation;

constexpr double rangeHysteresisDegrees = 2;

template <class Test>
bool anyCorner(const std::vector<QzMapCullObject::Box>& boxes, Test test) {
  for (const auto& box : boxes)
    for (int i = 0; i < 8; ++i)
      if (test(box.corner(i))) return true;
  return false;
}

template <class Shape>
bool anyCollides(const std::vector<Shape>& shapes, const Shape& other) {
  return std::ranges::any_of(shapes, [&](const Shape& shape) { return collide(shape, other); });
}

// Shrinks a copy about its centre: with a room factor of 2, a corner 10 away from the centre ends
// up 5 away. The factor must not be 0.
Presentation::Tetragon withoutRoom(Presentation::Tetragon shape, const QzMapCullObject& object) {
  for (Point2f& corner : shape.corners)
    corner = shape.center + (corner - shape.center) / object.RoomFactor();
  return shape;
}

// Null means that both may stay. On equal priorities p loses, so the order of the arguments
// decides ties. Two objects that are always shown never cull each other, and for them the overlap
// test is skipped.
const Presentation* loserOf(const Presentation& p, const Presentation& q,
                            bool (*overlap)(const Presentation&, const Presentation&)) {
  const QzMapCullObject& first = *p.CullObjectModel();
  const QzMapCullObject& second = *q.CullObjectModel();
  if ((first.AlwaysShow() && second.AlwaysShow()) || !overlap(p, q)) return nullptr;
  if (first.AlwaysShow()) return &q;
  if (second.AlwaysShow()) return &p;
  return first.GetPriority() <= second.GetPriority() ? &p : &q;
}

// From a rectangle on the screen to a point given in its frame.
float pixelsOutside(const QzMapCullObject::Rect& rect, const Point2f& local, float width,
                    float height) {
  // The rectangle spans -1 to 1 in its own frame, so 0.8 gives 0 and 1.5 gives 0.5.
  const auto excess = [](float coordinate) { return std::max(std::abs(coordinate) - 1, 0.f); };
  const Vec3f way = rect.u * excess(local.x()) + rect.v * excess(local.y());
  // The screen is 2 units wide, hence the halves: 0.05 units across on a width of 1920 are 48
  // pixels.
  return std::hypot(way.x() * width / 2, way.y() * height / 2);
}

}  // namespace

Presentation::QzMapCullObjectPresentation(QzMapCullObjectPtr object)
    : object_(std::move(object)), alpha_(object_->Alpha()) {}

Presentation::QzMapCullObjectPresentation(QzMapCullObjectPtr object, const QzMapCamera& camera)
    : Presentation(std::move(object)) {
  Rebuild(camera);
}

Presentation::QzMapCullObjectPresentation(QzMapCullObjectPtr object, const Matrixf& view,
                                          std::shared_ptr<const Matrixf> projection)
    : Presentation(std::move(object)) {
  Place(view, projection);
}

void Presentation::Rebuild(const QzMapCamera& camera) {
  Place(object_->ViewMatrix(camera), camera.GetProjectionMatrixPtr());
}

void Presentation::Place(const Matrixf& view, const std::shared_ptr<const Matrixf>& projection) {
  assert(projection);
  // Drops the animation until UpdateTransition applies it again, so that has to run after each
  // placing.
  animatedView_ = view_ = view;
  projection_ = projection;
  worldUp_ = normalize(transform(view, object_->UpVector()));

  boxes_.clear();
  rects_.clear();
  tetragons_.clear();
  for (const auto& raw : object_->RawBoxBounds()) {
    const auto& box = boxes_.emplace_back(transform(view, raw));
    // The box is in the eye's frame by now and needs the projection alone, while the raw
    // rectangles below need the view as well. Each box adds three screen rectangles.
    for (int axis = 0; axis < 3; ++axis) AddScreenBounds(*projection, box.face(axis));
  }
  const Matrixf toScreen = *projection * view;
  for (const auto& rect : object_->RawRectBounds()) AddScreenBounds(toScreen, rect);
}

void Presentation::AddScreenBounds(const Matrixf& toScreen, const QzMapCullObject::Rect& rect) {
  rects_.push_back(transform(toScreen, rect));
  tetragons_.emplace_back(transform(toScreen, OrientedBoundingTetragon<float>(rect)));
}

// Measured to the object's origin with the animation applied, so an object that is still dropping
// counts from its present height.
float Presentation::EyeDistance() const {
  return magnitude(toVec(transform(animatedView_, Point3f())));
}

void Presentation::SetCulled(bool culled) {
  culled_ = culled;
  // Without a duration the change shows at once; otherwise UpdateTransition makes it in steps.
  if (!(object_->GetTransitionDuration() > 0)) transition_ = culled ? 0 : FadeTarget();
}

// Each call moves by the share of the duration that has passed, 0.25 for half a second of two, and
// stops at the target instead of overshooting it.
void Presentation::UpdateTransition(const QzMapCamera& camera, float seconds) {
  const float target = culled_ ? 0 : FadeTarget();
  const float duration = object_->GetTransitionDuration();
  if (!(duration > 0))
    transition_ = target;
  else if (transition_ < target)
    transition_ = std::min(transition_ + seconds / duration, target);
  else
    transition_ = std::max(transition_ - seconds / duration, target);
  animation_.update(object_->GetTransitionType(), camera, transition_);
  // The animation stands on the right, so it acts in the object's own frame, before the view.
  animatedView_ = view_ * animation_.AnimationMatrix();
}

bool Presentation::OutsideValidCullRange(const Vec2f& onScreen) {
  return TurnedAway(dot(normalize(onScreen), ScreenUp()));
}

bool Presentation::OutsideValidCullRange(const Vec3f& inEyeFrame) {
  return TurnedAway(dot(normalize(inEyeFrame), worldUp_));
}

// The limit depends on the last answer, so that an object near it does not flicker. With a range
// of 90 degrees, it goes at 47 degrees and returns below 43. Both overloads above share this
// memory, so even asking changes the state.
bool Presentation::TurnedAway(float cosine) {
  const double allowed =
      object_->CullRange() / 2 + (outsideCullRange_ ? -1 : 1) * rangeHysteresisDegrees;
  return outsideCullRange_ = cosine <= std::cos(toRadians(allowed));
}

AnnotationSearchResult Presentation::Hit(float x, float y, float width, float height) const {
  AnnotationSearchResult result;
  result.innerDistance = EyeDistance();
  result.layer = object_->GetAnnotationLayer();
  result.annotation = object_->GetAnnotation();
  result.pickable = object_->GetPickable();

  // From pixels to the range -1 to 1: x = 600 on a width of 800 gives 0.5.
  const Point2f point(2 * x / width - 1, 2 * y / height - 1);
  for (const auto& rect : rects_)
    result.distance =
        std::min(result.distance, pixelsOutside(rect, transform(rect, point), width, height));

  const auto texture = object_->GetAnnotationTexture();
  // A place in the image makes sense for a single rectangle only; an object with a box has at
  // least three. A local x of 0.5 on an image 64 wide gives 48. Nothing is clamped, so a near miss
  // lies outside the image.
  if (result.annotation && texture && texture->IsLoaded() && rects_.size() == 1) {
    const Point2f local = transform(rects_[0], point);
    result.hitX = float(texture->GetImageWidth()) * (local.x() + 1) / 2;
    result.hitY = float(texture->GetImageHeight()) * (local.y() + 1) / 2;
  }
  return result;
}

bool Presentation::Overlaps(const Tetragon& shape) const { return anyCollides(tetragons_, shape); }

bool Presentation::collide2D(const Presentation& a, const Presentation& b) {
  return std::ranges::any_of(b.tetragons_,
                             [&](const Tetragon& shape) { return a.Overlaps(shape); });
}

// True when the shapes meet even without the room around them. The full footprints are tried
// first, which spares the shrinking for pairs that are apart.
bool Presentation::Touch2D(const Presentation& a, const Presentation& b) {
  return collide2D(a, b) && std::ranges::any_of(a.tetragons_, [&](const Tetragon& one) {
           return std::ranges::any_of(b.tetragons_, [&](const Tetragon& other) {
             return collide(withoutRoom(one, *a.object_), withoutRoom(other, *b.object_));
           });
         });
}

// Uses boxes alone, so an object that has just rectangles never collides here.
bool Presentation::collide3D(const Presentation& a, const Presentation& b) {
  return std::ranges::any_of(b.boxes_, [&](const auto& box) { return anyCollides(a.boxes_, box); });
}

const Presentation* Presentation::cull2D(const Presentation& p, const Presentation& q) {
  return loserOf(p, q, collide2D);
}

const Presentation* Presentation::CullTouching2D(const Presentation& p, const Presentation& q) {
  return loserOf(p, q, Touch2D);
}

const Presentation* Presentation::cull3D(const Presentation& p, const Presentation& q) {
  return loserOf(p, q, collide3D);
}

bool Presentation::collideWithNear(const Presentation& p) {
  // After the projection the near plane lies at z = -1; one corner on it or before it is enough.
  return anyCorner(p.boxes_,
                   [&](const Point3f& c) { return transform(*p.projection_, c).z() <= -1; });
}

bool Presentation::collideZPaint(const Presentation& p, float z) {
  // Compares in the eye's frame, before the projection: with z = -10, a corner at -5 counts and
  // one at -12 does not.
  return anyCorner(p.boxes_, [z](const Point3f& corner) { return corner.z() > z; });
}
