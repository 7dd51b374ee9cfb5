#include "renderer/routes/QzMapRouteDataImpl.h"

#include <cmath>

#include "foundation/log/TopicLog.h"
#include "geometry/GlobalCoordinates.h"
#include "renderer/features/QzMapPlausible.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapRouteData");

}  // namespace

void QzMapRouteDataImpl::NewRoute(const std::string& name, const std::string& style,
                                  const std::string& arrowStyle) {
  NewRoute(name, style, m_styleParamsFactory->GetArrowParams("route_arrows." + arrowStyle));
}

void QzMapRouteDataImpl::NewRoute(const std::string& name, const std::string& style,
                                  const QzMapArrowParams& arrowParams) {
  m_style = "route." + style;
  m_routes.push_back({name, arrowParams});
  m_pointMode = PointMode::NewEdge;
  QZ_LOG(topic, Info) << "NewRoute(" << name << ", " << style << ")";
}

QzMapRouteDataImpl::Route& QzMapRouteDataImpl::CurrentRoute(const char* complaint) {
  if (m_routes.empty()) {
    QZ_LOG(topic, Error) << complaint;
    NewRoute("unnamed", "default", "default");
  }
  return m_routes.back();
}

void QzMapRouteDataImpl::NewSegment() { AddSegment(nullptr); }

void QzMapRouteDataImpl::NewSegment(const QzMapArrowParams& arrowParams) {
  AddSegment(std::make_shared<QzMapArrowParams>(arrowParams));
}

void QzMapRouteDataImpl::AddSegment(std::shared_ptr<QzMapArrowParams> arrowParams) {
  const Route& route = CurrentRoute("called NewSegment without first calling NewRoute");
  route.m_segments->push_back({uint32_t(route.m_edges->size()), std::move(arrowParams)});
  m_pointMode = PointMode::NewEdge;
  QZ_LOG(topic, Verbose) << "NewSegment()";
}

void QzMapRouteDataImpl::NewEdge(const std::string& style) {
  QZ_LOG(topic, Info) << "NewEdge(\"" << style << "\")";
  CurrentRoute("called NewEdge without first calling NewRoute(style)");
  if (m_pointMode != PointMode::NewEdge) m_pointMode = PointMode::NewEdgeUnlessConnected;
  if (!style.empty()) SetStyle(style);
}

void QzMapRouteDataImpl::SetStyle(const std::string& style) {
  if (m_routes.empty()) {
    QZ_LOG(topic, Error) << "called SetStyle without first calling NewRoute";
    return;
  }
  std::string key = "route." + style;
  if (key != m_style) m_pointMode = PointMode::NewEdge;
  m_style = std::move(key);
  QZ_LOG(topic, Info) << "SetStyle(" << style << ")";
}

void QzMapRouteDataImpl::AddPoint(double latitude, double longitude, double height) {
  QzMapEdges& edges = *CurrentRoute("called AddPoint without first calling NewRoute").m_edges;
  Point3d point = latLonToGlobal(latitude, longitude, height);
  if (!QzMapIsPlausible(point)) return;
  if (!edges.empty()) {  // it goes on over the 180th meridian, not back around the world
    constexpr double world = MaxGlobalCoordinate();
    point.x() += world * std::round((edges.back().points->back().x() - point.x()) / world);
  }

  if (m_pointMode == PointMode::NewEdge) {
    edges.emplace_back(m_style);
    QZ_LOG(topic, Verbose) << "forced edge";
  } else if (m_pointMode == PointMode::NewEdgeUnlessConnected) {
    const bool connected = edges.back().points->back() == point;
    if (!connected) edges.emplace_back(m_style);
    QZ_LOG(topic, Verbose) << (connected ? "connected edge to previous edge"
                                         : "new edge for discontinuous segments");
  }
  m_pointMode = PointMode::Continue;
  edges.back().points->push_back(point);
}

void QzMapRouteDataImpl::SetStart(double latitude, double longitude, double height) {
  CurrentRoute("called SetStart without first calling NewRoute").m_start =
      latLonToGlobal(latitude, longitude, height);
}

void QzMapRouteDataImpl::SetFinish(double latitude, double longitude, double height) {
  CurrentRoute("called SetFinish without first calling NewRoute").m_finish =
      latLonToGlobal(latitude, longitude, height);
}

void QzMapRouteDataImpl::SetRequestResult(eQzMapRequestResult result) {
  ClearRoutes();
  for (const Route& route : m_routes) {
    const QzMapEdges& edges = *route.m_edges;  // none of which is empty
    if (result != eQzMapRequestResult_Complete || edges.empty()) continue;
    m_canvas->AddRoute(route.m_name, route.m_arrowParams, route.m_edges, route.m_segments,
                       route.m_start.value_or(edges.front().points->front()),
                       route.m_finish.value_or(edges.back().points->back()));
  }
  m_canvas->CompleteRoute();
  m_canvas->ReloadTileRoute();
}
