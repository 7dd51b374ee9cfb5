/*
 * Weighs the ways on at the end of a directed edge and picks the most probable one. Successors
 * lists the edges that follow, CalWeight scores each by turn, road class, importance and route,
 * and the constructor keeps the best. CrossRoundabout uses the same two steps, but searches
 * through the edges of the roundabout and weighs its exits as if they met the entrance directly.
 * Directed edges are named by the node where travel enters them, so a tail node means travel
 * towards stored point 0.
 */
#include "positioning/horizon/Junction.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "positioning/geometry/QzMath.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/horizon/Restrictions.h"

namespace CPNL {

namespace {

// Low but not 0, so a branch that can't be taken stays in the list and can still be the best where
// there is no other.
constexpr float restrictedWeight = 1;
// Roundabouts and the like with more edges are crossed like ordinary junctions.
constexpr size_t maxRoundaboutEdges = 256;
// A roundabout's exit that is nearly as probable as the best one is taken if it is nearer.
constexpr double exitTolerance = 2.5;

// The heading from one point of an edge to another.
int HeadingOf(const TxEdge& edge, int from, int to) {
  const TxPoint& a = edge.m_vPoints[static_cast<size_t>(from)];
  const TxPoint& b = edge.m_vPoints[static_cast<size_t>(to)];
  // The remainder turns 360 into 0, which the comparison in CalTurnAngle needs.
  return QzMath::CalHeading(a.m_nLat, a.m_nLon, b.m_nLat, b.m_nLon) % 360;
}

// A road of a higher class than this one attracts.
float RoadClassScore(const TxEdge& from, const TxEdge& to) {
  if (!from.m_pAdas || !to.m_pAdas) return 0;
  constexpr float scores[] = {0.1F, 0.2F, 0.5F, 0.7F, 1.0F};
  // Lower numbers are higher classes: from class 3 to class 1 the difference is 2 and the score
  // 1.0, an equal class gives 0.5, and two or more classes down give 0.1.
  return scores[std::clamp(from.m_pAdas->m_nFRC - to.m_pAdas->m_nFRC, -2, 2) + 2];
}

// "E" and one to three digits.
bool IsEuropeanStreet(const TxStreetName& name) {
  const std::string* text = name.Text();
  return text && text->size() >= 2 && text->size() <= 4 && text->front() == 'E' &&
         std::all_of(text->begin() + 1, text->end(), [](char c) { return c >= '0' && c <= '9'; });
}

bool HasEuropeanNumber(const TxEdge& edge) {
  return std::ranges::any_of(
      std::array{&edge.m_OfficialNames, &edge.m_AliasNames, &edge.m_NumberNames},
      [](const auto* names) { return std::ranges::any_of(names->m_vNames, IsEuropeanStreet); });
}

}  // namespace

MppTurn CalTurnAngle(const TxEdgeNode& from, const TxEdge& to, bool fromEnd) {
  const TxEdge& edge = *from.m_pQzEdge;
  const int count = edge.PointsCount();
  const int in = from.IsTail() ? HeadingOf(edge, 1, 0) : HeadingOf(edge, count - 2, count - 1);
  const int last = to.PointsCount() - 1;
  const int out = fromEnd ? HeadingOf(to, last, last - 1) : HeadingOf(to, 0, 1);
  const int angle = QzMath::CalDeltaHeading(in, out);
  // The delta has no side, so it is tried to the right first. From 350 to 20, 350 + 30 comes to 20
  // and the turn is 30; from 20 to 350, 50 is not 350, so it is -30.
  return {(in + angle) % 360 == out ? angle : -angle, in > 270 && out > 270};
}

float Junction::RoadScore(const TxEdge& edge) {
  if (!edge.m_pAdas) return 0;
  const int roadClass = edge.m_pAdas->m_nFRC;
  const auto score = [roadClass](int base) { return static_cast<float>(base - roadClass) / 100; };
  const int formOfWay = edge.m_pAdas->m_nFOW;
  if (formOfWay >= 8 && formOfWay <= 10) return score(29);
  if (formOfWay == 11 || formOfWay == 13) return score(19);
  if (formOfWay == 12) return score(9);
  const unsigned numbers = edge.m_pAdas->RNT();
  if (numbers == 0 || numbers & 1) return score(39);
  // The lowest set bit from 1 to 6 decides, but bit 1 doesn't count for an edge with an E number.
  // Class 2 with bit 3 as its lowest gives (7 - 3) * 10 + 39 - 2 = 77, so 0.77.
  int highest = HasEuropeanNumber(edge) ? 2 : 1;
  while (highest <= 6 && !(numbers >> highest & 1)) ++highest;
  if (highest > 6) highest = 0;
  return score((7 - highest) * 10 + 39);
}

std::span<TxEdgeNode* const> Junction::Successors(const TxEdgeNode& node) {
  const TxEdgeNode* end = node.TwinNode();
  if (!end) return {};
  const auto& all = end->m_vSuccessors;
  size_t different = 0;
  for (size_t i = 0; i < all.size(); ++i) {
    // One unusable edge empties the whole result. Callers rely on this: they read the edge without
    // a null check and take headings from its first or last two points.
    if (!all[i]->m_pQzEdge || all[i]->m_pQzEdge->PointsCount() < 2) return {};
    different += std::none_of(
        all.begin(), all.begin() + static_cast<ptrdiff_t>(i), [&](const TxEdgeNode* other) {
          return other->m_pQzEdge->m_FeatureID == all[i]->m_pQzEdge->m_FeatureID;
        });
  }
  // This is a view of the node's own list, so it must not outlive that list or a change to it.
  return std::span(all).first(different);
}

Junction::Branch Junction::CalWeight(const TxEdgeNode& from, TxEdgeNode& to,
                                     const MppPreferences& preferences) {
  const TxEdge& edge = *to.m_pQzEdge;
  const MppTurn turn = CalTurnAngle(from, edge, to.IsTail());
  // A left turn of 30 is told as 210, but stays -30 when both headings are above 270. The score
  // below uses the plain angle in both cases.
  const int told =
      turn.m_nAngle >= 0 || turn.m_bBothNorthWest ? turn.m_nAngle : 180 - turn.m_nAngle;
  if (!to.BeWalk2TwinNode() || RestrictionCheck(from, to, preferences.m_Now))
    return {&to, restrictedWeight, told};

  const QzMppConfiguration& config = preferences.m_Config;
  const auto part = [](int percent, float score) { return static_cast<float>(percent) * score; };
  const float sum = static_cast<float>(
      config.m_nWeight_TurnAngle + config.m_nWeight_TurnTime + config.m_nWeight_RoadClassDiff +
      config.m_nWeight_OutgoingRoad + config.m_nWeight_PreRouteSeg);
  const bool onRoute = IsEdgeOnRoute(edge, !to.IsTail(), preferences.m_pRoutes, true);
  // Going straight on earns the whole turn part, 90 degrees half of it and turning back nothing.
  const float weighted =
      part(config.m_nWeight_TurnAngle, 1 - static_cast<float>(std::abs(turn.m_nAngle)) / 180) +
      part(config.m_nWeight_RoadClassDiff, RoadClassScore(*from.m_pQzEdge, edge)) +
      part(config.m_nWeight_OutgoingRoad, RoadScore(edge)) +
      part(config.m_nWeight_PreRouteSeg, onRoute ? 1.0F : 0.0F);
  // The added half makes the later cuts to whole numbers round to the nearest one.
  return {&to, weighted * 100 / sum + 0.5F, told};
}

Junction::Junction(const TxEdgeNode& from, const MppPreferences& preferences) {
  // Starting below 0 lets even a weight of 0 become the best.
  int best = -1;
  for (TxEdgeNode* successor : Successors(from)) {
    const Branch& branch = m_vBranches.emplace_back(CalWeight(from, *successor, preferences));
    if (branch.m_dWeight <= best) continue;
    best = static_cast<int>(branch.m_dWeight);
    m_pBest = successor;
  }
}

int Junction::WeightSum() const {
  int sum = 0;
  for (const Branch& branch : m_vBranches) sum += static_cast<int>(branch.m_dWeight);
  return sum;
}

std::vector<int> Junction::Shares() const {
  std::vector<int> shares;
  const int sum = WeightSum();
  int rest = 30;
  for (const Branch& branch : m_vBranches) {
    const bool last = shares.size() + 1 == m_vBranches.size();
    int share = sum > 0 ? static_cast<int>(branch.m_dWeight * 30 / sum + 0.5) : 0;
    // The last branch takes what is left, so the shares add up to 30 despite rounding. Weights
    // 70.5 and 30.5 have the sum 100: the first share is 21, the second 9. If the sum is 0, the
    // last branch gets all 30.
    share = last ? rest : std::min(share, rest);
    rest -= share;
    shares.push_back(share);
  }
  return shares;
}

bool IsRoundabout(const TxEdge& edge) {
  // This is the edge's own form of way, not the m_nFOW that RoadScore reads.
  return edge.m_nFormOfWay == 0 || edge.m_nFormOfWay == 3 || edge.m_nFormOfWay == 4;
}

std::vector<TxEdgeNode*> CrossRoundabout(const TxEdgeNode& from,
                                         const MppPreferences& preferences) {
  // Goes round from the entrance, edge by edge; each step knows the one before it.
  struct Step {
    TxEdgeNode* node;
    int previous;
    double length;  // inside the roundabout, up to this edge
  };
  struct Exit {
    Step step;
    double weight;
    bool tolerant;
  };
  std::vector<Step> inside;
  std::vector<Exit> exits;
  const auto visit = [&](const TxEdgeNode& end, int previous) {
    // The entrance edge itself doesn't count, so edges and exits right behind it start at 0.
    // Further on, the length of the edge just passed is added to what lay before it.
    const double length =
        previous < 0 ? 0 : inside[static_cast<size_t>(previous)].length + end.m_pQzEdge->m_dLength;
    for (TxEdgeNode* next : Junction::Successors(end)) {
      const TxEdge* edge = next->m_pQzEdge;
      // Without this the search could leave by the road it came from.
      if (edge == from.m_pQzEdge) continue;
      if (!IsRoundabout(*edge)) {
        exits.push_back({{next, previous, length},
                         Junction::CalWeight(from, *next, preferences).m_dWeight,
                         end.m_pQzEdge->m_nFormOfWay == 0});
      } else if (next->BeWalk2TwinNode() && std::ranges::none_of(inside, [edge](const Step& step) {
                   return step.node->m_pQzEdge == edge;
                 })) {
        inside.push_back({next, previous, length});
      }
    }
  };
  visit(from, -1);
  // The list grows while it is walked, so the loop goes by index. Each edge enters it once,
  // whichever direction comes first, which ends the search on a closed ring.
  for (size_t i = 0; i < inside.size(); ++i) {
    if (inside.size() > maxRoundaboutEdges) return {};
    const TxEdgeNode& node = *inside[i].node;
    visit(node, static_cast<int>(i));
  }
  if (exits.empty()) return {};

  const double best = std::ranges::max(exits, {}, &Exit::weight).weight;
  const Exit* chosen = nullptr;
  for (const Exit& exit : exits) {
    // With a best weight of 60, a tolerant exit is still considered at 57.5, others only at 60. Of
    // those left the nearest wins, and the first one found if they are equally near.
    if (exit.weight < best - (exit.tolerant ? exitTolerance : 0)) continue;
    if (!chosen || exit.step.length < chosen->step.length) chosen = &exit;
  }
  std::vector<TxEdgeNode*> way{chosen->step.node};
  // The steps only know the way back, so it is gathered from the exit to the entrance and then
  // reversed.
  for (int i = chosen->step.previous; i >= 0; i = inside[static_cast<size_t>(i)].previous)
    way.push_back(inside[static_cast<size_t>(i)].node);
  std::ranges::reverse(way);
  return way;
}

}  // namespace CPNL
