#pragma once

#include "foundation/log/Log.h"
#include "foundation/log/Topic.h"

// Starts a line of a topic's log with its level and name. What follows is evaluated only when the
// topic admits the level: QZ_LOG(topic, Warning) << "no file " << name;
#define QZ_LOG(topic, level)                                                        \
  for (bool qzLogs = (topic).IsEnabled(::Qz::Foundation::LogLevel_##level); qzLogs; \
       qzLogs = false)                                                              \
  ::Qz::Foundation::Log() << ::Qz::Foundation::LogLevel_##level << "(" << (topic).GetName() << "): "
