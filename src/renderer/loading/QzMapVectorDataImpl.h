#pragma once

#include <vector>

#include "renderer/config/ViewShowConfig.h"
#include "renderer/features/QzMapEdge.h"
#include "renderer/features/QzMapVectorData.h"
#include "renderer/loading/QzMapIconRequest.h"

// Collects the features of a tile, relative to its origin. Success turns them into packages, on
// the proxy's thread; flat labels wait in the tile until a zoom is known for them. A point that is
// no place on earth is left out.
class QzMapVectorDataImpl final : public QzMapIconRequest<QzMapVectorData> {
 public:
  QzMapVectorDataImpl(const QzMapTileServices& services, const QzMapTilePtr& tile,
                      ViewShowConfigMask mask);
  ~QzMapVectorDataImpl() override;

  void NewEdge(const std::string& name, const std::string& type) override;
  void AddEdgePoint(double latitude, double longitude, double height) override;
  void AddLeftTraffic(const std::string& trafficId, uint32_t first, uint32_t count) override;
  void AddRightTraffic(const std::string& trafficId, uint32_t first, uint32_t count) override;
  void NewPolygon(const std::string& name, const std::string& type) override;
  void NewContour() override;
  void AddPolygonPoint(double latitude, double longitude, double height) override;
  void NewArrow(double lat1, double lon1, double height1, double lat2, double lon2, double height2,
                eQzMapArrowStyle style) override;
  using QzMapVectorData::NewLabel;
  void NewLabel(const std::string& text, const std::string& style2D,
                const std::string& style3D) override;
  void AddLabelPoint(double latitude, double longitude, double height) override;
  void CreateAnnotation(QzMapAnnotationParams params, QzMapPickablePtr pickable) override;
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  struct Label {
    std::string text;
    std::string style2D;
    std::string style3D;
    Qz::math::Polyline points{};
  };

  Qz::math::Point3d Relative(const Qz::math::Point3d& global) const {
    return global - toVec(origin_);
  }
  // In the nearest copy of the world: a tile's border may be the 180th meridian, which has two
  // names.
  Qz::math::Point3d NearTile(double latitude, double longitude, double height) const;
  // Null, and a log line, without one.
  QzMapEdge* CurrentEdge(const char* caller);
  void QueueData(const QzMapTilePtr& tile);
  void QueueLabels(const QzMapTilePtr& tile);

  const QzMapEdgesPtr edges_ = std::make_shared<QzMapEdges>();
  const QzMapPolygonsPtr polygons_ = std::make_shared<QzMapPolygons>();
  const QzMapTileArrowsPtr arrows_ = std::make_shared<QzMapTileArrows>();
  std::deque<Label> labels_;
};
