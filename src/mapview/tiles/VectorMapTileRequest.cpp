#include "mapview/tiles/VectorMapTileRequest.h"

#include <vector>

#include "mapview/tiles/TileStyles.h"

namespace Qz::Maps {
namespace {

using namespace com::quilfex::proto;
using Coordinates = google::protobuf::RepeatedField<int32_t>;

struct Place {
  double latitude, longitude;
  bool operator==(const Place&) const = default;
};

class Decoder {
 public:
  Decoder(QzMapVectorData& out, bool isAbsolute) : out_(out), isAbsolute_(isAbsolute) {}

  void decode(const VectorMapTile& tile) {
    for (const RoadFeature& road : tile.rf())
      if (road.has_roadtype()) addRoad(road);
    for (const AreaFeature& area : tile.af())
      if (area.maintype() != AreaType_Unknown && area.maintype() != AreaType_BuiltUp) addArea(area);
    for (const LineFeature& feature : tile.lf())
      if (feature.has_maintype())
        for (const Polyline& line : feature.lines())
          addEdge(line, feature.name(), LineTypeToEdge(feature.maintype(), feature.subtype()));
    for (const PointFeature& point : tile.pf())
      if (!point.latlon().empty() || point.has_spline()) addPoint(point);
  }

 private:
  // They last until the next call.
  const std::vector<Place>& placesOf(const Coordinates& values) {
    places_.clear();
    const double unitsPerDegree = isAbsolute_ ? 1e5 : 1e6;
    int64_t latitude = 0, longitude = 0;
    for (int at = 0; at + 1 < values.size(); at += 2) {
      if (isAbsolute_) latitude = longitude = 0;
      latitude += values[at];
      longitude += values[at + 1];
      places_.push_back({static_cast<double>(latitude) / unitsPerDegree,
                         static_cast<double>(longitude) / unitsPerDegree});
    }
    return places_;
  }

  // Rounding on the device makes neighbours equal: the second is dropped.
  void addEdge(const Polyline& line, const std::string& name, const std::string& style) {
    keptIndexes_.clear();
    const std::vector<Place>& places = placesOf(line.latlon());
    if (!places.empty()) out_.NewEdge(name, style);
    uint32_t kept = 0;
    for (size_t at = 0; at < places.size(); ++at) {
      if (at == 0 || !isAbsolute_ || places[at] != places[at - 1]) {
        out_.AddEdgePoint(places[at].latitude, places[at].longitude, 0);
        ++kept;
      }
      keptIndexes_.push_back(kept - 1);
    }
  }

  void addRoad(const RoadFeature& road) {
    const std::string style = RoadTypeToEdge(road.roadtype());
    for (const Polyline& line : road.lines()) {
      addEdge(line, road.roadname(), style);
      for (const TfcObj& stretch : line.tfcidleft())
        addTraffic(stretch, &QzMapVectorData::AddLeftTraffic);
      for (const TfcObj& stretch : line.tfcidright())
        addTraffic(stretch, &QzMapVectorData::AddRightTraffic);
    }
  }

  template <typename Side>
  void addTraffic(const TfcObj& stretch, Side add) {
    if (!stretch.has_trafficid() || !stretch.has_startidx() || !stretch.has_endidx() ||
        keptIndexes_.empty())
      return;
    // A stretch that goes on beyond the line shows as far as that reaches.
    const auto kept = [&](size_t at) {
      return keptIndexes_[std::min(at, keptIndexes_.size() - 1)];
    };
    const uint32_t first = kept(stretch.startidx()), last = kept(stretch.endidx());
    if (last > first) (out_.*add)(stretch.trafficid(), first, last - first);
  }

  void addArea(const AreaFeature& area) {
    if (area.rings().empty()) return;
    out_.NewPolygon(area.name(), AreaTypeToPolygon(area.maintype(), area.subtype()));
    for (const Polygon& ring : area.rings()) {
      if (ring.latlon_size() >= 2) out_.NewContour();
      for (const auto& [latitude, longitude] : placesOf(ring.latlon()))
        out_.AddPolygonPoint(latitude, longitude, 0);
    }
  }

  void addPoint(const PointFeature& point) {
    const std::string flat = PoiTypeTo2dLabel(point), standing = PoiTypeTo3dLabel(point);
    if (flat.empty() && standing.empty()) return;
    switch (point.maintype()) {
      case PointType_RoadName:
        if (point.has_name() && point.has_spline())
          addLabel(point, flat, standing, point.spline().latlon());
        break;
      case PointType_RoadShield:
        if (point.has_country()) addAnnotation(point, flat);
        break;
      case PointType_LineSymbol:
        addArrow(point, flat == "line" ? ArrowStyleLine : ArrowStyleFull);
        break;
      case PointType_PlaceLabel:
        addAnnotation(point, flat);
        break;
      case PointType_PlaceOfInterest:
        if (point.has_subtype()) addAnnotation(point, flat);
        break;
      default:
        addLabel(point, flat, standing, point.latlon());
    }
  }

  void addLabel(const PointFeature& point, const std::string& flat, const std::string& standing,
                const Coordinates& path) {
    out_.NewLabel(point.name(), flat, standing);
    for (const auto& [latitude, longitude] : placesOf(path))
      out_.AddLabelPoint(latitude, longitude, 0);
  }

  void addArrow(const PointFeature& point, eQzMapArrowStyle style) {
    const std::vector<Place>& places = placesOf(point.latlon());
    if (places.size() < 2) return;
    out_.NewArrow(places.front().latitude, places.front().longitude, 0, places.back().latitude,
                  places.back().longitude, 0, style);
  }

  void addAnnotation(const PointFeature& point, const std::string& style) {
    const std::vector<Place>& places = placesOf(point.latlon());
    if (places.empty()) return;
    QzMapAnnotationParams params = out_.GetDefaultAnnotationParams(style, out_.GetZoomLevel());
    if (point.maintype() == PointType_PlaceOfInterest) {
      params.SetAnnotationType(eAnnotationType_Screen);
      params.SetAnnotationLayer(0);
    }
    params.SetLatitudeLongitude(places[0].latitude, places[0].longitude);
    params.SetText(point.name());
    out_.CreateAnnotation(std::move(params), nullptr);
  }

  QzMapVectorData& out_;
  const bool isAbsolute_;  // else each pair is a step from the one before
  std::vector<Place> places_;
  std::vector<uint32_t> keptIndexes_;  // of the last edge's points, by their place in the tile
};

}  // namespace

void VectorMapTileRequest::Decode(const Events::Internal::TileData& tile) const {
  const bool isFromDevice = !tile.dataSet.empty();
  if (isFromDevice) m_MapData->SetVersion(tile.dataSet);
  if (tile.tile) Decoder(*m_MapData, isFromDevice).decode(*tile.tile);
  SetRequestResult(eQzMapRequestResult_Complete);
}

}  // namespace Qz::Maps
