#pragma once

#include <limits>

#include "positioning/model/TxEdge.h"
#include "positioning/model/TxNavThreshold.h"
#include "positioning/model/TxVehicleLocation.h"
#include "positioning/snapping/QzSnapCandidate.h"

namespace CPNL {

// What Snap2Edge works out. It looks at headings only for the first and third, at positions only
// for the second and fourth.
enum SnapFlag {
  SNAP_LIMIT_HEADING = 1,   // skip pieces whose heading differs by more than the limit
  SNAP_LIMIT_DISTANCE = 2,  // skip pieces farther away than the limit
  SNAP_RATE_HEADING = 4,
  SNAP_RATE_DISTANCE = 8,
};

struct SnapOptions {
  int flags = 0;
  int maxDist = 0;
  int headingLimit = 0;
  int distWeight = 0;
  int headingWeight = 0;
  int heading2 = -1;  // a second heading that may fit instead of the fix's; -1 for none
  // The stretch of the edge that counts, from its first point.
  double from = 0;
  double to = std::numeric_limits<double>::max();
  RoadDirection dir = ROAD_DIRECTION_ANY;
};

// Puts positions onto single edges.
class Snap {
 public:
  // Finds the best piece of a resolved edge for the position. Returns how many pieces passed the
  // limits; with none, `out` stays as it is. A fix of unknown heading gets that of the first piece.
  static int Snap2Edge(TxEdge& edge, TxVehicleLocation& fix, const SnapOptions& options,
                       QzSnapCandidate& out);

  // Fills `out` for the place of the node, rated against the fix. On an edge that several routes
  // use, the numbers are those of the given route (-1 for any). The node is attached to a resolved
  // edge; false if not.
  static bool ReadSnapNode(const TxVehicleLocation& fix, const QzSnapNode& node,
                           QzSnapCandidate& out, const TxNavThreshold& threshold, int route);

  // Works out a candidate's place, heading and identity from its own node; false as above.
  static bool ReadSnapCandidate(QzSnapCandidate& candidate);
};

}  // namespace CPNL
