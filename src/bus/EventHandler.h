#pragma once

#include "bus/EventBus.h"

// Services do not subscribe by hand: they derive from a base for each event that they handle and
// for each that they publish.
//
//   class DayNight : EventHandlers<VehiclePosition, GetDayNightModeStatusRequest>,
//                    EventSources<DayNightModeStatusResponse> {
//     void handle(const VehiclePosition& position) override;
//     ...
//
// A handler base subscribes in its constructor and leaves in its destructor. That is enough for
// objects that are made before the bus thread starts and outlive it. For any other there is one
// rule, since an event may come at any moment: it gives its handler bases `subscribeLater`, calls
// `joinBus` when it is complete, and `leaveBus` first of all in its destructor. Neither may happen
// inside a handler of the same bus.
namespace Qz::EventManager {

struct SubscribeLater {};
inline constexpr SubscribeLater subscribeLater;

// Calls `handle` for each event of its type on the main bus. The event is valid during the call
// only; who needs it longer keeps a copy, which is cheap.
template <typename Event>
class EventHandler {
 public:
  EventHandler(const EventHandler&) = delete;
  EventHandler& operator=(const EventHandler&) = delete;

 protected:
  EventHandler() { joinBus(); }
  explicit EventHandler(SubscribeLater) {}
  virtual ~EventHandler() { leaveBus(); }

  virtual void handle(const Event& event) = 0;

  void joinBus() {
    EventBus::getMain()->subscribe<Event>([this](const Event& event) { handle(event); }, this);
  }
  void leaveBus() { EventBus::getMain()->unsubscribe(this); }
};

// The same on any bus, with the metadata of each delivery.
template <typename Event>
class EventHandlerWithMetadata {
 public:
  EventHandlerWithMetadata(const EventHandlerWithMetadata&) = delete;
  EventHandlerWithMetadata& operator=(const EventHandlerWithMetadata&) = delete;

 protected:
  explicit EventHandlerWithMetadata(EventBus& bus) : bus_(bus) { joinBus(); }
  EventHandlerWithMetadata(EventBus& bus, SubscribeLater) : bus_(bus) {}
  virtual ~EventHandlerWithMetadata() { leaveBus(); }

  virtual void handle(const Event& event, const EventMetadata& metadata) = 0;

  void joinBus() {
    bus_.subscribeToEventWithMetadata<Event>(
        [this](const Event& event, const EventMetadata& metadata) { handle(event, metadata); },
        this);
  }
  void leaveBus() { bus_.unsubscribe(this); }

 private:
  EventBus& bus_;
};

// Names an event that a class publishes, and publishes it.
template <typename Event>
class EventSource {
 protected:
  EventSource() : EventSource(*EventBus::getMain()) {}
  explicit EventSource(EventBus& bus) : bus_(&bus) {}

  void broadcast(const Event& event) const { bus_->broadcast(event); }
  void broadcast(const Event& event, EventMetadata& metadata) const {
    bus_->broadcast(event, metadata);
  }

 private:
  EventBus* bus_;
};

// The bases of several events at once.
template <typename... Events>
class EventHandlers : protected EventHandler<Events>... {
 protected:
  EventHandlers() = default;
  explicit EventHandlers(SubscribeLater later) : EventHandler<Events>(later)... {}

  void joinBus() { (EventHandler<Events>::joinBus(), ...); }
  void leaveBus() { (EventHandler<Events>::leaveBus(), ...); }
};

template <typename... Events>
class EventSources : protected EventSource<Events>... {
 protected:
  using EventSource<Events>::broadcast...;
};

}  // namespace Qz::EventManager
