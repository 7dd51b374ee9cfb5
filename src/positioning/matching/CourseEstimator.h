#pragma once

#include <optional>
#include <vector>

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Gives fixes the heading and the speed that the host did not tell, from the way they have come. An
// unknown speed is negative, and becomes 0 until the fixes move farther than their noise explains.
// Some hosts say 0 for it: that is believed until the fixes have moved so far twice in one
// direction, which neither a jump nor the drift of a standing receiver does.
class CourseEstimator {
 public:
  // Whether the fix says less than the last one, as a network's place does after one of satellites:
  // its error is more than twice as large, or it doesn't know that the vehicle stands.
  bool TellsLess(const TxVehicleLocation& fix) const;
  // True when the fix moves on a course that was not measured, or stands and has jumped. Its
  // heading stays unknown until the fixes have shown one.
  bool Complete(TxVehicleLocation& fix);

 private:
  struct Course {
    int16_t heading;
    double speed;
    TxLocation from;
  };

  // From the latest fix that lies beyond the noise of this one. Adds the fix to the trail.
  std::optional<Course> Track(const TxVehicleLocation& fix);
  // Whether the course outweighs the fix's speed of 0. If not, the trail begins anew at the fix.
  bool RefutesStanding(const Course& course, const TxVehicleLocation& fix);

  std::vector<TxVehicleLocation> m_vTrail;  // the oldest first
  int16_t m_nHeading = -1;                  // the last one known
  std::optional<TxLocation> m_Departure;    // where the last course began
  bool m_bMoves = false;                    // the last fix had a course
};

}  // namespace CPNL
