#pragma once

// The servers' messages that headers name without needing their definitions.
namespace com::quilfex::framework::protocol {
class ProtoAudioData;
class ProtoBasePoi;
class ProtoDSRReq;
class ProtoGpsFix;
class ProtoGpsList;
class ProtoMapSection;
class ProtoMultiRoute;
class ProtoPoiDetail;
class ProtoRouteAudio;
class ProtoTrafficIncident;
class ProtoUserProfile;
}  // namespace com::quilfex::framework::protocol

namespace Qz {
namespace protocol = com::quilfex::framework::protocol;
}
