#pragma once

#include <mutex>
#include <vector>

#include "providers/resources/ProxyControls.h"
#include "renderer/proxies/IQzMapProxies.h"

// Holds the routes that the views draw, and plays them into each request before that call returns.
// A route replaces the one of its name, and comes last. A call of the feeder that has nothing to
// extend is dropped.
class QzGenericRouteProxy : public IQzMapRouteProxy, public IQzMapRouteProxyControl {
 public:
  void RequestRoute(const std::shared_ptr<QzMapRouteData>& request) override;
  void RequestRoute(const std::string& name,
                    const std::shared_ptr<QzMapRouteData>& request) override;

  void NewRoute(const std::string& name, const std::string& style,
                const std::string& arrowStyle) override;
  void NewSegment() override;
  void NewEdge() override;
  void NewEdge(const std::string& style) override;
  void AddPoint(double latitude, double longitude, double height) override;
  void SetRequestResult(eQzMapRequestResult result) override;
  void Clear() override;

 private:
  struct RoutePoint {
    double latitude, longitude, height;
  };
  struct RouteEdge {
    std::string style;
    std::vector<RoutePoint> points;
  };
  using Segment = std::vector<RouteEdge>;
  struct Route {
    std::string name, style, arrowStyle;
    std::vector<Segment> segments;
  };

  Segment* LastSegment();
  void Replay(QzMapRouteData& request, const std::string* name);

  std::vector<Route> pending_;  // the feeder's
  bool replacesAll_ = false;    // the feeder's
  std::mutex mutex_;            // guards the next; never held during a call out
  std::vector<std::shared_ptr<const Route>> committed_;
};
