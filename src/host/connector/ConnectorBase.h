#pragma once

#include <cstdint>

#include "bus/EventHandler.h"
#include "messages/car/ConnectorData.h"
#include "messages/car/ConnectorEvents.h"

namespace Qz::CarConnect::Services {

// Joins the bus to one outside party, whatever the way there: packets from the party become
// PacketReceived events, and SendPacketRequest events become packets to the party. A packet that
// the party has seen, by the packet's own flag or by the delivery's bits, never goes there.
class ConnectorBase : EventManager::EventHandlerWithMetadata<Events::SendPacketRequest>,
                      EventManager::EventHandlerWithMetadata<Events::PacketReceived>,
                      EventManager::EventSource<Events::PacketReceived> {
 public:
  // `destinations` are the seen-by bits of the party.
  ConnectorBase(EventManager::EventBus& bus, std::int32_t destinations);

  bool isSeenByAllDestinations(std::int32_t bits) const {
    return (bits & destinations_) == destinations_;
  }

 protected:
  // Publishes what holds a packet that the party has sent. Any thread may call it.
  void broadcastPacketReceived(const Events::PacketReceived& received);

  // Delivers a packet to the party. Called on the bus thread, under the bus lock.
  virtual void sendPacket(const Events::ConnectorPacket& packet) = 0;

 private:
  void handle(const Events::SendPacketRequest& request,
              const EventManager::EventMetadata& metadata) override;
  void handle(const Events::PacketReceived& received,
              const EventManager::EventMetadata& metadata) override;
  bool isSeen(const Events::ConnectorPacket& packet,
              const EventManager::EventMetadata& metadata) const;

  const std::int32_t destinations_;
};

}  // namespace Qz::CarConnect::Services
