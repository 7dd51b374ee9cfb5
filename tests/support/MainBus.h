#pragma once

#include <vector>

#include "bus/EventHandler.h"

namespace support {

// Delivers what waits on a bus, and what comes of it, on the calling thread.
inline void deliverAll(Qz::EventManager::EventBus& bus = *Qz::EventManager::EventBus::getMain()) {
  while (bus.commandLoop.runNextCommand()) {
  }
}

template <typename Event>
void publish(const Event& event) {
  Qz::EventManager::EventBus::getMain()->broadcast(event);
  deliverAll();
}

// Keeps each event of a type that passes over the main bus.
template <typename Event>
class Recorder : Qz::EventManager::EventHandler<Event> {
 public:
  std::vector<Event> seen;

  // What has come since the last call.
  std::vector<Event> take() { return std::exchange(seen, {}); }

 private:
  void handle(const Event& event) override { seen.push_back(event); }
};

}  // namespace support
