#include "renderer/culling/QzMapDisplacedNames.h"

#include <algorithm>
#include <utility>

using namespace Qz::math;

namespace {

// In eye distances a second: half a metre at street level. A slower map stands.
constexpr float leastPace = 0.002f;
// Where the vehicle is not smoothed, the map stands from one fix to the next.
constexpr float longestPauseSeconds = 2;

}  // namespace

void QzMapDisplacedNames::Update(float seconds) {
  const QzMapCamera& camera = view_.Camera();
  const float zoom = std::exchange(zoom_, camera.GetZoom());
  const Point3d origin = std::exchange(origin_, camera.GetOrigin().Raw());
  const bool isMoving = magnitude(origin_ - origin) > leastPace * seconds * camera.GetEyeDistance();
  pauseSeconds_ = isMoving ? 0 : pauseSeconds_ + seconds;
  const bool isDriven = view_.Cameras().GetInteractionMode() == eInteractionMode_FollowVehicle &&
                        zoom == zoom_ && pauseSeconds_ <= longestPauseSeconds;
  std::erase_if(names_, [&](const QzMapPresentationPtr& name) {
    if (isDriven) name->Rebuild(camera);
    return !isDriven || !view_.InView(*name);
  });
}

bool QzMapDisplacedNames::Include(const QzMapCullObjectPresentation& name) const {
  return std::ranges::any_of(names_, [&](const QzMapPresentationPtr& displaced) {
    return displaced->CullObjectModel()->GetLabel() == name.CullObjectModel()->GetLabel() &&
           QzMapCullObjectPresentation::collide2D(*displaced, name);
  });
}
