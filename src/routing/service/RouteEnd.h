#pragma once

#include <cstdint>
#include <optional>

#include "routing/model/OrigDestInfo.h"
#include "routing/model/RouteTypes.h"
#include "routing/network/RouteAttrsAccess.h"

namespace micro {

class AvoidEdgeIdMap;

// Puts one end of a leg on the roads. It looks in ever wider rings, up to 5 km, for roads that
// agree with the location's heading and street name, and gives up these wishes one by one where it
// finds none. Used by the reader's thread.
class RouteEnd {
 public:
  enum Kind { Origin, Destination };

  // An origin with a road is a waypoint: it goes on from the road on which the last leg ended.
  RouteEnd(Kind kind, const Location& location, RouteAttrsAccess& access,
           const AvoidEdgeIdMap& avoided, std::optional<FeatureId> road = {});

  // Both replace the candidates; false when there is none.
  bool Derive();
  bool DeriveFurtherOut();
  // Keeps those that are about as near as the nearest.
  void KeepNearest();

  OrigDestInfos candidates;  // the nearest first

 private:
  void DeriveCrossing();
  void DeriveInRings();
  void SearchRing();
  bool GiveUpWish();
  bool IsWanted(const OrigDestInfo& place) const;
  bool HasStreetName(const FeatureId& road) const;
  std::optional<OrigDestInfo> CalcOrigDestInfo(const FeatureId& road, int32_t heading,
                                               int32_t radius) const;
  void AppendRoutableFeat(const OrigDestInfo& place);
  void FilterOrigDestByStreetName();

  const Kind kind_;
  Location location_;  // less the wishes that were given up
  const BinPoint point_;
  RouteAttrsAccess& access_;
  const AvoidEdgeIdMap& avoided_;
  const std::optional<FeatureId> road_;
  size_t ring_ = 0;
  bool wantsPlainRoad_;  // nobody stops on a motorway, a ramp or a ferry, or in a tunnel
};

// Keeps only those that are exactly as near as the nearest, ten at the most.
void FilterOrigDestCandidate(OrigDestInfos& candidates);

}  // namespace micro
