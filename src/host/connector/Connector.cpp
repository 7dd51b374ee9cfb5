/*
 * Links the event bus to the Java host through the process's JniState. A packet from the host is
 * parsed and published as PacketReceived, and one for the host is handed to JniState, which makes
 * the Java call.
 */
#include "host/connector/Connector.h"

#include "host/connector/DebugLog.h"
#include "host/connector/JniState.h"

namespace Qz::Qzlink::Jni {

Connector::Connector(EventManager::EventBus& bus, std::int32_t destinations)
    : ConnectorBase(bus, destinations) {
  jniState().setConnector(this);
}

// JniState forgets this connector only if no later one has replaced it. The call waits for packets
// that are still being published.
Connector::~Connector() { jniState().removeConnector(this); }

bool Connector::broadcastReceivedPacket(const std::string& bytes) {
  CarConnect::Events::PacketReceived received;
  CarConnect::Events::ConnectorPacket packet = received.mutablePacket();
  if (!packet.parseFromString(bytes)) return false;
  debug_msg(
      "Qzlink::Jni::Connector successfully parsed the serialized packet, sending it to native bus, "
      "event name: ",
      packet.getEventName());
  broadcastPacketReceived(received);
  return true;
}

void Connector::sendPacket(const CarConnect::Events::ConnectorPacket& packet) {
  debug_msg("Qzlink::Jni::Connector got a packet");
  debug_msg(
      "Qzlink::Jni::Connector successfully serialized the packet, sending it to java bus, event "
      "name: ",
      packet.getEventName());
  jniState().sendPacketToJavaBus(packet);
}

}  // namespace Qz::Qzlink::Jni
