/*
 * Checks which packets a connector passes to its party. A packet goes out only if the party's own
 * bit is in neither the packet's flag nor the event's metadata. Constructing the party on the bus
 * connects it, and deliverAll() has to run before results are read.
 */
#include <gtest/gtest.h>

#include <optional>

#include "host/connector/ConnectorBase.h"
#include "support/MainBus.h"

namespace {

using namespace Qz::EventManager;
using Qz::CarConnect::Events::ConnectorPacket;
using Qz::CarConnect::Events::PacketReceived;
using Qz::CarConnect::Events::SendPacketRequest;

class Party : public Qz::CarConnect::Services::ConnectorBase {
 public:
  using ConnectorBase::broadcastPacketReceived;
  using ConnectorBase::ConnectorBase;
  std::vector<ConnectorPacket> sent;

 private:
  void sendPacket(const ConnectorPacket& packet) override { sent.push_back(packet); }
};

using support::deliverAll;

TEST(Connector, SendsOnlyWhatItsPartyHasNotSeen) {
  // The party's bit is 2. -3 has all bits but that one, so {-3, -3} is sent, while a flag of 2, 3
  // or -1 contains it.
  const struct {
    std::optional<int> flag;
    int metadata;
    bool isSent;
  } cases[] = {{-3, -3, true}, {2, -3, false}, {3, -3, false}, {-1, -3, false},
               {{}, 2, false}, {{}, 1, true},  {1, 2, false}};
  for (const auto& [flag, bits, isSent] : cases) {
    EventBus bus(1);
    const Party party(bus, 2);
    SendPacketRequest request;
    request.mutablePacket();
    if (flag) request.mutablePacket().setSeenByFlag(*flag);
    EventMetadata metadata{static_cast<std::uint32_t>(bits)};
    bus.broadcast(request, metadata);
    // Without a packet there is nothing to send, so this never adds to the count.
    bus.broadcast(SendPacketRequest());
    deliverAll(bus);
    EXPECT_EQ(party.sent.size(), isSent ? 1u : 0u) << flag.value_or(0) << " " << bits;
  }
}

TEST(Connector, PassesPacketsOfOnePartyToTheOthersOnly) {
  EventBus bus(1);
  Party first(bus, 2);
  const Party second(bus, 8);
  std::uint32_t seenBy = 0;
  bus.subscribeToEventWithMetadata<PacketReceived>(
      [&](const PacketReceived& event, const EventMetadata& metadata) {
        seenBy = metadata.seenByBits;
        // The event keeps its flag; the bits are added in the metadata and show up in the flag of
        // the packet sent on: 16 + 2 + 1 = 19.
        EXPECT_EQ(event.getPacket().getSeenByFlag(), 16);
      },
      &bus);
  PacketReceived received;
  received.mutablePacket().setSeenByFlag(16);
  first.broadcastPacketReceived(received);
  deliverAll(bus);
  EXPECT_EQ(seenBy, 16u | 2 | 1);
  EXPECT_TRUE(first.sent.empty());
  ASSERT_EQ(second.sent.size(), 1u);
  EXPECT_EQ(second.sent[0].getSeenByFlag(), 16 | 2 | 1);
}

}  // namespace
