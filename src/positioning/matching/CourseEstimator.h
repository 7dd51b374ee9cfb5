#pragma once

#include <optional>
#include <vector>

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Gives fixes the heading and the speed that the host did not tell, from the way they have come. An
// unknown speed arrives as 0, like that of a standing vehicle: it counts as unknown when the fixes
// move farther than their noise explains.
class CourseEstimator {
 public:
  // True when the fix moves on a course that was not measured. Its heading stays unknown until the
  // fixes have shown one.
  bool Complete(TxVehicleLocation& fix);

 private:
  struct Course {
    int16_t heading;
    double speed;
  };

  // From the latest fix that lies beyond the noise of this one. Adds the fix to the trail.
  std::optional<Course> Track(const TxVehicleLocation& fix);

  std::vector<TxVehicleLocation> m_vTrail;  // the oldest first
  int16_t m_nHeading = -1;                  // the last one known
};

}  // namespace CPNL
