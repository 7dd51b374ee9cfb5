#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>

#include "bus/EventHandler.h"
#include "messages/public/NavigationSDKBase/SensorEvents.h"

namespace Qz::Navigation {

// Tells from the host's accelerometer how the vehicle moves. It learns from gravity how the device
// is mounted; one that lies flat or askew gives the status 0. Samples come on the bus thread, and
// any thread may call the rest. It is neither made nor destroyed inside a bus handler.
class AccelerateManager : EventManager::EventHandlers<DerUvo::Events::AccelerometerUpdateRequest>,
                          EventManager::EventSources<DerUvo::Events::StartAccelerometerUpdate,
                                                     DerUvo::Events::StopAccelerometerUpdate> {
 public:
  // The bits of the status word. The last four also name the states of the motion.
  enum Status : int32_t {
    lateralNegative = 0x01,
    lateralPositive = 0x02,
    forwardPositive = 0x04,
    forwardNegative = 0x08,
    still = 0x10,
    steady = 0x20,
  };

  AccelerateManager();
  ~AccelerateManager() override;

  void StartAccelerateUpdate();
  void StopAccelerateUpdate();
  int32_t GetLastKnownAccelerateStatus() const { return published_; }
  // One sample, in units of standard gravity. For one thread at a time.
  void OnAccelerateUpdated(double x, double y, double z);

 private:
  using Vector = std::array<double, 3>;

  enum class Gravity { Lost, Known, FoundAnew };

  struct Projection {
    double forward = 0;
    double lateral = 0;
  };

  // One projected component, freed of the mounting's bias and smoothed.
  struct Component {
    void add(double sample);

    double bias = 0;
    double value = 0;
    double change = 0;  // of the value by the last sample, never negative
  };

  void handle(const DerUvo::Events::AccelerometerUpdateRequest& update) override;

  Gravity TrackGravity(const Vector& sample);
  std::optional<Projection> Project(const Vector& sample) const;
  void JudgeLateral();
  void JudgeForward();
  void JudgeCalm();
  void Enter(Status state, int32_t cleared);

  Vector lastSample_{};
  Vector filtered_{};
  Vector gravity_{};
  Component forward_;
  Component lateral_;

  // Numbers of samples; they last for months at any rate.
  int64_t sinceTracking_ = 0;
  int64_t quietCount_ = 0;
  int64_t lateralPositiveCount_ = 0;
  int64_t lateralNegativeCount_ = 0;
  int64_t positiveCount_ = 0;
  int64_t negativeCount_ = 0;
  int64_t stillCount_ = 0;
  int64_t steadyCount_ = 0;

  Status state_ = still;
  int32_t status_ = 0;
  std::atomic<int32_t> published_ = 0;  // the status after the last whole sample
};

}  // namespace Qz::Navigation
