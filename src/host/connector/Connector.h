#pragma once

#include <string>

#include "host/connector/ConnectorBase.h"

namespace Qz::Qzlink::Jni {

// The connector to the Java host. It receives the host's packets from its making to its end; a
// second one takes the first one's place.
class Connector : public CarConnect::Services::ConnectorBase {
 public:
  explicit Connector(EventManager::EventBus& bus = *EventManager::EventBus::getMain(),
                     std::int32_t destinations = 2);
  ~Connector() override;

  // Publishes a packet of the host; false when the bytes are none. Any thread may call it.
  bool broadcastReceivedPacket(const std::string& bytes);

 private:
  void sendPacket(const CarConnect::Events::ConnectorPacket& packet) override;
};

}  // namespace Qz::Qzlink::Jni
