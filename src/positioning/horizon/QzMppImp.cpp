/*
 * Keeps a predicted path under a moving vehicle and tells it as messages, behind a facade that
 * passes each call on to its implementation. Each accepted fix is stored, looked up among the
 * path's edges and turned into progress along it. A vehicle that has left the path or turned round
 * gets a new path through ConstructMpp; otherwise the edges behind it are dropped and the path
 * grows only when it has become too short for the speed. Position, country and metadata run on the
 * fix's time, which is shared with the off-road cycle. Messages of growth concern what the last
 * expansion added.
 */
#include "positioning/horizon/QzMppImp.h"

#include <algorithm>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/LogText.h"

namespace CPNL {

namespace {

// Nearer to its start on the same edge a vehicle that turns round keeps its path on a route.
constexpr double turnDistance = 18;
// The vehicle's path offset begins at the same 45, so the stretch told behind it begins at offset
// 0 or later. The two values must change together.
constexpr double reverseLength = 45;
// In seconds. The comparisons are strict: after metadata at 100, time 104 sends none and 105 does.
constexpr int metadataInterval = 4;

// The path's length for a speed.
int s_CalMppLength(int speed, int factor) {
  // The fixed ends ignore the factor. With a factor of 5 the formula below meets both: speed 25
  // gives 10 m and 45 units, speed 500 gives 200 m and 898 units.
  if (speed < 25) return 45;
  if (speed > 500) return 898;
  // Rounds to the nearest 10 m: speed 260 gives 104, then 109 / 10 * 10 = 100.
  const int metres = (static_cast<int>(0.4 * speed) + 5) / 10 * 10;
  return static_cast<int>(factor * metres / metresPerUnitAhead + 0.5);
}

// A usable edge has at least one piece, thus two points, and one distance for each point.
bool IsUsable(const TxEdgeNode* node) {
  const TxEdge* edge = node ? node->m_pQzEdge : nullptr;
  return edge && edge->PointsCount() >= 2 && edge->m_vPointDist.size() == edge->m_vPoints.size();
}

TxPoint Truncated(double lat, double lon) {
  return {static_cast<int32_t>(lat), static_cast<int32_t>(lon)};
}

}  // namespace

// The base is copied first, because Edge() reads its node. The node and its edge must therefore
// exist. The offset at which the path joins the edge is kept as m_dEntry, since m_dOffset stands
// for the covered length.
MppPathEdge::MppPathEdge(const QzSnapNode& node, double start)
    : QzSnapNode(node), m_nTileID(Edge().m_nTileID), m_dEntry(node.m_dOffset), m_dStart(start) {}

// ---- The facade

QzMpp::QzMpp(TxNavEngineUser* user, bool logOn) : m_pImp(std::make_unique<QzMppImp>(user)) {
  MppMessageList::ResetDropped();
  if (logOn) m_pImp->m_Log.CreateLogFile({});
}
// Defined here, where QzMppImp is a complete type, as the unique_ptr needs it for deletion.
QzMpp::~QzMpp() = default;

void QzMpp::SetRouteManager(TxRouteManager* routes) { m_pImp->m_pRoutes = routes; }
void QzMpp::SetTileManager(TxTileManager* tiles) { m_pImp->m_pTiles = tiles; }
void QzMpp::SetIndicator(TxIndicator* indicator) { m_pImp->m_pIndicator = indicator; }
void QzMpp::SetMppParametes(const QzMppConfiguration& configuration) {
  m_pImp->Configure(configuration);
}

void QzMpp::SetMppLog(bool on, const char* name) {
  if (on)
    m_pImp->m_Log.CreateLogFile(name ? name : "");
  else
    m_pImp->m_Log.Close();
}

void QzMpp::UpdateMpp(const TxVehicleLocation* location, const QzSnapCandidate& candidate,
                      int status, int time) {
  if (location) m_pImp->UpdateMpp(*location, candidate, status, time);
}
void QzMpp::SendMessageWhenOffRoad(const TxVehicleLocation* location, int status) {
  if (location) m_pImp->SendMessageWhenOffRoad(*location, status);
}
void QzMpp::ClearMpp() { m_pImp->ClearMpp(); }
// Compares the tile ids that the path edges copied, so no edge is touched while its tile is in
// question.
bool QzMpp::NotifyDeleteTile(TxTile* tile) { return !m_pImp->UsesTile(tile->m_nTileID); }

void QzMpp::FilterEHMessage(std::vector<EHMessageIndi>& list) {
  MppMessageList::FilterEHMessage(list);
}
void QzMpp::UpdateEHMessageCycleCount(std::vector<EHMessageIndi>& list) {
  MppMessageList::UpdateEHMessageCycleCount(list);
}

// ---- The cycle

void QzMppImp::Configure(const QzMppConfiguration& configuration) {
  m_Config = configuration;
  // Lets a new configuration without weights be reported once more.
  m_bReported = false;
}

bool QzMppImp::IsConfigured() {
  const bool weighted = m_Config.m_nWeight_TurnAngle + m_Config.m_nWeight_TurnTime +
                            m_Config.m_nWeight_RoadClassDiff + m_Config.m_nWeight_OutgoingRoad +
                            m_Config.m_nWeight_PreRouteSeg !=
                        0;
  // Reports once, not in each cycle; the flag falls again as soon as weights are there.
  if (!weighted && !m_bReported) ReportBroken("the horizon's weights are set");
  m_bReported = !weighted;
  return weighted;
}

void QzMppImp::UpdateMpp(const TxVehicleLocation& location, const QzSnapCandidate& candidate,
                         int status, int time) {
  // The rest of the cycle reads the edge's m_pAdas without asking again, so this check must stay
  // in front. A fix with the time of the last position is a repetition and changes nothing.
  if (!IsConfigured() || !IsUsable(candidate.m_pNode) || !candidate.m_pNode->m_pQzEdge->m_pAdas ||
      time == 0 || time == m_nPositionTime)
    return;
  m_bOffRoad = false;
  m_Now = TimePoint::NowUTC();
  StoreFix(location, candidate, status, time);

  // HasTurned and the messages below read m_Root, so it is set before them.
  m_Root = candidate;
  auto& edges = m_Path.m_vEdges;
  const auto place = FindOnPath(candidate);
  if (m_Path.m_dAhead <= 0 || (place != edges.end() && HasTurned(*place))) {
    ConstructMpp(candidate, time);
    return;
  }
  // On the path, progress is the new place less the old one, and never negative. With the edge's
  // start at 25, an offset of 32 and the position at 45, it is 25 + 32 - 45 = 12. Off the path, a
  // tenth of the speed stands in for it, so that the last position on the old path still advances.
  const double moved =
      place == edges.end()
          ? location.m_nSpeed / 10
          : std::max(place->m_dStart + candidate.m_dOffset - m_Path.m_dPosition, 0.0);
  m_Path.m_dPosition += moved;
  m_Path.m_dAhead -= moved;
  // An older fix still moves the path but sends no position.
  if (time > m_nPositionTime) {
    SendPosition(time);
    SendNewCountry(time);
  }
  SendMetadataInTime(time);
  if (place == edges.end()) {
    ConstructMpp(candidate, time);
    return;
  }
  // Keeps the rule that the first edge is the one under the vehicle. The iterator is invalid from
  // here on.
  edges.erase(edges.begin(), place);

  m_nWantedLength = s_CalMppLength(m_nSmoothedSpeed, m_Config.m_nLengthFactor);
  // Only the shortfall is added: with 180 wanted and 150 ahead, the path grows by 30.
  if (m_nWantedLength <= m_Path.m_dAhead) return;
  const size_t size = edges.size();
  ExpandMpp(m_nWantedLength - m_Path.m_dAhead);
  if (edges.size() > size) {
    // The junction at the end of the formerly last edge has only now been reached, hence one edge
    // further back than the segments.
    CheckAndSendStub(size - 1);
    SendSegments(size);
    for (size_t i = size; i < edges.size(); ++i) AddProfiles(edges[i]);
    SendProfiles();
  } else if (m_Path.m_dLastPartial > 0) {
    // No edge joined, but the last one is covered further than before.
    SendClosingSegment();
  }
  if (edges.size() > size || m_Path.m_dLastPartial > 0) RepeatProfiles();
  CollectSamples();
  SendSamples();
  SortAndSendPS();
  if (moved > 0) LogKmlInfo();
}

void QzMppImp::StoreFix(const TxVehicleLocation& location, const QzSnapCandidate& candidate,
                        int status, int time) {
  const int speed = static_cast<int>(location.m_nSpeed);
  // A new speed counts one third: 300 before and 360 now give (360 + 600) / 3 = 320. The path's
  // length thus follows a jump in speed over several cycles.
  m_nSmoothedSpeed = (speed + 2 * m_nSmoothedSpeed) / 3;
  const int difference = candidate.m_nDeltaHeading;
  // The candidate's difference is turned into an angle of one full circle: 10 to the left becomes
  // 350, and the modulo keeps 0 from becoming 360.
  const bool left = QzMath::CalRelativeDeltaHeading(candidate.m_nHeading, location.m_nHeading) < 0;
  m_Fix = {time,
           Truncated(candidate.m_dLat, candidate.m_dLon),
           Truncated(location.m_nLat, location.m_nLon),
           speed,
           left ? (360 - difference) % 360 : difference,
           status};
}

// Compares with m_Root, the current candidate. Without a route manager the opposite direction
// counts at once; with one, only beyond turnDistance on the edge.
bool QzMppImp::HasTurned(const MppPathEdge& place) const {
  const auto isOpposite = [this](const MppPathEdge& edge) {
    return edge.m_pNode->IsTail() != m_Root.m_pNode->IsTail() &&
           edge.Edge().m_FeatureID.IsSame(m_Root.m_pNode->m_pQzEdge->m_FeatureID);
  };
  return (isOpposite(place) || isOpposite(m_Path.m_vEdges.front())) &&
         (!m_pRoutes || m_Root.m_dOffset > turnDistance);
}

// The same directed node wins. Only then does the same feature id count, in either direction,
// which is how a vehicle that has turned round is still found and HasTurned can judge it.
std::vector<MppPathEdge>::iterator QzMppImp::FindOnPath(const QzSnapNode& node) {
  auto& edges = m_Path.m_vEdges;
  const auto found = std::ranges::find(edges, node.m_pNode, &MppPathEdge::m_pNode);
  if (found != edges.end()) return found;
  return std::ranges::find_if(edges, [&node](const MppPathEdge& edge) {
    return edge.Edge().m_FeatureID.IsSame(node.m_pNode->m_pQzEdge->m_FeatureID);
  });
}

// The node must not be m_Root itself, because ClearMpp resets that before the node is copied. The
// wanted length is taken from the smoothed speed, which outlives the path.
void QzMppImp::ConstructMpp(const QzSnapNode& node, int time) {
  if (m_nConstructions < 0) {
    if (time > m_nPositionTime) {
      SendPosition(time);
      SendNewCountry(time);
    }
    SendMetadataInTime(time);
  }

  m_nWantedLength = s_CalMppLength(m_nSmoothedSpeed, m_Config.m_nLengthFactor);
  TxRouteManager* routes = m_pRoutes;  // the new path follows the route, too
  ClearMpp();
  m_pRoutes = routes;
  m_bConstructing = true;
  ++m_nConstructions;
  m_Root = node;
  auto& edges = m_Path.m_vEdges;
  // Puts the vehicle at path offset 45: with an offset of 20 on the edge, the edge starts at 25.
  // On a long edge the start may be negative.
  edges.emplace_back(node, m_Path.m_dPosition - node.m_dOffset);
  const EdgeTravel root(*node.m_pNode, m_pTiles);
  // Pieces up to the vehicle count as sampled, so CollectSamples begins with what lies ahead.
  edges.front().m_nSampled.fill(root.PieceAt(node.m_dOffset));
  LogKmlInfo();

  NewPathMessage(node);
  SendPosition(time);
  SendMetadataInTime(time);
  ReverseMpp();

  // The stretch behind the vehicle has told the edge that it lies on.
  const size_t start = QzMath::is_zero(node.m_dOffset) ? 0 : 1;
  ExpandMpp(m_nWantedLength);
  CheckAndSendStub(0);
  SendSegments(start);
  for (size_t i = start; i < edges.size(); ++i) AddProfiles(edges[i]);
  SendProfiles();
  // Samples belong to the ends of pieces, so the first point of the edge has to be added by hand.
  if (start == 0) {
    if (Wants(MppPathEdge::Points)) m_vPoints.push_back({m_Path.m_dPosition, root.Point(0)});
    if (Wants(MppPathEdge::Shapes) && !edges.front().Edge().m_bNoSample)
      m_vShapes.push_back({m_Path.m_dPosition, root.ShapeAtStart()});
  }
  CollectSamples();
  SendSamples();
  SortAndSendPS();
  m_bConstructing = false;
}

// Tells what lies up to 45 units behind the vehicle.
void QzMppImp::ReverseMpp() {
  QzSnapNode place = m_Root;
  // At the very start of an edge nothing of it lies behind, so the end of a preceding edge is
  // described instead, if there is a usable one.
  if (QzMath::is_zero(place.m_dOffset)) {
    const TxEdgeNode* end = PreviousEnd(0);
    if (!end || !IsUsable(end->TwinNode())) return;
    place.m_pNode = end->TwinNode();
    place.m_dOffset = end->m_pQzEdge->m_dLength;
  }
  MppPathEdge behind(place, m_Path.m_dPosition - place.m_dOffset);
  // An offset of 60 gives an entry of 15, one of 30 gives 0. The stretch stops at the edge's start
  // and does not go on to an earlier edge.
  behind.m_dEntry = std::max(place.m_dOffset - reverseLength, 0.0);

  m_Path.m_dDescribedEnd = behind.Begin();
  m_Path.m_bDescribed = true;
  SegmentMessage(m_Root.m_pNode, false, 30);
  // No lead for speed limits, as the vehicle has already passed this stretch.
  AddProfiles(behind, 0);
  SendProfiles();

  const EdgeTravel travel(*behind.m_pNode, m_pTiles);
  const auto& before = behind.m_pNode->m_vPredecessors;
  const TxEdgeNode* previous = before.empty() ? nullptr : before.front();
  // The edge's first point is told only if the stretch reaches back to it.
  if (behind.m_dEntry == 0) {
    EdgeTravel::Shape shape = travel.ShapeAtStart();
    shape.m_nHeadingChange = travel.HeadingChangeAtStart(previous);
    if (Wants(MppPathEdge::Points)) m_vPoints.push_back({behind.m_dStart, travel.Point(0)});
    if (Wants(MppPathEdge::Shapes) && !behind.Edge().m_bNoSample)
      m_vShapes.push_back({behind.m_dStart, shape});
  }
  const int from = travel.PieceAt(behind.m_dEntry);
  const int to = travel.PieceAt(place.m_dOffset);
  for (const auto kind : {MppPathEdge::Points, MppPathEdge::Shapes})
    if (Wants(kind)) Sample(behind, from, to, kind, nullptr, previous);
  SendSamples();
  SortAndSendPS();
}

void QzMppImp::SendMessageWhenOffRoad(const TxVehicleLocation& location, int status) {
  // Set before the early returns, so the state holds even if nothing is sent.
  m_bOffRoad = true;
  if (status != 0 || !IsConfigured()) return;
  const int time = location.m_nSecTimeTag;
  if (time != m_nPositionTime) SendPosition(time);
  // In unsigned arithmetic a time before the last metadata becomes a huge difference and sends at
  // once, whereas SendMetadataInTime would wait.
  if (static_cast<uint32_t>(time) - static_cast<uint32_t>(m_nMetadataTime) <= metadataInterval)
    return;
  m_nMetadataTime = time;
  const TxEdge* edge = FindEdgeAround(location);
  if (!edge || edge->m_pAdas) MetadataMessage(edge);
}

// Searches bounding boxes with margins of 32, 64, 128, 256 and 512 and returns the first hit. A
// smaller margin wins, but within one margin the map's order decides, not the distance.
const TxEdge* QzMppImp::FindEdgeAround(const TxVehicleLocation& location) const {
  const TxTile* tile = m_pTiles ? m_pTiles->GetTile(location) : nullptr;
  if (!tile) return nullptr;
  const TxPoint place = Truncated(location.m_nLat, location.m_nLon);
  for (int margin = 32; margin <= 512; margin *= 2)
    for (const auto& [index, edge] : tile->m_mapEdges)
      if (edge->BoundingBoxCheck(place.m_nLon, place.m_nLat, margin)) return edge.get();
  return nullptr;
}

void QzMppImp::SendPosition(int time) {
  PositionMessage();
  SegmentMessage(m_Root.m_pNode, true, 31);
  m_nPositionTime = time;
}

void QzMppImp::SendNewCountry(int time) {
  const TxEdge& edge = *m_Root.m_pNode->m_pQzEdge;
  if (edge.m_pAdas->m_nCountry == m_nCountry) return;
  MetadataMessage(&edge);
  m_nCountry = edge.m_pAdas->m_nCountry;
  // Restarts the interval, so that SendMetadataInTime does not repeat the message in the same
  // cycle.
  m_nMetadataTime = time;
}

void QzMppImp::SendMetadataInTime(int time) {
  if (time - m_nMetadataTime <= metadataInterval) return;
  MetadataMessage(m_Root.m_pNode->m_pQzEdge);
  m_nMetadataTime = time;
}

// With nothing ahead, the next accepted fix builds a new path. The count of constructions, the
// times, the country and the smoothed speed survive. Profiles are reset one by one, because their
// list is made only once.
void QzMppImp::ClearMpp() {
  m_Path = PathState();
  m_Root.ResetNode();
  m_pRoutes = nullptr;
  m_bConstructing = false;
  for (StepProfile& profile : m_vProfiles) profile.Reset();
  m_vSpots.clear();
  m_vShapes.clear();
  m_vPoints.clear();
  m_vQueue.clear();
}

bool QzMppImp::UsesTile(int64_t id) const {
  return std::ranges::find(m_Path.m_vEdges, id, &MppPathEdge::m_nTileID) != m_Path.m_vEdges.end();
}

void QzMppImp::LogKmlInfo() {
  if (!m_Log.IsOpen()) return;
  const MppPathEdge& last = m_Path.m_vEdges.back();
  const TxPoint end = EdgeTravel(*last.m_pNode, m_pTiles).PlaceAt(last.m_dOffset);
  // The order must match the KMLInfo line that the log writer puts into its format description.
  m_Log.WriteKmlInfo(LogText::List(m_Fix.m_nTime, QzMath::GetTickCount(), m_Fix.m_nStatus,
                                   m_Fix.m_Matched.m_nLat, m_Fix.m_Matched.m_nLon, end.m_nLat,
                                   end.m_nLon, m_Fix.m_nSpeed, m_nWantedLength, m_nConstructions));
}

}  // namespace CPNL
