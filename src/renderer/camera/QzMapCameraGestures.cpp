// The camera manager's touch handling.

#include <algorithm>
#include <cmath>

#include "foundation/log/TopicLog.h"
#include "renderer/camera/QzMapCameraManager.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("TouchEvent");

constexpr uint64_t longestStepMilliseconds = 1000;
// A fling takes the finger's speed from so long before the release; a longer stop is a rest.
constexpr uint64_t flingMilliseconds = 200;
constexpr size_t mostSamples = 32;
// An angle's fling lasts a second.
constexpr double angleFriction = 1;

}  // namespace

void QzMapCameraManager::HandleTouchEvent(eTouchEvent event, uint64_t milliseconds,
                                          const Pixel& pixel, float pinch) {
  HandleTouch(event, std::min(milliseconds - lastTouch_.milliseconds, longestStepMilliseconds),
              pixel, pinch);
  lastTouch_.milliseconds = milliseconds;
}

void QzMapCameraManager::HandleTouchEvent(eTouchEvent event, const Pixel& pixel, float pinch) {
  HandleTouch(event, std::nullopt, pixel, pinch);
}

void QzMapCameraManager::HandleTouch(eTouchEvent event, std::optional<uint64_t> timeStep,
                                     const Pixel& pixel, float pinch) {
  // When one of two fingers has lifted, the other begins anew where it is.
  if (!touching_ && event == eTouchEvent_End) return;
  if (!touching_ && event == eTouchEvent_Move) event = eTouchEvent_Begin;

  const Touch touch{lastTouch_.milliseconds, pixel, master_.GetTouchRay(pixel), pinch};
  const bool following = interactionMode_ == eInteractionMode_FollowVehicle;
  const bool orbits = following || interactionMode_ == eInteractionMode_RotateAroundPt;

  if (event == eTouchEvent_Begin) {
    touching_ = true;
    sentAway_ = false;
    QZ_LOG(topic, Info) << "TouchEvent: BEGIN";
    // The map is held where the last frame showed it. What is prescribed still comes, unless the
    // finger turns the map: the orientation, the rendering mode's heading and tilt, and the place
    // of a vehicle that is followed.
    const bool blending = !blends_.empty() && !blends_.front().Finished();
    const double orientation = target_.orientation;
    if (orbits || blending) target_ = master_.GetAttributes();
    target_.orientation = orientation;
    ClearAnimations("HandleTouchEvent()::BEGIN");
    if (blending && interactionMode_ != eInteractionMode_RotateAroundPt)
      StartAnimation("HandleTouchEvent()::BEGIN");
    touchSamples_.clear();
  } else if (event == eTouchEvent_Move || event == eTouchEvent_End) {
    if (orbits) OrbitCamera(event, timeStep, pixel);
    if (interactionMode_ == eInteractionMode_PanAndZoom) PanCamera(event, timeStep, touch);
  }
  if (event == eTouchEvent_End) {
    touching_ = false;
    QZ_LOG(topic, Info) << "TouchEvent: END";
    if (following) StartAnimation("HandleTouchEvent::END follow vehicle()");
  }
  lastTouch_ = touch;
}

// Both steps change the target, not the last frame's camera: several events may fall into a frame.
void QzMapCameraManager::PanCamera(eTouchEvent event, std::optional<uint64_t> timeStep,
                                   const Touch& touch) {
  // A flight, or what moved the map while the finger rested, is not the finger's way.
  if (sentAway_ || timeStep > flingMilliseconds)
    lastTouch_.ray = master_.GetTouchRay(lastTouch_.pixel);
  const auto from = QzMapCamera::HitGround(lastTouch_.ray);
  const auto to = QzMapCamera::HitGround(touch.ray);
  if (!from || !to) return;
  const double levels = (lastTouch_.pinch - touch.pinch) * *settings_.zoomSensitivity;
  sentAway_ = sentAway_ && !blends_.empty();
  if (sentAway_) {  // a short way seen from afar would be a long one at the goal
    const double share = std::min(std::exp2(target_.zoom - master_.GetZoom()), 1.0);
    return MoveTarget((*from - *to) * share, levels);
  }
  MoveTarget(*from - *to, levels);
  // That also keeps the ground between pinching fingers. A fling takes their own way only.
  const Vec3d step =
      *to - QzMapCamera::HitGround(master_.GetTouchRay(lastTouch_.pixel)).value_or(*to);
  if (timeStep)
    AddSample({*timeStep, step, 0, 0});
  else if (event == eTouchEvent_Move)
    panFling_.Gather(step);
}

void QzMapCameraManager::OrbitCamera(eTouchEvent event, std::optional<uint64_t> timeStep,
                                     const Pixel& pixel) {
  const Vec2d drag = Point2d(pixel) - Point2d(lastTouch_.pixel);
  const double turn = drag.x() * *settings_.headingSensitivity;
  const double tilt = drag.y() * *settings_.declinationSensitivity;
  target_.SetHeading(float(target_.heading - turn));
  if (timeStep) {
    AddSample({*timeStep, {}, turn, tilt});
  } else if (event == eTouchEvent_Move) {
    headingFling_.Gather(turn);
    declinationFling_.Gather(tilt);
  }
}

void QzMapCameraManager::AddSample(const Variance& sample) {
  touchSamples_.push_front(sample);
  if (touchSamples_.size() > mostSamples) touchSamples_.pop_back();
}

void QzMapCameraManager::StartFlingFromSamples(double frameSeconds) {
  Variance sum;
  for (const Variance& sample : touchSamples_) {
    if (sum.milliseconds >= flingMilliseconds) break;
    sum = {sum.milliseconds + sample.milliseconds, sum.pan + sample.pan,
           sum.heading + sample.heading, sum.declination + sample.declination};
  }
  touchSamples_.clear();
  const double share = frameSeconds * 1000 / double(std::max<uint64_t>(sum.milliseconds, 1));
  panFling_.Start(sum.pan * share, *settings_.friction);
  headingFling_.Start(sum.heading * share, angleFriction);
  declinationFling_.Start(sum.declination * share, angleFriction);
}

void QzMapCameraManager::RunFlings(double seconds) {
  if (touching_) {
    panFling_.TakeGathered(*settings_.friction);
    headingFling_.TakeGathered(angleFriction);
    declinationFling_.TakeGathered(angleFriction);
    return;
  }
  if (!touchSamples_.empty()) StartFlingFromSamples(seconds);

  const bool pans = interactionMode_ == eInteractionMode_PanAndZoom;
  const bool following = interactionMode_ == eInteractionMode_FollowVehicle;
  if (!pans) panFling_.Stop();
  if (pans || (following && HeadingIsPrescribed())) headingFling_.Stop();
  if (pans || following) declinationFling_.Stop();

  if (panFling_.Moving()) MoveTarget(-panFling_.Step(seconds));
  if (headingFling_.Moving())
    target_.SetHeading(float(target_.heading - headingFling_.Step(seconds)));
  // It only keeps the view counted as moving: the tilt shown is always the rendering mode's.
  declinationFling_.Step(seconds);
}

void QzMapCameraManager::StopSliding() {
  sentAway_ = true;
  panFling_.Stop();
  for (Variance& sample : touchSamples_) sample.pan = {};
}
