/*
 * Compares each new matched position with the forecast made from the one before, then prepares the
 * next forecast and, if recent ones were good enough, publishes it in timed steps. DoPrediction
 * drives this: it ends the old run, scores the old context, replaces the context and the last
 * position, and only then may start a worker. The worker copies what it needs and runs as a chain
 * of delayed tasks, so the predictor reaches it just through its stop flag.
 */
#include "follower/prediction/NavPredictor.h"

#include <atomic>
#include <utility>

#include "bus/EventHandler.h"
#include "foundation/tasks/OwnableTask.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace Qz::Navigation {

namespace {

using Common::Util;
using DerUvo::Events::VehiclePosition;

constexpr Common::TaggedLog log{"NavPredictor"};

constexpr int32_t stepMs = 200;
constexpr int stepsPerRun = 4;
// That is 1200 ms. The fourth step is due at 800 ms, so the delays of a run may add up to almost
// 400 ms before it is given up.
constexpr int32_t latestStepMs = stepMs * (stepsPerRun + 2);
constexpr int32_t latestPositionMs = 1500;
constexpr int32_t metresAhead = 100;

// How far a prediction may miss, in metres.
constexpr double mostBehind = 10;
constexpr double mostAhead = 30;

// Tickets wrap.
int32_t millisecondsBetween(int32_t earlier, int32_t later) {
  // Unsigned subtraction is defined across the wrap: from 2147483647 to -2147483549 it gives 100,
  // where a signed one would overflow.
  return static_cast<int32_t>(static_cast<uint32_t>(later) - static_cast<uint32_t>(earlier));
}

// Gathers the route from the matched point on until it is longer than metresAhead or the segment
// ends. Without a segment or a match the result is empty, which CheckBasePosition refuses. Legs
// are cut to whole metres, so the true length can be greater than the sum.
std::vector<Point> shapeAhead(const Segment* segment, int32_t edgeIndex, int32_t pointIndex) {
  std::vector<Point> points;
  if (!segment || edgeIndex < 0 || pointIndex < 0) return points;
  int32_t metres = 0;
  auto first = static_cast<size_t>(pointIndex);
  for (auto edge = static_cast<size_t>(edgeIndex); edge < segment->edges.size(); ++edge) {
    const std::vector<Point>& shape = segment->edges[edge].points;
    // The exchange yields the matched point's index for the first edge and 0 for those after it.
    for (size_t i = std::exchange(first, 0); i < shape.size(); ++i) {
      if (!points.empty()) metres += static_cast<int32_t>(distanceBetween(points.back(), shape[i]));
      points.push_back(shape[i]);
      if (metres > metresAhead) return points;
    }
  }
  return points;
}

}  // namespace

void NavPredictionEvaluator::UpdatePredictionResult(const std::optional<Point>& predicted,
                                                    const Point& actual, const Point& previous) {
  // The shift drops the oldest of five results. The new one counts as a failure until the
  // comparison below clears it, so a missing prediction lowers the confidence too.
  failures_ <<= 1;
  failures_[0] = true;
  if (!predicted) return;
  const double miss = distanceBetween(*predicted, actual);
  // The dot product of the last movement and the error is positive when the prediction ran ahead
  // and negative when it fell behind. Going north, a prediction 0.0002 degrees too far misses by
  // about 22 m and passes; one as much too short fails.
  const double lead =
      (actual.latitude - previous.latitude) * (predicted->latitude - actual.latitude) +
      (actual.longitude - previous.longitude) * (predicted->longitude - actual.longitude);
  if (miss < (lead < 0 ? mostBehind : mostAhead))
    failures_[0] = false;
  else
    Common::TaggedLog{"NavPredictionEvaluator"}("dist diff too big, can't evaluate. Dist = ",
                                                lead > 0 ? miss : -miss);
}

