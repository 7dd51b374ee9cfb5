#include "host/JniCodecsInitializer.h"

#include "foundation/util/Settings.h"

JniCodecsInitializer::JniCodecsInitializer(Qz::EventManager::EventBus& bus, std::int32_t hostBusId)
    : connector(bus, hostBusId),
      applicationLifecycle(bus, hostBusId),
      audioPlayer(bus, hostBusId),
      backlight(bus, hostBusId),
      location(bus, hostBusId),
      map(bus, hostBusId),
      mapDownload(bus, hostBusId),
      misLog(bus, hostBusId),
      navigation(bus, hostBusId),
      pointOfInterest(bus, hostBusId),
      sensor(bus, hostBusId),
      system(bus, hostBusId),
      mapView(bus, hostBusId),
      userManagement(bus, hostBusId),
      carConnect(bus, hostBusId) {}

void JniCodecsInitializer::build(std::int32_t hostBusId) {
  static const auto* const link =
      new JniCodecsInitializer(*Qz::EventManager::EventBus::getMain(), hostBusId);
  static_cast<void>(link);
}

std::int32_t JniCodecsInitializer::hostBusIdOfDevice() {
  std::string type;
  const bool isSet =
      Qz::Common::SecretSettingFileHelper::GetInstance()->GetValue("DeviceType", type);
  return isSet && type != "0" ? 8 : 2;
}
