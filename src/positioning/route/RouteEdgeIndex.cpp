/*
 * Lays the edges of all routes out in one sorted list and bundles them into blocks of 32 with a
 * common box, so that a search by position passes over whole blocks and a search by place bisects.
 * Build fills the entries, the blocks and the list of edges with spots in one pass. The queries
 * depend on these three matching, and FindNearest also on being given the routes that Build saw.
 */
#include "positioning/route/RouteEdgeIndex.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "positioning/geometry/QzMath.h"
#include "positioning/route/TxOnRoute.h"
#include "positioning/snapping/Snap.h"

namespace CPNL {

namespace {

constexpr size_t blockSize = 32;
constexpr double mostStepBack = 80;  // by the noise of fixes, and by a place that was shown ahead

// LowerBound bisects by this order, so Build must receive the edges sorted by route, then segment,
// then edge.
auto OrderOf(const RIndex& place) {
  return std::tuple(place.m_nRoute, place.m_nSegment, place.m_nEdge);
}

}  // namespace

// The cosine is smallest at the end of the box that lies farther from the equator. Taking the
// smaller one keeps DistanceTo from overstating the way east, which FindNearest needs to rule
// edges out.
RouteEdgeIndex::Area::Area(const QzBoundingBox& of)
    : box(of),
      cosLat(std::min(QzMath::GetCosLat(double(of.m_nMinLat)),
                      QzMath::GetCosLat(double(of.m_nMaxLat))) /
             8192) {}

void RouteEdgeIndex::Area::Add(const Area& other) {
  box.m_nMinLat = std::min(box.m_nMinLat, other.box.m_nMinLat);
  box.m_nMinLon = std::min(box.m_nMinLon, other.box.m_nMinLon);
  box.m_nMaxLat = std::max(box.m_nMaxLat, other.box.m_nMaxLat);
  box.m_nMaxLon = std::max(box.m_nMaxLon, other.box.m_nMaxLon);
  cosLat = std::min(cosLat, other.cosLat);
}

double RouteEdgeIndex::Area::DistanceTo(const TxLocation& location) const {
  const double north =
      std::max({box.m_nMinLat - location.m_nLat, 0.0, location.m_nLat - box.m_nMaxLat});
  const double east =
      std::max({box.m_nMinLon - location.m_nLon, 0.0, location.m_nLon - box.m_nMaxLon}) * cosLat;
  return std::sqrt(north * north + east * east);
}

void RouteEdgeIndex::Build(const Routes& routes) {
  Clear();
  std::unordered_map<const TxEdge*, size_t> uses;  // within the route
  ForEachEdge(routes, [&](const std::shared_ptr<TxEdge>& edge, const RIndex& place) {
    if (edge->PointsCount() < 2) return;
    const Area area(*edge);
    if (m_vEntries.size() % blockSize == 0)
      m_vBlocks.push_back(area);
    else
      m_vBlocks.back().Add(area);
    // Read before the push_back below, which may move the entries and leave this pointer dangling.
    const Entry* before = m_vEntries.empty() ? nullptr : &m_vEntries.back();
    const bool goesOn = before && before->m_Place.m_nRoute == place.m_nRoute;
    const double start = goesOn ? before->m_dStart + before->m_pEdge->m_dLength : 0;
    if (!edge->m_vHazardSpots.empty()) m_vWithSpots.push_back(m_vEntries.size());
    if (!goesOn) uses.clear();
    const size_t index = m_vEntries.size();
    m_vEntries.push_back({edge.get(), place, start, area, index});
    const size_t first = uses.try_emplace(edge.get(), index).first->second;
    // A new entry points to itself, and the swap links it in behind the first use. Uses at 3, 7
    // and 9 end as 3 to 9, 9 to 7, 7 to 3.
    std::swap(m_vEntries[first].m_nOtherUse, m_vEntries[index].m_nOtherUse);
  });
}

bool RouteEdgeIndex::FindNearest(const Routes& routes, TxVehicleLocation fix, RIndex& place,
                                 QzSnapCandidate& nearest) const {
  std::vector<int> lastSegments;
  for (const auto& route : routes)
    lastSegments.push_back(route ? route->GetNextWaypointSegment() : -1);

  // The nearest block first: it settles most of the others.
  std::vector<std::pair<double, size_t>> blocks;
  for (size_t i = 0; i < m_vBlocks.size(); ++i)
    blocks.emplace_back(m_vBlocks[i].DistanceTo(fix), i);
  std::ranges::make_heap(blocks, std::greater());

  const SnapOptions options{.flags = SNAP_RATE_DISTANCE, .maxDist = 100, .distWeight = 100};
  double best = std::numeric_limits<double>::max();
  size_t found = m_vEntries.size();
  // A block's distance is a lower bound for its edges, so the search ends once the nearest block
  // left is farther than the best edge. Equal distance still counts, because that block may hold
  // an earlier edge.
  while (!blocks.empty() && blocks.front().first <= best) {
    const size_t begin = blocks.front().second * blockSize;
    std::ranges::pop_heap(blocks, std::greater());
    blocks.pop_back();
    for (size_t i = begin; i < std::min(begin + blockSize, m_vEntries.size()); ++i) {
      const Entry& entry = m_vEntries[i];
      if (entry.m_Place.m_nSegment > lastSegments[static_cast<size_t>(entry.m_Place.m_nRoute)] ||
          entry.m_Area.DistanceTo(fix) > best)
        continue;
      QzSnapCandidate candidate;
      Snap::Snap2Edge(*entry.m_pEdge, fix, options, candidate);
      // Blocks come by distance, not by index: if entry 40 was found at distance 12, entry 5 at 12
      // replaces it.
      if (candidate.m_dDistance > best || (candidate.m_dDistance == best && i > found)) continue;
      best = candidate.m_dDistance;
      found = i;
      place = entry.m_Place;
      nearest = candidate;
    }
  }
  return found < m_vEntries.size();
}

std::vector<const RouteEdgeIndex::Entry*> RouteEdgeIndex::FindAround(const TxLocation& location,
                                                                     int margin) const {
  const int lon = static_cast<int>(location.m_nLon);
  const int lat = static_cast<int>(location.m_nLat);
  const int cosLat = QzMath::GetCosLat(lat);
  // Degrees of longitude shrink towards the poles: at a scaled cosine of 4096 a margin of 50
  // becomes 100.
  const int wide = cosLat ? margin * 8192 / cosLat : 0;
  const QzBoundingBox around(lon - wide, lat - margin, lon + wide, lat + margin);
  std::vector<const Entry*> found;
  for (size_t block = 0; block < m_vBlocks.size(); ++block) {
    if (!m_vBlocks[block].box.BoundingBoxCheck(around)) continue;
    const size_t end = std::min((block + 1) * blockSize, m_vEntries.size());
    for (size_t i = block * blockSize; i < end; ++i)
      if (m_vEntries[i].m_Area.box.BoundingBoxCheck(around)) found.push_back(&m_vEntries[i]);
  }
  return found;
}

std::vector<const RouteEdgeIndex::Entry*> RouteEdgeIndex::FindSpotsAhead(
    const RIndex& place) const {
  std::vector<const Entry*> found;
  auto next = std::ranges::lower_bound(m_vWithSpots, LowerBound(place));
  for (; next != m_vWithSpots.end() && m_vEntries[*next].m_Place.m_nRoute == place.m_nRoute; ++next)
    found.push_back(&m_vEntries[*next]);
  return found;
}

const RouteEdgeIndex::Entry* RouteEdgeIndex::Find(const RIndex& place) const {
  const size_t index = LowerBound(place);
  // Build leaves out edges with fewer than two points. For these the bisection ends at a neighbour
  // or at the end, so the place has to be compared.
  const bool there = index < m_vEntries.size() && m_vEntries[index].m_Place == place;
  return there ? &m_vEntries[index] : nullptr;
}

const RouteEdgeIndex::Entry* RouteEdgeIndex::Find(const TxEdge& edge) const {
  const auto found = std::ranges::find(m_vEntries, &edge, &Entry::m_pEdge);
  return found == m_vEntries.end() ? nullptr : &*found;
}

double RouteEdgeIndex::Driven(const TxOnRoute& position) const {
  const Entry* current = Find({position.route_index, position.segment_index, position.edge_index});
  // An edge that starts at 500, is 200 long and has 50 left gives 650.
  return current ? current->m_dStart + current->m_pEdge->m_dLength - position.GetDist2Edge() : 0;
}

// Places more than 80 behind sort after the others, then the shorter way wins: -30 comes before
// 200, but 5000 before -100.
bool RouteEdgeIndex::ComesFirst(double ahead, double otherAhead) {
  const auto rank = [](double distance) {
    return std::pair(distance < -mostStepBack, std::abs(distance));
  };
  return rank(ahead) < rank(otherAhead);
}

// Follows the ring once around from the given use. With starts 100 and 900, offset 20 and 880
// driven, the uses lie at -760 and 40, so the second is returned.
RIndex RouteEdgeIndex::NextUse(const RIndex& place, double offset, double driven) const {
  const Entry* given = Find(place);
  if (!given) return place;
  const auto ahead = [&](const Entry& use) { return use.m_dStart + offset - driven; };
  const Entry* next = given;
  for (const Entry* use = &m_vEntries[given->m_nOtherUse]; use != given;
       use = &m_vEntries[use->m_nOtherUse])
    if (ComesFirst(ahead(*use), ahead(*next))) next = use;
  return next->m_Place;
}

size_t RouteEdgeIndex::LowerBound(const RIndex& place) const {
  const auto found = std::ranges::lower_bound(
      m_vEntries, OrderOf(place), {}, [](const Entry& entry) { return OrderOf(entry.m_Place); });
  return static_cast<size_t>(found - m_vEntries.begin());
}

}  // namespace CPNL
