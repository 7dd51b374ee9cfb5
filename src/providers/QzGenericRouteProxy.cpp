#include "providers/QzGenericRouteProxy.h"

#include "foundation/log/TopicLog.h"
#include "renderer/features/QzMapRouteData.h"

namespace {
const Qz::Foundation::Topic topic("GenericRouteProxy");
}

void QzGenericRouteProxy::RequestRoute(const std::shared_ptr<QzMapRouteData>& request) {
  Replay(*request, nullptr);
}

void QzGenericRouteProxy::RequestRoute(const std::string& name,
                                       const std::shared_ptr<QzMapRouteData>& request) {
  QZ_LOG(topic, Info) << "Request route";
  Replay(*request, &name);
}

void QzGenericRouteProxy::Replay(QzMapRouteData& request, const std::string* name) {
  std::unique_lock lock(mutex_);
  const auto routes = committed_;
  lock.unlock();
  for (const auto& route : routes) {
    if (name && route->name != *name) continue;
    QZ_LOG(topic, Info) << "Processing route";
    request.NewRoute(route->name, route->style, route->arrowStyle);
    for (const Segment& segment : route->segments) {
      if (!segment.empty()) request.NewSegment();
      for (const RouteEdge& edge : segment) {
        if (!edge.points.empty()) request.NewEdge(edge.style);
        for (const auto& [latitude, longitude, height] : edge.points)
          request.AddPoint(latitude, longitude, height);
      }
    }
  }
  request.SetRequestResult(eQzMapRequestResult_Complete);
}

void QzGenericRouteProxy::NewRoute(const std::string& name, const std::string& style,
                                   const std::string& arrowStyle) {
  QZ_LOG(topic, Info) << "New route " << name << " style:" << style;
  pending_.push_back({name, style, arrowStyle, {}});
}

void QzGenericRouteProxy::NewSegment() {
  QZ_LOG(topic, Verbose) << "New segment";
  if (!pending_.empty()) pending_.back().segments.emplace_back();
}

QzGenericRouteProxy::Segment* QzGenericRouteProxy::LastSegment() {
  if (pending_.empty() || pending_.back().segments.empty()) return nullptr;
  return &pending_.back().segments.back();
}

void QzGenericRouteProxy::NewEdge() {
  QZ_LOG(topic, Verbose) << "New edge";
  if (Segment* segment = LastSegment()) segment->emplace_back();
}

void QzGenericRouteProxy::NewEdge(const std::string& style) {
  QZ_LOG(topic, Verbose) << "New edge(style)";
  if (Segment* segment = LastSegment()) segment->push_back({style, {}});
}

void QzGenericRouteProxy::AddPoint(double latitude, double longitude, double height) {
  QZ_LOG(topic, Verbose) << "Add point Lat:" << latitude << " Long:" << longitude
                         << " Height:" << height;
  if (Segment* segment = LastSegment(); segment && !segment->empty())
    segment->back().points.push_back({latitude, longitude, height});
}

void QzGenericRouteProxy::SetRequestResult(eQzMapRequestResult result) {
  std::vector<Route> batch = std::exchange(pending_, {});
  const bool isAll = std::exchange(replacesAll_, false);
  if (result != eQzMapRequestResult_Complete) return;
  const std::lock_guard lock(mutex_);
  if (isAll) committed_.clear();
  for (Route& route : batch) {
    std::erase_if(committed_, [&](const auto& old) { return old->name == route.name; });
    committed_.push_back(std::make_shared<Route>(std::move(route)));
  }
}

void QzGenericRouteProxy::Clear() { replacesAll_ = true; }
