#pragma once

#include <memory>
#include <string>
#include <vector>

#include "host/codecs/PacketSender.h"

namespace Qz::DerUvo::Services {

// One event of a codec: out to the host as a service publishes it, and in again from its bytes.
class CodecLeg {
 public:
  explicit CodecLeg(std::string name) : name_(std::move(name)) {}
  virtual ~CodecLeg() = default;

  // The event's name in packets.
  const std::string& name() const { return name_; }
  // Publishes the event that the bytes hold. What doesn't parse whole is published with what was
  // read, as hosts rely on; false then.
  virtual bool publish(const std::string& bytes, EventManager::EventMetadata& metadata) const = 0;

 private:
  const std::string name_;
};

template <typename Event>
class EventLeg : public CodecLeg,
                 EventManager::EventSource<Event>,
                 EventManager::EventHandlerWithMetadata<Event> {
 public:
  EventLeg(EventManager::EventBus& bus, const PacketSender& sender)
      : CodecLeg(Event().getClassName()),
        EventManager::EventSource<Event>(bus),
        EventManager::EventHandlerWithMetadata<Event>(bus),
        sender_(sender) {}

  bool publish(const std::string& bytes, EventManager::EventMetadata& metadata) const override {
    Event event;
    const bool isWhole = event.parseFromString(bytes);
    this->broadcast(event, metadata);
    return isWhole;
  }

 private:
  void handle(const Event& event, const EventManager::EventMetadata& metadata) override {
    if (sender_.isFromCore(metadata))
      sender_.send(name(), [&](std::string* data) { event.serializeToString(data); });
  }

  const PacketSender& sender_;
};

// Carries one family of events between the bus and the host. Each event that a service publishes
// becomes a packet for the host, and each packet of the host that names one becomes that event.
// Made before the services, so that it subscribes before them.
class Codec : EventManager::EventHandlerWithMetadata<CarConnect::Events::PacketReceived> {
 protected:
  Codec(EventManager::EventBus& bus, std::int32_t hostBusId)
      : EventHandlerWithMetadata(bus, EventManager::subscribeLater), sender_(bus, hostBusId) {}

  // Subscribes to the family's events, in the order given, and then to the host's packets.
  template <typename... Events>
  void carry(EventManager::EventBus& bus) {
    (legs_.push_back(std::make_unique<EventLeg<Events>>(bus, sender_)), ...);
    joinBus();
  }

 private:
  void handle(const CarConnect::Events::PacketReceived& received,
              const EventManager::EventMetadata& metadata) override;

  const PacketSender sender_;
  std::vector<std::unique_ptr<const CodecLeg>> legs_;
};

}  // namespace Qz::DerUvo::Services
