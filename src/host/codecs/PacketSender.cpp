/*
 * Wraps an event's name and bytes in a SendPacketRequest and broadcasts it, marked as seen by
 * everyone but the host.
 */
#include "host/codecs/PacketSender.h"

#include <cstdio>

#include "messages/car/ConnectorData.pb.h"

namespace Qz::DerUvo::Services {

using CarConnect::Events::SendPacketRequest;

PacketSender::PacketSender(EventManager::EventBus& bus, std::int32_t hostBusId)
    : EventSource<SendPacketRequest>(bus), busId_(bus.busId), hostBusId_(hostBusId) {
  if (!isUsable()) std::fputs("Warning: Codec created with busId = 0", stderr);
}

void PacketSender::send(const std::string& name,
                        const std::function<void(std::string*)>& write) const {
  // With hostBusId_ 2 this is every bit but 2, so a connector whose destinations are 2 delivers
  // the packet and one whose destinations are 4 skips it.
  const std::int32_t allButHost = ~hostBusId_;
  SendPacketRequest request;
  const auto packet = request.mutablePacket().getHandle();
  packet->set_eventname(name);
  write(packet->mutable_eventdata());
  packet->set_seenbyflag(allButHost);
  EventManager::EventMetadata metadata{static_cast<std::uint32_t>(allButHost)};
  broadcast(request, metadata);
}

}  // namespace Qz::DerUvo::Services
