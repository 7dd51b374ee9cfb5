/*
 * Gathers the hazard spots on roads that share a name with the edge set beforehand, each with its
 * distance from the vehicle. Both trees pass edges to LeafEdgeNotify with the distance at which
 * the edge starts, and Collect turns that into a distance for each spot. One tree follows a single
 * chain of edges itself, the other leaves the walk to TxTopoTree and trims and sorts the result.
 * Clear empties the spots and the names, so the names must be set after it and before Expand.
 */
#include "positioning/matching/HazardSpotTree.h"

#include <algorithm>
#include <cmath>

#include "positioning/model/TxEdge.h"

namespace CPNL {

namespace {

enum SpotDirection { SPOT_BOTH = 0, SPOT_ALONG = 1, SPOT_AGAINST = 2, SPOT_BOTH_TOO = 3 };

// A tail node stands for travel against the edge, so a spot of direction 2 counts there and one of
// direction 1 at the other end.
bool HoldsFor(const TxHazardSpot& spot, const TxEdgeNode& node) {
  return spot.m_nDirection == SPOT_BOTH || spot.m_nDirection == SPOT_BOTH_TOO ||
         spot.m_nDirection == (node.IsTail() ? SPOT_AGAINST : SPOT_ALONG);
}

// Calls the function with the text of each name.
template <class Function>
void ForEachName(const TxMultiStreetName& names, Function function) {
  for (const TxStreetNameArray* list :
       {&names.m_OfficialNames, &names.m_AliasNames, &names.m_NumberNames})
    for (const TxStreetName& name : list->m_vNames)
      if (const std::string* text = name.Text()) function(*text);
}

}  // namespace

void HazardSpotTree::Clear() {
  m_vSpots.clear();
  m_vNames.clear();
  TxTopoTree::Clear();
}

void HazardSpotTree::SetEdgeNames(const TxEdge* edge) {
  m_vNames.clear();
  if (edge) ForEachName(*edge, [this](const std::string& text) { m_vNames.push_back(text); });
}

bool HazardSpotTree::SharesName(const TxEdge& edge) const {
  bool shared = false;
  ForEachName(edge, [&](const std::string& text) {
    // ForEachName can't be stopped early, so a hit is kept and spares the later searches. Without
    // any names on either side nothing is shared.
    shared = shared || std::ranges::find(m_vNames, text) != m_vNames.end();
  });
  return shared;
}

void HazardSpotTree::Collect(const TxEdgeNode& node, int start, int minimum) {
  const TxEdge& edge = *node.m_pQzEdge;
  for (const TxHazardSpot& spot : edge.m_vHazardSpots) {
    if (!HoldsFor(spot, node)) continue;
    // Offsets count from the other end, so for a tail they are turned round: on an edge of length
    // 500 a spot at 120 lies 380 from the tail, and with a start of -200 its distance is 180.
    const double offset = node.IsTail() ? edge.m_dLength - spot.m_nOffset : spot.m_nOffset;
    const int distance = static_cast<int>(offset) + start;
    if (distance >= minimum) m_vSpots.push_back({distance, spot});
  }
}

void MPP_HS_Tree::Expand(double limit) {
  std::vector<const TxEdgeNode*> reached = {m_Root.m_pNode};
  TxEdgeNode* node = m_Root.m_pNode;
  // The vehicle stands inside the root edge, which therefore starts behind it: an offset of 200
  // gives -200, and with a length of 500 the next edge starts at 300.
  double start = -m_Root.m_dOffset;
  // The limit applies to the start of an edge, not to its spots, so the last edge may add some
  // that lie beyond it.
  while (node && node->m_pQzEdge && start <= limit) {
    LeafEdgeNotify(node, start);
    const TxEdgeNode* farEnd = node->TwinNode();
    // A far end met before means that the road has closed a loop, whose spots would otherwise be
    // taken again.
    if (!farEnd || std::ranges::find(reached, farEnd) != reached.end()) return;
    reached.push_back(farEnd);
    start += node->m_pQzEdge->m_dLength;

    if (farEnd->m_vSuccessors.empty()) {
      // An end without successors goes on at its clone, whose offset is taken off the start as the
      // root's is. Neither connectivity nor name is tested on this way, and a null clone ends the
      // loop.
      node = farEnd->m_Clone.pNode;
      start -= farEnd->m_Clone.m_dOffset;
      reached.push_back(node);
      continue;
    }
    node = nullptr;
    // Of several successors that qualify the last one is followed; if none does, node stays null
    // and the walk ends.
    for (TxEdgeNode* next : farEnd->m_vSuccessors)
      if (CheckConnectivityValid(*next) && SharesName(*next->m_pQzEdge)) node = next;
  }
}

void MPP_HS_Tree::LeafEdgeNotify(TxEdgeNode* node, double start) {
  // The minimum of 1 leaves out spots that the vehicle has passed or is standing at.
  Collect(*node, static_cast<int>(start), 1);
}

void EH_HS_Tree::Expand(double limit) {
  TxTopoTree::Expand(limit);
  // An edge that starts within the limit may hold spots beyond it, which go here. Spots behind the
  // vehicle stay, with negative distances, and so come first after the sort.
  std::erase_if(m_vSpots, [limit](const HazardSpotIndi& spot) { return spot.m_nDistance > limit; });
  std::ranges::stable_sort(m_vSpots, {}, &HazardSpotIndi::m_nDistance);
}

void EH_HS_Tree::LeafEdgeNotify(TxEdgeNode* node, double start) {
  if (SharesName(*node->m_pQzEdge))
    Collect(*node, static_cast<int>(start), std::numeric_limits<int>::min());
}

std::unique_ptr<HazardSpotTree> HazardSpotTreeFactory::Create(int kind) {
  if (kind == 0) return std::make_unique<MPP_HS_Tree>();
  if (kind == 1) return std::make_unique<EH_HS_Tree>();
  return nullptr;
}

}  // namespace CPNL
