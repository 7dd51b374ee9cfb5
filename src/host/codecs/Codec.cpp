#include "host/codecs/Codec.h"

#include <algorithm>

#include "foundation/util/TaggedLog.h"
#include "messages/car/ConnectorData.pb.h"
#include "messages/car/ConnectorEvents.pb.h"

namespace Qz::DerUvo::Services {

void Codec::handle(const CarConnect::Events::PacketReceived& received,
                   const EventManager::EventMetadata& metadata) {
  // Each packet passes all codecs, so this reads the bare message.
  const auto& packet = received.getHandle()->packet();
  if (!sender_.isUsable() || !packet.has_eventname() || !packet.has_eventdata()) return;
  const std::string& name = packet.eventname();
  const auto leg = std::find_if(legs_.begin(), legs_.end(),
                                [&](const auto& each) { return each->name() == name; });
  if (leg == legs_.end()) return;  // another codec's, or nobody's
  EventManager::EventMetadata seen = metadata;
  if (packet.has_seenbyflag()) seen.seenByBits = static_cast<std::uint32_t>(packet.seenbyflag());
  if (!(*leg)->publish(packet.eventdata(), seen))
    Common::TaggedLog{"EventCodec"}.info("Event bytes do not parse whole: ", name);
}

}  // namespace Qz::DerUvo::Services
