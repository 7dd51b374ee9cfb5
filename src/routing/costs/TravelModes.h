#pragma once

#include <cstdint>

#include "routing/costs/RcmItem.h"
#include "routing/network/Edge.h"

namespace micro {

// How long edges and turns take under a route cost model, which must outlive the mode. Times are in
// hundredths of a second: at least 1 for an edge, and 0 where 32 bits cannot hold them.
class BaseTravelMode {
 public:
  explicit BaseTravelMode(const RcmItem& model) : model_(model) {}
  virtual ~BaseTravelMode() = default;

  const RcmItem& Model() const { return model_; }

  virtual int32_t GetTravelTime(const Edge& edge) const = 0;
  virtual int32_t GetTurnTime(const Edge& /*from*/, const Edge& /*to*/) const { return 0; }
  // The time that goes with a punishment, which is taken for a distance.
  virtual int32_t GetPunishTime(const Edge&, int32_t /*distance*/) const { return 0; }
  // No time, but how many times over a U-turn counts; 0 for other turns.
  virtual int32_t GetUTurnPunishTime(const Edge& /*from*/, const Edge& /*to*/) const { return 0; }

 protected:
  double ModelSpeed(const Edge& edge) const;

 private:
  const RcmItem& model_;
};

class TravelByCar final : public BaseTravelMode {
 public:
  using BaseTravelMode::BaseTravelMode;

  int32_t GetTravelTime(const Edge& edge) const override;
  int32_t GetTurnTime(const Edge& from, const Edge& to) const override;
  int32_t GetPunishTime(const Edge& edge, int32_t distance) const override;
  int32_t GetUTurnPunishTime(const Edge& from, const Edge& to) const override;

 private:
  double Speed(const Edge& edge) const;
};

class TravelOnFoot final : public BaseTravelMode {
 public:
  using BaseTravelMode::BaseTravelMode;

  int32_t GetTravelTime(const Edge& edge) const override;
};

}  // namespace micro
