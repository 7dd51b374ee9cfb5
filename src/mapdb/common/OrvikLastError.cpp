#include "mapdb/common/OrvikLastError.h"

#include <cstdarg>
#include <cstdio>

namespace Qz::MapDb {

void OrvikLastError::SetLastErrorInfo(uint32_t code, const char* format, ...) {
  char text[1024] = "";
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  code_ = code;
  time_ = QzTime::GetSystemTime();
  detail_ = text;
}

}  // namespace Qz::MapDb
