/*
 * Checks that events cross the border between the bus and its host as packets, in both directions.
 * Going out, a broadcast event must come back as a SendPacketRequest with its class name and data;
 * coming in, a PacketReceived must yield the typed event. The seen-by bits record who has had an
 * event already, and they keep one that came from the host from being sent back. Walk does this
 * for whole lists of event classes, while MapCodecTest looks at the bits and at faulty packets
 * with a single codec.
 */
#include <gtest/gtest.h>

#include <set>

#include "host/JniCodecsInitializer.h"
#include "host/codecs/Codecs.h"
#include "messages/car/CarConnectEvents.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/AudioPlayerEvents.h"
#include "messages/public/NavigationSDKBase/BacklightEvents.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/MISLogEvents.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"
#include "messages/public/NavigationSDKBase/SensorEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "support/MainBus.h"

namespace {

using namespace Qz::EventManager;
using Qz::CarConnect::Events::ConnectorPacket;
using Qz::CarConnect::Events::PacketReceived;
using Qz::CarConnect::Events::SendPacketRequest;

constexpr int host = 2;

using support::deliverAll;

PacketReceived received(const std::string& name, const std::string& data) {
  PacketReceived event;
  event.mutablePacket().setEventName(name).setEventData(data);
  return event;
}

// Sends each class of the lists over the border both ways.
class Walk {
 public:
  template <typename... Events>
  void over(Qz::TypeList<Events...>) {
    (cross<Events>(), ...);
  }
  std::set<std::string> names;

 private:
  template <typename Event>
  void cross() {
    // The class name doubles as the packet's event name, so the same string serves for both
    // directions.
    const std::string name = Event().getClassName();
    SCOPED_TRACE(name);
    names.insert(name);
    packets.clear();
    bus.broadcast(Event());
    deliverAll(bus);
    // A failed ASSERT leaves cross alone, and the walk goes on with the next class.
    ASSERT_EQ(packets.size(), 1u);
    const ConnectorPacket packet = packets[0].getPacket();
    EXPECT_EQ(packet.getEventName(), name);
    EXPECT_TRUE(packet.hasEventData());
    // Every bit but the host's is set, which leaves the host as the one that has not seen the
    // packet.
    EXPECT_EQ(packet.getSeenByFlag(), ~host);

    packets.clear();
    int events = 0;
    bus.subscribe<Event>([&](const Event&) { ++events; }, &events);
    // Marks the packet as coming from the host; the decoded event must inherit this, or the codec
    // would send it out again.
    EventMetadata fromHost{host};
    bus.broadcast(received(name, ""), fromHost);
    deliverAll(bus);
    // The handler refers to a local variable, so it has to be gone before cross returns.
    bus.unsubscribe(&events);
    EXPECT_EQ(events, 1);
    EXPECT_TRUE(packets.empty()) << "an echo";
  }

  // The codecs in link work on this bus, so it is declared first and destroyed after them.
  EventBus bus{1};
  const JniCodecsInitializer link{bus, host};
  std::vector<SendPacketRequest> packets;

 public:
  Walk() {
    bus.subscribe<SendPacketRequest>(
        [this](const SendPacketRequest& request) { packets.push_back(request); }, this);
  }
};

TEST(Codecs, CarryEachPublicEventOnceEachWayAndNeverBack) {
  using namespace Qz::DerUvo::Events;
  Walk walk;
  walk.over(ApplicationLifecycleEventsClasses());
  walk.over(AudioPlayerEventsClasses());
  walk.over(BacklightEventsClasses());
  walk.over(LocationEventsClasses());
  walk.over(MapEventsClasses());
  walk.over(MapDownloadEventsClasses());
  walk.over(MISLogEventsClasses());
  walk.over(NavigationEventsClasses());
  walk.over(PointOfInterestEventsClasses());
  walk.over(SensorEventsClasses());
  walk.over(SystemEventsClasses());
  walk.over(MapViewEventsClasses());
  walk.over(UserManagementEventsClasses());
  walk.over(Qz::CarConnect::Events::CarConnectEventsClasses());
  // Names are kept in a set, so two classes with the same name would lower the count, as would a
  // class missing from a list.
  EXPECT_EQ(walk.names.size(), 144u);
}

class MapCodecTest : public testing::Test {
 protected:
  using Request = Qz::DerUvo::Events::MapCacheClearRequest;
  using Response = Qz::DerUvo::Events::MapCacheClearResponse;

  MapCodecTest() {
    const auto keep = [this](const auto&, const EventMetadata& metadata) {
      seenBy.push_back(metadata.seenByBits);
    };
    bus.subscribeToEventWithMetadata<Request>(keep, this);
    bus.subscribeToEventWithMetadata<Response>(keep, this);
  }
  // The seen-by bits of the events that come of a packet with the connector's bits.
  std::vector<std::uint32_t> decode(const PacketReceived& packet) {
    EventMetadata fromHost{8};
    bus.broadcast(packet, fromHost);
    deliverAll(bus);
    // Hands over the bits and leaves the list empty, so that each call reports its own packet
    // alone.
    return std::exchange(seenBy, {});
  }

  using Bits = std::vector<std::uint32_t>;
  EventBus bus{1};
  const Qz::DerUvo::Services::MapCodec codec{bus, 8};
  Bits seenBy;
};

TEST_F(MapCodecTest, TakesThePacketsOwnFlagBeforeTheConnectorsBits) {
  PacketReceived packet = received("MapCacheClearRequest", "");
  // Without a flag in the packet the connector's 8 is used, and the bus adds its own 1: 8 | 1 = 9.
  EXPECT_EQ(decode(packet), Bits{9});
  // A flag of 0 still counts as set, so it replaces the 8 and only the bus's 1 is left.
  packet.mutablePacket().setSeenByFlag(0);
  EXPECT_EQ(decode(packet), Bits{1});
  // 16 | 1 = 17; the connector's 8 is not mixed in.
  packet.mutablePacket().setSeenByFlag(16);
  EXPECT_EQ(decode(packet), Bits{17});
}

TEST_F(MapCodecTest, NeedsAnExactNameAndDataButNotWholeData) {
  PacketReceived withoutData, withoutName;
  // A name without data is ignored, whereas data that is present but empty gives an event with
  // default values.
  withoutData.mutablePacket().setEventName("MapCacheClearRequest");
  withoutName.mutablePacket().setEventData("");
  EXPECT_EQ(decode(PacketReceived()), Bits{});
  EXPECT_EQ(decode(withoutData), Bits{});
  EXPECT_EQ(decode(withoutName), Bits{});
  EXPECT_EQ(decode(received("mapcacheclearrequest", "")), Bits{});
  EXPECT_EQ(decode(received("MapCacheClearResponse", "\x08")), Bits{9});  // a field cut short
}

TEST(Codec, DoesNothingOnABusWithoutAnId) {
  EventBus bus(0);
  // The warning is written by the constructor, so capturing has to start before it.
  testing::internal::CaptureStderr();
  const Qz::DerUvo::Services::MapCodec codec(bus, host);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Warning: Codec created with busId = 0");
  int packets = 0;
  bus.subscribe<SendPacketRequest>([&](const SendPacketRequest&) { ++packets; }, &bus);
  bus.broadcast(Qz::DerUvo::Events::MapCacheClearRequest());
  deliverAll(bus);
  // With the id 0 the codec must not pick up events at all, so the broadcast produces no packet.
  EXPECT_EQ(packets, 0);
}

}  // namespace
