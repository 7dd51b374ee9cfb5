#include "server/replies/GuidanceConversion.h"

#include "messages/server/ProtoRouteAudio.pb.h"
#include "messages/server/ProtoTrafficIncident.pb.h"
#include "server/common/CopyIfPresent.h"

namespace Qz::Offboard {
namespace {

void convertSegment(const protocol::ProtoSegmentAudio& message, Internal::SegmentAudio event) {
  event.setSegmentIndex(message.segmentid());
  TO_EVENT_IF_PRESENT(AssembleType, audioassembletype);
  for (const auto& clip : message.audiodatas()) AudioDataConvert(clip, event.addData());
  for (const auto& clip : message.actionaudiodatas()) AudioDataConvert(clip, event.addActionData());
  for (const auto& clip : message.prepaudiodatas()) AudioDataConvert(clip, event.addPrepData());
  for (const auto& clip : message.infoaudiodatas()) AudioDataConvert(clip, event.addInfoData());
}

std::string summaryOf(const Internal::TrafficIncident& incident) {
  constexpr int allLanes = 99;
  std::string text;
  if (!incident.getCrossSt().empty()) text = "Near " + incident.getCrossSt();
  if (!incident.getMsg().empty()) text += " " + incident.getMsg();
  if (const int lanes = incident.getLaneClosed(); lanes > 0) {
    const char* const what = lanes == 1 ? " lane" : lanes < allLanes ? " lanes" : " road";
    text += " " + std::to_string(lanes) + what + " closed";
  }
  return text;
}

}  // namespace

void AudioDataConvert(const protocol::ProtoAudioData& clip, Internal::AudioData audio) {
  audio.setAudioId(clip.id())
      .setAudioVersion(std::to_string(clip.version()))
      .setClearLocalCopy(clip.isclean())
      .setAudioData(clip.data());
}

void RouteAudioConvert(const protocol::ProtoRouteAudio& clips, Internal::Guidance guidance) {
  for (const auto& clip : clips.destaudio()) AudioDataConvert(clip, guidance.addDestination());
  for (const protocol::ProtoDynamicAudio& ofRoute : clips.dynamicaudios()) {
    Internal::RouteAudio route = guidance.addRouteAudio();
    route.setRouteId(std::to_string(ofRoute.routepathid()));
    for (const auto& segment : ofRoute.segmentaudios())
      convertSegment(segment, route.addSegmentAudio());
  }
}

void ConvertIncident(const protocol::ProtoTrafficIncident& message,
                     Internal::TrafficIncident event) {
  TO_EVENT_IF_PRESENT(Type, type);
  TO_EVENT_IF_PRESENT(Severity, severity);
  TO_EVENT_IF_PRESENT(LaneClosed, laneclosed);
  TO_EVENT_IF_PRESENT(Id, id);
  TO_EVENT_IF_PRESENT(AlertId, alertid);
  TO_EVENT_IF_PRESENT(Lat, lat);
  TO_EVENT_IF_PRESENT(Lon, lon);
  TO_EVENT_IF_PRESENT(Delay, delay);
  TO_EVENT_IF_PRESENT(EdgeID, edgeid);
  TO_EVENT_IF_PRESENT(Msg, msg);
  TO_EVENT_IF_PRESENT(CrossSt, crossst);
  for (const auto& clip : message.locationaudio()) AudioDataConvert(clip, event.addLocationAudio());
  for (const auto& clip : message.streetaudio()) AudioDataConvert(clip, event.addStreetAudio());
}

void ConvertIncident(const Internal::TrafficIncident& incident, Public::TrafficIncident shown) {
  static constexpr char anyImage[] = "traffic_incident_unfocused.png";
  static constexpr struct {
    int serverType;
    Public::TrafficIncidentType type;
    const char* image;
  } kinds[] = {
      {1, Public::TRAFFIC_INCIDENT_TYPE_ACCIDENT, "traffic_accident_unfocused.png"},
      {2, Public::TRAFFIC_INCIDENT_TYPE_CONGESTION, "traffic_congestion_unfocused.png"},
      {3, Public::TRAFFIC_INCIDENT_TYPE_CONSTRUCTION, "traffic_construction_unfocused.png"},
      {8, Public::TrafficIncidentType_5, anyImage},
  };
  if (const std::string text = summaryOf(incident); !text.empty()) shown.setShortSummary(text);
  shown.setImageURL(anyImage);
  for (const auto& [serverType, type, image] : kinds)
    if (incident.getType() == serverType) shown.setIncidentType(type).setImageURL(image);
  if (incident.hasDelay()) shown.setDelayInSeconds(incident.getDelay());
}

}  // namespace Qz::Offboard
