/*
 * Tells about the roads that branch off where one path edge meets the next. For each such place
 * SendStubsAt first sends the roads that are known only through another tile, then the linked
 * successors with their shares, and marks the last of these as the last stub there. RightOfWay
 * decides who goes first, by traffic signs or by comparing the roads, as the configuration says.
 * The results go to StubMessage one at a time.
 */
#include <algorithm>

#include "positioning/horizon/QzMppImp.h"

namespace CPNL {

namespace {

enum RightOfWayMode { ByPriority, BySigns };
// These numbers are sent as they are, so their order matters. NotKnown is the 3 that
// NewPathMessage sends too.
enum RightOfWay { HasRightOfWay, GivesWay, Undecided, NotKnown };
constexpr int bothWays = 2;  // the direction of an edge
constexpr int closed = 3;

const std::string* FirstStreetName(const TxEdge& edge) {
  const auto& names = edge.m_OfficialNames.m_vNames;
  return names.empty() ? nullptr : names.front().Text();
}

int RightOfWayBySigns(const TxEdgeNode& node) {
  const TxEdgeAdas* adas = node.m_pQzEdge->m_pAdas.get();
  if (!adas) return Undecided;
  // Each direction of travel has its own list of signs.
  const auto& signs = node.IsTail() ? adas->m_vTrafficSigns2 : adas->m_vTrafficSigns1;
  const auto hasAny = [&signs](std::initializer_list<int> types) {
    return std::ranges::any_of(signs, [types](const TxEdgeAdas::TrafficSign& sign) {
      return std::ranges::find(types, sign.m_nType) != types.end();
    });
  };
  // Type 35 is looked for first and wins if one of the other types is there as well.
  return hasAny({35}) ? HasRightOfWay : hasAny({20, 36, 37, 42}) ? GivesWay : Undecided;
}

}  // namespace

void QzMppImp::CheckAndSendStub(size_t start) {
  // The last edge is left out, because nothing follows it on the path yet. Its stubs come once
  // another edge is appended.
  for (size_t i = start; i + 1 < m_Path.m_vEdges.size(); ++i) SendStubsAt(m_Path.m_vEdges[i]);
}

void QzMppImp::SendStubsAt(const MppPathEdge& edge) {
  const Junction junction(*edge.m_pNode, Preferences());
  const auto& successors = junction.Branches();
  if (successors.empty()) return;
  const std::vector<const TxEdge*> branches = BranchesInOtherTiles(edge);
  const int rightOfWay = RightOfWay(edge, junction, branches);

  const TxEdgeNode& end = *edge.m_pNode->TwinNode();
  const TxPoint place = end.IsTail() ? edge.Edge().m_vPoints.back() : edge.Edge().m_vPoints.front();
  for (const TxEdge* branch : branches) {
    // The branch touches the junction with its first point or, if that lies elsewhere, with its
    // last.
    const bool fromEnd = branch->m_vPoints.front() != place;
    // A one-way road that only leads away brings no traffic to the junction, so right of way has
    // no meaning for it.
    const bool leadsAway = branch->m_nRoadDir == (fromEnd ? 0 : 1);
    StubMessage({.m_pEdge = branch,
                 .m_bFromEnd = fromEnd,
                 .m_nRightOfWay = leadsAway ? NotKnown : rightOfWay,
                 .m_nTurnAngle = CalTurnAngle(*edge.m_pNode, *branch, fromEnd).m_nAngle},
                edge.End());
  }

  // A single successor without other branches leaves no choice, so there is nothing to tell.
  if (successors.size() + branches.size() < 2 || junction.WeightSum() == 0) return;
  const std::vector<int> shares = junction.Shares();
  for (size_t i = 0; i < successors.size(); ++i) {
    const TxEdge& branch = *successors[i].m_pNode->m_pQzEdge;
    // Compared by feature and with the whole path, so a branch that the path takes at some other
    // place counts too.
    const bool onPath = std::ranges::any_of(m_Path.m_vEdges, [&branch](const MppPathEdge& other) {
      return other.Edge().m_FeatureID.IsSame(branch.m_FeatureID);
    });
    StubMessage({.m_pEdge = &branch,
                 .m_bFromEnd = successors[i].m_pNode->IsTail(),
                 .m_nRightOfWay = branch.m_nRoadDir == bothWays ? rightOfWay : NotKnown,
                 .m_nTurnAngle = successors[i].m_nTurnAngle,
                 .m_nProbability = shares[i],
                 .m_bLast = i + 1 == successors.size(),
                 .m_bOnPath = onPath},
                edge.End());
  }
}

int QzMppImp::RightOfWay(const MppPathEdge& edge, const Junction& junction,
                         const std::vector<const TxEdge*>& branches) const {
  if (m_Config.m_nRightOfWayMode == BySigns) return RightOfWayBySigns(*edge.m_pNode);
  if (m_Config.m_nRightOfWayMode != ByPriority) return NotKnown;

  const TxEdge& road = edge.Edge();
  const auto isCircle = [](const TxEdge& other) { return other.m_nFormOfWay == 0; };
  bool circle = isCircle(road);
  std::vector<const TxEdge*> others = branches;
  for (const TxEdge* branch : branches) circle |= isCircle(*branch);
  for (const Junction::Branch& branch : junction.Branches()) {
    const TxEdge& other = *branch.m_pNode->m_pQzEdge;
    // Successors that aren't open both ways are left out of the comparison.
    if (other.m_nRoadDir != bothWays) continue;
    circle |= isCircle(other);
    others.push_back(&other);
  }
  if (circle) {
    const std::string* name = FirstStreetName(road);
    const bool entranceFirst =
        name && std::ranges::find(m_Config.m_vRoundAbouts, *name, &RoundAboutPriority::m_strName) !=
                    m_Config.m_vRoundAbouts.end();
    // Roundabouts listed by street name let entering traffic go first. There the road on the
    // circle gives way and the one outside doesn't; at other roundabouts it is the reverse.
    return isCircle(road) == entranceFirst ? GivesWay : HasRightOfWay;
  }

  // The search for the lowest and highest score needs at least one road.
  if (others.empty()) return NotKnown;
  const float own = Junction::RoadScore(road);
  const auto scoreOf = [](const TxEdge* other) { return Junction::RoadScore(*other); };
  const auto [lowest, highest] = std::ranges::minmax(others, {}, scoreOf);
  // Against scores of 1 and 2, an own score of 3 has right of way and 0.5 gives way. Anything from
  // 1 to 2 stays undecided, ties included.
  return own > scoreOf(highest) ? HasRightOfWay : own < scoreOf(lowest) ? GivesWay : Undecided;
}

// Roads that meet the edge's end but aren't linked with it, because they lie in another tile.
std::vector<const TxEdge*> QzMppImp::BranchesInOtherTiles(const MppPathEdge& edge) const {
  const bool atTail = edge.m_pNode->TwinNode()->IsTail();
  const auto [owner, indices] = LongestList(edge.Edge(), m_pTiles, [atTail](const TxEdge& of) {
    const TxEdgeLink* link = of.m_pLink.get();
    return link ? atTail ? &link->m_vTailConnect : &link->m_vHeadConnect : nullptr;
  });
  // The indices belong to the edge that owns the list, so they are looked up in that edge's tile,
  // which may differ from this one's.
  const TxTile* tile = m_pTiles ? m_pTiles->GetTile(owner->m_nTileID) : nullptr;
  std::vector<const TxEdge*> branches;
  if (!tile || !indices) return branches;

  const auto& linked = edge.m_pNode->TwinNode()->m_vSuccessors;
  for (const TxIndex& index : *indices) {
    const TxEdge* branch = tile->GetEdge(index);
    const bool isLinked = std::ranges::any_of(linked, [&index](const TxEdgeNode* node) {
      return node->m_pQzEdge && node->m_pQzEdge->m_FeatureID.IsSame(index);
    });
    // At least two points are needed because the stub code reads the first and last. The edge
    // itself can be in the list and must not become its own branch.
    if (branch && !isLinked && branch->m_nRoadDir != closed && branch->PointsCount() >= 2 &&
        !branch->m_FeatureID.IsSame(edge.Edge().m_FeatureID))
      branches.push_back(branch);
  }
  return branches;
}

}  // namespace CPNL
