// The edge builder's work at a junction: the roads that the route does not take.
#include "maneuvers/builder/EdgeBuilder.h"
#include "maneuvers/names/Text.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "routing/service/ServiceRouting.h"

namespace micro {
namespace {

using namespace ruvadav;
using namespace Qz::MapDb;

// Tells whether a record on the later edge carries on something that began before it.
bool goesOn(int place) { return place == role::middle || place == role::end; }

// Nobody needs to be told about what leaves it.
bool isWideStraightHighway(const Edge& before, const Edge& after) {
  // The lane counts must match, so a highway that narrows from 4 lanes to 3 still has its branches
  // read. Names are compared by text and in order, whatever their kind.
  return before.laneCount >= 3 && before.laneCount == after.laneCount && before.isHighway() &&
         after.isHighway() && turnOf(before, after) <= 15 &&
         std::ranges::equal(before.names, after.names, {}, &RUVADAV_NAME::text,
                            &RUVADAV_NAME::text);
}

void AddExitTypeForHighway(Edge& before, const Edge& after) {
  if (!before.isHighway()) return;
  for (const Fan& fan : after.fans) {
    // A ramp that is closed only at times still counts. Angles run clockwise from the road taken,
    // so a ramp at 300 is on the left and one at 40 on the right.
    if (!fan.isRamp() || fan.linkKind == LINK_CLOSED) continue;
    (fan.angle > 179 ? before.rampOnLeft : before.rampOnRight) = true;
  }
}

Fan::NameMatch matchName(std::string_view name, const Edge& before, const Edge& after) {
  const auto isLike = [name](const Edge& edge) {
    return !edge.names.empty() && contains(name, edge.names.front().text);
  };
  // A name that fits both roads counts as that of the road before, since that is tested first.
  if (name.size() < 2) return Fan::Nameless;
  return isLike(before) ? Fan::AsBefore : isLike(after) ? Fan::AsAfter : Fan::OwnName;
}

std::uint8_t matchSigns(const CVexSignage& signage) {
  static constexpr std::string_view numberWords[] = {"FM",  "US-",     "I ",     "I-",
                                                     "HWY", "HIGHWAY", "FREEWAY"};
  std::uint8_t match = 0;
  for (const RUVADAV_SIGN& sign : signage.signs) {
    if (sign.kind == RUVADAV_SIGN::RouteNumber) match |= Fan::NumberedSign;
    // A street sign that holds one of the words is really about a numbered road, so it does not
    // set NamedSign.
    if (sign.kind == RUVADAV_SIGN::Street &&
        std::ranges::none_of(numberWords, [&](auto word) { return contains(sign.text, word); })) {
      match |= Fan::NamedSign;
    }
  }
  return match;
}

// What the first sign that leads from the edge before into the branch says.
std::uint8_t matchSigns(const std::vector<CVexSignage>& before,
                        const std::vector<CVexSignage>& branch) {
  for (const CVexSignage& onBranch : branch) {
    // The sign must stand on the road before and go on into the branch under the same id. The
    // first such sign decides, and the flags of its two halves are joined.
    const auto start = std::ranges::find(before, onBranch.id, &CVexSignage::id);
    if (goesOn(onBranch.role) && start != before.end())
      return matchSigns(*start) | matchSigns(onBranch);
  }
  return 0;
}

}  // namespace

const DirectedEdges& EdgeBuilder::GetConnectedEdges(const DirectedEdgeId& edge) {
  // The call writes through a bare pointer, so there must be room for the largest answer first;
  // the second resize cuts the list to the count returned.
  connected_.resize(ServiceRouting::mostConnectedEdges);
  connected_.resize(ServiceRouting::GetConnectedEdges(edge, connected_.data(), &network_));
  return connected_;
}

void EdgeBuilder::Describe(const Node& node) {
  // Set ahead of the early returns below, so both roads know of the fork even when no branches are
  // read.
  node.before.bifurcationToNext = node.after.bifurcationFromPrevious =
      related(node.relationsBefore.forks, node.relationsAfter.forks, [](auto& a, auto& b) {
        return isOneOf(a.role, {role::begin, role::middle}) && goesOn(b.role);
      });
  if (isWideStraightHighway(node.before, node.after)) return;
  const DirectedEdges& links = GetConnectedEdges(node.driven.back());
  // The links include the road onward, so a single one leaves nothing to describe.
  if (links.size() < 2) return;
  node.after.fans.reserve(links.size() - 1);
  // The links are the member connected_ itself. Nothing called from this loop may call
  // GetConnectedEdges, or the list would change under it.
  for (const DirectedEdgeId& link : links) {
    if (link != node.onward && link != reversed(node.driven.back())) ParseFanInfo(node, link);
  }
  // Has to wait until the loop has filled the fans, as it reads them.
  AddExitTypeForHighway(node.before, node.after);
}

void EdgeBuilder::ParseFanInfo(const Node& node, const DirectedEdgeId& branch) {
  const FeatType type = reader_->GetFeatType(branch.id);
  const RouteAttrsItem* record = records_.GetRouteAttrs(branch.id);
  const Edge &before = node.before, &after = node.after;
  ReadShape(branch, type, branchShape_);
  Fan fan;
  // Only where a fork begins are the first pieces compared; within a fork that began earlier the
  // usual look-ahead applies. An angle of 0 means that the branch cannot be told from the road
  // taken, and it is left out.
  fan.angle =
      branchAngle(after, branchShape_, before.bifurcationToNext && !before.bifurcationFromPrevious);
  if (!record || fan.angle == 0) return;

  fan.roadClass = RoadTypeMapping(record->GetRoadType(), record->GetSubRoadType());
  fan.roadType = record->GetRoadType() & 15;
  fan.subRoadType = record->GetSubRoadType() & 15;
  fan.priority = (record->GetFunctionClass() - 1) & 15;
  fan.length = std::min(record->GetLength(), 255u);
  // A branch closed to traffic in this direction needs no look at its turn restrictions.
  fan.linkKind = record->IsTrafficDirectionFlowOpen(branch.direction)
                     ? LinkKindOf(node.driven, branch)
                     : LINK_CLOSED;
  // Stricter than the flag on the edges: the fork must begin on the road before, not merely pass
  // through it.
  fan.bifurcation =
      related(node.relationsBefore.forks, node.relationsAfter.forks,
              [](auto& a, auto& b) { return a.role == role::begin && goesOn(b.role); });
  const std::string_view name = OrvikHelperEx::GetStreetNameEx(branch.id, type, reader_);
  fan.nameMatch = matchName(name, before, after);
  if (contains(name, "&R")) {
    fan.signMatch = Fan::NumberedSign;
  } else if (!node.relationsBefore.signs.empty()) {
    fan.signMatch = matchSigns(node.relationsBefore.signs, ReadSigns(branch.id, type));
  }
  // Reach is worked out only where the route runs nearly straight, the branch lies close to it and
  // its class number is at most one below that of the road taken. With class 4 taken, a branch of
  // 3 qualifies and one of 2 does not.
  if (after.functionClass - fan.priority <= 1 && spread(fan) <= 44 && turnOf(before, after) <= 44) {
    fan.reach = std::min(curviness(branchShape_), 65535);
  }
  node.after.fans.push_back(fan);

  if (!fan.isAllowed() || node.relationsBefore.laneConnections.empty()) return;
  // Kept for LaneRow, which matches these connections by id with those of the road before. Without
  // any there, nothing could match.
  FAN_LANE_CONNECT& lanes = node.relationsAfter.branchLanes.emplace_back();
  lanes.angle = fan.angle;
  OrvikHelperEx::GetLaneConnectivity(branch.id, type, reader_, lanes.connections);
}

std::span<const Restriction> EdgeBuilder::RestrictionsOf(const DirectedEdgeId& edge) {
  const Restriction* first = nullptr;
  RouteAttrsItem* record = records_.GetRouteAttrs(edge.id);
  // A road without a record gives an empty span, so callers need no test of their own.
  const std::size_t count = record ? record->GetRestrictions(&first, edge.direction, 0) : 0;
  return {first, count};
}

// The last edge's word of the restriction, if the route has driven all of it so far.
const Restriction* EdgeBuilder::IsBeginRestriction(std::span<const DirectedEdgeId> driven,
                                                   std::uint32_t key) {
  // Each step back drops one road, so the recursion ends here at the latest. For roads A, B, C
  // with a begin on A and a middle on B and C, the call for C asks B, which asks A, and C's word
  // is returned. If the route had started at B, the answer would be null.
  if (driven.empty()) return nullptr;
  for (const Restriction& word : RestrictionsOf(driven.back())) {
    if (RestrictionKey(word) != key) continue;
    const int place = static_cast<int>(RestrictionPosition(word));
    if (place == role::begin ||
        (place == role::middle && IsBeginRestriction(driven.first(driven.size() - 1), key))) {
      return &word;
    }
  }
  return nullptr;
}

LinkKind EdgeBuilder::LinkKindOf(std::span<const DirectedEdgeId> driven,
                                 const DirectedEdgeId& branch) {
  // Only a restriction that ends on the branch can forbid the turn. The first one whose earlier
  // roads have all been driven decides, and the time limit is taken from its word on the road
  // before the junction.
  for (const Restriction word : RestrictionsOf(branch)) {
    if (RestrictionPosition(word) != role::end) continue;
    if (const Restriction* begun = IsBeginRestriction(driven, RestrictionKey(word))) {
      return IsTimeDependent(*begun) ? LINK_RESTRICTED : LINK_CLOSED;
    }
  }
  return LINK_ALLOWED;
}

}  // namespace micro
