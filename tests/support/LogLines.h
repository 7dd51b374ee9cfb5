#pragma once

#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

#include "platform/Log.h"

namespace support {

// Takes the place of the platform's log while it lives.
class LogLines {
 public:
  LogLines() {
    Qz::Platform::setLogHook([this](auto, const std::string&, const std::string& text) {
      const std::lock_guard lock(mutex_);
      lines_.push_back(text);
    });
  }
  ~LogLines() { Qz::Platform::setLogHook({}); }

  // How many lines hold this text.
  int count(const std::string& text = "") {
    const std::lock_guard lock(mutex_);
    return std::ranges::count_if(lines_, [&](auto& line) { return line.find(text) != line.npos; });
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> lines_;
};

}  // namespace support
