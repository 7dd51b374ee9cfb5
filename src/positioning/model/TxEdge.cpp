/*
 * Derives an edge's geometry and time cost from its points and attributes, converts its points for
 * packing, and tells which edges may follow it. Resolve needs absolute points and must run again
 * after they change: GetRestLength calls it only when the number of piece lengths differs from
 * that of the points, so points moved in place go unnoticed.
 */
#include "positioning/model/TxEdge.h"

#include <algorithm>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

bool Contains(const std::vector<TxIndex>& indices, const TxIndex& index) {
  return std::find(indices.begin(), indices.end(), index) != indices.end();
}

bool HasNumbers(const TxIndex& index) {
  return (index.m_nId0 | index.m_nId1 | index.m_nId2 | index.m_nId3) != 0;
}

// Whether a value fits into so many bits with its sign.
constexpr bool Fits(int value, int bits) {
  return value >= -(1 << (bits - 1)) && value < 1 << (bits - 1);
}

}  // namespace

// The copied link block comes with fresh nodes that belong to no edge. InitLink attaches them to
// this edge; otherwise TwinNode would find nothing.
TxEdge::TxEdge(const TxEdge& other) : TxEdge() {
  *this = other;
  if (m_pLink) InitLink();
}

void TxEdge::Resolve() {
  if (m_vPoints.empty()) return;
  const TxPoint& first = m_vPoints.front();
  const TxPoint& last = m_vPoints.back();
  // A single point has no direction, so the start heading keeps its former value.
  if (m_vPoints.size() > 1)
    m_nStartHeading = static_cast<int16_t>(
        QzMath::CalHeading(first.m_nLat, first.m_nLon, m_vPoints[1].m_nLat, m_vPoints[1].m_nLon));
  m_nCosLat = static_cast<int16_t>(QzMath::GetCosLat((first.m_nLat + last.m_nLat) >> 1));
  CalcBoundingBox();

  m_dLength = 0;
  m_vPointDist.assign(m_vPoints.size(), 0);
  for (size_t i = 1; i < m_vPoints.size(); ++i) {
    const TxPoint& to = m_vPoints[i];
    const TxPoint& from = m_vPoints[i - 1];
    m_vPointDist[i - 1] = QzMath::CalDistEx(to.m_nLat, to.m_nLon, from.m_nLat, from.m_nLon);
    m_dLength += m_vPointDist[i - 1];
  }
  ResolveTimeCost();
}

int TxEdge::ResolveTimeCost() {
  // Used when none of the speeds is positive, which also keeps the division below from meeting
  // zero.
  int speed = 40;
  for (const int candidate : {m_nTimeSpeed, m_nSpeedLimitF, m_nSpeedLimitB, m_nDefaultSpeed}) {
    if (candidate <= 0) continue;
    speed = candidate;
    break;
  }
  // Length 100 at speed 40 with a delay of 5 gives 400 + 80 = 480, which is 30 seconds. The
  // product is 64 bits wide because a length above some 13 million would overflow 32.
  m_nTimeCost =
      static_cast<int32_t>(int64_t{m_nLength} * 160 / speed + m_nDelay * 16 + m_nExtraCost);
  return m_nTimeCost;
}

void TxEdge::CalcBoundingBox() {
  if (m_vPoints.empty()) return;
  const auto [south, north] = std::ranges::minmax(m_vPoints, {}, &TxPoint::m_nLat);
  const auto [west, east] = std::ranges::minmax(m_vPoints, {}, &TxPoint::m_nLon);
  SetBoundingBox(west.m_nLon, south.m_nLat, east.m_nLon, north.m_nLat);
}

int TxEdge::GetRestLength(int from) {
  if (!IsIndexValid(from)) return 0;
  if (m_vPointDist.size() != m_vPoints.size()) Resolve();
  int length = 0;
  // The sum is cut to a whole number after each piece: 10.6 and 10.6 give 10, then 20.
  for (size_t i = static_cast<size_t>(from); i < m_vPointDist.size(); ++i)
    length = static_cast<int>(length + m_vPointDist[i]);
  return length;
}

// Runs forward because each point needs its predecessor already absolute: latitudes 10, 3, -1
// become 10, 13, 12.
void TxEdge::ConvertPointToAbsolute() {
  for (size_t i = 1; i < m_vPoints.size(); ++i) {
    m_vPoints[i].m_nLat += m_vPoints[i - 1].m_nLat;
    m_vPoints[i].m_nLon += m_vPoints[i - 1].m_nLon;
  }
}

void TxEdge::ConvertPointToRelative() {
  // Runs backward so that the predecessor is still absolute when it is subtracted. The first point
  // stays absolute.
  for (size_t i = m_vPoints.size(); i-- > 1;) {
    m_vPoints[i].m_nLat -= m_vPoints[i - 1].m_nLat;
    m_vPoints[i].m_nLon -= m_vPoints[i - 1].m_nLon;
  }
}

// One byte holds -128 to 127, so 128 already takes two.
int TxEdge::CalcLength(int value) {
  return Fits(value, 8) ? 1 : Fits(value, 16) ? 2 : Fits(value, 24) ? 3 : 4;
}

// One byte covers -64 to 63 and two cover -8192 to 8191; anything else counts as three.
int TxEdge::CalcPointLength(int value) { return Fits(value, 7) ? 1 : Fits(value, 14) ? 2 : 3; }

bool TxEdge::IsConnect(const TxEdge& other) const {
  if (this == &other) return true;
  // Without this test two edges that both lack an id would compare as equal.
  if (!HasNumbers(m_FeatureID) || !HasNumbers(other.m_FeatureID)) return false;
  if (m_FeatureID == other.m_FeatureID) return true;
  if (!m_pLink || other.m_nRoadDir == 3) return false;
  // Travel along the edge leaves at its tail and travel against it at its head, so the direction
  // decides which list counts. With direction 3 or 4 neither does.
  const bool alongTail = m_nRoadDir == 1 || m_nRoadDir == 2;
  const bool againstHead = m_nRoadDir == 0 || m_nRoadDir == 2;
  return (alongTail && Contains(m_pLink->m_vTailConnect, other.m_FeatureID)) ||
         (againstHead && Contains(m_pLink->m_vHeadConnect, other.m_FeatureID));
}

void TxEdge::InitLink() {
  // An existing block keeps its lists and neighbours, so a repeated call loses nothing.
  if (!m_pLink) m_pLink.reset(new TxEdgeLink());
  TxEdgeNode& head = m_pLink->m_Node[0];
  TxEdgeNode& tail = m_pLink->m_Node[1];
  head.m_pQzEdge = tail.m_pQzEdge = this;
  head.m_nFlags &= static_cast<uint8_t>(~TxEdgeNode::TAIL);
  tail.m_nFlags |= TxEdgeNode::TAIL;
}

}  // namespace CPNL
