#pragma once

#include <vector>

#include "renderer/camera/QzMapCameraAttributes.h"

// Blends a camera from one record to another in a fixed time: straight, or along a curve shaped by
// one or two control records. An eased blend starts and ends gently.
class QzMapCameraAnimation {
 public:
  using Record = QzMapCameraAttributes;

  QzMapCameraAnimation(const Record& from, const Record& to, double seconds, bool eased)
      : QzMapCameraAnimation(from, to, {}, seconds, eased) {}
  QzMapCameraAnimation(const Record& from, const Record& to, const std::vector<Record>& controls,
                       double seconds, bool eased);

  void SetOrigin(const Record& record) { points_.front() = record; }
  void SetDestination(const Record& record) { points_.back() = record; }
  // Moves the whole way: east and north by global units, and by levels of zoom.
  void Shift(double x, double y = 0, double zoom = 0);

  const Record& IncrementTime(double seconds);
  const Record& GetCurrent() const { return current_; }
  bool Finished() const { return elapsed_ > duration_ || duration_ == 0; }
  // The seconds that a finished blend did not use.
  double Overrun() const { return elapsed_ - duration_; }

 private:
  Record At(double t) const;

  double elapsed_ = 0;
  double duration_;
  bool eased_;
  std::vector<Record> points_;
  Record current_;
};
