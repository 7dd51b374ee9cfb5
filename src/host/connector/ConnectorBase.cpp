/*
 * Decides which packets cross between the bus and one outside party. Seen-by bits travel both in
 * the packet's flag and in the delivery's metadata, and a packet goes out only if neither holds
 * all the bits of destinations_.
 */
#include "host/connector/ConnectorBase.h"

namespace Qz::CarConnect::Services {

using EventManager::EventBus;
using EventManager::EventMetadata;
using Events::ConnectorPacket;
using Events::PacketReceived;
using Events::SendPacketRequest;

ConnectorBase::ConnectorBase(EventBus& bus, std::int32_t destinations)
    : EventHandlerWithMetadata<SendPacketRequest>(bus),
      EventHandlerWithMetadata<PacketReceived>(bus),
      EventSource<PacketReceived>(bus),
      destinations_(destinations) {}

void ConnectorBase::broadcastPacketReceived(const PacketReceived& received) {
  // Since the party's own bits are added, this connector's handler drops the event if the bus
  // brings it back: flag 1 and destinations 2 give 3, and 3 & 2 is 2.
  const std::int32_t seenBy = received.getPacket().getSeenByFlag() | destinations_;
  EventMetadata metadata{static_cast<std::uint32_t>(seenBy)};
  broadcast(received, metadata);
}

bool ConnectorBase::isSeen(const ConnectorPacket& packet, const EventMetadata& metadata) const {
  // If destinations_ is 6, bits of 2 aren't enough, but 6 or 7 are.
  return (packet.hasSeenByFlag() && isSeenByAllDestinations(packet.getSeenByFlag())) ||
         isSeenByAllDestinations(static_cast<std::int32_t>(metadata.seenByBits));
}

void ConnectorBase::handle(const SendPacketRequest& request, const EventMetadata& metadata) {
  if (!request.hasPacket()) return;
  const ConnectorPacket packet = request.getPacket();
  if (!isSeen(packet, metadata)) sendPacket(packet);
}

// Passes on what another connector has received; never what came from this one's own party.
void ConnectorBase::handle(const PacketReceived& received, const EventMetadata& metadata) {
  if (!received.hasPacket()) return;
  ConnectorPacket packet = received.getPacket();
  if (isSeen(packet, metadata)) return;
  // The bits known only from the delivery go into the flag, so they stay with the packet once it
  // leaves the bus.
  packet.setSeenByFlag(packet.getSeenByFlag() | static_cast<std::int32_t>(metadata.seenByBits));
  sendPacket(packet);
}

}  // namespace Qz::CarConnect::Services
