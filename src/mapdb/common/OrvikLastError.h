#pragma once

#include <cstdint>
#include <string>

#include "mapdb/common/QzTime.h"

namespace Qz::MapDb {

// The last failure that a dataset described. Written while the dataset opens files.
class OrvikLastError {
 public:
  // The text is formatted as by printf and cut to 1023 characters.
  [[gnu::format(printf, 3, 4)]] void SetLastErrorInfo(uint32_t code, const char* format, ...);

  uint32_t GetLastErrorCode() const { return code_; }
  const QzTime& GetLastErrorTime() const { return time_; }  // UTC
  const std::string& GetLastErrorDetail() const { return detail_; }

 private:
  uint32_t code_ = 0;
  QzTime time_;
  std::string detail_;
};

// No result code has a text.
inline const char* OrvikStrError(uint32_t) { return ""; }

}  // namespace Qz::MapDb
