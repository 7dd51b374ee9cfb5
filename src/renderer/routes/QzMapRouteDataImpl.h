#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "renderer/features/QzMapRouteData.h"
#include "renderer/routes/QzMapRoute.h"
#include "renderer/styles/QzMapArrowParams.h"

class QzMapStyleParamsFactory;

// What a route request needs of its canvas, which it calls on the thread that sets the result.
class IQzMapRouteCanvas {
 public:
  virtual ~IQzMapRouteCanvas() = default;

  virtual void ClearRoutes() = 0;
  virtual void ClearRoutes(const std::string& name) = 0;
  virtual void AddRoute(const std::string& name, const QzMapArrowParams& arrowParams,
                        const QzMapEdgesPtr& edges, const QzMapRoute::SegmentsPtr& segments,
                        const Qz::math::Point3d& start, const Qz::math::Point3d& finish) = 0;
  virtual void CompleteRoute() = 0;
  virtual void ReloadTileRoute() = 0;
};

// Collects routes. Any result clears the canvas's routes, and success puts these in their place.
class QzMapRouteDataImpl : public QzMapRouteData {
 public:
  QzMapRouteDataImpl(std::shared_ptr<IQzMapRouteCanvas> canvas,
                     std::shared_ptr<QzMapStyleParamsFactory> styles)
      : m_canvas(std::move(canvas)), m_styleParamsFactory(std::move(styles)) {}

  using QzMapRouteData::NewEdge;
  void NewRoute(const std::string& name, const std::string& style,
                const std::string& arrowStyle) override;
  void NewRoute(const std::string& name, const std::string& style,
                const QzMapArrowParams& arrowParams) override;
  void NewSegment() override;
  void NewSegment(const QzMapArrowParams& arrowParams) override;
  void NewEdge(const std::string& style) override;
  void AddPoint(double latitude, double longitude, double height) override;
  void SetStyle(const std::string& style) override;
  void SetStart(double latitude, double longitude, double height) override;
  void SetFinish(double latitude, double longitude, double height) override;
  void SetRequestResult(eQzMapRequestResult result) override;

 protected:
  virtual void ClearRoutes() { m_canvas->ClearRoutes(); }

  const std::shared_ptr<IQzMapRouteCanvas> m_canvas;

 private:
  // What the next point does.
  enum class PointMode { Continue, NewEdgeUnlessConnected, NewEdge };

  struct Route {
    std::string m_name;
    QzMapArrowParams m_arrowParams;
    QzMapEdgesPtr m_edges = std::make_shared<QzMapEdges>();
    QzMapRoute::SegmentsPtr m_segments = std::make_shared<std::vector<QzMapRoute::Segment>>();
    std::optional<Qz::math::Point3d> m_start{};
    std::optional<Qz::math::Point3d> m_finish{};
  };

  // Without one, it logs the complaint and begins an unnamed route.
  Route& CurrentRoute(const char* complaint);
  void AddSegment(std::shared_ptr<QzMapArrowParams> arrowParams);

  const std::shared_ptr<QzMapStyleParamsFactory> m_styleParamsFactory;
  PointMode m_pointMode = PointMode::Continue;
  std::string m_style;
  std::vector<Route> m_routes;
};

// The same for the route of one name: the others stay.
class QzMapRouteByNameDataImpl : public QzMapRouteDataImpl {
 public:
  QzMapRouteByNameDataImpl(std::string name, std::shared_ptr<IQzMapRouteCanvas> canvas,
                           std::shared_ptr<QzMapStyleParamsFactory> styles)
      : QzMapRouteDataImpl(std::move(canvas), std::move(styles)), m_name(std::move(name)) {}

 private:
  void ClearRoutes() override { m_canvas->ClearRoutes(m_name); }

  const std::string m_name;
};
