#pragma once

#include "host/codecs/Codec.h"

// The fourteen codecs: all that crosses the border to the host, each event in one of them. They
// take the bus and the host side's bit among the seen-by bits.
namespace Qz::DerUvo::Services {

class ApplicationLifecycleCodec : Codec {
 public:
  ApplicationLifecycleCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class AudioPlayerCodec : Codec {
 public:
  AudioPlayerCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class BacklightCodec : Codec {
 public:
  BacklightCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class LocationCodec : Codec {
 public:
  LocationCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class MapCodec : Codec {
 public:
  MapCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class MapDownloadCodec : Codec {
 public:
  MapDownloadCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class MISLogCodec : Codec {
 public:
  MISLogCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class NavigationCodec : Codec {
 public:
  NavigationCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class PointOfInterestCodec : Codec {
 public:
  PointOfInterestCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class SensorCodec : Codec {
 public:
  SensorCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class SystemCodec : Codec {
 public:
  SystemCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class MapViewCodec : Codec {
 public:
  MapViewCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

class UserManagementCodec : Codec {
 public:
  UserManagementCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

}  // namespace Qz::DerUvo::Services

namespace Qz::CarConnect::Services {

class CarConnectCodec : DerUvo::Services::Codec {
 public:
  CarConnectCodec(EventManager::EventBus& bus, std::int32_t hostBusId);
};

}  // namespace Qz::CarConnect::Services
