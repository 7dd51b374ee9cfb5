#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <unordered_set>

#include "mapdb/attributes/AttrStreetAddress.h"
#include "routing/network/BaseNetwork.h"
#include "search/common/FeatureAttr.h"

namespace micro {

using RoadAddress = Db::AttrMultiLanguageStreetAddress;

// The streets along a road by their official names, their alternate ones and their route numbers.
std::array<std::span<const Db::StreetAddressEx>, 3> streetsOf(const RoadAddress* address);
// The first of them whose name is accepted; null for none.
const std::string* findStreetName(const RoadAddress* address,
                                  const std::function<bool(const std::string&)>& accepts);

// Follows a street through the road network, the nearer roads first. The visitor is shown each road
// with an address that meets the street, and says whether the street goes on there. A walk does not
// go where an earlier one has been, so that all roads of a street together cost one walk.
class StreetWalk {
 public:
  using Direction = AbstractNetwork::SEARCH_DIRECTION;
  enum class Step { Pass, Follow, Stop };
  struct Meeting {
    DirectedEdgeId from;  // on the street
    Direction direction;
    FeatureId road;
    RoadAddress* address;  // of that road
  };
  using Visitor = std::function<Step(const Meeting&)>;

  explicit StreetWalk(OrvikReader& reader);

  // Each is true when the visitor stopped it. Forward is the way of the road's shape.
  bool along(const FeatureId& road, Direction direction, const Visitor& visit);
  bool bothWays(const FeatureId& road, const Visitor& visit);  // one after the other
  bool outwards(const FeatureId& road, const Visitor& visit);  // both at once
  void forget();                                               // where the walks have been

  std::optional<BinPoint> junctionOf(const Meeting& meeting) const;

 private:
  using Edges = std::unordered_set<DirectedEdgeId, DirectedEdgeHash>;

  bool walk(const FeatureId& road, std::span<const Direction> directions, Edges& visited,
            const Visitor& visit);

  RouteAttrsAccess records_;
  FeatureAttr<RoadAddress> address_;
  FeatureAttr<Db::AttrPolyline> shape_;
  Edges visitedAlong_[2], visitedOutwards_;
};

}  // namespace micro
