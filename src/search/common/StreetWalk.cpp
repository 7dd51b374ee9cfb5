#include "search/common/StreetWalk.h"

#include <vector>

namespace micro {

std::array<std::span<const Db::StreetAddressEx>, 3> streetsOf(const RoadAddress* address) {
  return {listOf(address, &RoadAddress::GetAddressOfON),
          listOf(address, &RoadAddress::GetAddressOfAN),
          listOf(address, &RoadAddress::GetAddressOfRN)};
}

const std::string* findStreetName(const RoadAddress* address,
                                  const std::function<bool(const std::string&)>& accepts) {
  for (const auto& streets : streetsOf(address))
    for (const Db::StreetAddressEx& street : streets)
      if (accepts(street.GetStreetName())) return &street.GetStreetName();
  return nullptr;
}

StreetWalk::StreetWalk(OrvikReader& reader)
    : records_(&reader),
      address_(reader, Symbol::RECORD_TYPE_ROAD, Symbol::ATTRNAME_STREET_ADDRESS),
      shape_(reader, Symbol::RECORD_TYPE_ROAD, Symbol::SHAPE_LINE) {}

bool StreetWalk::along(const FeatureId& road, Direction direction, const Visitor& visit) {
  return walk(road, {&direction, 1}, visitedAlong_[direction], visit);
}

bool StreetWalk::bothWays(const FeatureId& road, const Visitor& visit) {
  return along(road, AbstractNetwork::Forward, visit) ||
         along(road, AbstractNetwork::Backward, visit);
}

bool StreetWalk::outwards(const FeatureId& road, const Visitor& visit) {
  constexpr Direction both[] = {AbstractNetwork::Forward, AbstractNetwork::Backward};
  return walk(road, both, visitedOutwards_, visit);
}

void StreetWalk::forget() {
  for (Edges& edges : visitedAlong_) edges.clear();
  visitedOutwards_.clear();
}

bool StreetWalk::walk(const FeatureId& road, std::span<const Direction> directions, Edges& visited,
                      const Visitor& visit) {
  // Who leaves a road by both ends has no need to come to it again, whichever way.
  const bool isOutwards = directions.size() > 1;
  std::vector<DirectedEdgeId> queue;
  const auto follow = [&](const DirectedEdgeId& edge) {
    if (visited.insert(isOutwards ? DirectedEdgeId{edge.id, 1} : edge).second)
      queue.push_back(edge);
  };
  follow({road, 1});
  for (size_t next = 0; next < queue.size(); ++next) {
    const DirectedEdgeId from = queue[next];
    for (const Direction direction : directions) {
      BaseNetwork network(records_, direction);
      network.SetCurrentEdge(from);
      for (DirectedEdgeId edge; network.NextEdge(edge);) {
        if (edge.id == from.id || (isOutwards && visited.contains({edge.id, 1}))) continue;
        RoadAddress* const address = address_(edge.id);
        const Step step = address ? visit({from, direction, edge.id, address}) : Step::Pass;
        if (step == Step::Stop) return true;
        if (step == Step::Follow) follow(edge);
      }
    }
  }
  return false;
}

std::optional<BinPoint> StreetWalk::junctionOf(const Meeting& meeting) const {
  Db::AttrPolyline* const shape = shape_(meeting.from.id);
  if (!shape) return std::nullopt;
  const bool isAtEnd =
      (meeting.from.direction != 0) == (meeting.direction == AbstractNetwork::Forward);
  return isAtEnd ? shape->GetLastPoint() : shape->GetFirstPoint();
}

}  // namespace micro
