#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <utility>

#include "geometry/LatLonHeight.h"

namespace Qz::math {

using RoutePtr = std::shared_ptr<std::deque<LatLonHeight>>;

// A place on a route: the fraction t of the segment from point index to the next. One that is not
// valid, as after a move beyond the route's end, answers zeros and moves no more.
class RoutePos {
 public:
  RoutePos() = default;
  explicit RoutePos(RoutePtr route, uint32_t index = 0, double t = 0)
      : route_(std::move(route)), index_(index), t_(t) {}

  const RoutePtr& getRoute() const { return route_; }
  uint32_t getIndex() const { return index_; }
  double getT() const { return t_; }

  bool valid() const { return route_ && route_->size() >= 2 && index_ < route_->size() - 1; }
  LatLonHeight getBegin() const { return valid() ? route_->front() : LatLonHeight(); }
  LatLonHeight getEnd() const { return valid() ? route_->back() : LatLonHeight(); }
  LatLonHeight getLatLon() const;
  // Of the whole segment, in degrees.
  double getHeading() const;

 private:
  RoutePtr route_;
  uint32_t index_ = 0;
  double t_ = 0;
};

// In metres on the sphere; 0 for a segment that the route does not have.
double segmentLength(const RoutePtr& route, uint32_t index);
// The index and fraction so many metres ahead, or back for a negative distance.
std::pair<uint32_t, double> move(const RoutePtr& route, uint32_t index, double t, double meters);

RoutePos operator+(const RoutePos& position, double meters);
inline RoutePos operator-(const RoutePos& position, double meters) { return position + -meters; }

}  // namespace Qz::math
