#include "providers/QzGenericTrafficHttpProxy.h"

#include <map>

#include "foundation/log/TopicLog.h"
#include "foundation/util/Util.h"
#include "messages/map/map.traffic.pb.h"
#include "providers/resources/ServerSettings.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/features/QzMapAnnotationData.h"
#include "renderer/proxies/QzMapResourceData.h"

namespace {

namespace proto = com::quilfex::proto::map;

const Qz::Foundation::Topic trafficTopic("QzGenericTrafficHttpProxy");

constexpr eQzMapLayer incidentLayer = 2, cameraLayer = 3, speedTrapLayer = 4;
constexpr uint32_t farthestZoomOfCameras = 4;

const char* SeverityToStyle(int severity) {
  switch (severity) {
    case proto::Severity_BlockRouting:
      return "_block_routing";
    case proto::Severity_Critical:
      return "_critical";
    case proto::Severity_Major:
      return "_major";
    case proto::Severity_Minor:
      return "_minor";
    case proto::Severity_LowImpact:
      return "_low_impact";
    default:
      return "_unknown";
  }
}

void DecodeIncident(const proto::TrafficIncident& incident, QzMapTrafficData& tile) {
  const std::string type = Qz::Common::Util::ToLower(incident.incident_type());
  const int severity = incident.has_incident_severity() ? incident.incident_severity() : 0;
  const eQzMapLayer layer = type.find("camera") != type.npos ? cameraLayer
                            : type.find("trap") != type.npos ? speedTrapLayer
                                                             : incidentLayer;
  const std::optional<uint32_t> zoom = tile.GetTileId().GetZoom();
  if (layer != incidentLayer && (!zoom || *zoom > farthestZoomOfCameras)) return;

  const std::string style =
      "traffic_annotation." + type + (layer == incidentLayer ? SeverityToStyle(severity) : "");
  const auto& place = incident.incident_location();
  QzMapAnnotationParams params = tile.GetDefaultAnnotationParams(style, zoom.value_or(0));
  params.SetLatitudeLongitude(place.lat(), place.lon());
  params.SetAnnotationLayer(layer);
  tile.CreateAnnotation(params, std::make_shared<QzMapPickableTrafficIncident>(
                                    severity, false, type, layer, incident.first_cross_street(),
                                    incident.description()));
  QZ_LOG(trafficTopic, Verbose) << "Created traffic incident with style:" << style
                                << "\nusing icon:" << params.GetIconName()
                                << "\n at LL:" << place.lat() << "," << place.lon() << "\n";
}

void decode(const proto::TrafficResponse& reply, QzMapTrafficData& tile) {
  std::map<int, std::string> levelNames;
  for (const auto& pair : reply.dictionary().level_pairs())
    levelNames[pair.traffic_level_id()] = pair.traffic_level_str();
  for (const auto& flow : reply.traffic_flow())
    tile.NewTrafficFlow(flow.traffic_id(), levelNames[flow.traffic_level()]);
  for (const eQzMapLayer layer : {incidentLayer, cameraLayer, speedTrapLayer})
    tile.ClearAnnotationLayer(layer);
  for (const auto& incident : reply.traffic_incident()) DecodeIncident(incident, tile);
}

class QzMapTrafficProtoData : public QzMapResourceData {
 public:
  QzMapTrafficProtoData(std::string url, std::shared_ptr<QzMapTrafficData> tile)
      : QzMapResourceData(std::move(url)), tile_(std::move(tile)) {}

  void SetRequestResult(eQzMapRequestResult result) override {
    const QzMapResource bytes = GetResource();
    if (result != eQzMapRequestResult_Fail) {
      proto::TrafficResponse reply;  // none, or an empty one, says that the roads are free
      if (reply.ParseFromArray(bytes.data.get(), static_cast<int>(bytes.size)))
        decode(reply, *tile_);
      else
        result = eQzMapRequestResult_Fail;  // a log-in page doesn't say that the roads are free
    }
    tile_->SetRequestResult(result);
    QzMapResourceData::SetRequestResult(result);
  }

 private:
  const std::shared_ptr<QzMapTrafficData> tile_;
};

}  // namespace

std::string QzGenericTrafficHttpProxy::BuildUrl(std::string url, const QzMapTileId& id,
                                                const std::optional<std::string>& dataset) {
  if (const auto zoom = id.GetZoom())
    url += "x=" + std::to_string(id.IndexX()) + "&y=" + std::to_string(id.IndexY()) +
           "&z=" + std::to_string(Qz::Maps::ServerSettings::finestLevel - static_cast<int>(*zoom));
  constexpr std::string_view key = "dataset=";
  if (const size_t at = url.find(key); dataset && at != url.npos) {
    const size_t first = at + key.size();
    url.replace(first, url.find('&', first) - first, *dataset);
  }
  return url;
}

void QzGenericTrafficHttpProxy::RequestTile(const std::shared_ptr<QzMapTrafficData>& tile) {
  if (!tile || !resources_) return;
  const QzMapTileId id = tile->GetTileId();
  const std::optional<std::string> version = tile->GetVersion();
  if (version) {
    QZ_LOG(trafficTopic, Info) << "tile data version: " << *version;
  }
  std::unique_lock lock(mutex_);
  std::shared_ptr<QzMapResourceData> request;
  if (!baseUrl_.empty()) {
    request = std::make_shared<QzMapTrafficProtoData>(BuildUrl(baseUrl_, id, version), tile);
    live_.insert(tile.get(), request);
  }
  lock.unlock();
  if (request)
    resources_->RequestResource(request, 0);
  else
    tile->SetRequestResult(eQzMapRequestResult_NotFound);
}

void QzGenericTrafficHttpProxy::CancelRequest(const std::shared_ptr<QzMapTrafficData>& tile) {
  std::unique_lock lock(mutex_);
  const auto request = live_.find(tile.get());
  lock.unlock();
  if (request) resources_->CancelRequest(request);
}

void QzGenericTrafficHttpProxy::SetTrafficDataBaseURL(const std::string& url) {
  const std::lock_guard lock(mutex_);
  baseUrl_ = url;
}
