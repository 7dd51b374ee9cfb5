#pragma once

#include "server/common/Protocol.h"
#include "server/common/Request.h"

// The servers' clips and traffic incidents as events. Each function fills its last argument, which
// may be a view into a larger event. Any thread may call.
namespace Qz::Offboard {

void AudioDataConvert(const protocol::ProtoAudioData& clip, Internal::AudioData audio);
void RouteAudioConvert(const protocol::ProtoRouteAudio& clips, Internal::Guidance guidance);

void ConvertIncident(const protocol::ProtoTrafficIncident& message,
                     Internal::TrafficIncident event);
// As the host shows it.
void ConvertIncident(const Internal::TrafficIncident& incident, Public::TrafficIncident shown);

}  // namespace Qz::Offboard