// One run. Each step posts the next, so they never overlap.
class NavPredictor::NavPredictWorker : public std::enable_shared_from_this<NavPredictWorker>,
                                       EventManager::EventSource<VehiclePosition> {
 public:
  NavPredictWorker(std::shared_ptr<Foundation::TaskManager> tasks, const VehiclePosition& position,
                   PredictionBase base)
      : tasks_(std::move(tasks)), base_(std::move(base)) {
    position_.copyFrom(position);
  }

  void PostStep() {
    // The task gets a weak reference, so a queued step doesn't by itself keep a dropped worker
    // alive. That reference is empty during construction, which is why the first step is posted by
    // a separate call.
    tasks_->RunTask(__FILE__, __LINE__,
                    Common::OwnableTask([this] { PredictionTask(); }, weak_from_this()), stepMs,
                    Foundation::TaskPriority::High, false);
  }
  void StopPrediction() { isStopped_ = true; }

 private:
  static constexpr Common::TaggedLog log{"NavPredictWorker"};

  void PredictionTask() {
    const int32_t elapsed = millisecondsBetween(startTicket_, Util::GetTimeTicket());
    if (elapsed < 0 || elapsed >= latestStepMs) {
      log("Thread task awake too late as expected. Stop Prediction. ", elapsed);
      return;
    }
    // The place follows from the time that really passed, not from the number of steps, so late
    // steps don't add up to an error.
    const Point place = base_.GetPositionAlongRoute(elapsed);
    VehiclePosition predicted;
    predicted.copyFrom(position_);
    predicted.clearMatchedLocation();
    predicted.mutableMatchedLocation().setLatitude(place.latitude).setLongitude(place.longitude);
    // Tested after the computation, so that a stop during it still holds the position back.
    // Returning here also ends the chain, as no further step is posted.
    if (isStopped_) return;
    broadcast(predicted);
    if (++steps_ < stepsPerRun) PostStep();
  }

  const std::shared_ptr<Foundation::TaskManager> tasks_;
  const PredictionBase base_;
  const int32_t startTicket_ = Util::GetTimeTicket();
  VehiclePosition position_;
  int steps_ = 0;
  std::atomic<bool> isStopped_ = false;
};

void NavPredictor::DoPrediction(const VehiclePosition& position, const Segment* segment,
                                int32_t edgeIndex, int32_t pointIndex) {
  // Comes before the checks, so that an unusable position ends the old run as well.
  StopPrediction();
  const auto matched = position.getMatchedLocation();
  if (!matched.hasLatitude() || !matched.hasLongitude()) {
    log("Bad base position. Don't start Prediction.");
    return;
  }
  const TimedPoint actual{{matched.getLatitude(), matched.getLongitude()}, position.getTime()};
  if (!last_) {
    last_ = TimedPoint{actual.place};
    return;
  }

  const int32_t ticket = Util::GetTimeTicket();
  // Must precede the assignments to context_ and last_, as it judges what the call before had
  // stored there.
  evaluator_.UpdatePredictionResult(PredictionFor(ticket), actual.place, last_->place);
  const auto shape = shapeAhead(segment, edgeIndex, pointIndex);
  context_ = {PredictionBase::CheckBasePosition(actual, *last_, shape), ticket};
  last_ = actual;
  // The context is kept even when confidence is lacking. The next position is thus still compared
  // with a prediction, and confidence can return without anything being published.
  if (!context_->base || !evaluator_.HasEnoughConfidence()) return;
  worker_ = std::make_shared<NavPredictWorker>(tasks_, position, *context_->base);
  worker_->PostStep();
}

void NavPredictor::StopPrediction() {
  // The flag comes before the release, since a step under way may outlive our reference.
  if (worker_) worker_->StopPrediction();
  worker_.reset();
}

// Gives the place that the stored base foretells for the ticket. Nothing comes back without a
// usable base or when the time is out of range, and the evaluator counts that as a failure.
std::optional<Point> NavPredictor::PredictionFor(int32_t ticket) const {
  if (!context_) return std::nullopt;
  const int32_t elapsed = millisecondsBetween(context_->ticket, ticket);
  if (elapsed < 1 || elapsed >= latestPositionMs) {
    log("Actual position comes too late. ", elapsed);
    return std::nullopt;
  }
  if (!context_->base) return std::nullopt;
  return context_->base->GetPositionAlongRoute(elapsed);
}

}  // namespace Qz::Navigation
