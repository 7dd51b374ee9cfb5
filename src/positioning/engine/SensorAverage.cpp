/*
 * Averages the samples still inside a short time window, the new one included, so the divisor is
 * at least 1.
 */
#include "positioning/engine/SensorAverage.h"

#include <numeric>

namespace CPNL {

double SensorAverage::Add(double value, uint32_t time) {
  constexpr uint32_t window = 100;
  m_Samples.push_back({value, time});
  // The first test keeps the unsigned difference from wrapping when a time is earlier than those
  // before it.
  while (m_Samples.front().time < time && time - m_Samples.front().time > window)
    m_Samples.pop_front();
  const double sum =
      std::accumulate(m_Samples.begin(), m_Samples.end(), 0.0,
                      [](double total, const Sample& sample) { return total + sample.value; });
  return sum / static_cast<double>(m_Samples.size());
}

}  // namespace CPNL
