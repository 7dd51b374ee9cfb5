/*
 * Keeps the levels of all log topics in one table that Init makes and nothing deletes. A Topic is
 * a pointer to its entry, which stays valid because a map doesn't move its nodes and none is
 * erased. The lock covers search and insertion, while IsEnabled reads the atomic level without it.
 */
#include "foundation/log/Topic.h"

#include <cassert>
#include <mutex>
#include <ostream>

namespace Qz::Foundation {

struct Topic::Table {
  std::mutex lock;  // guards the map's structure and the default level
  std::map<std::string, std::atomic<LogLevel>> topics;
  LogLevel defaultLevel = LogLevel_Warning;
};

constinit Topic::Table* Topic::statusMapPtr = nullptr;
constinit Topic* Topic::defaultTopic = nullptr;

std::ostream& operator<<(std::ostream& stream, LogLevel level) {
  constexpr const char* names[] = {"LogLevel_Disabled", "LogLevel_Error", "LogLevel_Warning",
                                   "LogLevel_Info", "LogLevel_Verbose"};
  // A negative level becomes a large index and prints as unknown.
  const auto index = static_cast<uint32_t>(level);
  return stream << (index < std::size(names) ? names[index] : "Unknown Log Level");
}

void Topic::Init(bool setUp) {
  if (!setUp || statusMapPtr) return;  // never torn down: threads may log while the process ends
  statusMapPtr = new Table;
  // Needs the table: the constructor looks up "default" in it.
  defaultTopic = new Topic;
}

Topic::Entry& Topic::GetIter(const char* name) {
  assert(statusMapPtr);
  const std::lock_guard lock(statusMapPtr->lock);
  return *statusMapPtr->topics.try_emplace(name ? name : "default", statusMapPtr->defaultLevel)
              .first;
}

void Topic::SetAllLevels(LogLevel level) {
  const std::lock_guard lock(statusMapPtr->lock);
  // Under the same lock as GetIter, so a topic made meanwhile can't keep the old default.
  statusMapPtr->defaultLevel = level;
  for (auto& [name, current] : statusMapPtr->topics) current = level;
}

std::list<Topic> Topic::GetTopics() {
  const std::lock_guard lock(statusMapPtr->lock);
  std::list<Topic> topics;
  for (Entry& entry : statusMapPtr->topics) topics.emplace_back(entry);
  return topics;
}

}  // namespace Qz::Foundation
