// A tile's traffic: its vertices come with the roads, and each answer about the flows only sorts
// them into new index buffers.

#include "foundation/log/TopicLog.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

const Qz::Foundation::Topic topic("QzMapTile");

// Joins it to what the strip holds by triangles without area.
void appendToStrip(QzMapIBO& strip, const TrafficSegment& segment) {
  // Repeats the last index and the first new one. A strip ending in 2, 3 that is joined to
  // vertices 10 to 12 becomes 2, 3, 3, 10, 10, 11, 12.
  if (strip.Count() > 0) {
    strip.Add(strip.GetIndices()->back());
    strip.Add(uint16_t(segment.m_first));
  }
  for (uint32_t i = 0; i < segment.m_count; ++i) strip.Add(uint16_t(segment.m_first + i));
}

}  // namespace

void QzMapTile::SetTrafficFlows(std::shared_ptr<const TrafficFlows> flows) {
  const std::lock_guard lock(m_trafficMutex);
  // The swap leaves the old flows in the parameter, which outlives the lock, so they are released
  // after the mutex is free.
  m_trafficFlows.swap(flows);
}

void QzMapTile::CreateTrafficIBOs(const Qz::Graphics::RenderInterfacePtr& renderInterface) const {
  if (!renderInterface || !m_traffic) return;
  {
    const std::lock_guard lock(m_trafficMutex);
    // Compares pointers, not contents: new flows have to arrive as a new object to be noticed.
    // Holding that object in m_indexedFlows keeps it alive while it is read below without the
    // lock.
    if (m_indexedFlows == m_trafficFlows) return;
    m_indexedFlows = m_trafficFlows;
  }
  // Also runs for null or empty flows, which leave the tile without traffic buffers.
  m_trafficIBOs.clear();
  if (m_indexedFlows && !m_indexedFlows->empty())
    AddTrafficIndices(renderInterface, *m_indexedFlows);
}

void QzMapTile::AddTrafficIndices(const Qz::Graphics::RenderInterfacePtr& renderInterface,
                                  const TrafficFlows& flows) const {
  const auto segments = m_traffic->GetSegments().find(QzMapCRC("traffic"));
  if (segments == m_traffic->GetSegments().end()) return;

  std::map<std::string, bool> showsTraffic;  // by road style
  for (const TrafficSegment& segment : segments->second) {
    if (segment.m_count == 0 || QzMapCRC::null(segment.m_flow)) continue;
    const auto flow = flows.find(segment.m_flow);
    if (flow == flows.end() && !*m_showUnknownTraffic) continue;

    // The style parameters are looked up once per road style in each pass, however many segments
    // share it.
    const auto [style, isNew] = showsTraffic.try_emplace(segment.m_style);
    if (isNew)
      style->second = m_styles->GetEdgeParams(segment.m_style, m_zoomLevel).TrafficEnabled();
    if (!style->second) continue;

    // Tests the last index, in 64 bits so that the sum can't wrap. From vertex 65530, 6 vertices
    // end at 65535 and fit, while 7 don't.
    if (uint64_t(segment.m_first) + segment.m_count - 1 > UINT16_MAX) {
      if (!std::exchange(m_loggedTrafficOverflow, true))
        QZ_LOG(topic, Warning) << "Traffic beyond 16-bit indices is left out of " << m_id << "\n";
      continue;
    }
    // Segments with the same flow value and road style share one strip. Those without a known flow
    // get here only when unknown traffic is shown.
    QzMapIBOPtr& strip =
        m_trafficIBOs[{flow == flows.end() ? "debug_unknown" : flow->second, segment.m_style}];
    if (!strip) strip = std::make_shared<QzMapIBO>(renderInterface);
    appendToStrip(*strip, segment);
  }
}
