#pragma once

#include <string>

namespace Qz::DownLoad {

// What the downloads need of the engine on the device. Any thread may call.
class OnboardEngine {
 public:
  virtual ~OnboardEngine() = default;
  // Of the map data that it can read.
  virtual std::string formatVersion() const = 0;
  virtual bool isAvailable() const = 0;
  // On the data below the download root; it returns when the start has ended.
  virtual void start(const std::string& rootPath) = 0;
};

}  // namespace Qz::DownLoad
