#pragma once

#include <cassert>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <typeinfo>
#include <vector>

#include "bus/CommandLoop.h"
#include "bus/EventMetadata.h"

namespace Qz::EventManager {

// The typed channel over which all services talk. A publisher hands over an event, which waits in
// the command loop until the bus thread delivers it to the subscribers of its type, in the order in
// which they subscribed.
//
// Any thread may call any operation, with one exception: the bus lock is held during a delivery, so
// a handler must not subscribe, unsubscribe or dispatch on its own bus, nor make or destroy a
// handler object, nor wait for a thread that does. It may broadcast.
class EventBus {
 public:
  template <typename Event>
  using Handler = std::function<void(const Event&)>;
  template <typename Event>
  using HandlerWithMetadata = std::function<void(const Event&, const EventMetadata&)>;

  explicit EventBus(std::uint32_t id) : busId(id) {}
  EventBus(const EventBus&) = delete;
  EventBus& operator=(const EventBus&) = delete;

  // The process's one bus, with the id 1. It is never destroyed.
  static EventBus* getMain();

  // The owner is only compared, never used.
  template <typename Event>
  void subscribe(Handler<Event> handler, const void* owner) {
    assert(handler && "Event handler must not be an empty function");
    insert(typeName<Event>(),
           std::make_unique<SubscriberForEvent<Event>>(owner, std::move(handler)));
  }
  template <typename Event>
  void subscribeToEventWithMetadata(HandlerWithMetadata<Event> handler, const void* owner) {
    assert(handler && "Event handler must not be an empty function");
    insert(typeName<Event>(),
           std::make_unique<SubscriberForEventWithMetadata<Event>>(owner, std::move(handler)));
  }

  // Removes all subscriptions of the owner. Once it returns, none of its handlers is running and
  // none will be called again.
  void unsubscribe(const void* owner);

  // Queues the event and returns at once. The message is shared, not copied: a later change through
  // `event` itself leaves a protected event as it was queued, but one through a mutable view or a
  // copy taken before this call reaches the handlers. The caller makes no such change.
  template <typename Event>
  void broadcast(const Event& event) {
    queue(event, EventMetadata::getDefaultInstance());
  }
  // The same for an event that other parties have seen; the bus adds its own bit to the caller's.
  template <typename Event>
  void broadcast(const Event& event, EventMetadata& metadata) {
    metadata.seenByBits |= busId;
    queue(event, metadata);
  }

  // Delivers on the calling thread, before it returns.
  template <typename Event>
  void dispatchSync(const Event& event, const EventMetadata& metadata) const {
    deliver(typeName<Event>(), &event, metadata);
  }

  // The key of an event type.
  template <typename Event>
  static const std::string& typeName() {
    static const std::string& name = *new std::string(keyOf(typeid(Event)));
    return name;
  }

  const std::uint32_t busId;  // this bus's bit among the seen-by bits
  CommandLoop commandLoop;

 private:
  class Subscriber {
   public:
    explicit Subscriber(const void* subscriber) : owner(subscriber) {}
    virtual ~Subscriber() = default;
    virtual void call(const void* event, const EventMetadata& metadata) const = 0;

    const void* const owner;
  };

  template <typename Event>
  class SubscriberForEvent : public Subscriber {
   public:
    SubscriberForEvent(const void* subscriber, Handler<Event> handler)
        : Subscriber(subscriber), handler_(std::move(handler)) {}
    void call(const void* event, const EventMetadata&) const override {
      handler_(*static_cast<const Event*>(event));
    }

   private:
    const Handler<Event> handler_;
  };

  template <typename Event>
  class SubscriberForEventWithMetadata : public Subscriber {
   public:
    SubscriberForEventWithMetadata(const void* subscriber, HandlerWithMetadata<Event> handler)
        : Subscriber(subscriber), handler_(std::move(handler)) {}
    void call(const void* event, const EventMetadata& metadata) const override {
      handler_(*static_cast<const Event*>(event), metadata);
    }

   private:
    const HandlerWithMetadata<Event> handler_;
  };

  template <typename Event>
  class Dispatch : public Command {
   public:
    Dispatch(const EventBus& bus, const Event& event, const EventMetadata& metadata)
        : bus_(bus), event_(event), metadata_(metadata) {}
    void run() override { bus_.dispatchSync(event_, metadata_); }
    std::string debug_str() const override { return "Dispatching " + typeName<Event>(); }

   private:
    const EventBus& bus_;
    const Event event_;
    const EventMetadata metadata_;
  };

  template <typename Event>
  void queue(const Event& event, const EventMetadata& metadata) {
    // Protected before it is copied, so that the queued copy is protected too.
    if constexpr (requires { event.protect(); }) event.protect();
    commandLoop.schedule(std::make_shared<Dispatch<Event>>(*this, event, metadata));
  }

  static std::string keyOf(const std::type_info& type);
  void insert(const std::string& type, std::unique_ptr<Subscriber> subscriber);
  void deliver(const std::string& type, const void* event, const EventMetadata& metadata) const;

  mutable std::mutex lock_;  // taken before the loop's
  std::map<std::string, std::vector<std::unique_ptr<Subscriber>>> subscribers_;  // guarded by lock_
};

}  // namespace Qz::EventManager
