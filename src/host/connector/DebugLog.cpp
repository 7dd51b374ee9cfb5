/*
 * Writes a line to the default log topic, but returns before building anything if that topic is
 * missing, disabled or not enabled for the level.
 */
#include "host/connector/DebugLog.h"

#include "foundation/log/Log.h"

namespace Qz::Qzlink {

void debug_msg(Foundation::LogLevel level, std::string_view message, std::string_view detail) {
  const Foundation::Topic* const topic = Foundation::Topic::defaultTopic;
  if (!topic || topic->IsDisabled() || !topic->IsEnabled(level)) return;
  Foundation::Log() << level << "(DebugLog.cpp:" << __LINE__ << "): [QzLink] " << message << detail;
}

}  // namespace Qz::Qzlink
