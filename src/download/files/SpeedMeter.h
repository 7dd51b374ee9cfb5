#pragma once

#include <cstdint>
#include <deque>
#include <numeric>
#include <optional>

namespace Qz::DownLoad {

// The mean of the last ten samples, each of more than a second, so that bursts of blocks give no
// extreme values.
class SpeedMeter {
 public:
  void note(int64_t nowMs, int64_t totalBytes) {
    if (last_) {
      const int64_t elapsedMs = nowMs - last_->timeMs;
      if (elapsedMs <= 1000) return;
      if (samples_.size() == 10) samples_.pop_front();
      samples_.push_back(static_cast<double>(totalBytes - last_->bytes) * 1000 /
                         static_cast<double>(elapsedMs));
    }
    last_ = {nowMs, totalBytes};
  }

  double bytesPerSecond() const {
    if (samples_.empty()) return 0;
    return std::accumulate(samples_.begin(), samples_.end(), 0.0) /
           static_cast<double>(samples_.size());
  }

 private:
  struct Reading {
    int64_t timeMs, bytes;
  };
  std::optional<Reading> last_;
  std::deque<double> samples_;
};

}  // namespace Qz::DownLoad
