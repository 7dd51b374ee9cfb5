#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "bus/EventHandler.h"
#include "messages/car/ConnectorEvents.h"

namespace Qz::DerUvo::Services {

// What the codecs have in common: the bus, and the way of an event to the host.
class PacketSender : EventManager::EventSource<CarConnect::Events::SendPacketRequest> {
 public:
  PacketSender(EventManager::EventBus& bus, std::int32_t hostBusId);

  // A bus without an id can't mark what it has seen; nothing crosses it.
  bool isUsable() const { return busId_ != 0; }
  // Whether a service of the core published the event: what came through a codec bears the bus's
  // bit and must not go back.
  bool isFromCore(const EventManager::EventMetadata& metadata) const {
    return isUsable() && (metadata.seenByBits & busId_) == 0;
  }

  // `write` puts the event's bytes right into the packet.
  void send(const std::string& name, const std::function<void(std::string*)>& write) const;

 private:
  const std::uint32_t busId_;
  const std::int32_t hostBusId_;
};

}  // namespace Qz::DerUvo::Services
