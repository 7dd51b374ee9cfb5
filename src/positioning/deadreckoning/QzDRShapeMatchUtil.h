#pragma once

#include <cstdint>
#include <deque>

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Tells whether the last fixes and the last matched positions describe the same path, by the
// directions and lengths of their pieces.
class QzDRShapeMatchUtil {
 public:
  using Trace = std::deque<TxVehicleLocation>;

  // Takes a fix and the match of its moment, and sets both results when there was something to
  // compare; `distance` is the mean offset of the traces in 1e-5 degree. Moves a match that is
  // still the one before ahead.
  void CheckGPSMMTraceSimilarity(const TxVehicleLocation& gps, TxVehicleLocation& match,
                                 bool& similar, double& distance);

  // 1.01 for equal traces, 0 for traces of different lengths. The newest piece weighs most.
  static double DoShapeMatch(const Trace& gps, const Trace& matches, double& distance);

 private:
  Trace m_GpsTrace;
  Trace m_MMTrace;
  int32_t m_nDissimilarCount = 0;  // in a row
};

}  // namespace CPNL
