#pragma once

#include <cstdint>

namespace CPNL {

// What the last calibration of dead reckoning compared it with.
enum QzDRCalibType : int32_t {
  DR_CALIB_NONE = 0,
  DR_CALIB_GPS = 1,
  DR_CALIB_MATCH = 2,       // the matched position
  DR_CALIB_PREDICTION = 3,  // its own position before, moved on
};

}  // namespace CPNL
