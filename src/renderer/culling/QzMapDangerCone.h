#pragma once

#include <set>
#include <string>

#include "geometry/DM5Position.h"
#include "renderer/config/QzMapParam.h"

class QzMapConf;
class QzMapCullImmunities;

// The sector ahead of the vehicle to which some immunity groups are limited. Its angle and radius
// follow the settings under the prefix; the radius counts in global units.
class QzMapDangerCone {
 public:
  QzMapDangerCone(const std::string& prefix, const QzMapConf& conf,
                  QzMapCullImmunities& immunities);

  void Update(const Qz::math::DM5Position& apex, double headingDegrees);
  bool Inside(const Qz::math::Point3d& point) const;
  bool OperatesOn(int groupId) const { return groups_.contains(groupId); }

 private:
  Qz::math::Point3d apex_;
  double headingDegrees_ = 0;
  QzMapParam<double> angleDegrees_;
  QzMapParam<double> radius_;
  std::set<int> groups_;
};
