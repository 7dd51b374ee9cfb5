#pragma once

#include "positioning/geometry/QzMath.h"
#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// In 1e-5 degree of arc.
inline double DistanceBetween(const TxLocation& a, const TxLocation& b) {
  return QzMath::distance_DM5(a.m_nLat, a.m_nLon, b.m_nLat, b.m_nLon);
}

}  // namespace CPNL
