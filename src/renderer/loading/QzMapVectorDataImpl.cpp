#include "renderer/loading/QzMapVectorDataImpl.h"

#include <cmath>

#include "renderer/builders/QzMapArrowBuilder.h"
#include "renderer/builders/QzMapBillboardLabelBuilder.h"
#include "renderer/builders/QzMapFlatLabelBuilder.h"
#include "renderer/builders/QzMapOffsetEdgeBuilder.h"
#include "renderer/builders/QzMapPolygonBuilder.h"
#include "renderer/loading/QzMapLabelSorter.h"
#include "renderer/proxies/QzMapStatistics.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapVectorDataImpl");

void append(Polyline& line, const Point3d& point) {
  if (QzMapIsPlausible(point)) line.push_back(point);
}

}  // namespace

QzMapVectorDataImpl::QzMapVectorDataImpl(const QzMapTileServices& services,
                                         const QzMapTilePtr& tile, ViewShowConfigMask mask)
    : QzMapIconRequest(services, tile, (mask & eShow_Regions) != 0, (mask & eShow_Roads) != 0,
                       (mask & (eShow_2DText | eShow_3DText)) != 0, (mask & eShow_LowDetail) != 0,
                       tile->GetZoomLevel()) {
  QzMapStatistics::Instance()->LogDataRequestCreated();
}

QzMapVectorDataImpl::~QzMapVectorDataImpl() {
  QzMapStatistics::Instance()->LogDataRequestDestroyed();
}

Point3d QzMapVectorDataImpl::NearTile(double latitude, double longitude, double height) const {
  constexpr double world = MaxGlobalCoordinate();
  Point3d point = Relative(latLonToGlobalNoWrap(latitude, longitude, height));
  const double east = point.x() - tileId_.TileSize() / 2.0;
  if (std::abs(east) > world / 2) point.x() -= std::copysign(world, east);
  return point;
}

void QzMapVectorDataImpl::NewEdge(const std::string&, const std::string& type) {
  edges_->emplace_back("edge." + type);
}

QzMapEdge* QzMapVectorDataImpl::CurrentEdge(const char* caller) {
  if (!edges_->empty()) return &edges_->back();
  QZ_LOG(topic, Error) << "QzMapEdgeData::" << caller << ": no current edge\n";
  return nullptr;
}

void QzMapVectorDataImpl::AddEdgePoint(double latitude, double longitude, double height) {
  const QzMapEdge* edge = CurrentEdge("AddPoint");
  if (!edge) return;
  Polyline& line = *edge->points;
  const Point3d point = NearTile(latitude, longitude, height);
  if (line.size() >= 2 && line[line.size() - 2] == point) QZ_LOG(topic, Info) << "reflected edge\n";
  append(line, point);
}

void QzMapVectorDataImpl::AddLeftTraffic(const std::string& trafficId, uint32_t first,
                                         uint32_t count) {
  if (QzMapEdge* edge = CurrentEdge("AddLeftTraffic"))
    edge->leftTraffic.push_back({QzMapCRC(trafficId), first, count});
}

void QzMapVectorDataImpl::AddRightTraffic(const std::string& trafficId, uint32_t first,
                                          uint32_t count) {
  if (QzMapEdge* edge = CurrentEdge("AddRightTraffic"))
    edge->rightTraffic.push_back({QzMapCRC(trafficId), first, count});
}

void QzMapVectorDataImpl::NewPolygon(const std::string& name, const std::string& type) {
  polygons_->push_back({{}, name, "polygon." + type});
  QZ_LOG(topic, Info) << "New Polygon of type: " << polygons_->back().styleKey
                      << " for tile: " << tileId_;
}

void QzMapVectorDataImpl::NewContour() {
  if (polygons_->empty()) {
    QZ_LOG(topic, Error) << "QzMapPolygonData::NewContour: error: no polygon";
    return;
  }
  polygons_->back().contours.emplace_back();
}

void QzMapVectorDataImpl::AddPolygonPoint(double latitude, double longitude, double height) {
  if (polygons_->empty()) {
    QZ_LOG(topic, Error) << "QzMapPolygonDataImpl::AddPoint: no polygon or contour\n";
    return;
  }
  if (auto& contours = polygons_->back().contours; !contours.empty())
    append(contours.back(), Relative(latLonToGlobalNoWrap(latitude, longitude, height)));
}

