#include "host/codecs/Codecs.h"
#include "messages/car/CarConnectEvents.h"

namespace Qz::CarConnect::Services {

using namespace Events;
using EventManager::EventBus;

CarConnectCodec::CarConnectCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  carry<DisconnectFromCarRequest, DisconnectFromPhoneRequest, ConnectionStateChanged,
        ConnectedToCar, DisconnectedFromCar, CarConnectError, HeadUnitHMIChangedFocus,
        DeviceInRange, DeviceOutOfRange, ConnectedToPhone, DisconnectedFromPhone>(bus);
}

}  // namespace Qz::CarConnect::Services
