#pragma once

#include "host/codecs/Codecs.h"
#include "host/connector/Connector.h"

// The link to the host: the connector and the codecs, in the order in which they subscribe.
struct JniCodecsInitializer {
  JniCodecsInitializer(Qz::EventManager::EventBus& bus, std::int32_t hostBusId);

  // Makes the one of the process, on the main bus, at the first call. It is never destroyed: the
  // bus thread may still deliver while the process ends.
  static void build(std::int32_t hostBusId);

  // The host side's bit among the seen-by bits, as the device's settings ask for it.
  static std::int32_t hostBusIdOfDevice();

  Qz::Qzlink::Jni::Connector connector;
  Qz::DerUvo::Services::ApplicationLifecycleCodec applicationLifecycle;
  Qz::DerUvo::Services::AudioPlayerCodec audioPlayer;
  Qz::DerUvo::Services::BacklightCodec backlight;
  Qz::DerUvo::Services::LocationCodec location;
  Qz::DerUvo::Services::MapCodec map;
  Qz::DerUvo::Services::MapDownloadCodec mapDownload;
  Qz::DerUvo::Services::MISLogCodec misLog;
  Qz::DerUvo::Services::NavigationCodec navigation;
  Qz::DerUvo::Services::PointOfInterestCodec pointOfInterest;
  Qz::DerUvo::Services::SensorCodec sensor;
  Qz::DerUvo::Services::SystemCodec system;
  Qz::DerUvo::Services::MapViewCodec mapView;
  Qz::DerUvo::Services::UserManagementCodec userManagement;
  Qz::CarConnect::Services::CarConnectCodec carConnect;
};
