/*
 * Sets up the codecs whose lists of events are short, from the application's lifecycle to user
 * management. The constructors work alike: each hands the bus and the host's bus id to the Codec
 * base, which is therefore complete before the body runs, and then names its event types in one
 * carry call on the same bus. They share no state here, so a type added to one list leaves the
 * other lists as they are.
 */
#include "host/codecs/Codecs.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/AudioPlayerEvents.h"
#include "messages/public/NavigationSDKBase/BacklightEvents.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/MISLogEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/SensorEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::DerUvo::Services {

using namespace Events;
using EventManager::EventBus;

ApplicationLifecycleCodec::ApplicationLifecycleCodec(EventBus& bus, std::int32_t hostBusId)
    : Codec(bus, hostBusId) {
  carry<ApplicationLifecycletransitionRequest>(bus);
}

AudioPlayerCodec::AudioPlayerCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<PlayErrorRequest, OnPlayerStateChangeRequest, PlayAudio, StopPlaying>(bus);
}

BacklightCodec::BacklightCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<SwitchBacklight>(bus);
}

LocationCodec::LocationCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<LocationUpdatedRequest>(bus);
}

MapCodec::MapCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  // The request and its response are separate types, and naming one doesn't bring in the other.
  carry<MapCacheClearRequest, MapCacheClearResponse>(bus);
}

MISLogCodec::MISLogCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<SendMISLog, SendMISLogArray>(bus);
}

SensorCodec::SensorCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  // Starting, stopping and the updates themselves are three types, so all three are named.
  carry<AccelerometerUpdateRequest, StartAccelerometerUpdate, StopAccelerometerUpdate>(bus);
}

SystemCodec::SystemCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<NetworkStatusNotifyRequest, OnNetworkStatusChangedRequest, BSSIDNotifyRequest,
        GetNetworkStatus, RegisterNetworkStatusUpdate, GetBSSID, DataConnectionStatusUpdate>(bus);
}

UserManagementCodec::UserManagementCodec(EventBus& bus, std::int32_t hostBusId)
    : Codec(bus, hostBusId) {
  carry<ServiceLocatorUpdateRequest, FeatureListUpdateRequest, UserProfileUpdateRequest,
        GetDayNightModeStatusRequest, DebugSettingsRequest, DayNightModeStatusResponse>(bus);
}

}  // namespace Qz::DerUvo::Services
