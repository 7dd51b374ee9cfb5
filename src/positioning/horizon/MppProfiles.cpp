/*
 * Describes the path's edges in messages. Segments go out at once, where the road changes. Values
 * that hold for whole edges are gathered by AddProfiles in one StepProfile per type and put into
 * m_vQueue by SendProfiles. Values at shape points are gathered by CollectSamples, which remembers
 * how far each edge is sampled, and SendSamples sends the points directly and queues the shapes in
 * pairs. SortAndSendPS has to run after these, as it sends the queue by offset and empties it.
 */
#include <algorithm>
#include <optional>

#include "positioning/horizon/QzMppImp.h"

namespace CPNL {

namespace {

// The numbers go into the type field of the messages, and ProfileValue tests for 4 and 8 directly,
// so they can't be changed here alone. Types 18 to 20 carry the conditional limits, one for each
// rank.
enum ProfileType {
  Curvature = 1,
  RoadNumberClass = 2,
  Slope = 4,
  DirectedValue = 5,
  TenBitValue = 6,
  ConnectionMask = 7,
  HeadingChange = 8,
  SpeedLimitCondition = 16,
  SpeedLimitValue = 17,
  FirstConditionalLimit = 18,
  MappedClass = 22,
};

// In the order in which they are told again.
constexpr StepProfile::Kind stepProfiles[] = {
    {RoadNumberClass, StepProfile::none, 0},
    {DirectedValue, StepProfile::none, 0},
    {TenBitValue, StepProfile::none, 0},
    {SpeedLimitCondition, 4, 4},
    {SpeedLimitValue, 30, 0},
    {FirstConditionalLimit, StepProfile::none, 0},
    {FirstConditionalLimit + 1, StepProfile::none, 0},
    {FirstConditionalLimit + 2, StepProfile::none, 0},
    {MappedClass, StepProfile::none, 0},
};
// Must match the number of FirstConditionalLimit rows in the table above, because AddProfiles
// looks up a profile for each rank.
constexpr size_t conditionalLimits = 3;

// The largest distance between two values of a message.
constexpr double pairDistance = 919;
constexpr int timeDependent = 4;  // the type of a speed limit

// Direction 3 applies both ways, 1 along the edge's own direction and 2 against it.
bool Applies(int direction, bool against) {
  return direction == 3 || direction == (against ? 2 : 1);
}

// The class code of the map as the horizon tells it.
int MapClass(int code) {
  constexpr std::array<int8_t, 15> classes = {1, 2, 3, -1, 4, -1, 5, -1, -1, -1, 6, -1, -1, 7, 8};
  // The code is the position in the table: 6 gives 5 and 10 gives 6. Codes from 15 on have no
  // entry.
  return code < static_cast<int>(classes.size()) ? classes[static_cast<size_t>(code)]
                                                 : StepProfile::none;
}

int DirectedValueOf(const TxEdgeAdas& adas, bool against) {
  // The first entry for the direction of travel wins; later ones aren't looked at.
  for (const TxEdgeAdas::SpeedSign& entry : adas.m_vSpeedSigns)
    if (Applies(entry.m_nDirection, against)) return entry.m_nValue;
  return StepProfile::none;
}

// A connection byte: which end it belongs to, whether it is marked, its lane group and its code.
constexpr bool IsHead(uint8_t connection) { return connection & 0x80; }
constexpr bool IsMarked(uint8_t connection) { return connection & 0x40; }
// The byte 0xE5 belongs to the head, is marked, and has lane group 2 and code 5.
constexpr int LaneGroup(uint8_t connection) { return connection >> 4 & 3; }
constexpr int CodeOf(uint8_t connection) { return connection & 0xF; }

// The lane groups that lead on.
int ConnectionMaskOf(const TxEdgeNode& node) {
  // The edge must have attributes, which AddProfiles checks before it calls. A marked connection
  // at the end being left counts if a successor has an unmarked one with the same code, and it
  // sets the bit of its lane group: group 2 gives mask 4.
  int mask = 0;
  for (const uint8_t here : node.m_pQzEdge->m_pAdas->m_vRoadAccessibility) {
    if (!IsMarked(here) || IsHead(here) == node.IsTail()) continue;
    for (const TxEdgeNode* next : Junction::Successors(node)) {
      const TxEdgeAdas* adas = next->m_pQzEdge->m_pAdas.get();
      if (adas && std::ranges::any_of(adas->m_vRoadAccessibility, [here](uint8_t there) {
            return !IsMarked(there) && CodeOf(there) == CodeOf(here);
          }))
        mask |= 1 << LaneGroup(here);
    }
  }
  // No bit set means that there is nothing to tell, not a mask of 0.
  return mask ? mask : StepProfile::none;
}

// The first limit for the direction of travel, or null. The pointer leads into the attributes and
// must not outlive them.
const TxEdgeAdas::SpeedLimit* PlainSpeedLimit(const TxEdgeAdas& adas, bool against) {
  const auto found = std::ranges::find_if(adas.m_vSpeedLimits, [against](const auto& limit) {
    return Applies(limit.m_nDirection, against);
  });
  return found == adas.m_vSpeedLimits.end() ? nullptr : &*found;
}

// The most important conditional limits, each with its type, whether it holds now, and its value.
std::vector<int> ConditionalLimits(const TxEdgeAdas& adas, bool against, TimePoint now) {
  // Indexed by the limit's type, and the smallest number comes first. Time-dependent limits, type
  // 4, have 0 and so lead the list, together with types beyond the table.
  constexpr std::array<int8_t, 8> priorities = {7, 1, 5, 6, 0, 3, 4, 2};
  struct Limit {
    int priority;
    int packed;
  };
  std::vector<Limit> limits;
  for (const TxEdgeAdas::SpecialSpeedLimit& limit : adas.m_vSpecialSpeedLimits) {
    if (!Applies(limit.m_nDirection, against)) continue;
    // State 0 means that no time is attached, 1 that the limit holds now and 2 that it doesn't.
    int state = 0;
    if (limit.m_nType == timeDependent && !limit.m_vTimeDomain.empty())
      state = IsTimeDependent(limit.m_vTimeDomain, limit.m_vLocalTime, now) ? 1 : 2;
    // The type takes bits 0 to 2, the state bits 3 and 4, the value bits 5 to 9. Type 4 that holds
    // now with value 10 gives 4 + 8 + 320 = 332.
    limits.push_back({limit.m_nType < priorities.size() ? priorities[limit.m_nType] : 0,
                      (limit.m_nType & 7) | state << 3 | (limit.m_nValue & 0x1F) << 5});
  }
  // A stable sort keeps the map's order among limits of equal priority, so the choice of the first
  // three doesn't waver between cycles.
  std::ranges::stable_sort(limits, {}, &Limit::priority);
  std::vector<int> packed;
  for (size_t i = 0; i < std::min(limits.size(), conditionalLimits); ++i)
    packed.push_back(limits[i].packed);
  return packed;
}

// Whether a segment message is due between two edges.
bool IsSegAttributeChanged(const TxEdgeNode& a, const TxEdgeNode& b) {
  const auto attributes = [](const TxEdgeNode& node) {
    const TxEdge& edge = *node.m_pQzEdge;
    // The leading 1 sets edges without attributes apart from those with them, while two such edges
    // in a row compare equal and cause no message.
    if (!edge.m_pAdas || edge.m_bNoSample) return std::array<int, 11>{1};
    const TxEdgeAdas& adas = *edge.m_pAdas;
    const auto* limit = PlainSpeedLimit(adas, node.IsTail());
    return std::array<int, 11>{0,
                               limit ? limit->m_nValue : 0,
                               adas.m_nFRC,
                               adas.m_nFOW,
                               adas.m_nBridge,
                               adas.m_nDividedRoad,
                               adas.m_nComplexIntersection,
                               adas.m_nTunnel,
                               adas.m_nBuiltUpArea,
                               adas.m_nLanesAlong,
                               adas.m_nLanesAgainst};
  };
  return attributes(a) != attributes(b);
}

}  // namespace

std::vector<StepProfile> QzMppImp::MakeProfiles() {
  return {std::begin(stepProfiles), std::end(stepProfiles)};
}

StepProfile& QzMppImp::Profile(int type) {
  // The result isn't checked, so the type must be one from the table of step profiles. Curvature,
  // Slope, HeadingChange and ConnectionMask aren't in it.
  return *std::ranges::find(m_vProfiles, type, &StepProfile::Type);
}

// ---- Segments

void QzMppImp::SendSegments(size_t start) {
  const auto& edges = m_Path.m_vEdges;
  // With no new edges there is no closing segment either.
  if (start >= edges.size()) return;
  for (size_t i = start; i < edges.size(); ++i) {
    const bool first = i == 0;
    const bool changed = !first && IsSegAttributeChanged(*edges[i].m_pNode, *edges[i - 1].m_pNode);
    // The first edge of a path that isn't described yet gets its segment even though there is
    // nothing to compare it with.
    if (!changed && m_Path.m_bDescribed) continue;
    int probability = 30;
    if (!first) {
      const std::vector<int> shares = Junction(*edges[i - 1].m_pNode, Preferences()).Shares();
      // The chance that the path is right here is the largest share at the junction before the
      // edge, or 0 if the junction has no shares.
      probability = shares.empty() ? 0 : std::ranges::max(shares);
    }
    // Has to be set before the call, since SegmentMessage reads its offset from here.
    m_Path.m_dDescribedEnd = edges[i].Begin();
    m_Path.m_bDescribed = true;
    SegmentMessage(edges[i].m_pNode, false, probability);
  }
  if (m_Path.m_dLastPartial > 0) SendClosingSegment();
}

void QzMppImp::SendClosingSegment() {
  // Compared in whole metres, as the message carries them; an end that moved by less would repeat
  // the same offset.
  if (MppMetres(PathEnd()) == MppMetres(m_Path.m_dDescribedEnd)) return;
  m_Path.m_dDescribedEnd = PathEnd();
  SegmentMessage(m_Path.m_vEdges.back().m_pNode, false, 30);
}

// ---- Values of whole edges

void QzMppImp::AddProfiles(const MppPathEdge& edge, double limitLead) {
  const TxEdgeAdas* adas = edge.Edge().m_pAdas.get();
  if (!adas || edge.Edge().m_bNoSample) return;
  const bool against = edge.m_pNode->IsTail();
  // The lead moves a value forward on the path: an edge that begins at 500 with a lead of 20 is
  // entered at 480. Just the speed limit uses it.
  const auto add = [&](int type, int value, double lead = 0) {
    Profile(type).Add(edge.Begin() - lead, value, edge.Length());
  };

  // Ten bits that are all set, 1023, mean that the map has no value.
  const int tenBits = static_cast<int>(adas->m_nFlagWord & 0x3FF);
  add(RoadNumberClass, adas->RNT() ? adas->RNT() : StepProfile::none);
  add(DirectedValue, DirectedValueOf(*adas, against));
  add(TenBitValue, tenBits != 0x3FF ? tenBits : StepProfile::none);
  add(MappedClass, MapClass(adas->m_nClassCode));
  if (const int mask = ConnectionMaskOf(*edge.m_pNode); mask != StepProfile::none)
    m_vSpots.push_back({edge.Begin(), mask, edge.Length()});

  const auto* limit = PlainSpeedLimit(*adas, against);
  const bool plain = !limit || limit->m_nType == 1;
  // Without a limit the value is 0 and the condition 4. A limit of type 1 gives its own value and
  // 4. Another type moves its value into the condition: 10 gives the value 30 and the condition 4
  // + 8 * 10 = 84.
  add(SpeedLimitValue, !limit ? 0 : plain ? limit->m_nValue : 30, limitLead);
  add(SpeedLimitCondition, plain ? 4 : 4 + 8 * (limit->m_nValue % 128), limitLead);

  // A limit that has ended is told as 0, but only if it was told before.
  const std::vector<int> limits = ConditionalLimits(*adas, against, m_Now);
  for (size_t i = 0; i < conditionalLimits; ++i) {
    const int type = FirstConditionalLimit + static_cast<int>(i);
    const int ended = Profile(type).LastValue() == StepProfile::none ? StepProfile::none : 0;
    add(type, i < limits.size() ? limits[i] : ended);
  }
}

void QzMppImp::SendProfiles() {
  for (StepProfile& profile : m_vProfiles) profile.Send(m_vQueue);
  // One message carries two spots, and the distance is the length of the first one's edge. A last
  // spot without a partner goes out alone with distance 0.
  for (size_t i = 0; i < m_vSpots.size(); i += 2) {
    ProfileShortMsg message{m_vSpots[i].m_dOffset, ConnectionMask, 0, m_vSpots[i].m_nValue};
    if (i + 1 < m_vSpots.size()) {
      message.m_nDistance = static_cast<int>(m_vSpots[i].m_dLength);
      message.m_nValue1 = m_vSpots[i + 1].m_nValue;
    }
    m_vQueue.push_back(message);
  }
  m_vSpots.clear();
}

void QzMppImp::RepeatProfiles() {
  // The values are repeated at m_dDescribedEnd for the rest of the last edge, so the segments have
  // to be sent before. If that edge has no attributes, the profiles are reset instead.
  const MppPathEdge& last = m_Path.m_vEdges.back();
  const bool known = last.Edge().m_pAdas && !last.Edge().m_bNoSample;
  for (StepProfile& profile : m_vProfiles) {
    if (known)
      profile.Repeat(m_Path.m_dDescribedEnd, last.Edge().m_dLength - last.m_dOffset, m_vQueue);
    else
      profile.Reset();
  }
}

// ---- Values at shape points

bool QzMppImp::Wants(MppPathEdge::SampleKind kind) const {
  // Level 3 brings curvature, 4 adds slope and heading change, and 6 adds the points themselves.
  return m_Config.m_nDetailLevel > (kind == MppPathEdge::Points ? 5 : 2);
}

void QzMppImp::CollectSamples() {
  for (const auto kind : {MppPathEdge::Points, MppPathEdge::Shapes})
    if (Wants(kind)) CollectSamples(kind);
}

void QzMppImp::CollectSamples(MppPathEdge::SampleKind kind) {
  auto& edges = m_Path.m_vEdges;
  // The piece reached is kept per edge and kind, so a later cycle goes on from there and no point
  // is sampled twice.
  const auto sampleUpTo = [&](size_t i, int piece) {
    int& sampled = edges[i].m_nSampled[kind];
    if (sampled >= piece) return;
    // The shape at an edge's last point depends on the edge that follows, which is looked up just
    // in that case.
    const bool reachesEnd = piece == edges[i].Edge().PointsCount() - 1;
    Sample(edges[i], sampled, piece, kind, reachesEnd ? NextNode(i) : nullptr, PreviousEnd(i));
    sampled = piece;
  };
  for (size_t i = 0; i + 1 < edges.size(); ++i) sampleUpTo(i, edges[i].Edge().PointsCount() - 1);

  const size_t last = edges.size() - 1;
  const EdgeTravel travel(*edges[last].m_pNode, m_pTiles);
  const int reached = travel.PieceAt(edges[last].m_dOffset);
  sampleUpTo(last, reached);
  // Messages carry two values: the next point fills the last one if it is near enough.
  const size_t count = kind == MppPathEdge::Points ? m_vPoints.size() : m_vShapes.size();
  if (count % 2 == 1 && travel.PieceLength(reached) < pairDistance) sampleUpTo(last, reached + 1);
}

void QzMppImp::Sample(const MppPathEdge& edge, int from, int to, MppPathEdge::SampleKind kind,
                      const TxEdgeNode* next, const TxEdgeNode* previous) {
  if (kind == MppPathEdge::Shapes && (!edge.Edge().m_pAdas || edge.Edge().m_bNoSample)) return;
  const EdgeTravel travel(*edge.m_pNode, m_pTiles);
  // Each step adds a piece and takes the point at its end, so going from 0 to 2 gives points 1 and
  // 2. The edge's first point is left to the edge before it.
  double offset = edge.m_dStart + travel.DistanceTo(from);
  for (int piece = from; piece < to; ++piece) {
    offset += travel.PieceLength(piece);
    if (kind == MppPathEdge::Points)
      m_vPoints.push_back({offset, travel.Point(piece + 1)});
    else
      m_vShapes.push_back({offset, travel.ShapeAt(piece + 1, next, previous)});
  }
}

void QzMppImp::SendSamples() {
  for (const PointSample& sample : m_vPoints) {
    ProfilelongMessage(sample.m_dOffset, 2, sample.m_Point.m_nLat);
    ProfilelongMessage(sample.m_dOffset, 1, sample.m_Point.m_nLon);
  }
  m_vPoints.clear();

  const auto sendPairs = [this](int type, int EdgeTravel::Shape::*value) {
    for (size_t i = 0; i < m_vShapes.size(); i += 2) {
      const ShapeSample& first = m_vShapes[i];
      // The distance of 919 stays if no second value follows. Otherwise it is the gap between the
      // two: samples at 1000 and 1240 give 240.
      ProfileShortMsg message{first.m_dOffset, type, static_cast<int>(pairDistance),
                              first.m_Shape.*value};
      if (i + 1 < m_vShapes.size()) {
        const ShapeSample& second = m_vShapes[i + 1];
        message.m_nDistance = static_cast<int>(second.m_dOffset - first.m_dOffset);
        message.m_nValue1 = second.m_Shape.*value;
      }
      m_vQueue.push_back(message);
    }
  };
  sendPairs(Curvature, &EdgeTravel::Shape::m_nCurvature);
  if (m_Config.m_nDetailLevel > 3) {
    sendPairs(Slope, &EdgeTravel::Shape::m_nSlope);
    sendPairs(HeadingChange, &EdgeTravel::Shape::m_nHeadingChange);
  }
  // Cleared just now because each type above makes its own pass over the same samples.
  m_vShapes.clear();
}

void QzMppImp::SortAndSendPS() {
  // A stable sort keeps messages with the same offset in the order in which they were queued.
  std::ranges::stable_sort(m_vQueue, {}, &ProfileShortMsg::m_dOffset);
  for (const ProfileShortMsg& message : m_vQueue) ProfileshortMessage(message);
  m_vQueue.clear();
}

}  // namespace CPNL
