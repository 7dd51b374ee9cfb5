/*
 * Decides whether a point lies within a radius and an angle of the apex and heading that Update
 * stored last. The constructor turns the configured names into group ids, which OperatesOn looks
 * up; Inside doesn't consult them, so a caller has to combine the two answers. Until the first
 * Update the heading is 0.
 */
#include "renderer/culling/QzMapDangerCone.h"

#include <cmath>

#include "foundation/log/TopicLog.h"
#include "geometry/Angle.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/culling/QzMapCullImmunities.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapDangerCone");

}  // namespace

QzMapDangerCone::QzMapDangerCone(const std::string& prefix, const QzMapConf& conf,
                                 QzMapCullImmunities& immunities)
    : angleDegrees_(conf.GetParam<double>(prefix + ".angle_degrees")),
      radius_(conf.GetParam<double>(prefix + ".radius_meters")) {
  std::string names;
  for (const auto& name : conf.GetArray<std::string>(prefix + ".operates_on")) {
    groups_.insert(immunities.GetGroupId(*name, conf));
    names += *name + " ";
  }
  QZ_LOG(topic, Info) << "Danger cone operates on:" << names;
}

void QzMapDangerCone::Update(const DM5Position& apex, double headingDegrees) {
  apex_ = apex.Raw();
  headingDegrees_ = headingDegrees;
}

bool QzMapDangerCone::Inside(const Point3d& point) const {
  const Vec3d back = apex_ - point;
  if (magnitude(back) > *radius_) {
    QZ_LOG(topic, Verbose) << "Point not inside cone. distance:" << magnitude(back)
                           << " cone radius:" << *radius_;
    return false;
  }
  // The vector runs from the point to the apex, and the next line turns its angle into a clockwise
  // heading from the y axis. A point straight up the y axis gives -90 and so bearing 0; one along
  // the x axis gives 180, then -270, which wraps to 90.
  const double angle = toDegrees(std::atan2(back.y(), back.x()));
  const double bearing = std::remainder(-(angle + 90), 360);
  // Wrapping keeps the difference right across north: bearing 10 and heading 350 differ by 340,
  // which becomes -20.
  const double off = std::remainder(std::abs(bearing - headingDegrees_), 360);
  QZ_LOG(topic, Verbose) << "atanInDegrees:" << angle << " atanAsHeading:" << bearing
                         << " realAngleBetweenPoints:" << off;
  // The setting is the full opening, so 60 degrees allow 30 to either side, limits included.
  if (std::abs(off) <= *angleDegrees_ / 2) return true;
  QZ_LOG(topic, Verbose) << "Point not inside cone. coneAngleDegrees:" << *angleDegrees_;
  return false;
}
