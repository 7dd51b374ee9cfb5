#pragma once

#include <atomic>
#include <cstdint>
#include <iosfwd>
#include <list>
#include <map>
#include <string>

#include "foundation/log/Init.h"

namespace Qz::Foundation {

enum LogLevel : int32_t {
  LogLevel_Disabled = 0,
  LogLevel_Error = 1,
  LogLevel_Warning = 2,
  LogLevel_Info = 3,
  LogLevel_Verbose = 4,
};

// Prints the level's name.
std::ostream& operator<<(std::ostream& stream, LogLevel level);

// A named subject of the renderer's log with a level of its own, "warning" at first. Handles of one
// name share it. Any thread may call it; test IsEnabled before you build a line:
//   if (topic.IsEnabled(LogLevel_Info))
//     Log() << LogLevel_Info << "(" << topic.GetName() << "): " << ...;
class Topic {
 public:
  using Entry = std::pair<const std::string, std::atomic<LogLevel>>;

  // Without a name, or with a null pointer, the topic "default".
  Topic() : Topic(nullptr) {}
  explicit Topic(const char* name) : Topic(GetIter(name)) {}
  explicit Topic(Entry& entry) : m_entry(&entry) {}

  const std::string& GetName() const { return m_entry->first; }
  bool IsEnabled(LogLevel level) const { return GetLevel() >= level; }
  bool IsDisabled() const { return GetLevel() == LogLevel_Disabled; }

  // For all topics, those made later included.
  static void SetAllLevels(LogLevel level);
  // By name.
  static std::list<Topic> GetTopics();
  // The name's entry, made if it is missing.
  static Entry& GetIter(const char* name);

  static Topic* defaultTopic;

  static void Init(bool setUp);

 private:
  struct Table;
  static Table* statusMapPtr;

  LogLevel GetLevel() const { return m_entry->second.load(std::memory_order_relaxed); }

  Entry* m_entry;
};

// Makes the table before the first static topic of any unit that includes this header.
static const Init topicModule(&Topic::Init);

}  // namespace Qz::Foundation
