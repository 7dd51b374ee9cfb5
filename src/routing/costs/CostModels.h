#pragma once

#include <cstdint>

#include "routing/costs/AvoidEdgeIdMap.h"
#include "routing/costs/TravelModes.h"
#include "routing/model/RouteTypes.h"

// What a search makes smallest: hundredths of a second, or of a metre, with the penalties of a
// route style and of the user's criteria. A model keeps a reference to its travel mode.
namespace micro {

class BaseCostModel {
 public:
  explicit BaseCostModel(const BaseTravelMode& mode, const RouteCriteria& criteria = {})
      : mode_(mode), criteria_(criteria) {}
  virtual ~BaseCostModel() = default;

  const BaseTravelMode& Mode() const { return mode_; }

  virtual int32_t GetTravelCost(const Edge& edge) const = 0;
  virtual int32_t GetTurnCost(const Edge& from, const Edge& to) const = 0;
  virtual int32_t GetPunishCost(const Edge& edge) const = 0;

  bool IsEdgeInAvoidedType(const Edge& edge) const {
    return edge->IsHov() && !criteria_.bUseHovLanes;
  }

 protected:
  // In seconds.
  int32_t GetCriteriaCost(const Edge& from, const Edge& to) const;
  static int32_t GetUnblockRestrictionCost(const Edge& from, const Edge& to);

 private:
  const BaseTravelMode& mode_;
  RouteCriteria criteria_;
};

// Punishes the edges that are to be avoided.
class DynamicCM : public BaseCostModel {
 public:
  using BaseCostModel::BaseCostModel;

  int32_t GetPunishCost(const Edge& edge) const override { return avoided.Get(edge.id); }
  int32_t CalcAvoidPunishCost(const Edge& edge) const;

  AvoidEdgeIdMap avoided;
};

class FastestCM : public DynamicCM {
 public:
  using DynamicCM::DynamicCM;
  int32_t GetTravelCost(const Edge& edge) const override { return Mode().GetTravelTime(edge); }
  int32_t GetTurnCost(const Edge& from, const Edge& to) const override;

 protected:
  // The travel time at the model's punish ratio, plus something.
  int32_t PunishedTime(const Edge& edge, double extra) const;
};

class PreferHighwayCM : public FastestCM {
 public:
  using FastestCM::FastestCM;
  int32_t GetTravelCost(const Edge& edge) const override;
};

class PreferLocalStreetCM : public FastestCM {
 public:
  using FastestCM::FastestCM;
  int32_t GetTravelCost(const Edge& edge) const override;
  // Marks highways, so that they do not count towards a higher level; avoids no other edge.
  int32_t GetPunishCost(const Edge& edge) const override;
};

class AvoidHighwayCM : public FastestCM {
 public:
  using FastestCM::FastestCM;
  int32_t GetPunishCost(const Edge& edge) const override;
};

class ShortestCM : public DynamicCM {
 public:
  using DynamicCM::DynamicCM;
  int32_t GetTravelCost(const Edge& edge) const override;
  int32_t GetTurnCost(const Edge& from, const Edge& to) const override;
};

class PedestrianCM : public ShortestCM {
 public:
  using ShortestCM::ShortestCM;
  int32_t GetTurnCost(const Edge&, const Edge&) const override { return 0; }
  int32_t GetPunishCost(const Edge& edge) const override;
};

}  // namespace micro
