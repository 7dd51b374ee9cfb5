#pragma once

#include <cmath>
#include <type_traits>

#include "geometry/Vec.h"

// A movement that goes on after the finger has left, and runs down: of the map (a vector) or of an
// angle. Its velocity is a step for each frame.
template <class T>
class QzMapCameraFling {
 public:
  // While the finger is down: gathers its movement, and takes that of a frame as the velocity.
  void Gather(const T& step) { gathered_ = gathered_ + step; }
  void TakeGathered(double friction) {
    Start(gathered_, friction);
    gathered_ = T();
  }

  // Each second takes away the first velocity times the friction.
  void Start(const T& velocity, double friction) {
    velocity_ = velocity;
    deceleration_ = velocity * friction;
  }
  void Stop() { *this = {}; }
  bool Moving() const { return Length(velocity_) > 0; }

  // This frame's step; zero once it has run down.
  T Step(double seconds) {
    if (Length(velocity_) > Length(deceleration_) * seconds)
      velocity_ = velocity_ - deceleration_ * seconds;
    else
      Stop();
    return velocity_;
  }

 private:
  static double Length(double angle) { return std::abs(angle); }
  static double Length(const Qz::math::Vec3d& step) { return magnitude(step); }

  T velocity_{};
  T deceleration_{};
  T gathered_{};
};
