#include "follower/Simulation.h"

#include <ios>

#include "follower/route/Shapes.h"
#include "foundation/util/RouteUnits.h"
#include "foundation/util/TaggedLog.h"
#include "messages/conversions/Units.h"

namespace Qz::Navigation {

namespace {

constexpr uint32_t stepMs = 1000;
constexpr float accuracy = 10;

void moveTo(NavLocation& fix, const Point& point) {
  fix.m_latitude = point.latitude;
  fix.m_longitude = point.longitude;
}

}  // namespace

std::optional<NavLocation> Simulation::StartSimulateLocation() {
  cursor_.routeId = state_.routes.routes.empty() ? -1 : state_.routes.routes[0]->routeId;
  cursor_.index = {0, 0, 0};
  budget_ = 0;
  if (!cursor_.GetEdge() || cursor_.GetEdge()->points.empty()) {
    StopSimulateNavigation();
    return std::nullopt;
  }
  fix_ = {.m_speed = static_cast<float>(state_.simulateNavSpeed),
          .m_time = Common::Util::GetTimestamp(),
          .m_accuracy = accuracy,
          .m_bValid = true};
  moveTo(fix_, cursor_.GetEdge()->points[0]);
  isRunning_ = true;
  state_.engine->SetGpsFix(fix_);  // else the next cycle would still match the real position
  loop_ = FollowerState::newToken();
  PostStep(loop_);
  return fix_;
}

void Simulation::StopSimulateNavigation() {
  isRunning_ = false;
  loop_.reset();
}

void Simulation::PostStep(const std::weak_ptr<void>& loop) {
  state_.post(loop, stepMs, Foundation::TaskPriority::High, [this, loop] {
    UpdateSimulateLocationTask();
    PostStep(loop);
  });
}

void Simulation::UpdateSimulateLocationTask() {
  // The next step makes up for one that finds the routes busy.
  const std::unique_lock lock(state_.routes.lock, std::try_to_lock);
  if (!lock || !isRunning_) return;
  GetNextSimulateLocation(Common::Util::GetTimestamp());
  Common::TaggedLog{"GetNextSimulateLocation"}(std::fixed, fix_.m_latitude, ',', fix_.m_longitude,
                                               ',', fix_.m_speed, ',', fix_.m_heading, ',',
                                               fix_.m_accuracy);
  state_.engine->SetGpsFix(fix_);
}

void Simulation::GetNextSimulateLocation(int32_t now) {
  const int32_t speed = state_.simulateNavSpeed;
  const double seconds = static_cast<double>(now) - fix_.m_time;
  budget_ = std::max(Messages::cutToInt(budget_ + speed * seconds), 0);
  fix_.m_time = now;

  const RoutePosition start = cursor_;
  std::optional<Point> from;
  bool isUnderWay = false;
  start.ForEachEdgeAhead([&](int32_t segment, const Edge& edge, std::span<const Point> shape) {
    for (const Point& to : shape) {
      const auto leg = static_cast<float>(flatDegreesBetween(from.value_or(to), to) *
                                          Foundation::routeMetresPerDegree);
      if (leg > static_cast<float>(budget_)) {
        moveTo(fix_, between(*from, to, budget_ / double{leg}));
        fix_.m_heading = GetHeadingToNorth(*from, to);
        isUnderWay = true;
        return false;
      }
      budget_ = Messages::cutToInt(static_cast<float>(budget_) - leg);
      from = to;
      moveTo(fix_, to);
      cursor_.index = {
          segment,
          static_cast<int32_t>(&edge - start.GetRoute()->GetSegment(segment)->edges.data()),
          static_cast<int32_t>(&to - edge.points.data())};
    }
    return !edge.points.empty();
  });
  // It waits where the known shape ends.
  fix_.m_speed = isUnderWay ? static_cast<float>(speed) : fix_.m_speed / 2;
  if (!isUnderWay) budget_ = 0;
}

}  // namespace Qz::Navigation
