#pragma once

#include "bus/EventBus.h"
#include "foundation/tasks/SerialQueue.h"

namespace Qz::DownLoad {

// Has the service's `handle` called on the queue for each of these events of the main bus. The bus
// thread never waits for the disk so. Both must live as long as the process.
template <typename... Events, typename Service>
void handleOnQueue(Foundation::SerialQueue& queue, Service& service) {
  (EventManager::EventBus::getMain()->subscribe<Events>(
       [&](const Events& event) { queue.post([&service, event] { service.handle(event); }); },
       &service),
   ...);
}

template <typename Event>
void broadcast(const Event& event) {
  EventManager::EventBus::getMain()->broadcast(event);
}

}  // namespace Qz::DownLoad
