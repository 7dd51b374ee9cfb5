#include "bus/EventBus.h"

namespace Qz::EventManager {

EventBus* EventBus::getMain() {
  static EventBus* const main = new EventBus(1);
  return main;
}

std::string EventBus::keyOf(const std::type_info& type) {
  const char* name = type.name();
  return *name == '*' ? name + 1 : name;
}

void EventBus::insert(const std::string& type, std::unique_ptr<Subscriber> subscriber) {
  const std::lock_guard guard(lock_);
  subscribers_[type].push_back(std::move(subscriber));
}

void EventBus::unsubscribe(const void* owner) {
  const std::lock_guard guard(lock_);
  for (auto& [type, subscribers] : subscribers_)
    std::erase_if(subscribers, [owner](const auto& entry) { return entry->owner == owner; });
}

void EventBus::deliver(const std::string& type, const void* event,
                       const EventMetadata& metadata) const {
  const std::lock_guard guard(lock_);
  const auto entry = subscribers_.find(type);
  if (entry == subscribers_.end()) return;
  for (const auto& subscriber : entry->second) subscriber->call(event, metadata);
}

}  // namespace Qz::EventManager
