#pragma once

#include <boost/circular_buffer.hpp>
#include <cstdint>

namespace CPNL {

// The mean of a sensor's last samples, at most five and none older than a tenth of a second.
class SensorAverage {
 public:
  // Takes a sample with its time in milliseconds and returns the mean.
  double Add(double value, uint32_t time);

 private:
  struct Sample {
    double value;
    uint32_t time;
  };

  boost::circular_buffer<Sample> m_Samples{5};
};

}  // namespace CPNL
