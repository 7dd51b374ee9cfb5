/*
 * Walks the edges that meet at one end of an edge by following the links from record to record.
 * SetCurrentEdge picks the end and the first neighbour, and NextEdge goes on until the ring is
 * back at its start. Initialize or SetAttrsAccess must first supply the record access.
 */
#include "routing/network/BaseNetwork.h"

#include <utility>

namespace micro {

void BaseNetwork::Initialize(OrvikReader* reader, SEARCH_DIRECTION direction, bool levelCheck) {
  direction_ = direction;
  levelCheck_ = levelCheck;
  stepsLeft_ = 0;
  // Access given by SetAttrsAccess stays; only an own one is rebuilt for the new reader.
  if (access_ && !ownAccess_) return;
  ownAccess_ = std::make_unique<RouteAttrsAccess>(reader);
  access_ = ownAccess_.get();
}

void BaseNetwork::SetAttrsAccess(RouteAttrsAccess* access) {
  ownAccess_.reset();
  access_ = access;
  stepsLeft_ = 0;
}

bool BaseNetwork::SetCurrentEdge(const DirectedEdgeId& edge) {
  stepsLeft_ = 0;
  if (!access_ || !isFeature(edge.id)) return false;
  // Turned so that it arrives at the vertex, like the other edges of the ring.
  start_ = {edge.id, (edge.direction != 0) == (direction_ == Forward)};
  const RouteAttrsItem* const record = access_->GetRouteAttrs(start_.id);
  if (record && record->GetConnectedDirEdge(next_, start_.direction)) {
    gradeLevel_ = record->GetGradeLevel(start_.direction);
    // Bounds the walk should the links never lead back to the start.
    stepsLeft_ = mostEdges;
  }
  return true;
}

bool BaseNetwork::NextEdge(DirectedEdgeId& edge) {
  RouteAttrsItem* record;
  return NextEdge(edge, record);
}

bool BaseNetwork::NextEdge(DirectedEdgeId& edge, RouteAttrsItem*& record) {
  while (stepsLeft_ > 0 && next_ != start_) {
    --stepsLeft_;
    const DirectedEdgeId arriving = next_;
    record = access_->GetRouteAttrs(arriving.id);
    if (!record) break;
    // Moves on before the grade test, so that a skipped edge does not stop the walk.
    if (!record->GetConnectedDirEdge(next_, arriving.direction)) stepsLeft_ = 0;
    if (levelCheck_ && record->GetGradeLevel(arriving.direction) != gradeLevel_) continue;
    edge = direction_ == Forward ? reversed(arriving) : arriving;
    return true;
  }
  stepsLeft_ = 0;
  return false;
}

std::vector<Link> BaseNetwork::GetLinks(const NodeId& node, SEARCH_DIRECTION direction,
                                        uint32_t time) {
  const SEARCH_DIRECTION own = std::exchange(direction_, direction);
  std::vector<Link> links = GetLinks(node, time);
  direction_ = own;
  return links;
}

}  // namespace micro