void QzMapVectorDataImpl::NewArrow(double lat1, double lon1, double height1, double lat2,
                                   double lon2, double height2, eQzMapArrowStyle style) {
  const QzMapTileArrow arrow{Relative(latLonToGlobalNoWrap(lat1, lon1, height1)),
                             Relative(latLonToGlobalNoWrap(lat2, lon2, height2)), style};
  if (QzMapIsPlausible(arrow.start) && QzMapIsPlausible(arrow.end)) arrows_->push_back(arrow);
}

void QzMapVectorDataImpl::NewLabel(const std::string& text, const std::string& style2D,
                                   const std::string& style3D) {
  labels_.push_back({text, style2D, style3D});
}

void QzMapVectorDataImpl::AddLabelPoint(double latitude, double longitude, double height) {
  if (labels_.empty()) {
    QZ_LOG(topic, Error) << "QzMapVectorDataImpl::AddPoint: no current label\n";
    return;
  }
  append(labels_.back().points, NearTile(latitude, longitude, height));
}

void QzMapVectorDataImpl::CreateAnnotation(QzMapAnnotationParams params,
                                           QzMapPickablePtr pickable) {
  if (params.GetIconName().empty() && params.GetTextColor().alpha == 0 &&
      params.GetOutlineColor().alpha == 0) {
    QZ_LOG(topic, Info) << "QzMapVectorDataImpl::CreateAnnotation: null icon and text alpha set to "
                           "zero.  Throwing away\n";
  } else if (params.GetStyleKey().empty()) {
    QZ_LOG(topic, Error) << "QzMapVectorDataImpl::CreateAnnotation: no style specified\n";
  } else {
    AddIcon(std::move(params), std::move(pickable), topic, "QzMapVectorDataImpl");
  }
}

void QzMapVectorDataImpl::SetRequestResult(eQzMapRequestResult result) {
  QzMapStatistics::Instance()->LogDataRequestResult(result);
  const QzMapTilePtr tile = tile_.lock();
  if (!tile) return;
  if (result == eQzMapRequestResult_Complete) {
    if (const auto version = GetVersion()) tile->SetVersion(*version);
    QueueData(tile);
  }
  tile->SetTileDataResult(eTileDataType_Vector, result);
}

void QzMapVectorDataImpl::QueueData(const QzMapTilePtr& tile) {
  const auto number = [this](const char* key) { return *conf_->GetParam<double>(key); };
  const auto color = [this](const char* key) {
    return QzMapColor(*conf_->GetParam<std::string>(key));
  };
  Queue<QzMapOffsetEdgeBuilder>(tile, QzMapOffsetEdgeBuilder::eDestinationRoads, styles_, "",
                                edges_, number("map.max_edge_segment_angle"));
  Queue<QzMapPolygonBuilder>(tile, polygons_, styles_);
  Queue<QzMapArrowBuilder>(tile, number("text.hardcodes.arrow_width"), color("map.arrow_color"),
                           number("text.hardcodes.line_segment_width"),
                           color("map.line_segment_color"), arrows_);
  QueueLabels(tile);
  QueueIcons(tile, QzMapBillboardIconBuilder::eDestinationTextIcons);
}

void QzMapVectorDataImpl::QueueLabels(const QzMapTilePtr& tile) {
  const auto glyphServer = services_.glyphServer.lock();
  if (!glyphServer) return;

  QzMapLabelSorter sorter(*conf_, origin_);
  for (const Label& label : std::exchange(labels_, {})) {
    if (label.style2D == label.style3D) {
      sorter.Add(label.text, label.style2D, label.points, eProjectionStyle_Both);
    } else {
      sorter.Add(label.text, label.style2D, label.points, eProjectionStyle_2D);
      sorter.Add(label.text, label.style3D, label.points, eProjectionStyle_3D);
    }
  }
  auto flatLabels = std::make_shared<QzMapFlatLabelBuildData>(QzMapFlatLabelBuildData{
      sorter.FlatLabels(), *conf_->GetParam<double>("text.max_label_curve_angle"),
      *conf_->GetParam<double>("text.max_label_curve_angle_range"),
      *conf_->GetParam<bool>("text.show_culled_labels")});
  tile->SetFlatLabelRenderData(nullptr, std::move(flatLabels), QzMapTile::noTextZoom);
  Queue<QzMapBillboardLabelBuilder>(tile, glyphServer, sorter.BillboardLabels(), styles_);
}
