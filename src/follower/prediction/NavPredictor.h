#pragma once

#include <bitset>
#include <memory>
#include <optional>

#include "follower/prediction/PredictionBase.h"
#include "follower/route/Route.h"

namespace Qz::DerUvo::Events {
class VehiclePosition;
}

namespace Qz::Foundation {
class TaskManager;
}

namespace Qz::Navigation {

// Remembers how the last predictions compared with what came.
class NavPredictionEvaluator {
 public:
  // `previous` is the actual position before, which tells the direction of travel.
  void UpdatePredictionResult(const std::optional<Point>& predicted, const Point& actual,
                              const Point& previous);
  bool HasEnoughConfidence() const { return failures_.count() < 3; }

 private:
  std::bitset<5> failures_;
};

// Fills the second between two matched positions with four predicted ones, which it publishes on
// the main bus, as long as its predictions come true. For one thread at a time.
class NavPredictor {
 public:
  explicit NavPredictor(std::shared_ptr<Foundation::TaskManager> tasks)
      : tasks_(std::move(tasks)) {}
  ~NavPredictor() { StopPrediction(); }

  // The segment may be null.
  void DoPrediction(const DerUvo::Events::VehiclePosition& position, const Segment* segment,
                    int32_t edgeIndex, int32_t pointIndex);
  void StopPrediction();

 private:
  class NavPredictWorker;

  // What the call before had to predict with.
  struct NavPredictContext {
    std::optional<PredictionBase> base;
    int32_t ticket;
  };

  std::optional<Point> PredictionFor(int32_t ticket) const;

  const std::shared_ptr<Foundation::TaskManager> tasks_;
  std::shared_ptr<NavPredictWorker> worker_;
  NavPredictionEvaluator evaluator_;
  std::optional<TimedPoint> last_;
  std::optional<NavPredictContext> context_;
};

}  // namespace Qz::Navigation
