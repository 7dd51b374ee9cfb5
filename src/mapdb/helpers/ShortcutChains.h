#pragma once

#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"

namespace Qz::MapDb {

// A shortcut stands for a chain of like edges of the level below, which no other edge of its level
// joins. This finds such chains, in travel order. Writers of databases and the route search share
// it, since a record may leave out its count of edges only where the search will find the same.
class ShortcutChains {
 public:
  using Chain = std::vector<DirectedEdgeId>;
  // Gives a feature's record or null. A record need last only until the next call.
  using Records = std::function<RouteAttrsValue*(const FeatureId&)>;

  // What the edges of one chain have in common.
  struct Kind {
    int32_t functionClass;
    uint8_t flow;      // as the chain is travelled
    int32_t minClass;  // of the edges whose joining ends it
  };

  static constexpr size_t longest = 65535;  // more edges than this run in a circle

  explicit ShortcutChains(Records records) : records_(std::move(records)) {}

  static bool IsShortcutCandidate(const RouteAttrsValue& record, int32_t minClass);
  bool IsSameTrafficCondition(const FeatureId& a, const FeatureId& b) const;
  // Whether both edges belong to one restriction; on request also when driven the other way.
  bool IsTurnRestriction(const DirectedEdgeId& from, const DirectedEdgeId& to,
                         bool alsoReverse) const;

  // Steps to the chain's next edge, or to the one before; false where the chain ends.
  bool GetFcScNextDE(DirectedEdgeId& edge, bool forward, const Kind& kind,
                     bool skipTurnCheck) const;
  // The chain from the edge on. With a count above 0 it ends there, and not at restrictions.
  Chain TraceFcShortcutForward(const DirectedEdgeId& start, const Kind& kind,
                               uint32_t maxCount) const;
  // Puts the edges before the chain's first one in front of it.
  void TraceFcShortcutBackward(Chain& chain, const Kind& kind) const;

  // The chain of a shortcut of level 2 to 5 as it is travelled forward; none without a down link.
  Chain TraceDown(const FeatureId& shortcut, int32_t level, uint32_t maxCount) const;

 private:
  Chain CandidatesAt(const DirectedEdgeId& edge, bool forward, int32_t minClass) const;
  std::vector<Restriction> RestrictionsOf(const DirectedEdgeId& edge) const;
  bool IsInJunction(const DirectedEdgeId& edge) const;

  Records records_;
};

}  // namespace Qz::MapDb
