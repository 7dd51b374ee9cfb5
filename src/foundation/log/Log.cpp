/*
 * Sends a record's gathered text to the platform's log, at warning priority whatever its topic's
 * level.
 */
#include "foundation/log/Log.h"

#include "platform/Log.h"

namespace Qz::Foundation {

Log::~Log() {
  m_text << '\n';
  log(m_text.str());
}

void Log::log(const std::string& text) {
  Platform::log(Platform::LogPriority::Warn, "Quilfex GLEngine", text);
}

}  // namespace Qz::Foundation
